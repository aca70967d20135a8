/*
 * Tests how a robot is built from a description and a configuration, how it starts and stops its
 * components and channels, and how its slots exchange components. Each test hands JSON text to the
 * fixture, which writes it to files and lets one robot read them; the test then looks at the robot
 * through its slots, channels and log. A robot can be read again within a test, and the later
 * reading replaces what the earlier one built. Several tests provoke a failure and then check
 * which parts of the robot still work.
 */
#include "devices/Robot.h"

#include "auxiliaries/UnreadKeys.h"
#include "devices/ComponentSlot.h"
#include "tests/LogRecorder.h"
#include "tests/devices/RobotFiles.h"

#include <boost/regex.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using namespace robots;

namespace
{
// The parameters overlap on purpose: the shared gain of 2 competes with the 3 of "real". "strong"
// has the same type as "real" but needs no channel, "lost" names a type that cannot be built, and
// no component requires "radio".
const char* const DESCRIPTION = R"({
  'component slots': {
    'left': {
      'icon path': ':/left.svg',
      'shared component parameters': {'gain': 2},
      'available components': {
        'real': {'test.Motor': {'name': 'left motor', 'gain': 3, 'requires channel': 'line'}},
        'strong': {'test.Motor': {'name': 'strong motor'}},
        'simulated': {'test.SimulatedMotor': {}},
        'lost': {'test.NoSuchMotor': {}}
      }
    },
    'right': {'available components': {'real': {'test.Motor': {'gain': 3, 'requires channel': 'line'}}}},
    'shoulder': {'available components': {'real': {'test.Arm': {}}}},
    'hand': {'available components': {'real': {'test.Arm': {}}}},
    'spare': {}
  },
  'available channels': {
    'line': {'test.Line': {'device path': '/dev/robot'}},
    'radio': {'test.Line': {}}
  },
  'component connections': {'shoulder': 'hand'},
  'GL visualisation class': 'test.Figure',
  'save zone': {'lower': [-1, 'NaN', '-Inf'], 'upper': [1, 2, 0.5]}
})";
// "nobody" is no slot of the description. Reading must pass over it without an exception and
// without adding a slot.
const char* const ALL = "{'left': 'real', 'right': 'real', 'shoulder': 'real', 'hand': 'real', 'nobody': 'real'}";

// The order of the members matters: they are destroyed in reverse, so the robot's pointer is
// released while the files and the log still exist.
class RobotTest : public testing::Test
{
protected:
  // The robot is already held by its shared pointer when this body runs, since members are
  // initialised first.
  RobotTest() { robot->postConstructor(); }
  ~RobotTest() override { robot->disconnect(); }

  // The text in "more" is appended to the configuration next to the instantiations, so it has to
  // begin with a comma, as in ", 'name': 'Robby'". Exceptions from the reading pass through to the
  // test.
  void read(const std::string& description, const std::string& instantiations, const std::string& more = "")
  {
    robot->readJson(files.writeRobot("robot", description, instantiations, more));
  }
  // Gives null if the slot's component is not a T, which some tests use to check the type. Where
  // the result is dereferenced at once, the type has to be right.
  template<class T> boost::shared_ptr<T> componentIn(const std::string& slot)
  {
    return boost::dynamic_pointer_cast<T>(robot->getComponent(slot));
  }

  const LogRecorder log;
  const Files files;
  const dev::RobotPtr robot{new dev::Robot};
};
}

TEST_F(RobotTest, isBuiltAsItsFilesSay)
{
  const aux::UnreadKeys unread; // An architecture that is being read does not answer for the robot's files.
  read(DESCRIPTION, ALL,
       ", 'name': 'Robby', 'channel parameters': {'line': {'device path': '/dev/other', 'name': 'L'}}");

  EXPECT_TRUE(unread.get().empty());
  EXPECT_EQ(robot->getName(), "Robby");
  // The names come sorted, not in the order of the description, and "spare" counts although
  // nothing can be put into it.
  EXPECT_EQ(robot->listComponentSlots(), (std::vector<std::string>{"hand", "left", "right", "shoulder", "spare"}));
  EXPECT_EQ(robot->getComponentSlot("left")->getIconPath(), ":/left.svg");
  EXPECT_EQ(componentIn<Motor>("left")->getGain(), 2); // The slot's own parameters come before the configuration's.
  EXPECT_EQ(componentIn<Motor>("right")->getGain(), 3);

  const auto line = boost::dynamic_pointer_cast<Line>(robot->getChannel("line"));
  // For channels, too, the description wins: "/dev/robot" stands against the configuration's
  // "/dev/other", while the name "L" is taken over because the description gives none.
  EXPECT_EQ(line->getDevicePath(), "/dev/robot");
  EXPECT_EQ(line->getName(), "L");
  EXPECT_EQ(componentIn<Motor>("left")->getChannel(), line);
  EXPECT_EQ(componentIn<Motor>("right")->getChannel(), line);
  // A channel is built only when a component requires it. Asking for "radio" throws instead of
  // building it late.
  EXPECT_FALSE(robot->hasChannelInstance("radio"));
  EXPECT_THROW(robot->getChannel("radio"), dev::ChannelNotInstantiatedException);

  EXPECT_EQ(componentIn<Arm>("shoulder")->getEndEffectorCoordinateFrame(),
            componentIn<Arm>("hand")->getRootCoordinateFrame());
  EXPECT_TRUE(boost::dynamic_pointer_cast<Figure>(robot->getVisualisationPtr())->isInitialized);
  ASSERT_EQ(robot->getLowerSaveZone().size(), 3u);
  // NaN is unequal even to itself, so this element cannot be compared with EXPECT_EQ.
  EXPECT_TRUE(std::isnan(robot->getLowerSaveZone()[1]));
  EXPECT_EQ(robot->getUpperSaveZone(), (std::vector<float>{1, 2, 0.5}));
}

