/*
 * Checks how the manager loads, names, connects, saves and restores robots. The manager is a
 * singleton, so its robots outlast a test: the fixture removes them in its constructor, and each
 * test begins with one blank robot. What happens at the first start can be seen just once, so the
 * suite's setup plays it through and keeps the results in static members for the first two tests.
 * The others write files, load them directly or through read(), change the robots, and often
 * compare written() with the text they began with.
 */
#include "devices/RobotManager.h"

#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "devices/ComponentSlot.h"
#include "devices/Joint.h"
#include "tests/LogRecorder.h"
#include "tests/devices/RobotFiles.h"
#include "tests/waitFor.h"

#include <QImage>
#include <boost/property_tree/json_parser.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using namespace robots;
using Names = std::vector<std::string>;
using Node = aux::ConfigurationNode;

namespace
{
// Arm configuration 'y' names a type that is not registered, so a robot that chooses it cannot be
// built. 'arm of it' is the arm's name, under which the tests below store and expect its postures.
const char* const DESCRIPTION = R"({
  'component slots': {
    'arm': {'available components': {
      'x': {'test.Arm': {'name': 'arm of it'}},
      'y': {'test.NoSuchArm': {}}}},
    'motor': {'available components': {
      'x': {'test.Motor': {'name': 'motor', 'requires channel': 'line'}}}}},
  'available channels': {'line': {'test.Line': {}}},
  'GL visualisation class': 'test.Figure'
})";
const char* const POSTURES = "'arm of it': {'initial configurations': {'home': {'0': '1.5'}, 'zeros': {'0': '0'}}, "
                             "'current initial configuration': 'home'}";
// What is written for an arm whose postures nobody has changed.
const char* const ZEROS = "'initial configurations': {'zeros': {'0': '0'}}, 'current initial configuration': 'zeros'";

Node parse(std::string text)
{
  std::replace(text.begin(), text.end(), '\'', '"');
  std::istringstream stream(text);
  Node node;
  boost::property_tree::read_json(stream, node);
  return node;
}

// Gives text on one line that can be compared. A property tree keeps its values as text, so true
// comes out as 'true'. Expected texts therefore go through parse and textOf as well, which gives
// both sides the same form.
std::string textOf(const Node& node)
{
  std::ostringstream stream;
  boost::property_tree::write_json(stream, node, false);
  std::string text = stream.str();
  std::replace(text.begin(), text.end(), '"', '\'');
  return text;
}

