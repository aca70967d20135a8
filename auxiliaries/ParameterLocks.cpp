/*
 * Keeps a list per thread of what was locked, in order, so that unlock() can search it from the
 * end and release the locks recorded then, not those the holder has now.
 */
#include "auxiliaries/ParameterLocks.h"

#include "auxiliaries/detail/takeLock.h"
#include "auxiliaries/detail/threadLocalList.h"

#include <QReadWriteLock>
#include <algorithm>
#include <utility>

namespace lirka::aux::heldParameterLocks
{
namespace
{
struct Held
{
  const void* holder;
  ParameterLockSetPtr locks;
  QReadWriteLock* lock;
};
}

void lock(const void* holder, const ParameterLockSetPtr& locks, LOCK_TYPE type)
{
  // Recorded before locking: if the list cannot grow, no lock has been taken that nobody would
  // release.
  detail::threadLocalList<Held>().push_back({holder, locks, nullptr});
  locks->lockAll(type);
}

void lock(const void* holder, QReadWriteLock* lock, LOCK_TYPE type)
{
  detail::threadLocalList<Held>().push_back({holder, nullptr, lock});
  detail::takeLock(lock, type);
}

bool areHeld() { return !detail::threadLocalList<Held>().empty(); }

bool isHeld(QReadWriteLock* lock)
{
  const std::vector<Held>& all = detail::threadLocalList<Held>();
  return std::any_of(all.begin(), all.end(),
                     [&](const Held& entry) { return entry.locks ? entry.locks->contains(lock) : entry.lock == lock; });
}

void unlock(const void* holder)
{
  std::vector<Held>& all = detail::threadLocalList<Held>();
  const auto last = std::find_if(all.rbegin(), all.rend(), [&](const Held& entry) { return entry.holder == holder; });
  if (last == all.rend())
    return;
  // Moved out before the entry is erased, this keeps the set, and so its locks, alive until they
  // are released.
  const Held entry = std::move(*last);
  // base() of a reverse iterator points one element further, hence next().
  all.erase(std::next(last).base());
  if (entry.lock)
    entry.lock->unlock();
  else
    entry.locks->unlockAll();
}
}
