#include "auxiliaries/ParameterLocks.h"

#include "auxiliaries/Parameter.h"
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
  ParameterLockMapPtr locks;
  QReadWriteLock* lock;
};

void take(QReadWriteLock* lock, LOCK_TYPE type)
{
  if (type == LOCK_TYPE_READ)
    lock->lockForRead();
  else
    lock->lockForWrite();
}
}

void lock(const void* holder, const ParameterLockMapPtr& locks, LOCK_TYPE type)
{
  detail::threadLocalList<Held>().push_back({holder, locks, nullptr});
  for (const auto& entry : *locks)
    take(entry.first, type);
}

void lock(const void* holder, QReadWriteLock* lock, LOCK_TYPE type)
{
  detail::threadLocalList<Held>().push_back({holder, nullptr, lock});
  take(lock, type);
}

bool areHeld() { return !detail::threadLocalList<Held>().empty(); }

void unlock(const void* holder)
{
  std::vector<Held>& all = detail::threadLocalList<Held>();
  const auto last = std::find_if(all.rbegin(), all.rend(), [&](const Held& entry) { return entry.holder == holder; });
  if (last == all.rend())
    return;
  const Held entry = std::move(*last);
  all.erase(std::next(last).base());
  if (entry.lock)
    return entry.lock->unlock();
  for (const auto& lock : *entry.locks)
    lock.first->unlock();
}
}
