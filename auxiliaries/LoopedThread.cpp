/*
 * Runs step() again and again in a thread, with the pace set by parameters. A
 * detail::LoopedThreadWorker, replaced by resetWorker(), keeps the counts and times that the
 * statistics methods read. The start signal makes the parameters of the pace constant; the quit
 * signal releases some of them and reports a run that was too slow. Methods fetch the worker
 * through worker(), which may return null before the first run.
 */
#include "auxiliaries/LoopedThread.h"

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/detail/LoopedThreadWorker.h"
#include "auxiliaries/lockedValue.h"

#include <algorithm>
#include <sstream>

namespace lirka::aux
{
namespace
{
boost::intrusive_ptr<TimeParameter> timeParameter(LoopedThread* owner, const char* name, const unit::Time& value,
                                                  double lowerLimit)
{
  // The limit is in seconds, as are the other plain numbers given to from_value() here.
  return new TimeParameter(owner, name, value, unit::Time::from_value(lowerLimit));
}
}

LoopedThread::LoopedThread(unsigned int loopMode, const unit::Time& stepSize, const unit::Time& fakeStepSize)
  : LoopedThread(stepSize, fakeStepSize, unit::Time::from_value(0.00001), unit::Time::from_value(0.001), loopMode)
{}

// The fake Euler step size starts out equal to the step size.
LoopedThread::LoopedThread(const unit::Time& stepSize, const unit::Time& idleTime, const unit::Time& simulatedTime,
                           unsigned int loopMode)
  : LoopedThread(stepSize, stepSize, idleTime, simulatedTime, loopMode)
{}

// The minimum sleep time starts at a hundredth of the step size: 0.02 s gives 0.0002 s.
LoopedThread::LoopedThread(const unit::Time& stepSize, const unit::Time& fakeStepSize, const unit::Time& idleTime,
                           const unit::Time& simulatedTime, unsigned int loopMode)
  : mStepSize(timeParameter(this, "step size", stepSize, 0.001)),
    mFakeStepSize(timeParameter(this, "fake Euler step size", fakeStepSize, 0.001)),
    mMinimumSleepTime(timeParameter(this, "minimum sleep time", stepSize * 0.01, 0.00001)),
    mIdleTime(timeParameter(this, "idle time", idleTime, 0)),
    mSimulatedTime(timeParameter(this, "simulated time", simulatedTime, std::numeric_limits<double>::min())),
    mLoopMode(new EnumParameter(this, "loop mode", LoopMode::typePtr(), loopMode)),
    mUseDefaultCPUStep(new BoolParameter(this, "use default CPU step", true))
{
  connectToStartSignal([this] { lockParameters(); });
  connectToQuitSignal([this] { releaseParameters(); });
  connectToQuitSignal([this] { reportMissedSteps(); });
}

// Derived classes whose step() uses their own members have to stop the thread in their own
// destructor, since those members are gone by now.
LoopedThread::~LoopedThread() { stop(); }

boost::shared_ptr<detail::ThreadWorker> LoopedThread::resetWorker()
{
  const boost::shared_ptr<detail::LoopedThreadWorker> worker(new detail::LoopedThreadWorker(this));
  // Stored atomically because other threads may call worker() meanwhile. Whoever has fetched the
  // old worker keeps it alive through the shared pointer.
  boost::atomic_store(&mpWorker, worker);
  return worker;
}

boost::shared_ptr<detail::LoopedThreadWorker> LoopedThread::worker() const { return boost::atomic_load(&mpWorker); }

void LoopedThread::lockParameters()
{
  if (getLoopModeParameter().id() == Enum::UNDEFINED) // A file misspelt it, and a warning has said so.
    mLoopMode->makeDefault();
  // The fake Euler step size and the minimum sleep time are not listed, so this leaves them as
  // they are.
  const ParameterPtr parameters[] = {mLoopMode, mUseDefaultCPUStep, mIdleTime, mStepSize, mSimulatedTime};
  for (const ParameterPtr& parameter : parameters)
    parameter->setConstant(true);
}

/// The others stay constant: derived classes decide who sets them.
void LoopedThread::releaseParameters()
{
  mLoopMode->setConstant(false);
  // In the mode FakeDT this parameter stays constant after the run as well.
  mUseDefaultCPUStep->setConstant(getLoopModeParameter().id() == LoopMode::FakeDT);
}

// Does one step in the calling thread, and only while the looped thread is not running.
void LoopedThread::singleStep()
{
  if (isRunningNolocking())
    return Singleton<Log>::getInstance()->warning("LoopedThread is already running, singleStep has no effect",
                                                  "lirka::aux::LoopedThread::singleStep()");
  // Only the mode Simulated hands over the simulated time; every other mode gets the step size.
  step(getLoopModeParameter().id() == LoopMode::Simulated ? getSimulatedTimeParameter() : getStepSize());
}

// Polls the step counter until it changes. It also returns once the thread has stopped, and at
// once when called from the thread itself, which would otherwise wait for its own next step.
void LoopedThread::waitUntilStepped() const
{
  const auto mpWorker = worker();
  LIRKA_ASSERT(mpWorker);
  // Each pause lasts 1.5 step sizes, but no longer than this: a step size of 0.002 s gives 0.003
  // s, and one of 0.1 s gives 0.01 s.
  const auto longestPause = unit::Time::from_value(0.01);
  const uint64_t stepsBefore = mpWorker->countStepsOfAllRuns();
  while (isRunning() && !isCurrentThread() && mpWorker->countStepsOfAllRuns() == stepsBefore)
    std::this_thread::sleep_for(std::chrono::duration<double>(std::min(1.5 * getStepSize(), longestPause).value()));
}

unit::Time LoopedThread::getStepSize() const { return lockedValue(mStepSize); }
void LoopedThread::setStepSize(const unit::Time& time) { mStepSize->setValue(time, true); }
unit::Time LoopedThread::getFakeStepSize() const { return lockedValue(mFakeStepSize); }
void LoopedThread::setFakeStepSize(const unit::Time& time) { mFakeStepSize->setValue(time, true); }
// Despite their names, this method and its setter work on the parameter "minimum sleep time".
unit::Time LoopedThread::getMinimumStepSize() const { return lockedValue(mMinimumSleepTime); }
void LoopedThread::setMinimumStepSize(const unit::Time& time) { mMinimumSleepTime->setValue(time, true); }
unit::Time LoopedThread::getIdleTimeParameter() const { return lockedValue(mIdleTime); }
void LoopedThread::setIdleTime(const unit::Time& time) { mIdleTime->setValue(time, true); }
unit::Time LoopedThread::getSimulatedTimeParameter() const { return lockedValue(mSimulatedTime); }
void LoopedThread::setSimulatedTime(const unit::Time& time) { mSimulatedTime->setValue(time, true); }
Enum LoopedThread::getLoopModeParameter() const { return lockedValue(mLoopMode); }

double LoopedThread::getAverageStepsTaken() const
{
  const auto mpWorker = worker();
  // 0 means that there is no worker yet.
  if (!mpWorker)
    return 0;
  const auto statistics = mpWorker->getStatistics();
  return statistics.stepsTaken / statistics.steps;
}

double LoopedThread::getNumberOfStepsMissed() const
{
  const auto mpWorker = worker();
  // Without a worker the result is -2, which cannot be mistaken for a run that missed nothing.
  return mpWorker ? mpWorker->getStatistics().stepsMissed() : -2;
}

// Needs a worker, so the thread must have been started before; there is no substitute value as in
// the statistics above.
boost::posix_time::ptime LoopedThread::getLastTimeStepStart() const
{
  const auto mpWorker = worker();
  LIRKA_ASSERT(mpWorker != NULL);
  return mpWorker->getLastTimeStepStart();
}

boost::posix_time::ptime LoopedThread::getLastTimeStepEnd() const
{
  const auto mpWorker = worker();
  LIRKA_ASSERT(mpWorker != NULL);
  return mpWorker->getLastTimeStepEnd();
}

boost::posix_time::time_duration LoopedThread::getLastTimeStepDuration() const
{
  return getLastTimeStepEnd() - getLastTimeStepStart();
}

// Called by the quit signal, when a worker exists, so the pointer is not checked.
void LoopedThread::reportMissedSteps() const
{
  const auto statistics = worker()->getStatistics();
  // One late step now and then is normal on a machine that has other work as well, also in a short run.
  const bool isTooSlow = statistics.stepsMissed() > std::max(1., 0.1 * statistics.steps);
  // Of 100 steps more than 10 must be missed for a warning, of 5 steps more than 1. A run of a
  // single step has no interval to judge, and mMayMissSteps turns the report off.
  if (mMayMissSteps || statistics.steps <= 1 || !isTooSlow)
    return;
  std::ostringstream text;
  text << "The system was not fast enough to stay to scheduled thread timing. Consider using a larger step size.\n"
       << "Execution stats:\n  avg. time steps between execution: " << getAverageStepsTaken()
       << "\n  max. time steps between execution: " << statistics.maxStepsTaken;
  // The second text is the source that log filters see, so changing it may affect a filter that
  // looks for it.
  Singleton<Log>::getInstance()->warning(text.str(), "lirka::aux::LoopedThread::stopStatistics()");
}
}
