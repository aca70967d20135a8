/*
 * Checks how a component exchanges commands and measurements with its device, and how it starts,
 * stops, brakes and copes with faults. Joints plays the device: its hooks record the velocity
 * commands in mSent and answer with a position and its negative. The tests write and read the user
 * side buffers while a communication thread runs the hooks, so results show up some steps later.
 * That is why the tests poll with waitFor() or let steps pass with waitUntilCommunicated().
 */
#include "devices/Component.h"

#include "auxiliaries/MatData.h"
#include "devices/Channel.h"
#include "devices/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/waitFor.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace std::chrono_literals;

namespace
{
enum : dev::Component::Type
{
  POSITION = 1,
  VELOCITY = 2,
  STRAIN = 3
};

using Values = std::vector<float>;
// With true the matrix copies the values. Otherwise it would point into a vector that is often a
// temporary and gone after the call.
cv::Mat column(const Values& values) { return cv::Mat(values, true); }
Values valuesOf(const cv::Mat& matrix) { return {matrix.begin<float>(), matrix.end<float>()}; }

/// Two joints that are driven by velocities and measure their positions.
class Joints : public dev::Component
{
public:
  explicit Joints(dev::ChannelPtr channel = dev::ChannelPtr()) : Component(channel)
  {
    installCommandAndMeasurementType(POSITION, "position");
    installCommandAndMeasurementType(VELOCITY, "velocity");
    installMeasurementType(STRAIN, "strain");
    setCommandAndMeasurementDimensionality(POSITION, 2);
    setCommandAndMeasurementDimensionality(VELOCITY, 2);
    setMeasurementDimensionality(STRAIN, 2);
    // Velocities are what this device takes. Positions need a transformation or a hook that a test
    // registers itself.
    registerCommandHook(VELOCITY, [this](const cv::Mat& command) { send(command); });
    registerMeasurementHook(POSITION, [this] { return fetch(); });
    // Steps of 1 ms keep the waits of the tests short.
    setStepSize(unit::Time::from_value(0.001));
    setName("joints");
  }
  // This has to happen here, because the hooks use members of Joints, and these are gone by the
  // time the destructor of the base class runs.
  ~Joints() override { prepareComponentDestructAbsolutelyRequired(); }

  using Component::pauseCommunication;
  using Component::registerCommandHook;
  using Component::registerCommandTransformationHook;
  using Component::registerMeasurementTransformationHook;
  using Component::registerStartCommunicationHook;
  using Component::registerStopCommunicationHook;
  using Component::setInitialUserSideCommandBuffer;

  Values measured(Type type = POSITION) const { return valuesOf(getUserSideMeasurementBuffer(type)); }
  std::vector<Values> commands() const
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    return mSent;
  }
  // Looks at the latest command, so one that was sent earlier and then replaced does not count. It
  // is false as long as nothing has been sent.
  bool hasSent(const Values& command) const
  {
    const std::vector<Values> sent = commands();
    return !sent.empty() && sent.back() == command;
  }

  // Runs at the start of each position measurement in the communication thread, where it may sleep
  // or throw. It is not guarded, so set it before start() or while the communication is paused.
  std::function<void()> fault = [] {};
  std::atomic<bool> isSilent{false};
  std::atomic<float> position{0};
  std::atomic<bool> canBrake{true};

private:
  void send(const cv::Mat& command)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    mSent.push_back(valuesOf(command));
  }
  cv::Mat fetch() const
  {
    fault();
    // An empty matrix means that there is nothing new, and the last measurement remains visible.
    return isSilent ? cv::Mat() : column({position, -position});
  }
  // There is no gentle brake. A request for one still ends in zeros, which come from the
  // controller of the quick brake below.
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override
  {
    // The controller gives zeros in place of the user's commands until it is cleared.
    if (canBrake)
      startController(VELOCITY, [] { return column({0, 0}); });
    return canBrake;
  }

  mutable std::mutex mMutex;
  std::vector<Values> mSent;
};

struct Line : dev::Channel
{
  bool isOpen() const override { return isItOpen; }
  void openHook() override { isItOpen = true; }
  void closeHook() override { isItOpen = false; }
  std::atomic<bool> isItOpen{false};
};

