/*
 * Checks the step through which an architecture commands and reads a component of a robot: which
 * slots it offers, when it passes commands on and when it holds them back. The fixture has a robot
 * "r" with a hand, an arm and a vehicle, and a tester that runs the step in cycles. Components
 * communicate in their own time, so tests poll with waitFor or let some communications pass before
 * they look. Many of them make sure that a command computed from an outdated measurement does not
 * reach a robot that was just connected or moved by someone else.
 */
#include "devices/SimulatedVehicle.h"
#include "tests/processing/RobotSet.h"
#include "tests/processing/StepRow.h"
#include "tests/processing/groups.h"

using namespace lirka;
using namespace lirka::test;
using proc::DataSlot;
using proc::Triggerable;
using Names = std::vector<std::string>;

namespace
{
/// Obeys "push" or "pull", feels two numbers and may be blind.
class Hand : public dev::Component
{
public:
  Hand()
  {
    installCommandType(1, "push");
    installCommandType(2, "pull");
    setCommandDimensionality(1, 2);
    setCommandDimensionality(2, 1);
    defineUserSelectableCommandTypeSubset("weak");
    addCommandTypeToUserSelectableCommandTypeSubset("weak", 2);
    // This measurement gets no size here, so the step offers no output for it until openEyes sets
    // one.
    installMeasurementType(1, "seen");
    installMeasurementType(2, "felt");
    setMeasurementDimensionality(2, 2);
    registerCommandHook(1, [](const cv::Mat&) {});
    // Turns a pull into a push of two zeros, so the second command needs no command hook of its
    // own.
    registerCommandTransformationHook(2, 1, [](const unit::Time&, const cv::Mat&) { return cv::Mat(column({0, 0})); });
    registerMeasurementHook(2, [] { return cv::Mat(column({1, 2})); });
  }
  // Called while the object is still a Hand. In the destructor of the base class the overrides
  // below would no longer be reached.
  ~Hand() override { prepareComponentDestructAbsolutelyRequired(); }
  using Component::isCommanded;
  void openEyes() { setMeasurementDimensionality(1, 3); }

private:
  bool applyBrakeSlowlyController() override { return true; }
  bool applyBrakeNowController() override { return true; }
};
// Initialized before the tests run, so the factory knows the type when a fixture names 'test.Hand'
// in its configuration.
const bool isRegistered =
  aux::Singleton<dev::ComponentFactory>::getInstance()->registerType<boost::shared_ptr<Hand>>("test.Hand");

class ComponentTest : public testing::Test
{
protected:
  Names slotsOf(unsigned int role) const
  {
    Names names;
    // Without a component the step may have no slots of this role, which counts as an empty list.
    if (step->hasSlotForRole(role))
      for (const auto& slot : step->getOrderedDataSlots(role))
        names.push_back(slot->getName());
    return names;
  }
  Names inputs() const { return slotsOf(proc::DataRole::INPUT); }
  Names outputs() const { return slotsOf(proc::DataRole::OUTPUT); }
  DataSlot::VALIDITY judge(const std::string& input, const cv::Mat& matrix)
  {
    return step.input(input, matrix)->getInputValidity(input);
  }

  // The robot is made before the step and destroyed after it, so the step can let go of a
  // component that still exists.
  const RobotSet robot{{"hand", "'test.Hand': {}"}, {"arm", "'test.Arm': {}"}, {"base", VEHICLE}};
  StepTester step{"lirka.processing.steps.Component"};
};
}

TEST_F(ComponentTest, offersWhatTheComponentCanDo)
{
  const aux::ParameterPtr subset = step->getParameter("Command Subset");
  EXPECT_EQ(Names(), inputs());
  EXPECT_TRUE(subset->isConstant());
  step.set("component", "r.hand");
  EXPECT_EQ((Names{"push", "pull"}), inputs());
  EXPECT_EQ(Names{"felt"}, outputs());
  EXPECT_FALSE(subset->isConstant());
  step.set("Command Subset", "weak");
  EXPECT_EQ(Names{"pull"}, inputs());
  // 25 ms arrive as 0.025 s, and the component chosen next gets the same step size.
  step.set("communication step size [ms]", "25");
  EXPECT_DOUBLE_EQ(0.025, robot.get("hand")->getCommunicationStepSize().value());

  step.set("component", "r.base"); // which knows no such subset
  EXPECT_EQ((Names{"Wheel Velocities", "Wheel Accelerations"}), inputs());
  EXPECT_EQ((Names{"Wheel Velocities", "Wheel Accelerations"}), outputs());
  EXPECT_DOUBLE_EQ(0.025, robot.get("base")->getCommunicationStepSize().value());
  // Without a component the slots of the last one stay.
  step.set("component", "");
  EXPECT_EQ(2u, inputs().size());
}

