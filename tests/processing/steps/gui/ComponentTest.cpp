/*
 * Checks that the editor of a step's subset parameter follows the component the step is connected
 * to: disabled without one, then offering that component's subsets. The component class defined
 * here is registered under a type name, by which the robot configuration in the test creates it.
 */
#include "devices/Component.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "tests/processing/RobotSet.h"

#include <QApplication>
#include <QComboBox>

using namespace lirka;
using namespace lirka::test;

namespace
{
class Gripper : public dev::Component
{
public:
  Gripper()
  {
    installCommandType(1, "force");
    defineUserSelectableCommandTypeSubset("gentle");
    addCommandTypeToUserSelectableCommandTypeSubset("gentle", 1);
  }
  // Called in this destructor because the brake overrides are out of reach once the base class is
  // being destroyed.
  ~Gripper() override { prepareComponentDestructAbsolutelyRequired(); }

private:
  bool applyBrakeSlowlyController() override { return true; }
  bool applyBrakeNowController() override { return true; }
};
const bool isRegistered =
  aux::Singleton<dev::ComponentFactory>::getInstance()->registerType<boost::shared_ptr<Gripper>>("test.Gripper");
}

TEST(ComponentTest, offersTheCommandSubsetsOfTheComponent)
{
  const RobotSet robot{{"gripper", "'test.Gripper': {}"}, {"base", VEHICLE}};
  StepTester step("lirka.processing.steps.Component");
  const auto subset = step->getParameterAs<aux::StringParameter>("Command Subset");
  QWidget pane;
  proc::aux::gui::makeEditorFor(subset, false, &pane);
  auto* const box = pane.findChild<QComboBox*>();
  ASSERT_TRUE(box);
  EXPECT_FALSE(box->isEnabled());

  step.set("component", "r.gripper");
  // The editor changes only while this thread handles its events, so the condition does that at
  // each try.
  EXPECT_TRUE(waitFor([&] {
    QCoreApplication::processEvents();
    return box->isEnabled() && box->count() == 2;
  }));
  EXPECT_EQ("all", box->currentText());
  const auto choose = [&](int index) {
    box->setCurrentIndex(index);
    // Qt emits this signal only for choices of the user, not for setCurrentIndex.
    Q_EMIT box->activated(index);
    return aux::lockedValue(subset);
  };
  EXPECT_EQ("gentle", choose(1));
  // The entry "all" is stored as an empty text.
  EXPECT_EQ("", choose(0));
}
