// Steps that tell of a component of a robot.
#include "auxiliaries/Recorder.h"
#include "devices/ComponentParameter.h"
#include "tests/processing/RobotSet.h"
#include "tests/processing/StepRow.h"

#include <opencv2/core.hpp>
#include <optional>
#include <random>

using namespace lirka;
using namespace lirka::test;
using proc::Triggerable;

namespace
{
const std::string STEPS = "lirka.processing.steps.";
// The name under which tests register the joint angles with the recorder. It starts with the name
// of the step, so those tests have to call their step "Component".
const std::string ANGLES = "Component[OUTPUT].Joint Angles";

/// Joints in random places with random axes.
std::string randomArm(cv::RNG& random, int numberOfJoints)
{
  // The last coordinate is at least 0.1, so no vector is zero and each can serve as an axis, which
  // needs a direction.
  const auto vector = [&] {
    return "[" + std::to_string(random.uniform(-1., 1.)) + ", " + std::to_string(random.uniform(-1., 1.)) + ", "
           + std::to_string(random.uniform(0.1, 1.)) + "]";
  };
  std::string joints;
  // Each joint repeats the same key; the order of the entries tells the joints apart. A comma
  // precedes each but the first.
  for (int i = 0; i < numberOfJoints; ++i)
    joints +=
      (i ? ", " : "") + ("'lirka.dev.KinematicChain.Joint': {'position': " + vector()) + ", 'axis': " + vector() + "}";
  return "'lirka.dev.SimulatedKinematicChain': {'name': 'arm', 'joints': {" + joints
         + "}, 'end-effector coordinate frame': {'initial translation': " + vector() + "}}";
}

// Returns only after the arm reports exactly the angles it was given. The arm must be
// communicating and able to reach them, or this waits forever.
void moveTo(dev::KinematicChain& arm, const cv::Mat& angles)
{
  arm.setJointAngles(angles);
  while (cv::norm(arm.getJointAngles(), angles, cv::NORM_INF) > 0)
    arm.waitUntilCommunicated();
  arm.waitUntilCommunicated(); // for the places that follow from them
  arm.waitUntilCommunicated();
}

// Components are addressed as "r." and the key of their slot in the RobotSet, so {"arm", ...} is
// chosen as "r.arm".
StepTester chosen(const std::string& step, const std::string& component)
{
  StepTester tester(STEPS + step);
  tester.set("component", component);
  return tester;
}
}

TEST(KinematicsSteps, agreeWithFiniteDifferences)
{
  constexpr float STEP = 0.01f;
  // Each run tries other arms. The trace prints the seed with a failure, so that the same arms can
  // be had again by putting it here.
  const unsigned int seed = std::random_device()();
  SCOPED_TRACE("seed " + std::to_string(seed));
  cv::RNG random(seed);
  // The position has three coordinates, so these arms have fewer joints than that, just as many,
  // or some to spare.
  for (const int n : {1, 2, 3, 7})
  {
    const RobotSet robot{{"arm", randomArm(random, n)}};
    const auto arm = robot.start<dev::KinematicChain>("arm");
    StepTester place = chosen("ForwardKinematics", "r.arm"), jacobian = chosen("Jacobian", "r.arm"),
               inverse = chosen("PseudoInverseKinematics", "r.arm");
    // Those behind it get no places of another size before it computes.
    EXPECT_EQ(cv::Size(1, 3), place.output("Cartesian position").size());
    // The sizes are right before the first step, with one column per joint and one row per
    // coordinate.
    EXPECT_EQ(cv::Size(n, 3), jacobian.output("jacobian").size());
    cv::Mat posture(n, 1, CV_32F), expected(3, n, CV_32F);
    random.fill(posture, cv::RNG::UNIFORM, -1, 1);
    // Moves the arm to the posture with one joint turned by the offset and returns where its end
    // effector is then. The clone is needed because copies of a cv::Mat share their elements, and
    // offsets would pile up in the posture.
    const auto placeAt = [&](int joint, float offset) {
      cv::Mat angles = posture.clone();
      angles.at<float>(joint) += offset;
      moveTo(*arm, angles);
      return place.advance(0.01).output("Cartesian position");
    };
    // Column i is the central difference along joint i. Its error shrinks with the square of STEP,
    // about 1e-4 times a small factor, which stays below the tolerance of 1e-3 used for the
    // comparison.
    for (int i = 0; i < n; ++i)
      expected.col(i) = (placeAt(i, STEP) - placeAt(i, -STEP)) / (2 * STEP);
    // The last difference left the arm beside the posture, at -STEP of its last joint. The
    // Jacobian must be taken at the posture itself.
    placeAt(0, 0);
    const cv::Mat found = jacobian.advance(0.01).output("jacobian");
    EXPECT_TRUE(equalMatrices(expected, found, 1e-3));

    // The damping on the diagonal is the square of lambda, 0.3 * 0.3 = 0.09.
    const cv::Mat velocity = column({0.1f, -0.2f, 0.3f}), damping = 0.09 * cv::Mat::eye(n, n, CV_32F);
    // The velocity is given as a row here, though the formula below uses it as a column; the step
    // takes both.
    inverse.set("damping lambda", "0.3").input("Cartesian velocity", velocity.t());
    EXPECT_TRUE(equalMatrices((found.t() * found + damping).inv() * found.t() * velocity,
                              inverse.advance(0.01).output("joint velocity"), 1e-4));
    // Without damping, the joint velocities should reproduce the wanted velocity exactly where the
    // arm allows it.
    inverse.set("damping lambda", "0");
    if (n < 7)
      continue; // Such an arm cannot follow everywhere.
    // Multiplying by the Jacobian leads back from joint velocities to the velocity of the end
    // effector. This avoids comparing the joint velocities themselves, of which seven joints allow
    // many for the same motion.
    EXPECT_TRUE(equalMatrices(velocity, found * inverse.advance(0.01).output("joint velocity"), 1e-3));
  }
}