TEST_F(ComponentTest, showsWhatItMeasures)
{
  step.set("component", "r.hand");
  const auto hand = robot.start<Hand>("hand");
  hand->openEyes(); // There is no output for that, yet.
  // The step advances within the condition, since it has to run a cycle to take in a new
  // measurement.
  EXPECT_TRUE(waitFor([&] { return equalMatrices(column({1, 2}), step.advance(0.01).output("felt")); }));
  EXPECT_EQ("", step->getStateAnnotation());
  // Choosing the same component again makes the step look at its measurements anew. The new output
  // goes behind the old one, although its number is lower.
  step.set("component", "r.hand");
  EXPECT_EQ((Names{"felt", "seen"}), outputs());
}

TEST_F(ComponentTest, takesVectorsOfTheCommandsSize)
{
  step.set("component", "r.hand");
  // Rows and columns are both accepted, but the number of entries has to match and they have to be
  // 32-bit floats.
  EXPECT_EQ(DataSlot::VALIDITY_VALID, judge("push", column({1, 2})));
  EXPECT_EQ(DataSlot::VALIDITY_VALID, judge("push", row({1, 2})));
  EXPECT_EQ(DataSlot::VALIDITY_ERROR, judge("push", column({1, 2, 3})));
  EXPECT_EQ(DataSlot::VALIDITY_ERROR, judge("push", cv::Mat::ones(2, 1, CV_64F)));
  EXPECT_EQ(DataSlot::VALIDITY_VALID, judge("pull", column({1})));
  EXPECT_EQ(DataSlot::VALIDITY_ERROR, judge("pull", column({1, 2})));
  // Without a component there is no size to compare with, hence a warning instead of an error.
  step.set("component", "");
  EXPECT_EQ(DataSlot::VALIDITY_WARNING, judge("pull", column({1, 2})));
}

TEST_F(ComponentTest, drivesTheRobotAndBrakesItWhenItFails)
{
  step.set("component", "r.base").input("Wheel Velocities", row({1, 2}));
  EXPECT_EQ("base (x) is not connected, yet. Open the Robot Manager to connect.",
            step.advance(0.01)->getStateAnnotation());
  step->callAction("connect");
  const auto base = robot.get<dev::Vehicle>("base");
  base->setSuppressUserSideInteraction(true); // as after connecting in the editor
  for (int i = 0; i < 2; ++i)
    step.advance(0.01); // by which all steps see where the robot is
  const auto rollsAt = [&](float left, float right) {
    return waitFor([&] { return equalMatrices(column({left, right}), base->getWheelVelocities()); });
  };
  step.advance(0.01);
  EXPECT_TRUE(rollsAt(1, 2));
  EXPECT_EQ("", step.advance(0.01)->getStateAnnotation());
  EXPECT_TRUE(equalMatrices(column({1, 2}), step.output("Wheel Velocities")));

  step.input("Wheel Accelerations", column({1, 1})).advance(0.01); // It cannot obey both.
  EXPECT_TRUE(rollsAt(0, 0));
  // The step hears of a change that does not mend its fault, and must not take it for a repair.
  aux::Singleton<dev::RobotManager>::getInstance()->emitConfigurationChanged(); // as for another robot
  EXPECT_EQ(Triggerable::STATE_FAULT, step->getState());
  // Once the fault is mended, the step releases the brake that it has set itself, without a reset.
  step.disconnect("Wheel Accelerations").input("Wheel Velocities", row({1, 2})).advance(0.01);
  EXPECT_TRUE(rollsAt(1, 2));

  step.input("Wheel Accelerations", column({1, 1})).advance(0.01);
  EXPECT_EQ(Triggerable::STATE_FAULT, step->getState());
  EXPECT_TRUE(base->isBraked());
  base->startBrakingNow(); // by a user, who has more reasons than the fault
  // The same repair as above is not enough now, because the user's brake must outlast the fault.
  // It takes the reset below to let the vehicle go.
  step.disconnect("Wheel Accelerations").input("Wheel Velocities", row({1, 2})).advance(0.01);
  EXPECT_TRUE(base->isBraked());
  step->callReset();
  step.advance(0.01);
  EXPECT_TRUE(rollsAt(1, 2));
}