using JointsPtr = boost::shared_ptr<Joints>;
JointsPtr makeJoints(dev::ChannelPtr channel = dev::ChannelPtr()) { return boost::make_shared<Joints>(channel); }
}

TEST(Component, sendsCommandsAndPublishesMeasurements)
{
  const JointsPtr joints = makeJoints();
  joints->position = 3;
  joints->start();
  // An element that is NAN reaches the device as 0, so {0.5, NAN} is sent as {0.5, 0}.
  joints->setUserSideCommandBuffer(VELOCITY, column({0.5f, NAN}));
  EXPECT_TRUE(waitFor([&] { return joints->hasSent({0.5f, 0}); }));
  EXPECT_TRUE(waitFor([&] { return joints->measured() == Values{3, -3}; }));
  joints->isSilent = true;
  for (int i = 0; i < 5; ++i)
  {
    joints->waitUntilCommunicated();
    EXPECT_EQ(joints->measured(), (Values{3, -3}));
  }
  joints->stop();
  EXPECT_FALSE(joints->isRunning());
}

TEST(Component, startsWithWhatTheUserOrItsInitialValuesSay)
{
  const JointsPtr joints = makeJoints();
  // A command that is given before the start is kept and must be the first one sent, without zeros
  // ahead of it.
  joints->setUserSideCommandBuffer(VELOCITY, column({1, 2}));
  joints->start();
  ASSERT_TRUE(waitFor([&] { return !joints->commands().empty(); }));
  EXPECT_EQ(joints->commands().front(), (Values{1, 2}));
  joints->stop();
  // After a stop the initial values count: the next start sends {4, 5} and not the {1, 2} of the
  // former run.
  joints->setInitialUserSideCommandBuffer(VELOCITY, column({4, 5}));
  joints->start();
  EXPECT_TRUE(waitFor([&] { return joints->hasSent({4, 5}); }));
}

TEST(Component, goesOnWhenItIsStartedAgain)
{
  const LogRecorder log;
  const JointsPtr joints = makeJoints();
  joints->setInitialUserSideCommandBuffer(VELOCITY, column({4, 5}));
  joints->start();
  joints->setUserSideCommandBuffer(VELOCITY, column({1, 2}));
  ASSERT_TRUE(waitFor([&] { return joints->hasSent({1, 2}); }));
  // A second start of a running component must not bring back the initial {4, 5}.
  joints->start();
  // The first wait may end with a step that began before start() was called, so a second one is
  // needed.
  joints->waitUntilCommunicated();
  joints->waitUntilCommunicated();
  EXPECT_TRUE(joints->hasSent({1, 2}));
}

TEST(Component, doesNotCommunicateAfterAFailedStart)
{
  const JointsPtr joints = makeJoints();
  // An exception from this hook has to reach the caller of start(), and the component must not
  // count as running afterwards.
  joints->registerStartCommunicationHook([] { LIRKA_THROW(dev::TimeoutException, "unplugged"); });
  EXPECT_THROW(joints->start(), dev::TimeoutException);
  EXPECT_FALSE(joints->isRunning());
  EXPECT_FALSE(dev::Component::anyComponentsRunning());
}

TEST(Component, publishesCopiesOfWhatItsHooksReturn)
{
  const JointsPtr joints = makeJoints();
  cv::Mat strain = column({1, 2});
  // The hook returns a matrix header that shares its data with strain. If the component kept it
  // without a copy, setTo(9) below would change the published {1, 2}.
  joints->registerMeasurementTransformationHook(POSITION, STRAIN,
                                                [&](const unit::Time&, const cv::Mat&) { return strain; });
  joints->start();
  ASSERT_TRUE(waitFor([&] { return joints->measured(STRAIN) == Values{1, 2}; }));
  joints->stop();
  strain.setTo(9);
  EXPECT_EQ(joints->measured(STRAIN), (Values{1, 2}));
}

