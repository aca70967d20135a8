// How a component communicates: starting, stopping, and what each step of its loop does.
#include "devices/Component.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/LoopFunctionInThread.h"
#include "auxiliaries/describeCurrentException.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/Channel.h"
#include "devices/ComponentDataCollection.h"
#include "devices/RunningComponents.h"
#include "devices/exceptions.h"

#include <boost/units/io.hpp>

namespace lirka::dev
{
// Starting and stopping

void Component::start()
{
  clearController();
  startCommunication(false);
  mConnectedHookSignal();
}

void Component::stop()
{
  stopCommunication();
  mDisconnectedHookSignal();
}

void Component::startCommunication(bool suppressUserSideInteraction)
{
  constexpr int STEPS_TO_WAIT_FOR = 3;

  mSuppressUserSideInteraction = suppressUserSideInteraction;
  const std::lock_guard<std::mutex> starting(mCommunicationMutex);
  if (getInstalledCommandTypes().empty() && getInstalledMeasurementTypes().empty())
    log(aux::LEVEL_WARNING, "No commands or measurements set in " + prettifyName() + ".", "startCommunication()");
  openChannel();
  if (!mCommunicationThread->isRunning()) // else it goes on with the commands that it has
    beginCommunication();
  mCommunicationThread->start();
  for (int step = 0; step < STEPS_TO_WAIT_FOR; ++step)
    mCommunicationThread->waitUntilStepped();
  mConnectedHookSignal();
}

void Component::beginCommunication()
{
  standByForCrash();
  RunningComponents::getInstance().add(*this);
  mHasMeasured = false; // The device may have been moved meanwhile.
  try
  {
    mCommandData->applyInitialValues();
    mStartCommunicationHookSignal();
    mConnectedHookSignal();
  }
  catch (...)
  {
    destroyCommunication();
    throw;
  }
}

void Component::openChannel()
{
  const ChannelPtr channel = getChannel();
  if (!channel || channel->isOpen())
    return;
  channel->open(); // Another component may have closed it.
  if (channel->isOpen())
    return;
  channel->close(); // Users may have to change its parameters.
  LIRKA_THROW(CommunicationException, prettifyName() + " cannot be reached: its channel does not open.");
}

void Component::stopCommunication()
{
  {
    const std::lock_guard<std::mutex> stopping(mCommunicationMutex);
    endLoop();
    destroyCommunication();
  }
  closeChannel();
  mDisconnectedHookSignal();
}

void Component::endLoop()
{
  const bool hasCommunicated = mCommunicationThread->isRunning();
  mCommunicationThread->stop();
  if (!hasCommunicated)
    return;
  try
  {
    sendLastCommand();
  }
  catch (...)
  {
    log(aux::LEVEL_ERROR,
        "The last command to " + prettifyNameInRobot() + " failed: " + aux::describeCurrentException(),
        "stopCommunication()");
  }
}

/// Nobody repeats it, and without it a robot drives on. A line that is just coming back is found within half a second.
void Component::sendLastCommand()
{
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(600);
  for (;; std::this_thread::sleep_for(std::chrono::milliseconds(20)))
    try
    {
      RunningComponents::getInstance().renew(*this);
      mStopCommunicationHookSignal();
      return standStill();
    }
    catch (const CommunicationException&)
    {
      if (std::chrono::steady_clock::now() > end)
        throw;
    }
}

void Component::destroyCommunication() { RunningComponents::getInstance().remove(*this); }

void Component::closeChannel()
{
  const ChannelPtr channel = getChannel();
  if (!channel || RunningComponents::getInstance().isUsedByOthers(channel, *this))
    return;
  try
  {
    channel->close();
  }
  catch (...) // The line is gone, and so is the connection.
  {
    log(aux::LEVEL_ERROR, "Closing the channel of " + prettifyName() + " failed: " + aux::describeCurrentException(),
        "stopCommunication()");
  }
}

void Component::prepareComponentDestructAbsolutelyRequired()
try
{
  mDestructWasPrepared = true;
  if (mCommunicationThread->isRunning())
    stopCommunication();
  destroyCommunication();
}
catch (...)
{
  log(aux::LEVEL_ERROR, "Stopping " + prettifyName() + " failed: " + aux::describeCurrentException(),
      "prepareComponentDestructAbsolutelyRequired()");
}

bool Component::isRunning() const { return mCommunicationThread->isRunning(); }

bool Component::isRunningNolocking() const { return mCommunicationThread->isRunningNolocking(); }

bool Component::anyComponentsRunning() { return !RunningComponents::getInstance().isEmpty(); }

bool Component::isReadyForCommands() const
{
  return isConfigured() && !mSuppressUserSideInteraction && !mSuppressAllInteraction && isRunning();
}

unit::Time Component::getCommunicationStepSize() const { return mCommunicationThread->getStepSize(); }

void Component::setCommunicationStepSize(const unit::Time& time)
{
  mCommunicationThread->setStepSize(time);
  if (mCommunicationThread->isCurrentThread())
    return;
  const std::lock_guard<std::mutex> restarting(mCommunicationMutex);
  if (!mCommunicationThread->isRunning())
    return;
  mCommunicationThread->stop(); // A loop keeps the pace that it was started with.
  mCommunicationThread->start();
}

void Component::setIdleTime(const unit::Time& time) { mCommunicationThread->setIdleTime(time); }

void Component::setSimulatedTime(const unit::Time& time) { mCommunicationThread->setSimulatedTime(time); }

void Component::waitUntilCommunicated() const
{
  if (mCommunicationThread->isCurrentThread())
    return log(aux::LEVEL_ERROR,
               "Your are waiting for communication with the Component " + prettifyName()
                 + " inside the communicating thread.",
               "waitUntilCommunicated()");
  mCommunicationThread->waitUntilStepped();
}

void Component::waitForWholeStep() const
{
  for (int steps = 2; steps > 0; --steps) // The first may be under way.
    waitUntilCommunicated();
}

void Component::beginUserSideInteraction()
{
  const std::lock_guard<std::mutex> beginning(mUserSideMutex); // Whoever comes meanwhile has to wait as well.
  if (mSuppressUserSideInteraction.exchange(false) && isCommunicating())
    waitForWholeStep();
}

// One step

void Component::stepCommunication(const unit::Time& time)
{
  const std::unique_lock<std::mutex> idle(mCommunicationMutex, std::try_to_lock);
  if (!idle.owns_lock())
  {
    mSkippedStepTime += time;
    return;
  }
  const unit::Time elapsed = std::exchange(mSkippedStepTime, unit::Time{}) + time;
  const ChannelPtr channel = getChannel();
  if (!channel || channel->isOpen())
    communicate(elapsed);
  warnIfSlow(time);
  RunningComponents::getInstance().renew(*this);
}

void Component::communicate(const unit::Time& time)
{
  forgetWhatIsOld(time);
  const unsigned int moves = mMovesByOthers;
  const bool isReunion = !mHasMeasured;
  if (isReunion) // One that wakes up may miss the question and hear the command behind it.
  {
    runMeasurementHalf();
    letArchitecturesLookFirst();
  }
  if (runHalf(*mCommandData,
              [&] {
                stepCommandCommunication(time);
                mTimeSinceCommand = {};
              })
      && runHalf(*mCommandData, [this] { callAfterCommandBeforeMeasurementHook(); }) && !isReunion)
    runMeasurementHalf();
  if (!isReunion) // else it was measured before the command
    mMeasuredMoves = moves;
  const auto hold = holdCommands();
  if (mStepsToObey > 0 && --mStepsToObey == 0)
    clearUserSideCommand();
}

/// A device that is found again may have been moved or switched off meanwhile. It must neither jump back to where it
/// was nor set off because of a command that nobody has repeated since.
void Component::forgetWhatIsOld(const unit::Time& time)
{
  const auto isOutOfReach = [&](unit::Time& timeSinceSuccess) {
    const bool hasFailed = timeSinceSuccess > unit::Time{}; // else it is slow
    timeSinceSuccess += time; // Steps that fail leave their time to the next one, whose change took all of it.
    return hasFailed && timeSinceSuccess > unit::Time::from_value(1);
  };
  if (isOutOfReach(mTimeSinceCommand))
    clearUserSideCommand();
  mIsOutOfReach = isOutOfReach(mTimeSinceMeasurement);
  if (mIsOutOfReach)
    mHasMeasured = false;
}

void Component::runMeasurementHalf()
{
  runHalf(*mMeasurementData, [this] {
    stepMeasurementCommunication(mTimeSinceMeasurement);
    mTimeSinceMeasurement = {};
  });
}

void Component::letArchitecturesLookFirst()
{
  const auto hold = holdCommands();
  ++mReunions;
  if (getCommander())
    clearUserSideCommand();
}

bool Component::runHalf(DataCollection& side, const Hook& half)
{
  if (mCommunicationThread->stopRequested())
    return false;
  RunningComponents::getInstance().renew(*this); // It may wait for an answer in the other half as well.
  try
  {
    half();
    side.recordCommunicationSuccess();
    return true;
  }
  catch (const CommunicationException& error)
  {
    side.recordCommunicationError(error.exceptionInfo());
    reportFailure(error.getMessage(), mLossCounter);
    return true; // Trouble with a command need not keep the measurements away.
  }
  catch (...)
  {
    const std::string fault = aux::describeCurrentException();
    side.recordCommunicationError(fault);
    reportFailure(fault, mFailureCounter);
    return false;
  }
}

void Component::reportFailure(const std::string& fault, Throttle& counter) const
{
  std::string text = "Communication with " + prettifyNameInRobot() + " failed: " + fault;
  if (counter.isDue(text))
    log(aux::LEVEL_ERROR, text, "stepCommunication()");
}

void Component::warnIfSlow(const unit::Time& time)
{
  if (mControllerFinished || !(time > 2. * getCommunicationStepSize()))
    return;
  std::string text = "Communication with " + prettifyName()
                     + " is consistently much slower than specified: " + aux::toString(time) + " (effective time) vs "
                     + aux::toString(getCommunicationStepSize()) + " (specified time)";
  if (mTooSlowCounter.isDue(text))
    log(aux::LEVEL_WARNING, text, "stepCommunication()");
}

// How it went

void Component::setDuration(Duration& duration, const unit::Time& time)
{
  const std::lock_guard<std::mutex> guard(mDurationsMutex);
  duration = {time, true};
}

unit::Time Component::retrieve(Duration& duration)
{
  const std::lock_guard<std::mutex> guard(mDurationsMutex);
  duration.isAvailable = false;
  return duration.time;
}

bool Component::isAvailable(const Duration& duration) const
{
  const std::lock_guard<std::mutex> guard(mDurationsMutex);
  return duration.isAvailable;
}

bool Component::hasLastStepCommandsDuration() const { return isAvailable(mLastStepCommandsDuration); }

bool Component::hasLastStepMeasurementsDuration() const { return isAvailable(mLastStepMeasurementsDuration); }

unit::Time Component::retrieveLastStepCommandsDuration() { return retrieve(mLastStepCommandsDuration); }

unit::Time Component::retrieveLastStepMeasurementsDuration() { return retrieve(mLastStepMeasurementsDuration); }

void Component::getCommunicationErrorRates(float& commands, float& measurements) const
{
  commands = mCommandData->getErrorRate();
  measurements = mMeasurementData->getErrorRate();
}

bool Component::isAnswering() const
{
  // While a device is waited for, it takes long until all that counts has failed.
  return !mIsOutOfReach && mCommandData->getErrorRate() < 1 && mMeasurementData->getErrorRate() < 1;
}

std::vector<std::string> Component::getLastCommandCommunicationErrors() const { return mCommandData->getLastErrors(); }

std::vector<std::string> Component::getLastMeasurementCommunicationErrors() const
{
  return mMeasurementData->getLastErrors();
}
}