TEST_F(ComponentTest, letsAVehicleStandStillWhenItIsReset)
{
  robot.start("base");
  step.set("component", "r.base").input("Wheel Velocities", column({1, 2}));
  const auto rolls = [&] { return equalMatrices(column({1, 2}), step.advance(0.01).output("Wheel Velocities")); };
  step->callOnStart();
  EXPECT_TRUE(waitFor(rolls));
  step->callOnStop();
  // No cycle runs between this reset and the check for zeros, so the start itself has to bring the
  // output up to date.
  step->callReset();
  step->callOnStart();
  EXPECT_TRUE(equalMatrices(column({0, 0}), step.output("Wheel Velocities"))) << "The next trial begins with this.";
  EXPECT_TRUE(waitFor(rolls));
}

TEST_F(ComponentTest, tellsWhyABrakedRobotDoesNotMove)
{
  const auto base = robot.start("base");
  step.set("component", "r.base");
  base->startBrakingNow();
  // Made after the braking, so the list holds just what the starts and later calls say.
  const LogRecorder log;
  step->callOnStart();
  EXPECT_EQ(log.warnings(), Names{"base (x) is braked. A reset of the simulation lets it go."});
  step->callOnStop();
  // The reset releases the brake, so the second start adds no warning and the count stays at 1.
  step->callReset();
  step->callOnStart();
  EXPECT_EQ(log.warnings().size(), 1u);
  step.input("Wheel Velocities", row({1, 2})).input("Wheel Accelerations", column({1, 1}));
  EXPECT_TRUE(waitFor([&] { return step.advance(0.01)->getState() == Triggerable::STATE_FAULT; }));
  step->callOnStop();
  // The brake set for the fault is still on at the next start. As its cause is gone, the start
  // must not ask for a reset.
  step.disconnect("Wheel Accelerations");
  EXPECT_TRUE(base->isBraked());
  step->callOnStart();
  EXPECT_EQ(log.warnings().size(), 1u) << "The brake was for a fault that is mended.";
}

TEST_F(ComponentTest, leavesABrakedRobotAloneUntilItIsReset)
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  // Runs one cycle and waits until the arm has communicated, so that the angle it returns can
  // reflect the cycle.
  const auto advance = [&] {
    step.advance(0.01);
    arm->waitUntilCommunicated();
    return arm->getJointAngle(0);
  };
  const auto goesOnFrom = [&](float angle) { return waitFor([&] { return advance() > angle + 0.01; }); };
  step.set("component", "r.arm").input("Joint Velocities", column({0.3f}));
  EXPECT_TRUE(goesOnFrom(0));
  const LogRecorder log;
  arm->startBrakingSlowly();
  // Gives the slow brake five cycles to finish. After that the angle has to stay exactly the same
  // for 20 cycles, although the velocity is still entered.
  for (int i = 0; i < 5; ++i)
    advance();
  const float angle = advance();
  for (int i = 0; i < 20; ++i)
    EXPECT_EQ(advance(), angle);
  // One message has to do for all 26 cycles with the braked arm.
  EXPECT_EQ(log.texts(aux::LEVEL_MESSAGE), Names{arm->prettifyName()
                                                 + " has been braked. A reset of the simulation lets architectures "
                                                   "drive it again."});
  step->callReset();
  EXPECT_TRUE(goesOnFrom(angle));
}

TEST_F(ComponentTest, beginsWithWhatAJustConnectedRobotMeasures)
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  step.set("component", "r.arm");
  // An architecture can begin with a start or with a single step, and both have to fetch the arm's
  // real angle.
  const std::function<void()> begins[]{[&] { step->callOnStart(); }, [&] { step.advance(0.01); }};
  for (const auto& begin : begins)
  {
    arm->setJointAngles(column({1.5f}));
    EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) == 1.5f; }));
    arm->clearUserSideCommand();
    arm->setSuppressUserSideInteraction(true); // as after connecting in the editor
    // While the user side is cut off, the arm reads 0 although it was sent to 1.5, so this 0 is no
    // place to start from.
    EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) == 0; }));
    begin();
    // Compared without waitFor, since the angle has to be right as soon as the beginning returns.
    EXPECT_EQ(arm->getJointAngle(0), 1.5f) << "An architecture that adds to the angle would send the arm to zero.";
    step->callOnStop();
  }
  arm->setSuppressUserSideInteraction(true);
  step->callOnStart();
  step.input("Joint Angles", column({0.5f})).advance(0.01); // which follows from an earlier measurement
  // Two communications give the 0.5 time to show if it had been sent. It may go out with the next
  // cycle.
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  EXPECT_EQ(arm->getJointAngle(0), 1.5f);
  step.advance(0.01);
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) == 0.5f; }));
}