TEST(Component, knowsTheTimeBetweenMeasurementsWhenItsLineAnswersCommandsLate)
{
  using Clock = std::chrono::steady_clock;
  const JointsPtr joints = makeJoints(boost::make_shared<Line>());
  Clock::time_point last = Clock::now(), beforeLast;
  // After each call, last and beforeLast hold the real times of the two latest measurements, with
  // which the reported time is compared.
  joints->fault = [&] { beforeLast = std::exchange(last, Clock::now()); };
  std::atomic<int> measurements{0};
  double error = 0;
  joints->registerMeasurementTransformationHook(POSITION, VELOCITY, [&](const unit::Time& time, const cv::Mat& data) {
    // The first two measurements are left out, since there is no settled interval before them.
    if (++measurements > 2)
      error += std::abs(time.value() - std::chrono::duration<double>(last - beforeLast).count());
    return data;
  });
  joints->registerCommandHook(POSITION, [&](const cv::Mat&) {
    // The delay comes after every second measurement, so short and long intervals alternate. A
    // constant 0.001 s would be wrong by about 20 ms every other time, or 10 ms in the mean, which
    // is twice the limit below.
    if (measurements % 2 == 0)
      std::this_thread::sleep_for(20ms);
  });
  joints->applyDeviceSideCommandsAs(POSITION);
  joints->start();
  joints->setUserSideCommandBuffer(POSITION, column({1, 1}));
  ASSERT_TRUE(waitFor([&] { return measurements > 30; }));
  // The sum is a plain double that the communication thread writes, so it is read after the stop.
  joints->stop();
  EXPECT_LT(error / measurements, 0.005);
}

TEST(Component, obeysOneTypeOfCommandAtATime)
{
  const JointsPtr joints = makeJoints();
  LogRecorder log;
  // Three values for two joints are refused with a warning and not with an exception.
  joints->setUserSideCommandBuffer(VELOCITY, column({1, 2, 3}));
  EXPECT_EQ(log.warnings().size(), 1u);
  joints->setInitialUserSideCommandBuffer(VELOCITY, column({1, 2, 3}));
  EXPECT_EQ(log.warnings().size(), 2u);
  joints->setUserSideCommandBuffer(POSITION, column({1, 2})); // since the refused matrix set nothing
  // POSITION is in force now, and a second type would leave open which one to obey.
  // clearUserSideCommand() makes room for it.
  EXPECT_THROW(joints->setUserSideCommandBuffer(VELOCITY, column({1, 2})),
               dev::Component::CouldNotGuessCommandTypeException);
  joints->clearUserSideCommand();
  EXPECT_NO_THROW(joints->setUserSideCommandBuffer(VELOCITY, column({1, 2})));
}

TEST(Component, obeysASingleStepOfAnArchitectureHoweverSlowItIs)
{
  const JointsPtr joints = makeJoints();
  // A step lasts at least 50 ms here, so the command could easily be forgotten before it has been
  // sent.
  joints->fault = [] { std::this_thread::sleep_for(50ms); };
  joints->start();
  joints->waitUntilCommunicated();
  joints->setUserSideCommandBuffer(VELOCITY, column({1, 2}));
  // The address merely identifies who commands; any pointer that is not null would do.
  joints->exchangeCommander(&joints);
  joints->forgetCommandSoon();
  EXPECT_TRUE(waitFor([&] { return !joints->getCommander(); }));
  EXPECT_TRUE(joints->hasSent({1, 2}));
  // The count is taken after a further step, so that a command still on its way is included. From
  // then on nothing may be sent.
  joints->waitUntilCommunicated();
  const size_t sent = joints->commands().size();
  joints->waitUntilCommunicated();
  EXPECT_EQ(joints->commands().size(), sent);
}

