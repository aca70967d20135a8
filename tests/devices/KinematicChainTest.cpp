/*
 * Drives kinematic chains through their public interface and checks which angles and velocities
 * reach a fake device. Many tests use an Arm whose command hook notes what it is sent and whose
 * measurement hook reports it as the present posture, so a command comes back as a later
 * measurement. A test sets a goal or changes joints, limits or the line, waits for communications,
 * and then looks at the noted commands or the chain's own angles. Hooks and tests share the Arm's
 * state under one mutex. Tests of configurations change a tree that a chain has written, read it
 * back and compare sizes or warnings.
 */
#include "devices/SimulatedKinematicChain.h"

#include "auxiliaries/ObjectListParameterTemplate.h"
#include "devices/Joint.h"
#include "devices/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/waitFor.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using Names = std::vector<std::string>;

namespace
{
// Gives one float column with a row per value. The values are copied, since the matrix would
// otherwise point into a vector that is often a temporary.
cv::Mat column(const std::vector<float>& values) { return cv::Mat(values, true); }

struct Chain : dev::SimulatedKinematicChain
{
  Chain() { setStepSize(unit::Time::from_value(0.001)); }
  ~Chain() override { prepareComponentDestructAbsolutelyRequired(); }

  bool arrivesAt(float angle)
  {
    return waitFor([=] { return getJointAngle(0) == angle; });
  }
  // Hides the free function of the same name. At most 5000 communications pass, then the condition
  // is asked once more, so one that is met in the last of them still counts.
  bool waitFor(const std::function<bool()>& condition) const
  {
    for (int i = 0; i < 5000 && !condition(); ++i)
      waitUntilCommunicated();
    return condition();
  }
};

/// An arm that stands at 1 rad when it is switched on, and notes what it is told.
class Arm : public dev::KinematicChain
{
public:
  explicit Arm(unsigned int joints = 1)
  {
    // Both hooks check the line first, so a command sent while the arm is away is neither noted
    // nor carried out. One that gets through becomes the posture at once: after {0.7} the next
    // measurement gives 0.7.
    registerCommandHook(JOINT_ANGLES, [this](const cv::Mat& angles) {
      checkLine();
      const std::lock_guard<std::mutex> guard(mMutex);
      mCommands.push_back({angles.begin<float>(), angles.end<float>()});
      // Copies of a cv::Mat share their data, so the clone keeps the posture apart from the
      // caller's matrix.
      mAngles = angles.clone();
    });
    registerMeasurementHook(JOINT_ANGLES, [this] {
      checkLine();
      const std::lock_guard<std::mutex> guard(mMutex);
      return mAngles.clone();
    });
    setStepSize(unit::Time::from_value(0.001));
    mAngles = cv::Mat::ones(joints, 1, CV_32F);
    readJoints(joints);
  }
  ~Arm() override { prepareComponentDestructAbsolutelyRequired(); }

  // Gives the chain this number of equal joints by way of its configuration. It leaves mAngles
  // alone: after readJoints(2) an arm of one joint still measures one angle until a command with
  // two arrives.
  void readJoints(unsigned int number)
  {
    aux::ConfigurationNode node, joint;
    joint.add_child("position", listOf({0, 0, 0}));
    joint.add_child("axis", listOf({0, 0, 1}));
    aux::ConfigurationNode& joints = node.put_child("joints", {});
    for (unsigned int i = 0; i < number; ++i)
      joints.push_back({"lirka.dev.KinematicChain.Joint", joint});
    readConfiguration(node);
  }
  std::vector<std::vector<float>> commands()
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    return mCommands;
  }
  // Sets all joints to one angle without a command. The notes are emptied under the same lock, so
  // what commands() gives afterwards was received after the bend.
  void bendByHand(float angle)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    mCommands.clear();
    mAngles = cv::Mat(mAngles.size(), CV_32F, angle);
  }
  /// The first joint's, since the last call.
  float takeLowestCommand()
  {
    // Waits without a bound, so call it where a command must come. commands() takes the lock
    // itself, and a thread must not lock a std::mutex twice, hence the guard comes after the loop.
    while (commands().empty())
      waitUntilCommunicated();
    const std::lock_guard<std::mutex> guard(mMutex);
    // Vectors are compared from their first element on, so the smallest one also has the lowest
    // first angle: of {1, 0.5} and {0.9, 2} it is the second, and the result is 0.9.
    const float lowest = std::min_element(mCommands.begin(), mCommands.end())->front();
    mCommands.clear();
    return lowest;
  }

  std::atomic<bool> isAway{false};