/// Starts each test with nothing but the robot that is always there.
class RobotManagerTest : public testing::Test
{
protected:
  // Runs once, before the first constructor removes all robots. The file has to be written before
  // the first getManager(), which creates the manager that reads it. The blocks after that play
  // architectures that are opened and then closed with removeRobotsOfArchitecture, and note what
  // they see.
  static void SetUpTestSuite()
  {
    const LogRecorder log;
    const aux::Path file = aux::Path::globalCofigurationBaseDirectory() + "robots.json";
    file.createDirectories();
    // The entry without a name has to be left out, the second names a file that cannot be reached,
    // and the third is built from a template that comes with the system.
    std::ofstream(file.toString()) << R"({"robots": {"robot": {"configuration": "nameless.json"},
                                          "robot": {"name": "without file", "configuration": "/away/robot.json"},
                                          "robot": {"name": "user's", "automatic connect": "1",
                                                    "template name": "twoDArm",
                                                    "loaded template configuration": "simulator",
                                                    "twoDArm": {"initial configurations": {"home": {"0": "1"}}}}}})";
    namesAtFirst = getManager()->getRobotNames();
    getManager()->addRobotName("set up in an architecture");
    // Asks for the arm at each use, because the slot may hold another component once an
    // architecture has been closed.
    const auto arm = [] {
      return boost::dynamic_pointer_cast<dev::KinematicChain>(
        getManager()->findComponentSlot("user's.arm")->getComponent());
    };
    // This change belongs to the architecture, so the limit has to be back at 2.8 after the next
    // line.
    arm()->getJoint(0)->angleLimits->setUpperLimit(0.5);
    getManager()->removeRobotsOfArchitecture();
    limitWithoutArchitecture = arm()->getJoint(0)->angleLimits->getUpperLimit();
    namesWithoutArchitecture = getManager()->getRobotNames();
    Node unconnected;
    unconnected.put("robot.name", "user's");
    unconnected.put("robot.template name", "twoDArm");
    unconnected.put("robot.loaded template configuration", "simulator");
    unconnected.put("robot.automatic connect", "false");
    getManager()->readRobotConfigurations(unconnected);
    connectsInArchitecture = getManager()->isAutomaticallyConnecting("user's");
    getManager()->removeRobotsOfArchitecture();
    connectsWithoutArchitecture = getManager()->isAutomaticallyConnecting("user's");
    firstToConnect = connectBesideRobotOfArchitecture();
    const auto slots = [] { return getManager()->getRobot("user's")->listComponentSlots(); };
    Node other;
    other.put("robot.name", "user's");
    other.put("robot.template name", "epuck");
    other.put("robot.loaded template configuration", "serial");
    getManager()->readRobotConfigurations(other);
    slotsInArchitecture = slots();
    // The same for the robot that has no file within reach: after closing it must be without slots
    // again, and not keep those of the epuck.
    other.put("robot.name", "without file");
    getManager()->readRobotConfigurations(other);
    getManager()->removeRobotsOfArchitecture();
    slotsOfRobotOutOfReach = getManager()->getRobot("without file")->listComponentSlots();
    const Files files;
    // The architecture now lies in the same folder as a robot.json. The path in the colleague's
    // folder leads nowhere, so the file of that name beside the architecture has to be taken, with
    // its arm and motor.
    aux::setCurrentArchitectureFileName(files.writeRobot("robot", DESCRIPTION, "{}").toString() + " drives.json");
    Node colleagues;
    colleagues.put("robot.name", "user's");
    colleagues.put("robot.configuration", "/home/colleague/robot.json");
    getManager()->readRobotConfigurations(colleagues);
    slotsOfFileBesideArchitecture = slots();
    getManager()->removeRobotsOfArchitecture();
    colleagues.put("robot.configuration", "/home/colleague/gone.json");
    getManager()->readRobotConfigurations(colleagues);
    Node written;
    // gone.json is in neither place, and its path must be written as it was read. This has to
    // happen before the architecture is closed, as the entry goes with it.
    getManager()->writeRobotConfigurations(written);
    fileOutOfReach = written.get("robots.robot.configuration", "");
    getManager()->removeRobotsOfArchitecture();
    // The name is global, so later tests would otherwise look for files beside this architecture.
    aux::setCurrentArchitectureFileName("");
    slotsWithoutArchitecture = slots();
    posturesWithoutArchitecture = arm()->getInitialConfigurationNames();
    // Counted here, so that changeRobotOfUser() cannot add to the number.
    errorsAtFirst = log.errors().size();
    changeRobotOfUser();
  }

  /// And saves and opens the architecture again, with another one in between.
  static void changeRobotOfUser()
  {
    // Appends the names of the robots and the postures of this robot's arm to changes. The test
    // that reads them goes by the order of the five calls.
    const auto note = [](const std::string& robot) {
      const auto arm = boost::dynamic_pointer_cast<dev::KinematicChain>(
        getManager()->findComponentSlot(robot + ".arm")->getComponent());
      changes.push_back({getManager()->getRobotNames(), arm->getInitialConfigurationNames()});
      return arm;
    };
    // The order matters, as two robots cannot share a name: "user's" has to be free before the
    // other robot can take it.
    getManager()->renameRobot("user's", "yours");
    getManager()->renameRobot("without file", "user's");
    const auto arm = note("yours");
    arm->deleteInitialConfiguration("home");
    arm->addInitialConfiguration("lifted", cv::Mat::ones(2, 1, CV_32F));
    Node file;
    getManager()->writeRobotConfigurations(file);
    getManager()->removeRobotsOfArchitecture();
    note("user's");
    getManager()->readRobotConfigurations(file.get_child("robots"));
    note("yours");
    getManager()->removeRobotsOfArchitecture();
    // Swaps the two names by way of a third. The set of names is the same afterwards, so closing
    // has to put each robot back under its own name and not merely compare the lists.
    getManager()->renameRobot("user's", "aside");
    getManager()->renameRobot("without file", "user's");
    getManager()->renameRobot("aside", "without file");
    getManager()->removeRobotsOfArchitecture();
    note("user's");
    getManager()->removeRobot("user's");
    getManager()->renameRobot("without file", "user's");
    getManager()->removeRobotsOfArchitecture();
    note("user's");
  }

  // Finds out which robot is connected first, that of the architecture or the user's own. By their
  // names "user's" would come first, so the expected "with the user's line" shows that the
  // architecture has precedence.
  static std::string connectBesideRobotOfArchitecture()
  {
    const std::string own = "with the user's line";
    getManager()->addRobotName(own);
    getManager()->setRobotTemplateName(own, "twoDArm");
    getManager()->loadRobotTemplateConfiguration(own, "simulator");
    getManager()->setAutomaticallyConnect(own, true);
    std::string first;
    // The hooks refer to first, so they have to be disconnected when this function ends.
    std::vector<boost::signals2::scoped_connection> connections;
    for (const std::string& name : {own, std::string("user's")})
      connections.push_back(
        getManager()->findComponentSlot(name + ".arm")->getComponent()->registerConnectedHook([&first, name] {
          first = first.empty() ? name : first;
        }));
    getManager()->connectRobotsAutomatically();
    // The user's robot outlasts the next line and would stay connected. The other one goes with
    // its architecture.
    getManager()->getRobot("user's")->disconnect();
    getManager()->removeRobotsOfArchitecture();
    return first;
  }

  // Removes what the setup or the test before has left. After the last removal the manager adds a
  // blank "new robot" by itself, and with that each test begins. The signals are connected
  // afterwards, so events starts empty.
  RobotManagerTest()
  {
    for (const std::string& name : manager->getRobotNames())
      manager->removeRobot(name);
    const auto note = [this](const std::string& kind) {
      return [this, kind](const std::string& name) { events += kind + name; };
    };
    connections[0] = manager->connectToRobotNameAddedSignal(note(" added "));
    connections[1] = manager->connectToRobotRemovedSignal(note(" removed "));
    connections[2] = manager->connectToRobotConfigurationChangedSignal(note(" changed "));
  }

  static boost::shared_ptr<dev::RobotManager> getManager() { return aux::Singleton<dev::RobotManager>::getInstance(); }
  // armConfiguration is 'x' for an arm that can be built and 'y' for one that cannot. line is the
  // device path, which decides whether the channel opens.
  aux::Path writeRobot(const std::string& name, const std::string& armConfiguration, const std::string& line = "")
  {
    return files.writeRobot(name, DESCRIPTION, "{'arm': '" + armConfiguration + "', 'motor': 'x'}",
                            ", 'channel parameters': {'line': {'device path': '" + line + "'}}");
  }
  void read(const std::string& robots)
  {
    Node node = parse(robots);
    manager->readRobotConfigurations(node);
  }
  // Gives the text in the form that read() takes, so a test can save an architecture and open it
  // again.
  std::string written()
  {
    Node node;
    manager->writeRobotConfigurations(node);
    return textOf(node.get_child("robots"));
  }

  static inline std::string fileOutOfReach;
  static inline Names namesAtFirst;
  static inline Names namesWithoutArchitecture;
  static inline Names slotsInArchitecture;
  static inline Names slotsOfFileBesideArchitecture;
  static inline Names slotsWithoutArchitecture;
  static inline Names slotsOfRobotOutOfReach;
  static inline Names posturesWithoutArchitecture;
  static inline std::vector<std::pair<Names, Names>> changes; // the names of robots and postures
  static inline size_t errorsAtFirst = 0;
  // This flag and the next start as the opposite of what is expected, so a setup that does not get
  // as far as setting them makes the test fail.
  static inline bool connectsInArchitecture = true;
  static inline bool connectsWithoutArchitecture = false;
  static inline double limitWithoutArchitecture = 0;
  static inline std::string firstToConnect;
  const LogRecorder log;
  const Files files;
  const boost::shared_ptr<dev::RobotManager> manager = getManager();
  const boost::shared_ptr<aux::gl::GlobalScene> scene = aux::Singleton<aux::gl::GlobalScene>::getInstance();
  std::string events;
  // Declared last and so destroyed first: no signal can reach events once it is gone.
  std::array<boost::signals2::scoped_connection, 3> connections;
};
}