TEST(PseudoInverseKinematics, standsStillWhereTheArmCannotMove)
{
  // Both joints turn about one axis, and the arm lies along it.
  const std::string joint = "'lirka.dev.KinematicChain.Joint': {'position': [0, 0, 0], 'axis': [0, 0, 1]}";
  // The end effector lies at [0, 0, 1] on the common axis, so turning either joint does not move
  // it and the Jacobian is zero throughout.
  const RobotSet robot{{"arm", "'lirka.dev.SimulatedKinematicChain': {'joints': {" + joint + ", " + joint
                                 + "}, 'end-effector coordinate frame': {'initial translation': [0, 0, 1]}}"}};
  StepTester step = chosen("DampedPseudoInverseKinematics", "r.arm");
  // With lambda 0 nothing keeps the matrix to be inverted from being singular. The step has to
  // answer with zeros, not with infinite or undefined numbers.
  step.set("damping lambda", "0").input("Cartesian velocity", column({1, 1, 1}));
  EXPECT_TRUE(equalMatrices(column({0, 0}), step.advance(0.01).output("joint velocity"), 1e-6));
}

TEST(ConfigurationLimits, showsAllLimitsOfTheJoints)
{
  const RobotSet robot{{"arm", R"('lirka.dev.SimulatedKinematicChain': {'joints': {'lirka.dev.KinematicChain.Joint': {
    'position': [0, 0, 0], 'axis': [0, 0, 1],
    'angle limits': {'lower limit': -2, 'upper limit': 1},
    'velocity limits': {'lower limit': -0.5, 'upper limit': 0.25}}}})"}};
  StepTester step = chosen("ConfigurationLimits", "r.arm"); // It computes also while the arm is not connected.
  // Before the first step the limits are still zero.
  EXPECT_EQ(0, step.output("upper joint limits").at<float>(0));
  step.advance(0.01);
  const auto limit = [&](const std::string& name) { return step.output(name).at<float>(0); };
  // The limits in the configuration are exactly representable as float, so they can be compared
  // without a tolerance.
  EXPECT_EQ(1, limit("upper joint limits"));
  EXPECT_EQ(-2, limit("lower joint limits"));
  EXPECT_EQ(0.25, limit("upper velocity limits"));
  EXPECT_EQ(-0.5, limit("lower velocity limits"));
  // The configuration names no acceleration limits, so only the signs of the values that stand in
  // for them are checked.
  EXPECT_GT(limit("upper acceleration limits"), 0);
  EXPECT_LT(limit("lower acceleration limits"), 0);
}