TEST_F(RobotTest, communicatesWithTheComponentsThatItHas)
{
  read(DESCRIPTION, ALL);
  EXPECT_FALSE(robot->areSomeComponentsCommunicating());
  robot->startCommunicationOfComponents(true);
  EXPECT_TRUE(robot->areAllComponentsCommunicating());
  EXPECT_TRUE(componentIn<Motor>("left")->getSuppressUserSideInteraction());
  EXPECT_TRUE(robot->getChannel("line")->isOpen());

  // From here on stopping meets trouble: the hook throws in the middle of it. The exception must
  // reach the caller, but only after the other components have stopped and the channel is closed.
  boost::dynamic_pointer_cast<Line>(robot->getChannel("line"))->isBroken = true;
  componentIn<Arm>("hand")->registerDisconnectedHook([] { throw std::runtime_error("The hand does not let go."); });
  EXPECT_THROW(robot->stopCommunicationOfComponents(), std::runtime_error);
  EXPECT_FALSE(robot->areSomeComponentsCommunicating());
  EXPECT_FALSE(robot->getChannel("line")->isOpen());
}

TEST_F(RobotTest, neverLabelsOneDeviceWithTheNameOfAnother)
{
  read(DESCRIPTION, ALL);
  const dev::ComponentSlotPtr slot = robot->getComponentSlot("left");
  const dev::ComponentPtr motor = slot->getComponent();
  motor->startCommunication(false);

  slot->instantiateConfiguration("strong");
  // "real" and "strong" are both test.Motor, so the slot keeps the object, gives it the new name
  // and leaves its communication running.
  EXPECT_EQ(slot->getComponent(), motor);
  EXPECT_EQ(motor->getName(), "strong motor");
  EXPECT_TRUE(motor->isCommunicating());

  // Another type needs a new object. The test still holds the old motor and can therefore see that
  // it was stopped when it left the slot.
  slot->instantiateConfiguration("simulated");
  EXPECT_TRUE(componentIn<SimulatedMotor>("left"));
  EXPECT_FALSE(motor->isCommunicating());

  for (const std::string name : {"lost", "never heard of"})
  {
    // Fills the slot again, so that each failing change has a component to remove. "lost" is
    // listed with an unknown type, "never heard of" is not listed at all.
    slot->instantiateConfiguration("simulated");
    EXPECT_THROW(slot->instantiateConfiguration(name), aux::UnknownTypeException);
    // The slot takes the new name even though building failed, so it must give up the simulated
    // motor, which would otherwise appear under that name.
    EXPECT_EQ(slot->getConfigurationName(), name);
    EXPECT_FALSE(slot->hasComponent());
  }
}

TEST_F(RobotTest, mountsChainsThatItExchanges)
{
  const std::string arm = "{'available components': {'x': {'test.Arm': {}}, 'y': {'test.OtherArm': {}}}}";
  read("{'component slots': {'trunk': " + arm + ", 'arm': " + arm + "}, 'component connections': {'trunk': 'arm'}}",
       "{'trunk': 'x', 'arm': 'x'}");
  // Holding the old arm keeps its memory occupied, so the new arm cannot get the same address and
  // pass for the old one.
  const dev::ComponentPtr first = robot->getComponent("arm");
  // Changes both slots at once. The connection must then join the two new arms, not a new one with
  // one that was replaced.
  robot->instantiateComponentConfiguration("y");
  EXPECT_NE(robot->getComponent("arm"), first);
  EXPECT_EQ(componentIn<Arm>("trunk")->getEndEffectorCoordinateFrame(),
            componentIn<Arm>("arm")->getRootCoordinateFrame());
}

