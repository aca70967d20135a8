#include "auxiliaries/Lockable.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/detail/threadLocalList.h"

#include <QReadLocker>
#include <QWriteLocker>
#include <algorithm>

namespace lirka::aux
{
namespace
{
/// One lock that the thread holds, or, without a lock, the begin of those that one lockAll() took.
struct Held
{
  const Lockable* lockable;
  unsigned int lockSet;
  LOCK_TYPE type;
  QReadWriteLock* lock;
};

// Kept for the thread's life, so that the cycles of a running step allocate nothing.
std::vector<Held>& heldLocks() { return detail::threadLocalList<Held>(); }

void take(QReadWriteLock* lock, LOCK_TYPE type)
{
  if (type == LOCK_TYPE_READ)
    lock->lockForRead();
  else
    lock->lockForWrite();
}

/// Calls the function for the entry of each lock that decides how it is taken: writing stands behind reading in the
/// order of the entries, and wins.
template<class Function> void forEachLock(const std::vector<LockEntry>& locks, const Function& function)
{
  const LockEntry* const end = locks.data() + locks.size();
  for (const LockEntry* entry = locks.data(); entry != end; ++entry)
  {
    const LockEntry* const next = entry + 1;
    const bool isOverruled = next != end && next->first == entry->first && next->second != LOCK_TYPE_DONT_LOCK;
    if (entry->second != LOCK_TYPE_DONT_LOCK && !isOverruled)
      function(*entry);
  }
}

auto unlocker(const Lockable& lockable, unsigned int lockSet)
{
  return [&lockable, lockSet] { lockable.unlockAll(lockSet); };
}
}

Lockable::Locker::Locker(const Lockable& lockable, unsigned int lockSet)
  : LockerBase([&lockable, lockSet] { lockable.lockAll(lockSet); }, unlocker(lockable, lockSet), true)
{}

Lockable::ReadLocker::ReadLocker(const Lockable& lockable, unsigned int lockSet)
  : LockerBase([&lockable, lockSet] { lockable.lockAll(LOCK_TYPE_READ, lockSet); }, unlocker(lockable, lockSet), true)
{}

Lockable::WriteLocker::WriteLocker(const Lockable& lockable, unsigned int lockSet)
  : LockerBase([&lockable, lockSet] { lockable.lockAll(LOCK_TYPE_WRITE, lockSet); }, unlocker(lockable, lockSet), true)
{}

Lockable::Lockable() : mLockSetNames{{"all", 0}}, mLockSets(1) {}

void Lockable::lock(unsigned int lockSet, const LOCK_TYPE* typeForAll) const
{
  std::vector<Held>& held = heldLocks();
  const size_t first = held.size();
  // Nobody waits for data while holding the lock of the sets: a thread that holds data may need it for its next set.
  QReadLocker locker(&mLock);
  const std::vector<LockEntry>& locks = getLocks(lockSet);
  held.push_back({this, lockSet, LOCK_TYPE_DONT_LOCK, nullptr});
  forEachLock(locks, [&](const LockEntry& entry) {
    const LOCK_TYPE type = typeForAll ? *typeForAll : entry.second;
    if (type != LOCK_TYPE_DONT_LOCK)
      held.push_back({this, lockSet, type, entry.first});
  });
  locker.unlock();
  for (size_t i = first + 1; i < held.size(); ++i)
    take(held[i].lock, held[i].type);
}

void Lockable::unlockAll(unsigned int lockSet) const
{
  std::vector<Held>& held = heldLocks();
  const auto last = std::find_if(held.rbegin(), held.rend(), [&](const Held& entry) {
    return !entry.lock && entry.lockable == this && entry.lockSet == lockSet;
  });
  if (last == held.rend())
    return checkHandle(lockSet);
  const auto begin = std::prev(last.base());
  auto end = std::next(begin);
  for (; end != held.end() && end->lock; ++end)
    end->lock->unlock();
  held.erase(begin, end);
}

bool Lockable::isHeldByThisThread(const QReadWriteLock& lock)
{
  const auto isIt = [&](const Held& entry) { return entry.lock == &lock; };
  const std::vector<Held>& held = heldLocks();
  return std::any_of(held.begin(), held.end(), isIt);
}

void Lockable::checkHandle(unsigned int lockSet) const
{
  const QReadLocker locker(&mLock);
  getLocks(lockSet);
}

unsigned int Lockable::defineLockSet(const std::string& name)
{
  const QWriteLocker locker(&mLock);
  mLockSets.emplace_back();
  return mLockSetNames[name] = static_cast<unsigned int>(mLockSets.size() - 1);
}

unsigned int Lockable::getLockSetHandle(const std::string& name) const
{
  const QReadLocker locker(&mLock);
  const auto found = mLockSetNames.find(name);
  if (found == mLockSetNames.end())
    LIRKA_THROW(UnknownNameException, "Cannot find a lock set by the name \"" + name + "\".");
  return found->second;
}

void Lockable::addLock(QReadWriteLock* lock, LOCK_TYPE type, unsigned int lockSet)
{
  const QWriteLocker locker(&mLock);
  getLocks(lockSet);
  const LockEntry entry(lock, type);
  for (const unsigned int set : std::set<unsigned int>{0, lockSet})
    mLockSets[set].insert(std::upper_bound(mLockSets[set].begin(), mLockSets[set].end(), entry), entry);
}

void Lockable::removeLock(QReadWriteLock* lock, LOCK_TYPE type, unsigned int lockSet)
{
  const QWriteLocker locker(&mLock);
  getLocks(lockSet);
  removeFrom(mLockSets[lockSet], {lock, type});
  if (lockSet != 0)
    removeFrom(mLockSets[0], {lock, type});
}

void Lockable::removeFrom(std::vector<LockEntry>& locks, const LockEntry& entry)
{
  const auto found = std::lower_bound(locks.begin(), locks.end(), entry);
  if (found == locks.end() || *found != entry)
    LIRKA_THROW(NotFoundException, "The given data object was not found in this lockable.");
  locks.erase(found);
}

const std::vector<LockEntry>& Lockable::getLocks(unsigned int lockSet) const
{
  LIRKA_ASSERT(lockSet < this->mLockSets.size());
  return mLockSets[lockSet];
}

LockSetLocker::LockSetLocker(const std::set<LockEntry>& locks)
  : LockerBase([this] { lockEntries(); }, [this] { unlockEntries(); }, false),
    mLocks(locks.begin(), locks.end())
{
  relock();
}

LockSetLocker::~LockSetLocker() { preDestruct(); }

void LockSetLocker::lockEntries() const
{
  forEachLock(mLocks, [](const LockEntry& entry) { take(entry.first, entry.second); });
}

void LockSetLocker::unlockEntries() const
{
  forEachLock(mLocks, [](const LockEntry& entry) { entry.first->unlock(); });
}
}
