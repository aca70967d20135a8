#pragma once

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LazySignal.h"
#include "auxiliaries/LogInterface.h"
#include "auxiliaries/NamedConfigurable.h"
#include "devices/Throttle.h"
#include "devices/pointers.h"
#include "units/Units.h"

#include <QMutex>
#include <chrono>
#include <opencv2/core/mat.hpp>
#include <optional>
#include <set>

class QString;

namespace lirka::aux
{
class Data;
class MatData;
class LoopFunctionInThread;
using DataPtr = boost::shared_ptr<Data>;
using ConstDataPtr = boost::shared_ptr<const Data>;
using MatDataPtr = boost::shared_ptr<MatData>;
}

namespace lirka::dev
{
/// Base of everything that a robot is made of: arms, wheels, sensors, lamps.
///
/// Commands and measurements are matrices, told apart by types that each class installs in its constructor; a type
/// means something only within one class. While a component communicates, a loop of its own sends the newest command
/// and fetches new measurements, by way of the hooks that the class has registered.
///
/// Who commands it:
/// - A controller comes first: a brake, or the way of an arm to a posture. It ends when it is done, but a hard brake
///   lasts until it is cleared.
/// - Otherwise it obeys the user side, where an architecture and people by hand replace each other's commands. These
///   count until they are cleared, which whoever gives them does when they stop, or until the device has been out of
///   reach for a second. Architectures see where a device is that comes back, or that people have commanded, before it
///   obeys them again.
/// - Once it is braked, architectures leave it alone until a reset clears all. People may drive it by hand before.
///
/// For classes derived from it:
/// - The constructor installs types, sets their sizes, then registers hooks. The destructor calls
///   prepareComponentDestructAbsolutelyRequired() first, while the hooks' members still exist.
/// - Hooks and controllers run on the component's own thread, without any lock. They may read measurements and set no
///   commands; they never start, stop or restart their component.
/// - A hook that cannot reach its device throws a CommunicationException. The loop counts it and goes on.
class Component : public QObject, public aux::NamedConfigurable
{
  Q_OBJECT

public:
  using Type = unsigned int;
  static constexpr Type NO_TYPE = 0;
  using CommandHook = boost::function<void(const cv::Mat&)>;
  using MeasurementHook = boost::function<cv::Mat()>;
  using TransformationHook = boost::function<cv::Mat(const unit::Time&, const cv::Mat&)>;
  /// May change the command; false keeps it from being sent.
  using CheckCommandHook = boost::function<bool(Type, cv::Mat&)>;
  using TypeHook = boost::function<void(Type)>;
  using Hook = boost::function<void()>;
  using Controller = boost::function<cv::Mat()>;

  // clang-format off
  class AlreadyInitializedException : public aux::ExceptionBase {};
  class CouldNotGuessCommandTypeException : public aux::ExceptionBase {};
  class CouldNotGuessDeviceSideTypeException : public aux::ExceptionBase {};
  class DimensionalityNotSetException : public aux::ExceptionBase {};
  class DuplicateHookException : public aux::DuplicateIdException {};
  class DuplicateTransformationHookException : public DuplicateHookException {};
  class DuplicateTypeException : public aux::DuplicateIdException {};
  class DuplicateUserSelectableCommandTypeSubsetNameException : public aux::DuplicateNameException {};
  class HookNotFoundException : public aux::NotFoundException {};
  class NoSubmitHooksException : public aux::ExceptionBase {};
  class TypeNotFoundException : public aux::NotFoundException {};
  class UserSelectableCommandTypeSubsetNameNotFoundException : public aux::NotFoundException {};
  // clang-format on

  explicit Component(ChannelPtr channel = ChannelPtr());
  ~Component() override;

  void setChannel(ChannelPtr channel);
  ChannelPtr getChannel() const;
  void setSlot(ComponentSlotWeakPtr slot) { mSlot = slot; }
  ComponentSlotWeakPtr getSlot() const { return mSlot; }
  /// What users call the robot. The log tells by it whose part has failed.
  void setRobotName(const std::string& name);

  /// For people: the name, or that of the slot, with the slot's configuration.
  std::string prettifyName() const;
  std::string prettifyConfiguration() const;
  QString getIconPath() const;
  static std::string describeAllRunningComponents();
  static std::string describeAllRunningConfigurations();

