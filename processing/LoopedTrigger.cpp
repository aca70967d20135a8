/*
 * Runs a thread that sends its listeners a time step in every cycle and follows the global clock's
 * loop mode and step sizes. When started or stopped, it announces this and takes its followers
 * along. In simulated time, either the group's trigger stepper or the triggers themselves move the
 * clock; for the latter, SharedCycle lets one trigger move it for all and has each cycle recorded
 * once. Cycles run under the listeners' lock, and statistics have a mutex of their own because
 * other threads may read them.
 */
#include "processing/LoopedTrigger.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/randomGenerators.h"
#include "processing/Arguments.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Group.h"

#include <opencv2/core.hpp>

namespace lirka::proc
{
LoopedTrigger::LoopedTrigger() : LoopedTrigger(aux::globalClock()->getDefaultCPUStepSize()) {}

LoopedTrigger::LoopedTrigger(unit::Time stepSize, const std::string& name)
  : LoopedThread(aux::LoopMode::FakeDT, stepSize, unit::Time::from_value(0.02)),
    Trigger(name),
    mStartWithAll(new aux::BoolParameter(this, "start with all", true)),
    mPreviousCustomStepSize(new aux::TimeParameter(this, "previous custom step size", unit::Time::from_value(0.02),
                                                   unit::Time::from_value(0.001)))
{
  mPreviousCustomStepSize->markAdvanced(true);
  // Set before the connection below, so that stepSizeManagementChanged() can tell a real change
  // from a repeated value.
  mLastStepSizeManagement = usesDefaultCPUStepSize();
  connect(LoopedThread::getParameter("use default CPU step").get(), &aux::Parameter::valueChanged, this,
          &LoopedTrigger::stepSizeManagementChanged);
  const auto clock = aux::globalClock();
  // The signals below report later changes only, so the present mode and step size are taken over
  // by hand.
  processSimulationModeChange(clock->getLoopMode());
  processSimulationStepSizeChanged(clock->getSimulationStepSize());
  mClockConnections.emplace_back(clock->connectToDefaultCPUStepSizeChangedSignal(
    [this](const unit::Time& size) { processDefaultStepSizeChange(size); }));
  mClockConnections.emplace_back(
    clock->connectToLoopModeChangedSignal([this](unsigned int mode) { processSimulationModeChange(mode); }));
  mClockConnections.emplace_back(clock->connectToSimulationStepSizeChangedSignal(
    [this](const unit::Time& size) { processSimulationStepSizeChanged(size); }));
  connect(LoopedThread::getParameter("name").get(), &aux::Parameter::valueChanged, this, &LoopedTrigger::onNameChanged);
  connectToStartSignal([this] { prepareStart(); });
  connectToQuitSignal([this] { processQuit(); });
  connectToQuitSignal([this] { updateEditableParameters(aux::globalClock()->getLoopMode()); });
}

LoopedTrigger::~LoopedTrigger()
{
  // The clock must not call into an object that is going away. The loop is stopped here, while the
  // members that step() uses still exist.
  mClockConnections.clear();
  stop();
}

namespace
{
/// The simulated cycle that triggers share whom users start one by one. One of them moves the time on for all, and may
/// be slower than the next one to do so.
class SharedCycle
{
public:
  static SharedCycle& getInstance()
  {
    static SharedCycle instance;
    return instance;
  }

  /// Returns whether the time stood still since the last cycle, else another trigger has just moved it.
  bool moveTimeOn(unit::Time& moment, unit::Time step)
  {
    // Comparing and moving the time must happen under one lock, or two triggers could both find it
    // standing still. Say two triggers last stepped at 1.00 with a step of 0.02. The first finds
    // the clock at 1.00 and moves it to 1.02. The second still holds 1.00, sees 1.02, adopts it
    // and returns false. Whoever comes next moves on to 1.04.
    const std::lock_guard<std::mutex> guard(mMutex);
    const auto clock = aux::globalClock();
    const bool stoodStill = clock->getTime() == moment;
    if (stoodStill)
    {
      // Closes the old cycle before the time moves, in case the trigger that began it is still
      // busy.
      recordOnce(moment);
      clock->addTime(step);
      mUnrecorded = clock->getTime();
    }
    moment = clock->getTime();
    return stoodStill;
  }

  // Called by the trigger that moved the time, once its listeners are done. If a faster trigger
  // has moved on from 1.02 to 1.04 meanwhile, 1.02 is recorded already and this does nothing.
  void end(unit::Time moment)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    recordOnce(moment);
  }

private:
  void recordOnce(unit::Time moment)
  {
    // An empty optional differs from every moment, so a cycle that is already recorded ends here
    // too.
    if (mUnrecorded != moment)
      return;
    mUnrecorded.reset();
    aux::Singleton<aux::Recorder>::getInstance()->recordCycle();
  }

  std::mutex mMutex;
  // The time of the cycle that still has to be recorded, empty if there is none.
  std::optional<unit::Time> mUnrecorded;
};
}