// Walks through the obstacles in the order in which a user meets them: not connected, connected
// but silent, no component chosen, and a device that does not answer. Annotations are read after a
// step, since computing is what finds most of them.
TEST(RobotSteps, tellWhatKeepsTheComponentFromWorking)
{
  // The sensor has no line to its robot.
  const RobotSet robot{{"arm", "'test.Arm': {'name': 'arm'}"}, {"eye", "'lirka.dev.kteam.InfraredSensorSerial': {}"}};
  StepTester step = chosen("Jacobian", "r.arm");
  EXPECT_EQ("arm (x) is not connected, yet. Open the Robot Manager to connect.",
            step.advance(0.01)->getStateAnnotation());
  const auto arm = robot.start("arm");
  EXPECT_EQ(Triggerable::STATE_CLEAR, step.advance(0.01)->getState());
  // This switch is static and holds for all components, so it has to be turned back before the
  // test goes on, and before other tests run in the same process.
  dev::Component::suppressAllInteraction(true);
  EXPECT_EQ("arm (x) is not ready to receive measurements, yet.", step.advance(0.01)->getStateAnnotation());
  EXPECT_EQ(Triggerable::STATE_CAUTION, step->getState());
  dev::Component::suppressAllInteraction(false);
  step.set("component", "");
  // Giving up the component clears the caution at once; the next step then tells that there is
  // none.
  EXPECT_EQ(Triggerable::STATE_CLEAR, step->getState());
  EXPECT_EQ("No component connected.", step.advance(0.01)->getStateAnnotation());

  StepTester seeing = chosen("Component", "r.eye");
  const auto eye = robot.start("eye");
  // The missing answer shows only once communication has been tried, hence the waiting before the
  // step looks at the device.
  eye->waitUntilCommunicated();
  eye->waitUntilCommunicated();
  EXPECT_EQ("eye (x) does not answer. The log tells why.", seeing.advance(0.01)->getStateAnnotation());
}

TEST(RobotSteps, showWhereTheRobotIsAsSoonAsTheyStart)
{
  const RobotSet robot{{"arm", "'test.Arm': {'end-effector coordinate frame': {'initial translation': [1, 0, 0]}}"}};
  const auto arm = robot.start<dev::KinematicChain>("arm");
  // The steps choose the arm before it moves, so what they show later cannot stem from the moment
  // of choosing.
  const StepTester component = chosen("Component", "r.arm"), place = chosen("ForwardKinematics", "r.arm");
  moveTo(*arm, column({0.5}));
  // Starting alone must renew the outputs; the steps are not advanced here.
  component->callOnStart();
  EXPECT_EQ(0.5, component.output("Joint Angles").at<float>(0));
  place->callOnStart();
  // The hand is 1 away from the joint, so turning by 0.5 brings its second coordinate to sin(0.5),
  // about 0.479.
  EXPECT_NEAR(std::sin(0.5), place.output("Cartesian position").at<float>(1), 1e-6);
}

TEST(RobotSteps, showAnArmThatNoOtherStepUses)
{
  const RobotSet robot{{"arm", "'test.Arm': {'end-effector coordinate frame': {'initial translation': [1, 0, 0]}}"}};
  const auto arm = robot.start<dev::KinematicChain>("arm");
  // There is no "Component" step here that might fetch the arm's measurements, so this step has to
  // get them by itself.
  StepTester place = chosen("ForwardKinematics", "r.arm");
  moveTo(*arm, column({0.5}));
  arm->startCommunication(true); // as the editor connects it
  // An empty annotation means that the step found nothing in the way of its computation.
  EXPECT_EQ("", place.advance(0.01)->getStateAnnotation());
  EXPECT_NEAR(std::sin(0.5), place.output("Cartesian position").at<float>(1), 1e-6);
}

TEST(RobotSteps, showWhereAResetHasBroughtTheRobotAlsoWhileTheArchitecturePauses)
{
  const RobotSet robot{{"arm", "'test.Arm': {'end-effector coordinate frame': {'initial translation': [1, 0, 0]}}"}};
  const auto arm = robot.start<dev::KinematicChain>("arm");
  // The reset is to bring the arm to 0.5, which differs from the 1 it is moved to below, so the
  // two places cannot be confused.
  arm->addInitialConfiguration("turned", column({0.5f}));
  arm->setCurrentInitialConfiguration("turned");
  // "a hand" comes before "arm", in the text and by name, while it is "arm" that resets the robot.
  // The hand must nevertheless show the place after the reset.
  const proc::GroupPtr group = read(R"({"steps": {
    "lirka.processing.steps.ForwardKinematics": {"name": "a hand", "component": "r.arm"},
    "lirka.processing.steps.Component": {"name": "arm", "component": "r.arm", "init/reset to current config": "true"}
  }})");
  // Compares with a tolerance because the outputs are float, while values like sin(0.5) are
  // double.
  const auto shows = [&](const char* step, const char* output, int row, double value) {
    const auto data = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, step)->getOutput(output));
    return std::abs(data->getData().at<float>(row) - value) < 1e-6;
  };
  moveTo(*arm, column({1}));
  group->stepTriggers(unit::Time::from_value(0.02));
  EXPECT_TRUE(shows("arm", "Joint Angles", 0, 1));
  // No trigger follows, so the restart itself has to renew the outputs of both steps.
  group->restart();
  EXPECT_TRUE(shows("arm", "Joint Angles", 0, 0.5));
  EXPECT_TRUE(shows("a hand", "Cartesian position", 1, std::sin(0.5)));
}

