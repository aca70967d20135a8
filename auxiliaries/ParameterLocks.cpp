#include "auxiliaries/ParameterLocks.h"

#include "auxiliaries/Parameter.h"

#include <QReadWriteLock>
#include <algorithm>
#include <vector>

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
thread_local std::vector<Held> held;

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
  held.push_back({holder, locks, nullptr});
  for (const auto& entry : *locks)
    take(entry.first, type);
}

void lock(const void* holder, QReadWriteLock* lock, LOCK_TYPE type)
{
  held.push_back({holder, nullptr, lock});
  take(lock, type);
}

void unlock(const void* holder)
{
  const auto last = std::find_if(held.rbegin(), held.rend(), [&](const Held& entry) { return entry.holder == holder; });
  if (last == held.rend())
    return;
  const Held entry = std::move(*last);
  held.erase(std::next(last).base());
  if (entry.lock)
    return entry.lock->unlock();
  for (const auto& lock : *entry.locks)
    lock.first->unlock();
}
}