TEST(Component, obeysArchitecturesOnlyOnceTheyCanSeeWhereItIs)
{
  const LogRecorder log;
  const JointsPtr joints = makeJoints();
  std::atomic<bool> isAsleep{true}, isAway{false};
  size_t sentBefore = 0;
  // While isAsleep holds, every measurement times out. Setting isAway causes one long silence of
  // 1.1 s that ends in a timeout, after which the device answers again.
  joints->fault = [&] {
    if (isAway)
      std::this_thread::sleep_for(1100ms);
    if (!isAsleep && !isAway)
      return;
    // Notes how much had been sent when the contact was lost, for the comparison at the end.
    sentBefore = joints->commands().size();
    isAway = false;
    LIRKA_THROW(dev::TimeoutException, "late");
  };
  const auto command = [&] {
    {
      const auto pause = joints->pauseCommunication(); // between the two it would be a command by hand
      joints->setUserSideCommandBuffer(VELOCITY, column({1, 2}));
      joints->exchangeCommander(&joints);
    }
    joints->waitUntilCommunicated();
    return joints->hasSent({1, 2});
  };
  joints->start();
  // Without a measurement the architecture would steer blindly, so none of its five commands may
  // reach the device.
  for (int i = 0; i < 5; ++i)
    EXPECT_FALSE(command());
  isAsleep = false;
  EXPECT_TRUE(waitFor(command));
  const unsigned int before = joints->countReunions();
  isAway = true;
  EXPECT_TRUE(waitFor([&] { return joints->countReunions() > before; }));
  // The command from before the silence must not be sent again on its own, as the device may be
  // somewhere else by now.
  EXPECT_EQ(joints->commands().size(), sentBefore);
}

TEST(Component, bringsCommandsToTheTypeThatTheDeviceTakes)
{
  const JointsPtr joints = makeJoints();
  // The device takes velocities, so the position {1, 2} has to pass this hook and arrives as {2,
  // 4}.
  joints->registerCommandTransformationHook(
    POSITION, VELOCITY, [](const unit::Time&, const cv::Mat& command) { return cv::Mat(command * 2); });
  joints->start();
  joints->setUserSideCommandBuffer(POSITION, column({1, 2}));
  EXPECT_TRUE(waitFor([&] { return joints->hasSent({2, 4}); }));
}

TEST(Component, goesOnAfterEveryKindOfFault)
{
  const LogRecorder log;
  const JointsPtr joints = makeJoints();
  std::atomic<int> faults{0};
  joints->fault = [&] {
    if (faults == 20)
      return;
    // Odd faults are of the standard library's kind and even ones are timeouts, which makes ten of
    // each before the device recovers.
    if (++faults % 2)
      throw std::runtime_error("");
    LIRKA_THROW(dev::TimeoutException, "late");
  };
  joints->position = 1;
  joints->start();
  EXPECT_TRUE(waitFor([&] { return joints->measured() == Values{1, -1}; }));
  // Twenty faults have happened, but the list keeps no more than five of them.
  EXPECT_EQ(joints->getLastMeasurementCommunicationErrors().size(), 5u);
  EXPECT_EQ(log.errors().size(), 2u); // one for each kind, not for each step
}

TEST(Component, isSoonKnownNotToAnswerHoweverLongItsDeviceIsWaitedFor)
{
  const LogRecorder log;
  const JointsPtr joints = makeJoints();
  std::atomic<int> unnoticedFaults{0};
  joints->position = 1;
  joints->start();
  ASSERT_TRUE(waitFor([&] { return joints->measured() == Values{1, -1}; }));
  {
    // The communication thread calls fault, so replacing it without a pause would be a data race.
    const auto pause = joints->pauseCommunication();
    joints->fault = [&] {
      // Adds 1 for a fault that begins while the component still passes for answering. Nine of
      // them at 300 ms make 2.7 s, the longest delay that the test accepts.
      unnoticedFaults += joints->isAnswering();
      std::this_thread::sleep_for(300ms);
      LIRKA_THROW(dev::TimeoutException, "late");
    };
  }
  EXPECT_TRUE(waitFor([&] { return !joints->isAnswering(); }));
  EXPECT_LT(unnoticedFaults, 10);
}

