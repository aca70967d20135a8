/*
 * Counts for each thread how deeply it reads each lock, so that only the first lockForRead() and
 * the last unlock() reach the QReadWriteLock. A nested read thus does not queue behind a waiting
 * writer, which would itself wait for this thread forever. Calls left through postpone() wait in
 * the same entry.
 */
#include "auxiliaries/ReentrantReadWriteLock.h"

#include "auxiliaries/detail/threadLocalList.h"

#include <algorithm>

namespace lirka::aux
{
namespace
{
struct Reading
{
  const ReentrantReadWriteLock* lock;
  int depth;
  std::vector<std::function<void()>> postponed;
};

/// Holds a handful at most.
std::vector<Reading>& readingsOfThread() { return detail::threadLocalList<Reading>(); }

auto find(std::vector<Reading>& readings, const ReentrantReadWriteLock* lock)
{
  return std::find_if(readings.rbegin(), readings.rend(), [&](const Reading& entry) { return entry.lock == lock; });
}
}

void ReentrantReadWriteLock::lockForRead()
{
  std::vector<Reading>& readings = readingsOfThread();
  const auto reading = find(readings, this);
  if (reading != readings.rend())
  {
    ++reading->depth;
    return;
  }
  mLock.lockForRead();
  readings.push_back({this, 1, {}});
}

bool ReentrantReadWriteLock::isReadByThisThread() const
{
  std::vector<Reading>& readings = readingsOfThread();
  return find(readings, this) != readings.rend();
}

bool ReentrantReadWriteLock::postpone(const std::function<void()>& call) const
{
  std::vector<Reading>& readings = readingsOfThread();
  const auto reading = find(readings, this);
  if (reading == readings.rend())
    return false;
  reading->postponed.push_back(call);
  return true;
}

void ReentrantReadWriteLock::unlock()
{
  std::vector<std::function<void()>> postponed;
  std::vector<Reading>& readings = readingsOfThread();
  const auto reading = find(readings, this);
  // Without an entry the thread held the lock for writing.
  if (reading != readings.rend())
  {
    if (--reading->depth > 0)
      return;
    // Taken out before the entry goes and run after the release, so that a call may take this very
    // lock for writing.
    postponed.swap(reading->postponed);
    // A reverse iterator's base lies one element behind it, hence the step by next().
    readings.erase(std::next(reading).base());
  }
  mLock.unlock();
  for (const std::function<void()>& call : postponed)
    call();
}
}
