/*
 * Connects those who command and watch a device with the loop that talks to it. Commands and
 * measurements lie in two data collections, to which most methods here pass their calls on; each
 * keeps its matrices by side and type. A command by hand is counted as a move by others and then
 * stored on the user side. Measurements are read from the user side, and the derivatives and
 * integrals start from what it shows, so they must be computed before new values replace it.
 * Separate mutexes guard the channel with the robot's name, the giving of commands, and the hooks.
 */
#include "devices/Component.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/LoopFunctionInThread.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/Channel.h"
#include "devices/ComponentDataCollection.h"
#include "devices/ComponentSlot.h"
#include "devices/RunningComponents.h"

#include <QString>
#include <cctype>

namespace lirka::dev
{
namespace
{
// In seconds, so the loop aims at 100 steps a second until another pace is set.
const unit::Time DEFAULT_STEP_SIZE = unit::Time::from_value(0.01);
}

// The loop's function keeps a bare pointer to this object, so the loop has to be stopped before
// the object goes, which the destructor sees to.
Component::Component(ChannelPtr channel)
  : mMeasurementData(new DataCollection),
    mCommandData(new DataCollection),
    mMatrixTypeParameter(new aux::StringParameter(this, "cvMatType", "CV_32F")),
    mChannel(channel),
    mCommunicationThread(new aux::LoopFunctionInThread([this](unit::Time time) { stepCommunication(time); }))
{
  mCommunicationThread->setStepSize(DEFAULT_STEP_SIZE);
}

// By now the derived class and its members are gone, and virtual calls end in this class. A loop
// that still ran hooks here would use destroyed members, hence the error for a child that did not
// prepare. The name and the slot belong to this class or its bases, so the message can still be
// composed.
Component::~Component()
{
  mDestructing = true;
  if (!mDestructWasPrepared)
    log(aux::LEVEL_ERROR,
        "You forgot to call prepareComponentDestructAbsolutelyRequired() in the child's destructor of " + prettifyName()
          + "!",
        "~Component()");
  // Has to come before this class's members go, since the loop uses them.
  mCommunicationThread->stop();
  RunningComponents::getInstance().remove(*this);
}

void Component::setChannel(ChannelPtr channel)
{
  const std::lock_guard<std::mutex> guard(mChannelMutex);
  // The old channel moves into the parameter, which outlives the guard. If this was its last
  // owner, its destructor runs after the mutex is released and may take its time.
  mChannel.swap(channel);
}

ChannelPtr Component::getChannel() const
{
  const std::lock_guard<std::mutex> guard(mChannelMutex);
  // The copy keeps the channel alive for the caller, even if another one is set meanwhile.
  return mChannel;
}

void Component::setRobotName(const std::string& name)
{
  const std::lock_guard<std::mutex> guard(mChannelMutex);
  mRobotName = name;
}

std::string Component::prettifyNameInRobot() const
{
  // Composed before the lock is taken, so that the mutex is held just for the robot's name. "Arm
  // (Left)" in a robot named Rover becomes: Arm (Left) of "Rover".
  const std::string name = prettifyName();
  const std::lock_guard<std::mutex> guard(mChannelMutex);
  return mRobotName.empty() ? name : name + " of \"" + mRobotName + "\"";
}

void Component::log(aux::LOG_LEVEL level, const std::string& message, const char* operation) const
{
  aux::Singleton<aux::Log>::getInstance()->log(level, message, std::string("lirka::dev::Component::") + operation);
}

// What people read

std::string Component::prettifyName() const
{
  // The slot is held weakly and may be gone or never set, so each use below allows for null. The
  // component's own name goes before the slot's. Without a name of its own, in a slot "Wrist" with
  // the configuration "Left", it is called "Wrist (Left)".
  const ComponentSlotPtr slot = mSlot.lock();
  std::string name = copyOfName();
  if (name.empty())
    name = slot ? slot->getName() : "uninitialized robotic component";
  const std::string configuration = slot ? slot->getConfigurationName() : "";
  return configuration.empty() ? name : name + " (" + configuration + ")";
}

// Here the configuration comes first and stands alone, then the component's own name, then the
// slot's: the "Wrist (Left)" of prettifyName() is just "Left".
std::string Component::prettifyConfiguration() const
{
  const ComponentSlotPtr slot = mSlot.lock();
  if (slot && !slot->getConfigurationName().empty())
    return slot->getConfigurationName();
  const std::string name = copyOfName();
  if (!name.empty())
    return name;
  return slot ? slot->getName() : "uninitialized robotic component";
}

QString Component::getIconPath() const
{
  const ComponentSlotPtr slot = mSlot.lock();
  return slot ? slot->getIconPath() : QString();
}

std::string Component::describeAllRunningComponents()
{
  return aux::join(RunningComponents::getInstance().listNames(), ", ");
}

std::string Component::describeAllRunningConfigurations()
{
  const std::vector<std::string> all = RunningComponents::getInstance().listConfigurations();
  // The set sorts the names and drops duplicates: "right arm", "left arm", "left arm" become "Left
  // arm, right arm".
  const std::set<std::string> distinct(all.begin(), all.end());
  std::string text = aux::join({distinct.begin(), distinct.end()}, ", ");
  // An empty text has no first letter to replace. The cast is needed because toupper() is
  // undefined for negative values, which a char beyond ASCII can have.
  if (!text.empty())
    text[0] = std::toupper(static_cast<unsigned char>(text[0]));
  return text;
}

// Types

void Component::installCommandType(Type type, const std::string& name) { mCommandData->installType(type, name); }

void Component::installMeasurementType(Type type, const std::string& name)
{
  mMeasurementData->installType(type, name);
}

void Component::installCommandAndMeasurementType(Type type, const std::string& name)
{
  installCommandType(type, name);
  installMeasurementType(type, name);
}

std::set<Component::Type> Component::getInstalledCommandTypes() const { return mCommandData->getInstalledTypes(); }

std::set<Component::Type> Component::getInstalledMeasurementTypes() const
{
  return mMeasurementData->getInstalledTypes();
}

std::string Component::getNameForCommandType(Type type) const { return mCommandData->getNameForType(type); }

std::string Component::getNameForMeasurementType(Type type) const { return mMeasurementData->getNameForType(type); }

Component::Type Component::getCommandTypeForName(const std::string& name) const
{
  return mCommandData->getTypeForName(name);
}

Component::Type Component::getMeasurementTypeForName(const std::string& name) const
{
  return mMeasurementData->getTypeForName(name);
}

void Component::setCommandDimensionality(Type type, const std::vector<unsigned int>& sizes)
{
  // Commands take their element type from the same parameter as measurements. It is read at this
  // moment, so a later change of the parameter does not alter matrices that have been sized
  // before.
  mCommandData->setDimensionality(type, sizes, getMeasurementMatrixType());
}

void Component::setMeasurementDimensionality(Type type, const std::vector<unsigned int>& sizes)
{
  // When the collection reports a change, its values no longer come from the device. Taking back
  // the flag makes the derivatives start from zero again instead of reporting a jump.
  if (mMeasurementData->setDimensionality(type, sizes, getMeasurementMatrixType()))
    mHasMeasured = false;
}

void Component::setCommandAndMeasurementDimensionality(Type type, const std::vector<unsigned int>& sizes)
{
  setCommandDimensionality(type, sizes);
  setMeasurementDimensionality(type, sizes);
}

std::vector<unsigned int> Component::getCommandDimensionality(Type type) const
{
  return mCommandData->getDimensionality(type);
}

int Component::getMeasurementMatrixType() const
{
  // The names without a channel count mean one channel, as in OpenCV: CV_32F and CV_32FC1 are the
  // same number. Any name that is not listed, such as CV_16U, leads to the warning below and to
  // CV_32F.
  static const std::map<std::string, int> TYPES{{"CV_32F", CV_32F},     {"CV_32FC1", CV_32FC1}, {"CV_32FC2", CV_32FC2},
                                                {"CV_32FC3", CV_32FC3}, {"CV_64F", CV_64F},     {"CV_64FC1", CV_64FC1},
                                                {"CV_64FC2", CV_64FC2}, {"CV_64FC3", CV_64FC3}, {"CV_8U", CV_8U},
                                                {"CV_8UC1", CV_8UC1},   {"CV_8UC2", CV_8UC2},   {"CV_8UC3", CV_8UC3},
                                                {"CV_8UC4", CV_8UC4}};
  const std::string name = aux::lockedValue(mMatrixTypeParameter);
  const auto type = TYPES.find(name);
  if (type != TYPES.end())
    return type->second;
  log(aux::LEVEL_WARNING,
      "The type: " + name + " given in the cvMatType parameter is not supported yet. Using the default value CV_32F",
      "getMeasurementMatrixType()");
  return CV_32F;
}

// Data

aux::DataPtr Component::getUserSideCommandData(Type type) { return mCommandData->getData(DataCollection::USER, type); }

aux::ConstDataPtr Component::getUserSideCommandData(Type type) const
{
  return mCommandData->getData(DataCollection::USER, type);
}

aux::DataPtr Component::getDeviceSideCommandData(Type type)
{
  return mCommandData->getData(DataCollection::DEVICE, type);
}

aux::ConstDataPtr Component::getDeviceSideCommandData(Type type) const
{
  return mCommandData->getData(DataCollection::DEVICE, type);
}

aux::DataPtr Component::getMeasurementData(Type type) { return mMeasurementData->getData(DataCollection::USER, type); }

aux::ConstDataPtr Component::getMeasurementData(Type type) const
{
  return mMeasurementData->getData(DataCollection::USER, type);
}

cv::Mat Component::getUserSideMeasurementBuffer(Type type) const
{
  return mMeasurementData->getMatrix(DataCollection::USER, type);
}

cv::Mat Component::getPreviousDeviceSideMeasurementBuffer(Type type) const
{
  // Reads the previous user side, although the name speaks of the device side.
  return mMeasurementData->getMatrix(DataCollection::PREVIOUS_USER, type);
}

float Component::getUserSideMeasurementBufferIndex(Type type, int index) const
{
  return mMeasurementData->getElement(DataCollection::USER, type, index);
}

float Component::getPreviousDeviceSideMeasurementBufferIndex(Type type, int index) const
{
  return mMeasurementData->getElement(DataCollection::PREVIOUS_USER, type, index);
}

// Commands

void Component::setUserSideCommandBuffer(Type type, const cv::Mat& matrix)
{
  // Held over both noting and storing, so that an architecture that holds the commands sees either
  // none of this or all of it. The mutex is recursive: a caller that already holds it may come
  // here.
  const auto hold = holdCommands();
  // Counted before the command is stored, so that a step that finds the new command finds the
  // count raised as well.
  noteCommandByHand();
  // An empty string means that the command was taken. A refusal is logged and not thrown, so
  // callers do not learn of it.
  const std::string refusal = mCommandData->setUserCommand(type, matrix, *this);
  if (!refusal.empty())
    log(aux::LEVEL_WARNING, refusal, "setUserSideCommandBuffer()");
}

void Component::setUserSideCommandBufferIndex(Type type, int index, float value)
{
  const auto hold = holdCommands();
  noteCommandByHand();
  mCommandData->setUserCommandElement(type, index, value, *this);
}

/// An architecture that took no step meanwhile does not notice otherwise that the device is somewhere else.
void Component::noteCommandByHand()
{
  // Nothing is counted while an architecture or a controller is in charge. Otherwise the first
  // count runs ahead of mMeasuredMoves, say 1 against 0, and isMovedByOthers() holds until the two
  // are equal again. The second one changes what countReunions() returns, by which an architecture
  // can tell that its earlier measurements are out of date.
  if (getCommander() || getControllerInCharge()) // which is obeyed instead
    return;
  ++mMovesByOthers;
  ++mReunions;
}

bool Component::isCommanded(Type type) const { return mCommandData->getTypesInUse().count(type) > 0; }

void Component::setInitialUserSideCommandBuffer(Type type, const cv::Mat& matrix)
{
  // Only for the time before communication starts; later the call is logged as an error and
  // changes nothing.
  if (mCommunicationThread->isRunning())
    return log(aux::LEVEL_ERROR,
               "Cannot apply initial configuration command buffer, as device is already communicating.",
               "setInitialUserSideCommandBuffer()");
  const std::string refusal = mCommandData->setInitialCommand(type, matrix);
  if (!refusal.empty())
    log(aux::LEVEL_WARNING, refusal, "setInitialUserSideCommandBuffer()");
}

void Component::applyDeviceSideCommandsAs(Type type)
{
  // Checked before the lock is taken, since the hooks' mutex is not to be held during calls. An
  // unknown type throws and leaves the earlier choice in place.
  if (!mCommandData->hasType(type))
    LIRKA_THROW(TypeNotFoundException, "The given type is not installed.");
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  mDeviceSideCommandType = type;
}

void Component::clearUserSideCommand()
{
  // All three go together under the lock: the types in use, who gave the commands, and the
  // countdown of forgetCommandSoon(). If the countdown were left, it could run out on the commands
  // of whoever comes next.
  const auto hold = holdCommands();
  mCommandData->forgetTypesInUse();
  mCommander = nullptr;
  mStepsToObey = 0;
}

// Only sets a countdown and returns at once. exchangeCommander() and clearUserSideCommand() put it
// back to 0, which means that commands are kept.
void Component::forgetCommandSoon()
{
  mStepsToObey = 3; // The first may be under way, with an older command.
}

void Component::clearAll()
{
  clearUserSideCommand(); // first, or a step in between obeys the user's old command
  clearController();
}

// Subsets

void Component::defineUserSelectableCommandTypeSubset(const std::string& name) { mCommandData->defineSubset(name); }

void Component::addCommandTypeToUserSelectableCommandTypeSubset(const std::string& name, const Type& type)
{
  mCommandData->addToSubset(name, type);
}

void Component::setActiveUserSelectableCommandTypeSubset(const std::string& name)
{
  mCommandData->setActiveSubset(name);
}

bool Component::hasUserSelectableCommandTypeSubsets() const { return !mCommandData->listSubsets().empty(); }

std::vector<std::string> Component::listUserSelectableCommandTypeSubsets() const { return mCommandData->listSubsets(); }

std::vector<Component::Type> Component::getCommandsInUserSelectableCommandTypeSubset(const std::string& name) const
{
  return mCommandData->getSubset(name);
}

// Derivatives and integrals

namespace
{
// Takes just the size from the data, so an empty matrix gives an empty one.
cv::Mat zerosFor(const cv::Mat& data, int type) { return cv::Mat::zeros(data.size(), type); }

/// A matrix of its own before it is scaled, so that what rests has a velocity of exactly 0.
cv::Mat changeBetween(const cv::Mat& previous, const cv::Mat& current) { return current - previous; }
}

// The user side still shows the last step's values while this runs, and the result is the change
// since then over the time. From 0.4 to 0.5 within 0.01 s that is 10 a second. The data must have
// the size and element type of the stored matrix, or the subtraction fails.
cv::Mat Component::differentiateComponentData(const unit::Time& timeStep, const cv::Mat& data, Type type) const
{
  const auto seconds = static_cast<float>(timeStep.value());
  // This also keeps a step without duration from dividing by zero.
  if (seconds == 0 || !mHasMeasured) // The first values are no change.
    return zerosFor(data, getMeasurementMatrixType());
  const cv::Mat previous = getUserSideMeasurementBuffer(type);
  // Empty data counts as zeros here, so a last value of 0.4 gives a change of -0.4, not one of
  // nothing.
  return changeBetween(previous, data.empty() ? zerosFor(previous, getMeasurementMatrixType()) : data) / seconds;
}

// Differentiates the data first, then compares the result with the derivative that the user side
// still shows. A stored velocity of 8 and a new one of 10 within 0.01 s give 200. Both stored
// matrices must therefore be those of the last step.
cv::Mat Component::differentiateComponentDataTwice(const unit::Time& timeStep, const cv::Mat& data, Type type,
                                                   Type derivativeType) const
{
  const auto seconds = static_cast<float>(timeStep.value());
  const cv::Mat derivative = differentiateComponentData(timeStep, data, type);
  // The derivative consists of zeros in both cases, so it serves as the second derivative, too.
  if (seconds == 0 || !mHasMeasured)
    return derivative;
  return changeBetween(getUserSideMeasurementBuffer(derivativeType), derivative) / seconds;
}

// Adds the data times the step to the value shown last: 0.4 and a velocity of 10 over 0.01 s give
// 0.5. Before the first measurement the sum begins at whatever the buffer holds.
cv::Mat Component::integrateComponentData(const unit::Time& timeStep, const cv::Mat& data, Type type) const
{
  return data * static_cast<float>(timeStep.value()) + getUserSideMeasurementBuffer(type);
}

// The given type is the first integral and the other one the second, as velocity and position are
// for an acceleration. The velocity is the one from before the step: position 1, velocity 2 and
// acceleration 4 over 0.1 s give 1 + 0.2 + 0.02 = 1.22. With a velocity already advanced by this
// step, the acceleration would count too much.
cv::Mat Component::integrateComponentDataTwice(const unit::Time& timeStep, const cv::Mat& data, Type type,
                                               Type integralType) const
{
  const auto seconds = static_cast<float>(timeStep.value());
  return getUserSideMeasurementBuffer(integralType) + getUserSideMeasurementBuffer(type) * seconds
         + data * (0.5 * seconds * seconds);
}
}

#include "moc_Component.cpp"
