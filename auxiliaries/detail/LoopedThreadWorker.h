#pragma once

#include "auxiliaries/PausableClock.h"
#include "auxiliaries/detail/ThreadWorker.h"

#include <atomic>
#include <boost/date_time/posix_time/posix_time_types.hpp>
#include <chrono>
#include <mutex>

namespace lirka::aux
{
class LoopedThread;

namespace detail
{
/// The loops of a looped thread, one for each loop mode. They pace themselves by a clock that nobody can set.
class LoopedThreadWorker : public ThreadWorker
{
public:
  /// A step that comes late covers more than one step size.
  struct Statistics
  {
    uint64_t steps = 0;
    double stepsTaken = 0;
    double maxStepsTaken = 0;
    double stepsMissed() const { return stepsTaken - steps; }
  };

  explicit LoopedThreadWorker(LoopedThread* thread);

  void work() override;

  /// Of the present run, or else the last.
  Statistics getStatistics() const;
  /// Grows with each counted step, also when a new run begins.
  uint64_t countStepsOfAllRuns() const { return mStepsOfAllRuns; }
  boost::posix_time::ptime getLastTimeStepStart() const;
  boost::posix_time::ptime getLastTimeStepEnd() const;

private:
  using Clock = PausableClock;
  using Moment = Clock::time_point;
  using Duration = Clock::duration;

  void runLoop(unsigned int loopMode);
  void runRealTime();
  void runFixed(Duration stepSize);
  void runFixedAdaptive(Duration stepSize);
  void runSimulated();
  void runDeltaT(Duration stepSize, bool isFake);

  Duration stepSize(Duration minimum) const;
  double fakeStepSize() const;
  bool mustStop() const;
  /// Returns false when the loop has to end.
  bool waitUntil(Moment moment);
  void idle();
  void pauseFor(Duration duration);
  void step(double seconds);

  void beginAt(Moment moment);
  void advanceTo(Moment moment);
  void count(double stepsTaken);
  boost::posix_time::ptime toUniversalTime(Moment moment) const;

  LoopedThread* const mpLoopedThread;

  mutable std::mutex mLock;
  Statistics mStatistics;
  std::atomic<uint64_t> mStepsOfAllRuns{0};
  // The last step covers the time between these two. Only the loop changes them.
  Moment mStart;
  Moment mEnd;
  Moment mBegin;
  boost::posix_time::ptime mBeginInUniversalTime;
};
}
}