  // Types
  std::set<Type> getInstalledCommandTypes() const;
  std::set<Type> getInstalledMeasurementTypes() const;
  std::string getNameForCommandType(Type type) const;
  std::string getNameForMeasurementType(Type type) const;
  Type getCommandTypeForName(const std::string& name) const;
  Type getMeasurementTypeForName(const std::string& name) const;
  /// The number of rows and of columns.
  std::vector<unsigned int> getCommandDimensionality(Type type) const;

  // The live data objects: whoever reads or writes one takes its lock, and calls no component meanwhile.
  aux::ConstDataPtr getUserSideCommandData(Type type) const;
  aux::DataPtr getUserSideCommandData(Type type);
  aux::ConstDataPtr getDeviceSideCommandData(Type type) const;
  aux::DataPtr getDeviceSideCommandData(Type type);
  aux::ConstDataPtr getMeasurementData(Type type) const;
  aux::DataPtr getMeasurementData(Type type);

  // Commands. A component obeys one type at a time, and repeats the last command until the commands are cleared.
  void setUserSideCommandBuffer(Type type, const cv::Mat& matrix);
  /// Fixes the type that the device is sent, for components that can send several.
  void applyDeviceSideCommandsAs(Type type);
  void clearUserSideCommand();
  void clearAllCommands() { clearUserSideCommand(); }
  /// While the result exists, nobody else gives commands or clears them: for whoever does one after the other.
  [[nodiscard]] std::unique_lock<std::recursive_mutex> holdCommands() { return std::unique_lock(mCommandsMutex); }
  /// Notes who gives the commands from now on, and returns who did so before: null for people, and after these were
  /// cleared.
  const void* exchangeCommander(const void* commander)
  {
    mStepsToObey = 0;
    return mCommander.exchange(commander);
  }
  const void* getCommander() const { return mCommander; }
  /// For whoever gives a command and may not be there to clear it: the component obeys it and forgets it then.
  void forgetCommandSoon();
  /// Ends a running controller as well.
  void clearAll();

  // Named groups of command types, from which users choose
  void defineUserSelectableCommandTypeSubset(const std::string& name);
  void addCommandTypeToUserSelectableCommandTypeSubset(const std::string& name, const Type& type);
  void setActiveUserSelectableCommandTypeSubset(const std::string& name);
  bool hasUserSelectableCommandTypeSubsets() const;
  std::vector<std::string> listUserSelectableCommandTypeSubsets() const;
  std::vector<Type> getCommandsInUserSelectableCommandTypeSubset(const std::string& name) const;

  // What follows from new data and the latest measurements over a time step
  cv::Mat differentiateComponentData(const unit::Time& timeStep, const cv::Mat& data, Type type) const;
  cv::Mat differentiateComponentDataTwice(const unit::Time& timeStep, const cv::Mat& data, Type type,
                                          Type derivativeType) const;
  cv::Mat integrateComponentData(const unit::Time& timeStep, const cv::Mat& data, Type type) const;
  cv::Mat integrateComponentDataTwice(const unit::Time& timeStep, const cv::Mat& data, Type type,
                                      Type integralType) const;

  // Communicating
  void start();
  void stop();
  /// While user side interaction is suppressed the component communicates but takes no commands. A brake ends that.
  void startCommunication(bool suppressUserSideInteraction);
  /// Closes the channel unless other communicating components use it.
  void stopCommunication();
  /// Forgets that the component communicates, without waiting for its loop.
  void destroyCommunication();
  bool isRunning() const;
  bool isCommunicating() const { return isRunning(); }
  bool isRunningNolocking() const;
  bool isCommunicatingNolocking() const { return isRunningNolocking(); }
  static bool anyComponentsRunning();
  virtual bool isReadyForCommands() const;
  virtual bool isReadyForMeasurements() const { return Component::isReadyForCommands(); }
  bool isReadyForEverything() const { return isReadyForMeasurements() && isReadyForCommands(); }
  /// Grows when the device may have been moved by others than an architecture, such as while it could not be reached:
  /// a command that follows from earlier measurements would lead it back. Never 0.
  unsigned int countReunions() const { return mReunions; }
  /// Until it has obeyed the last command by hand, or the last one of a controller, and has measured what came of it.
  bool isMovedByOthers() const { return mMovesByOthers != mMeasuredMoves; }
  bool getSuppressUserSideInteraction() const { return mSuppressUserSideInteraction; }
  void setSuppressUserSideInteraction(bool suppress) { mSuppressUserSideInteraction = suppress; }
  /// The same for all components, whatever the single ones say. Handlers of signals may call it.
  static void suppressAllInteraction(bool suppress) { mSuppressAllInteraction = suppress; }
  /// Ends the suppression and waits for measurements. Until then it shows zeros, to which whoever leads an arm on from
  /// there would send it.
  void beginUserSideInteraction();

