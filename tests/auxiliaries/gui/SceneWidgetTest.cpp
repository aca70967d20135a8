/*
 * Operates the controls that edit a scene's objects and frames, and reads the results back from
 * the objects. Each test builds the model first, hands it to a widget as a shared pointer and then
 * changes one side to see whether the other follows. The widgets are never shown: controls are
 * looked up by type, name or position and set from code, and signals that typing or pressing would
 * cause are emitted by hand.
 */
#include "auxiliaries/gui/SceneWidget.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/Prism.h"
#include "auxiliaries/gl/Scene.h"
#include "auxiliaries/gl/Torus.h"
#include "auxiliaries/gui/LocalCoordinateFrameWidget.h"
#include "auxiliaries/gui/ObjectVisualizationWidget.h"
#include "tests/waitFor.h"

#include <QApplication>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace lirka::aux::gui;

namespace
{
boost::shared_ptr<LocalCoordinateFrame> frame(const char* name = "")
{
  const auto made = boost::make_shared<LocalCoordinateFrame>();
  made->setName(name);
  return made;
}

// Searches all descendants and takes the first match, of any name if none is given. The control
// must exist, since the result is dereferenced.
template<class Control> Control& find(QWidget& widget, const char* name = nullptr)
{
  return *widget.findChild<Control*>(name);
}

// The names come in the order of this list, not in that of the layout, so expected lists must
// follow it.
QStringList enabledSizes(SceneWidget& widget)
{
  QStringList names;
  for (const char* name : {"length", "width", "height", "radius", "thickness"})
    if (find<QDoubleSpinBox>(widget, name).isEnabled())
      names << name;
  return names;
}
}

TEST(SceneWidgetTest, editsTheSizesThatAnObjectHas)
{
  const auto scene = boost::make_shared<gl::Scene>();
  SceneWidget widget(scene);
  auto& choice = find<QComboBox>(widget);
  EXPECT_FALSE(choice.isEnabled());
  EXPECT_TRUE(enabledSizes(widget).empty());
  EXPECT_FALSE(find<ObjectVisualizationWidget>(widget).isEnabled());

  const auto prism = boost::make_shared<gl::Prism>(frame("prism"), .4, .4, 1, 0, 0);
  const auto torus = boost::make_shared<gl::Torus>(frame("ring"), .05, .2, 1, 0, 0);
  scene->addObjectVisualization(prism);
  scene->addObjectVisualization(torus);
  EXPECT_TRUE(enabledSizes(widget).empty()) << "Prisms keep their sizes.";
  choice.setCurrentText("ring");
  EXPECT_EQ(QStringList({"radius", "thickness"}), enabledSizes(widget));
  // Choosing an object fills the boxes, and a box moves a value outside its range to its limit.
  // That limit must not be written back to the torus.
  EXPECT_EQ(.05, torus->radius()) << "It is smaller than the box can show.";
  find<QDoubleSpinBox>(widget, "thickness").setValue(.3);
  EXPECT_EQ(.3, torus->thickness());
  // Editing one size must not write the others, or the radius would now take the limit of its box.
  EXPECT_EQ(.05, torus->radius());

  // The scene changes in another thread, so the widget catches up only when this thread handles
  // its events.
  std::thread([&] { scene->deleteObjectVisualizationPtr(prism); }).join();
  QCoreApplication::processEvents();
  EXPECT_EQ(1, choice.count());
  EXPECT_EQ("ring", choice.currentText()) << "What is edited stays selected.";
  find<QPushButton>(widget).click();
  EXPECT_TRUE(scene->isEmpty());
  EXPECT_FALSE(choice.isEnabled());
  // Only this test still holds the torus: neither the scene nor the widget may keep a deleted
  // object alive.
  EXPECT_EQ(1, torus.use_count());
}

TEST(SceneWidgetTest, editsHowAnObjectIsDrawn)
{
  const auto torus = boost::make_shared<gl::Torus>(frame(), .4, .2, 1, .5, 0);
  torus->setAxisLength(.15);
  ObjectVisualizationWidget widget(torus);
  auto& axisLength = find<QLineEdit>(widget);
  // Qt emits this also when the focus merely leaves the field, so an untouched text must not
  // overwrite the length.
  Q_EMIT axisLength.editingFinished();
  EXPECT_EQ(.15, torus->getAxisLength()) << "Nobody has edited it.";
  axisLength.setText("0.25");
  // setText clears the modified flag, which typing would set.
  axisLength.setModified(true);
  Q_EMIT axisLength.editingFinished();
  EXPECT_EQ(.25, torus->getAxisLength());
  // The third box is the one for blue. Green must keep its .5.
  widget.findChildren<QDoubleSpinBox*>()[2]->setValue(.75);
  EXPECT_EQ(.75, torus->getColorB());
  EXPECT_EQ(.5, torus->getColorG());
}

TEST(SceneWidgetTest, movesAFrameAlongOneAxisAtATime)
{
  const auto moved = frame();
  moved->setTranslation(std::vector<float>{14, .123f, 0});
  LocalCoordinateFrameWidget widget(moved);
  const auto boxes = widget.findChildren<QDoubleSpinBox*>();
  boxes[2]->setValue(.5);
  // The fourth column holds the translation. Only z was edited, so x and y must keep their exact
  // values instead of being read back from their boxes.
  EXPECT_EQ(cv::Vec3f(14, .123f, .5), cv::Vec3f(cv::Mat(moved->getTransformation().col(3).rowRange(0, 3))));

  // This is the text field inside the spin box for x.
  auto& text = find<QLineEdit>(*boxes[0]);
  // A lone minus is the start of a number. The update must not replace it by the new x, while the
  // box for y takes over its 2.
  text.setText("-");
  moved->setTranslation(std::vector<float>{1, 2, 3});
  widget.update();
  EXPECT_EQ("-", text.text()) << "The user is still typing.";
  EXPECT_EQ(2, boxes[1]->value());

  Q_EMIT widget.findChildren<QPushButton*>()[5]->pressed();
  // For a turn about z by the angle a, element (1, 0) of the matrix is sin(a), so one press turns
  // the unrotated frame by .02 radians.
  EXPECT_NEAR(std::sin(.02), moved->getTransformation().at<float>(1, 0), 1e-6) << "The last button turns about z.";
  boost::dynamic_pointer_cast<UIntParameter>(widget.getParameter("decimals"))->setValue(4);
  EXPECT_EQ(4, boxes[0]->decimals());
}