TEST_F(RobotManagerTest, beginsWithTheRobotsOfTheUser)
{
  EXPECT_EQ(namesAtFirst, (Names{"user's", "without file"}));
  EXPECT_EQ(errorsAtFirst, 3u) << "The one out of reach is looked for again after an architecture that has another.";
  EXPECT_EQ(namesWithoutArchitecture, namesAtFirst);
  EXPECT_EQ(limitWithoutArchitecture, 2.8);
  EXPECT_FALSE(connectsInArchitecture);
  EXPECT_TRUE(connectsWithoutArchitecture);
  EXPECT_EQ(firstToConnect, "with the user's line");
  EXPECT_EQ(slotsInArchitecture.size(), 4u) << "An architecture for a simulator would drive the user's device.";
  EXPECT_EQ(slotsOfFileBesideArchitecture, (Names{"arm", "motor"})) << "So would one whose files were moved.";
  EXPECT_EQ(slotsWithoutArchitecture, Names{"arm"});
  EXPECT_EQ(slotsOfRobotOutOfReach, Names{}) << "The next architecture would get that of the last.";
  EXPECT_EQ(fileOutOfReach, "/home/colleague/gone.json") << "The user's robot only stands in for it.";
  EXPECT_EQ(posturesWithoutArchitecture, (Names{"home", "zeros"}));
}

TEST_F(RobotManagerTest, keepsWhatAnArchitectureChangesInRobotsOfTheUserToThatArchitecture)
{
  const Names own{"user's", "without file"}, renamed{"user's", "yours"};
  // The entries are used by index below. Entry 2 was noted after the saved architecture had been
  // opened again, and 1, 3 and 4 after one had been closed.
  ASSERT_EQ(changes.size(), 5u);
  EXPECT_EQ(changes[1], std::pair(own, Names{"home", "zeros"}));
  EXPECT_EQ(changes[2], std::pair(renamed, Names{"lifted", "zeros"}));
  EXPECT_EQ(changes[3], changes[1]) << "The next architecture would drive one robot in place of the other.";
  EXPECT_EQ(changes[4], changes[1]) << "The next architecture would lack a robot that users removed from this one.";
}

TEST_F(RobotManagerTest, namesRobots)
{
  // The blank robot is the first, so these two get the numbers 2 and 3. A number that becomes free
  // is given out again, as the removal of 2 shows.
  manager->addRobotName(manager->getNewRobotName());
  manager->addRobotName(manager->getNewRobotName());
  EXPECT_EQ(manager->getRobotNames(), (Names{"new robot", "new robot 2", "new robot 3"}));
  manager->removeRobot("new robot 2");
  EXPECT_EQ(manager->getNewRobotName(), "new robot 2");

  EXPECT_THROW(manager->addRobotName("new robot"), aux::DuplicateNameException);
  // A dot separates the robot from the slot in the path of a component, so a name cannot contain
  // one.
  EXPECT_THROW(manager->addRobotName("a.b"), aux::InvalidNameException);
  EXPECT_THROW(manager->renameRobot("new robot", "a.b"), aux::InvalidNameException);
  EXPECT_THROW(manager->renameRobot("new robot", "new robot"), aux::NotFoundException);
  EXPECT_THROW(manager->removeRobot("nobody"), aux::UnknownNameException);

  manager->removeRobot("new robot 3");
  events.clear();
  // This is the last robot, so a blank one has to follow it at once. events was emptied to leave
  // out the signals of the calls above.
  manager->removeRobot("new robot");
  EXPECT_EQ(events, " removed new robot added new robot");
}