TEST(RobotSteps, beginTrialsWithoutTheVelocitiesOfTheLastOne)
{
  // A default generator starts from a fixed seed, so the arm is the same in each run.
  cv::RNG random;
  const RobotSet robot{{"arm", randomArm(random, 3)}, {"base", VEHICLE}};
  StepTester arm = chosen("PseudoInverseKinematics", "r.arm"), vehicle = chosen("VehicleRotation", "r.base");
  arm.input("Cartesian velocity", column({1, 2, 3}));
  vehicle.input("rotation velocity", column({1}));
  // Pointers, so that the loop works on the testers above and not on copies of them.
  for (auto& [step, output] : {std::pair(&arm, "joint velocity"), std::pair(&vehicle, "wheel velocity")})
  {
    EXPECT_LT(0, cv::norm(step->advance(0.01).output(output))) << output;
    (*step)->callReset(); // The step that moves the component may compute first.
    // The output is read without another step: the reset itself has to set the velocities to zero.
    EXPECT_EQ(0, cv::norm(step->output(output))) << output;
  }
}

TEST(RobotSteps, tellWhenTheirSlotIsEmptyAndShowNothingOfItsFormerComponent)
{
  for (const std::string step : {"Component", "ForwardKinematics"})
  {
    RobotSet robot{{"arm", "'test.Arm': {}"}};
    const StepTester tester = chosen(step, "r.arm");
    // With true as its second argument, load leaves the slots without their components, as the
    // annotation below confirms.
    robot.load({{"arm", "'test.Arm': {}"}}, true);
    EXPECT_TRUE(tester->getDataSlots(proc::DataRole::OUTPUT).empty());
    EXPECT_EQ(Triggerable::STATE_FAULT, tester->getState());
    EXPECT_NE(std::string::npos, tester->getStateAnnotation().find("slot \"arm\" is empty"))
      << tester->getStateAnnotation();
  }
}

TEST(RobotSteps, keepTheirConnectionsWhileTheKindOfComponentStaysTheSame)
{
  RobotSet robot{{"arm", "'test.Arm': {}"}, {"base", VEHICLE}};
  const proc::GroupPtr group = createGroup();
  group->create(STEPS + "ForwardKinematics", "place");
  const proc::StepPtr place = stepOf(group, "place");
  const auto component = place->getParameterAs<dev::ComponentParameter>("component");
  component->setValue("r.arm");
  addSum(group, "sum");
  group->connectSlots("place.Cartesian position", "sum.terms");
  const auto isConnected = [&] { return stepOf(group, "sum")->getInput("terms") != nullptr; };

  // Choosing the same component again is no change, and neither is another type of arm in the
  // slot. Both must leave the line in place.
  component->setValue("r.arm");
  robot.load({{"arm", "'test.OtherArm': {}"}, {"base", VEHICLE}});
  EXPECT_TRUE(isConnected());
  // A vehicle has no Cartesian position, so the slot goes and takes its line with it.
  component->setValue("r.base");
  EXPECT_FALSE(isConnected());
  EXPECT_FALSE(place->hasSlot(proc::DataRole::OUTPUT, "Cartesian position"));
}

namespace
{
/// With lines to an arm, from it and between its steps
proc::GroupPtr createGroupWithArm()
{
  // Makes two data connections, which the tests count: one to a step that knows no robot, and one
  // whose ends both vanish when the arm is replaced. The steps bear the names of their types. A
  // RobotSet with an "arm" must exist when this is called.
  proc::GroupPtr group = createGroup();
  for (const std::string step : {"ForwardKinematics", "Component"})
  {
    group->create(STEPS + step, step);
    stepOf(group, step)->getParameterAs<dev::ComponentParameter>("component")->setValue("r.arm");
  }
  addSum(group, "sum");
  group->connectSlots("ForwardKinematics.Cartesian position", "sum.terms");
  group->connectSlots("ForwardKinematics.Cartesian velocity", "Component.Joint Velocities");
  return group;
}
}