private:
  void checkLine() const
  {
    if (isAway)
      LIRKA_THROW(dev::TimeoutException, "no answer");
  }
  static aux::ConfigurationNode listOf(const std::vector<int>& values)
  {
    aux::ConfigurationNode list;
    for (const int value : values)
      list.push_back({"", aux::ConfigurationNode(std::to_string(value))});
    return list;
  }

  // Guards mAngles and mCommands, which hooks and tests both use.
  std::mutex mMutex;
  cv::Mat mAngles;
  std::vector<std::vector<float>> mCommands;
};
}

// The arm stands at 1 and is to move upwards, so a command below 1 would show that the chain
// started from its zero posture instead of from what it measured.
TEST(KinematicChain, movesOnFromWhereItIs)
{
  const LogRecorder log;
  const auto arm = boost::make_shared<Arm>();
  arm->setJointVelocity(0, 0.1f);
  arm->startCommunication(false);
  EXPECT_GE(arm->takeLowestCommand(), 1);

  // While others are in charge nothing is measured.
  arm->setSuppressUserSideInteraction(true);
  // Two waits, here and in other tests: the first may just see the end of a step that began before
  // the change, the second covers a whole one.
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  arm->setSuppressUserSideInteraction(false);
  EXPECT_GE(arm->takeLowestCommand(), 1);

  arm->clearAll();
  arm->setSuppressUserSideInteraction(true);
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  arm->addInitialConfiguration("two", column({2}));
  arm->applyInitialConfiguration("two");
  EXPECT_GE(arm->takeLowestCommand(), 1);

  arm->clearAll();
  arm->setSuppressUserSideInteraction(true);
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  arm->bendByHand(1.5f); // It may also be on its way to where another program has sent it.
  // Braking has to hold the 1.5 at which the arm now stands, not the angle that was measured
  // before the suppression.
  arm->startBrakingSlowly();
  EXPECT_TRUE(waitFor([&] { return !arm->commands().empty(); }));
  EXPECT_EQ(arm->getJointAngle(0), 1.5f);
}

// This device takes velocities instead of angles. One left standing would keep it moving, so each
// way to end a movement has to send a zero.
TEST(KinematicChain, standsStillOnceNobodyDrivesItByVelocities)
{
  struct Motor : dev::KinematicChain
  {
    Motor()
    {
      registerCommandHook(JOINT_VELOCITIES, [this](const cv::Mat& velocities) { velocity = velocities.at<float>(0); });
      // Each measurement moves the angle by a tenth of the velocity, 0.05 at a velocity of 0.5.
      // Below, load() is needed because C++ does not chain the conversions from std::atomic to
      // float and on to cv::Scalar.
      registerMeasurementHook(JOINT_ANGLES, [this] {
        angle = angle + velocity * 0.1f;
        return cv::Mat(1, 1, CV_32F, angle.load());
      });
      setStepSize(unit::Time::from_value(0.001));
    }
    ~Motor() override { prepareComponentDestructAbsolutelyRequired(); }
    std::atomic<float> angle{1}, velocity{0};
  };
  const LogRecorder log;
  const auto motor = boost::make_shared<Motor>();
  motor->start();
  const std::function<void()> ends[]{[&] { motor->clearUserSideCommand(); }, [&] { motor->stop(); }};
  for (const auto& end : ends)
  {
    motor->setJointVelocity(0, 0.5f);
    // The motor must be moving before it is told to end, or the zero in the next check would prove
    // nothing.
    ASSERT_TRUE(waitFor([&] { return motor->velocity == 0.5f; }));
    end();
    EXPECT_TRUE(waitFor([&] { return motor->velocity == 0; }));
  }
  motor->start();
  motor->applyInitialConfiguration("zeros");
  EXPECT_TRUE(waitFor([&] { return std::abs(motor->angle) < 0.012f && motor->velocity == 0; }));
}

