/*
 * Checks the badge that a DeviceQualityDecoration draws on an item: white while the component does
 * not communicate, coloured once it does, with the quality of commands in its tool tip.
 */
#include "processing/gui/DeviceQualityDecoration.h"

#include "processing/steps/Component.h"
#include "tests/processing/RobotSet.h"
#include "tests/waitWithEvents.h"

#include <QGraphicsScene>
#include <QGraphicsSvgItem>

using namespace lirka;
using namespace lirka::test;

TEST(DeviceQualityDecorationTest, tellsWhetherTheComponentCommunicatesAndHowWell)
{
  RobotSet robot{{"base", VEHICLE}};
  StepTester step("lirka.processing.steps.Component");
  QGraphicsScene scene;
  QGraphicsItem* const item = scene.addRect(0, 0, 124, 40);
  const proc::gui::DeviceQualityDecoration badge(item, step.as<proc::steps::Component>());
  const auto* const shown = dynamic_cast<QGraphicsRectItem*>(item->childItems().first());
  // Waits, as the badge follows its component while events are handled. The one child is part of
  // the condition, so that renewed symbols do not pile up.
  const auto hasColor = [&](const QColor& color) {
    return waitWithEvents([&] { return shown->brush().color() == color && shown->childItems().size() == 1; });
  };
  EXPECT_TRUE(hasColor(Qt::white));
  step.set("component", "r.base");
  const auto component = robot.start("base");
  EXPECT_TRUE(hasColor(QColor(222, 10, 244)));
  step->callOnStart();
  EXPECT_TRUE(waitWithEvents([&] { return shown->toolTip().contains("<td>command quality:</td><td>100%</td>"); }));
  component->stopCommunication();
  EXPECT_TRUE(hasColor(Qt::white));
  // Now the step's component is another one than at the start.
  robot.load({{"base", VEHICLE}}, true);
  EXPECT_NO_THROW(proc::gui::DeviceQualityDecoration(item, step.as<proc::steps::Component>()));
}