TEST_F(RobotManagerTest, findsComponentsByTheirPaths)
{
  manager->loadRobotConfiguration("new robot", writeRobot("robot", "x"));
  const dev::ComponentSlotPtr slot = manager->findComponentSlot("new robot.arm");
  EXPECT_EQ(slot, manager->getRobot("new robot")->getComponentSlot("arm"));
  EXPECT_EQ(slot->getPath(), "new robot.arm");
  // A path consists of a robot and a slot, so one part or three are refused. "new robot." has two,
  // but the second is empty, so it is accepted as a path and fails in the search for the slot.
  EXPECT_THROW(manager->findComponentSlot("new robot"), dev::InvalidComponentPathException);
  EXPECT_THROW(manager->findComponentSlot("new robot.arm.x"), dev::InvalidComponentPathException);
  EXPECT_THROW(manager->findComponentSlot("nobody.arm"), aux::UnknownNameException);
  EXPECT_THROW(manager->findComponentSlot("new robot."), dev::ResourceNotAvailableException);
}

TEST_F(RobotManagerTest, showsTheFiguresOfItsRobots)
{
  manager->loadRobotConfiguration("new robot", writeRobot("robot", "x"));
  // Loading again has to replace the figure in the scene and not add a second one. Below, the
  // figure also has to go when its robot has been renamed in between.
  manager->loadRobotConfiguration("new robot", writeRobot("robot", "x"));
  ASSERT_EQ(scene->getNumberOfObjectVisualizations(), 1);
  EXPECT_EQ(scene->getObjectVisualization(0), manager->getRobot("new robot")->getVisualisationPtr());
  manager->renameRobot("new robot", "Robby");
  manager->removeRobot("Robby");
  EXPECT_TRUE(scene->isEmpty());
}

TEST_F(RobotManagerTest, stopsARobotThatItRemoves)
{
  manager->loadRobotConfiguration("new robot", writeRobot("robot", "x"));
  const dev::ComponentPtr motor = manager->getRobot("new robot")->getComponent("motor"); // as a window may hold it
  motor->startCommunication(false);
  manager->removeRobot("new robot");
  // The pointer above keeps the motor alive, so its destructor cannot have stopped it: removing
  // the robot has to do that.
  EXPECT_FALSE(motor->isCommunicating());
}

TEST_F(RobotManagerTest, connectsTheRobotsThatAreThere)
{
  // The first line throws when it is opened, the second one opens, and the third robot is not to
  // be connected by itself. The failure of "a" must not keep "b" from connecting.
  for (const auto& [name, line] : std::map<std::string, std::string>{{"a", "unplugged"}, {"b", "/dev/b"}, {"c", ""}})
  {
    manager->addRobotName(name);
    manager->loadRobotConfiguration(name, writeRobot(name, "x", line));
    manager->setAutomaticallyConnect(name, name != "c");
  }
  manager->setAutomaticallyConnect("Aaron", true); // never existed
  manager->connectRobotsAutomatically();
  EXPECT_FALSE(manager->getRobot("a")->areAllComponentsCommunicating());
  EXPECT_TRUE(manager->getRobot("b")->areAllComponentsCommunicating());
  EXPECT_FALSE(manager->getRobot("c")->areSomeComponentsCommunicating());
  EXPECT_EQ(log.errors().size(), 2u);
  // The channel takes the new path as it is, without loading the robot again, and opens at the
  // next attempt.
  manager->getRobot("a")->getChannel("line")->getParameterAs<aux::StringParameter>("device path")->setValue("/dev/a");
  manager->connectRobotsAutomatically(); // once users have switched its device on
  EXPECT_TRUE(manager->getRobot("a")->areAllComponentsCommunicating());
  for (const std::string name : {"a", "b"})
    manager->getRobot(name)->disconnect();
}

TEST_F(RobotManagerTest, tellsWhoseMotorHasFailed) // since the parts of several robots may have the same name
{
  manager->addRobotName("a");
  manager->loadRobotConfiguration("a", writeRobot("a", "x", "/dev/a"));
  const auto motor = boost::dynamic_pointer_cast<Motor>(manager->getRobot("a")->getComponent("motor"));
  motor->isBroken = true;
  // Renamed after loading, since the message has to give the robot's present name and not the one
  // it had when the motor was made.
  manager->renameRobot("a", "b");
  motor->startCommunication(false);
  // The motor fails when it gets a command, so one is needed to bring about the error.
  motor->setUserSideCommandBuffer(1, cv::Mat::ones(1, 1, CV_32F));
  EXPECT_TRUE(waitFor([&] { return !log.errors().empty(); }));
  motor->stopCommunication();
  EXPECT_EQ(log.errors().front(), "Communication with motor (x) of \"b\" failed: The motor is broken.");
}

