#include "auxiliaries/ReentrantReadWriteLock.h"

#include <algorithm>
#include <vector>

namespace lirka::aux
{
namespace
{
struct Reading
{
  const ReentrantReadWriteLock* lock;
  int depth;
};
thread_local std::vector<Reading> readings; // a handful at most

auto find(const ReentrantReadWriteLock* lock)
{
  return std::find_if(readings.rbegin(), readings.rend(), [&](const Reading& entry) { return entry.lock == lock; });
}
}

void ReentrantReadWriteLock::lockForRead()
{
  const auto reading = find(this);
  if (reading != readings.rend())
  {
    ++reading->depth;
    return;
  }
  mLock.lockForRead();
  readings.push_back({this, 1});
}

bool ReentrantReadWriteLock::isReadByThisThread() const { return find(this) != readings.rend(); }

void ReentrantReadWriteLock::unlock()
{
  const auto reading = find(this);
  if (reading != readings.rend())
  {
    if (--reading->depth > 0)
      return;
    readings.erase(std::next(reading).base());
  }
  mLock.unlock();
}
}
