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
  readings.push_back({this, 1});
}

bool ReentrantReadWriteLock::isReadByThisThread() const
{
  std::vector<Reading>& readings = readingsOfThread();
  return find(readings, this) != readings.rend();
}

void ReentrantReadWriteLock::unlock()
{
  std::vector<Reading>& readings = readingsOfThread();
  const auto reading = find(readings, this);
  if (reading != readings.rend())
  {
    if (--reading->depth > 0)
      return;
    readings.erase(std::next(reading).base());
  }
  mLock.unlock();
}
}