TEST(KinematicChain, staysWhereItsLineFindsItAgain)
{
  const LogRecorder log;
  const auto arm = boost::make_shared<Arm>();
  arm->addInitialConfiguration("raised", column({6}));
  arm->startCommunication(false);
  // Waits for both messages in turn, so that the chain has gone from a failed exchange to having
  // no measurement. The arm is bent before the line returns, so the first measurement after that
  // already shows the new angle.
  const auto isMovedWhileItIsAway = [&](float angle) {
    arm->isAway = true;
    for (const char* const reason : {"no answer", "Nothing has been measured yet."})
      EXPECT_TRUE(waitFor([&] {
        const std::vector<std::string> errors = arm->getLastCommandCommunicationErrors();
        return !errors.empty() && errors.back().find(reason) != std::string::npos;
      }));
    arm->bendByHand(angle);
    arm->isAway = false;
  };
  arm->startBrakingNow();
  EXPECT_EQ(arm->takeLowestCommand(), 1);
  isMovedWhileItIsAway(2);
  EXPECT_EQ(arm->takeLowestCommand(), 2);

  arm->applyInitialConfiguration("raised");
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) > 2; }));
  isMovedWhileItIsAway(3);
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) >= 3; }));
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  // The way to 6 has to end with the loss of the line. bendByHand has emptied the notes, so a
  // chain that moved on would have left a command here.
  EXPECT_EQ(arm->commands().size(), 0u);

  arm->applyInitialConfiguration("raised");
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) > 3; }));
  // Stopping and starting again, without any error, has to drop the goal of 6 too and leave the
  // arm at 4.
  arm->stopCommunication();
  arm->bendByHand(4);
  arm->startCommunication(false);
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) >= 4; }));
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  EXPECT_EQ(arm->getJointAngle(0), 4);
}

// The arm stands at 1 when its limits shrink to -0.5 and 0.5. It must not be pulled to 0.5 while
// it brakes, nor start from there when it is moved.
TEST(KinematicChain, doesNotJumpFromBeyondItsLimits)
{
  const LogRecorder log;
  const auto arm = boost::make_shared<Arm>();
  arm->startCommunication(false);
  arm->startBrakingNow();
  arm->takeLowestCommand();
  arm->getJoint(0)->angleLimits->setValue({-0.5, 0.5});
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  EXPECT_EQ(arm->takeLowestCommand(), 1);
  arm->clearAll();
  arm->applyInitialConfiguration("zeros");
  EXPECT_GT(arm->takeLowestCommand(), 0.9f);
  arm->clearAll();
  arm->setJointVelocity(0, 0.1f);
  EXPECT_GT(arm->takeLowestCommand(), 0.9f);
  arm->setJointVelocity(0, 6);
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) == 0.5f; }));
}

TEST(KinematicChain, holdsItsPostureWhileItIsConfiguredAnew)
{
  const LogRecorder log;
  const auto arm = boost::make_shared<Arm>();
  arm->setJointAngle(0, 1);
  arm->startCommunication(false);
  arm->takeLowestCommand();
  arm->waitUntilCommunicated();
  const cv::Mat tip = arm->getEndEffectorTransformation();
  for (int i = 0; i < 20; ++i)
  {
    arm->readJoints(1);
    arm->waitUntilCommunicated();
  }
  EXPECT_EQ(arm->takeLowestCommand(), 1);
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  EXPECT_LT(cv::norm(tip, arm->getEndEffectorTransformation()), 1e-5);
}

TEST(KinematicChain, staysWhereItIsWhenItGetsOtherJoints)
{
  const LogRecorder log;
  const auto arm = boost::make_shared<Arm>();
  arm->startCommunication(false);
  arm->setJointAngle(0, 1);
  arm->takeLowestCommand();
  arm->readJoints(2);
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  for (const std::vector<float>& command : arm->commands())
    EXPECT_EQ(command.front(), 1) << "It would swing to its zero posture.";
}

// Learning the angle is no movement. A velocity reckoned from 0 would be 0.7 divided by 0.001, or
// 700.
TEST(KinematicChain, standsStillWhenItIsSwitchedOn)
{
  const auto arm = boost::make_shared<Arm>();
  arm->bendByHand(0.7f); // which leaves a remainder when it is divided by the time of a step
  std::atomic<float> fastest{0};
  // A direct connection runs the lambda in the thread that emits the signal, so it sees each
  // update as it happens and needs no event loop. That is also why fastest is atomic.
  QObject::connect(
    arm.get(), &dev::Component::updatedUserSideMeasurementSignal, arm.get(),
    [&] {
      fastest = std::max<float>(fastest, cv::norm(arm->getJointVelocities()) + cv::norm(arm->getJointAccelerations()));
    },
    Qt::DirectConnection);
  arm->startCommunication(false);
  while (arm->getJointAngle(0) == 0)
    arm->waitUntilCommunicated();
  for (int step = 0; step < 5; ++step)
    arm->waitUntilCommunicated();
  EXPECT_EQ(fastest, 0);
}

