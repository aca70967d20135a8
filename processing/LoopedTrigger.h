#pragma once

#include "auxiliaries/LoopedThread.h"
#include "auxiliaries/MovingAverage.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "processing/Trigger.h"

#include <atomic>
#include <mutex>

namespace lirka::proc
{
/// The clock of an architecture: a thread that calls its listeners, looped steps and groups, over and over, with the
/// time by which they shall advance.
class LoopedTrigger : public aux::LoopedThread, public Trigger
{
  Q_OBJECT

public:
  /// With the default step size of the architecture's pace, which it then follows.
  LoopedTrigger();
  explicit LoopedTrigger(unit::Time stepSize, const std::string& name = "");
  ~LoopedTrigger() override;

  void step(unit::Time time) override;
  /// The same for threads that nothing may leave: an exception goes into the log.
  void stepContained(unit::Time time);
  /// Start and stop the listeners; called around the thread's run and by the trigger stepper.
  void prepareStart();
  void processQuit();
  /// Whether the listeners are started.
  bool isActive() const;

  bool startWithAll() const;
  /// The step times of the last cycles; a copy, since the thread goes on.
  boost::shared_ptr<const aux::MovingAverage<unit::Time>> getStatistics() const;
  void setPreviousCustomCPUStepSize(unit::Time stepSize);
  void setUseDefaultCPUStepSize(bool useDefault);

  using Trigger::canTrigger;
  bool canTrigger(TriggerablePtr listener, std::string& reason) const override;
  bool canConnectTo(ConstTriggerablePtr listener) const override;

public Q_SLOTS:
  void onNameChanged();

Q_SIGNALS:
  void nameChanged();
  void triggerStarting();
  void triggerStarted();
  void triggerStopping();
  void triggerStopped();

private Q_SLOTS:
  void stepSizeManagementChanged();

private:
  /// Simulated time stands still for a trigger that runs while nobody steps all of them. Returns whether it did.
  bool advanceSimulatedTime(unit::Time time);
  void startHasFailed() override;
  void configurationLoaded() override;
  using Trigger::removeListener;
  void addListener(TriggerablePtr listener) override;
  void removeListener(Triggerable* listener) override;
  aux::BoolParameter& useDefaultParameter() const;
  bool usesDefaultCPUStepSize() const;
  /// Users set what has an effect: the step size while it paces the trigger and is not the default one, for example.
  void updateEditableParameters(unsigned int mode);
  void processSimulationModeChange(unsigned int mode);
  void processDefaultStepSizeChange(unit::Time stepSize);
  void processSimulationStepSizeChanged(unit::Time stepSize);

  unit::Time mTimeOfLastStep = unit::Time::from_value(-1); // used by the trigger's own thread only
  aux::MovingAverage<unit::Time> mStatistics{50};
  mutable std::mutex mStatisticsMutex;
  std::vector<boost::signals2::scoped_connection> mClockConnections;
  bool mLastStepSizeManagement;
  boost::intrusive_ptr<aux::BoolParameter> mStartWithAll;
  boost::intrusive_ptr<aux::TimeParameter> mPreviousCustomStepSize;
};
}