TEST_F(ComponentTest, leavesAJustConnectedArmWhereItIsUntilOtherStepsHaveSeenIt)
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  step.set("component", "r.arm");
  arm->setJointAngles(column({1.5f}));
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) == 1.5f; }));
  arm->clearUserSideCommand();
  arm->setSuppressUserSideInteraction(true); // as after connecting in the editor
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) == 0; }));
  // Stands for steps that answer one cycle late. The arm reads 0 until the first advance, so the
  // commands are 0, 0, 1.5, 1.5 and 1.5, and the two zeros must not move it.
  float seen = 0;
  for (int i = 0; i < 5; ++i)
  {
    step.input("Joint Angles", column({seen}));
    seen = arm->getJointAngle(0); // by a step that computes before, whose followers may not react until the next cycle
    step.advance(0.01);
    arm->waitForWholeStep();
    EXPECT_EQ(arm->getJointAngle(0), 1.5f);
  }
}

TEST_F(ComponentTest, showsWhereARobotStandsAlsoWhileAllHaveToStandStill) // as around Ctrl-Z
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  step.set("component", "r.arm");
  arm->setJointAngles(column({1.5f}));
  EXPECT_TRUE(waitFor([&] { return arm->getJointAngle(0) == 1.5f; }));
  // The switch acts on all components, so false comes last and leaves it off for the tests that
  // follow.
  for (const bool standsStill : {true, false})
  {
    dev::Component::suppressAllInteraction(standsStill);
    arm->waitForWholeStep();
    step.advance(0.01);
    EXPECT_TRUE(equalMatrices(column({1.5f}), step.output("Joint Angles"))) << standsStill;
  }
}

TEST_F(ComponentTest, startsWithoutARobotThatCannotBeReached)
{
  robot.get("base")->setSuppressUserSideInteraction(true); // as after the editor has failed to connect it
  // The start must not fail for lack of the vehicle.
  step.set("component", "r.base")->callOnStart();
  EXPECT_TRUE(step->isStarted()) << step->getStateAnnotation();
}

TEST_F(ComponentTest, leavesARobotThatWasMovedMeanwhileWhereItIs)
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  const auto isAt = [&](float angle) { return waitFor([&] { return arm->getJointAngle(0) == angle; }); };
  step.set("component", "r.arm").input("Joint Angles", column({0.5f}));
  // Five ways for the step to meet an arm at 1.5 while its input says 0.5: a start, a reconnection
  // by the step or from outside, an initial configuration applied during the run, and a plain
  // pause between cycles.
  const std::function<void()> returns[]{[&] { step->callOnStart(); },
                                        [&] {
                                          arm->stopCommunication();
                                          step->callOnStart();
                                          step.advance(0.01);
                                          step->callAction("connect");
                                        },
                                        [&] {
                                          arm->stopCommunication();
                                          step->callOnStart();
                                          step.advance(0.01);
                                          arm->startCommunication(true); // in the editor
                                        },
                                        [&] {
                                          step->callOnStart();
                                          step.advance(0.01);
                                          arm->addInitialConfiguration("raised", column({1.5f}));
                                          arm->applyInitialConfiguration("raised");
                                        },
                                        [] {}}; // Users take single steps.
  for (const auto& comeBack : returns)
  {
    arm->setJointAngles(column({1.5f})); // by hand
    EXPECT_TRUE(isAt(1.5f));
    arm->clearUserSideCommand();
    comeBack();
    for (int i = 0; i < 5; ++i)
      arm->waitUntilCommunicated();
    // The first cycle after the return shows 1.5 and holds the 0.5 back. Two more communications
    // would reveal a command that went out all the same, and later cycles may send it.
    EXPECT_TRUE(equalMatrices(column({1.5f}), step.advance(0.01).output("Joint Angles")));
    EXPECT_EQ("", step->getStateAnnotation()) << "Steps behind this one would not hear of it.";
    arm->waitUntilCommunicated();
    arm->waitUntilCommunicated();
    EXPECT_EQ(arm->getJointAngle(0), 1.5f);
    EXPECT_TRUE(waitFor([&] { return step.advance(0.01), arm->getJointAngle(0) == 0.5f; }))
      << "By now its commands follow from that.";
    step->callOnStop();
  }
}