TEST(KinematicChain, keepsTheOtherJointsWhereTheyAre)
{
  const auto arm = boost::make_shared<Arm>(3);
  arm->startCommunication(false);
  // The angle reads 0 until something has been measured. Joint 0 gets no goal in this test, so it
  // has to be held at the measured 1.
  while (arm->getJointAngle(0) == 0)
    arm->waitUntilCommunicated();
  arm->setJointAngle(1, 0.5f);
  arm->takeLowestCommand();
  arm->setJointAngle(2, 0.25f);
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  EXPECT_EQ(arm->commands().back(), (std::vector<float>{1, 0.5f, 0.25f}));
}

// Both joints are driven and then braked. When joint 0 alone is driven again, the former velocity
// of joint 1 must not come back to life.
TEST(KinematicChain, doesNotMoveOnWithOtherJointsAfterABrake)
{
  const auto arm = boost::make_shared<Arm>(2);
  arm->startCommunication(false);
  arm->setJointVelocities(std::vector<float>{1, 1});
  arm->takeLowestCommand();
  arm->startBrakingNow();
  arm->clearAll();
  for (int step = 0; step < 3; ++step) // One may have been under way.
    arm->waitUntilCommunicated();
  const float angle = arm->getJointAngle(1);
  arm->setJointVelocity(0, 1);
  const size_t before = arm->commands().size();
  while (arm->commands().size() < before + 20)
    arm->waitUntilCommunicated();
  EXPECT_EQ(arm->getJointAngle(1), angle);
}

// Goals follow one another without a pause, so steps can fall into the calls. Each goal has five
// equal values from 0 to 6, and the arm starts with equal ones, so a command with unequal values
// would be a mixture of two goals.
TEST(KinematicChain, movesAllJointsAtOnce)
{
  const LogRecorder log;
  const auto arm = boost::make_shared<Arm>(5);
  arm->startCommunication(false);
  for (int i = 0; arm->commands().size() < 100; ++i)
    arm->setJointAngles(std::vector<float>(5, i % 7));
  for (const std::vector<float>& command : arm->commands())
    EXPECT_EQ(command, std::vector<float>(5, command.front()));
}

TEST(SimulatedKinematicChain, canGetOtherJoints)
{
  const LogRecorder log;
  const auto chain = boost::make_shared<Chain>();
  chain->setJointAngle(0, 0.5f);
  chain->start();
  EXPECT_TRUE(chain->arrivesAt(0.5f));
  chain->clearAll();
  aux::ConfigurationNode node;
  chain->writeConfiguration(node);
  aux::ConfigurationNode& joints = node.get_child("joints");
  joints.push_back(joints.front());
  chain->readConfiguration(node);
  chain->waitUntilCommunicated();
  chain->waitUntilCommunicated();
  EXPECT_EQ(chain->getJointAngles().rows, 2);
  EXPECT_TRUE(log.errors().empty());
}

/// A chain that takes its time, so that its joints can change while it measures.
class SlowChain : public dev::KinematicChain
{
public:
  SlowChain()
  {
    registerCommandHook(JOINT_ANGLES, [](const cv::Mat&) {});
    registerMeasurementHook(JOINT_ANGLES, [this] { return measure(); });
    setStepSize(unit::Time::from_value(0.001));
  }
  ~SlowChain() override { prepareComponentDestructAbsolutelyRequired(); }

  std::atomic<bool> isMeasuring{false};

private:
  // Holds a measurement open until a joint is added, for at most 100 rounds of 1 ms, and then
  // returns one angle for what are now two joints. Later measurements return an empty matrix.
  cv::Mat measure()
  {
    if (getNumberOfJoints() > 1)
      return cv::Mat(); // It knows nothing of the new joint.
    isMeasuring = true;
    for (int i = 0; i < 100 && getCommandDimensionality(JOINT_ANGLES).front() == 1; ++i)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    return column({1});
  }
};

TEST(KinematicChain, canGetMoreJointsWhileItMeasures)
{
  const LogRecorder log;
  const auto chain = boost::make_shared<SlowChain>();
  chain->start();
  // After this reset the flag is set again when the next measurement begins, so nearly all of its
  // waiting time is left for adding the joint.
  chain->isMeasuring = false;
  while (!chain->isMeasuring)
    std::this_thread::yield();
  chain->getParameterAs<aux::ObjectListParameterTemplate<dev::KinematicChain::Joint>>("joints")->pushBack(
    boost::make_shared<dev::KinematicChain::Joint>());
  chain->waitUntilCommunicated();
  chain->waitUntilCommunicated();
  EXPECT_EQ(chain->getJointAngles().rows, 2);
  EXPECT_EQ(chain->getInitialConfiguration("zeros").rows, 2);
  EXPECT_TRUE(log.errors().empty());
}

