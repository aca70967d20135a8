#pragma once

#include "auxiliaries/LoopMode.h"
#include "auxiliaries/ThreadWrapper.h"
#include "auxiliaries/UnitParameterTemplate.h"

namespace boost::posix_time
{
class ptime;
class time_duration;
}

namespace lirka::aux
{
class EnumParameter;
namespace detail
{
class LoopedThreadWorker;
}

/// A thread that calls step() again and again, at the pace of its loop mode, until it is stopped.
/// An exception that leaves step() ends the run and is reported in the log.
class LoopedThread : public ThreadWrapper
{
public:
  LoopedThread(unsigned int loopMode, const unit::Time& stepSize, const unit::Time& fakeStepSize);
  explicit LoopedThread(const unit::Time& stepSize = unit::Time::from_value(0.02),
                        const unit::Time& idleTime = unit::Time::from_value(0.00001),
                        const unit::Time& simulatedTime = unit::Time::from_value(0.001),
                        unsigned int loopMode = LoopMode::RealDT);
  ~LoopedThread() override;

  /// The time is what the loop mode counts for this step.
  virtual void step(unit::Time time) = 0;
  /// Makes one step in the calling thread, unless the loop runs.
  void singleStep();
  /// Returns when the loop has counted another step or has ended. "real-time" and "simulated time" count none.
  void waitUntilStepped() const;

  // The step size and the loop mode of a run are those that the thread was started with.
  unit::Time getStepSize() const;
  void setStepSize(const unit::Time& time);
  unit::Time getFakeStepSize() const;
  void setFakeStepSize(const unit::Time& time);
  unit::Time getMinimumStepSize() const;
  void setMinimumStepSize(const unit::Time& time);
  unit::Time getIdleTimeParameter() const;
  void setIdleTime(const unit::Time& time);
  unit::Time getSimulatedTimeParameter() const;
  void setSimulatedTime(const unit::Time& time);
  Enum getLoopModeParameter() const;
  /// For loops whose steps also wait for others: no warning tells users to give them more time.
  void allowMissedSteps(bool isAllowed = true) { mMayMissSteps = isAllowed; }

  /// How many step sizes a step has covered: 1 for a loop that keeps its pace, not a number when none was counted.
  double getAverageStepsTaken() const;
  /// -2 before the first start.
  double getNumberOfStepsMissed() const;
  /// In UTC. These three throw before the first start.
  boost::posix_time::ptime getLastTimeStepStart() const;
  boost::posix_time::ptime getLastTimeStepEnd() const;
  boost::posix_time::time_duration getLastTimeStepDuration() const;

protected:
  const boost::intrusive_ptr<TimeParameter> mStepSize;
  const boost::intrusive_ptr<TimeParameter> mFakeStepSize;
  const boost::intrusive_ptr<TimeParameter> mMinimumSleepTime;
  const boost::intrusive_ptr<TimeParameter> mIdleTime;
  const boost::intrusive_ptr<TimeParameter> mSimulatedTime;
  const boost::intrusive_ptr<EnumParameter> mLoopMode;
  const boost::intrusive_ptr<BoolParameter> mUseDefaultCPUStep;

  void startHasFailed() override { releaseParameters(); }

private:
  LoopedThread(const unit::Time& stepSize, const unit::Time& fakeStepSize, const unit::Time& idleTime,
               const unit::Time& simulatedTime, unsigned int loopMode);

  boost::shared_ptr<detail::ThreadWorker> resetWorker() override;
  /// Null before the first start.
  boost::shared_ptr<detail::LoopedThreadWorker> worker() const;
  void lockParameters();
  void releaseParameters();
  void reportMissedSteps() const;

  boost::shared_ptr<detail::LoopedThreadWorker> mpWorker;
  std::atomic<bool> mMayMissSteps{false};
};
}
