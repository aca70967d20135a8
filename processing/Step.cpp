/*
 * Decides when a step computes, does so under its locks, and tells others afterwards. Triggers and
 * requests end in run(), which leads through computeLocked(), computeContained() and computeOnce()
 * to compute(). mComputeMutex admits one computation at a time: whoever finds it taken does not
 * wait, and requests and changed slots stay in mRequests and mChangedSlots until the step is free.
 * What is to be signalled while the thread holds the slot lock is postponed by callWhenFree().
 * Exceptions from compute() become a fault state.
 */
#include "processing/Step.h"

#include "auxiliaries/ChangeAnnouncement.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Announcement.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/exceptions.h"
#include "processing/matrices.h"
#include "processing/replacedMemory.h"

#include <opencv2/core/utils/fp_control_utils.hpp>

namespace lirka::proc
{
using Clock = std::chrono::steady_clock;
using aux::annotation::ColorSpace;

Step::ReadLocker::ReadLocker(const Step& step)
  : LockerBase([&step] { step.lock(aux::LOCK_TYPE_READ); }, [&step] { step.unlock(aux::LOCK_TYPE_READ); }, true)
{}

// Only the parameters are locked for writing; lock() takes the slot lock for reading here too.
Step::WriteLocker::WriteLocker(const Step& step)
  : LockerBase([&step] { step.lock(aux::LOCK_TYPE_WRITE); }, [&step] { step.unlock(aux::LOCK_TYPE_WRITE); }, true)
{}

namespace
{
/// Over how many computations the times are averaged.
constexpr size_t TIMES_KEPT = 100;
}

// The index of a name in mTimeMeasurementNames is also that of its average, so both lists start
// with the same length.
Step::Step(bool isLooped)
  : Triggerable(isLooped),
    mTimeMeasurements(mTimeMeasurementNames.size(), TimeMeasurement(TIMES_KEPT))
{
  getFinishedTrigger();
  connect(Connectable::getParameter("name").get(), &aux::Parameter::valueChanged, this, &Step::onNameChanged);
}

Step::~Step() = default;

void Step::onNameChanged()
{
  const GroupPtr group = getGroup();
  if (!group)
    return;
  group->updateObjectName(boost::dynamic_pointer_cast<Element>(shared_from_this()));
  Q_EMIT nameChanged();
}

// Locking

void Step::lock(aux::LOCK_TYPE type) const
{
  // The slot lock comes first, so that no slot is exchanged between locking the data and releasing
  // it.
  getSlotLock().lockForRead();
  lockData();
  lockParameters(type);
}

void Step::unlock(aux::LOCK_TYPE type) const
{
  // The slot lock goes last: until then nobody can exchange the data whose locks are released here.
  unlockData();
  unlockParameters(type);
  getSlotLock().unlock();
}

// The flag is read again on unlocking. It must not change while the data is locked, or another set
// would be released.
void Step::lockData() const { lockAll(mAutoLockInputsAndOutputs ? 0 : getBufferLockSet()); }

void Step::unlockData() const { unlockAll(mAutoLockInputsAndOutputs ? 0 : getBufferLockSet()); }

// Computing

namespace
{
unit::Time seconds(Clock::duration duration)
{
  return unit::Time::from_value(std::chrono::duration<double>(duration).count());
}
}

// A direct call has no cascade that would carry on to the followers, so it asks for the finished
// trigger to fire.
void Step::onTrigger(ArgumentsPtr arguments, TriggerPtr trigger) { run(arguments, trigger.get(), !trigger); }

void Step::callComputeWithoutTriggering(ArgumentsPtr arguments) { run(arguments, nullptr, false); }

void Step::run(const ArgumentsPtr& arguments, const Trigger* trigger, bool firesAlways)
try
{
  if (getState() == STATE_FAULT)
    leaveFaultIfAsked();
  // Asked again, since leaveFaultIfAsked() may have ended the fault.
  if (const State state = getState(); state == STATE_FAULT || state == STATE_START_FAULT)
    return;
  if (!allInputsValid())
    return setState(STATE_BLOCKED, "Invalid inputs prevent the step from running. These are: \""
                                     + aux::join(getInvalidInputNames(), "\", \"") + "\"");
  bool hasComputed = false;
  {
    const std::unique_lock<QMutex> computing(mComputeMutex, std::try_to_lock);
    if (!computing.owns_lock()) // Still computing: the caller must not fall behind because of this step.
      return;
    if (getSlotLock().isReadByThisThread()) // as in an action, for whose end the computation would wait
      return computeWhenFree();
    // Taken before the computation, so that a change during it leaves a request of its own, which
    // fulfilMissedRequests() finds.
    firesAlways |= (takeRequests() & TRIGGERING) != 0;
    hasComputed = computeLocked(arguments, trigger);
    processChangedSlots();
  }
  // A slot may have been queued after processChangedSlots() and before the mutex was released.
  processSlotsChangedMeanwhile();
  // Fired without the mutex, so that a cascade that leads back here finds the step free.
  if (hasComputed && firesAfter(trigger, firesAlways))
    getFinishedTrigger()->trigger(arguments);
  fulfilMissedRequests();
}
catch (...) // from a check of the inputs or a listener; nothing may reach the thread that triggers
{
  exceptionWrappedCall([] { throw; }, "An exception occurred around the computation", STATE_FAULT);
}

// False if the step did not get as far as computing. A repeated moment, for which compute() is
// skipped, and a fault both return true, so run() may fire after them.
bool Step::computeLocked(const ArgumentsPtr& arguments, const Trigger* trigger)
{
  const Clock::time_point lockStart = Clock::now();
  ReadLocker locker(*this);
  const Clock::time_point start = Clock::now();
  // run() checked the inputs before the locks were taken, and one may have been exchanged while
  // this thread waited for them.
  if (!inputsAreStillValid()) // Whoever exchanged one meanwhile lets the step compute when it is done.
    return false;
  if (!mandatoryConnectionsAreSet())
  {
    const std::string names = aux::join(unconnectedMandatoryInputs(), ", ");
    locker.unlock();
    setState(STATE_BLOCKED, "Unconnected mandatory inputs prevent the step from running. These inputs are:" + names);
    return false;
  }
  // Asked before computing, since computeOnce() overwrites the time stamp with which the moment is
  // compared.
  const bool isNew = isNewMoment(arguments);
  const std::string fault = computeContained(arguments, trigger, isNew);
  if (isNew) // else a slow step behind two fields would look twice as fast
    measureCycle(lockStart, start);
  locker.unlock(); // Nothing is announced while others cannot read the data.
  // Without arguments, a step in STATE_CLEAR becomes active too; with arguments it stays clear.
  if (!fault.empty())
    setState(STATE_FAULT, fault);
  else if (getState() == STATE_BLOCKED || (!arguments && getState() == STATE_CLEAR))
    setState(STATE_ACTIVE, "");
  return true;
}

void Step::measureCycle(TimePoint lockStart, TimePoint start)
{
  // Read before waiting for the lock on the measurements. With lockStart at 0 ms, start at 2 and
  // end at 7, LOCK_TIME gets 2 ms and RUN_TIME 5. If the next start is at 22, ROUND_TIME gets 20.
  const Clock::time_point end = Clock::now();
  const QWriteLocker locker(&mTimeMeasurementsLock);
  mTimeMeasurements[RUN_TIME].append(seconds(end - start));
  mTimeMeasurements[LOCK_TIME].append(seconds(start - lockStart));
  if (mLastRoundStart != TimePoint())
    mTimeMeasurements[ROUND_TIME].append(seconds(start - mLastRoundStart));
  mLastRoundStart = start;
}

// Returns an empty text on success, else the text that becomes the annotation of the fault state.
std::string Step::computeContained(const ArgumentsPtr& arguments, const Trigger* trigger, bool isNewMoment)
{
  std::string text;
  try
  {
    computeOnce(arguments, isNewMoment);
    if (const auto* looped = dynamic_cast<const LoopedTrigger*>(trigger))
      mNumberOfStepsMissed = looped->getNumberOfStepsMissed();
    return "";
  }
  catch (const aux::ExceptionBase& error)
  {
    text = error.exceptionInfo();
  }
  catch (const std::exception& error)
  {
    text = error.what();
  }
  catch (...)
  {
    const std::string fault = "An unknown exception type occurred.";
    logFault(fault, "An exception of unknown type occurred in step \"" + getFullPath() + "\".");
    return fault;
  }
  const std::string fault = "An exception occurred:\n" + text;
  logFault(fault, "An exception occurred in step \"" + getFullPath() + "\": " + text);
  return fault;
}

// The fault must be the very text that computeContained() returns, since a postponed call compares
// it with the state's annotation. By then the step may be gone, hence the weak pointer, or may
// have recovered, and nothing is logged.
void Step::logFault(const std::string& fault, const std::string& message) const
{
  const std::string source = "lirka::proc::Step::run()";
  const auto logIfItLasts = [self = weak_from_this(), fault, message, source] {
    const auto step = boost::dynamic_pointer_cast<const Step>(self.lock());
    if (step && step->getState() == STATE_FAULT && step->getStateAnnotation() == fault)
      step->logError(message, source);
  };
  // One input may have its new size, and another one still the old size.
  if (!Announcement::postpone(logIfItLasts))
    logError(message, source);
}

bool Step::isNewMoment(const ArgumentsPtr& arguments) const
{
  // Arguments that carry no time count as new.
  const auto* moment = dynamic_cast<const StepTime*>(arguments.get());
  if (!moment)
    return true;
  const double time = moment->getGlobalTimeStamp().value(), last = mLastGlobalTimeStamp;
  // The clock may have been set back, as for each trial of an experiment, while the step was not reset.
  if (time == last)
    return moment->countClockResets() != mLastClockResets;
  // An earlier time is new only if the clock itself went back. After a computation at 5 s, a
  // moment at 4 s is merely late while the clock shows 6; once the clock is back at 0, a moment at
  // 0 is new.
  return time > last || aux::globalClock()->getTime().value() < last;
}

void Step::computeOnce(const ArgumentsPtr& arguments, bool isNewMoment)
{
  // What fades towards 0 would make a computation hundreds of times slower once it is next to nothing.
  const cv::FPDenormalsIgnoreHintScope tinyNumbersAre0;
  // On a repeated moment the outputs stay as they are.
  if (isNewMoment)
  {
    arguments ? compute(*arguments) : compute(Arguments());
    announceChangedOutputs();
  }
  const auto* time = dynamic_cast<const StepTime*>(arguments.get());
  if (!time)
    return;
  // Not reached when compute() throws, so that the same moment can be tried again.
  mLastGlobalTimeStamp = time->getGlobalTimeStamp().value();
  mLastClockResets = time->countClockResets();
}

bool Step::hasComputedSinceReset() const
{
  const double last = mLastGlobalTimeStamp;
  // A time stamp ahead of the clock dates from before the clock was set back: 5 s with the clock
  // at 0 gives false. Computations without a StepTime leave no stamp and do not count.
  return last != BEFORE_ALL_TIME && last <= aux::globalClock()->getTime().value();
}

// A looped step fires whoever called it. Any other fires only when no trigger called it, and then
// on demand or as a trigger source.
bool Step::firesAfter(const Trigger* trigger, bool firesAlways) const
{
  if (getState() == STATE_CAUTION)
    return false;
  // What a trigger's cascade reaches is carried on by the cascade itself, even when no trigger lists it any more:
  // a loop that is cut meanwhile would go round for ever.
  return isLooped() || (!trigger && (firesAlways || isTriggerSource()));
}

std::vector<std::string> Step::unconnectedMandatoryInputs() const
{
  std::vector<std::string> names;
  if (hasSlotForRole(DataRole::INPUT))
    for (const auto& [name, slot] : getDataSlots(DataRole::INPUT))
      if (slot->isMandatory() && !slot->getData())
        names.push_back(name);
  return names;
}

void Step::callReset()
{
  resetState();
  const auto resetLocked = [this] {
    const ReadLocker locker(*this);
    // Set before reset(), so that hasComputedSinceReset() turns false even if reset() throws.
    mLastGlobalTimeStamp = BEFORE_ALL_TIME;
    reset();
    announceChangedOutputs();
  };
  exceptionWrappedCall(resetLocked, "An exception occurred while resetting the step", STATE_FAULT);
  // Fires once the locks are released, and after a failed reset too.
  getFinishedTrigger()->trigger(ArgumentsPtr());
}

// While the step's data is locked

void Step::callWhenFree(const std::function<void()>& call)
{
  // A postponed call runs when the lock is released, away from the code that asked for it, so
  // exceptions of listeners end here in the log.
  const auto contained = [this, call] {
    try
    {
      call();
    }
    catch (const std::exception& error)
    {
      logError(error.what(), "lirka::proc::Step::run()");
    }
    catch (...)
    {
      logError("A listener has thrown an exception of unknown type.", "lirka::proc::Step::run()");
    }
  };
  // If the lock does not take the call, it runs at once, and its exceptions reach the caller.
  if (!getSlotLock().postpone(contained))
    call();
}

void Step::signalStateChanged()
{
  callWhenFree([this] { Triggerable::signalStateChanged(); });
}

void Step::computeWhenFree()
{
  if (!mComputesWhenFree.exchange(true)) // once, however much is changed until then
    callWhenFree([this] {
      // Cleared before the computation, so that changes during it can ask for another one.
      mComputesWhenFree = false;
      onTrigger(ArgumentsPtr(), TriggerPtr());
    });
}

// Announcing changed outputs

void Step::emitOutputPropertiesChangedSignal(const std::string& name)
{
  callWhenFree([this, name] {
    // While the mutex is held here, a listener that changes the step finds it busy. Its request is
    // picked up below.
    if (const std::unique_lock<QMutex> idle(mComputeMutex, std::try_to_lock); idle.owns_lock())
      Connectable::emitOutputPropertiesChangedSignal(name);
    else
    {
      const QWriteLocker locker(&mChangedSlotsLock); // Whoever computes announces it.
      mChangedSlots.push_back(name);
      mHasChangedSlots = true;
    }
    // The computing thread may have finished between the failed attempt and the queueing, and
    // would not look again.
    processSlotsChangedMeanwhile();
    fulfilMissedRequests();
  });
}

void Step::processSlotsChangedMeanwhile()
{
  if (mHasChangedSlots) // by others, who found the step still computing
    if (const std::unique_lock<QMutex> idle(mComputeMutex, std::try_to_lock); idle.owns_lock())
      processChangedSlots();
}

// The caller must hold mComputeMutex.
void Step::processChangedSlots()
{
  if (!mHasChangedSlots)
    return;
  std::vector<std::string> changed;
  {
    const QWriteLocker locker(&mChangedSlotsLock);
    changed.swap(mChangedSlots); // What is queued meanwhile waits for the next computation.
    mHasChangedSlots = false;
  }
  // Runs without the lock on the queue, since a listener may cause a new entry. Each call is
  // wrapped by itself, so that one failure does not cost the other outputs their announcement.
  for (const std::string& name : changed)
    exceptionWrappedCall([&] { Connectable::emitOutputPropertiesChangedSignal(name); },
                         "An exception occurred while announcing the output \"" + name + "\"", STATE_FAULT);
}

namespace
{
/// Takes over those of an image. Returns whether they are others.
bool followColors(boost::shared_ptr<const ColorSpace>& colors, const aux::MatData& image)
{
  // The newest object is taken over in any case, but equal contents in another object are no
  // change. Gaining or losing a color space is one.
  const auto former = colors;
  colors = image.hasAnnotation<ColorSpace>() ? image.getAnnotation<ColorSpace>() : nullptr;
  return colors != former && !(colors && former && *colors == *former);
}
}

void Step::announceChangedOutputs()
{
  for (MatrixOutput& output : mMatrixOutputs)
  {
    // Both comparisons must run, since each also updates what counts as announced. If
    // followColors() stood behind the ||, a new shape would hide new colors, which would then be
    // announced again the next time.
    const bool hasOtherColors = followColors(output.announcedColors, *output.data);
    const bool hasChanged = output.announced.follow(output.data->getData()) || hasOtherColors;
    if (!hasChanged || !output.slot->getParentPtr()) // as that of a removed one
      continue;
    // Steps that wait for this data on other threads get it before they are told.
    for (const DataConnectionPtr& connection : output.slot->copyOfDataConnections())
      connection->doubt();
    emitOutputPropertiesChangedSignal(output.slot->getName());
  }
}

void Step::changeData(const boost::function<void()>& change)
{
  // Whoever holds the lock announces the outputs afterwards, as computeOnce(), callReset() and
  // callAction() do.
  if (getSlotLock().isReadByThisThread())
    return change();
  const ReadLocker locker(*this);
  changeMemory(*this, change);
  announceChangedOutputs();
}

void Step::revalidateInputSlot(const std::string& name)
{
  setState(STATE_CLEAR, "");
  Connectable::revalidateInputSlot(name);
}

void Step::updateTriggerChains(std::set<Trigger*>& visited) { updateTriggeringOrder(visited, true, true); }

// For subclasses

aux::MatDataPtr Step::declareMatrixOutput(const std::string& name, const cv::Mat& initial)
{
  const auto data = boost::make_shared<aux::MatData>(initial);
  declareOutput(name, data);
  return data;
}

OwnedDataPtr Step::declareOutput(const std::string& name, aux::DataPtr data)
{
  const OwnedDataPtr slot = Connectable::declareOutput(name, data);
  // The first shape counts as announced already, while no color space is noted yet, so one that
  // the data carries is announced as a change. Data other than matrices is not followed.
  if (const auto matrix = boost::dynamic_pointer_cast<aux::MatData>(data))
    followShapeOf({slot, matrix, MatrixShape(matrix->getData()), nullptr});
  return slot;
}

void Step::followShapeOf(const MatrixOutput& output)
{
  // Locked for writing, since computing threads go through mMatrixOutputs with the slot lock held
  // for reading.
  const aux::WriteScope<aux::ReentrantReadWriteLock> lock(getSlotLockForWriting());
  const auto wasRemoved = [](const MatrixOutput& other) { return !other.slot->getParentPtr(); };
  // Entries of removed outputs stay until the next matrix output is declared, so
  // announceChangedOutputs() has to skip them.
  mMatrixOutputs.erase(std::remove_if(mMatrixOutputs.begin(), mMatrixOutputs.end(), wasRemoved), mMatrixOutputs.end());
  mMatrixOutputs.push_back(output);
}

aux::ConstMatDataPtr Step::getMatrixInput(const std::string& name) const
{
  // Null as well if the input holds something other than a matrix.
  return boost::dynamic_pointer_cast<const aux::MatData>(getInput(name));
}

std::optional<double> Step::getNumberInput(const std::string& name) const
{
  const aux::ConstMatDataPtr input = getMatrixInput(name);
  return input ? firstNumberIn(input->getData()) : std::nullopt;
}

void Step::resizeOutputs(std::vector<aux::MatDataPtr>& outputs, size_t count, const NameOf& nameOf)
{
  std::vector<aux::MatDataPtr> resized = outputs;
  resized.resize(count);
  // New slots are declared before the lists are exchanged and surplus ones removed afterwards, so
  // that compute() meets no entry without a slot. Declaring locks the slots for writing and thus
  // cannot go into changeData(), which holds them for reading.
  for (size_t i = outputs.size(); i < count; ++i)
    resized[i] = declareMatrixOutput(nameOf(i), cv::Mat::zeros(1, 1, CV_32F));
  changeData([&] { outputs.swap(resized); });
  // After the swap, resized is the former list. Going from 4 to 2 removes the slots 2 and 3; going
  // from 2 to 4 removes none.
  for (size_t i = count; i < resized.size(); ++i)
    removeOutputSlot(nameOf(i));
}

void Step::resizeInputs(std::vector<ExternalDataPtr>& inputs, size_t count, const NameOf& nameOf,
                        const DataSlot::Check& check)
{
  std::vector<ExternalDataPtr> resized = inputs;
  resized.resize(count);
  for (size_t i = inputs.size(); i < count; ++i)
  {
    resized[i] = declareInput(nameOf(i), false);
    // Set before the list makes the input known to compute().
    resized[i]->setCheck(check);
  }
  changeData([&] { inputs.swap(resized); });
  for (size_t i = count; i < resized.size(); ++i)
    removeInputSlot(nameOf(i));
}

void Step::onChangeOf(ParameterList parameters, const boost::function<void()>& react)
{
  // With the step as context, Qt drops the connection when the step is destroyed.
  for (const aux::ParameterPtr& parameter : parameters)
    connect(parameter.get(), &aux::Parameter::valueChanged, this, [react] { aux::ChangeAnnouncement::follow(react); });
}

bool Step::event(QEvent* event)
try
{
  // Queued calls, such as that from fulfilMissedRequests(), arrive through here.
  return QObject::event(event);
}
catch (...) // would end the program
{
  exceptionWrappedCall([] { throw; }, "An exception occurred while the step followed a change", STATE_FAULT);
  return true;
}

void Step::triggerOnChangeOf(ParameterList parameters) { onChangeOf(parameters, &Step::recompute); }

void Step::computeOnChangeOf(ParameterList parameters)
{
  onChangeOf(parameters, [this] { request(COMPUTATION); });
}

void Step::recompute() { request(TRIGGERING); }

void Step::request(unsigned int requests)
{
  leaveFault();
  // Noted before the call: if another thread is computing, run() returns at once, and the request
  // remains for that thread.
  if (!getSlotLock().isReadByThisThread()) // A computation that sets its own parameters goes on with them.
    mRequests |= requests;
  if (requests & TRIGGERING)
    onTrigger(ArgumentsPtr(), TriggerPtr());
  else
    callComputeWithoutTriggering();
  if (getState() == STATE_BLOCKED) // It computes as soon as its inputs allow that.
    takeRequests();
}

void Step::fulfilMissedRequests()
{
  const unsigned int requests = takeRequests();
  if (requests == 0)
    return;
  // request() can lead back here through run(). The inner call then goes to the event loop, so
  // that the stack does not grow with each change and other events get their turn.
  if (mFulfilsRequests.exchange(true)) // Whoever hears of the computation may change the step each time.
    QMetaObject::invokeMethod(
      this, [this, requests] { request(requests); }, Qt::QueuedConnection);
  else
  {
    request(requests);
    mFulfilsRequests = false;
  }
}

void Step::leaveFault()
{
  // STATE_BLOCKED and STATE_START_FAULT stay as they are.
  if (getState() == STATE_FAULT)
    resetState();
}

bool Step::isXMLExportable()
{
  std::string reason;
  return isXMLExportable(reason);
}

bool Step::isXMLExportable(std::string& reason)
{
  // If the flag is set, the chain is not looked at, and the reason stays untouched.
  return mIsXMLExportable
         || GroupXMLFileFormatV1::isSynapticConnectionChainExportable(
           boost::dynamic_pointer_cast<const Connectable>(shared_from_this()), reason);
}

TriggerPtr Step::getTrigger(size_t index)
{
  LIRKA_ASSERT(index < this->getTriggerCount());
  return mTriggers[index];
}

ConstTriggerPtr Step::getTrigger(size_t index) const
{
  LIRKA_ASSERT(index < this->getTriggerCount());
  return mTriggers[index];
}

// Actions

void Step::registerFunction(const std::string& name, boost::function<void()> function, bool autoLock)
{
  // On a duplicate name, emplace() leaves the first action in place.
  if (!mActions.emplace(name, std::make_pair(function, autoLock)).second)
    LIRKA_THROW(aux::InvalidNameException, "Duplicate action name: " + name);
}

void Step::callAction(const std::string& name)
{
  const auto action = mActions.find(name);
  if (action == mActions.end())
    LIRKA_THROW(aux::InvalidNameException, "Unknown action name: " + name);
  // A copy, so that the running action does not depend on its entry in mActions.
  const auto [function, autoLock] = action->second;
  if (!autoLock)
    return function();
  const auto lockAllForWriting = [this] {
    // The action may write the data, while the parameters are not locked at all. Because this
    // thread holds the slot lock, a computation that the action asks for waits until the lock is
    // released.
    getSlotLock().lockForRead();
    lockAll(aux::LOCK_TYPE_WRITE, 0);
  };
  const aux::LockerBase locker(
    lockAllForWriting, [this] { unlockSlotsAndData(0); }, true);
  changeMemory(*this, function);
  announceChangedOutputs();
}

// Time measurements

unsigned int Step::registerTimeMeasurement(const std::string& name)
{
  const QWriteLocker locker(&mTimeMeasurementsLock);
  mTimeMeasurementNames.push_back(name);
  mTimeMeasurements.emplace_back(TIMES_KEPT);
  // Names and averages grow together under one lock, so that one index serves as id for both.
  return mTimeMeasurements.size() - 1;
}

void Step::setTimeMeasurement(unsigned int id, const unit::Time& time)
{
  const QWriteLocker locker(&mTimeMeasurementsLock);
  mTimeMeasurements.at(id).append(time);
}

std::string Step::getTimeMeasurementName(unsigned int id) const
{
  // Limited to the end, so that an unknown id fails the assertion instead of moving the iterator
  // beyond the list: with 4 names, 9 becomes 4.
  const auto iter = mTimeMeasurementNames.begin() + std::min<size_t>(id, mTimeMeasurementNames.size());
  LIRKA_ASSERT(iter != this->mTimeMeasurementNames.end());
  return *iter;
}

bool Step::hasTimeMeasurement(unsigned int id) const
{
  const QReadLocker locker(&mTimeMeasurementsLock);
  return mTimeMeasurements.at(id).size() > 0;
}

unit::Time Step::getLastTimeMeasurement(unsigned int id) const
{
  // This call releases its lock before the next one is taken. Its at() also checks the id, on
  // which the plain index below relies.
  if (!hasTimeMeasurement(id))
    LIRKA_THROW(NoMeasurementException, "No measurements, yet.");
  const QReadLocker locker(&mTimeMeasurementsLock);
  return mTimeMeasurements[id].getNewest();
}

unit::Time Step::getTimeMeasurementAverage(unsigned int id) const
{
  if (!hasTimeMeasurement(id))
    LIRKA_THROW(NoMeasurementException, "No measurements, yet.");
  const QReadLocker locker(&mTimeMeasurementsLock);
  return mTimeMeasurements[id].getAverage();
}
}

#include "moc_Step.cpp"