// The second joint lacks its axis. Reading has to throw and yet leave a chain that agrees with
// itself: two joints and two angles.
TEST(KinematicChain, hasAllJointsOfAFaultyConfiguration)
{
  const auto chain = boost::make_shared<Chain>();
  aux::ConfigurationNode node;
  chain->writeConfiguration(node);
  aux::ConfigurationNode& joints = node.get_child("joints");
  joints.push_back(joints.front());
  joints.back().second.erase("axis");
  EXPECT_ANY_THROW(chain->readConfiguration(node));
  EXPECT_EQ(chain->getNumberOfJoints(), 2u);
  EXPECT_EQ(chain->getJointAngles().rows, 2);
}

TEST(KinematicChain, tellsOfLimitsThatCannotBeMeant)
{
  const auto chain = boost::make_shared<Chain>();
  aux::ConfigurationNode node;
  chain->writeConfiguration(node);
  aux::ConfigurationNode& limits = node.get_child("joints").front().second.get_child("angle limits");
  const LogRecorder log;
  // The first pair fixes the type for the braces after it. 1 and 2 are accepted although zero is
  // not between them, so three pairs give two warnings.
  for (const auto& [lower, upper] : {std::pair(-90, 90), {1, -1}, {1, 2}})
  {
    limits.put("lower limit", lower);
    limits.put("upper limit", upper);
    chain->readConfiguration(node);
  }
  const std::string end = " cannot be meant. They are in radians, the lower one first.";
  EXPECT_EQ(log.warnings(), (Names{"uninitialized robotic component, joint 0: the angle limits -90 and 90" + end,
                                   "uninitialized robotic component, joint 0: the angle limits 1 and -1" + end}));
}

TEST(KinematicChain, tellsOfJointsThatCannotBeWhereTheirFileSays)
{
  const auto chain = boost::make_shared<Chain>();
  aux::ConfigurationNode node;
  chain->writeConfiguration(node);
  aux::ConfigurationNode& position = node.get_child("joints").front().second.get_child("position");
  const LogRecorder log;
  chain->readConfiguration(node);
  EXPECT_EQ(log.warnings(), Names{});
  position.front().second.put_value(120); // millimetres
  chain->readConfiguration(node);
  // Removes the entry with the 120, so the second warning is due to there being two numbers
  // instead of three.
  position.pop_front();
  chain->readConfiguration(node);
  const std::string warning = "uninitialized robotic component, joint 0: \"position\" and \"axis\" need three numbers "
                              "each, the position in metres.";
  EXPECT_EQ(log.warnings(), (Names{warning, warning}));
}

TEST(KinematicChain, tellsOfFramesThatMirrorIt) // in which a real arm would turn the other way
{
  const auto chain = boost::make_shared<Chain>();
  const LogRecorder log;
  // The first matrix reverses x and has the determinant -1. The second is a turn by 45 degrees
  // with rounded entries: 0.71 * 0.71 twice gives 1.0082 instead of 1, and has to pass as a
  // rotation.
  for (const std::vector<double>& rotation :
       {std::vector<double>{-1, 0, 0, 0, 1, 0, 0, 0, 1}, {.71, -.71, 0, .71, .71, 0, 0, 0, 1}})
  {
    aux::ConfigurationNode node;
    chain->writeConfiguration(node);
    aux::ConfigurationNode& entries = node.get_child("root coordinate frame.initial rotation");
    auto entry = entries.begin();
    for (const double value : rotation)
      (entry++)->second.put_value(value);
    chain->readConfiguration(node);
  }
  EXPECT_EQ(log.warnings(), Names{"uninitialized robotic component: the \"initial rotation\" of its \"root coordinate "
                                  "frame\" does not turn it, but mirrors or distorts it."});
}

TEST(SimulatedKinematicChain, acceleratesAsItIsTold)
{
  const auto chain = boost::make_shared<Chain>();
  chain->start();
  chain->setJointAcceleration(0, 2);
  // At an acceleration of 2 each step of 0.001 adds 0.002 to the velocity, so this takes about ten
  // steps.
  EXPECT_TRUE(chain->waitFor([&] { return chain->getJointVelocity(0) > 0.02; }));
  EXPECT_NEAR(chain->getJointAcceleration(0), 2, 0.1);
}