  unit::Time getCommunicationStepSize() const;
  /// A component that communicates goes on at the new pace.
  void setCommunicationStepSize(const unit::Time& time);
  void setStepSize(const unit::Time& time) { setCommunicationStepSize(time); }
  void setIdleTime(const unit::Time& time);
  void setSimulatedTime(const unit::Time& time);
  /// Waits until the loop has made another step, however long that takes.
  void waitUntilCommunicated() const;
  /// The same for a step that begins only now.
  void waitForWholeStep() const;

  // How it went lately. A duration is available until it is retrieved.
  bool hasLastStepCommandsDuration() const;
  bool hasLastStepMeasurementsDuration() const;
  unit::Time retrieveLastStepCommandsDuration();
  unit::Time retrieveLastStepMeasurementsDuration();
  void getCommunicationErrorRates(float& commands, float& measurements) const;
  /// False when all has failed lately, as after a cable was pulled.
  bool isAnswering() const;
  std::vector<std::string> getLastCommandCommunicationErrors() const;
  std::vector<std::string> getLastMeasurementCommunicationErrors() const;

  /// Replaces the controller and leaves open whether it is in charge: see startController().
  void setController(Type type, const Controller& controller);
  void clearController();
  /// Lets users command it by hand, whatever is driving it. Architectures still leave it alone if it is braked.
  void endController();

  // Each event reaches its hooks several times for one start or stop.
  boost::signals2::connection registerConnectedHook(const Hook& hook) { return mConnectedHookSignal.connect(hook); }
  boost::signals2::connection registerDisconnectedHook(const Hook& hook)
  {
    return mDisconnectedHookSignal.connect(hook);
  }

  // Braking. The user's commands count again once they are set anew.
  void startBrakingNow();
  /// Brakes fast where the component cannot brake slowly.
  void startBrakingSlowly();
  /// True until the controller is cleared, also after the component has come to rest: architectures, which repeat their
  /// commands, leave it alone as long.
  bool isBraked() const { return mIsBraked && !getInstalledCommandTypes().empty(); }
  /// Tells whether somebody has braked it since an earlier call.
  unsigned int countBrakes() const { return mBrakes; }
  static void startBrakingAllComponentsNow();
  static void startBrakingAllComponentsSlowly();
  /// Sends the first braking command at once.
  void crashbrake();
  /// For crash handlers: brakes every communicating component, and waits for none longer than half a second.
  static void handleCrash();

Q_SIGNALS:
  /// From the component's own thread.
  void updatedUserSideMeasurementSignal();

protected:
  void installCommandType(Type type, const std::string& name);
  void installMeasurementType(Type type, const std::string& name);
  void installCommandAndMeasurementType(Type type, const std::string& name);
  // A column of so many rows, or rows and columns. The values become zero, unless they have this size already.
  void setCommandDimensionality(Type type, unsigned int rows) { setCommandDimensionality(type, std::vector{rows}); }
  void setCommandDimensionality(Type type, const std::vector<unsigned int>& sizes);
  void setMeasurementDimensionality(Type type, unsigned int rows)
  {
    setMeasurementDimensionality(type, std::vector{rows});
  }
  void setMeasurementDimensionality(Type type, const std::vector<unsigned int>& sizes);
  void setCommandAndMeasurementDimensionality(Type type, unsigned int rows)
  {
    setCommandAndMeasurementDimensionality(type, std::vector{rows});
  }
  void setCommandAndMeasurementDimensionality(Type type, const std::vector<unsigned int>& sizes);
  /// The OpenCV type that "cvMatType" names.
  int getMeasurementMatrixType() const;