TEST_F(RobotManagerTest, givesRobotsOfFilesThePlaceOfBlankOnes)
{
  read("{'robot': {'name': 'new robot 2'}}");
  EXPECT_EQ(manager->getRobotNames(), Names{"new robot"}) << "One is enough.";
  EXPECT_EQ(written(), textOf({})) << "Each architecture would get it that is opened after one with robots.";
  const std::string path = writeRobot("file", "x").toString();
  read("{'robot': {'name': 'new robot', 'configuration': '" + path + "'}}"); // as the blank one is called
  EXPECT_EQ(manager->getRobot("new robot")->listComponentSlots().size(), 2u);
  // The robot of this name now comes from a file and is no longer blank, so it keeps its two
  // slots. The serial epuck would have four.
  read("{'robot': {'name': 'new robot', 'template name': 'epuck', 'loaded template configuration': 'serial'}}");
  EXPECT_EQ(manager->getRobot("new robot")->listComponentSlots().size(), 2u); // This one is none.
}

TEST_F(RobotManagerTest, losesNothingOfRobotsThatItCannotBuild)
{
  dev::RobotManager::Template robotTemplate;
  robotTemplate.addConfiguration("good", writeRobot("good", "x"));
  robotTemplate.addConfiguration("bad", writeRobot("bad", "y"));
  manager->addRobotTemplate("test", robotTemplate);
  // The text breaks off inside a string, so it cannot be parsed. The path has the form in which
  // the manager is expected to write it, since the texts are compared at the end.
  const std::string cut = files.write("cut.json", "{'description file': 'robots/var").toString(true);
  const auto robot = [](const std::string& name, const std::string& templateName, const std::string& configuration) {
    return "'robot': {'name': '" + name + "', 'template name': '" + templateName
           + "', 'loaded template configuration': '" + configuration
           + "', 'loaded template configuration name': 'n', 'automatic connect': 'true', " + POSTURES + "}";
  };
  const std::string robots = "{'robot': {'name': 'cut', 'configuration': '" + cut + "', 'automatic connect': 'true'}, "
                             + robot("missing part", "test", "bad") + ", " + robot("missing plug-in", "theirs", "x")
                             + ", " + robot("sound", "test", "good") + "}";
  manager->renameRobot("new robot", "zero");
  read(robots);

  EXPECT_EQ(manager->getRobotNames(), (Names{"cut", "missing part", "missing plug-in", "sound", "zero"}));
  const auto arm = boost::dynamic_pointer_cast<Arm>(manager->getRobot("sound")->getComponent("arm"));
  EXPECT_TRUE(arm->hasInitialConfiguration("home"));
  EXPECT_EQ(arm->getCurrentInitialConfigurationName(), "home");
  // Three of the four robots cannot be built, which gives two errors and a warning. They still
  // have to be listed above and written below just as they were read.
  EXPECT_EQ(log.errors().size(), 2u);
  EXPECT_EQ(log.warnings().size(), 1u);

  // Was not part of the text that was read, so it has to go before the comparison.
  manager->removeRobot("zero");
  EXPECT_EQ(written(), textOf(parse(robots)));
  read(robots); // Known robots stay as they are.
  EXPECT_EQ(log.errors().size(), 2u);
}

TEST_F(RobotManagerTest, tellsThePosturesOfChainsOfOneNameApart)
{
  // Both slots use this description, and it gives the arm no name. The postures therefore have to
  // be stored by slot: with one entry for both, left and right would end up with the same value
  // instead of 1 and -1.
  const std::string arm = "{'available components': {'x': {'test.Arm': {}}}}";
  const aux::Path file = files.writeRobot("twins", "{'component slots': {'left': " + arm + ", 'right': " + arm + "}}",
                                          "{'left': 'x', 'right': 'x'}");
  manager->loadRobotConfiguration("new robot", file);
  const auto armIn = [&](const std::string& slot) {
    return boost::dynamic_pointer_cast<Arm>(manager->findComponentSlot("new robot." + slot)->getComponent());
  };
  armIn("left")->addInitialConfiguration("home", cv::Mat(1, 1, CV_32F, 1.f));
  armIn("right")->addInitialConfiguration("home", cv::Mat(1, 1, CV_32F, -1.f));
  const std::string robots = written();
  manager->removeRobot("new robot");
  // The removal has left a blank "new robot". Renaming it leaves the name free for the robot that
  // is read next.
  manager->renameRobot("new robot", "other");
  read(robots);
  EXPECT_EQ(armIn("left")->getInitialConfiguration("home").at<float>(0), 1);
  EXPECT_EQ(armIn("right")->getInitialConfiguration("home").at<float>(0), -1);
}

TEST_F(RobotManagerTest, keepsThePosturesOfAnArmWhileUsersTryOtherFiles)
{
  const aux::Path file = writeRobot("robot", "x");
  const std::string otherArm = "{'component slots': {'arm': {'available components': {'x': {'test.Arm': {}}}}}}";
  manager->loadRobotConfiguration("new robot", file);
  const auto arm = [&] {
    return boost::dynamic_pointer_cast<Arm>(manager->findComponentSlot("new robot.arm")->getComponent());
  };
  arm()->addInitialConfiguration("home", cv::Mat(1, 1, CV_32F, 1.f));
  arm()->setCurrentInitialConfiguration("home");
  // The arm of this file sits in a slot of the same name, yet it must not get the posture. The
  // first file has to bring it back, together with the choice of the current one.
  manager->loadRobotConfiguration("new robot", files.writeRobot("other", otherArm, "{'arm': 'x'}"));
  EXPECT_FALSE(arm()->hasInitialConfiguration("home"));
  manager->loadRobotConfiguration("new robot", file);
  EXPECT_EQ(arm()->getCurrentInitialConfiguration().at<float>(0), 1);
}