TEST(KinematicChain, isWhereItWasCommandedToBe)
{
  const LogRecorder log;
  const auto chain = boost::make_shared<Chain>();
  chain->start();
  chain->setJointAngles(column({0.5f}));
  EXPECT_TRUE(chain->arrivesAt(0.5f));
  // NAN has to be ignored. It does not even equal itself, so a chain that took it over would fail
  // the comparison below.
  chain->setJointAngles(column({NAN}));
  chain->waitUntilCommunicated();
  chain->waitUntilCommunicated();
  EXPECT_EQ(0.5f, chain->getJointAngle(0));
  // 7 lies beyond the upper limit of 2 pi, about 6.283, so the chain has to stop there.
  chain->setJointAngles(column({7}));
  EXPECT_TRUE(chain->arrivesAt(float(2 * CV_PI)));
  chain->clearAll();
  chain->setJointVelocity(0, -1);
  EXPECT_TRUE(chain->waitFor([&] { return chain->getJointAngle(0) < 6; }));
  EXPECT_LE(log.warnings().size(), 5u); // Lasting faults are not reported in each step.
}

TEST(KinematicChain, refusesValuesOfOtherNumbers)
{
  const auto chain = boost::make_shared<Chain>();
  EXPECT_THROW(chain->setJointAngle(1, 0), dev::JointIndexOutOfRangeException);
  EXPECT_THROW(chain->setJointVelocities(std::vector<float>{1, 2}), dev::JointNumberMismatchException);
  EXPECT_THROW(chain->setJointAccelerations(cv::Mat::zeros(1, 2, CV_32F)), dev::JointNumberMismatchException);
}

TEST(KinematicChain, keepsItsPosturesWhenUsersAddOrRemoveAJoint)
{
  const LogRecorder log;
  const auto chain = boost::make_shared<Chain>();
  chain->addInitialConfiguration("home", column({1.5f}));
  const auto joints = chain->getParameterAs<aux::ObjectListParameterTemplate<dev::KinematicChain::Joint>>("joints");
  joints->pushBack(boost::make_shared<dev::KinematicChain::Joint>());
  ASSERT_EQ(2, chain->getInitialConfiguration("home").rows);
  EXPECT_EQ(1.5f, chain->getInitialConfiguration("home").at<float>(0));
  joints->insert(0, boost::make_shared<dev::KinematicChain::Joint>());
  chain->addInitialConfiguration("home", column({0.5f, 1.5f, 0}));
  // The higher index goes first, since a removal moves the joints behind it forward. What stays is
  // the joint in the middle, with 1.5.
  for (const size_t removed : {2, 0})
    joints->removeObject(removed);
  chain->start();
  chain->applyInitialConfiguration("home");
  EXPECT_TRUE(chain->arrivesAt(1.5f));
}

TEST(KinematicChain, goesToItsInitialConfigurations)
{
  const LogRecorder log;
  const auto chain = boost::make_shared<Chain>();
  EXPECT_EQ(Names{"zeros"}, chain->getInitialConfigurationNames());
  // The dot matters: it separates the parts of a path in a property tree, yet the name has to
  // survive being written and read below.
  chain->addInitialConfiguration("reach 1.5", column({1.5f}));
  chain->start();
  chain->setJointAngles(column({0.5f}));
  EXPECT_TRUE(chain->arrivesAt(0.5f));
  chain->applyInitialConfiguration("reach 1.5");
  EXPECT_TRUE(chain->arrivesAt(1.5f));
  for (int step = 0; step < 3; ++step)
    chain->waitUntilCommunicated();
  EXPECT_EQ(1.5f, chain->getJointAngle(0)) << "It must not go back to where it was told to be before.";

  aux::ConfigurationNode stored;
  chain->writeInitialConfigurations(stored);
  const auto other = boost::make_shared<Chain>();
  other->readInitialConfigurations(stored);
  EXPECT_EQ(1.5f, other->getInitialConfiguration("reach 1.5").at<float>(0));

  // The deleted posture was the current one, so "zeros" has to take over. Deleting "zeros" itself
  // raises no error and leaves it in the list.
  chain->deleteInitialConfiguration("reach 1.5");
  EXPECT_EQ("zeros", chain->getCurrentInitialConfigurationName());
  chain->deleteInitialConfiguration("zeros");
  EXPECT_EQ(Names{"zeros"}, chain->getInitialConfigurationNames());
  EXPECT_THROW(chain->deleteInitialConfiguration("home"), dev::KinematicChain::InitialConfigurationNotFoundException);
}
