/*
 * Runs a piece of work in a detached thread that was started beforehand: one semaphore tells it to
 * begin, the other tells the waiting caller that it is done.
 */
#include "auxiliaries/StandbyThread.h"

#include <cerrno>
#include <ctime>
#include <thread>

namespace lirka::aux
{
StandbyThread::StandbyThread(const std::function<void()>& work)
{
  sem_init(&mBegin, 0, 0);
  sem_init(&mEnd, 0, 0);
  std::thread([this, work] {
    for (;;)
      if (sem_wait(&mBegin) == 0)
      {
        try
        {
          work();
        }
        catch (...) // This thread would count as crashed, too, and the other wait in vain.
        {}
        sem_post(&mEnd);
      }
  }).detach();
}

bool StandbyThread::work(int seconds)
{
  sem_post(&mBegin);
  timespec deadline;
  clock_gettime(CLOCK_MONOTONIC, &deadline);
  deadline.tv_sec += seconds;
  int result;
  // An interrupted wait goes on with the same absolute deadline, so interruptions do not lengthen
  // the patience.
  while ((result = sem_clockwait(&mEnd, CLOCK_MONOTONIC, &deadline)) != 0 && errno == EINTR)
    ;
  return result == 0;
}
}