TEST_F(RobotManagerTest, returnsTheirAnglesToJointsThatUsersHaveRemoved)
{
  const std::string joint = "'lirka.dev.KinematicChain.Joint': {'position': [0, 0, 0], 'axis': [0, 0, 1]}";
  const std::string arm = "{'test.Arm': {'joints': {" + joint + ", " + joint + ", " + joint + "}}}";
  const aux::Path file = files.writeRobot(
    "robot", "{'component slots': {'arm': {'available components': {'x': " + arm + "}}}}", "{'arm': 'x'}");
  const auto load = [&] {
    manager->loadRobotConfiguration("new robot", file);
    return boost::dynamic_pointer_cast<Arm>(manager->findComponentSlot("new robot.arm")->getComponent());
  };
  const auto former = load();
  const cv::Mat home(cv::Vec3f(1, 2, 3));
  former->addInitialConfiguration("home", home);
  const auto joints = former->getParameterAs<aux::ObjectListParameterTemplate<dev::KinematicChain::Joint>>("joints");
  // The higher index goes first, as a removal moves the later joints forward. Of the angles 1, 2
  // and 3 just the last still has a joint, but loading the file again must return all three.
  for (const size_t removed : {1, 0})
    joints->removeObject(removed);
  EXPECT_EQ(0, cv::norm(load()->getInitialConfiguration("home"), home));
}

TEST_F(RobotManagerTest, keepsThePosturesOfAnArmWhileUsersMendItsFile)
{
  const std::string arm = "'arm': {'available components': {'x': {'test.Arm': {}}}}";
  // Writes the same file again with another type of motor and loads it, as if users had edited it
  // between two attempts.
  const auto loadWithMotor = [&](const std::string& type) {
    const std::string motor = "'motor': {'available components': {'x': {'" + type + "': {}}}}";
    manager->loadRobotConfiguration(
      "new robot",
      files.writeRobot("robot", "{'component slots': {" + arm + ", " + motor + "}}", "{'arm': 'x', 'motor': 'x'}"));
  };
  const auto present = [&] {
    return boost::dynamic_pointer_cast<Arm>(manager->findComponentSlot("new robot.arm")->getComponent());
  };
  loadWithMotor("test.Motor");
  present()->addInitialConfiguration("home", cv::Mat(1, 1, CV_32F, 1.f));
  events.clear();
  // The motor cannot be built, but the robot still has an arm, and the posture has to be in it.
  // The exception must not keep the signal from being sent.
  EXPECT_ANY_THROW(loadWithMotor("test.NoSuchMotor"));
  EXPECT_EQ(events, " changed new robot") << "Steps would look for the former arm.";
  EXPECT_TRUE(present()->hasInitialConfiguration("home"));
  loadWithMotor("test.Motor");
  EXPECT_TRUE(present()->hasInitialConfiguration("home"));
}

TEST_F(RobotManagerTest, tellsOfPosturesThatHaveLostTheirArm)
{
  const std::string path = writeRobot("robot", "x").toString();
  // The first robot stores its posture under the name that its arm has, the second under one that
  // no arm has. 'one without any' holds nothing but the zero posture, so its loss is not worth a
  // warning, and one is left in all.
  for (const std::string arm : {"arm of it", "its former name"})
    read("{'robot': {'name': '" + arm + "', 'configuration': '" + path + "', '" + arm
         + "': {'initial configurations': {'home': {'0': '1'}}}, 'one without any': {" + ZEROS + "}}}");
  ASSERT_EQ(log.warnings().size(), 1u);
  EXPECT_NE(log.warnings()[0].find("\"its former name\""), std::string::npos);
}

TEST_F(RobotManagerTest, writesTheFileThatARobotWasLoadedFromLast)
{
  const std::string file = writeRobot("robot", "x").toString(true);
  // addRobotName refuses a name with a dot, but a robot from an architecture must not get lost for
  // that reason. It becomes 'a_b' instead.
  read("{'robot': {'name': 'a.b', 'configuration': '" + file + "'}}");
  manager->removeRobot("new robot");
  EXPECT_EQ(written(),
            textOf(parse("{'robot': {'name': 'a_b', 'configuration': '" + file + "', 'arm of it': {" + ZEROS + "}}}")));

  // Choosing a template without loading one of its configurations does not change what the robot
  // was built from, so the text has to go on naming the file and no template.
  manager->setRobotTemplateName("a_b", "twoDArm"); // Its own file does not belong to this template.
  manager->renameRobot("a_b", "c");
  manager->setAutomaticallyConnect("c", true);
  EXPECT_EQ(written(), textOf(parse("{'robot': {'name': 'c', 'configuration': '" + file
                                    + "', 'automatic connect': 'true', 'arm of it': {" + ZEROS + "}}}")));
}