TEST(RobotSteps, getTheirConnectionsBackAfterUsersHaveTriedAnotherComponent)
{
  RobotSet robot{{"arm", "'test.Arm': {}"}};
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  const proc::GroupPtr group = createGroupWithArm();
  group->connectSlots("Component.Joint Angles", "sum.terms");
  recorder->registerData(stepOf(group, "Component")->getOutput("Joint Angles"), unit::Time::from_value(.3), ANGLES);

  // The second round checks that lines which have been given back are remembered again when they
  // are lost once more.
  for (int i = 0; i < 2; ++i)
  {
    robot.load({{"arm", VEHICLE}});
    // Each of the three lines has at least one end at a slot that only an arm provides. The
    // recording ends with its output as well.
    EXPECT_EQ(0u, group->getDataConnections().size());
    EXPECT_FALSE(recorder->isRegistered(ANGLES));
    robot.load({{"arm", "'test.Arm': {}"}});
    EXPECT_EQ(3u, group->getDataConnections().size());
    // The recording comes back with the interval users had chosen, not just under its name.
    EXPECT_EQ(.3, recorder->getRecordIntervalTime(ANGLES).value());
  }
  robot.load({{"arm", VEHICLE}});
  // A line made while the vehicle is there belongs to the vehicle. It has to go when the arm
  // returns, so the count is 3 again and not 4.
  group->connectSlots("Component.Wheel Velocities", "sum.terms");
  robot.load({{"arm", "'test.Arm': {}"}});
  EXPECT_EQ(3u, group->getDataConnections().size());

  robot.load({{"arm", VEHICLE}});
  group->create("lirka.processing.Group", "inner");
  // This pointer keeps the group and the sum inside it alive after their removal. Steps therefore
  // cannot rely on the sum having been destroyed to know that it is gone.
  const proc::ElementPtr deleted = group->getElement("inner");
  boost::dynamic_pointer_cast<proc::Group>(deleted)->add(std::list{group->getElement("sum")});
  group->remove(deleted);
  robot.load({{"arm", "'test.Arm': {}"}});
  // Two of the three lines led to the sum. What remains is the one from ForwardKinematics to
  // Component.
  EXPECT_EQ(1u, group->getDataConnections().size()) << "Steps are not led to what users have deleted.";
}

TEST(RobotSteps, leadToOneInputInTurn)
{
  const RobotSet::Slots withArm{{"part", "'test.Arm': {}"}}, withBase{{"part", VEHICLE}};
  RobotSet robot(withArm);
  const proc::GroupPtr group = createGroup();
  for (const std::string step : {"Component", "ForwardKinematics"})
  {
    group->create(STEPS + step, step);
    stepOf(group, step)->getParameterAs<dev::ComponentParameter>("component")->setValue("r.part");
  }
  group->create("lirka.processing.StaticGain", "gain");
  group->connectSlots("ForwardKinematics.Cartesian position", "gain.input");
  robot.load(withBase);
  // The two lines to the gain leave different steps and belong to different components. Whichever
  // step reacts first to the new component, the input must end up with the line that fits it.
  group->connectSlots("Component.Wheel Velocities", "gain.input");
  for (int i = 0; i < 2; ++i)
  {
    robot.load(withArm);
    EXPECT_TRUE(group->isConnected("ForwardKinematics.Cartesian position", "gain.input"));
    robot.load(withBase);
    EXPECT_TRUE(group->isConnected("Component.Wheel Velocities", "gain.input"));
  }
}

TEST(RobotSteps, keepTheirConnectionsWhileTheFileIsOpenedWithoutTheRobot)
{
  const RobotSet::Slots slots{{"arm", "'test.Arm': {}"}};
  // Written while the arm is there. The robot and the group are gone by the time the file is read.
  aux::ConfigurationNode file;
  {
    const RobotSet robot(slots);
    const proc::GroupPtr group = createGroupWithArm();
    group->writeConfiguration(file);
  }
  // First there is no robot at all when the file is opened, then there is one whose slot is empty.
  for (const bool isWithoutArm : {false, true})
  {
    std::optional<RobotSet> robot;
    if (isWithoutArm)
    {
      robot.emplace(slots);
      robot->load(slots, true);
    }
    const proc::GroupPtr group = createGroup();
    EXPECT_NO_THROW(group->readConfiguration(file));
    // Without the robot, the steps keep the lines from the file. An empty slot takes their outputs
    // and thereby the lines, which have to return with the arm.
    EXPECT_EQ(isWithoutArm ? 0u : 2u, group->getDataConnections().size());
    // The cast to void gives both branches the same type, since emplace returns a reference.
    isWithoutArm ? robot->load(slots) : void(robot.emplace(slots));
    EXPECT_EQ(2u, group->getDataConnections().size());
    // A counted connection could still lead to a placeholder, so the data at its end must also be
    // there and not be empty.
    const auto place = boost::dynamic_pointer_cast<const aux::MatData>(stepOf(group, "sum")->getInput("terms"));
    EXPECT_TRUE(place && !place->isEmpty()) << "The robot is back.";
  }
}

