/*
 * Checks a parameter that refers to a component by the path of its slot, such as r.arm for the
 * slot arm of the robot r. The fixture writes small robot files, loads them through the
 * RobotManager singleton and hands paths to the parameter as configuration nodes. The manager
 * outlives a single test, so the tests remove the robots that they have added. A path that leads
 * nowhere yet is looked up again when the manager says that its configuration has changed.
 */
#include "devices/ComponentParameter.h"

#include "devices/ComponentSlot.h"
#include "devices/RobotManager.h"
#include "tests/LogRecorder.h"
#include "tests/devices/RobotFiles.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace robots;

namespace
{
class ComponentParameterTest : public testing::Test
{
protected:
  ComponentParameterTest()
  {
    QObject::connect(parameter.get(), &aux::Parameter::valueChanged, [this] { ++changes; });
    // This robot stays in the singleton, so the manager is not left empty when a test removes its
    // own.
    if (manager->getRobotNames().empty())
      manager->addRobotName("other");
  }

  void addRobot(const std::string& name)
  {
    manager->addRobotName(name);
    load(name);
  }
  void load(const std::string& name)
  {
    // The first text offers test.Arm as x in the slot arm, and the second one selects x.
    manager->loadRobotConfiguration(
      name, files.writeRobot("robot", "{'component slots': {'arm': {'available components': {'x': {'test.Arm': {}}}}}}",
                             "{'arm': 'x'}"));
  }
  void read(const std::string& path) { parameter->readFromNode(aux::ConfigurationNode(path)); }
  std::string written()
  {
    aux::ConfigurationNode node;
    parameter->writeToNode(node);
    return node.get<std::string>("component");
  }

  LogRecorder log;
  const Files files;
  const boost::shared_ptr<dev::RobotManager> manager = aux::Singleton<dev::RobotManager>::getInstance();
  aux::NamedConfigurable step;
  // Declared after step, whose address it takes, so that its reference is given up before step is
  // destroyed.
  const boost::intrusive_ptr<dev::ComponentParameter> parameter{new dev::ComponentParameter(&step, "component")};
  int changes = 0;
};
}

TEST_F(ComponentParameterTest, givesTheComponentThatItNames)
{
  addRobot("r");
  EXPECT_FALSE(parameter->getValue());
  EXPECT_THROW(parameter->getStringRepresentation(), dev::NoComponentSelectedException);
  read("r.arm");
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(parameter->getValue(), manager->getRobot("r")->getComponent("arm"));
  EXPECT_EQ(parameter->getStringRepresentation(), "r.arm");
  aux::ConfigurationNode xml;
  parameter->writeToNodeXML(xml);
  EXPECT_EQ(xml.get<std::string>("Component"), "r.arm");

  // A path without a slot and a slot that the robot lacks are both refused, and the former value
  // stays in force.
  EXPECT_THROW(read("r"), dev::InvalidComponentPathException);
  EXPECT_THROW(parameter->setValue("r.leg"), dev::ResourceNotAvailableException);
  EXPECT_EQ(written(), "r.arm");
  read("");
  EXPECT_FALSE(parameter->hasComponentSlot());
  EXPECT_EQ(written(), "");
  manager->removeRobot("r");
}

TEST_F(ComponentParameterTest, keepsTheNameOfAComponentThatComesLater)
{
  read("later.arm");
  // The path is kept as text, so writing the configuration again does not lose it.
  EXPECT_EQ(written(), "later.arm");
  read("later.arm");
  EXPECT_EQ(log.warnings().size(), 1u); // once for all steps
  manager->emitConfigurationChanged();
  EXPECT_EQ(log.warnings().size(), 2u);
  EXPECT_FALSE(parameter->getValue());

  addRobot("later");
  manager->emitConfigurationChanged();
  EXPECT_TRUE(parameter->getValue());
  manager->removeRobot("later");
  EXPECT_FALSE(parameter->hasComponentSlot());
  EXPECT_EQ(written(), "later.arm");

  addRobot("new robot 2");
  // A robot that takes over the awaited name serves as well as one that was added under it.
  manager->renameRobot("new robot 2", "later");
  EXPECT_TRUE(parameter->getValue());
  manager->removeRobot("later");
}

TEST_F(ComponentParameterTest, followsItsRobot)
{
  addRobot("r");
  parameter->setValue(manager->findComponentSlot("r.arm"));
  manager->renameRobot("r", "s");
  load("s"); // makes new slots
  EXPECT_FALSE(parameter->hasComponentSlot());
  // The path has followed the new name although the slot behind it is gone. The next change signal
  // finds the new slot by this path.
  EXPECT_EQ(written(), "s.arm");
  manager->emitConfigurationChanged();
  EXPECT_EQ(parameter->getValue(), manager->getRobot("s")->getComponent("arm"));

  read("r.arm"); // as a step that was deleted before
  EXPECT_EQ(written(), "s.arm");

  parameter->makeDefault(); // Nothing may bring back what the user has taken away.
  manager->emitConfigurationChanged();
  EXPECT_FALSE(parameter->hasComponentSlot());
  manager->removeRobot("s");
}