TEST_F(RobotManagerTest, findsTheFileOfARobotBesideAnArchitectureOfSomebodyElse)
{
  const aux::Path file = writeRobot("robot", "x");
  const QString closed = QFileInfo(QString::fromStdString(file.toString())).path() + "/closed";
  // The link points to its own name, so the system gives up on any path that leads through it.
  ASSERT_TRUE(QFile::link("closed", closed)); // Like a closed folder, it does not even tell whether the file exists.
  aux::setCurrentArchitectureFileName(file.toString() + " drives.json");
  for (const std::string& folder : {std::string("/home/colleague"), closed.toStdString()})
  {
    read("{'robot': {'name': 'r', 'configuration': 'absolute://" + folder + "/robot.json'}}");
    EXPECT_EQ(manager->getRobot("r")->listComponentSlots().size(), 2u) << folder;
    manager->removeRobot("r");
  }
  aux::setCurrentArchitectureFileName("");
}

TEST_F(RobotManagerTest, keepsWhatUsersChangeInTheParts)
{
  manager->addRobotName("r");
  const aux::Path file = writeRobot("robot", "x");
  manager->loadRobotConfiguration("r", file);
  const auto part = [&](const std::string& slot) { return manager->getRobot("r")->getComponent(slot); };
  const auto limits = [&] {
    return boost::dynamic_pointer_cast<dev::KinematicChain>(part("arm"))->getJoint(0)->angleLimits;
  };
  const std::string original = written();
  part("motor")->getParameterAs<aux::DoubleParameter>("gain")->setValue(3);
  limits()->setUpperLimit(.5);
  manager->getRobot("r")->getChannel("line")->getParameterAs<aux::StringParameter>("device path")->setValue("b");

  // Three kinds of changes go through the text: a parameter of a component, one of a joint inside
  // a component, and one of a channel. Writing again after reading has to give the same text.
  const std::string changed = written();
  manager->removeRobot("r");
  read(changed);
  EXPECT_EQ(boost::dynamic_pointer_cast<Motor>(part("motor"))->getGain(), 3);
  EXPECT_EQ(limits()->getUpperLimit(), .5);
  EXPECT_EQ(written(), changed);

  read(original); // as of the next architecture, which uses the same robot
  // The robot was still there with a limit of 0.5. The text just read mentions no change, so the
  // limit has to return to that of the file.
  EXPECT_EQ(limits()->getUpperLimit(), 2 * CV_PI);
  EXPECT_EQ(written(), original);
  read(changed);
  manager->loadRobotConfiguration("r", file);
  EXPECT_EQ(written(), original) << "begins anew";
  // Loading fails and leaves the robot without its arm. The change stored for that arm still has
  // to be written, or saving now would lose it.
  EXPECT_ANY_THROW(manager->loadRobotConfiguration("r", writeRobot("other", "y")));
  read(changed);
  EXPECT_NE(written().find("angle limits.upper limit':'0.5'"), std::string::npos) << "of the arm that is missing here";
}

TEST_F(RobotManagerTest, letsRenamedArmsFollowTheFileInAllElse)
{
  manager->loadRobotConfiguration("new robot", writeRobot("robot", "x"));
  manager->findComponentSlot("new robot.arm")->getComponent()->setName("left arm");
  const std::string architecture = written();
  EXPECT_NE(architecture.find("'name':'left arm'"), std::string::npos);
  manager->removeRobot("new robot");
  manager->renameRobot("new robot", "other");
  read(architecture);
  // Leaves just the robot that was read, so that the texts can be equal.
  manager->removeRobot("other");
  EXPECT_EQ(written(), architecture) << "such as the place where the arm is mounted";
}

TEST_F(RobotManagerTest, forgetsThePosturesThatUsersDeleteFromRenamedArms)
{
  read("{'robot': {'name': 'r', 'configuration': '" + writeRobot("robot", "x").toString() + "', " + POSTURES + "}}");
  const auto arm = [&] {
    return boost::dynamic_pointer_cast<Arm>(manager->findComponentSlot("r.arm")->getComponent());
  };
  // The posture was read under 'arm of it'. Once the arm has another name, an entry kept under the
  // former one would bring the deleted posture back.
  arm()->setName("left arm");
  arm()->deleteInitialConfiguration("home");
  const std::string architecture = written();
  manager->removeRobot("r");
  read(architecture);
  EXPECT_EQ(arm()->getInitialConfigurationNames(), Names{"zeros"});
}