TEST(Component, brakesUntilItIsReleased)
{
  const LogRecorder log;
  const JointsPtr joints = makeJoints();
  joints->start();
  joints->setUserSideCommandBuffer(VELOCITY, column({1, 2}));
  ASSERT_TRUE(waitFor([&] { return joints->hasSent({1, 2}); }));
  dev::Component::startBrakingAllComponentsSlowly();
  ASSERT_TRUE(waitFor([&] { return joints->hasSent({0, 0}); }));
  joints->setUserSideCommandBuffer(VELOCITY, column({1, 2})); // The architecture goes on.
  // The first step may have begun before the command was set. The second one has surely seen it
  // and must still send zeros.
  joints->waitUntilCommunicated();
  joints->waitUntilCommunicated();
  EXPECT_TRUE(joints->hasSent({0, 0}));
  joints->clearController();
  // The command that was given during the brake has been kept and takes effect once the controller
  // is gone.
  EXPECT_TRUE(waitFor([&] { return joints->hasSent({1, 2}); }));
  joints->setSuppressUserSideInteraction(true); // as when the editor has connected it, and it moves already
  joints->startBrakingNow();
  EXPECT_TRUE(waitFor([&] { return joints->hasSent({0, 0}); }));
  // From here on the quick brake fails too. The component has to count as braked even without a
  // controller, and a warning tells of the failure.
  joints->canBrake = false;
  joints->clearController();
  joints->startBrakingNow();
  EXPECT_TRUE(joints->isBraked()) << "An architecture would move it on.";
  EXPECT_EQ(log.warnings().back(), "Could not brake joints (quickly)");
}

TEST(Component, brakesWhileTheArchitectureGoesOnInAnotherWay)
{
  const LogRecorder log;
  const JointsPtr joints = makeJoints();
  // Positions are accepted but leave no trace in mSent, so whatever is added there comes from the
  // brake's velocity controller.
  joints->registerCommandHook(POSITION, [](const cv::Mat&) {});
  joints->start();
  joints->startBrakingNow();
  joints->setUserSideCommandBuffer(POSITION, column({1, 2}));
  const size_t before = joints->commands().size();
  // One more command could have been on its way already, so at least two are required.
  EXPECT_TRUE(waitFor([&] { return joints->commands().size() > before + 1; }));
}

TEST(Component, isBrakedAfterACrashEvenWhenAnotherHangs)
{
  // Declared before the components, so that it still exists while their threads read it.
  std::atomic<bool> isReleased{false};
  const JointsPtr hanging = makeJoints(), moving = makeJoints();
  // Blocks the communication thread inside a step, as a device driver that does not return would.
  hanging->registerCommandHook(POSITION, [&](const cv::Mat&) { waitFor([&] { return isReleased.load(); }); });
  hanging->applyDeviceSideCommandsAs(POSITION);
  hanging->start();
  moving->start();
  hanging->setUserSideCommandBuffer(POSITION, column({1, 1}));
  moving->setUserSideCommandBuffer(VELOCITY, column({1, 1}));
  ASSERT_TRUE(waitFor([&] { return moving->hasSent({1, 1}); }));
  const auto start = std::chrono::steady_clock::now();
  // Must brake the second component without waiting for the first, whose thread does not respond.
  dev::Component::handleCrash();
  EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
  EXPECT_TRUE(waitFor([&] { return moving->hasSent({0, 0}); }));
  // Lets the thread leave its hook before the component is destroyed.
  isReleased = true;
}

TEST(Component, isReportedOnceWhenItHangsOrIsSlow)
{
  std::atomic<bool> isReleased{false};
  std::atomic<int> slowSteps{0};
  std::mutex exchange;
  const LogRecorder log;
  const JointsPtr first = makeJoints(), second = makeJoints(), busy = makeJoints();
  first->setName("first");
  second->setName("second");
  const auto hang = [&] { waitFor([&] { return isReleased.load(); }); };
  // True for exactly one report, so a repeated one fails the test as a missing one does.
  const auto isReported = [&](const std::string& name) {
    const std::vector<std::string> errors = log.errors();
    return std::count_if(errors.begin(), errors.end(),
                         [&](const std::string& text) {
                           return text.find("thread of " + name + " is hanging") != std::string::npos;
                         })
           == 1;
  };
  first->fault = [&] {
    ++slowSteps;
    std::this_thread::sleep_for(700ms); // more than the watchdog allows
  };
  // It hangs only after the first report, which shows that the watchdog goes on after it has found
  // one slow component.
  second->fault = [&] {
    if (isReported("first"))
      hang();
  };
  const auto line = boost::make_shared<Line>();
  const JointsPtr sharing[]{makeJoints(line), makeJoints(line), makeJoints(line)};
  for (const JointsPtr& joints : sharing)
  {
    joints->fault = [&] { // Its device does not answer, and the others have to wait as well.
      // The three take turns. One that waits for both others and then for its own device needs
      // about 3 * 250 = 750 ms, more than the 700 ms for which the first is reported, and yet none
      // of them may be.
      const std::lock_guard<std::mutex> guard(exchange);
      std::this_thread::sleep_for(250ms);
    };
    joints->start();
  }
  const JointsPtr switchedOff = makeJoints();
  switchedOff->registerStopCommunicationHook([] {
    std::this_thread::sleep_for(250ms);
    LIRKA_THROW(dev::CommunicationException, "no answer");
  });
  switchedOff->start();
  busy->start();
  first->start();
  second->start();
  EXPECT_TRUE(waitFor([&] { return isReported("second"); }));
  switchedOff->stop();
  const std::string process = std::to_string(getpid());
  // The shell is a process of its own, so it goes on and can wake this one. The pause halts the
  // watchdog together with the components, and the lost time must not be held against them.
  std::system(("kill -STOP " + process + "; sleep 0.7; kill -CONT " + process).c_str()); // No component hangs then.
  // The value of end is fixed when the lambda is made. Three more slow steps leave time for
  // reports that should not come.
  EXPECT_TRUE(waitFor([&, end = slowSteps + 3] { return slowSteps >= end; }));
  EXPECT_EQ(log.errors().size(), 3u) << "Two hang, and the one that is switched off has missed its last command.";
  isReleased = true;
}