TEST(RobotSteps, getTheirConnectionsBackFromAFileThatWasSavedWithAnotherComponent)
{
  const RobotSet::Slots withArm{{"part", "'test.Arm': {}"}}, withBase{{"part", VEHICLE}};
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  aux::ConfigurationNode file;
  {
    RobotSet robot(withArm);
    const proc::GroupPtr group = createGroup();
    for (const std::string step : {"ForwardKinematics", "Component"})
    {
      group->create(STEPS + step, step);
      stepOf(group, step)->getParameterAs<dev::ComponentParameter>("component")->setValue("r.part");
    }
    group->create("lirka.processing.StaticGain", "gain");
    group->connectSlots("Component.Joint Angles", "gain.input");
    group->connectSlots("ForwardKinematics.Cartesian velocity", "Component.Joint Velocities");
    recorder->registerData(stepOf(group, "Component")->getOutput("Joint Angles"), unit::Time::from_value(.3), ANGLES);
    // From here on the arm's lines and its recording exist only in the memory of the steps, and
    // that memory has to get into the file.
    robot.load(withBase);
    group->connectSlots("Component.Wheel Velocities", "gain.input");
    group->create("lirka.processing.Group", "inner");
    // ForwardKinematics changes its group while its line is put aside, so the line now has to be
    // found across the border of the inner group.
    group->getElementAs<proc::Group>("inner")->add(std::list{group->getElement("ForwardKinematics")});
    group->writeConfiguration(file);
  }
  // The file is opened once with the vehicle in the slot and once without a robot. In both cases
  // the vehicle's line is there first, as it was when the file was saved.
  for (const bool isMissing : {false, true})
  {
    std::optional<RobotSet> robot;
    if (!isMissing)
      robot.emplace(withBase);
    const proc::GroupPtr group = createGroup();
    EXPECT_NO_THROW(group->readConfiguration(file));
    EXPECT_TRUE(group->isConnected("Component.Wheel Velocities", "gain.input"));
    isMissing ? void(robot.emplace(withArm)) : robot->load(withArm);
    EXPECT_TRUE(group->isConnected("Component.Joint Angles", "gain.input"));
    // This line starts in the inner group since ForwardKinematics was moved there.
    EXPECT_TRUE(stepOf(group, "Component")->getInput("Joint Velocities"));
    EXPECT_TRUE(recorder->isRegistered(ANGLES) && recorder->getRecordIntervalTime(ANGLES).value() == .3);
    // Lines restored from a file must be exchanged like those made by hand, in this direction too.
    robot->load(withBase);
    EXPECT_TRUE(group->isConnected("Component.Wheel Velocities", "gain.input"));
  }
}

TEST(RobotSteps, forgetLinesToInputsThatUsersHaveRemoved)
{
  RobotSet robot{{"part", "'test.Arm': {}"}};
  const proc::GroupPtr group = createGroup();
  group->create(STEPS + "Component", "Component");
  stepOf(group, "Component")->getParameterAs<dev::ComponentParameter>("component")->setValue("r.part");
  const proc::GroupPtr inner = addGroup(group, "inner");
  // With true the connector leads into the group, so it can be the end of a line from outside.
  inner->addConnector("angles", true);
  group->connectSlots("Component.Joint Angles", "inner.angles");
  robot.load({{"part", VEHICLE}});
  // At this moment the line to the connector is only remembered, so removing the connector does
  // not remove it as it would an existing line. The step must not write a line whose end is gone
  // into a file that cannot be read again.
  inner->removeConnector("angles", true);
  aux::ConfigurationNode file;
  group->writeConfiguration(file);
  EXPECT_NO_THROW(createGroup()->readConfiguration(file));
}