TEST_F(ComponentTest, goesOnFromWhereUsersHaveMovedTheRobotBetweenSingleSteps)
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  const auto isAt = [&](float angle) { return waitFor([&] { return arm->getJointAngle(0) == angle; }); };
  step.set("component", "r.arm").input("Joint Angles", column({0.5f}));
  EXPECT_TRUE(waitFor([&] { return step.advance(0.01), arm->getJointAngle(0) == 0.5f; }));
  // Waits until the arm no longer names a commander, so that the move by hand falls into a pause
  // and not into a run.
  EXPECT_TRUE(waitFor([&] { return !arm->getCommander(); }));
  arm->setJointAngles(column({1.5f}));
  EXPECT_TRUE(isAt(1.5f));
  arm->waitUntilCommunicated();
  arm->clearUserSideCommand(); // as when its window is closed
  // This cycle finds the arm elsewhere than where the step had sent it and holds the 0.5 back. The
  // next one sends it again.
  step.advance(0.01);
  for (int i = 0; i < 5; ++i)
    arm->waitUntilCommunicated();
  EXPECT_EQ(arm->getJointAngle(0), 1.5f);
  step.advance(0.01);
  EXPECT_TRUE(isAt(0.5f));
}

TEST_F(ComponentTest, tellsOfOthersThatCommandTheSameComponent)
{
  robot.start("base");
  StepTester other{"lirka.processing.steps.Component"}, observer{"lirka.processing.steps.Component"};
  const proc::GroupPtr root = createGroup();
  // Both steps get the same name, so the warnings need the names of the groups to tell them apart.
  addGroup(root, "first")->add(step.as<proc::Step>(), "drive");
  addGroup(root, "second")->add(other.as<proc::Step>(), "drive"); // as in a copied group
  for (StepTester* tester : {&step, &other, &observer})
    tester->set("component", "r.base");
  // The observer gets no input, so it sends no commands and must neither be named nor warn.
  for (StepTester* tester : {&step, &other})
    tester->input("Wheel Velocities", row({1, 2}));
  const LogRecorder log;
  // There are three rounds, yet each of the two commanding steps warns once, about the other.
  for (int i = 0; i < 3; ++i)
    for (StepTester* tester : {&step, &other, &observer})
      tester->advance(0.01);
  const std::string begin = "base (x) gets commands from several steps, which it obeys in turn. One is \"";
  EXPECT_EQ(log.warnings(), (Names{begin + "second.drive\".", begin + "first.drive\"."}));
}

TEST_F(ComponentTest, goesOnFromWhereUsersHaveMovedTheRobotByHand)
{
  const auto hand = robot.start<Hand>("hand");
  step.set("component", "r.hand");
  step.input("push", column({1, 2})).advance(0.01);
  // Now a pull by the user takes the place of the step's push. The next cycle has to hold the push
  // back, and the one after it sends it again without a fault.
  hand->clearUserSideCommand();
  hand->setUserSideCommandBuffer(2, cv::Mat::ones(1, 1, CV_32F));
  for (int i = 0; i < 2; ++i)
    hand->waitUntilCommunicated();
  step.advance(0.01);
  EXPECT_FALSE(hand->isCommanded(1))
    << "The robot would swing between two places for as long as the architecture runs.";
  step.advance(0.01);
  EXPECT_TRUE(hand->isCommanded(1));
  EXPECT_NE(Triggerable::STATE_FAULT, step->getState());
}

