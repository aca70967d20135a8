/*
 * Takes and releases a group of locks as one, and lets the owners of those locks mark the group
 * outdated through weak pointers, which do not keep it alive.
 */
#include "auxiliaries/ParameterLockSet.h"

#include "auxiliaries/Parameter.h"
#include "auxiliaries/detail/takeLock.h"

#include <algorithm>

namespace lirka::aux
{
void ParameterLockSet::Owner::invalidateSets()
{
  std::vector<boost::weak_ptr<ParameterLockSet>> sets;
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    sets.swap(mSets);
  }
  // The owner's mutex is free again here, since letting go of the last reference to a set may
  // destroy parameters.
  for (const auto& set : sets)
    if (const auto used = set.lock())
      used->mIsOutdated = true;
}

ParameterLockSet::~ParameterLockSet() = default;

void ParameterLockSet::addOwner(Owner& owner)
{
  const std::lock_guard<std::mutex> guard(owner.mMutex);
  const auto isGone = [](const boost::weak_ptr<ParameterLockSet>& set) { return set.expired(); };
  owner.mSets.erase(std::remove_if(owner.mSets.begin(), owner.mSets.end(), isGone), owner.mSets.end());
  // The set must already belong to a shared pointer, or the owner gets an empty weak pointer and
  // cannot reach it.
  owner.mSets.push_back(weak_from_this());
}

// Parameters that share a lock leave one entry, so lockAll() takes it once.
void ParameterLockSet::add(QReadWriteLock* lock, const Parameter* parameter) { mLocks.emplace(lock, parameter); }

void ParameterLockSet::remove(QReadWriteLock* lock) { mLocks.erase(lock); }

bool ParameterLockSet::contains(QReadWriteLock* lock) const { return mLocks.count(lock) > 0; }

void ParameterLockSet::removeAllOf(const ParameterLockSet& other)
{
  for (const auto& entry : other.mLocks)
    mLocks.erase(entry.first);
}

void ParameterLockSet::lockAll(LOCK_TYPE type) const
{
  for (const auto& entry : mLocks)
    detail::takeLock(entry.first, type);
}

void ParameterLockSet::unlockAll() const
{
  for (const auto& entry : mLocks)
    entry.first->unlock();
}
}