TEST(RobotSteps, getOtherLinesBackWhenOneCannotBe)
{
  const RobotSet::Slots withArm{{"part", "'test.Arm': {}"}}, withBase{{"part", VEHICLE}};
  RobotSet robot(withBase);
  const proc::GroupPtr group = createGroup(), control = addGroup(group, "control");
  group->create(STEPS + "Component", "Component");
  const proc::StepPtr step = stepOf(group, "Component");
  step->getParameterAs<dev::ComponentParameter>("component")->setValue("r.part");
  control->create("lirka.processing.ConstVector", "speed");
  // Both lines cross the border of the "control" group, one leading out of it to the step and the
  // other back in.
  proc::Group::connectAcrossGroups(stepOf(control, "speed")->getOutputSlot("vector"),
                                   step->getInputSlot("Wheel Velocities"));
  addSum(control, "sum");
  proc::Group::connectAcrossGroups(step->getOutputSlot("Wheel Velocities"),
                                   stepOf(control, "sum")->getInputSlot("terms"));
  robot.load(withArm);
  // The step moves to its partners while their lines are put aside. What crossed a border before
  // now lies within one group.
  control->add(std::list{group->getElement("Component")});
  robot.load(withBase);
  // The sum has to get its line back and the step must report no trouble. Nothing is asked of the
  // line from "speed".
  EXPECT_EQ("", step->getStateAnnotation());
  EXPECT_TRUE(stepOf(control, "sum")->getInput("terms"));
}

TEST(RobotSteps, shareNoConnectorWithLinesOfTheirFormerComponent)
{
  const RobotSet::Slots simulator{{"base", VEHICLE}}, device{{"base", "'test.Arm': {}"}};
  RobotSet robot(simulator);
  const proc::GroupPtr group = createGroup(), inner = addGroup(group, "inner");
  for (const auto& [holder, name] : {std::pair(group, "VehicleRotation"), std::pair(inner, "Component")})
  {
    holder->create(STEPS + name, name);
    stepOf(holder, name)->getParameterAs<dev::ComponentParameter>("component")->setValue("r.base");
  }
  group->create("lirka.processing.ConstVector", "speed");
  const proc::StepPtr vehicle = stepOf(inner, "Component");
  // The step keeps its identity while components change, so the lambda can look up the slots of
  // whichever component is there when it is called.
  const auto lead = [&](const std::string& step, const std::string& output, const std::string& input) {
    proc::Group::connectAcrossGroups(stepOf(group, step)->getOutputSlot(output), vehicle->getInputSlot(input));
  };
  lead("VehicleRotation", "wheel velocity", "Wheel Velocities");
  robot.load(device);
  // This line enters the inner group while the one for the wheels is put aside. If it took over
  // the connector of the absent line, the vehicle would later receive "speed" in place of its
  // wheel velocities.
  lead("speed", "vector", "Joint Velocities");
  robot.load(simulator);
  // Compares the data objects themselves: the input must show the very output that was connected
  // first.
  EXPECT_EQ(stepOf(group, "VehicleRotation")->getOutput("wheel velocity"), vehicle->getInput("Wheel Velocities"));
}

TEST(RobotSteps, shareNoConnectorWithLinesOfTheirFormerComponentAfterUsersHaveMovedThemIntoAGroup)
{
  const RobotSet::Slots withArm{{"part", "'test.Arm': {}"}}, withBase{{"part", VEHICLE}};
  RobotSet robot(withBase);
  const proc::GroupPtr group = createGroup(), inner = addGroup(group, "inner");
  group->create(STEPS + "Component", "Component");
  stepOf(group, "Component")->getParameterAs<dev::ComponentParameter>("component")->setValue("r.part");
  addSum(group, "sum");
  group->connectSlots("Component.Wheel Velocities", "sum.terms");
  robot.load(withArm);
  // The line to the sum was made within one group. When the vehicle returns, it has to cross the
  // border of the inner group.
  inner->add(std::list{group->getElement("Component")});
  // With false the connector leads out of the group, and its own slot inside is called "input".
  inner->addConnector("angles", false);
  inner->connectSlots("Component.Joint Angles", "angles.input");
  robot.load(withBase);
  EXPECT_TRUE(stepOf(group, "sum")->getInput("terms"));
  robot.load(withArm);
  EXPECT_TRUE(inner->getOutput("angles"));
  // The users' connector must go on carrying the angles, but it must not have become the way to
  // the sum.
  EXPECT_NE(inner->getOutput("angles"), stepOf(group, "sum")->getInput("terms"));
}