TEST_F(ComponentTest, leadsAnArmOnFromWherePeopleSendItWhileTheArchitectureRuns)
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  step.set("component", "r.arm").set("communication step size [ms]", "30"); // slower than the architecture
  cv::Mat command = column({0});
  // The matrix is entered just once. Later commands are written into it and reach the step because
  // copies of a cv::Mat share their data.
  step.input("Joint Angles", command)->callOnStart();
  // Adds a little to the angle shown last, like an architecture that integrates. At 0.0001 per
  // cycle the way to 0.6 would take 6000 cycles of at least 5 ms, or 30 s, so reaching it sooner
  // is the work of the move below.
  const auto advance = [&] {
    command.at<float>(0) = step.output("Joint Angles").at<float>(0) + 0.0001f; // by what the last step has shown
    step.advance(0.01);
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    return arm->getJointAngle(0);
  };
  EXPECT_TRUE(waitFor([&] { return advance() > 0; }));
  arm->addInitialConfiguration("raised", column({1.4f}));
  // The places rise because the checks look for a lower bound: falling back from 1.4 to 0.7, or
  // from 0.7 to the start, goes below it.
  const std::vector<std::pair<float, std::function<void()>>> moves{
    {0.7f,
     [&] {
       arm->clearUserSideCommand();
       arm->setJointAngles(column({0.7f}));
     }},
    {1.4f, [&] { arm->applyInitialConfiguration("raised"); }}};
  for (const auto& [place, move] : moves)
  {
    move();
    ASSERT_TRUE(waitFor([&] { return advance() > place - 0.1f; }));
    // A command from before the move could still pull the arm back after it has arrived, so one
    // look would not do.
    for (int i = 0; i < 50; ++i)
      ASSERT_GT(advance(), place - 0.1f) << "It would swing between both places for as long as the architecture runs.";
  }
}

TEST_F(ComponentTest, letsGoOfTheComponentWhenItStopsOrTurnsToAnotherOrIsDisconnected)
{
  const auto hand = robot.start<Hand>("hand");
  const std::function<void()> ends[]{
    [&] { step->callOnStop(); }, [&] { step.set("component", "r.base"); }, [&] { step->callAction("disconnect"); },
    [&] {
      // Starts the communication first so that there is one to stop, this time through the robot
      // and not through the step.
      hand->startCommunication(false);
      aux::Singleton<dev::RobotManager>::getInstance()->getRobot("r")->stopCommunicationOfComponents();
    }};
  for (const auto& end : ends)
  {
    // Chosen anew in each pass, as one of the ends turns the step to the vehicle.
    step.set("component", "r.hand").input("pull", column({1}));
    step->callOnStart();
    EXPECT_TRUE(waitFor([&] {
      step.advance(0.01);
      return hand->isCommanded(2);
    }));
    end();
    // Checked without waitFor, since the command has to be gone when the call returns.
    EXPECT_FALSE(hand->isCommanded(2));
  }
}

TEST_F(ComponentTest, bringsASimulatedArmIntoItsInitialPosture)
{
  const auto arm = robot.start<dev::KinematicChain>("arm");
  const auto isAt = [&](float angle) { return waitFor([&] { return arm->getJointAngle(0) == angle; }); };
  arm->addInitialConfiguration("raised", column({1.5f}));
  arm->setCurrentInitialConfiguration("raised");
  // The output is read before a cycle has run, so the start itself has to bring the arm to 1.5 and
  // show it.
  step.set("component", "r.arm").set("init/reset to current config", "true")->callOnStart();
  EXPECT_TRUE(equalMatrices(column({1.5f}), step.output("Joint Angles"))) << "The first trial begins with this.";
  step->callOnStop();
  arm->setJointAngles(column({0.5f}));
  EXPECT_TRUE(isAt(0.5f));
  step.advance(0.01); // only the first time
  // Gives the arm time to show whether the cycle has sent it back to 1.5.
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  EXPECT_TRUE(isAt(0.5f));
  // A second step that uses the same arm. Its reset comes right after the first one and must not
  // keep the arm from reaching its posture.
  StepTester tip{"lirka.processing.steps.ForwardKinematics"};
  tip.set("component", "r.arm");
  step->callReset();
  tip->callReset(); // as when the whole architecture is reset
  EXPECT_TRUE(isAt(1.5f));
  // The setting is locked for a vehicle, which is no kinematic chain.
  step.set("component", "r.base");
  EXPECT_TRUE(step->getParameter("init/reset to current config")->isConstant());
  arm->setJointAngles(column({0.5f}));
  EXPECT_TRUE(isAt(0.5f));
  // Turning to the vehicle and back makes this a first cycle again, so one advance is enough to
  // raise the arm without a start or a reset.
  step.set("component", "r.arm").set("init/reset to current config", "true").advance(0.01);
  EXPECT_TRUE(isAt(1.5f)) << "It is another arm for the step.";
}