  // These set and read 32-bit floats in the first column.
  void setUserSideCommandBufferIndex(Type type, int index, float value);
  /// Whether the user's commands are of this type.
  bool isCommanded(Type type) const;
  float getUserSideMeasurementBufferIndex(Type type, int index) const;
  float getPreviousDeviceSideMeasurementBufferIndex(Type type, int index) const;
  // The matrices share their pixels with the component: read them only.
  cv::Mat getUserSideMeasurementBuffer(Type type) const;
  /// What the user side showed before the latest measurements came.
  cv::Mat getPreviousDeviceSideMeasurementBuffer(Type type) const;
  /// The command that the component takes on when communication starts.
  void setInitialUserSideCommandBuffer(Type type, const cv::Mat& matrix);

  /// Sends a command of this type to the device.
  void registerCommandHook(Type type, const CommandHook& hook);
  /// Fetches a measurement; an empty matrix keeps the last one.
  void registerMeasurementHook(Type type, const MeasurementHook& hook);
  void registerCommandTransformationHook(Type from, Type to, const TransformationHook& hook);
  void registerMeasurementTransformationHook(Type from, Type to, const TransformationHook& hook);
  void registerCheckCommandHook(const CheckCommandHook& hook);
  void registerNoCommandHook(const TypeHook& hook);
  void registerNotReadyForCommandHook(const TypeHook& hook);
  void registerAfterCommandBeforeMeasurementHook(const Hook& hook);
  boost::signals2::connection registerStartCommunicationHook(const Hook& hook)
  {
    return mStartCommunicationHookSignal.connect(hook);
  }
  /// Called after the loop's last step, while the channel is still open: for devices that go on with what they were
  /// told last.
  boost::signals2::connection registerStopCommunicationHook(const Hook& hook)
  {
    return mStopCommunicationHookSignal.connect(hook);
  }

  /// Puts a controller in charge: its commands replace the user's until it sets mControllerFinished, which its last
  /// command does.
  void startController(Type type, const Controller& controller);
  /// For commands such as velocities, by which a device goes on until it is told others: once nobody commands it any
  /// more, it is told zeros of these types, as far as it takes them.
  void standStillByZerosOf(const std::set<Type>& types) { mTypesOfMotion = types; }
  /// For commands that lead on from the latest measurements. Those that did not come from the device are zeros, towards
  /// which it must not jump: throws a CommunicationException until there are others.
  void requireMeasurements() const;
  bool hasMeasured() const { return mHasMeasured; }
  /// The loop makes no step while the result exists: for changes of what the hooks use.
  [[nodiscard]] std::unique_lock<std::mutex> pauseCommunication() { return std::unique_lock(mCommunicationMutex); }
  /// To be called first in the destructor of every concrete class.
  void prepareComponentDestructAbsolutelyRequired();

  /// True while the user is in charge.
  std::atomic<bool> mControllerFinished{true};

private:
  class DataCollection;
  friend class RunningComponents;

  struct InstalledController
  {
    Type type;
    Controller function;
  };
  using InstalledControllerPtr = boost::shared_ptr<const InstalledController>;
  struct Command
  {
    Type type;
    cv::Mat matrix;
  };
  struct Duration
  {
    unit::Time time{};
    bool isAvailable = false;
  };

  /// Each installs a controller by startController() and returns whether it could.
  virtual bool applyBrakeSlowlyController() = 0;
  virtual bool applyBrakeNowController() = 0;
  bool brake(bool (Component::*applyController)());
  /// Brakes without waiting for the loop.
  virtual bool applyCrashbrake();

  // The loop
  static void standByForCrash();
  void openChannel();
  void endLoop();
  void sendLastCommand();
  void closeChannel();
  void beginCommunication();
  void stepCommunication(const unit::Time& time);
  void communicate(const unit::Time& time);
  void callAfterCommandBeforeMeasurementHook() const;
  bool runHalf(DataCollection& side, const Hook& half);
  void runMeasurementHalf();
  /// Commands that they have given already would lead the device back.
  void letArchitecturesLookFirst();
  void forgetWhatIsOld(const unit::Time& time);
  void reportFailure(const std::string& fault, Throttle& counter) const;
  void warnIfSlow(const unit::Time& time);

  // Its command half
  void stepCommandCommunication(const unit::Time& time);
  Type findDeviceSideType() const;
  void skipCommand(Type deviceType);
  void reportRefusal();
  InstalledControllerPtr getControllerInCharge() const;
  void noteCommandByHand();
  std::optional<Command> takeCommand();
  std::optional<Command> takeUserCommand() const;
  std::optional<Command> takeCommandOf(const InstalledControllerPtr& controller);
  Type adaptCommand(Command& command, Type deviceType, const unit::Time& time) const;
  void replaceNotANumbers(cv::Mat& command);
  void submit(Type type, const cv::Mat& command);
  void standStill();

