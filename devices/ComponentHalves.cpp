// What a component sends and fetches in each step of its loop, and the hooks that do it.
#include "devices/Component.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/LoopFunctionInThread.h"
#include "auxiliaries/Timer.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/Channel.h"
#include "devices/ComponentDataCollection.h"
#include "devices/exceptions.h"

namespace lirka::dev
{
// Hooks

template<class H> H Component::copyOf(const H& hook) const
{
  // Hooks are copied under the mutex and called without it, so that a slow hook blocks nobody and
  // a hook may itself register others or end a controller: the mutex is not recursive.
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  return hook;
}

template<class H> void Component::setHook(H& hook, const H& value, const char* kind)
{
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  // A hook that is set cannot be replaced, while an empty one counts as not set.
  if (hook)
    LIRKA_THROW(DuplicateHookException, std::string("A ") + kind + " hook is already set.");
  hook = value;
}

void Component::registerCommandHook(Type type, const CommandHook& hook)
{
  if (!mCommandData->hasType(type))
    LIRKA_THROW(TypeNotFoundException, "Cannot register command hook: type is not installed.");
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  // The first hook of a type stays. The name is looked up while mHooksMutex is held, so the lookup
  // must not take that mutex.
  if (!mCommandHooks.emplace(type, hook).second)
    LIRKA_THROW(DuplicateHookException, "A command hook is already set for \"" + getNameForCommandType(type) + "\".");
}

void Component::registerMeasurementHook(Type type, const MeasurementHook& hook)
{
  if (!mMeasurementData->hasType(type))
    LIRKA_THROW(TypeNotFoundException, "Cannot register measurement hook: type is not installed.");
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  if (!mMeasurementHooks.emplace(type, hook).second)
    LIRKA_THROW(DuplicateHookException,
                "A measurement hook is already set for \"" + getNameForMeasurementType(type) + "\".");
}

void Component::registerCommandTransformationHook(Type from, Type to, const TransformationHook& hook)
{
  mCommandData->registerTransformation(from, to, hook);
}

void Component::registerMeasurementTransformationHook(Type from, Type to, const TransformationHook& hook)
{
  mMeasurementData->registerTransformation(from, to, hook);
}

void Component::registerCheckCommandHook(const CheckCommandHook& hook)
{
  setHook(mCheckCommandHook, hook, "check-command");
}

void Component::registerNoCommandHook(const TypeHook& hook) { setHook(mNoCommandHook, hook, "no-command"); }

void Component::registerNotReadyForCommandHook(const TypeHook& hook)
{
  setHook(mNotReadyForCommandHook, hook, "not-ready-for-command");
}

void Component::registerAfterCommandBeforeMeasurementHook(const Hook& hook)
{
  setHook(mAfterCommandBeforeMeasurementHook, hook, "after-command-before-measurement");
}

void Component::callAfterCommandBeforeMeasurementHook() const
{
  if (const Hook hook = copyOf(mAfterCommandBeforeMeasurementHook))
    hook();
}

// Controllers

void Component::setController(Type type, const Controller& controller)
{
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  // Always a new object, even for the same function, because takeCommandOf() compares pointers to
  // notice a replacement. The finished flag stays as it is, so after endController() this alone
  // puts no controller in charge.
  mController.reset(new InstalledController{type, controller});
}

void Component::startController(Type type, const Controller& controller)
{
  mSuppressUserSideInteraction = false; // Else it would not reach the device.
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  // Controller and flag change under one lock, else getControllerInCharge() could meet the new
  // controller with the flag of the old one.
  mController.reset(new InstalledController{type, controller});
  mControllerFinished = false;
}

// Unlike endController(), this also forgets the braking, on which the message in takeCommandOf()
// depends.
void Component::clearController()
{
  endController();
  mIsBraked = false;
}

// A command that the controller is computing meanwhile is still sent, since takeCommandOf() holds
// its own pointer to it.
void Component::endController()
{
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  mController.reset();
  mControllerFinished = true;
}

Component::InstalledControllerPtr Component::getControllerInCharge() const
{
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  return mControllerFinished ? nullptr : mController;
}

// The command half

void Component::stepCommandCommunication(const unit::Time& time)
{
  // An emergency brake does not wait longer: the thread that holds the mutex may be the one that crashed.
  constexpr auto PATIENCE = std::chrono::milliseconds(200);

  const aux::Timer timer;
  // The mutex is only tried for this long and the step goes on either way. The lock object
  // releases it only if it was obtained.
  const std::unique_lock<QMutex> sending(mSendingMutex, PATIENCE);
  // Comes before the question of readiness because the hooks for idle steps are told the type as
  // well.
  const Type deviceType = findDeviceSideType();
  if (!isReadyForCommands())
    return skipCommand(deviceType);
  mNotAcceptingCommandsCounter.reset();
  std::optional<Command> command = takeCommand();
  if (!command)
  {
    if (const TypeHook hook = copyOf(mNoCommandHook))
      hook(deviceType);
    return standStill();
  }
  const Type type = adaptCommand(*command, deviceType, time);
  // Comes after the transformation, so that the check judges the type that would be submitted. A
  // refusal ends the step before anything is sent.
  if (const CheckCommandHook check = copyOf(mCheckCommandHook); check && !check(type, command->matrix))
    return reportRefusal();
  replaceNotANumbers(command->matrix);
  submit(type, command->matrix);
  setDuration(mLastStepCommandsDuration, timer.elapsed());
}

Component::Type Component::findDeviceSideType() const
{
  // Worked out before the lock below, since getControllerInCharge() takes the same mutex.
  const bool isUserInCharge = !getControllerInCharge() && !mCommandData->getTypesInUse().empty();
  const std::lock_guard<std::mutex> guard(mHooksMutex);
  if (mDeviceSideCommandType)
    return *mDeviceSideCommandType;
  // With hooks for types 1 and 2 and none selected, user commands throw, while a controller or an
  // idle step gets type 1, the lowest.
  if (mCommandHooks.size() > 1 && isUserInCharge)
    LIRKA_THROW(CouldNotGuessDeviceSideTypeException,
                "Could not guess device type: too many submit hooks. Please select a device type manually.");
  return mCommandHooks.empty() ? NO_TYPE : mCommandHooks.begin()->first;
}

void Component::skipCommand(Type deviceType)
{
  if (const TypeHook hook = copyOf(mNotReadyForCommandHook))
    hook(deviceType);
  // Must precede the return below: a controller may have set the device in motion without any type
  // of the user being in use.
  standStill();
  if (mCommandData->getTypesInUse().empty())
    return;
  std::string text = "Commands issued but " + prettifyName() + " is not accepting commands";
  if (mNotAcceptingCommandsCounter.isDue(text))
    log(aux::LEVEL_WARNING, text, "stepCommandCommunication()");
}

void Component::reportRefusal()
{
  std::string text = "Could not call command check function.";
  if (mRefusedCounter.isDue(text))
    log(aux::LEVEL_ERROR, text, "stepCommandCommunication()");
}

std::optional<Component::Command> Component::takeCommand()
{
  const InstalledControllerPtr controller = getControllerInCharge();
  // Comes before the check for hooks, so that a component without command hooks can run as long as
  // nobody commands it.
  if (!controller && mCommandData->getTypesInUse().empty())
    return std::nullopt;
  if (copyOf(mCommandHooks).empty())
    LIRKA_THROW(NoSubmitHooksException, "No submit hooks defined for commands.");
  return controller ? takeCommandOf(controller) : takeUserCommand();
}

std::optional<Component::Command> Component::takeUserCommand() const
{
  const std::set<Type> types = mCommandData->getTypesInUse();
  if (types.empty()) // since a moment ago
    return std::nullopt;
  // Cloned because replaceNotANumbers() writes into the matrix, which would otherwise change what
  // the user has set.
  if (types.size() == 1)
    return Command{*types.begin(), mCommandData->getMatrix(DataCollection::USER, *types.begin()).clone()};
  std::vector<std::string> names;
  for (const Type type : types)
    names.push_back(getNameForCommandType(type));
  LIRKA_THROW(CouldNotGuessCommandTypeException,
              "Could not guess the type of the command because too many commands have been set for " + prettifyName()
                + ". Set commands are: " + aux::join(names, ", "));
}

// Calls the controller without the mutex, so that its function may start or end controllers.
// Afterwards the pointers tell whether it is still the installed one. The command of the last call
// is returned too, so a controller can finish with it.
std::optional<Component::Command> Component::takeCommandOf(const InstalledControllerPtr& controller)
{
  const Command command{controller->type, controller->function().clone()};
  bool hasFinished = false;
  {
    const std::lock_guard<std::mutex> guard(mHooksMutex);
    if (mController == controller)
    {
      // A finish counts only while the same controller is installed. After endController()
      // mController is empty, so the command goes out without the message below.
      hasFinished = mControllerFinished;
      if (hasFinished)
        mController.reset();
    }
    else if (mController) // It was replaced during the call, whose end is not that of its successor.
      mControllerFinished = false;
  }
  if (!hasFinished)
    return command;
  ++mMovesByOthers;
  letArchitecturesLookFirst();
  log(aux::LEVEL_MESSAGE,
      mIsBraked ? prettifyName() + " has been braked. A reset of the simulation lets architectures drive it again."
                : "Control of " + prettifyName() + " now reverted to architecture. ",
      "stepCommandCommunication()");
  return command;
}

Component::Type Component::adaptCommand(Command& command, Type deviceType, const unit::Time& time) const
{
  // A type with a hook of its own is sent as it is, even if the device type is another: with hooks
  // for 1 and 2 and device type 1, a command of type 2 goes to hook 2. Without such a hook it has
  // to be transformed to the device type.
  if (command.type == deviceType || (command.type != NO_TYPE && copyOf(mCommandHooks).count(command.type)))
    return command.type;
  const TransformationHook transform = mCommandData->findTransformation(command.type, deviceType);
  if (!transform)
    LIRKA_THROW(HookNotFoundException, "Could not find a command hook from \"" + getNameForCommandType(command.type)
                                         + "\" to \"" + getNameForCommandType(deviceType) + "\".");
  // Cloned because the hook may keep the matrix it returned, and replaceNotANumbers() writes into
  // this one.
  command.matrix = transform(time, command.matrix).clone();
  return deviceType;
}

void Component::replaceNotANumbers(cv::Mat& command)
{
  // The depths below CV_32F are integers, which cannot hold NaN.
  if (command.depth() < CV_32F)
    return;
  for (int i = 0; i < command.rows; ++i)
  {
    // Shares its pixels with the command, so that setTo() below changes the command itself. The
    // channels become columns, as countNonZero() takes a single channel only.
    cv::Mat row = command.row(i).reshape(1);
    // NaN is the only value that differs from itself: for 1, NaN, 3 only the middle is marked, and
    // the row becomes 1, 0, 3.
    const cv::Mat areNotNumbers = row != row;
    if (cv::countNonZero(areNotNumbers) == 0)
      continue;
    row.setTo(0, areNotNumbers);
    std::string text =
      prettifyName() + ": ioData at " + std::to_string(i) + " is not a number. Setting it to 0 and continue.";
    if (mNotANumberCounter.isDue(text))
      log(aux::LEVEL_WARNING, text, "stepCommandCommunication()");
  }
}

void Component::submit(Type type, const cv::Mat& command)
{
  const CommandHook hook = findHook(copyOf(mCommandHooks), type);
  if (!hook)
    LIRKA_THROW(HookNotFoundException, "Could not find a submit hook for \"" + getNameForCommandType(type) + "\".");
  const bool isMotion = mTypesOfMotion.count(type) > 0;
  if (isMotion)
    mMayBeMoving = true; // also when the answer is lost
  try
  {
    hook(command);
    // Reached only if the hook did not throw. For a type of motion, 0 and 0.5 keep the flag and
    // zeros clear it. After an exception it stays set, so that standStill() tries again in a later
    // step.
    mMayBeMoving = isMotion && cv::countNonZero(command) > 0;
  }
  catch (const IgnoreCommunicationException&)
  {
    // There was nothing to send.
  }
}

void Component::standStill()
{
  // Spares a device at rest repeated zeros: once they have been submitted without an exception,
  // the flag is cleared.
  if (!mMayBeMoving)
    return;
  const std::map<Type, CommandHook> hooks = copyOf(mCommandHooks);
  // Zeros go to every type of motion that has a hook, whichever moved the device. Sizes of {6, 1}
  // give 6 rows.
  for (const Type type : mTypesOfMotion)
    if (hooks.count(type))
      submit(type, cv::Mat::zeros(getCommandDimensionality(type).front(), 1, CV_32F));
}

// The measurement half

template<class H> H Component::findHook(const std::map<Type, H>& hooks, Type type)
{
  const auto hook = hooks.find(type);
  // An empty hook stands for none, so callers test the result before calling it.
  return hook == hooks.end() ? H() : hook->second;
}

void Component::stepMeasurementCommunication(const unit::Time& time)
{
  const aux::Timer timer;
  if (mDestructing)
    return;
  const bool isReady = isReadyForMeasurements();
  if (!isReady && mSuppressAllInteraction) // for a moment, in which architectures go on with what was measured last
  {
    // From now on requireMeasurements() throws, and the next measure() forgets the times of its
    // questions.
    mHasMeasured = false;
    return;
  }
  if (isReady)
    measure(time);
  // Also runs when the device is not ready. DEVICE then usually holds the zeros of the last
  // publish(), so architectures read zeros instead of old values. If a hook throws in measure(),
  // this is not reached and the user side stays as it was.
  mMeasurementData->publish();
  mHasMeasured = isReady;
  Q_EMIT updatedUserSideMeasurementSignal();
  setDuration(mLastStepMeasurementsDuration, timer.elapsed());
}

void Component::requireMeasurements() const
{
  if (!mHasMeasured)
    LIRKA_THROW(CommunicationException, "Nothing has been measured yet.");
}

// Asks the hooks first and then fills the types without a hook by transforming what was freshly
// measured. Derived types are not sources themselves, so transformations do not chain.
void Component::measure(const unit::Time& time)
{
  const std::map<Type, MeasurementHook> hooks = copyOf(mMeasurementHooks);
  std::map<Type, std::chrono::steady_clock::time_point> fresh; // and when the device was asked
  std::vector<Type> derived;
  if (!mHasMeasured)
    mLastQuestions.clear(); // Nobody has followed the device since.
  for (const Type type : getInstalledMeasurementTypes())
  {
    const MeasurementHook hook = findHook(hooks, type);
    if (!hook)
    {
      derived.push_back(type);
      continue;
    }
    const auto begin = std::chrono::steady_clock::now();
    const cv::Mat measured = hook();
    // An empty matrix means nothing new: nothing is derived from this type in this step. The later
    // time counts because a hook that asks nothing leaves the last question older than its own
    // beginning.
    if (!measured.empty())
      fresh[type] = std::max(begin, Channel::getTimeOfLastQuestion());
    // DEVICE was cleared by publish(), so without the user side buffer in its place a missing
    // answer would be published as zeros.
    mMeasurementData->setMatrix(DataCollection::DEVICE, type,
                                measured.empty() ? getUserSideMeasurementBuffer(type) : measured.clone());
  }
  // A line may answer others late, or the command before this, while the device goes on.
  const auto timeOfChange = [&](Type type) {
    // Questions at 10.00 and 10.05 seconds give 0.05, whatever the nominal step is. Without a
    // channel or an earlier question, the nominal time has to do.
    const auto last = mLastQuestions.find(type);
    return getChannel() && last != mLastQuestions.end()
             ? unit::Time::from_value(std::chrono::duration<double>(fresh[type] - last->second).count())
             : time;
  };
  // If several fresh types can be transformed to the same one, the highest of them wins, as each
  // result overwrites the one before.
  for (const Type to : derived)
    for (const auto& entry : fresh)
      if (const TransformationHook transform = mMeasurementData->findTransformation(entry.first, to))
        mMeasurementData->setMatrix(
          DataCollection::DEVICE, to,
          transform(timeOfChange(entry.first), mMeasurementData->getMatrix(DataCollection::DEVICE, entry.first))
            .clone());
  // Only now, since timeOfChange() needs the old times. A type without an answer keeps its old
  // one: asked at 1.0, in vain at 1.1 and again at 1.2, it gets a change over 0.2 seconds.
  for (const auto& [type, asked] : fresh)
    mLastQuestions[type] = asked;
}
}