TEST(RobotSteps, computeWhileTheirComponentChanges)
{
  const RobotSet robot{{"arm", "'test.Arm': {}"}, {"base", VEHICLE}};
  for (const char* name : {"Component", "ForwardKinematics", "VehicleRotation"})
  {
    StepTester step(STEPS + name);
    std::atomic<int> cycles{0};
    std::atomic<bool> isEnding{false};
    // Computes without pause on another thread while the main thread exchanges the component. The
    // counter rises after each completed step, which lets the main thread see progress.
    std::thread computing([&] {
      for (; !isEnding; ++cycles)
        step.advance(0.01);
    });
    for (int i = 0; i < 200; ++i)
    {
      step.set("component", i % 2 ? "r.arm" : "r.base");
      // Only a vehicle in the "Component" step has this input. Two elements fit its two wheels.
      if (step->hasSlot(proc::DataRole::INPUT, "Wheel Velocities"))
        step.input("Wheel Velocities", column({1, 1}));
      const int before = cycles;
      // One more cycle is not enough, since it may have begun before the change. With before = 10,
      // the wait ends at 12, and the step that led there began after 10 was read.
      EXPECT_TRUE(waitFor([&] { return cycles > before + 1; }));
      ASSERT_NE(Triggerable::STATE_FAULT, step->getState()) << step->getStateAnnotation();
    }
    // The loop ends only by this flag, so it has to be set before joining.
    isEnding = true;
    computing.join();
  }
}

TEST(RobotSteps, tellThatUsersHaveDeletedTheirRobot)
{
  const RobotSet::Slots slots{{"arm", "'test.Arm': {}"}};
  for (const std::string name : {"Component", "ForwardKinematics"})
  {
    std::optional<RobotSet> robot(slots);
    robot->start("arm");
    StepTester step = chosen(name, "r.arm");
    EXPECT_EQ(Triggerable::STATE_CLEAR, step.advance(0.01)->getState());
    robot.reset();
    // The outputs stay, so that lines survive, but a caution warns that they are no longer up to
    // date.
    EXPECT_EQ(Triggerable::STATE_CAUTION, step.advance(0.01)->getState()) << "Its outputs show the robot that was.";
    robot.emplace(slots);
    // The step is not advanced in between: the return of the robot itself has to lift the caution.
    EXPECT_EQ(Triggerable::STATE_CLEAR, step->getState());
  }
}

TEST(RobotSteps, loseTheirOutputsWithTheChoiceOfARobotThatIsGone)
{
  auto robot = std::make_unique<RobotSet>(RobotSet::Slots{{"arm", "'test.Arm': {}"}});
  StepTester step = chosen("Jacobian", "r.arm");
  robot.reset();
  // The slots outlast the robot because it may come back. Only when users give up the choice is
  // there nothing left to wait for.
  EXPECT_TRUE(step->hasSlot(proc::DataRole::OUTPUT, "jacobian"));
  step.set("component", "");
  EXPECT_FALSE(step->hasSlot(proc::DataRole::OUTPUT, "jacobian"));
}

TEST(VehicleRotation, turnsTheWheelsAgainstEachOther)
{
  const RobotSet robot{{"arm", "'test.Arm': {}"}, {"base", VEHICLE}};
  StepTester step = chosen("VehicleRotation", "r.base");
  // The vehicle's inputs take no other type, and are judged before the first step.
  EXPECT_TRUE(equalMatrices(column({0, 0}), step.output("wheel velocity")));
  const auto wheels = [&] { return step.advance(0.01).output("wheel velocity"); };
  step.input("rotation velocity", cv::Mat(1, 1, CV_32F, 1.5));
  // For this vehicle, the wheels turn at twice the rotation velocity and with opposite signs: 1.5
  // gives 3 and -3.
  EXPECT_TRUE(equalMatrices(column({3, -3}), wheels(), 1e-6));
  step.set("input unit", "DEGREE");
  // The same 1.5 now counts as degrees, so the wheels get 3 * pi / 180, about 0.052.
  EXPECT_TRUE(equalMatrices(column({3, -3}) * (CV_PI / 180), wheels(), 1e-6));
  // A rotation velocity is a single number, so two elements are refused at the input.
  EXPECT_EQ(proc::DataSlot::VALIDITY_ERROR,
            step.input("rotation velocity", column({1, 2}))->getInputValidity("rotation velocity"));
  // An arm has no wheels, so the output must go with the vehicle.
  step.set("component", "r.arm");
  EXPECT_FALSE(step->hasSlot(proc::DataRole::OUTPUT, "wheel velocity"));
}