bool LoopedTrigger::advanceSimulatedTime(unit::Time time)
{
  const GroupPtr root = Group::rootOf(getGroup());
  if (!root || !root->isTriggerStepperRunning())
    return SharedCycle::getInstance().moveTimeOn(mTimeOfLastStep, time);
  // While the stepper runs, the clock is left to it. Noting its time lets this trigger find the
  // clock standing still, and move it, should the stepper stop.
  mTimeOfLastStep = aux::globalClock()->getTime();
  return false;
}

namespace
{
/// Real time is counted in whole milliseconds, and steps would take a second cycle in one of them for the first again.
unit::Time makeLater(unit::Time moment, unit::Time last)
{
  // With a last step at 5.000, a moment of 5.000 becomes 5.000000001 and one of 5.001 stays. If
  // the clock was reset to 0, the last step is far ahead and the new moment is taken as it is.
  const double ahead = last.value() - moment.value();
  return ahead >= 0 && ahead < 0.001 ? unit::Time::from_value(last.value() + 1e-9) : moment;
}
}

void LoopedTrigger::step(unit::Time time)
{
  const auto clock = aux::globalClock();
  bool hasMovedTime = false;
  // Calls from other threads keep the time they pass in and do not move the clock.
  if (isCurrentThread() && clock->getLoopMode() == aux::LoopMode::FakeDT)
  {
    time = clock->getSimulationStepSize();
    hasMovedTime = advanceSimulatedTime(time);
  }
  // Another trigger may have moved the clock again by now. The moment stored by this one still
  // names its own cycle, and end() needs exactly that value.
  unit::Time moment = hasMovedTime ? mTimeOfLastStep : clock->getTime();
  if (isCurrentThread() && clock->getLoopMode() == aux::LoopMode::RealDT)
    moment = mTimeOfLastStep = makeLater(moment, mTimeOfLastStep);
  aux::seedRandomGenerators();
  cv::Mat discarded(50, 50, CV_32F); // The first numbers after a new seed resemble each other.
  cv::randn(discarded, 0, 1);
  // Made once, so that all listeners of a cycle see the same step, moment and count of resets.
  const auto arguments = boost::make_shared<StepTime>(time, moment, clock->countResets());
  const TriggerPtr self = boost::dynamic_pointer_cast<Trigger>(shared_from_this());
  {
    // Kept to the end of the cycle: whoever removes a listener relies on waiting for it.
    const ListenersLock lock(*this);
    for (const TriggerablePtr& listener : getListeners())
      listener->onTrigger(arguments, self);
  }
  // Not reached if a listener throws. The cycle is then recorded when a trigger next moves the
  // time.
  if (hasMovedTime)
    SharedCycle::getInstance().end(moment);
  const std::lock_guard<std::mutex> guard(mStatisticsMutex);
  mStatistics.append(time);
}

// An exception that left the thread's function would end the program, so it costs one cycle and a
// log entry instead.
void LoopedTrigger::stepContained(unit::Time time)
{
  try
  {
    step(time);
  }
  catch (const std::exception& error)
  {
    logError(error.what(), "lirka::proc::LoopedTrigger::step()");
  }
  catch (...)
  {
    logError("An exception of unknown type ended a cycle.", "lirka::proc::LoopedTrigger::step()");
  }
}

void LoopedTrigger::prepareStart()
{
  aux::globalClock()->start();
  // The signals and the followers come only with a real change of state, so a repeated start or
  // quit has no further effect.
  if (!mLead->setActive(true))
    return;
  Q_EMIT triggerStarting();
  startFollowers(copyOfListeners());
  Q_EMIT triggerStarted();
}

void LoopedTrigger::processQuit()
{
  if (!mLead->setActive(false))
    return;
  Q_EMIT triggerStopping();
  stopFollowers(copyOfListeners());
  Q_EMIT triggerStopped();
}

// Followers may have been started by prepareStart() already, so a failed start is undone like a
// quit.
void LoopedTrigger::startHasFailed()
{
  LoopedThread::startHasFailed();
  processQuit();
  updateEditableParameters(aux::globalClock()->getLoopMode());
}

bool LoopedTrigger::isActive() const { return mLead->isActive(); }

// Listeners

bool LoopedTrigger::canTrigger(TriggerablePtr listener, std::string& reason) const
{
  const std::string refusal = "Cannot connect looped trigger to the target connectable because the target ";
  const ConstGroupPtr group = getGroup();
  const auto element = boost::dynamic_pointer_cast<const Element>(listener);
  // The test for groups applies only if both sides have one; a trigger or listener without a group
  // is accepted.
  if (!listener->isLooped())
    reason = refusal + "is not looped.";
  else if (group && element && element->getGroup() && !group->contains(element)) // No file could name it.
    reason = refusal + "lies outside the trigger's group.";
  else
    return true;
  return false;
}

// A listener has one looped trigger at most, so one that is taken is refused.
bool LoopedTrigger::canConnectTo(ConstTriggerablePtr listener) const
{
  return listener->isLooped() && !listener->getLoopedTrigger();
}