TEST_F(RobotManagerTest, letsJointsThatUsersHaveChangedFollowTheFileInAllElse)
{
  // Overwrites the same file each time, so the path in the saved architecture leads to the new
  // joints.
  const auto writeArm = [&](const std::string& joints) {
    return files.writeRobot("changing",
                            "{'component slots': {'arm': {'available components': {'x': {'test.Arm': "
                            "{'joints': {"
                              + joints + "}}}}}}}",
                            "{'arm': 'x'}");
  };
  // The height marks a joint: joint(2) lies at z = 2 and has limits of -2 and 3. The checks below
  // can thus tell which joint of the file they have found.
  const auto joint = [](double height) {
    return "'lirka.dev.KinematicChain.Joint': {'position': [0, 0, " + std::to_string(height)
           + "], 'axis': [0, 0, 1], 'angle limits': {'lower limit': " + std::to_string(-height)
           + ", 'upper limit': 3}}";
  };
  const auto find = [&](unsigned int index) {
    return boost::dynamic_pointer_cast<dev::KinematicChain>(manager->getRobot("r")->getComponent("arm"))
      ->getJoint(index);
  };
  manager->addRobotName("r");
  manager->loadRobotConfiguration("r", writeArm(joint(0) + ", " + joint(1)));
  find(1)->angleLimits->setUpperLimit(.5);
  boost::dynamic_pointer_cast<Arm>(manager->getRobot("r")->getComponent("arm"))
    ->addInitialConfiguration("home", cv::Mat(2, 1, CV_32F, .25f));
  const std::string architecture = written();
  // Comes after saving, so the architecture holds a changed limit for joint 1 alone.
  find(0)->angleLimits->setLowerLimit(-.5);
  const auto present = find(0);
  const dev::RobotPtr robot = manager->getRobot("r");
  robot->readChangedParameters(robot->listChangedParameters());
  EXPECT_EQ(find(0), present) << "An arm at work must not get other joints.";

  manager->removeRobot("r");
  // No joint of this file lies at height 1, so the change goes to the one with the same index. It
  // gets the upper limit of 0.5, while its height of 2 and its lower limit of -2 come from the
  // file.
  writeArm(joint(0.25) + ", " + joint(2) + ", " + joint(3));
  read(architecture);
  EXPECT_EQ(find(0)->position->getValue().back(), 0.25);
  EXPECT_EQ(find(1)->position->getValue().back(), 2);
  EXPECT_EQ(find(1)->angleLimits->getUpperLimit(), .5);
  EXPECT_EQ(find(1)->angleLimits->getLowerLimit(), -2);
  EXPECT_EQ(find(2)->position->getValue().back(), 3);

  manager->removeRobot("r");
  // The joint at height 1 is there again, but with the index 2. The change has to follow it, and
  // the new joint at index 1 keeps the limit of 3 from the file.
  writeArm(joint(0) + ", " + joint(0.5) + ", " + joint(1));
  read(architecture);
  EXPECT_EQ(find(1)->angleLimits->getUpperLimit(), 3) << "Somebody has put this one between the others.";
  EXPECT_EQ(find(2)->angleLimits->getUpperLimit(), .5);
  // Without the entry about the originals there is nothing to recognize the joint by, so with the
  // same file the 0.5 now goes to index 1.
  Node ofFormerVersion = parse(architecture);
  for (auto& robotEntry : ofFormerVersion)
    if (robotEntry.second.count("changed parameters"))
      robotEntry.second.get_child("changed parameters").erase("originals of components");
  manager->removeRobot("r");
  manager->readRobotConfigurations(ofFormerVersion);
  EXPECT_EQ(find(1)->angleLimits->getUpperLimit(), .5) << "Such files tell only its number.";

  manager->removeRobot("r");
  // With one joint left, the changed limit of the second joint and its angle in "home" have no
  // place. Both still have to be written as they were read.
  writeArm(joint(4));
  read(architecture);
  EXPECT_EQ(find(0)->position->getValue().back(), 4);
  EXPECT_EQ(written(), architecture) << "The file may get the joint back.";
}

TEST_F(RobotManagerTest, saysWhatIsNotKnownOfARobot)
{
  EXPECT_THROW(manager->getRobotTemplateName("new robot"), dev::TemplateNotFoundException);
  EXPECT_THROW(manager->getRobotTemplateConfigurationName("new robot"), dev::NoTemplateLoadedException);
  EXPECT_THROW(manager->getRobotTemplateConfiguration("new robot"), dev::NoTemplateConfigurationLoadedException);
  EXPECT_FALSE(manager->isAutomaticallyConnecting("new robot"));
  EXPECT_EQ(manager->getRobotTemplateName("new robot"), "");
  manager->setRobotTemplateName("new robot", "epuck");
  // Catches the exception by hand because its message is checked too. ADD_FAILURE reports a call
  // that returns normally.
  try
  {
    manager->loadRobotTemplateConfiguration("new robot", "simulator");
    ADD_FAILURE();
  }
  catch (const dev::TemplateNotFoundException& error)
  {
    EXPECT_EQ(error.getMessage(), "Configuration does not exist: simulator for robot: new robot");
  }
}

// What comes with the system

TEST_F(RobotManagerTest, bringsCompleteRobots)
{
  const Names names{"epuck", "khepera", "twoDArm", "varto", "youbot"};
  for (const std::string& name : names)
  {
    SCOPED_TRACE(name);
    const dev::RobotManager::Template& robotTemplate = manager->getTemplate(name);
    // An image that cannot be read has the size 0 x 0, so a wrong path is found here too.
    EXPECT_EQ(QImage(QString::fromStdString(robotTemplate.getIconPath())).size(), QSize(256, 256));
    manager->setRobotTemplateName("new robot", name);
    // All templates go into the same robot one after another, so each has to replace the parts of
    // the one before.
    manager->loadRobotTemplateConfiguration("new robot", robotTemplate.getConfigurationNames().front());
    const dev::RobotPtr robot = manager->getRobot("new robot");
    // Without any slot the checks after this one would have nothing to look at and would pass.
    EXPECT_FALSE(robot->listComponentSlots().empty());
    EXPECT_EQ(robot->getPresentComponents().size(), robot->listComponentSlots().size());
    for (const std::string& slot : robot->listComponentSlots())
      EXPECT_TRUE(QFile::exists(robot->getComponentSlot(slot)->getIconPath())) << slot;
  }
  EXPECT_TRUE(log.errors().empty());
  EXPECT_TRUE(log.warnings().empty());
}