  // Its measurement half
  void stepMeasurementCommunication(const unit::Time& time);
  void measure(const unit::Time& time);

  void log(aux::LOG_LEVEL level, const std::string& message, const char* operation) const;
  std::string prettifyNameInRobot() const;
  template<class H> void setHook(H& hook, const H& value, const char* kind);
  template<class H> H copyOf(const H& hook) const;
  template<class H> static H findHook(const std::map<Type, H>& hooks, Type type);
  void setDuration(Duration& duration, const unit::Time& time);
  unit::Time retrieve(Duration& duration);
  bool isAvailable(const Duration& duration) const;

  const boost::shared_ptr<DataCollection> mMeasurementData;
  const boost::shared_ptr<DataCollection> mCommandData;
  const boost::intrusive_ptr<aux::StringParameter> mMatrixTypeParameter;

  mutable std::mutex mChannelMutex;
  ChannelPtr mChannel;
  std::string mRobotName; // guarded by that mutex, too
  ComponentSlotWeakPtr mSlot;

  /// Held while communication starts or stops; a step that comes meanwhile leaves its time to the next one.
  std::mutex mCommunicationMutex;
  /// The loop and an emergency brake send one after the other.
  QMutex mSendingMutex;
  std::atomic<bool> mDestructing{false};
  std::atomic<bool> mSuppressUserSideInteraction{false};
  std::mutex mUserSideMutex;
  static inline std::atomic<bool> mSuppressAllInteraction{false};
  std::atomic<bool> mHasMeasured{false};
  std::atomic<bool> mIsOutOfReach{false};
  std::atomic<unsigned int> mReunions{1};
  // By others than architectures: those begun, and those whose end has been measured
  std::atomic<unsigned int> mMovesByOthers{0};
  std::atomic<unsigned int> mMeasuredMoves{0};
  std::recursive_mutex mCommandsMutex; // Architectures look who has moved the device, and command it, in one go.
  std::atomic<const void*> mCommander{nullptr};
  std::atomic<int> mStepsToObey{0}; // before it forgets the commands; 0 if it does not
  std::atomic<bool> mIsBraked{false};
  std::atomic<unsigned int> mBrakes{0};
  bool mDestructWasPrepared = false;
  std::set<Type> mTypesOfMotion;
  std::atomic<bool> mMayBeMoving{false}; // by a command of one of these types
  unit::Time mSkippedStepTime{};
  // Zero after a step that succeeded
  unit::Time mTimeSinceCommand{};
  unit::Time mTimeSinceMeasurement{};
  std::map<Type, std::chrono::steady_clock::time_point> mLastQuestions; // by measurement that followed

  mutable std::mutex mHooksMutex; // guards the hooks, the controller and the device side's type; never held in calls
  std::map<Type, CommandHook> mCommandHooks;
  std::map<Type, MeasurementHook> mMeasurementHooks;
  CheckCommandHook mCheckCommandHook;
  TypeHook mNoCommandHook;
  TypeHook mNotReadyForCommandHook;
  Hook mAfterCommandBeforeMeasurementHook;
  InstalledControllerPtr mController;
  std::optional<Type> mDeviceSideCommandType;
  aux::LazySignal<void()> mStartCommunicationHookSignal;
  aux::LazySignal<void()> mStopCommunicationHookSignal;
  aux::LazySignal<void()> mConnectedHookSignal;
  aux::LazySignal<void()> mDisconnectedHookSignal;

  mutable std::mutex mDurationsMutex;
  Duration mLastStepCommandsDuration;
  Duration mLastStepMeasurementsDuration;
  Throttle mTooSlowCounter{5, 1500};
  Throttle mNotAcceptingCommandsCounter{1, 5000};
  // After a while without trouble people want to know of new trouble.
  Throttle mNotANumberCounter{1, 5000, std::chrono::seconds(10)};
  Throttle mRefusedCounter{1, 5000, std::chrono::seconds(10)};
  Throttle mFailureCounter{1, 5000, std::chrono::seconds(10)};
  Throttle mLossCounter{5, 5000, std::chrono::seconds(10)}; // Single answers get lost on any line.

  const boost::shared_ptr<aux::LoopFunctionInThread> mCommunicationThread; // last: its end comes first
};
}
