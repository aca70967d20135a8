/*
 * Paces the steps of a looped thread: work() clears the statistics and enters the loop of the
 * chosen mode, which runs until a stop is requested. Loops that go by the clock open a time span
 * with beginAt() and move it on with advanceTo() before each step. Those with a deadline also
 * count how many step sizes a step has covered. The span and the statistics change under mLock, so
 * that the getters can be called from other threads during a step.
 */
#include "auxiliaries/detail/LoopedThreadWorker.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LoopedThread.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/randomGenerators.h"

#include <algorithm>
#include <cmath>

namespace lirka::aux::detail
{
namespace
{
using namespace std::chrono_literals;

template<class Duration> double inSeconds(Duration duration) { return std::chrono::duration<double>(duration).count(); }

/// Parameters read from a file are not limited, so anything may come.
std::chrono::steady_clock::duration durationOf(const unit::Time& time)
{
  // About 101 years. A clock that counts nanoseconds in 64 bits holds some 9.2e9 seconds, so the
  // cast below cannot overflow.
  constexpr double CENTURY = 3.2e9;
  // Negative values and NaN both fail the comparison and become 0.
  const double seconds = time.value() > 0 ? std::min(time.value(), CENTURY) : 0;
  return std::chrono::duration_cast<std::chrono::steady_clock::duration>(std::chrono::duration<double>(seconds));
}

boost::posix_time::time_duration toMicroseconds(std::chrono::nanoseconds duration)
{
  return boost::posix_time::microseconds(duration.count() / 1000);
}

double timeFactor() { return Singleton<Settings>::getInstance()->getGlobalTimeFactor(); }
}

LoopedThreadWorker::LoopedThreadWorker(LoopedThread* thread) : ThreadWorker(thread), mpLoopedThread(thread)
{
  timeFactor(); // The first to ask waits for the settings to be read: that must not be a step.
}

void LoopedThreadWorker::work()
{
  // A run that is stopped before it begins keeps the statistics of the last one.
  if (mustStop())
    return;
  {
    const std::lock_guard<std::mutex> locker(mLock);
    mStatistics = Statistics();
  }
  // Mode and step size are read once for each run, so changes to them wait for the next call of
  // work().
  runLoop(mpLoopedThread->getLoopModeParameter().id());
}

void LoopedThreadWorker::runLoop(unsigned int loopMode)
{
  switch (loopMode)
  {
  case LoopMode::RealTime: return runRealTime();
  case LoopMode::Fixed: return runFixed(stepSize(1ms));
  case LoopMode::FixedAdaptive: return runFixedAdaptive(stepSize(1us));
  case LoopMode::Simulated: return runSimulated();
  case LoopMode::RealDT: return runDeltaT(stepSize(1us), false);
  case LoopMode::FakeDT: return runDeltaT(stepSize(1us), true);
  default: LIRKA_ASSERT(false);
  }
}

void LoopedThreadWorker::runRealTime()
{
  beginAt(Clock::now());
  while (!mustStop())
  {
    // The span reaches back to the start of the previous step and so includes the idle time.
    advanceTo(Clock::now());
    step(inSeconds(mEnd - mStart) * timeFactor());
    idle();
  }
}

/// Hands whole multiples of the step size to the steps: deadlines that pass during a step are made up for by the next.
void LoopedThreadWorker::runFixed(Duration stepSize)
{
  seedRandomGenerators();
  beginAt(Clock::now());
  Moment deadline = mEnd + stepSize;
  while (waitUntil(deadline))
  {
    advanceTo(deadline);
    count((mEnd - mStart) / stepSize);
    step(inSeconds(mEnd - mStart) * timeFactor());
    const Duration late = Clock::now() - deadline;
    // Rounds the delay up to whole step sizes, but to one at least. With steps of 10 ms, a
    // deadline at 100 and a step that ends at 125, the next deadline is 130, and the next step
    // covers and counts 3 step sizes.
    deadline += stepSize * std::max<int64_t>(1, (late + stepSize - Duration(1)) / stepSize);
  }
}

/// A loop that has fallen behind makes its next step at once, with the time that has really passed.
void LoopedThreadWorker::runFixedAdaptive(Duration stepSize)
{
  seedRandomGenerators();
  beginAt(Clock::now());
  Moment deadline = mEnd + stepSize;
  while (waitUntil(deadline))
  {
    advanceTo(deadline);
    count(inSeconds(mEnd - mStart) / inSeconds(stepSize));
    step(inSeconds(mEnd - mStart) * timeFactor());
    // With steps of 10 ms, a deadline at 100 and a step that ends at 125, the next deadline is 125
    // instead of 110; that step then counts as 2.5.
    deadline = std::max(deadline + stepSize, Clock::now());
  }
}

// Takes the step size from a parameter, read anew each time. The span stays as the last timed run
// left it.
void LoopedThreadWorker::runSimulated()
{
  while (!mustStop())
  {
    step(mpLoopedThread->getSimulatedTimeParameter().value() * timeFactor());
    idle();
  }
}

void LoopedThreadWorker::runDeltaT(Duration stepSize, bool isFake)
{
  seedRandomGenerators();
  beginAt(Clock::now());
  Moment deadline = mEnd + stepSize;
  while (waitUntil(deadline))
  {
    advanceTo(Clock::now());
    step(isFake ? fakeStepSize() : inSeconds(mEnd - mStart));
    const Moment now = Clock::now();
    // Up to one step size of delay is caught up by keeping the old rhythm. Beyond that the rhythm
    // starts afresh: with steps of 10 ms, a deadline at 100 and a step that ends at 125, this
    // counts 3 and sets the next deadline to 125.5.
    const bool isLate = deadline + stepSize < now;
    count(isLate ? (now - deadline) / stepSize + 1 : 1);
    deadline = isLate ? now + stepSize / 20 : deadline + stepSize;
  }
}

// Rounds to whole microseconds first. Whatever is then below the minimum becomes 1 ms, so the
// loops never divide by zero.
LoopedThreadWorker::Duration LoopedThreadWorker::stepSize(Duration minimum) const
{
  const auto size = std::chrono::round<std::chrono::microseconds>(durationOf(mpLoopedThread->getStepSize()));
  if (size >= minimum)
    return size;
  Singleton<Log>::getInstance()->warning(
    "Step size is zero in lirka::aux::LoopMode::Fixed, defaulting to one millisecond.",
    "lirka::aux::LoopedThread::run()");
  return 1ms;
}

/// Whole microseconds; the small addend keeps those that a double holds from below.
double LoopedThreadWorker::fakeStepSize() const
{
  // A product of 2999.9999999 gives 3000 instead of 2999, while 2999.5 still gives 2999.
  return std::floor(mpLoopedThread->getFakeStepSize().value() * 1e6 + 0.001) / 1e6;
}

// A step may destroy the wrapper, which is the looped thread itself. The plain mpLoopedThread
// would then dangle, so the loops ask here after each step before they use it again.
bool LoopedThreadWorker::mustStop() const { return !mpWrapper || mpWrapper->stopRequested(); }

bool LoopedThreadWorker::waitUntil(Moment moment)
{
  if (!mustStop())
    pauseFor(moment - Clock::now());
  // Asked again, since the stop may have been requested during the pause.
  return !mustStop();
}

void LoopedThreadWorker::idle()
{
  if (!mustStop())
    pauseFor(durationOf(mpLoopedThread->getIdleTimeParameter()));
}

void LoopedThreadWorker::pauseFor(Duration duration)
{
  mpWrapper->pauseUntil(std::chrono::steady_clock::now() + duration);
}

void LoopedThreadWorker::step(double seconds) { mpLoopedThread->step(unit::Time::from_value(seconds)); }

void LoopedThreadWorker::beginAt(Moment moment)
{
  const std::lock_guard<std::mutex> locker(mLock);
  mStart = mEnd = mBegin = moment;
  // The system clock is read only here; later changes to it do not shift the reported times.
  const auto sinceEpoch = std::chrono::system_clock::now().time_since_epoch();
  mBeginInUniversalTime = boost::posix_time::ptime({1970, 1, 1}, toMicroseconds(sinceEpoch));
}

void LoopedThreadWorker::advanceTo(Moment moment)
{
  const std::lock_guard<std::mutex> locker(mLock);
  // Each span begins where the last one ended, so no time is lost between steps.
  mStart = mEnd;
  mEnd = moment;
}

// A step that covers 3 step sizes adds 1 to the steps and 3 to those taken, so stepsMissed() grows
// by 2.
void LoopedThreadWorker::count(double stepsTaken)
{
  const std::lock_guard<std::mutex> locker(mLock);
  ++mStepsOfAllRuns;
  ++mStatistics.steps;
  mStatistics.stepsTaken += stepsTaken;
  mStatistics.maxStepsTaken = std::max(mStatistics.maxStepsTaken, stepsTaken);
}

LoopedThreadWorker::Statistics LoopedThreadWorker::getStatistics() const
{
  const std::lock_guard<std::mutex> locker(mLock);
  return mStatistics;
}

boost::posix_time::ptime LoopedThreadWorker::getLastTimeStepStart() const
{
  const std::lock_guard<std::mutex> locker(mLock);
  return toUniversalTime(mStart);
}

boost::posix_time::ptime LoopedThreadWorker::getLastTimeStepEnd() const
{
  const std::lock_guard<std::mutex> locker(mLock);
  return toUniversalTime(mEnd);
}

boost::posix_time::ptime LoopedThreadWorker::toUniversalTime(Moment moment) const
{
  return mBeginInUniversalTime + toMicroseconds(moment - mBegin);
}
}