void LoopedTrigger::addListener(TriggerablePtr listener)
{
  // The listener knows its trigger before a cycle can reach it. Removal goes the other way round:
  // it forgets the trigger only once it is off the list.
  listener->setLoopedTrigger(boost::dynamic_pointer_cast<LoopedTrigger>(shared_from_this()));
  Trigger::addListener(listener);
}

void LoopedTrigger::removeListener(Triggerable* listener)
{
  Trigger::removeListener(listener);
  listener->resetLoopedTrigger();
}

// Step sizes

bool LoopedTrigger::startWithAll() const { return aux::lockedValue(mStartWithAll); }

boost::shared_ptr<const aux::MovingAverage<unit::Time>> LoopedTrigger::getStatistics() const
{
  // Returns a copy, so the caller can read it without the lock while cycles go on.
  const std::lock_guard<std::mutex> guard(mStatisticsMutex);
  return boost::make_shared<aux::MovingAverage<unit::Time>>(mStatistics);
}

void LoopedTrigger::setPreviousCustomCPUStepSize(unit::Time stepSize)
{
  mPreviousCustomStepSize->setValue(stepSize, true);
}

aux::BoolParameter& LoopedTrigger::useDefaultParameter() const
{
  return *boost::const_pointer_cast<aux::BoolParameter>(
    boost::dynamic_pointer_cast<const aux::BoolParameter>(LoopedThread::getParameter("use default CPU step")));
}

bool LoopedTrigger::usesDefaultCPUStepSize() const { return useDefaultParameter().getValue(); }

void LoopedTrigger::setUseDefaultCPUStepSize(bool useDefault) { useDefaultParameter().setValue(useDefault); }

void LoopedTrigger::stepSizeManagementChanged()
{
  const bool useDefault = usesDefaultCPUStepSize();
  if (useDefault == mLastStepSizeManagement)
    return;
  mLastStepSizeManagement = useDefault;
  // Has to be saved before the step size is overwritten. With a custom size of 0.05 and a default
  // of 0.02, switching the default on stores 0.05 and sets 0.02; switching it off brings 0.05
  // back.
  if (useDefault)
    mPreviousCustomStepSize->setValue(getStepSize());
  setStepSize(useDefault ? aux::globalClock()->getDefaultCPUStepSize() : mPreviousCustomStepSize->getValue());
  LoopedThread::getParameter("step size")->setConstant(useDefault);
}

void LoopedTrigger::configurationLoaded()
{
  // The step sizes of a file belong together: only users who change their mind get the other one.
  mLastStepSizeManagement = usesDefaultCPUStepSize();
  LoopedThread::configurationLoaded();
  // A running trigger gets this update when it quits.
  if (!isRunning())
    updateEditableParameters(aux::globalClock()->getLoopMode());
}

void LoopedTrigger::updateEditableParameters(unsigned int mode)
{
  const bool isPaced = mode == aux::LoopMode::RealTime || mode == aux::LoopMode::Fixed
                       || mode == aux::LoopMode::FixedAdaptive || mode == aux::LoopMode::RealDT;
  useDefaultParameter().setConstant(!isPaced);
  // Editable only in a paced mode and with a custom size, since the default would replace what
  // users enter.
  LoopedThread::getParameter("step size")->setConstant(!isPaced || usesDefaultCPUStepSize());
  mStartWithAll->setConstant(mode == aux::LoopMode::FakeDT); // which steps all together, whatever users choose here
}

void LoopedTrigger::processSimulationModeChange(unsigned int mode)
{
  updateEditableParameters(mode);
  LoopedThread::getParameterAs<aux::EnumParameter>("loop mode")->setValue(mode, true);
}

void LoopedTrigger::processDefaultStepSizeChange(unit::Time stepSize)
{
  // A running trigger keeps its step size, and so does one with a custom size.
  if (!isRunning() && usesDefaultCPUStepSize())
    setStepSize(stepSize);
}

void LoopedTrigger::processSimulationStepSizeChanged(unit::Time stepSize) { setFakeStepSize(stepSize); }

void LoopedTrigger::onNameChanged()
{
  const GroupPtr group = getGroup();
  // Without a group there is no entry to rename, and nameChanged() is not emitted.
  if (!group)
    return;
  group->updateObjectName(boost::dynamic_pointer_cast<Element>(shared_from_this()));
  Q_EMIT nameChanged();
}

namespace
{
// The value itself is not read; initialising it is what declares the class.
[[maybe_unused]] const bool declared = declareElement<LoopedTrigger>(
  {"lirka.processing.LoopedTrigger", "Triggers", ":/triggers/looped_trigger.svg",
   "A trigger that, when started, periodically sends out a trigger signal. Along this signal, a time is sent that "
   "tells any attached steps by how much time they should advance their internal calculations.\n\nThis is useful, "
   "e.g., for iterating a dynamical system using the Euler method: the time sent with the trigger signal can be used "
   "as the step time, and the approximation can be updated using it."});
}
}

#include "moc_LoopedTrigger.cpp"