TEST_F(RobotTest, hasAllItsPartsButTheOneThatCannotBeBuilt)
{
  // By name, "left" comes before "right" and "shoulder", so these must still be built after the
  // failure. Three components remain, and the connection and the visualisation are made as well.
  const std::string parts = "{'hand': 'real', 'left': 'lost', 'right': 'real', 'shoulder': 'real'}";
  EXPECT_THROW(read(DESCRIPTION, parts), aux::UnknownTypeException);
  EXPECT_EQ(robot->getPresentComponents().size(), 3u);
  EXPECT_EQ(componentIn<Arm>("shoulder")->getEndEffectorCoordinateFrame(),
            componentIn<Arm>("hand")->getRootCoordinateFrame());
  EXPECT_TRUE(robot->getVisualisationPtr());
}

TEST_F(RobotTest, connectsAllThatCanBeReached)
{
  for (const std::string line : {"missing", "unplugged"})
  {
    read("{'component slots': {'left': {'available components': {'x': {'test.Motor': {'requires channel': 'line'}}}}, "
         "'right': {'available components': {'x': {'test.Motor': {}}}}}, "
         "'available channels': {'line': {'test.Line': {'device path': '"
           + line + "'}}}}",
         "{'left': 'x', 'right': 'x'}");
    // "left" cannot open its channel, yet "right", which needs none, must still be connected
    // before the exception arrives here.
    EXPECT_THROW(robot->startCommunicationOfComponents(false), dev::CommunicationException);
    EXPECT_FALSE(robot->getComponent("left")->isCommunicating());
    EXPECT_TRUE(robot->getComponent("right")->isCommunicating()) << line;
    // Each pass reads the robot anew and so gets a new channel, whose count starts afresh. One
    // start may try to open it only once.
    EXPECT_EQ(1, boost::static_pointer_cast<Line>(robot->getChannel("line"))->attemptsToOpen) << line;
  }
}

TEST_F(RobotTest, leavesADeviceBeforeItTalksToAnother)
{
  // An unfinished piece of JSON: each use adds the channel's name and the closing braces. "x" and
  // "y" thus differ in nothing but their channel.
  const std::string motor = "{'test.Motor': {'requires channel': ";
  read("{'component slots': {'left': {'available components': {'x': " + motor + "'line'}}, 'y': " + motor
         + "'radio'}}}}}, 'available channels': {'line': {'test.Line': {}}, 'radio': {'test.Line': {}}}}",
       "{'left': 'x'}");
  robot->startCommunicationOfComponents(false);
  robot->instantiateComponentConfiguration("y");
  // The type stays the same, but unlike a mere change of name, a change of channel ends the
  // communication. The old channel is closed, and the new one is assigned without being started.
  EXPECT_FALSE(robot->getComponent("left")->isCommunicating());
  EXPECT_FALSE(robot->getChannel("line")->isOpen());
  EXPECT_EQ(robot->getComponent("left")->getChannel(), robot->getChannel("radio"));
}

TEST_F(RobotTest, letsStepsUseASlotThatChanges)
{
  read(DESCRIPTION, "{}");
  const dev::ComponentSlotPtr slot = robot->getComponentSlot("left");
  // The thread dereferences the component without a check, so the slot must be filled before it
  // starts.
  slot->instantiateConfiguration("simulated");
  std::atomic<bool> isDone{false};
  std::thread step([&] {
    // Each link of this chain must hold during an exchange: the slot may not be seen empty, and a
    // component that was just replaced must still lead to its slot.
    while (!isDone)
      slot->getComponent()->getSlot().lock()->getConfigurationName();
  });
  for (int i = 0; i < 100; ++i)
  {
    slot->instantiateConfiguration("strong");
    // EXPECT rather than ASSERT, because an early return would destroy a thread that is not
    // joined, which terminates the program.
    EXPECT_FALSE(componentIn<SimulatedMotor>("left"));
    slot->instantiateConfiguration("simulated");
    EXPECT_TRUE(componentIn<SimulatedMotor>("left"));
  }
  isDone = true;
  step.join();
}

TEST_F(RobotTest, stopsEverythingBeforeItIsBuiltAnew)
{
  read(DESCRIPTION, ALL);
  robot->startCommunicationOfComponents(false);
  const dev::ComponentPtr motor = robot->getComponent("left"); // as a window may hold it
  const dev::ChannelPtr line = robot->getChannel("line");
  read("{}", "{}");

  EXPECT_FALSE(motor->isCommunicating());
  EXPECT_FALSE(line->isOpen());
  EXPECT_TRUE(robot->listComponentSlots().empty());
  EXPECT_TRUE(robot->listChannels().empty());
  EXPECT_FALSE(robot->getVisualisationPtr());
  EXPECT_TRUE(robot->getLowerSaveZone().empty());
}

