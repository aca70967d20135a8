#pragma once

#include <functional>
#include <semaphore.h>

namespace lirka::aux
{
/// Works in place of a thread that has crashed: that may hold any lock, that of the memory as well, and so can do
/// nothing more by itself. The thread never ends, and uses this object until the process does.
class StandbyThread
{
public:
  explicit StandbyThread(const std::function<void()>& work);
  StandbyThread(const StandbyThread&) = delete;

  /// Lets it do its work once. May be called by a handler of signals. Returns whether the work ended within the
  /// patience.
  bool work(int seconds);

private:
  sem_t mBegin, mEnd;
};
}