TEST(Component, showsZerosToNobodyWhoBeginsToWatchItTogetherWithOthers)
{
  const JointsPtr joints = makeJoints();
  joints->position = 1;
  // At 50 ms a step there is a clear gap between the start and the first measurement, in which the
  // buffers hold nothing useful.
  joints->setStepSize(unit::Time::from_value(0.05));
  joints->startCommunication(true);
  std::thread other([&] { joints->beginUserSideInteraction(); });
  // The other thread has ended the suppression but may still be waiting for data. The call below
  // must wait as well and not return at once because the flag is already cleared.
  EXPECT_TRUE(waitFor([&] { return !joints->getSuppressUserSideInteraction(); }));
  joints->beginUserSideInteraction();
  EXPECT_EQ(joints->measured(), (Values{1, -1}));
  other.join();
}

TEST(Component, sharesItsChannel)
{
  const auto line = boost::make_shared<Line>();
  const JointsPtr first = makeJoints(line), second = makeJoints(line);
  first->start();
  second->start();
  first->stop();
  // The channel closes with the last component that uses it, so the first stop leaves it open for
  // the second component.
  EXPECT_TRUE(line->isOpen());
  second->stop();
  EXPECT_FALSE(line->isOpen());
  first->start();
  EXPECT_TRUE(line->isOpen());
}

TEST(Component, changesItsPaceWhileItCommunicates)
{
  const JointsPtr joints = makeJoints();
  joints->setStepSize(unit::Time::from_value(0.2));
  joints->start();
  // The new pace has to apply to a communication that already runs with steps of 0.2 s.
  joints->setStepSize(unit::Time::from_value(0.001));
  joints->setUserSideCommandBuffer(VELOCITY, column({1, 2}));
  const auto start = std::chrono::steady_clock::now();
  ASSERT_TRUE(waitFor([&] { return joints->commands().size() > 20; }));
  EXPECT_LT(std::chrono::steady_clock::now() - start, 3s); // 4 s at the former pace
}

TEST(Component, knowsTheNameAndSizeOfEachType)
{
  const JointsPtr joints = makeJoints();
  EXPECT_EQ(joints->getCommandTypeForName("velocity"), VELOCITY);
  EXPECT_EQ(joints->getNameForMeasurementType(STRAIN), "strain");
  // A size of 2 stands for a column, 2 rows and 1 column. STRAIN is only measured, so it has no
  // size as a command, and 77 was not installed at all.
  EXPECT_EQ(joints->getCommandDimensionality(POSITION), (std::vector<unsigned int>{2, 1}));
  EXPECT_THROW(joints->getCommandDimensionality(STRAIN), dev::Component::DimensionalityNotSetException);
  EXPECT_THROW(joints->getMeasurementData(77), dev::Component::TypeNotFoundException);
}