TEST_F(RobotTest, saysWhatIsWrongWithItsFiles)
{
  const std::string instantiation = "{'a': 'x'}";
  // Each case holds the description, the instantiations and the exact message. They all run on the
  // same robot, so each reading also has to cope with what a failed one left behind. The robot's
  // name is empty in the third message because no case sets one.
  const std::vector<std::array<std::string, 3>> cases{
    {"{'component slots': {'a': {}}}", instantiation,
     "Configuration \"x\" for \"a\" is missing. Check the file under resources/robots/."},
    {"{'component slots': {'a': {'available components': {'x': {}}}}}", instantiation,
     "Assertion failed: channel_node.size() == 1"},
    {"{'component slots': {'a': {'available components': {'x': {'test.Motor': {'requires channel': 'c'}}}}}}",
     instantiation, "Could not find configuration for channel \"c\" for robot \"\"."},
    {"{'component slots': {'a': {'available components': {'x': {'Toaster': {}}}}}}", instantiation,
     "No factory is registered for the type name \"Toaster\"."},
    {"{'available channels': {'c': {}}}", "{}", "The channel \"c\" of the robot has no type."},
    {"{'component connections': {'a': 'b'}}", "{}", "The robot does not have a component slot with the name \"a\" ."},
    {"{'component slots': {'a': {'available components': {'x': {'test.Motor': {}}}}}, "
     "'component connections': {'a': 'a'}}",
     instantiation, "\"component connections\" names the slot \"a\", which holds no kinematic chain."},
    {"{'save zone': {'upper': ['1e']}}", "{}", "Could not convert the string \"1e\" to the requested type."}};
  for (const auto& [description, instantiations, message] : cases)
    try
    {
      read(description, instantiations);
      // Reached only if the reading did not throw; the description tells which case it was.
      ADD_FAILURE() << description;
    }
    catch (const aux::ExceptionBase& error)
    {
      EXPECT_EQ(error.getMessage(), message);
    }
}

TEST_F(RobotTest, tellsOfMisspeltParameters)
{
  // "angel limits" is misspelt on purpose, as are the other keys named in the expected warnings.
  const std::string joint = "{'position': [0, 0, 0], 'axis': [0, 0, 1], 'angel limits': {'upper limit': 1}}";
  read("{'component conections': {}, 'component slots': {'arm': {'icon': 'arm.svg', 'shared component parameters': "
       "{'gain': 2}, 'available components': {'x': "
       "{'test.Arm': {'requires channel': 'line', 'joints': {'lirka.dev.KinematicChain.Joint': "
         + joint + "}}}}}}, 'available channels': {'line': {'test.Line': {'device paht': '/dev/robot'}}}}",
       "{'arm': 'x'}", ", 'shared component parameters': {'arm': {'name': 'right arm'}}");
  // Unknown keys are reported but do not stop the reading. The whole list is compared, so the
  // order counts and a further warning would fail the test: the shared "gain" has to pass without
  // one. The type is written with dots in the file and with "::" in the message.
  EXPECT_EQ(log.warnings(),
            (std::vector<std::string>{
              "The robot's configuration does not know \"shared component parameters\". It is ignored.",
              "The robot's description does not know \"component conections\". It is ignored.",
              "The slot \"arm\" does not know \"icon\". It is ignored.",
              "\"line\" does not know \"device paht\". It is ignored.",
              "The lirka::dev::KinematicChain::Joint of \"arm\" does not know \"angel limits\". It is ignored."}));
}

TEST_F(RobotTest, describesItself)
{
  read("{'component slots': {'a': {'available components': {'y': {'test.Motor': {}}, 'x': {'test.Motor': {}}}}}, "
       "'available channels': {'c': {'test.Line': {}}}}",
       "{'a': 'x'}", ", 'name': 'Robby'");
  std::ostringstream text;
  text << robot;
  const std::string thick(47, '=');
  const std::string thin(47, '-');
  // Addresses differ from run to run, so each is replaced by X before the comparison. The
  // configurations are listed as x, y although the file names y first, and "c" is not instantiated
  // because no component requires it.
  EXPECT_EQ(boost::regex_replace(text.str(), boost::regex("0x[0-9a-f]+"), "X"),
            thick + "\n Robot called \"Robby\" @X\n" + thick + "\n\n" + thin + "\n Slot: a\n" + thin
              + "\n\nComponent slot @ X\nslot with component instance of type robots::Motor\navailable components:\n"
                "  x\n  y\n\n\n"
              + thin + "\n Channel: c\n" + thin + "\n\n  (not instantiated)\n\n");
}
