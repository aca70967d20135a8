/*
 * Acts on a scene as users do, by mouse, keys, menus and undo commands, and checks that the
 * architecture, the items that show it, the undo history and the written files agree. A typical
 * test changes something, compares, calls undo and redo on the stack of the fixture, and compares
 * again. Elements change their paths when they move between groups, and undo may bring them back
 * as other objects, so lookups by path are repeated after edits instead of keeping pointers.
 * SceneTest adds nested groups and containers that show a group a second time, while
 * HiddenElementsTest puts steps between the source and the sum that vanish into a common line.
 * Files go to temporary folders, and dialogs that would block are answered by timers.
 */
#include "processing/gui/Scene.h"

#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/partOf.h"
#include "devices/ComponentParameter.h"
#include "processing/ExternalData.h"
#include "processing/GroupDeclaration.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/exceptions.h"
#include "processing/gui/AutoPositionStepsDialog.h"
#include "processing/gui/ConnectableIconView.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/ElementTab.h"
#include "processing/gui/FindDialog.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/GroupWidget.h"
#include "processing/gui/MissingStepItem.h"
#include "processing/gui/ResizeHandle.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/copySelection.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/missingSteps.h"
#include "processing/undoRedo/commands/ChangeConnectable.h"
#include "processing/undoRedo/commands/ChangeConnectors.h"
#include "processing/undoRedo/commands/ChangeLook.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"
#include "processing/undoRedo/commands/CreateDeleteConnection.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"
#include "processing/undoRedo/commands/MoveElement.h"
#include "processing/undoRedo/commands/Paste.h"
#include "tests/processing/RobotSet.h"
#include "tests/processing/groups.h"
#include "tests/processing/gui/SceneFixture.h"
#include "tests/waitWithEvents.h"

#include <QCheckBox>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QFileDialog>
#include <QGraphicsDropShadowEffect>
#include <QGraphicsProxyWidget>
#include <QGraphicsSceneDragDropEvent>
#include <QGraphicsTextItem>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QScrollBar>
#include <QStyleOptionGraphicsItem>
#include <QSvgRenderer>
#include <QTemporaryDir>
#include <QTextDocumentFragment>
#include <QTimer>
#include <QToolTip>
#include <boost/property_tree/json_parser.hpp>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::proc;

// Adds what many tests need beyond the two steps of the fixture: a group with contents, and a
// container, which shows a group in a scene and view of its own inside the main scene.
class SceneTest : public SceneFixture
{
protected:
  /// Named "inner", with a sum that is named "other".
  GroupPtr createInnerGroup() const
  {
    // The root group keeps the new one; the pointer is returned for convenience. The place of the
    // group is left to the scene, so tests that depend on it set it themselves.
    root()->create("lirka.processing.Group", "inner");
    const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
    inner->create("lirka.processing.steps.Sum", "other");
    return inner;
  }
  gui::GroupContainerItem* openContainer(const std::string& groupPath) const
  {
    // The path must name a group, or the cast yields null. The scene owns the container once it is
    // added; a test may still delete it to close it, since Qt items leave their scene when they
    // are destroyed.
    auto* const container = new gui::GroupContainerItem(dynamic_cast<gui::Group*>(item(groupPath)));
    scene()->addItem(container);
    return container;
  }
};

// All edits here are made in the architecture itself, without a command, so the scene has to
// follow by what the architecture reports. When the sum moves into the group, the line that
// crosses the border is led through a connector. The source therefore still has one line, and
// loses it when the group goes together with that connector.
TEST_F(SceneTest, followsTheArchitecture)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  ASSERT_TRUE(output()->hasGuiConnectionTo(input()));
  // Earlier steps may have logged something, so the whole list is compared before and after
  // instead of expecting an empty one.
  const std::vector<std::string> warnings = log.warnings();
  root()->create("lirka.processing.Group", "inner");
  EXPECT_EQ(warnings, log.warnings());
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  inner->add(std::list<ElementPtr>{root()->getElement(GroupPath("sum"))});
  ASSERT_TRUE(item("inner.sum"));
  EXPECT_EQ(item("inner"), item("inner.sum")->parentItem());
  EXPECT_EQ(1, output()->getNumberOfConnections()) << "to the new connector of the group";
  root()->remove(inner);
  EXPECT_EQ(nullptr, scene()->getElementByFullPath("inner"));
  EXPECT_EQ(0, output()->getNumberOfConnections());
}

// The first looped step brings the default thread into being. Once users have deleted it, that
// step has no thread, and creating another looped step through a command makes the thread anew for
// both. The first undo takes the new step and the thread away, the second one takes back the
// deletion, which must also drive the first step again.
TEST_F(SceneTest, drivesAllLoopedStepsAgainAfterUsersHaveDeletedTheDefaultThread)
{
  root()->create("lirka.processing.steps.NoopLooped", "first");
  gui::Element* const thread = scene()->getElementByFullPath("default thread");
  ASSERT_TRUE(thread);
  thread->setSelected(true);
  scene()->deleteSelectedElements(true);
  EXPECT_FALSE(root()->contains("default thread"));
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteElement>("lirka.processing.steps.NoopLooped", root(),
                                                                           scene(), QPointF(300, 300)));
  EXPECT_TRUE(root()->getElementAs<Triggerable>(GroupPath("first"))->getLoopedTrigger());
  stack.undo();
  EXPECT_FALSE(root()->contains("default thread"));
  stack.undo();
  EXPECT_TRUE(root()->getElementAs<Triggerable>(GroupPath("first"))->getLoopedTrigger());
}

// Goes through the whole life of a line: drawn from output to input, taken back, redone, and
// pulled off by dragging its end to an empty place. Both sides are checked, the connections of the
// root group and the lines of the slot item, since each could be updated without the other.
TEST_F(SceneTest, drawsLinesWithTheMouseAndTakesThemBack)
{
  int changes = 0;
  // As the context of the connection below, this object ends it when it is destroyed. It is
  // declared after the counter and so goes first, which keeps the lambda from writing to a counter
  // that no longer exists while the fixture is torn down.
  const QObject untilTheEnd; // of this test, which the scene outlives
  QObject::connect(scene(), &gui::Scene::sceneChanged, &untilTheEnd, [&] { ++changes; });
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  EXPECT_EQ(1, root()->getDataConnections().size());
  EXPECT_TRUE(output()->hasGuiConnectionTo(input()));
  EXPECT_GT(changes, 0);
  stack.undo();
  EXPECT_TRUE(root()->getDataConnections().empty());
  EXPECT_EQ(0, output()->getNumberOfConnections());
  stack.redo();
  EXPECT_EQ(1, root()->getDataConnections().size());
  drag(input()->getConnectionAnchorInScene(), QPointF(500, 400)); // pulls the line off
  EXPECT_TRUE(root()->getDataConnections().empty());
}

TEST_F(SceneTest, saysWhyALineIsInvalid)
{
  root()->create("lirka.processing.steps.MatrixTypeConverter", "pixels");
  root()->create("lirka.processing.SubtractElementwise", "difference");
  boost::dynamic_pointer_cast<lirka::aux::EnumParameter>(
    root()->getElement(GroupPath("pixels"))->getParameter("target type"))
    ->setValue(CV_8U);
  root()->connectSlots("source.Gauss input", "pixels.matrix");
  root()->connectSlots("pixels.converted matrix", "difference.minuend");
  gui::DataSlotItem& minuend = *item("difference")->getSlotItems(DataRole::INPUT).at("minuend");
  const auto explanation = [&] { return QString::fromStdString(minuend.getSlot()->getValidityInfo()); };
  // The explanation may come only after events have been handled, so the test waits for it. A
  // quotation mark in the text serves as the sign that it is there.
  ASSERT_TRUE(waitWithEvents([&] { return explanation().contains('"'); }));
  // Qt shows a tip as HTML only when it looks like some.
  const auto shown = [&] {
    const QString tip = minuend.getConnections().front()->toolTip();
    return Qt::mightBeRichText(tip) ? QTextDocumentFragment::fromHtml(tip).toPlainText() : tip;
  };
  EXPECT_TRUE(waitWithEvents([&] { return shown() == explanation(); })) << shown().toStdString();
}

TEST_F(SceneTest, letsGoOfAStepThatHasJustStartedOnAThread)
{
  root()->create("lirka.processing.steps.NoopLooped", "looped");
  // Held weakly, since the test asks who else still holds the step. The thread is joined before
  // the step is removed, and no events are processed in between, so whatever the calls have queued
  // for the scene is still waiting when the step must have ended.
  const boost::weak_ptr<Triggerable> step = root()->getElementAs<Triggerable>(GroupPath("looped"));
  std::thread([&] {
    step.lock()->callOnStart();
    step.lock()->callOnStop();
  }).join();
  root()->remove(root()->getElement(GroupPath("looped")));
  EXPECT_TRUE(step.expired()) << "An event that nobody handles any more would end it at a bad time.";
}

// A deactivated line passes no data, but it still takes up the input of the gain, which has room
// for one line. Drawing a second line from the other source must therefore fail, and after
// reactivation the input must hold the data of the first source again.
TEST_F(SceneTest, keepsThePlaceOfADeactivatedLine)
{
  root()->create("lirka.processing.StaticGain", "gain");
  root()->create("lirka.processing.sources.GaussInput", "other");
  item("gain")->setPos(300, 0);
  item("other")->setPos(300, 200);
  auto* const target = item("gain")->getSlotItems(DataRole::INPUT).begin()->second;
  const auto* const other = item("other")->getSlotItems(DataRole::OUTPUT).begin()->second;
  drag(output()->getConnectionAnchorInScene(), target->getConnectionAnchorInScene());
  ASSERT_EQ(1, target->getNumberOfConnections());
  target->getConnections().front()->setActivated(false);
  drag(other->sceneBoundingRect().center(), target->getConnectionAnchorInScene());
  EXPECT_EQ(1, root()->getDataConnections().size()) << "This input takes only one.";
  target->getConnections().front()->setActivated(true);
  EXPECT_EQ(output()->getSlot()->getData(), target->getSlot()->getData());
}

// Changing the path makes the reader put out another buffer, and outputs hand new data on to the
// inputs behind them. That must not get past a deactivated line, so the input stays empty.
// Reactivating has to pass on the buffer chosen meanwhile, that of the second field, and not the
// one from before.
TEST_F(SceneTest, passesNothingThroughADeactivatedLine)
{
  for (const std::string name : {"first", "second"})
    root()->create("lirka.dynamics.NeuralField", name);
  root()->create("lirka.processing.steps.BufferReader", "reader");
  const auto path = root()->getElement(GroupPath("reader"))->getParameterAs<lirka::aux::StringParameter>("buffer path");
  path->setValue("first.activation");
  root()->connectSlots("reader.buffer value", "sum." + input()->getName());
  gui::Connection& line = *input()->getConnections().front();
  line.setActivated(false);
  path->setValue("second.activation");
  EXPECT_EQ(nullptr, input()->getSlot()->getData()) << "The reader has got another output.";
  line.setActivated(true);
  EXPECT_EQ(root()->getElementAs<Connectable>(GroupPath("second"))->getBuffer("activation"),
            input()->getSlot()->getData());
}

TEST_F(SceneTest, keepsALineDeactivatedWhoseStepsMoveIntoAGroup) // else it would pass something again, or look so
{
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 300);
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  output()->getConnections().front()->setActivated(false);
  const ConstElementPtr sum = root()->getElement(GroupPath("sum"));
  // Looks for the sum by its element and not by a path, since the path is "sum" or "inner.sum"
  // depending on the step of the test. Three things must hold wherever it lies: it has one line,
  // the line is deactivated, and its input has no data.
  const auto expectNothingPasses = [&](const std::string& moved) {
    const auto* const receiver = dynamic_cast<gui::Connectable*>(scene()->getGraphicsItemFor(sum));
    gui::DataSlotItem& target = *receiver->getSlotItems(DataRole::INPUT).begin()->second;
    ASSERT_EQ(1, target.getNumberOfConnections()) << moved;
    EXPECT_FALSE(target.getConnections().front()->isActivated()) << moved;
    EXPECT_FALSE(target.getSlot()->getData()) << moved;
  };
  // Selects the named steps, takes hold of the first and drops it at (50, 50) inside the group,
  // which takes the others along. The former selection is cleared first, or steps from the round
  // before would move too.
  const auto moveIn = [&](const std::vector<std::string>& moved) {
    scene()->selectNone();
    for (const std::string& name : moved)
      item(name)->setSelected(true);
    drag(item(moved.front())->sceneBoundingRect().center(), item("inner")->mapToScene(50, 50));
    ASSERT_TRUE(item("inner." + moved.front()));
  };
  // The three cases differ in what becomes of the line. With both steps moved it lies inside the
  // group; with one of them it crosses the border and is split at a connector. Undo has to join it
  // again, still deactivated.
  for (const std::vector<std::string>& moved :
       std::vector<std::vector<std::string>>{{"source", "sum"}, {"source"}, {"sum"}})
  {
    moveIn(moved);
    expectNothingPasses(moved.back() + " in the group");
    stack.undo();
    expectNothingPasses(moved.back() + " outside again");
  }
  // Here the line is split first, and only its outer part up to the border is deactivated. When
  // the source follows the sum into the group, the two parts become one line, which must then
  // count as deactivated.
  output()->getConnections().front()->setActivated(true);
  moveIn({"sum"});
  output()->getConnections().front()->setActivated(false); // up to the border
  moveIn({"source"});
  expectNothingPasses("source after sum");
}

TEST_F(SceneTest, deactivatesNoLineBehindADeactivatedOneWhoseTargetMovesAndComesBack)
{
  const GroupPtr inner = createInnerGroup(); // It is the first that the scene looks at.
  for (const std::string name : {"outer", "elsewhere"})
    root()->create("lirka.processing.Group", name);
  root()->getElementAs<Group>(GroupPath("outer"))->add(std::list<ElementPtr>{inner});
  item("outer")->setPos(0, 300);
  item("elsewhere")->setPos(600, 300);
  const auto target = [this] { return item("outer.inner.other")->getSlotItems(DataRole::INPUT).begin()->second; };
  // The last argument decides whether a group named "connector" is put into the line, as tests
  // further below ask for. Here the source is connected straight to a step two groups deep, so the
  // line consists of three parts: up to "outer", on to "inner", and from there to the sum.
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(output(), target(), true, false));
  // Picks the line that ends at the given item, in case others in its list begin there. Null if
  // there is none.
  const auto lineTo = [](gui::GraphicsBase& end) {
    gui::Connection* found = nullptr;
    for (gui::Connection* line : end.getConnections())
      found = line->getTarget() == &end ? line : found;
    return found;
  };
  const auto lineIntoInner = [&] {
    return lineTo(*item("outer.inner")->getSlotItems(DataRole::INPUT).begin()->second);
  };
  // The middle one of the three parts is deactivated. Moving the group away and back leads the
  // line anew, and afterwards this part alone may be deactivated; the one behind it, inside the
  // group, has to stay active.
  lineIntoInner()->setActivated(false);
  gui::GraphicsBase* const moved = item("outer.inner");
  undoRedo::push(std::make_unique<undoRedo::commands::MoveElement>(
    std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{moved, moved->pos()}},
    root()->getElementAs<Group>(GroupPath("elsewhere")), scene()));
  stack.undo();
  EXPECT_FALSE(lineIntoInner()->isActivated());
  EXPECT_TRUE(lineTo(*target())->isActivated());
}

// The line leads from a sum two groups deep to the sum in the root group, and its first part is
// deactivated. When the source moves up by one group, the inner border no longer lies in its way.
// The part that now begins at the source must be deactivated, and the part that enters the target
// still active.
TEST_F(SceneTest, deactivatesNoLineBehindADeactivatedOneWhoseSourceMoves)
{
  root()->create("lirka.processing.Group", "outer"); // It is the first that the scene looks at.
  const auto outer = root()->getElementAs<Group>(GroupPath("outer"));
  outer->add(std::list<ElementPtr>{createInnerGroup()});
  gui::DataSlotItem* const source = item("outer.inner.other")->getSlotItem(DataRole::OUTPUT, "sum");
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(source, input(), true, false));
  source->getConnections().front()->setActivated(false);
  gui::GraphicsBase* const moved = item("outer.inner.other");
  undoRedo::push(std::make_unique<undoRedo::commands::MoveElement>(
    std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{moved, moved->pos()}}, outer, scene()));
  EXPECT_FALSE(item("outer.other")->getSlotItem(DataRole::OUTPUT, "sum")->getConnections().front()->isActivated());
  EXPECT_TRUE(input()->getConnections().front()->isActivated());
}

// A deactivated line already leads from the source through "part.in" to the inner sum. Drawing a
// line from the same source straight to that sum must pass the data nevertheless, and must not be
// taken for the one that exists. Undo has to stop the data again, and redo to bring it back.
TEST_F(SceneTest, passesDataByALineDrawnAroundADeactivatedOne)
{
  root()->create("lirka.processing.Group", "part");
  const auto part = root()->getElementAs<Group>("part");
  part->create("lirka.processing.steps.Sum", "sum");
  part->addConnector("in", true);
  part->connectSlots("in.output", "sum.terms");
  root()->connectSlots("source.Gauss input", "part.in");
  output()->getConnections().front()->setActivated(false);
  gui::DataSlotItem* const target = item("part.sum")->getSlotItem(DataRole::INPUT, "terms");
  // The input "terms" takes several lines at once, so the test asks whether the data of the source
  // is among its data instead of comparing a single pointer.
  const auto terms = boost::dynamic_pointer_cast<const ExternalData>(target->getSlot());
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(output(), target, true, false));
  EXPECT_TRUE(terms->hasData(output()->getSlot()->getData()));
  stack.undo();
  EXPECT_FALSE(terms->hasData(output()->getSlot()->getData()));
  stack.redo();
  EXPECT_TRUE(terms->hasData(output()->getSlot()->getData())) << "again";
}

TEST_F(SceneTest, leavesADeactivatedLineInPlaceWhenOneAroundItIsTakenBack)
{
  GroupPtr group = root();
  for (const std::string name : {"outer", "middle", "inner"})
  {
    // Each round goes one group deeper. In the root group the line begins at the source, in the
    // groups below at the connector of the group around. This gives a chain of one line per level
    // that ends at the sum in the innermost group.
    const std::string input = group == root() ? "source.Gauss input" : "in.output";
    group->create("lirka.processing.Group", name);
    group->getElementAs<Group>(GroupPath(name))->addConnector("in", true);
    group->connectSlots(input, name + ".in");
    group = group->getElementAs<Group>(GroupPath(name));
  }
  group->create("lirka.processing.steps.Sum", "sum");
  group->connectSlots("in.output", "sum.terms");
  // The outermost line is deactivated, then a second line from the same source to the same sum is
  // drawn and taken back. If undo had removed a part of the older chain, activating its first line
  // again could not bring the data to the sum.
  output()->getConnections().front()->setActivated(false);
  gui::DataSlotItem* const target = item("outer.middle.inner.sum")->getSlotItem(DataRole::INPUT, "terms");
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(output(), target, true, false));
  stack.undo();
  output()->getConnections().front()->setActivated(true);
  EXPECT_TRUE(
    boost::dynamic_pointer_cast<const ExternalData>(target->getSlot())->hasData(output()->getSlot()->getData()));
}

TEST_F(SceneTest, bringsBackADeactivatedLineAsItWas)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  output()->getConnections().front()->setActivated(false);
  // The items are looked up when needed, since an undo may bring back other objects than those
  // that were deleted. The three cases delete the line itself, its source and its target; the last
  // two take the line with them.
  const std::function<QGraphicsItem*()> deleted[] = {[&] { return output()->getConnections().front(); },
                                                     [&] { return item("source"); }, [&] { return item("sum"); }};
  for (const auto& find : deleted)
  {
    scene()->deleteElements({find()}, true);
    stack.undo();
    ASSERT_EQ(1, output()->getNumberOfConnections());
    EXPECT_FALSE(output()->getConnections().front()->isActivated());
    EXPECT_FALSE(input()->getSlot()->getData());
  }
}

// The new step has no input yet. It has to say so as soon as it is created, and not only after the
// file has been read again.
TEST_F(SceneTest, showsWhatANewStepLacks)
{
  const ElementPtr norm = scene()->createElement(root(), "lirka.processing.Norm", QPointF());
  EXPECT_EQ(Triggerable::STATE_BLOCKED, boost::dynamic_pointer_cast<Triggerable>(norm)->getState())
    << "as when the architecture is opened again";
}

// Drives a step inside a group by a thread outside of it in two ways, by a drawn line and by
// assignTrigger(), and takes it back in both. The two must lead to the same state: assigning draws
// one line, and deleting that line ends the drive just as undoing a drawn one does.
TEST_F(SceneTest, drivesNestedStepsByLinesAndMenusAlike)
{
  root()->create("lirka.processing.LoopedTrigger", "thread");
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>("inner");
  inner->create("lirka.dynamics.NeuralField", "field");
  const auto field = inner->getElementAs<Connectable>(GroupPath("field"));
  const auto thread = root()->getElementAs<Trigger>(GroupPath("thread"));
  // This local name hides the method of the fixture, which is why the lambda and the last check
  // call this->item().
  gui::Element& item = *scene()->getElementByFullPath("thread");
  const auto driver = [&] { return boost::dynamic_pointer_cast<Triggerable>(field)->getLoopedTrigger(); };
  const auto draw = [&] {
    undoRedo::push(
      std::make_unique<undoRedo::commands::CreateDeleteConnection>(&item, this->item("inner.field"), true, false));
  };
  draw();
  EXPECT_EQ(thread, driver());
  stack.undo();
  EXPECT_EQ(nullptr, driver()) << "Its group drives it again.";
  draw();
  gui::Connectable::assignTrigger(TriggerPtr(), field);
  EXPECT_EQ(nullptr, driver());
  gui::Connectable::assignTrigger(thread, field);
  ASSERT_EQ(1, item.getNumberOfConnections());
  scene()->deleteElements({item.getConnections().front()}, true);
  EXPECT_EQ(nullptr, driver());
  inner->create("lirka.processing.LoopedTrigger", "own");
  root()->create("lirka.dynamics.NeuralField", "other");
  // The thread in the group may not drive a step outside. In the other direction, from outside
  // into the group, lines are allowed, as shown above.
  EXPECT_EQ(gui::CONNECT_NO, scene()->getElementByFullPath("inner.own")->canConnectTo(this->item("other")))
    << "No file could name what lies outside.";
}

TEST_F(SceneTest, selectsElementsAlsoWhereALineCrossesThem)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  // At (-90, 60) the sum lies to the left of the source, so the line from the output on the right
  // of the source runs back across it. A click in its middle then meets both the line and the
  // step, and must select the step.
  item("sum")->setPos(-90, 60);
  const QPointF middle = item("source")->sceneBoundingRect().center();
  drag(middle, middle);
  EXPECT_TRUE(item("source")->isSelected());

  root()->create("lirka.processing.Group", "group");
  root()->getElementAs<Group>(GroupPath("group"))->addConnector("out", false);
  root()->connectSlots("group.out", "sum.terms");
  dynamic_cast<gui::Group*>(item("group"))->setCollapsed(true);
  item("group")->setPos(200, -20);
  const QPointF center = item("group")->sceneBoundingRect().center();
  drag(center, center);
  EXPECT_TRUE(item("group")->isSelected());

  dynamic_cast<gui::Group*>(item("group"))->setCollapsed(false);
  root()->getElementAs<Group>(GroupPath("group"))->create("lirka.processing.Group", "inner");
  dynamic_cast<gui::Group*>(item("group.inner"))->setCollapsed(true);
  const QPointF from = item("group")->getSlotItem(DataRole::OUTPUT, "out")->getConnectionAnchorInScene();
  // A quarter of the way along the straight line from the output of the group to the input of the
  // sum. The inner group is then moved so that its middle lies there, and is clicked where the
  // line crosses it.
  const QPointF crossing = from + (input()->getConnectionAnchorInScene() - from) / 4;
  const QPointF before = item("group.inner")->sceneBoundingRect().center();
  item("group.inner")->moveBy(crossing.x() - before.x(), crossing.y() - before.y());
  drag(crossing, crossing);
  EXPECT_TRUE(item("group.inner")->isSelected()) << "It lies in the group that the line leaves.";

  root()->create("lirka.processing.Group", "other");
  root()->getElementAs<Group>(GroupPath("other"))->addConnector("out", false);
  root()->connectSlots("other.out", "sum.terms");
  dynamic_cast<gui::Group*>(item("other"))->setCollapsed(true);
  const QPointF other = item("other")->getSlotItem(DataRole::OUTPUT, "out")->getConnectionAnchorInScene();
  // Puts the output of the other group where the input of the sum would be when mirrored at the
  // crossing, so that the straight line between them has its middle there. With a crossing at
  // (300, 20) and the input at (0, 80), the output goes to (600, -40), and the middle is (300, 20)
  // again.
  item("other")->moveBy(2 * crossing.x() - input()->getConnectionAnchorInScene().x() - other.x(),
                        2 * crossing.y() - input()->getConnectionAnchorInScene().y() - other.y());
  scene()->selectNone();
  drag(crossing, crossing);
  EXPECT_TRUE(item("group.inner")->isSelected()) << "The line in front of it is none of its own.";
  // Looks at every item below the crossing. A menu goes to what lies there, so a line found at
  // this place could open its own instead of that of the element.
  for (QGraphicsItem* item : scene()->items(crossing))
    EXPECT_EQ(nullptr, dynamic_cast<gui::Connection*>(item)) << "The menu of the element opens.";
}

// What lies on top decides what a press does. With the sum over the output of the source, dragging
// from the slot moves the sum and draws no line. By the second half the sum has been dragged away,
// so a line can begin there, but its end falls on an input that the upper step covers, and nothing
// may be connected.
TEST_F(SceneTest, movesElementsAlsoByWhatCoversASlot) // of another one, from which a line would lead
{
  const QPointF slot = output()->getConnectionAnchorInScene();
  item("sum")->setPos(slot - QPointF(10, 10));
  const QPointF before = item("sum")->pos();
  drag(slot, slot + QPointF(200, 200));
  EXPECT_NE(before, item("sum")->pos());

  root()->create("lirka.processing.Group", "group");
  root()->getElementAs<Group>(GroupPath("group"))->addConnector("input", true);
  item("group")->setPos(500, 0);
  const QPointF input = item("group")->getSlotItem(DataRole::INPUT, "input")->getConnectionAnchorInScene();
  root()->create("lirka.processing.steps.Sum", "upper");
  item("upper")->setPos(input - QPointF(10, 10));
  drag(slot, input);
  EXPECT_TRUE(root()->getDataConnections().empty()) << "Nobody sees the input.";
}

TEST_F(SceneTest, pullsNoLineOffAtAClickWithAShakingHand) // which would lose its drag nodes
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  gui::Connection* const line = output()->getConnections().front();
  // A drag node is added as an edit of its own, so that the check can tell whether the line is
  // still the one that users have bent. A line pulled off and put back would come without it.
  line->edit("", [&] { line->addConnectionAnchor(QPointF(100, 200), true); });
  const QPointF place = input()->getConnectionAnchorInScene();
  // This gives moves by (1, 1) and (2, 2), small enough to count as a click at the input and not
  // as pulling the line off.
  drag(place, place + QPointF(2, 2));
  ASSERT_EQ(1, output()->getNumberOfConnections());
  EXPECT_EQ(1, output()->getConnections().front()->getConnectionAnchorPoints().size());
}

// The end of the line is in the hand of the user when its target, and with it the line, is
// deleted. The moves and the release that follow must not touch the line any more. The number of
// edits is taken after the deletion, so one more would mean that the release has still changed
// something.
TEST_F(SceneTest, forgetsALineThatIsDeletedWhileItIsPulledOff)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  const QPointF place = input()->getConnectionAnchorInScene();
  mouse(QEvent::MouseButtonPress, place, Qt::LeftButton);
  scene()->deleteElements({item("sum")}, true);
  const int edits = stack.count();
  mouse(QEvent::MouseMove, place + QPointF(20, 20), Qt::LeftButton);
  mouse(QEvent::MouseButtonRelease, place + QPointF(20, 20), Qt::NoButton);
  EXPECT_EQ(edits, stack.count());
}

TEST_F(SceneTest, movesTheViewAlsoWhereAnItemLies)
{
  // Enlarged so that the scene is larger than the viewport and the scroll bar has room to move.
  view.setZoomLevel(300);
  view.centerOn(item("sum"));
  const QPoint place = view.mapFromScene(item("sum")->sceneBoundingRect().center());
  const int before = view.horizontalScrollBar()->value();
  // The helper of the fixture can only report the left or the right button as pressed, so events
  // for the middle one are made here. They take places in the viewport, as the scene moves below
  // the mouse while the view is dragged.
  const auto send = [&](QEvent::Type type, const QPoint& position, Qt::MouseButton button, Qt::MouseButtons buttons) {
    QMouseEvent event(type, position, view.viewport()->mapToGlobal(position), button, buttons, Qt::NoModifier);
    QApplication::sendEvent(view.viewport(), &event);
  };
  send(QEvent::MouseButtonPress, place, Qt::MiddleButton, Qt::MiddleButton);
  send(QEvent::MouseMove, place - QPoint(50, 0), Qt::NoButton, Qt::MiddleButton);
  send(QEvent::MouseButtonRelease, place - QPoint(50, 0), Qt::MiddleButton, Qt::NoButton);
  // Dragging the scene 50 pixels to the left scrolls 50 pixels to the right.
  EXPECT_EQ(before + 50, view.horizontalScrollBar()->value());
  EXPECT_FALSE(item("sum")->isSelected());
}

TEST_F(SceneTest, leavesNothingOfWhatAnEditMovesAfterScrolling)
{
  const auto placeOfSum = [&] { return view.mapFromScene(item("sum")->sceneBoundingRect()).boundingRect(); };
  // Compares what is really on the screen with a white picture of the same size, since remains of
  // an old drawing show up there and not in the scene itself.
  const auto isEmpty = [&](const QRect& place) {
    const QImage picture = view.screen()->grabWindow(view.winId()).copy(place).toImage();
    QImage empty = picture;
    empty.fill(Qt::white);
    return picture == empty;
  };
  // The round with 2000 makes the scene as large as it will be at the end. Moving the sum there
  // later then changes no extent that would have everything drawn again and so hide what the test
  // looks for.
  for (const int place : {2000, 300}) // first as far as it goes later, which has all drawn anew
  {
    item("sum")->setPos(200, place);
    view.centerOn(item("sum"));
    ASSERT_TRUE(waitWithEvents([&] { return !isEmpty(placeOfSum()); }));
  }
  QScrollBar& bar = *view.verticalScrollBar();
  bar.setValue(bar.value() + 70);
  // The place is taken after scrolling by 70 pixels and kept in the coordinates of the viewport.
  // Once the sum has gone far down, exactly this area must turn white.
  const QRect place = placeOfSum();
  ASSERT_TRUE(waitWithEvents([&] { return !isEmpty(place); }));
  item("sum")->setPos(200, 2000);
  EXPECT_TRUE(waitWithEvents([&] { return isEmpty(place); }));
}

TEST_F(SceneTest, staysWhereItIsWhileUsersPressASlotNearItsEdge)
{
  const QPointF slot = output()->getConnectionAnchorInScene();
  QScrollBar& bar = *view.horizontalScrollBar();
  ASSERT_TRUE(waitWithEvents([&] { return bar.maximum() > 0; }));
  // Scrolls until the slot lies 20 pixels from the left edge: if it was at x = 150, the bar moves
  // on by 130. That is near enough to the edge for the view to scroll by itself during a drag.
  bar.setValue(bar.value() + view.mapFromScene(slot).x() - 20);
  const int before = bar.value();
  mouse(QEvent::MouseMove, slot, Qt::NoButton);
  mouse(QEvent::MouseButtonPress, slot, Qt::LeftButton);
  // The timer by which the view scrolls at its edge, found as the first timer among its children.
  // Counting its ticks proves that it had the chance to scroll before the test says that it did
  // not.
  auto* const clock = view.findChild<QTimer*>();
  int ticks = 0;
  QObject::connect(clock, &QTimer::timeout, &view, [&] { ++ticks; });
  ASSERT_TRUE(waitWithEvents([&] { return ticks > 0; }));
  EXPECT_EQ(before, bar.value());
  mouse(QEvent::MouseMove, slot, Qt::LeftButton);
  EXPECT_TRUE(waitWithEvents([&] { return bar.value() < before; }));
  // Makes the timer tick quickly, so that more than 50 ticks pass in a short time. The view may
  // scroll left until the first item is at its edge but no further, so the source has to stay
  // within 10 pixels of the edge.
  clock->setInterval(1);
  ASSERT_TRUE(waitWithEvents([&] { return ticks > 50; }));
  EXPECT_LT(view.mapFromScene(item("source")->pos()).x(), 10) << "A line leads nowhere beyond the last item.";
  mouse(QEvent::MouseButtonRelease, slot, Qt::NoButton);
}

TEST_F(SceneTest, staysWhereItIsWhileUsersDragAnItemAlongItsEdge)
{
  const QRectF source = item("source")->sceneBoundingRect();
  QScrollBar& bar = *view.verticalScrollBar();
  ASSERT_TRUE(waitWithEvents([&] { return bar.maximum() > 0; }));
  // Scrolls by the distance of the source from the upper edge, so that its top lies at the edge.
  // The item is then moved sideways only. More than one tick of the timer has to pass without any
  // vertical scrolling.
  bar.setValue(bar.value() + view.mapFromScene(source.topLeft()).y());
  const int before = bar.value();
  mouse(QEvent::MouseButtonPress, source.center(), Qt::LeftButton);
  mouse(QEvent::MouseMove, source.center() + QPointF(50, 0), Qt::LeftButton);
  int ticks = 0;
  QObject::connect(view.findChild<QTimer*>(), &QTimer::timeout, &view, [&] { ++ticks; });
  ASSERT_TRUE(waitWithEvents([&] { return ticks > 1; }));
  EXPECT_EQ(before, bar.value());
  mouse(QEvent::MouseButtonRelease, source.center() + QPointF(50, 0), Qt::NoButton);
}

TEST_F(SceneTest, zoomsToWhatIsVisible)
{
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", "far");
  item("inner")->setPos(0, 200);
  view.fitZoomToArchitecture();
  const double zoom = view.getZoomLevel();
  // The step is put far outside and its group collapsed, so nobody sees it. Fitting the zoom again
  // may not make everything smaller for its sake, and thus the zoom must be at least the one from
  // before.
  item("inner.far")->setPos(20000, 0);
  dynamic_cast<gui::Group*>(item("inner"))->setCollapsed(true);
  view.fitZoomToArchitecture();
  EXPECT_GE(view.getZoomLevel(), zoom);
}

TEST_F(SceneTest, zoomsInByTheSmallStepsOfTouchpads)
{
  const QPoint place(50, 50);
  // Qt counts wheel angles in eighths of a degree, and a common mouse wheel gives 120 per notch.
  // Eight events of 15 add up to one notch and have to give the zoom of one, 1.02. Rounding each
  // small step to nothing would leave it at 1.
  for (int i = 0; i < 8; ++i)
  {
    QWheelEvent event(place, view.mapToGlobal(place), QPoint(), QPoint(0, 15), Qt::NoButton, Qt::ControlModifier,
                      Qt::NoScrollPhase, false);
    QApplication::sendEvent(view.viewport(), &event);
  }
  EXPECT_NEAR(1.02, view.getZoomLevel(), 1e-9);
}

TEST_F(SceneTest, keepsItsMiddleWhenUsersZoomInTheBarBelow)
{
  // The mouse is left near a corner and marked as being over the view, so that a zoom around the
  // mouse would shift the middle clearly. Zooming by the bar has to keep the middle instead,
  // within 10 pixels, both when enlarging to 300 percent and when shrinking to 50.
  mouse(QEvent::MouseMove, view.mapToScene(10, 10), Qt::NoButton);
  view.setAttribute(Qt::WA_UnderMouse); // as the bar is a part of it
  const QPoint middle = view.viewport()->rect().center();
  const QPointF shown = view.mapToScene(middle);
  for (const int percent : {300, 50})
  {
    view.setZoomLevel(percent);
    EXPECT_LT((view.mapFromScene(shown) - middle).manhattanLength(), 10) << percent;
  }
}

// A view without any group has no items from which a place could follow. A note that is added
// without coordinates then goes to the last place of the mouse, here (70, 50) in the viewport, and
// a redo must find the same place again.
TEST_F(SceneTest, addsToAnEmptyArchitectureWhereTheMouseIs)
{
  gui::View empty;
  empty.show();
  const QPointF place = empty.mapToScene(70, 50);
  mouse(QEvent::MouseMove, place, Qt::NoButton, &empty);
  empty.getScene()->addStickyNote();
  // Qt lists items from the top to the bottom, so the last one is the note itself, below the child
  // items it consists of.
  EXPECT_EQ(place, empty.getScene()->items().back()->pos());
  stack.undo();
  EXPECT_TRUE(empty.getScene()->getStickyNotes().empty());
  stack.redo();
  EXPECT_EQ(place, empty.getScene()->items().back()->pos());
}

TEST_F(SceneTest, widensGroupsWhoseContentsSnapToTheGridBeyondTheirBorder)
{
  createInnerGroup();
  gui::Connectable *const part = item("inner"), *const other = item("inner.other");
  // The sum is put 3 to the left of a point of the grid, and the group ends 1 behind the right
  // edge of the sum. Snapping moves the sum 3 to the right, so it sticks out by 2 unless the group
  // is widened.
  other->setPos(gui::GraphicsBase::snapped({100, 50}) - QPointF(3, 0));
  part->setWidth(other->x() + other->width() + 1);
  const QRectF border = part->getBorder(), place = other->getBorder();
  const auto settings = lirka::aux::Singleton<gui::Settings>::getInstance();
  // The settings are shared by the whole program, so the option is switched off again right after
  // use. Otherwise later tests would start with it.
  settings->snapToGrid(true);
  scene()->setSnapToGrid(true);
  scene()->snapAllItemsToGrid();
  settings->snapToGrid(false);
  EXPECT_TRUE(part->boundingRect().contains(other->getBorder()));
  stack.undo();
  EXPECT_EQ(place, other->getBorder());
  EXPECT_EQ(border, part->getBorder());
}

// Hiding and showing the view stands for a change of tabs. The scene point in the upper left
// corner is compared, since it changes when the view scrolls or zooms. The architecture is new
// here and holds nothing but a note.
TEST_F(SceneTest, showsANewArchitectureWhereItWasWhenUsersReturnFromAnotherTab)
{
  view.centerOn(600, 300);
  view.resetViewport();
  scene()->addStickyNote();
  const QPointF shown = view.mapToScene(0, 0);
  view.hide();
  view.show();
  EXPECT_EQ(shown, view.mapToScene(0, 0));
}

// A wheel zoom goes by the place of the mouse. When the view is shown again with the mouse over
// it, that must no longer have an influence, so the scene point in the corner has to be the same
// as before hiding.
TEST_F(SceneTest, staysWhereItWasInAnotherTabAfterUsersHaveZoomedByTheWheel)
{
  const QPoint place(50, 50);
  QWheelEvent event(place, view.mapToGlobal(place), QPoint(), QPoint(0, 120), Qt::NoButton, Qt::ControlModifier,
                    Qt::NoScrollPhase, false);
  QApplication::sendEvent(view.viewport(), &event);
  const QPointF shown = view.mapToScene(0, 0);
  view.hide();
  view.setAttribute(Qt::WA_UnderMouse); // The menu in which they chose something took the mouse.
  view.show();
  EXPECT_EQ(shown, view.mapToScene(0, 0));
}

TEST_F(SceneTest, leavesTheButtonsOfTheBarInPlaceWhileTheMouseMovesAndUsersZoom)
{
  const auto buttons = view.findChildren<QPushButton*>();
  // The layout moves its widgets only when events are processed, so the place of the first button
  // is read after that. Long coordinates come first and short ones later. Neither the shorter text
  // nor the new zoom in the bar may shift the button.
  const auto placeWith = [&](const QStringList& coordinates) {
    view.setCoordinatesDisplay(coordinates);
    QApplication::processEvents();
    return buttons.front()->mapTo(&view, QPoint());
  };
  const QPoint before = placeWith({"root", "-123.456", "-123.456"});
  EXPECT_EQ(before, placeWith({"root", "1", "2"}));
  view.decreaseZoomLevel();
  EXPECT_EQ(before, placeWith({"root", "1", "2"})) << "The next click on it would miss.";
}

TEST_F(SceneTest, movesItemsWithTheMouseAndPutsThemBack)
{
  // Both places are taken before the drags, and the middle serves again for the second one,
  // because undo has put the sum back there.
  const QPointF place = item("sum")->pos(), middle = item("sum")->sceneBoundingRect().center();
  drag(middle, middle + QPointF(60, 40));
  EXPECT_EQ(place + QPointF(60, 40), item("sum")->pos());
  EXPECT_EQ(1, stack.count());
  stack.undo();
  EXPECT_EQ(place, item("sum")->pos());
  // Moves of 1 and 2 pixels leave the place and the number of edits as they were.
  drag(middle, middle + QPointF(2, 1));
  EXPECT_EQ(place, item("sum")->pos()) << "A click is no edit, not even with a shaking hand.";
  EXPECT_EQ(1, stack.count());
  gui::StickyNote* const note = scene()->addStickyNote(300, 300, 150, 80, "", 10, Qt::yellow);
  // The note begins at x = 300 and is taken 5 pixels inside, so a drag from 305 to 325 puts it at
  // 320. The font is changed afterwards, which must not keep the undo from putting the note back
  // to 300.
  drag({305, 305}, {325, 305});
  EXPECT_EQ(320, note->x());
  note->setFontSize(20);
  stack.undo();
  EXPECT_EQ(300, note->x());
}

TEST_F(SceneTest, keepsLinesThatOnlyPassWhatARubberBandHasDeleted)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  root()->create("lirka.processing.steps.Sum", "beside");
  item("beside")->setPos(100, 200);
  // The band reaches from (90, 260) up to (150, 20), so it crosses the line between source and sum
  // as well as whatever lies around (100, 200). The line goes only if the band has caught nothing
  // else. The order of the three calls therefore matters: step, note, and finally the line alone.
  const auto countLinesAfterDeletion = [&] {
    drag({90, 260}, {150, 20});
    scene()->deleteSelectedElements(true);
    return root()->getDataConnections().size();
  };
  EXPECT_EQ(1, countLinesAfterDeletion());
  EXPECT_EQ(nullptr, item("beside"));
  scene()->addStickyNote(100, 200, 150, 80, "", 10, Qt::yellow);
  EXPECT_EQ(1, countLinesAfterDeletion());
  EXPECT_TRUE(scene()->getStickyNotes().empty());
  EXPECT_EQ(0, countLinesAfterDeletion()) << "The band has caught nothing else.";
}

TEST_F(SceneTest, beginsNoRubberBandWithAMenu)
{
  // The press with the right button gets no release, since a menu would take it. The drag of the
  // source that follows must not be taken for a rubber band that began at (100, 300) and would
  // reach the sum.
  mouse(QEvent::MouseButtonPress, {100, 300}, Qt::RightButton); // The menu takes the release.
  drag(item("source")->sceneBoundingRect().center(), {300, 200});
  EXPECT_FALSE(item("sum")->isSelected());
}

TEST_F(SceneTest, leavesSlotsAtTheirStepThatARubberBandTouched)
{
  root()->create("lirka.processing.sources.GroupSource", "connector"); // as in a container, where it has no owner
  // The place of the input is relative to its step. The band selects slots too, but when the
  // selection is dragged, they may neither leave their step nor move twice, by themselves and with
  // the step.
  const QPointF place = input()->pos(), middle = item("source")->sceneBoundingRect().center();
  gui::DataSlotItem* const connector = rootItem->getSourceConnectorItem(
    boost::dynamic_pointer_cast<Connectable>(root()->getElement("connector"))->getOutputSlot("output"));
  ASSERT_TRUE(connector);
  connector->setPos(100, 50);
  // Ends in the middle of the input of the sum, so that the band touches this slot and the whole
  // source but does not select the sum itself.
  drag({-50, -50}, input()->sceneBoundingRect().center());
  ASSERT_TRUE(input()->isSelected() && !item("sum")->isSelected() && item("source")->isSelected());
  drag(middle, middle + QPointF(60, 40));
  EXPECT_EQ(QPointF(60, 40), item("source")->pos());
  EXPECT_EQ(place, input()->pos());
  EXPECT_EQ(QPointF(100, 50), connector->pos());
}

// The sum begins at a place that is no point of the grid. The drag snaps it, but undo has to
// restore exactly (203, 101) and must not snap this place too.
TEST_F(SceneTest, putsItemsBackBesideTheGrid)
{
  item("sum")->setPos(203, 101);
  scene()->setSnapToGrid(true);
  const QPointF middle = item("sum")->sceneBoundingRect().center();
  drag(middle, middle + QPointF(60, 40));
  ASSERT_EQ(1, stack.count());
  stack.undo();
  EXPECT_EQ(QPointF(203, 101), item("sum")->pos());
}

TEST_F(SceneTest, leavesContentsOfAGroupBesideTheGridThatMovesIntoAnother) // as after the group has widened
{
  createInnerGroup();
  root()->create("lirka.processing.Group", "outer");
  item("outer")->setPos(0, 400);
  item("inner.other")->setPos(30, 30);
  gui::GroupContainerItem* const container = openContainer("inner");
  scene()->setSnapToGrid(true);
  container->getGroupWidget()->getGroup()->getScene()->setSnapToGrid(true);
  // A pair names an item and the place it has; the group is where it moves to. Pushing the command
  // directly, without a drag, leaves the place of the group itself out of the test. The step
  // inside, at (30, 30), must be snapped neither in the main scene nor in the container.
  undoRedo::push(std::make_unique<undoRedo::commands::MoveElement>(
    std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{item("inner"), item("inner")->pos()}},
    root()->getElementAs<Group>("outer"), scene()));
  ASSERT_TRUE(item("outer.inner.other"));
  EXPECT_EQ(QPointF(30, 30), item("outer.inner.other")->pos());
  const ElementPtr other = root()->getElement(GroupPath("outer.inner.other"));
  EXPECT_EQ(QPointF(30, 30), container->getGroupWidget()->getGroup()->getScene()->getGraphicsItemFor(other)->pos());
}

TEST_F(SceneTest, tellsInAContainerWhichGroupThePlaceIsIn)
{
  createInnerGroup();
  gui::View* const shown = openContainer("inner")->getGroupWidget()->getGroup()->getScene()->getParentView();
  // Moving the mouse makes the view of the container show where it is. The test looks for the name
  // of the group among the texts of all its labels, since it does not matter which of them shows
  // it.
  mouse(QEvent::MouseMove, {400, 300}, Qt::NoButton, shown);
  const QList<QLabel*> labels = shown->findChildren<QLabel*>();
  EXPECT_TRUE(std::any_of(labels.begin(), labels.end(), [](const QLabel* label) { return label->text() == "inner"; }));
}

TEST_F(SceneTest, takesBackDragsOfASelectionThatHoldsALockedGroupOrAContainer)
{
  createInnerGroup();
  item("inner")->setPos(0, 200);
  item("inner.other")->setPos(60, 60);
  dynamic_cast<gui::Group*>(item("inner"))->setLockGeometry(true);
  gui::GroupContainerItem* const container = openContainer("inner");
  container->setPos(450, 0);
  const QPointF bar(500, 10), distance(30, 20);
  // Each case selects one item that cannot simply be moved along, the locked group or the
  // container, together with one that can, and says where to take hold: the middle of the inner
  // sum, or the title bar of the container. The other item must move by exactly the distance and
  // return by one undo.
  for (const auto& [other, path, grip] :
       {std::tuple<gui::GraphicsBase*, std::string, QPointF>(item("inner"), "inner.other",
                                                             item("inner.other")->sceneBoundingRect().center()),
        {container, "sum", bar}})
  {
    scene()->select({other, item(path)});
    const QPointF before = item(path)->pos();
    drag(grip, grip + distance);
    EXPECT_EQ(before + distance, item(path)->pos());
    stack.undo();
    EXPECT_EQ(before, item(path)->pos());
  }
}

// On a double click Qt sends a press, a release, and then the event for the double click in place
// of a second press. A drag that begins with it must still remember where the sum was, or undo
// could not put it back.
TEST_F(SceneTest, takesADragBackThatBeginsWithADoubleClick)
{
  const QPointF place = item("sum")->pos(), middle = item("sum")->sceneBoundingRect().center();
  drag(middle, middle);
  mouse(QEvent::MouseButtonDblClick, middle, Qt::LeftButton);
  mouse(QEvent::MouseMove, middle + QPointF(60, 40), Qt::LeftButton);
  mouse(QEvent::MouseButtonRelease, middle + QPointF(60, 40), Qt::NoButton);
  EXPECT_EQ(place + QPointF(60, 40), item("sum")->pos());
  stack.undo();
  EXPECT_EQ(place, item("sum")->pos());
}

// A click on an empty place ends the mode for moving slots. The place (500, 400) is free of items
// in this scene.
TEST_F(SceneTest, stopsMovingSlotsAtAClickBesideTheSteps)
{
  scene()->setMode(gui::Scene::MODE_MOVE_OUTPUT_SLOTS, "");
  const QPointF nothing(500, 400);
  drag(nothing, nothing);
  EXPECT_EQ(gui::Scene::MODE_SELECT, scene()->getMode());
}

// Resetting the view prepares it for another architecture. The option that users have switched on
// in a menu has to survive that, so that the menu and the scene agree.
TEST_F(SceneTest, letsUsersMoveSlotsInTheNextArchitecture)
{
  scene()->setDataSlotPositioningEnabled(true);
  view.resetViewport();
  EXPECT_TRUE(scene()->getDataSlotPositioningEnabled()) << "The menu still says so.";
}

// Checking the box arranges the steps at once, without a press on a button. "Reset" brings back
// the place that the sum had when the dialog was given its group.
TEST_F(SceneTest, arrangesStepsAsSoonAsUsersWatch)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  gui::AutoPositionStepsDialog dialog;
  dialog.setGroup(rootItem);
  dialog.findChild<QCheckBox*>()->setChecked(true);
  EXPECT_NE(QPointF(200, 100), item("sum")->pos());
  for (QPushButton* button : dialog.findChildren<QPushButton*>())
    if (button->text() == "Reset")
      button->click();
  EXPECT_EQ(QPointF(200, 100), item("sum")->pos());
}

// The dialog remembers what users have arranged by hand. A second "Arrange" in a row has nothing
// new to remember, so the first "Reset" leads to (500, 300), where the sum was put in between, and
// the next one to the place before everything, (200, 100).
TEST_F(SceneTest, returnsToWhatUsersHaveArrangedSinceTheLastTime)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  gui::AutoPositionStepsDialog dialog;
  dialog.setGroup(rootItem);
  const auto press = [&](const QString& text) {
    for (QPushButton* button : dialog.findChildren<QPushButton*>())
      if (button->text() == text)
        button->click();
  };
  press("Arrange");
  item("sum")->setPos(500, 300);
  press("Arrange");
  press("Arrange");
  press("Reset");
  EXPECT_EQ(QPointF(500, 300), item("sum")->pos());
  press("Reset");
  EXPECT_EQ(QPointF(200, 100), item("sum")->pos());
}

TEST_F(SceneTest, bringsDragNodesAlongWhenItArrangesSteps)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  output()->getConnections().front()->addConnectionAnchor({150, 40}, true);
  // The middle of the node in the scene. Together with the middle between both steps it tells
  // whether the node has kept its place relative to them, which is what matters after the steps
  // have been arranged elsewhere.
  const auto node = [this] {
    return output()->getConnections().front()->getConnectionAnchorPoints().front()->sceneBoundingRect().center();
  };
  const auto middle = [this] { return (item("source")->pos() + item("sum")->pos()) / 2; };
  const QPointF former = node();
  const QPointF fromMiddle = former - middle();
  gui::AutoPositionStepsDialog dialog;
  dialog.setGroup(rootItem);
  dialog.findChild<QCheckBox*>()->setChecked(true);
  EXPECT_LT((fromMiddle - (node() - middle())).manhattanLength(), 1);
  for (QPushButton* button : dialog.findChildren<QPushButton*>())
    if (button->text() == "Reset")
      button->click();
  EXPECT_LT((former - node()).manhattanLength(), 1);
  // Arranging and resetting are two edits. The first undo takes back the reset, so the node is
  // where the arranging had put it; the second takes back the arranging as well. Distances are
  // compared with a tolerance of 1 because of rounding.
  stack.undo();
  EXPECT_GT((former - node()).manhattanLength(), 1);
  stack.undo();
  EXPECT_LT((former - node()).manhattanLength(), 1);
}

TEST_F(SceneTest, arrangesStepsBesideThoseWithoutLines)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  root()->create("lirka.processing.Group", "apart");
  item("apart")->setSize(600, 400);
  // With a size of 600 by 400 this covers the area from -300 to 300 and from -200 to 200, around
  // the origin. The group has no lines and is not arranged, so it must stay, and the two connected
  // steps have to avoid it.
  const QPointF place(-300, -200); // around the middle, where the arranged ones go
  item("apart")->setPos(place);
  gui::AutoPositionStepsDialog dialog;
  dialog.setGroup(rootItem);
  dialog.findChild<QCheckBox*>()->setChecked(true);
  EXPECT_EQ(place, item("apart")->pos());
  for (const char* name : {"source", "sum"})
    EXPECT_FALSE(item(name)->sceneBoundingRect().intersects(item("apart")->sceneBoundingRect())) << name;
}

TEST_F(SceneTest, hidesNoStepBehindAnotherThatMakesRoomForAGroup)
{
  // The letter l is left out of the sums, as the large group gets this name. Its size makes other
  // steps give way, and the lines below form a case in which such a step could end up upon
  // another.
  const std::string names = "abcdefghijkmn";
  for (const char name : names)
    root()->create("lirka.processing.steps.Sum", {name});
  root()->create("lirka.processing.Group", "l");
  item("l")->setSize(400, 150);
  for (const char* const connector : {"c", "j", "k"})
    root()->getElementAs<Group>("l")->addConnector(connector, true);
  // A pair of letters is a line from the first step to the second: "fd" connects "f.sum" to
  // "d.terms". Lines to the group end at the connector named after their source, so "cl" connects
  // "c.sum" to "l.c".
  for (const std::string line : {"fd", "db", "bc", "hg", "gi", "ic", "cl", "ae", "eh", "mj", "nk", "jl", "kl"})
    root()->connectSlots(line.substr(0, 1) + ".sum",
                         line.substr(1) + (line[1] == 'l' ? "." + line.substr(0, 1) : ".terms"));
  gui::AutoPositionStepsDialog dialog;
  dialog.setGroup(rootItem);
  dialog.findChild<QCheckBox*>()->setChecked(true);
  const auto area = [this](char name) { return item({name})->sceneBoundingRect(); };
  for (const char first : names)
    for (char second = 'a'; second < first; ++second)
      EXPECT_FALSE(area(first).intersects(area(second))) << first << second;
}

TEST_F(SceneTest, keepsManyArrangedStepsCloseTogether)
{
  constexpr int COUNT = 200;
  const auto nameOf = [](int i) { return "step " + std::to_string(i); };
  for (int i = 0; i < COUNT; ++i)
  {
    root()->create("lirka.processing.steps.Sum", nameOf(i));
    // The term i * 31 vanishes in the remainder, so the source is step other % i: step 10 gets
    // lines from steps 1 and 7. A few steps thus feed nearly all others, which makes layers very
    // crowded. The condition also keeps step 0 out, for which the remainder would not exist.
    for (const int other : {1, 7})
      if (i >= other)
        root()->connectSlots(nameOf((i * 31 + other) % i) + ".sum", nameOf(i) + ".terms");
  }
  gui::AutoPositionStepsDialog dialog;
  dialog.setGroup(rootItem);
  dialog.findChild<QCheckBox*>()->setChecked(true);
  QRectF area;
  for (int i = 0; i < COUNT; ++i)
    area |= item(nameOf(i))->sceneBoundingRect();
  // In a single row, 200 steps would be far wider than this. The limit therefore demands that they
  // are spread over both directions.
  EXPECT_LT(area.width(), 4000);
}

TEST_F(SceneTest, staysWhereItIsWhenTheSceneGrows)
{
  // Events are processed before the place is read and again after the new step has been moved,
  // since the scene adapts its extent later and not at the call. The new step lies to the left of
  // all others, so the origin of the scrolling moves, but the sum has to stay at its pixel.
  QApplication::processEvents();
  const QPoint place = view.mapFromScene(item("sum")->scenePos());
  root()->create("lirka.processing.steps.Sum", "far away");
  item("far away")->setPos(-400, 300);
  QApplication::processEvents();
  EXPECT_EQ(place, view.mapFromScene(item("sum")->scenePos()));
}

TEST_F(SceneTest, opensAgainWhereItWasSavedAlsoWithStepsBesideTheView)
{
  QApplication::processEvents();
  // The middle of the view is put away from the steps, so that its place cannot follow from the
  // items alone. It has to be written to the configuration and restored from it.
  view.centerOn(600, 100);
  const QPoint place = view.mapFromScene(item("sum")->scenePos());
  lirka::aux::ConfigurationNode file;
  rootItem->writeConfiguration(file);
  rootItem->readConfiguration(file);
  QApplication::processEvents();
  EXPECT_EQ(place, view.mapFromScene(item("sum")->scenePos()));
}

TEST_F(SceneTest, keepsAnItemBelowTheMouseThatLeavesTheScene)
{
  QApplication::processEvents();
  // Kept in pixels and mapped to the scene again for each event, because the scene may grow or
  // scroll while the item is dragged out of it. The mouse goes 200 pixels to the left in steps of
  // 10, so at the normal zoom the source must end at x = -200, before and after the release.
  const QPoint start = view.mapFromScene(item("source")->sceneBoundingRect().center());
  mouse(QEvent::MouseButtonPress, view.mapToScene(start), Qt::LeftButton);
  for (int way = 10; way <= 200; way += 10)
  {
    mouse(QEvent::MouseMove, view.mapToScene(start - QPoint(way, 0)), Qt::LeftButton);
    QApplication::processEvents();
  }
  EXPECT_EQ(QPointF(-200, 0), item("source")->pos());
  mouse(QEvent::MouseButtonRelease, view.mapToScene(start - QPoint(200, 0)), Qt::NoButton);
  EXPECT_EQ(QPointF(-200, 0), item("source")->pos());
}

TEST_F(SceneTest, undoesMovesIntoGroupsThatHaveTheNameOrRefuse)
{
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", "sum");
  item("inner")->setPos(0, 250);
  item("inner.sum")->setPos(50, 50);
  // Drops the step into the group at (300, 100), away from the sum that is already there. The
  // group is looked up at each call, as its item is needed at its present place.
  const auto dropIntoGroup = [&](const std::string& name) {
    item(name)->setSelected(true);
    drag(item(name)->sceneBoundingRect().center(), item("inner")->mapToScene(300, 100));
  };
  dropIntoGroup("sum");
  // The name "sum" is taken in the group, so the step is renamed when it comes in. Undo has to
  // restore its name along with its place.
  EXPECT_TRUE(item("inner.sum 2"));
  stack.undo();
  ASSERT_TRUE(item("sum"));
  EXPECT_EQ(QPointF(200, 100), item("sum")->pos());

  root()->create("lirka.processing.Group", "other");
  item("other")->setPos(450, 50);
  item("inner.sum")->setSelected(true);
  item("sum")->setSelected(true);
  // Both selected steps are called "sum" and belong to different groups. Whatever the drop does
  // with such a selection, one undo must leave each of them in the group where it was.
  drag(item("sum")->sceneBoundingRect().center(), item("other")->mapToScene(100, 100));
  stack.undo();
  ASSERT_TRUE(item("inner.sum")) << "Elements of different groups cannot move together.";
  EXPECT_TRUE(item("sum"));
}

TEST_F(SceneTest, leavesLockedGroupsWhereTheyAreWhenOthersMoveIntoAGroup)
{
  for (const std::string name : {"inner", "locked"})
    root()->create("lirka.processing.Group", name);
  item("inner")->setPos(0, 250);
  item("locked")->setPos(500, 250);
  // A locked group may not change its place, so the drop takes the sum into the other group and
  // leaves the locked one in the root group, although both are selected.
  dynamic_cast<gui::Group&>(*item("locked")).setLockGeometry();
  scene()->select({item("locked"), item("sum")});
  drag(item("sum")->sceneBoundingRect().center(), item("inner")->mapToScene(150, 50));
  EXPECT_TRUE(item("inner.sum"));
  EXPECT_TRUE(item("locked"));
}

// The stacking goes by size. The first note covers an area of 900 by 500, more than the group with
// 800 by 400, and has to lie behind it. The second one, 150 by 80, lies within the group and must
// be in front, or users could not see it.
TEST_F(SceneTest, putsSmallNotesInFrontOfGroupsAndLargeOnesBehind)
{
  root()->create("lirka.processing.Group", "group");
  item("group")->setPos(0, 250);
  item("group")->setSize(800, 400);
  const QPointF place(300, 500);
  scene()->addStickyNote(-50, 200, 900, 500, "", 10, Qt::yellow);
  EXPECT_EQ(item("group"), scene()->items(place).first()) << "The note is its background.";
  const gui::StickyNote* const small = scene()->addStickyNote(250, 450, 150, 80, "", 10, Qt::yellow);
  // The topmost item may be the text inside the note, hence the way up to the item that holds it.
  EXPECT_EQ(small, scene()->items(place).first()->topLevelItem());
}

TEST_F(SceneTest, showsLinesBackToTheLeftSideOfAStepWhateverTheyComeFrom) // Files sort steps by their class.
{
  root()->create("lirka.processing.sources.GaussInput", "younger source");
  root()->create("lirka.processing.Group", "group");
  const auto group = root()->getElementAs<Group>(GroupPath("group"));
  group->create("lirka.processing.sources.GaussInput", "inner");
  group->addConnector("out", false);
  group->connectSlots("inner.Gauss input", "out.input");
  dynamic_cast<gui::Group*>(item("group"))->setCollapsed(true);
  for (const std::string output : {"source.Gauss input", "younger source.Gauss input", "group.out"})
  {
    gui::Connectable* const source = item(output.substr(0, output.find('.')));
    root()->connectSlots(output, "sum.terms");
    // To the right of the sum, so that its line has to run back to the input on the left side.
    // Draws the area of the sum and looks at a pixel at the height of the input, which must have
    // the colour of a valid line. The three sources differ in their age and kind, which may not
    // matter.
    source->setPos(400, 100);
    QImage picture(40, 40, QImage::Format_RGB32);
    QPainter painter(&picture);
    scene()->render(&painter, picture.rect(), item("sum")->sceneBoundingRect());
    const double height = input()->getConnectionAnchorInScene().y() - item("sum")->scenePos().y();
    EXPECT_EQ(gui::GraphicsBase::getValidityColor(gui::CONNECT_YES), picture.pixelColor(20, static_cast<int>(height)))
      << output;
    // Back to the left of the sum, so that the line of this source no longer runs back in the
    // pictures of the rounds that follow.
    source->setPos(0, 0);
  }
}

TEST_F(SceneTest, putsSmallGroupsAndThreadsInFrontOfLargeGroups)
{
  for (const char* name : {"small", "large"})
    root()->create("lirka.processing.Group", name);
  root()->create("lirka.processing.LoopedTrigger", "thread");
  gui::Element* const thread = scene()->getElementByFullPath("thread");
  item("small")->setPos(100, 300);
  thread->setPos(600, 500);
  // Created, placed and resized so that it covers the small group and the thread, both of which
  // are older or smaller. At the middle of each, the item itself has to be the topmost one.
  item("large")->setPos(0, 250);
  item("large")->setSize(800, 400);
  for (const gui::Element* element : std::initializer_list<gui::Element*>{item("small"), thread})
    EXPECT_EQ(element, scene()->items(element->sceneBoundingRect().center()).first())
      << "Users would not find it any more.";
}

TEST_F(SceneTest, putsGroupsOfOneSizeUponEachOtherByTheirPlaces) // which are the same when a file is opened
{
  // The group that must end up in front is created first, so the order of creation would give the
  // opposite result. Both have the same size, which leaves their places to decide: (120, 320)
  // comes in front of (100, 300).
  for (const char* name : {"right", "left"})
    root()->create("lirka.processing.Group", name);
  item("left")->setPos(100, 300);
  item("right")->setPos(120, 320);
  EXPECT_EQ(item("right"), scene()->items(item("right")->sceneBoundingRect().center()).first());
}

TEST_F(SceneTest, widensGroupsAroundWhatIsDroppedAtTheirBorder)
{
  root()->create("lirka.processing.Group", "outer");
  const auto outer = root()->getElementAs<Group>(GroupPath("outer"));
  outer->create("lirka.processing.Group", "inner");
  outer->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", "other");
  item("outer")->setPos(0, 250);
  item("outer.inner")->setPos(0, 50);
  item("outer.inner.other")->setPos(100, 50);
  const auto areaOf = [&](const char* name) { return item(name)->mapRectToScene(item(name)->boundingRect()); };
  const QRectF former = areaOf("outer"), other = areaOf("outer.inner.other");
  item("sum")->setSelected(true);
  // The middle of the sum is dropped 5 pixels from the left border of the inner group, so about
  // half of it sticks out. The inner group has to grow to the left, and the outer one with it,
  // since the inner group already touches its border.
  drag(item("sum")->sceneBoundingRect().center(), item("outer.inner")->mapToScene(5, 70));
  // Used after the drop, after redo and after a move within the group. Both groups must enclose
  // what they hold, and the step that was there before may not have moved in the scene although
  // the origin of its group has.
  const auto check = [&] {
    ASSERT_TRUE(item("outer.inner.sum"));
    EXPECT_TRUE(areaOf("outer.inner").contains(areaOf("outer.inner.sum")));
    EXPECT_TRUE(areaOf("outer").contains(areaOf("outer.inner")));
    EXPECT_EQ(other, areaOf("outer.inner.other"));
  };
  check();
  stack.undo();
  EXPECT_EQ(former, areaOf("outer"));
  EXPECT_EQ(other, areaOf("outer.inner.other"));
  EXPECT_EQ(QPointF(200, 100), item("sum")->pos());
  stack.redo();
  check();
  item("outer.inner.sum")->setSelected(true);
  // This time the sum stays in its group and is only moved near the lower right corner. Here, too,
  // its group and the one around have to make room.
  drag(areaOf("outer.inner.sum").center(), areaOf("outer.inner").bottomRight() - QPointF(5, 5)); // within the group
  check();
}

TEST_F(SceneTest, widensGroupsForTheirConnectors) // or many would hang below the border
{
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 300);
  const QRectF former = item("inner")->sceneBoundingRect();
  // Gives the sum 15 lines from 15 sources. When the sum moves into the group, each of these lines
  // crosses the border and gets a connector there, more than the former height of the group can
  // hold.
  for (int i = 0; i < 15; ++i)
  {
    const std::string name = "source " + std::to_string(i);
    root()->create("lirka.processing.sources.GaussInput", name);
    root()->connectSlots(name + ".Gauss input", "sum." + input()->getName());
  }
  const auto expectConnectorsInside = [&](const char* edit) {
    const QRectF border = item("inner")->sceneBoundingRect();
    for (const auto& [name, slot] : item("inner")->getSlotItems(DataRole::INPUT))
      EXPECT_LT(slot->sceneBoundingRect().bottom(), border.bottom()) << edit << ": " << name;
  };
  item("sum")->setSelected(true);
  drag(item("sum")->sceneBoundingRect().center(), item("inner")->mapToScene(100, 80));
  ASSERT_EQ(15, item("inner")->getNumberOfSlotsFor(DataRole::INPUT));
  expectConnectorsInside("moved in");
  stack.undo();
  EXPECT_EQ(former, item("inner")->sceneBoundingRect());
  stack.redo();
  // Makes the group smaller than its connectors need before each further edit, so that the edit
  // itself has to widen it: first a line that brings the sixteenth connector, then a connector
  // added by a command.
  item("inner")->setSize(400, 150);
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(
    output(), item("inner.sum")->getSlotItems(DataRole::INPUT).begin()->second, true, false));
  ASSERT_EQ(16, item("inner")->getNumberOfSlotsFor(DataRole::INPUT));
  expectConnectorsInside("connected");
  item("inner")->setSize(400, 150);
  const auto add = [](Group& group) { group.addConnector("another", true); };
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeConnectors>(
    *root()->getElementAs<Group>(GroupPath("inner")), "", add, scene()));
  expectConnectorsInside("added");
}

TEST_F(SceneTest, widensNoGroupForWhatALineHides)
{
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.sources.GaussInput", "source");
  item("inner")->setPos(0, 250);
  item("inner.source")->setPos(50, 50);
  item("sum")->setPos(900, 300);
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(
    item("inner.source")->getSlotItem(DataRole::OUTPUT, "Gauss input"), input(), true, true));
  QApplication::processEvents();
  const QRectF former = item("inner")->sceneBoundingRect();
  const QPointF middle = item("inner.source")->sceneBoundingRect().center();
  item("inner.source")->setSelected(true);
  // A move of (20, 20) from (50, 50) leads to (70, 70). This gives the group an occasion to fit
  // its contents, for which the hidden connector may not count, so its border stays the same.
  drag(middle, middle + QPointF(20, 20));
  EXPECT_EQ(QPointF(70, 70), item("inner.source")->pos());
  EXPECT_EQ(former, item("inner")->sceneBoundingRect());
}

TEST_F(SceneTest, undoesMovesOfLinesWithTheirNodes)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  output()->getConnections().front()->addConnectionAnchor({150, 70}, true);
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 300);
  // The first place lies in the root group, so the drag only moves the items; the second is inside
  // the inner group and changes their group as well. The group itself is taken out of the
  // selection, since it is to stay.
  for (const QPointF& place : {QPointF(600, 80), QPointF(100, 400)}) // the second one in the group
  {
    scene()->selectAll();
    item("inner")->setSelected(false);
    drag(item("sum")->sceneBoundingRect().center(), place);
    for (const auto& change : {&QUndoStack::undo, &QUndoStack::redo, &QUndoStack::undo})
    {
      scene()->selectNone();
      (stack.*change)();
      auto* const source = dynamic_cast<gui::Connectable*>(scene()->getElementByFullPath("inner.source"));
      const gui::Connectable* const present = source ? source : item("source");
      // The place of a node is kept relative to the source of its line. As source and node have
      // moved together, it must be (150, 70) after undo and after redo alike, whether the source
      // is in the group or not.
      EXPECT_EQ(QPointF(150, 70), present->getSlotItem(DataRole::OUTPUT, "Gauss input")
                                    ->getConnections()
                                    .front()
                                    ->getConnectionAnchorPoints()
                                    .front()
                                    ->posMiddle());
    }
  }
}

TEST_F(SceneTest, leavesDragNodesWhereTheyAreWhenOneEndOfTheirLineChangesItsGroup)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  output()->getConnections().front()->addConnectionAnchor({150, 40}, true);
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 300);
  // Lists the middles of all drag nodes in the scene, in its coordinates. Comparing whole lists
  // also shows when a line that is split at the border leaves a second copy of a node behind.
  const auto listNodes = [this] {
    std::vector<QPointF> nodes;
    for (const QGraphicsItem* shown : scene()->items())
      if (dynamic_cast<const gui::ConnectionAnchor*>(shown))
        nodes.push_back(shown->mapToScene(shown->boundingRect().center()));
    return nodes;
  };
  const std::vector<QPointF> expected = listNodes();
  ASSERT_EQ(1, expected.size());
  // Moves first the source and then the target into the group and out again. The line is split or
  // joined each time, and its coordinates follow the source, so the node has to be converted to
  // stay where users see it.
  for (const std::string name : {"source", "sum"})
  {
    const QPointF outside = item(name)->sceneBoundingRect().center(), inside = item("inner")->mapToScene(200, 80);
    scene()->select({item(name)});
    drag(outside, inside);
    ASSERT_TRUE(item("inner." + name));
    EXPECT_EQ(expected, listNodes()) << name << " moved in";
    drag(item("inner." + name)->sceneBoundingRect().center(), outside);
    ASSERT_TRUE(item(name));
    EXPECT_EQ(expected, listNodes()) << name << " moved out";
    // Takes back the moves out and in, and then redoes both, which also leaves the step outside
    // for the round with the next one.
    for (const auto change : {&QUndoStack::undo, &QUndoStack::undo, &QUndoStack::redo, &QUndoStack::redo})
    {
      (stack.*change)();
      EXPECT_EQ(expected, listNodes()) << name;
    }
  }
}

TEST_F(SceneTest, leavesDragNodesWhereTheyAreHoweverOftenUsersUndoAndRedo)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  output()->getConnections().front()->addConnectionAnchor({150, 40}, true);
  root()->create("lirka.processing.Group", "inner");
  // Places with fractions show whether the conversion between the coordinates of groups is exact.
  // If each undo and redo rounded a little, the error would add up over the five rounds and exceed
  // the tolerance at the end.
  item("inner")->setPos(0.4, 300.7); // as after dragging in a zoomed view
  item("source")->setPos(10.3, 20.6);
  const auto node = [this] { return output()->getConnections().front()->getLook().nodes.front(); };
  const QPointF former = node();
  scene()->select({item("source"), item("sum")});
  drag(item("source")->sceneBoundingRect().center(), item("inner")->mapToScene(100, 80));
  ASSERT_TRUE(item("inner.source"));
  for (int i = 0; i < 5; ++i)
  {
    stack.undo();
    stack.redo();
  }
  stack.undo();
  EXPECT_LT((node() - former).manhattanLength(), 1e-6);
}

TEST_F(SceneTest, leavesASelectedDragNodeWhereItIsWhenTheGroupBeforeItExpands) // as by undoing
{
  const GroupPtr inner = createInnerGroup();
  inner->addConnector("out", false);
  root()->connectSlots("inner.out", "sum.terms");
  item("inner")->setPos(0, 200);
  const gui::Connection* const line = input()->getConnections().front();
  gui::ConnectionAnchor* const node = input()->getConnections().front()->addConnectionAnchor(QPointF(150, 40), true);
  const QPointF place = node->scenePos();
  // Selected items take part in moves, so a selected node could be shifted along when the output
  // of the group jumps between its collapsed and its full width. Its place in the scene has to
  // stay in both directions.
  node->setSelected(true);
  for (const bool isCollapsed : {true, false})
  {
    dynamic_cast<gui::Group*>(item("inner"))->setCollapsed(isCollapsed);
    EXPECT_EQ(place, line->getConnectionAnchorPoints().front()->scenePos());
  }
}

TEST_F(SceneTest, bringsLinesBackAsTheyWereWithTheFormerComponentOfARobot)
{
  // The component begins with a class that offers joint angles. Loading a vehicle in its place
  // takes this slot away, and with it the line, its node and its state.
  const lirka::test::RobotSet::Slots arm{{"part", "'test.Arm': {}"}};
  lirka::test::RobotSet robot(arm);
  root()->create("lirka.processing.steps.Component", "robot");
  root()->getElement("robot")->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.part");
  root()->connectSlots("robot.Joint Angles", "sum.terms");
  input()->getConnections().front()->addConnectionAnchor({150, 40}, true);
  input()->getConnections().front()->setActivated(false);
  robot.load({{"part", lirka::test::VEHICLE}});
  ASSERT_TRUE(input()->getConnections().empty());

  const QTemporaryDir folder;
  const lirka::aux::Path file(folder.filePath("model.json").toStdString());
  // Written while the line is missing, so the file has to carry what is needed to bring it back.
  // The second scene reads this file before the arm returns, and must then show the line as the
  // first one does.
  rootItem->writeJson(file);
  gui::View later;
  const auto opened = boost::make_shared<gui::Group>(nullptr, later.getScene(), 250, 250, GroupPtr());
  later.getScene()->setGroup(opened);
  opened->readJson(file);
  robot.load(arm);
  for (const gui::Scene* present : {scene(), later.getScene()})
  {
    const std::vector<gui::Connection*> lines = gui::listLines(*present);
    ASSERT_EQ(1u, lines.size());
    EXPECT_EQ(1u, lines.front()->getConnectionAnchorPoints().size());
    // In the scene that stayed open the line comes back deactivated, as users had left it. In the
    // one read from the file it is active.
    EXPECT_EQ(present != scene(), lines.front()->isActivated()) << "No file keeps that.";
  }
}

TEST_F(SceneTest, takesDragNodesAlongWithTheGroupOfTheirLine)
{
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  inner->create("lirka.processing.sources.GaussInput", "source");
  inner->create("lirka.processing.steps.Sum", "sum");
  inner->connectSlots("source.Gauss input", "sum.terms");
  item("inner")->setPos(50, 250);
  item("inner.source")->setPos(50, 50);
  item("inner.sum")->setPos(300, 90);
  gui::Connection* const line =
    item("inner.source")->getSlotItem(DataRole::OUTPUT, "Gauss input")->getConnections().front();
  line->addConnectionAnchor({100, 20}, true);
  // Converts the place of the node from the coordinates of its line to those of the group. A place
  // that stays equal here means that the node goes along with the group, whatever the group does
  // in the scene.
  const auto placeInGroup = [&] {
    return item("inner")->mapFromItem(line, line->getConnectionAnchorPoints().front()->posMiddle());
  };
  const QPointF former = placeInGroup(), corner = item("inner")->scenePos();
  scene()->select({item("inner")});
  // Takes the group near its upper border, at (200, 10), where neither the steps nor the line lie,
  // and moves it by (60, 50).
  drag(corner + QPointF(200, 10), corner + QPointF(260, 60));
  ASSERT_NE(corner, item("inner")->scenePos());
  EXPECT_EQ(former, placeInGroup());
  const QPointF inScene = item("inner")->mapToScene(former);
  // Moves the border, and so the origin of the group, without moving the contents. The place in
  // the scene is the one to compare now, since the place within the group has to change to make up
  // for it.
  dynamic_cast<gui::Group&>(*item("inner")).moveBorder(QRectF(0, 200, 700, 400));
  EXPECT_EQ(inScene, item("inner")->mapToScene(placeInGroup())) << "The contents stay when the border moves.";

  scene()->selectNone();
  drag(item("inner.source")->sceneBoundingRect().center(), QPointF(500, 50));
  ASSERT_FALSE(item("inner.source"));
  const QList<QGraphicsItem*> items = scene()->items();
  EXPECT_TRUE(std::none_of(items.begin(), items.end(),
                           [](const QGraphicsItem* item) { return dynamic_cast<const gui::ConnectionAnchor*>(item); }))
    << "What is left of the line in the group would go back and forth.";
}

TEST_F(SceneTest, movesDragNodesWithASelectionThatLeavesTheSourceOfTheirLine)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  gui::Connection* const line = output()->getConnections().front();
  line->addConnectionAnchor({150, 70}, true);
  line->addConnectionAnchor({170, 70}, true);
  const gui::Connection::Look former = line->getLook();
  root()->create("lirka.processing.steps.Sum", "other");
  item("other")->setPos(0, 300);
  // In one round the target of the line moves with the node, in the other a step that has nothing
  // to do with the line. The source stays in both, so the node has to be moved by itself and
  // cannot rely on following the source.
  for (const std::string name : {"sum", "other"})
  {
    scene()->select({item(name), line->getConnectionAnchorPoints().front()});
    const QPointF middle = item(name)->sceneBoundingRect().center(), distance(40, 60);
    drag(middle, middle + distance);
    // Only the first of the two nodes is selected. It goes from (150, 70) by (40, 60) to (190,
    // 130), while the second one keeps its place.
    const gui::Connection::Look moved{{former.nodes.front() + distance, former.nodes.back()}, true};
    EXPECT_EQ(moved, line->getLook()) << name;
    // Element 0 of the path is its beginning, so element 1 is the point of the first node.
    EXPECT_EQ(moved.nodes.front(), QPointF(line->path().elementAt(1))) << name << ": the line leads through it.";
    stack.undo();
    EXPECT_EQ(former, line->getLook()) << name;
    stack.redo();
    EXPECT_EQ(moved, line->getLook()) << name;
    stack.undo();
  }
}

TEST_F(SceneTest, keepsSelectedWhatUsersDropIntoAGroup) // They go on placing it there.
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  output()->getConnections().front()->addConnectionAnchor({150, 70}, true);
  const gui::StickyNote* const note = scene()->addStickyNote(0, 60, 60, 40, "", 10, Qt::yellow);
  // Selects the steps, the line, its node and the note before the group exists, so the group does
  // not belong to the selection that is dropped into it.
  scene()->selectAll();
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 300);
  drag(item("source")->sceneBoundingRect().center(), item("inner")->mapToScene(50, 50));
  ASSERT_TRUE(item("inner.sum"));
  // The places in the scene of all that was dropped. They are read after the drop and compared
  // after a second drag, which moves everything by (20, 30) only if the whole selection has
  // survived the change of groups.
  const auto places = [&] {
    const auto* const line =
      item("inner.source")->getSlotItem(DataRole::OUTPUT, "Gauss input")->getConnections().front();
    return std::vector<QPointF>{item("inner.source")->scenePos(), item("inner.sum")->scenePos(), note->scenePos(),
                                line->getConnectionAnchorPoints().front()->scenePos()};
  };
  std::vector<QPointF> expected = places();
  for (QPointF& place : expected)
    place += QPointF(20, 30);
  const QPointF middle = item("inner.source")->sceneBoundingRect().center();
  drag(middle, middle + QPointF(20, 30));
  EXPECT_EQ(expected, places());
}

TEST_F(SceneTest, widensGroupsAroundWhatComesFromThePalette)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("wide.json").toStdString();
  // The steps are listed by their class, so keys repeat and each of them counts. The connection
  // names an output that no sum has, which makes the program complain in a dialog while the group
  // is created.
  std::ofstream(file) << R"({"groups": {"wide": {"meta": {"format": "1"}, "name": "wide", "steps": {
    "lirka.processing.steps.Sum": {"name": "a"}, "lirka.processing.steps.Sum": {"name": "b"},
    "lirka.processing.steps.Sum": {"name": "c"}, "lirka.processing.steps.Sum": {"name": "d"}},
    "connections": [{"source": "a.former", "target": "b.terms"}]}}})";
  QTimer answers; // to that which tells of the line
  QObject::connect(&answers, &QTimer::timeout, [] {
    if (QWidget* const dialog = QApplication::activeModalWidget())
      dialog->close();
  });
  answers.start(1);
  const auto declaration = boost::make_shared<GroupDeclaration>("wide", file, "wide", "Toys");
  declaration->declare();
  gui::ElementTab::Declarations offered;
  gui::ElementTab::add(offered, declaration);
  gui::ElementTab palette(nullptr);
  palette.fill(offered);
  palette.setCurrentIndex(palette.model()->index(0, 0));
  root()->create("lirka.processing.Group", "narrow");
  item("narrow")->setPos(0, 250);
  const auto areaOf = [&](const char* name) { return item(name)->mapRectToScene(item(name)->boundingRect()); };
  const QRectF former = areaOf("narrow");

  // A drop from another widget does not come through the viewport here but is made by hand and
  // sent to the group. The palette has to have the entry as its current one beforehand, since the
  // drop only names the palette as its source.
  QGraphicsSceneDragDropEvent drop(QEvent::GraphicsSceneDrop);
  drop.setSource(&palette);
  drop.setScenePos(former.center());
  scene()->sendEvent(item("narrow"), &drop);
  ASSERT_TRUE(item("narrow.wide"));
  // The new group begins where it was dropped, in the middle of the narrow one, and is too large
  // for what is left of it. The narrow group may grow to the right and downwards only, so its
  // upper left corner stays, and undo restores its size.
  EXPECT_EQ(former.center(), areaOf("narrow.wide").topLeft());
  EXPECT_TRUE(areaOf("narrow").contains(areaOf("narrow.wide")));
  EXPECT_EQ(former.topLeft(), areaOf("narrow").topLeft());
  stack.undo();
  EXPECT_FALSE(item("narrow.wide"));
  EXPECT_EQ(former, areaOf("narrow"));
}

TEST_F(SceneTest, undoesAMoveIntoAGroupThatTheDefaultThreadDidNotJoin)
{
  root()->create("lirka.processing.steps.NoopLooped", "looped");
  root()->create("lirka.processing.Group", "inner");
  gui::GraphicsBase* const thread = scene()->getElementByFullPath("default thread");
  ASSERT_TRUE(thread);
  // The default thread comes first in the list. It stays outside, and the command must neither
  // lose count of the elements behind it nor try to move the thread back when it is undone. The
  // places do not matter here.
  const std::vector<std::pair<gui::GraphicsBase*, QPointF>> dragged = {{thread, {}}, {item("sum"), {}}};
  undoRedo::push(std::make_unique<undoRedo::commands::MoveElement>(
    dragged, root()->getElementAs<Group>(GroupPath("inner")), scene()));
  ASSERT_TRUE(item("inner.sum"));
  stack.undo();
  EXPECT_TRUE(item("sum"));
  stack.redo();
  EXPECT_TRUE(item("inner.sum"));
}

TEST_F(SceneTest, bringsBackConnectorsWithTheirLines)
{
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  inner->create("lirka.processing.steps.Sum", "sum");
  inner->addConnector("in", true);
  root()->connectSlots("source.Gauss input", "inner.in");
  inner->connectSlots("in.output", "sum." + item("inner.sum")->getSlotItems(DataRole::INPUT).begin()->first);
  output()->getConnections().front()->addConnectionAnchor({150, 40}, true);
  item("inner")->plotAll();
  const auto before = rootItem->describeArchitecture();
  using Change = std::function<void(Group&)>;
  // Pairs of a change and an optional way to take it back; an empty function leaves this to the
  // command. Renaming gives both directions, removing and adding have none.
  const std::pair<Change, Change> changes[] = {{[](Group& group) { group.removeConnector("in", true); }, {}},
                                               {[](Group& group) { group.renameConnector("in", "input", true); },
                                                [](Group& group) { group.renameConnector("input", "in", true); }},
                                               {[](Group& group) { group.addConnector("out", false); }, {}}};
  for (const auto& [change, takeBack] : changes)
  {
    // The whole description of the architecture is compared, so the line with its node, the inner
    // connection and the open plots have to come back with the connector. The last undo of a round
    // restores the state from which the next one starts.
    undoRedo::push(std::make_unique<undoRedo::commands::ChangeConnectors>(*inner, "", change, scene(), takeBack));
    const auto after = rootItem->describeArchitecture();
    EXPECT_NE(before, after);
    stack.undo();
    EXPECT_EQ(before, rootItem->describeArchitecture());
    stack.redo();
    EXPECT_EQ(after, rootItem->describeArchitecture());
    stack.undo();
  }
  undoRedo::push(
    std::make_unique<undoRedo::commands::ChangeConnectors>(*inner, "", &Group::pruneUnusedConnectors, scene()));
  // Both ends of the remaining connector are used, so pruning changes nothing and no edit may be
  // recorded. The loop has undone everything, which leaves the index at 0.
  EXPECT_EQ(0, stack.index()) << "There is nothing to take back.";
}

TEST_F(SceneTest, takesBackTheNewSizeOfAGroup)
{
  root()->create("lirka.processing.Group", "outer");
  root()->getElementAs<Group>(GroupPath("outer"))->create("lirka.processing.Group", "inner");
  item("outer")->setPos(0, 200);
  root()->getElementAs<Group>(GroupPath("outer.inner"))->create("lirka.processing.steps.Sum", "step");
  item("outer.inner.step")->setPos(50, 50);
  item("outer.inner")->setSelected(true);
  // Unites the areas of all resize handles in the scene. If they sit at the corners of the group,
  // the middle of this area is that of the group. A group that is resized or moved by an undo has
  // to take its handles along.
  const auto expectHandlesAtCorners = [this] {
    QRectF area;
    for (const QGraphicsItem* shown : scene()->items())
      if (dynamic_cast<const gui::ResizeHandle*>(shown))
        area |= shown->sceneBoundingRect();
    EXPECT_EQ(item("outer.inner")->sceneBoundingRect().center(), area.center());
  };
  const QPointF corner = item("outer.inner")->sceneBoundingRect().bottomRight();
  const auto before = rootItem->describeArchitecture();
  drag(corner, corner + QPointF(50, 30));
  const auto after = rootItem->describeArchitecture();
  EXPECT_NE(before, after);
  stack.undo();
  EXPECT_EQ(before, rootItem->describeArchitecture());
  expectHandlesAtCorners();
  stack.redo();
  EXPECT_EQ(after, rootItem->describeArchitecture());
  item("outer")->setPos(30, 200); // as when its move is taken back
  expectHandlesAtCorners();

  const QPointF step = item("outer.inner.step")->scenePos(), former = item("outer.inner")->scenePos();
  // Pulls the upper left corner outwards. The origin of the inner group moves, so the place of the
  // step in its group has to change for it to stay where it is in the scene, and the outer group
  // must grow to enclose both.
  drag(former, former - QPointF(60, 40));
  EXPECT_EQ(former - QPointF(60, 40), item("outer.inner")->scenePos());
  EXPECT_EQ(step, item("outer.inner.step")->scenePos()) << "Users make room beside it.";
  EXPECT_TRUE(item("outer")->sceneBoundingRect().contains(item("outer.inner")->sceneBoundingRect()));
  stack.undo();
  EXPECT_EQ(former, item("outer.inner")->scenePos());
  EXPECT_EQ(step, item("outer.inner.step")->scenePos());
}

TEST_F(SceneTest, keepsContentsInsideWhenAGroupGetsItsFormerBorderElsewhere)
{
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", "step");
  item("inner")->setPos(0, 300);
  item("inner.step")->setPos(60, 60);
  // This is the first edit; pulling the corner is the second. Both change the border of the group.
  drag(item("source")->sceneBoundingRect().center(), item("inner")->mapToScene(5, 5)); // which widens it
  item("inner")->setSelected(true);
  const QPointF corner = item("inner")->scenePos();
  drag(corner, corner - QPointF(60, 40));
  ASSERT_EQ(2, stack.count());
  // Undo restores the border relative to where the group was, but meanwhile it lies elsewhere
  // without an edit that tells so. After both undos, the step must be at its former (60, 60)
  // inside the group and not at a distance of about a thousand.
  item("inner")->setPos(1000, 1000); // as by "Auto-position steps", which is no edit
  while (stack.canUndo())
    stack.undo();
  EXPECT_EQ(QPointF(60, 60), item("inner.step")->pos());
}

TEST_F(SceneTest, takesNoEditForAGroupThatStaysAsLargeAsItsContentsNeed)
{
  createInnerGroup();
  item("inner")->setPos(0, 300);
  item("inner.other")->setPos(100, 60);
  item("inner")->setSelected(true);
  // The corner is dragged to the middle of the step inside. In the first round the group shrinks
  // until it just holds the step, which is one edit. In the second it cannot shrink any further,
  // so nothing changes and nothing may be recorded.
  for (int i = 0; i < 2; ++i)
  {
    const QPointF corner = item("inner")->sceneBoundingRect().bottomRight();
    drag(corner, item("inner.other")->sceneBoundingRect().center());
  }
  EXPECT_EQ(1, stack.count()) << "Ctrl+Z would do nothing.";
}

TEST_F(SceneTest, letsUsersMoveAGroupAfterAMenuAtItsCorner)
{
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 200);
  item("inner")->setSelected(true);
  const QRectF area = item("inner")->sceneBoundingRect();
  const QPoint corner = view.mapFromScene(area.bottomRight());
  // Made by hand in pixels, to meet the handle at the corner. The group must not believe that it
  // is still being resized when the next press comes, so a drag from its middle moves it from (0,
  // 200) to (60, 240).
  QMouseEvent press(QEvent::MouseButtonPress, corner, view.viewport()->mapToGlobal(corner), Qt::RightButton,
                    Qt::RightButton, Qt::NoModifier);
  QApplication::sendEvent(view.viewport(), &press); // The menu takes the release.
  drag(area.center(), area.center() + QPointF(60, 40));
  EXPECT_EQ(QPointF(60, 240), item("inner")->pos());
}

// A right press on one of several selected steps must keep them all, as the menu is for the
// selection. It is done twice, because the release that belongs to the first press goes to the
// menu and the scene never sees it.
TEST_F(SceneTest, keepsTheSelectionWhileItsMenuOpensAgain)
{
  item("source")->setSelected(true);
  item("sum")->setSelected(true);
  const QPointF place = item("sum")->sceneBoundingRect().center();
  for (const char* const time : {"first", "second"})
  {
    mouse(QEvent::MouseButtonPress, place, Qt::RightButton);
    openMenu(place, [](const QMenu&) {}); // It also takes the release.
    EXPECT_EQ(2, scene()->selectedItems().size()) << time;
  }
}

TEST_F(SceneTest, opensTheMenuOfWhatIsClicked)
{
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 200);
  scene()->addStickyNote(500, 300, 150, 80, "important", 10, Qt::yellow);
  // The middle of the group, and a place on the note, which reaches from (500, 300) to (650, 380).
  // Both are outside the selected steps. A click there has to drop the selection and open the menu
  // of what lies below the mouse.
  for (const QPointF& place : {item("inner")->sceneBoundingRect().center(), QPointF(600, 360)})
  {
    item("source")->setSelected(true);
    item("sum")->setSelected(true);
    std::string first;
    openMenu(place, [&](const QMenu& menu) { first = menu.actions().front()->text().toStdString(); });
    EXPECT_NE("delete", first) << "It would delete the others.";
    EXPECT_TRUE(scene()->selectedItems().isEmpty());
  }
}

TEST_F(SceneTest, selectsOnlyTheLineWhoseMenuOpens)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  item("source")->setSelected(true);
  // Halfway between the two anchors lies the line and none of the steps. Its menu must replace the
  // former selection by the line alone.
  openMenu((output()->getConnectionAnchorInScene() + input()->getConnectionAnchorInScene()) / 2, [](const QMenu&) {});
  EXPECT_EQ(QList<QGraphicsItem*>{output()->getConnections().front()}, scene()->selectedItems())
    << "The next menu and the delete key would take both.";
}

TEST_F(SceneTest, opensTheMenuOfANodeWhileAStepIsSelected)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  const auto* const node = output()->getConnections().front()->addConnectionAnchor(QPointF(150, 40), true);
  const QPointF place = node->sceneBoundingRect().center();
  item("source")->setSelected(true);
  // The press comes first, as with a real mouse, since it decides about the selection before the
  // menu opens. The menu of a node has a single entry, which tells it from others.
  mouse(QEvent::MouseButtonPress, place, Qt::RightButton);
  int entries = 0;
  openMenu(place, [&](const QMenu& menu) { entries = menu.actions().size(); });
  EXPECT_EQ(1, entries) << "This one deletes the node, that of a selection the step.";
}

TEST_F(SceneTest, takesBackWhatUsersChooseForTheLookOfAGroup)
{
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 200);
  const auto before = rootItem->describeArchitecture();
  // The entries stand for three kinds of looks: collapsed, locked, and the colour of the group.
  // Searching all child actions of the menu also finds those in its submenus. The undo at the end
  // makes each choice start from the same state.
  for (const char* choice : {"collapse", "lock size/position", "white"})
  {
    openMenu(item("inner")->sceneBoundingRect().center(), [&](const QMenu& menu) {
      for (QAction* action : menu.findChildren<QAction*>())
        if (action->text() == choice)
          action->trigger();
    });
    const auto after = rootItem->describeArchitecture();
    EXPECT_NE(before, after) << choice;
    stack.undo();
    EXPECT_EQ(before, rootItem->describeArchitecture()) << choice;
    stack.redo();
    EXPECT_EQ(after, rootItem->describeArchitecture()) << choice;
    stack.undo();
  }
}

TEST_F(SceneTest, widensGroupsAroundOneThatExpandsUntilItCollapses)
{
  root()->create("lirka.processing.Group", "outer");
  root()->getElementAs<Group>(GroupPath("outer"))->create("lirka.processing.Group", "inner");
  item("outer")->setPos(0, 200);
  dynamic_cast<gui::Group*>(item("outer.inner"))->setCollapsed(true);
  item("outer.inner")->setPos(200, 80);
  // Opens the menu of the inner group at its present middle, which differs between its collapsed
  // and its full size, and triggers the entry that switches between them.
  const auto toggle = [this] {
    openMenu(item("outer.inner")->sceneBoundingRect().center(), [](const QMenu& menu) {
      for (QAction* action : menu.actions())
        if (action->text() == "collapse")
          action->trigger();
    });
  };
  const auto before = rootItem->describeArchitecture();
  toggle();
  const auto expanded = rootItem->describeArchitecture();
  EXPECT_TRUE(
    item("outer")->boundingRect().contains(item("outer.inner")->mapRectToParent(item("outer.inner")->boundingRect())));
  toggle();
  // Expanding has widened the outer group. Collapsing again has to give that room back, so the
  // description equals the one before both edits. The two undos then pass through the expanded
  // state in between.
  EXPECT_EQ(before, rootItem->describeArchitecture()) << "Somebody only looked into it.";
  stack.undo();
  EXPECT_EQ(expanded, rootItem->describeArchitecture());
  stack.undo();
  EXPECT_EQ(before, rootItem->describeArchitecture());
}

TEST_F(SceneTest, keepsPlotsOfElementsThatMoveIntoGroups)
{
  root()->create("lirka.processing.Group", "inner");
  item("source")->plotAll();
  rootItem->addPlotGroup("plots");
  // The plot is opened before the group of plots is added and does not belong to it. The pointer
  // becomes null if the window is destroyed, so it shows whether the same window lives on through
  // both moves.
  const QPointer<QDockWidget> window = item("source")->getChildWidgets().at(0);
  // The source goes into the inner group and out to the root group, whose path is empty. The undo
  // behind the loop takes back the second move only.
  for (const auto& [from, to] : {std::pair("source", "inner"), std::pair("inner.source", "")})
    undoRedo::push(std::make_unique<undoRedo::commands::MoveElement>(
      std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{item(from), item(from)->pos()}},
      scene()->getGroupItemAt(to)->getGroup(), scene()));
  stack.undo();
  ASSERT_TRUE(window);
  EXPECT_EQ(std::vector<QDockWidget*>{window}, item("inner.source")->getChildWidgets());
  rootItem->displayPlotGroup("plots");
  // Displaying the other group of plots has to hide this window, which proves that it still
  // belongs to the one where it was opened.
  EXPECT_FALSE(window->isVisible());
}

TEST_F(SceneTest, bringsPlotsBackWithTheirElementsAsTheyWere)
{
  item("source")->plotAll();
  item("source")->plotAll();
  // Two plots with different states are needed to see that each gets its own back: the first is
  // hidden, the second stays visible. Both windows are destroyed and made again by deleting the
  // source and undoing that.
  item("source")->getChildWidgets().at(0)->hide();
  scene()->deleteElements({item("source")}, true);
  stack.undo();
  std::vector<bool> areVisible;
  for (const QDockWidget* window : item("source")->getChildWidgets())
    areVisible.push_back(window->isVisible());
  EXPECT_EQ((std::vector<bool>{false, true}), areVisible);
}

TEST_F(SceneTest, writesPlotsInTheOrderOfTheirElements)
{
  std::vector<std::string> names;
  // Created in a mixed order, so that neither the order of creation nor chance gives the sorted
  // list that the file must have. A fixed order keeps files from changing without an edit.
  for (const char* name : {"h", "c", "f", "a", "g", "b", "e", "d"})
  {
    root()->create("lirka.processing.steps.Sum", name);
    item(name)->plotAll();
  }
  const lirka::aux::ConfigurationNode file = rootItem->describeArchitecture();
  for (const auto& [label, window] : file.get_child("ui generic.open plots"))
    names.push_back(window.get<std::string>("step"));
  EXPECT_EQ((std::vector<std::string>{"a", "b", "c", "d", "e", "f", "g", "h"}), names);
}

TEST_F(SceneTest, showsThreadsWhenAskedButNotThoseOfCollapsedGroups)
{
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->add(boost::make_shared<LoopedTrigger>(), "thread");
  gui::Element* const thread = scene()->getElementByFullPath("inner.thread");
  // A thread is visible if threads are shown and its group is expanded. The test goes through the
  // combinations in both orders: expanding while threads are hidden must not show it, and neither
  // must showing threads while the group is collapsed.
  view.hideTriggerConnections();
  auto& inner = dynamic_cast<gui::Group&>(*item("inner"));
  inner.setCollapsed(true);
  inner.setCollapsed(false);
  EXPECT_FALSE(thread->isVisible());
  inner.setCollapsed(true);
  view.showTriggerConnections();
  EXPECT_FALSE(thread->isVisible());
  inner.setCollapsed(false);
  EXPECT_TRUE(thread->isVisible());
}

TEST_F(SceneTest, leadsTheLineOfAThreadToTheMiddleOfAGroupThatUsersResize)
{
  // The looped step makes the default thread, whose line ends at the group that holds the step.
  createInnerGroup()->create("lirka.processing.steps.ExponentialSmoothing", "looped");
  gui::Element* const thread = scene()->getElementByFullPath("default thread");
  ASSERT_EQ(1, thread->getNumberOfConnections());
  const gui::Connection& line = *thread->getConnections().front();
  item("inner")->setSize(600, 300);
  // The current position of a path is its end. It is mapped from the line to the scene and has to
  // meet the anchor of the group, which has moved with the new size.
  EXPECT_EQ(line.getTarget()->getConnectionAnchorInScene(), line.mapToScene(line.path().currentPosition()));
}

TEST_F(SceneTest, undoesNothingWhereWhatAnEditChangedHasGone)
{
  using undoRedo::commands::ChangeParameterValue;
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  inner->addCustomParameter("lirka.aux.DoubleParameter", "gain");
  inner->addConnector("out", false);
  inner->create("lirka.processing.steps.Sum", "sum");
  auto& gain = *inner->getParameterAs<lirka::aux::DoubleParameter>("gain");
  // Both commands refer to something that is changed behind their back afterwards: the parameter
  // is removed, and the connector renamed. Their undo has to cope with that without throwing.
  undoRedo::push(std::make_unique<ChangeParameterValue<double, lirka::aux::DoubleParameter>>(gain, 0, 3, scene()));
  const DataSlotPtr connector = inner->getElementAs<Connectable>(GroupPath("out"))->getSlot(DataRole::INPUT, "input");
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(
    item("inner.sum")->getSlotItems(DataRole::OUTPUT).begin()->second,
    scene()->getGroupFor(inner)->getSinkConnectorItem(connector), true, false));
  ASSERT_EQ(1, inner->getDataConnections().size());
  // From here on the names that the commands knew are gone. The first undo must still remove the
  // connection, although its connector is called "result" now; the second finds no parameter to
  // set.
  inner->renameConnector("out", "result", false);
  inner->removeCustomParameter("gain");
  EXPECT_NO_THROW(stack.undo());
  EXPECT_TRUE(inner->getDataConnections().empty());
  EXPECT_NO_THROW(stack.undo());
}

TEST_F(SceneTest, takesBackOlderEditsAlsoAfterOneThatFails)
{
  // Counts how often it is in effect. The failing kind decrements the counter before it throws, as
  // an edit does that fails halfway.
  struct Edit : undoRedo::UndoCommand
  {
    Edit(gui::Scene* scene, int& changes, bool fails) : UndoCommand(scene), changes(changes), fails(fails) {}
    void redoAction() override { ++changes; }
    void undoAction() override
    {
      --changes;
      if (fails)
        LIRKA_THROW(lirka::aux::NotFoundException, "");
    }
    int& changes;
    const bool fails;
  };
  int changes = 0;
  undoRedo::push(std::make_unique<Edit>(scene(), changes, false));
  {
    // The macro makes one entry of three edits, the second of which fails when it is taken back.
    // Together with the edit before it, the counter is now at 4.
    const undoRedo::Macro macro("Moved selected elements");
    for (const bool fails : {false, true, false})
      undoRedo::push(std::make_unique<Edit>(scene(), changes, fails));
  }
  // The first undo ends with the exception inside the macro. The next one has to complete the
  // macro, which leaves 1, and the third takes back the single edit before it. Without that, one
  // failure would block all older edits.
  EXPECT_THROW(stack.undo(), lirka::aux::NotFoundException);
  stack.undo();
  EXPECT_EQ(1, changes);
  stack.undo();
  EXPECT_EQ(0, changes);
}

TEST_F(SceneTest, dragsTheSelectionByAnotherElementThatUsersTakeWithCtrl)
{
  createInnerGroup();
  item("inner")->setPos(0, 300);
  item("source")->setSelected(true);
  // With Ctrl held, a press on the sum adds it to the selection instead of replacing it, so the
  // drag moves both steps into the group by one edit.
  heldKeys = Qt::ControlModifier;
  const QPointF sum = item("sum")->sceneBoundingRect().center();
  drag(sum, item("inner")->mapToScene(200, 50));
  EXPECT_TRUE(item("inner.source") && item("inner.sum")) << "where both have been dropped";
  stack.undo();
  EXPECT_EQ(QPointF(0, 0), item("source")->pos());
  EXPECT_EQ(QPointF(200, 100), item("sum")->pos());
  scene()->selectNone();
  // Without movement, the same press and release toggle the sum: the first click selects it, the
  // second deselects it. The selection is cleared first to know where it begins.
  for (const bool isSelected : {true, false})
  {
    drag(sum, sum);
    EXPECT_EQ(isSelected, item("sum")->isSelected());
  }
}

TEST_F(SceneTest, leadsNoLineElsewhereByAClickOnItsInput)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  root()->create("lirka.processing.steps.Sum", "beside");
  // The two inputs are 4 apart, and the click 2 below the first lies in between and meets both. A
  // click may not lead the line over to the other input, so its number stays at one.
  item("beside")->setPos(item("sum")->pos() + QPointF(0, 4)); // Their inputs overlap.
  const QPointF slot = input()->getConnectionAnchorInScene() + QPointF(0, 2);
  drag(slot, slot);
  EXPECT_EQ(1, root()->getDataConnections().size());
}

TEST_F(SceneTest, deletesNothingWhileUsersDrag) // It would come back where it was at that moment.
{
  const QPointF step = item("sum")->sceneBoundingRect().center(), slot = output()->getConnectionAnchorInScene();
  // The drag begins once on the step, which moves it, and once on the output, which draws a line.
  // The delete key arrives while the button is still held, and the selected sum has to survive in
  // both cases.
  for (const QPointF& start : {step, slot})
  {
    item("sum")->setSelected(true);
    mouse(QEvent::MouseButtonPress, start, Qt::LeftButton);
    mouse(QEvent::MouseMove, start + QPointF(50, 50), Qt::LeftButton);
    QKeyEvent key(QEvent::KeyPress, Qt::Key_Delete, Qt::NoModifier);
    QApplication::sendEvent(scene(), &key);
    mouse(QEvent::MouseButtonRelease, start + QPointF(50, 50), Qt::NoButton);
    ASSERT_TRUE(item("sum"));
  }
}

TEST_F(SceneTest, writesInANoteOnlyWhenItIsClickedItself)
{
  // Items get the keyboard focus only in an active window, so this has to come before the clicks
  // on the text.
  QApplication::setActiveWindow(&view);
  view.setFocus();
  scene()->addStickyNote(150, 50, 300, 200, "check the gain", 12, Qt::cyan);
  const QPointF step = item("sum")->sceneBoundingRect().center(), text(300, 80);
  const std::function<void()> uses[] = {
    [&] { drag(step, step); },
    [&] { drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene()); },
    [&] { scene()->select({item("sum")}); }}; // as after pasting
  // Each round puts the cursor into the note by a click on its text and then does something else:
  // a click on a step, a new line, or a selection made by the program. After all of these no item
  // may hold the focus.
  for (const auto& useOthers : uses)
  {
    drag(text, text);
    EXPECT_TRUE(scene()->focusItem());
    useOthers();
    EXPECT_FALSE(scene()->focusItem()) << "Keys would change the note, and Ctrl+Z what is written there.";
  }
}

TEST_F(SceneTest, bringsDeletedElementsBack)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  item("sum")->setSelected(true);
  scene()->deleteSelectedElements(true);
  EXPECT_FALSE(root()->contains("sum"));
  stack.undo();
  // The sum comes back with its name and its place. The line that was deleted with it has tests of
  // its own.
  ASSERT_TRUE(root()->contains("sum"));
  EXPECT_EQ(QPointF(200, 100), item("sum")->pos());
}

TEST_F(SceneTest, leavesNoThreadBehindThatNobodyMade)
{
  root()->create("lirka.dynamics.NeuralField", "field");
  root()->create("lirka.processing.LoopedTrigger", "own");
  const auto own = root()->getElementAs<LoopedTrigger>(GroupPath("own"));
  // The field gets its own thread, and the default one, which its creation had made, is deleted.
  // Bringing the field back must not create the default thread again on the way, before the line
  // to its own thread exists.
  gui::Connectable::assignTrigger(own, root()->getElementAs<Connectable>(GroupPath("field")));
  scene()->deleteElements({scene()->getElementByFullPath("default thread")}, true);
  const auto elements = [this] { return root()->getElements().size(); };
  const size_t before = elements();
  item("field")->setSelected(true);
  // Copied while the field is selected and its thread is not, so the text does not contain a
  // thread that could drive the copy.
  const std::string text = gui::copySelection(*scene());
  scene()->deleteSelectedElements(true);
  stack.undo();
  EXPECT_EQ(before, elements());
  EXPECT_EQ(own, root()->getElementAs<Triggerable>(GroupPath("field"))->getLoopedTrigger());
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, root(), QPointF(), scene()));
  // Two more: the copied field, and the default thread that is created for it. One undo has to
  // remove both.
  EXPECT_EQ(before + 2, elements()) << "The copy needs the default thread.";
  stack.undo();
  EXPECT_EQ(before, elements());
}

TEST_F(SceneTest, tellsOfNoFaultsThatPassWhileElementsComeBack)
{
  root()->create("lirka.processing.steps.VariableGauss", "gauss");
  root()->create("lirka.processing.steps.PositionOfMaximum", "position");
  root()->connectSlots("source.Gauss input", "position.input");
  root()->connectSlots("sum.sum", "gauss.centers"); // which need more than the single number that a sum begins with
  root()->connectSlots("position.output", "sum.terms");
  // The errors so far are counted, since building the circle of lines may itself cause some. The
  // three steps depend on each other, so whichever comes back first lacks its input for a while.
  // When all are back, the gauss step must be active and no error may have been added.
  const size_t known = log.errors().size();
  scene()->selectNone();
  for (const char* name : {"sum", "gauss", "position"})
    item(name)->setSelected(true);
  scene()->deleteSelectedElements(true);
  stack.undo();
  EXPECT_EQ(Triggerable::STATE_ACTIVE, root()->getElementAs<Triggerable>(GroupPath("gauss"))->getState());
  EXPECT_EQ(known, log.errors().size());
}

TEST_F(SceneTest, letsReadersFindBuffersThatComeBack)
{
  root()->create("lirka.processing.steps.BufferReader", "reader");
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.dynamics.NeuralField", "field");
  // Compares the data that the reader puts out with the buffer of the field as it is now. A reader
  // that had kept the data of the deleted field would fail here.
  const auto expectFinds = [this] {
    EXPECT_EQ(root()->getElementAs<Connectable>(GroupPath("inner.field"))->getBuffer("activation"),
              root()->getElementAs<Connectable>(GroupPath("reader"))->getOutput("buffer value"));
  };
  const auto path = root()->getElement(GroupPath("reader"))->getParameterAs<lirka::aux::StringParameter>("buffer path");
  path->setValue("inner.field.activation");
  expectFinds();
  scene()->selectNone();
  item("inner.field")->setSelected(true);
  scene()->deleteSelectedElements(true);
  stack.undo();
  expectFinds();

  gui::GraphicsBase* const field = item("inner.field");
  // The reader finds the buffer by a path in one of its parameters. Moving the field to the root
  // group shortens this path, and undo has to restore the longer one.
  undoRedo::push(std::make_unique<undoRedo::commands::MoveElement>(
    std::vector<std::pair<gui::GraphicsBase*, QPointF>>{{field, field->pos()}}, root(), scene()));
  EXPECT_EQ("field.activation", path->getValue()) << "or it would find nothing in the file";
  stack.undo();
  EXPECT_EQ("inner.field.activation", path->getValue());

  item("reader")->setSelected(true);
  item("inner")->setSelected(true);
  const std::string text = gui::copySelection(*scene());
  // The originals are deleted before the copies are pasted, so the copies get the same names and
  // the lookup by path finds them.
  scene()->deleteSelectedElements(true);
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, root(), QPointF(), scene()));
  expectFinds();
}

TEST_F(SceneTest, keepsWhatUsersSeeInTheFile)
{
  const QTemporaryDir folder;
  const lirka::aux::Path file((folder.path() + "/model.json").toStdString());
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", "sum");
  item("inner")->setPos(50, 250);
  item("inner.sum")->setPos(7.5, 60);
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  output()->getConnections().front()->addConnectionAnchor({150, 70}, true);
  scene()->addStickyNote(300, 10, 120, 80, "check the gain", 12, Qt::cyan);
  item("source")->plotAll();
  // The zoom is set in percent but read as a factor, hence 80 here and 0.8 at the end.
  view.setZoomLevel(80);
  rootItem->writeJson(file);

  view.resetViewport();
  // A new root group replaces the old one in the scene. The check that "source" is gone makes sure
  // that what is compared below comes from the file and not from before.
  const auto loaded = boost::make_shared<gui::Group>(nullptr, view.getScene(), 250, 250, GroupPtr());
  loaded->getGroup()->setName("root");
  scene()->setGroup(loaded);
  ASSERT_EQ(nullptr, item("source"));
  loaded->readJson(file);
  EXPECT_EQ(file.toString(), loaded->getFileName());
  EXPECT_EQ(QPointF(200, 100), item("sum")->pos());
  EXPECT_EQ(QPointF(50, 250), item("inner")->pos());
  EXPECT_EQ(QPointF(7.5, 60), item("inner.sum")->pos());
  ASSERT_EQ(1, output()->getConnections().size());
  ASSERT_EQ(1, output()->getConnections().front()->getConnectionAnchorPoints().size());
  // The node is at the same place relative to the source of its line, and the step in the group at
  // the same place within the group, including the fraction of 7.5.
  EXPECT_EQ(QPointF(150, 70), output()->getConnections().front()->getConnectionAnchorPoints()[0]->posMiddle());
  ASSERT_EQ(1, scene()->getStickyNotes().size());
  EXPECT_EQ("check the gain", scene()->getStickyNotes().front()->getText());
  EXPECT_EQ(1, item("source")->getChildWidgets().size());
  EXPECT_EQ(0.8, view.getZoomLevel());
}

TEST_F(SceneTest, copiesLinkedGroupsIntoArchitecturesElsewhere)
{
  const QTemporaryDir folder;
  ASSERT_TRUE(QDir(folder.path()).mkpath("parts"));
  root()->create("lirka.processing.Group", "part");
  root()->getElementAs<Group>("part")->create("lirka.processing.steps.Sum", "sum");
  root()->writeJson(folder.filePath("parts/library.json").toStdString());
  root()->create("lirka.processing.Group", "outer");
  // The linked file is given relative to the file of the current architecture, so the name of the
  // latter has to be set before the group is linked.
  lirka::aux::setCurrentArchitectureFileName(folder.filePath("model.json").toStdString());
  root()->getElementAs<Group>("outer")->createLinkedGroup("part", "parts/library.json");
  item("outer")->setSelected(true);
  const std::string text = gui::copySelection(*scene());
  // Without a current file the relative path leads nowhere. The copied text therefore has to say
  // where the library is, or the pasted group would lack its contents.
  lirka::aux::setCurrentArchitectureFileName("");
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, root(), QPointF(), scene()));
  EXPECT_TRUE(item("outer 2.part 2.sum"));
}

TEST_F(SceneTest, writesWhatItHasReadWithoutAChange)
{
  const QTemporaryDir folder;
  // Writes to the given file and returns its text, so that two versions can be compared letter by
  // letter.
  const auto write = [&](const boost::shared_ptr<gui::Group>& architecture, const QString& name) {
    architecture->writeJson(folder.filePath(name).toStdString());
    QFile file(folder.filePath(name));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    return file.readAll().toStdString();
  };
  // Far to the left, so that showAll() has to compute a zoom and a place for the view. The file
  // holds them too, and reading and writing must not change their digits.
  item("source")->setPos(-977, 0);
  view.showAll();
  const std::string text = write(rootItem, "model.json");

  view.resetViewport();
  const auto loaded = boost::make_shared<gui::Group>(nullptr, view.getScene(), 250, 250, GroupPtr());
  loaded->getGroup()->setName("root");
  scene()->setGroup(loaded);
  loaded->readJson(folder.filePath("model.json").toStdString());
  QApplication::processEvents();
  EXPECT_EQ(text, write(loaded, "again.json"));
}

TEST_F(SceneTest, showsTemplatesAndExamplesApartWhenUsersWantAllNames)
{
  const auto mode =
    lirka::aux::Singleton<gui::Settings>::getInstance()->getParameter("displaySettings.default step display mode");
  // The option belongs to the settings that all tests share, which is why it is set back at the
  // end. Every step now needs the room for its full name.
  const auto choose = [&](const char* name) {
    boost::dynamic_pointer_cast<lirka::aux::EnumParameter>(mode)->setValue(name);
  };
  choose("ICON_AND_TEXT");
  for (const char* name : {"resources/groupTemplates/elementaryBehavior", "resources/groupTemplates/fieldTemplates",
                           "examples/comparison", "examples/memory"})
  {
    view.resetViewport();
    const auto loaded = boost::make_shared<gui::Group>(nullptr, view.getScene(), 250, 250, GroupPtr());
    scene()->setGroup(loaded);
    // Needs the environment to tell where the sources lie, since the architectures to check are
    // those that come with the program.
    loaded->readJson(std::string(getenv("LIRKA_SOURCE_DIR")) + "/" + name + ".json");
    std::vector<const gui::StepItem*> steps;
    for (const QGraphicsItem* item : scene()->items())
      if (const auto* const step = dynamic_cast<const gui::StepItem*>(item))
        steps.push_back(step);
    EXPECT_GT(steps.size(), 1);
    // Compares the steps in pairs. Those with different parents are left out, since they belong to
    // different groups and their borders have different origins.
    for (const gui::StepItem* step : steps)
      for (const gui::StepItem* other : steps)
        EXPECT_TRUE(step == other || step->parentItem() != other->parentItem()
                    || !step->getBorder().intersects(other->getBorder()))
          << step->getElement()->getFullPath() << " and " << other->getElement()->getFullPath();
  }
  choose("TEXT_FOR_LOOPED");
}

TEST_F(SceneTest, keepsTheNodesOfLinesThatMoveOrArePasted)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  // The place of the first node relative to the source of its line, or the origin if it has none,
  // which no test value equals.
  const auto nodeOf = [](gui::DataSlotItem* source) {
    const auto nodes = source->getConnections().front()->getConnectionAnchorPoints();
    return nodes.empty() ? QPointF() : nodes.front()->posMiddle();
  };
  output()->getConnections().front()->addConnectionAnchor({150, 70}, true);
  scene()->addStickyNote(0, 200, 120, 80, "check the gain", 12, Qt::cyan);
  scene()->selectAll();
  const std::string text = gui::copySelection(*scene());
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, root(), QPointF(500, 300), scene()));
  auto* const pasted = item("source 2");
  EXPECT_EQ(QPointF(150, 70), nodeOf(pasted->getSlotItem(DataRole::OUTPUT, "Gauss input")));
  const QPointF note = scene()->getStickyNotes().back()->scenePos();
  // The paste leaves its copies selected, so taking hold of the copied source moves them all by
  // (40, 80), including the note. The node keeps its place relative to the source.
  drag(pasted->sceneBoundingRect().center(), pasted->sceneBoundingRect().center() + QPointF(40, 80));
  EXPECT_EQ(QPointF(150, 70), nodeOf(pasted->getSlotItem(DataRole::OUTPUT, "Gauss input")));
  EXPECT_EQ(note + QPointF(40, 80), scene()->getStickyNotes().back()->scenePos());
  // The first undo takes back the drag, the second the paste. The note that remains is the
  // original one at its old place.
  stack.undo();
  stack.undo();
  EXPECT_EQ(1, scene()->getStickyNotes().size());
  EXPECT_EQ(QPointF(0, 200), scene()->getStickyNotes().back()->scenePos());

  root()->create("lirka.processing.Group", "inner");
  root()->create("lirka.processing.Group", "outer");
  const auto moveTo = [&](const char* group, const std::list<QGraphicsItem*>& items) {
    dynamic_cast<gui::Group*>(item(group))->addElements(items);
  };
  // The group takes the items directly here, without a command. The line is led anew when both its
  // steps go into a group, and stays inside when that group goes into another; its node has to
  // survive both.
  moveTo("inner", {item("source"), item("sum")});
  moveTo("outer", {item("inner")});
  EXPECT_EQ(QPointF(150, 70), nodeOf(item("outer.inner.source")->getSlotItem(DataRole::OUTPUT, "Gauss input")));
}

TEST_F(SceneTest, hidesWhatMovesIntoACollapsedGroup)
{
  root()->create("lirka.processing.Group", "inner");
  auto* const inner = dynamic_cast<gui::Group*>(item("inner"));
  // The group is collapsed first. What comes in later has to be hidden like everything that was
  // there when it collapsed.
  inner->setCollapsed(true);
  inner->addElements({item("sum")});
  EXPECT_FALSE(item("inner.sum")->isVisible());
}

TEST_F(SceneTest, letsUsersResizeAGroupThatTheyHaveJustExpanded)
{
  root()->create("lirka.processing.Group", "inner");
  auto* const group = dynamic_cast<gui::Group*>(item("inner"));
  group->setSelected(true);
  // A selected group has resize handles as items of their own. Collapsing may remove them, but
  // expanding has to bring them back, which the number of items shows.
  const int items = scene()->items().size();
  group->setCollapsed(true);
  group->setCollapsed(false);
  EXPECT_EQ(items, scene()->items().size()) << "Its handles have gone.";
}

TEST_F(SceneTest, takesStepsOutOfTheirGroupWhenUsersDropThemOnALinkedOne) // which would hide them
{
  const QTemporaryDir folder;
  const std::string file = (folder.path() + "/model.json").toStdString();
  createInnerGroup();
  item("inner")->setPos(0, 200);
  rootItem->writeJson(file);
  const auto linked = root()->createLinkedGroup("inner", file);
  scene()->place(linked, QPointF(0, 500));
  // A little off the middle of the linked group, where the sum is to be dropped. A linked group
  // cannot take the step, so it goes to the root group below, leaving its own group as users
  // wanted. One undo puts it back.
  const QPointF place = scene()->getGraphicsItemFor(linked)->sceneBoundingRect().center() + QPointF(50, 30);
  drag(item("inner.other")->sceneBoundingRect().center(), place);
  ASSERT_TRUE(item("other"));
  EXPECT_EQ(nullptr, item("other")->parentItem());
  stack.undo();
  EXPECT_TRUE(item("inner.other"));
}

TEST_F(SceneTest, showsAnImportedGroupAsItsFileDoes)
{
  const QTemporaryDir folder;
  const std::string file = (folder.path() + "/model.json").toStdString();
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>("inner")->create("lirka.processing.Group", "nested");
  // The nested group is smaller than its surroundings and away from the corner, so a default size
  // or place would be noticed.
  item("inner.nested")->setSize(100, 100);
  item("inner.nested")->setPos(70, 60);
  item("inner")->setSize(321, 234);
  item("inner")->setPos(50, 250);
  dynamic_cast<gui::Group*>(item("inner"))->setCollapsed(true);
  rootItem->writeJson(file);
  root()->importGroupFromFile("inner", file);
  // The name "inner" is taken, hence the number. The group was saved collapsed, so its full size
  // can be compared only after expanding it.
  auto* const imported = dynamic_cast<gui::Group*>(item("inner 2"));
  ASSERT_TRUE(imported && imported->isCollapsed());
  imported->setCollapsed(false);
  EXPECT_EQ(321, imported->width());
  EXPECT_EQ(QPointF(50, 250), imported->pos());
  const auto linked = root()->createLinkedGroup("inner", file);
  // A linked group takes its size and contents from the file but not its place. It begins at the
  // origin until users put it somewhere, and placing it must not shift the group nested in it.
  EXPECT_EQ(234, scene()->getGraphicsItemFor(linked)->height());
  EXPECT_EQ(QPointF(), scene()->getGraphicsItemFor(linked)->pos()) << "where users have put it";
  scene()->place(linked, QPointF(500, 250));
  EXPECT_EQ(QPointF(70, 60), item(linked->getName() + ".nested")->pos());
}

TEST_F(SceneTest, bendsNoLinesInALinkedGroup) // whose file would straighten them again
{
  const QTemporaryDir folder;
  const std::string file = (folder.path() + "/model.json").toStdString();
  const GroupPtr inner = createInnerGroup();
  inner->create("lirka.processing.sources.GaussInput", "cue");
  inner->connectSlots("cue.Gauss input", "other.terms");
  item("inner.other")->setPos(250, 40);
  // The line is found by the path of its group and its two slots, named relative to that group. It
  // is bent before saving, so the linked copy has one node from the file.
  scene()->findLine("inner", "cue.Gauss input", "other.terms")->addConnectionAnchor({100, 50}, true);
  rootItem->writeJson(file);
  scene()->place(root()->createLinkedGroup("inner", file), QPointF(0, 200));
  const gui::Connection& line = *scene()->findLine("inner 2", "cue.Gauss input", "other.terms");
  const gui::Connection::Look former = line.getLook();
  // At 80 percent of its length, where a double click would add another node to an ordinary line.
  const QPointF place = line.mapToScene(line.path().pointAtPercent(.8));
  mouse(QEvent::MouseButtonDblClick, place, Qt::LeftButton);
  mouse(QEvent::MouseButtonRelease, place, Qt::NoButton);
  ASSERT_FALSE(line.getConnectionAnchorPoints().empty());
  // Dragging the node that the file provides must fail as well. The look of the line stays as it
  // was, and nothing is recorded, since there is nothing to take back.
  const QPointF node = line.getConnectionAnchorPoints().front()->sceneBoundingRect().center();
  drag(node, node + QPointF(20, 20));
  EXPECT_EQ(former, line.getLook());
  EXPECT_EQ(0, stack.count());
}

TEST_F(SceneTest, showsALinkedGroupAsItsFileDoesNow)
{
  const QTemporaryDir folder;
  const std::string library = (folder.path() + "/library.json").toStdString();
  const std::string model = (folder.path() + "/model.json").toStdString();
  root()->create("lirka.processing.Group", "inner");
  for (const std::string name : {"sum", "other"})
    root()->getElementAs<Group>("inner")->create("lirka.processing.steps.Sum", name);
  root()->getElementAs<Group>("inner")->connectSlots("sum.sum", "other.terms");
  const auto lineIn = [&](const std::string& group) { return scene()->findLine(group, "sum.sum", "other.terms"); };
  const auto nodesIn = [&](const std::string& group) {
    std::vector<double> places;
    for (const gui::ConnectionAnchor* node : lineIn(group)->getConnectionAnchorPoints())
      places.push_back(node->posMiddle().x());
    return places;
  };
  // Gives the group a look that one number describes: the place of the sum and of the only node.
  // An older node is deleted first, so that there is exactly one again. The whole architecture is
  // written as the library.
  const auto saveLibrary = [&](double place, double size) {
    item("inner.sum")->setPos(place, place);
    gui::Connection* const line = lineIn("inner");
    if (!line->getConnectionAnchorPoints().empty())
      line->deleteAnchor(line->getConnectionAnchorPoints().front());
    line->addConnectionAnchor({place, place}, true);
    item("inner")->setSize(size, size);
    rootItem->writeJson(library);
  };
  saveLibrary(50, 200);
  // The linked group becomes "inner 2", the imported one "inner 3". Both have to show the node as
  // the file has it now, at 50.
  scene()->place(root()->createLinkedGroup("inner", library), QPointF(500, 250));
  scene()->place(root()->importGroupFromFile("inner", library), QPointF());
  for (const std::string name : {"inner 2", "inner 3"})
    EXPECT_EQ(std::vector<double>{50}, nodesIn(name)) << name;
  rootItem->writeJson(model);
  // The library changes after the model has been saved. When the model is opened, its linked group
  // must show the new state of the library, 150 and 300, but stay at (500, 250), where the model
  // has put it.
  saveLibrary(150, 300);

  view.resetViewport();
  const auto loaded = boost::make_shared<gui::Group>(nullptr, view.getScene(), 250, 250, GroupPtr());
  loaded->getGroup()->setName("root");
  scene()->setGroup(loaded);
  loaded->readJson(model);
  EXPECT_EQ(QPointF(500, 250), item("inner 2")->pos());
  EXPECT_EQ(300, item("inner 2")->width()) << "Users could not make it larger.";
  EXPECT_EQ(QPointF(150, 150), item("inner 2.sum")->pos());
  EXPECT_EQ(std::vector<double>{150}, nodesIn("inner 2"));
}

TEST_F(SceneTest, groupsHoldALinkedOneThatHasGrownInItsOwnFile)
{
  const QTemporaryDir folder;
  const std::string library = (folder.path() + "/library.json").toStdString();
  const std::string model = (folder.path() + "/model.json").toStdString();
  const auto saveLibrary = [&](double size) {
    item("part")->setSize(size, size);
    rootItem->writeJson(library);
  };
  root()->create("lirka.processing.Group", "part");
  saveLibrary(100);
  root()->create("lirka.processing.Group", "outer");
  root()->getElementAs<Group>("outer")->create("lirka.processing.Group", "middle");
  item("outer")->setSize(400, 400);
  item("outer.middle")->setSize(300, 300);
  const std::string linked =
    root()->getElementAs<Group>(GroupPath("outer.middle"))->createLinkedGroup("part", library)->getFullPath();
  // At (50, 50) the linked group of size 100 fits into the one of 300, which fits into the one of
  // 400. Once the library has made it 600 wide, it reaches to 650, so both groups around it have
  // to grow when the model is read.
  item(linked)->setPos(50, 50);
  rootItem->writeJson(model);
  root()->remove(root()->getElement(GroupPath("outer")));
  saveLibrary(600);
  rootItem->readJson(model);
  // Checks two steps of the nesting: the linked group in the middle one, and the middle one in the
  // outer one. The path is kept as text, because the items are replaced when the model is read.
  for (const std::string& path : {linked, std::string("outer.middle")})
    EXPECT_TRUE(item(path)->parentItem()->boundingRect().contains(item(path)->getBorder())) << path;
  EXPECT_EQ(600, item(linked)->width());
}

TEST_F(SceneTest, linkedGroupsHoldWhatAScriptHasAddedToTheirFile)
{
  const QTemporaryDir folder;
  const std::string library = folder.filePath("library.json").toStdString();
  const std::string model = folder.filePath("model.json").toStdString();
  // The file has two steps but a place for only one of them, as after adding a step by hand. The
  // size fits the old step, so the scene has to find a place for the new one and, if needed, more
  // room in the group.
  std::ofstream(library) << R"({"meta": {"format": "1"}, "groups": {"part": {
    "steps": {"lirka.processing.steps.Sum": {"name": "old"}, "lirka.processing.steps.Sum": {"name": "new"}},
    "ui": {"": {"type": "step", "step": "old", "positionX": "30", "positionY": "40"}},
    "ui generic": {"uncollapsed width": "180", "uncollapsed height": "90"}}}})";
  for (const std::string isCollapsed : {"false", "true"})
  {
    // The pieces of raw text end right after an opening quotation mark, so the name of the library
    // and the state end up inside quotes. The entry for the sum is there so that the file counts
    // as one with places.
    std::ofstream(model) << R"({"meta": {"format": "1"}, "name": "root", "ui": {"": {"type": "step", "step": "sum"}},
      "groups": {"own": {"linked group name": "part", "linked file": ")"
                         << library << R"(", "ui generic": {"collapsed": ")" << isCollapsed << "\"}}}}";
    // The second round reads what the program itself has written after the first, in which the new
    // step may no longer be an unknown one. The group is deleted at the end, so that the next
    // reading does not meet it.
    for (const char* const time : {"first", "second"})
    {
      rootItem->readJson(model);
      auto* const group = dynamic_cast<gui::Group*>(item("own"));
      group->setCollapsed(false);
      // The group is expanded for the check, as a collapsed one has another border. The border of
      // the group is moved to the origin, since that of the step is relative to its group.
      EXPECT_TRUE(QRectF(QPointF(), group->getBorder().size()).contains(item("own.new")->getBorder()))
        << isCollapsed << ", " << time;
      group->setCollapsed(isCollapsed == "true");
      rootItem->writeJson(model);
      scene()->deleteElements({group}, true);
    }
  }
}

TEST_F(SceneTest, takesBackMovesOfElementsThatUsersHoldByTheirEdge)
{
  const QPointF former(200.5, 100.5); // The pixel that shows the edge begins outside.
  item("sum")->setPos(former);
  // Begins at a pixel in the middle of the sum and goes up while the pixel above still shows it.
  // The last one is the edge. With the sum at half pixels, the scene point of this pixel may lie
  // outside, though the press still takes the sum.
  QPoint edge = view.mapFromScene(item("sum")->sceneBoundingRect().center());
  while (view.items(edge - QPoint(0, 1)).contains(item("sum")))
    edge -= QPoint(0, 1);
  drag(view.mapToScene(edge), view.mapToScene(edge + QPoint(60, 40)));
  ASSERT_NE(former, item("sum")->pos());
  stack.undo();
  EXPECT_EQ(former, item("sum")->pos());
}

TEST_F(SceneTest, takesBackWhatUsersHaveImported)
{
  const QTemporaryDir folder;
  const QString file = folder.path() + "/model.json";
  root()->create("lirka.processing.Group", "inner");
  QTimer answers;
  // Answers every dialog that the import opens: it names the file in the one that asks for it and
  // accepts the others, such as the complaint about the connection that leads nowhere.
  QObject::connect(&answers, &QTimer::timeout, [&] {
    auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (auto* const files = qobject_cast<QFileDialog*>(dialog))
      files->selectFile(file);
    if (dialog)
      dialog->accept();
  });
  answers.start(1);
  // Four cases: imported or linked, each from a faultless file and from one with a connection
  // between elements that do not exist. A complaint during the import must not leave the group out
  // of the history.
  for (const char* fault : {"", R"("connections": [{"source": "gone.output", "target": "gone.input"}],)"})
    for (const bool isLinked : {false, true})
    {
      std::ofstream(file.toStdString())
        << R"({"groups": {"inner": {"meta": {"format": "1"}, )" << fault
        << R"("name": "inner", "steps": {"lirka.dynamics.Preshape": {"name": "looped"}}}}})";
      scene()->importGroup(isLinked);
      ASSERT_TRUE(item("inner 2"));
      stack.undo();
      EXPECT_FALSE(item("inner 2"));
      stack.redo();
      ASSERT_TRUE(item("inner 2"));
      // The redo has to make a group of the same kind, and the last undo clears the name "inner 2"
      // for the next case.
      EXPECT_EQ(isLinked, root()->getElementAs<Group>(GroupPath("inner 2"))->isLinked());
      stack.undo();
    }
}

TEST_F(SceneTest, tellsWhichDataAFileDoesNotHold)
{
  root()->create("lirka.dynamics.Preshape", "memory");
  item("memory")->setPos(0, 200);
  QString told;
  QTimer answers;
  // The first dialog asks for a file and gets one that holds no data. The next one explains what
  // is wrong, so the texts of its labels are collected before it is accepted.
  QObject::connect(&answers, &QTimer::timeout, [&] {
    auto* const dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
    if (auto* const files = qobject_cast<QFileDialog*>(dialog))
      files->selectFile(QString(getenv("LIRKA_SOURCE_DIR")) + "/README.md");
    else if (dialog)
      for (const QLabel* label : dialog->findChildren<QLabel*>())
        told += label->text();
    if (dialog)
      dialog->accept();
  });
  answers.start(1);
  openMenu(item("memory")->sceneBoundingRect().center(), [](const QMenu& menu) {
    for (QAction* const action : menu.findChildren<QAction*>())
      if (action->text() == "load ...")
        return action->trigger();
  });
  EXPECT_TRUE(told.contains("This file was not saved from \"activation\"")) << told.toStdString();
}

TEST_F(SceneTest, takesBackWhatHasReplacedTheMemoryOfAStep)
{
  root()->create("lirka.dynamics.Preshape", "memory");
  item("memory")->setPos(0, 200);
  const DataSlotPtr slot = root()->getElementAs<Step>(GroupPath("memory"))->getSlot(DataRole::OUTPUT, "activation");
  // The test writes to the memory of the step through this data. The average of the matrix is
  // enough to tell the states apart, as all values are equal.
  const auto data = boost::dynamic_pointer_cast<lirka::aux::MatData>(slot->getData());
  const auto worth = [&] { return cv::mean(data->getData())[0]; };
  const QTemporaryDir folder;
  const QString file = folder.filePath("learned.csv");
  // Written before the memory is filled with 0.5. Loading this file therefore gives 0, the same as
  // a reset, and both choices can be checked in one loop.
  slot->writeDataToFile(lirka::aux::Path(file.toStdString())); // zeros
  data->setData(cv::Mat(data->getData().size(), CV_32F, cv::Scalar(0.5)));
  QTimer answers;
  QObject::connect(&answers, &QTimer::timeout, [&] {
    if (auto* const files = qobject_cast<QFileDialog*>(QApplication::activeModalWidget()))
    {
      files->selectFile(file);
      // QFileDialog declares accept() as protected, whereas it is public in QDialog.
      static_cast<QDialog*>(files)->accept();
    }
  });
  answers.start(1);
  for (const char* const choice : {"reset memory", "load ..."})
  {
    openMenu(item("memory")->sceneBoundingRect().center(), [&](const QMenu& menu) {
      for (QAction* const action : menu.findChildren<QAction*>())
        if (action->text() == choice)
          return action->trigger();
    });
    EXPECT_EQ(0, worth()) << choice;
    stack.undo();
    EXPECT_EQ(0.5, worth()) << choice;
    stack.redo();
    EXPECT_EQ(0, worth()) << choice;
    stack.undo();
  }
  const lirka::aux::Path all(folder.filePath("model.data").toStdString());
  root()->writeDataFile(all);
  // The file with all data was written when the memory held 0.5; now it holds 0.25. Reading the
  // file through a command brings 0.5, and undo must return to 0.25, what was there right before
  // the command.
  data->setData(cv::Mat(data->getData().size(), CV_32F, cv::Scalar(0.25)));
  const auto read = [&](Connectable& architecture) { architecture.readDataFile(all); };
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeConnectable>(*root(), "", read, scene()));
  EXPECT_EQ(0.5, worth());
  stack.undo();
  EXPECT_EQ(0.25, worth());
}

TEST_F(SceneTest, showsAGroupFromAFileWhereUsersWantIt)
{
  const QTemporaryDir folder;
  const std::string file = (folder.path() + "/model.json").toStdString();
  root()->create("lirka.processing.Group", "part");
  for (const std::string name : {"first", "second"})
    root()->getElementAs<Group>("part")->create("lirka.processing.steps.Sum", name);
  // The root group writes the architecture without its items, so both steps come without a place.
  // They must not lie upon each other, and the group goes where it is put.
  root()->writeJson(file); // which tells no places
  const ElementPtr part = root()->createLinkedGroup("part", file);
  scene()->place(part, QPointF(300, 400));
  const std::string path = part->getName();
  EXPECT_EQ(QPointF(300, 400), item(path)->pos());
  EXPECT_FALSE(item(path + ".first")->collidesWithItem(item(path + ".second")));

  const QSizeF size = item(path)->boundingRect().size();
  // What the scene has chosen itself, such as the size of the group, becomes part of the
  // description. Opening it again must give the same size and not fit the group anew.
  const lirka::aux::ConfigurationNode saved = rootItem->describeArchitecture();
  view.resetViewport();
  const auto loaded = boost::make_shared<gui::Group>(nullptr, scene(), 250, 250, GroupPtr());
  scene()->setGroup(loaded);
  loaded->readArchitecture("model.json", saved);
  EXPECT_EQ(size, item(path)->boundingRect().size());
}

TEST_F(SceneTest, keepsStepsApartThatAScriptHasAddedToASavedFile)
{
  root()->create("lirka.processing.Group", "part");
  item("part")->setPos(400, 0);
  lirka::aux::ConfigurationNode file = rootItem->describeArchitecture();
  // Adds two steps without places both to the root group and to the group in it. The steps are
  // pushed and not set by their key, since the class is the key and occurs twice.
  for (lirka::aux::ConfigurationNode* const group : {&file, &file.get_child("groups.part")})
    for (const char* const name : {"first", "second"})
    {
      lirka::aux::ConfigurationNode step;
      step.put("name", name);
      lirka::aux::retrievePart(*group, "steps").push_back({"lirka.processing.steps.Sum", step});
    }
  view.resetViewport();
  const auto loaded = boost::make_shared<gui::Group>(nullptr, scene(), 250, 250, GroupPtr());
  scene()->setGroup(loaded);
  loaded->readArchitecture("model.json", file);
  EXPECT_EQ(QPointF(0, 0), item("source")->pos()) << "where the file tells";
  // New steps have to avoid those that the file places, as well as each other. The source keeps
  // its place at the origin.
  EXPECT_FALSE(item("first")->collidesWithItem(item("source")));
  for (const std::string group : {"", "part."})
    EXPECT_FALSE(item(group + "first")->collidesWithItem(item(group + "second"))) << group;
}

TEST_F(SceneTest, leavesALinkedGroupAsItWasDrawnInAFileWithoutPlaces)
{
  root()->create("lirka.processing.Group", "part");
  root()->getElementAs<Group>("part")->create("lirka.processing.steps.Sum", "sum");
  item("part.sum")->setPos(120, 70);
  const QTemporaryDir folder;
  const std::string drawn = (folder.path() + "/parts.json").toStdString();
  rootItem->writeJson(drawn);
  // A file as a program may write it: it links a group but has no entry for the look of anything.
  // The place of the step inside then comes from the linked file, where it was drawn at (120, 70).
  lirka::aux::ConfigurationNode file;
  file.put("meta.format", 1);
  file.put("groups.own.linked file", drawn);
  file.put("groups.own.linked group name", "part");
  view.resetViewport();
  const auto loaded = boost::make_shared<gui::Group>(nullptr, scene(), 250, 250, GroupPtr());
  scene()->setGroup(loaded);
  loaded->readArchitecture("model.json", file);
  EXPECT_EQ(QPointF(120, 70), item("own.sum")->pos());
}

TEST_F(SceneTest, givesAGroupRoomForTheStepsThatAProgramHasPlacedInIt)
{
  // The step is placed at (700, 700), while the file says nothing of the size of the group. The
  // group therefore has to grow until it encloses the step.
  const lirka::aux::ConfigurationNode file = lirka::test::parse(R"({"meta": {"format": "1"}, "groups": {"part": {
    "meta": {"format": "1"}, "steps": {"lirka.processing.steps.Sum": {"name": "sum"}},
    "ui": [{"type": "step", "step": "sum", "positionX": "700", "positionY": "700"}]}}})");
  view.resetViewport();
  const auto loaded = boost::make_shared<gui::Group>(nullptr, scene(), 250, 250, GroupPtr());
  scene()->setGroup(loaded);
  loaded->readArchitecture("model.json", file);
  EXPECT_TRUE(item("part")->sceneBoundingRect().contains(item("part.sum")->sceneBoundingRect()));
}

TEST_F(SceneTest, letsNobodyEditWhatAnotherFileHolds)
{
  const QTemporaryDir folder;
  const std::string file = (folder.path() + "/model.json").toStdString();
  root()->create("lirka.processing.Group", "part");
  root()->getElementAs<Group>("part")->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>("part.inner")->create("lirka.processing.ScalarsToVector", "vector");
  root()->writeJson(file);
  const std::string path = root()->createLinkedGroup("part", file)->getName() + ".inner.vector";
  // The group that belongs to this architecture can be edited, while its linked twin cannot, down
  // to a step two levels deep.
  EXPECT_FALSE(item("part.inner.vector")->isReadOnly());
  EXPECT_TRUE(item(path)->isReadOnly()) << "whatever is changed there would not be saved";
  // Set directly, which users cannot do here, to give the step inputs. None of them may accept a
  // line.
  root()
    ->getElement(GroupPath(path))
    ->getParameterAs<lirka::aux::UIntParameter>("number of vector entries")
    ->setValue(2);
  for (const auto& [name, slot] : item(path)->getSlotItems(DataRole::INPUT))
    EXPECT_EQ(gui::CONNECT_NO, output()->canConnectTo(slot)) << name;
  auto* const inner = dynamic_cast<gui::Group*>(item(path)->parentItem());
  // Unlocking a group normally lets users move it again. In a linked group it must not, so the
  // state is switched on and off before the flag is checked.
  for (const bool isLocked : {true, false})
    inner->setLockGeometry(isLocked);
  EXPECT_FALSE(inner->flags() & QGraphicsItem::ItemIsMovable);
  scene()->deleteElements({inner}, true);
  EXPECT_EQ(0, stack.count()) << "Users would press Ctrl+Z in vain.";
}

TEST_F(SceneTest, offersNoInputOfAGroupToWhatLiesInside)
{
  root()->create("lirka.processing.Group", "part");
  const auto part = root()->getElementAs<Group>("part");
  part->create("lirka.processing.steps.Sum", "own");
  for (const char* name : {"used", "free"})
    part->addConnector(name, true);
  const auto* const group = dynamic_cast<gui::Group*>(item("part"));
  gui::DataSlotItem* const free = group->getSlotItem(DataRole::INPUT, "free");
  // From outside, the free input may be connected. From inside it may not, neither by a step of
  // the group nor by the output of another connector, as this side of the input belongs to the
  // group around.
  EXPECT_EQ(gui::CONNECT_YES, output()->canConnectTo(free));
  EXPECT_EQ(gui::CONNECT_NO, item("part.own")->getSlotItems(DataRole::OUTPUT).begin()->second->canConnectTo(free));
  const auto connector = part->getElementAs<Connectable>("used")->getSlot(DataRole::OUTPUT, "output");
  EXPECT_EQ(gui::CONNECT_NO, group->getSourceConnectorItem(connector)->canConnectTo(free));
}

TEST_F(SceneTest, tellsOfEveryEdit)
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  const auto* const node = output()->getConnections().front()->addConnectionAnchor(QPointF(150, 250), true);
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  auto* const shown = dynamic_cast<gui::Group*>(item("inner"));
  int changes = 0;
  const QObject untilTheEnd; // of this test, which the scene outlives
  QObject::connect(scene(), &gui::Scene::sceneChanged, &untilTheEnd, [&] { ++changes; });
  const QPointF place = node->sceneBoundingRect().center();
  // The order matters: the connector is added, then renamed, then removed under its new name, and
  // the group is collapsed at the end. The counter starts at 0 for each edit, so every single one
  // has to report a change of its own.
  const std::vector<std::pair<const char*, std::function<void()>>> edits = {
    {"move a node", [&] { drag(place, place + QPointF(50, 20)); }},
    {"add", [&] { inner->addConnector("in", true); }},
    {"rename", [&] { inner->renameConnector("in", "input", true); }},
    {"remove", [&] { inner->removeConnector("input", true); }},
    {"lock", [&] { shown->setLockGeometry(); }},
    {"collapse", [&] { shown->setCollapsed(true); }}};
  for (const auto& [name, edit] : edits)
  {
    changes = 0;
    edit();
    EXPECT_GT(changes, 0) << name << ": users would lose it without a question.";
  }
}

TEST_F(SceneTest, pastesWhatWasCopied)
{
  drag(output()->getConnectionAnchorInScene(), input()->getConnectionAnchorInScene());
  output()->getConnections().front()->addConnectionAnchor({150, 70}, true);
  scene()->addStickyNote(0, 100, 120, 80, "check the gain", 12, Qt::cyan);
  root()->create("lirka.processing.Group", "inner");
  root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", "sum");
  item("inner.sum")->setPos(30, 60);
  scene()->selectAll();
  const std::string text = gui::copySelection(*scene());
  const auto paste = [&](const GroupPtr& group) {
    undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, group, QPointF(500, 300), scene()));
  };
  paste(root());
  // The source, the sum and the group are there twice now, and so are the line between the steps
  // and the note.
  EXPECT_EQ(6, root()->getElements().size());
  EXPECT_EQ(2, root()->getDataConnections().size());
  EXPECT_EQ(2, scene()->getStickyNotes().size());
  std::vector<gui::Connectable*> pasted;
  // A paste leaves its copies selected, which tells them from the originals. Slots, lines and
  // notes are sorted out by the cast.
  for (QGraphicsItem* selected : scene()->selectedItems())
    if (auto* const connectable = dynamic_cast<gui::Connectable*>(selected))
      pasted.push_back(connectable);
  ASSERT_EQ(3, pasted.size());
  const auto group =
    std::find_if(pasted.begin(), pasted.end(), [](auto* copy) { return dynamic_cast<gui::Group*>(copy); });
  ASSERT_NE(pasted.end(), group);
  EXPECT_EQ(QPointF(30, 60), item((*group)->getElement()->getName() + ".sum")->pos());
  stack.undo();
  EXPECT_EQ(3, root()->getElements().size());
  EXPECT_EQ(1, scene()->getStickyNotes().size());
  paste(root()->getElementAs<Group>(GroupPath("inner")));
  // The group holds its sum and the three pasted elements. Pasting it into itself is possible
  // because the text is a copy and no longer refers to it.
  EXPECT_EQ(4, root()->getElementAs<Group>(GroupPath("inner"))->getElements().size());
  // The text is parsed when the command is built, so a bad one throws before anything could be
  // pushed.
  EXPECT_ANY_THROW(undoRedo::commands::Paste("no JSON", root(), QPointF(), scene()));
  scene()->selectNone();
  output()->setSelected(true);
  // A slot alone cannot be copied. The empty text tells the caller that there is nothing to put on
  // the clipboard.
  EXPECT_EQ("", gui::copySelection(*scene())) << "This must not take the place of what was copied before.";
}

TEST_F(SceneTest, showsEachOfSeveralCopiesThatArePastedAtOnePlace) // as by pressing Ctrl+V again
{
  scene()->addStickyNote(0, 100, 120, 80, "check the gain", 12, Qt::cyan);
  root()->getElement(GroupPath("sum"))->setName("CoS");
  scene()->selectAll();
  const std::string text = gui::copySelection(*scene());
  for (int i = 0; i < 3; ++i)
    undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, root(), QPointF(500, 300), scene()));
  std::set<std::pair<double, double>> places;
  for (const std::string name : {"CoS", "CoS 2", "CoS 3", "CoS 4"})
    places.emplace(item(name)->pos().x(), item(name)->pos().y());
  for (const gui::StickyNote* note : scene()->getStickyNotes())
    places.emplace(note->pos().x(), note->pos().y());
  // Four sums and four notes, the originals and three copies of each. All eight places are
  // different only if each paste avoids what lies where it was told to go.
  EXPECT_EQ(8, places.size());
}

TEST_F(SceneTest, showsEachOfTwoCopiesThatSnapToTheGrid)
{
  scene()->setSnapToGrid(true);
  item("sum")->setSelected(true);
  const std::string text = gui::copySelection(*scene());
  // Tries several distances from a point of the grid, since the second copy is shifted a little
  // and snapping could round both places to the same point. The undos free the names "sum 2" and
  // "sum 3" for the next distance.
  for (const double distance : {0, 3, 6, 9, 12}) // from a point of the grid
  {
    const QPointF place(distance, 700 + distance);
    for (int i = 0; i < 2; ++i)
      undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, root(), place, scene()));
    EXPECT_NE(item("sum 2")->pos(), item("sum 3")->pos()) << distance;
    stack.undo();
    stack.undo();
  }
}

TEST_F(SceneTest, showsTheConnectorsOfACopyInTheSameOrder) // by which users wire it
{
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  for (const char* name : {"start", "reward", "field"})
    inner->addConnector(name, true);
  // The renamed connector stays in its row, so the order is neither that of the names nor one that
  // follows from creating them anew. The copy has to repeat it.
  inner->renameConnector("start", "go", true);
  scene()->selectNone();
  item("inner")->setSelected(true);
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
  auto* const group = dynamic_cast<gui::Group*>(item("inner"));
  for (const auto& [name, slotItem] : item("inner 2")->getSlotItems(DataRole::INPUT))
  {
    EXPECT_EQ(slotItem->pos(), item("inner")->getSlotItem(DataRole::INPUT, name)->pos()) << name;
    // Each connector is seen twice, as an input at the border and as a source within the group.
    // Both have to be at the same height in the copy as in the original.
    const auto connector = inner->getElementAs<Step>(GroupPath(name))->getSlot(DataRole::OUTPUT, "output");
    EXPECT_EQ(slotItem->y(), group->getSourceConnectorItem(connector)->y()) << name;
  }
}

TEST_F(SceneTest, copiesTheDragNodesOfLinesInsideGroups)
{
  root()->create("lirka.processing.Group", "outer");
  const auto outer = root()->getElementAs<Group>(GroupPath("outer"));
  outer->create("lirka.processing.Group", "inner");
  const auto inner = outer->getElementAs<Group>(GroupPath("inner"));
  for (const char* name : {"first", "second"})
    inner->create("lirka.processing.steps.Sum", name);
  inner->connectSlots("first.sum", "second.terms");
  const auto lineIn = [&](const std::string& group) { return scene()->findLine(group, "first.sum", "second.terms"); };
  lineIn("outer.inner")->addConnectionAnchor({30, 70}, true);
  // Copies the outer group, where the line lies two levels deep, and then the inner group alone,
  // which is pasted into the root group. The second name says where the copied line is to be
  // found.
  for (const auto& [copied, copy] : {std::pair("outer", "outer 2.inner"), {"outer.inner", "inner 2"}})
  {
    scene()->selectNone();
    item(copied)->setSelected(true);
    undoRedo::push(
      std::make_unique<undoRedo::commands::Paste>(gui::copySelection(*scene()), root(), QPointF(500, 300), scene()));
    ASSERT_TRUE(lineIn(copy)) << copy;
    ASSERT_EQ(1, lineIn(copy)->getConnectionAnchorPoints().size());
    EXPECT_EQ(QPointF(30, 70), lineIn(copy)->getConnectionAnchorPoints().front()->posMiddle());
  }
}

TEST_F(SceneTest, copiesTheDragNodesOfLinesBetweenElementsThatUsersHaveChosenOneByOne)
{
  root()->connectSlots("source.Gauss input", "sum.terms");
  scene()->findLine("", "source.Gauss input", "sum.terms")->addConnectionAnchor({30, 70}, true);
  // Selecting the two steps does not select the line between them. It is copied with them
  // nevertheless, and its node has to come along.
  scene()->select({item("source"), item("sum")});
  undoRedo::push(
    std::make_unique<undoRedo::commands::Paste>(gui::copySelection(*scene()), root(), QPointF(500, 300), scene()));
  const gui::Connection* const copy = scene()->findLine("", "source 2.Gauss input", "sum 2.terms");
  ASSERT_TRUE(copy);
  ASSERT_EQ(1, copy->getConnectionAnchorPoints().size());
  EXPECT_EQ(QPointF(30, 70), copy->getConnectionAnchorPoints().front()->posMiddle());
}

TEST_F(SceneTest, letsCopiesComputeInTheOrderOfTheCopied)
{
  std::string names;
  for (const std::string name : {"d", "a", "f", "b", "g", "c", "e"})
  {
    // The groups hold a step of the same kind, so their place in the order counts too. The order
    // of creation is "dafbgce", which is not sorted.
    const bool isGroup = name == "a" || name == "g";
    root()->create(isGroup ? "lirka.processing.Group" : "lirka.processing.sources.SinusSignal", name);
    if (isGroup)
      root()->getElementAs<Group>(GroupPath(name))->create("lirka.processing.sources.SinusSignal", "inner");
    names += name;
  }
  scene()->selectAll();
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
  // Collects the first letters of what the default thread drives, in its order. The copies are
  // called "d 2" and so on, so their letters must follow those of the originals in the same order.
  std::string driven;
  for (const TriggerablePtr& listener : root()->listLoopedTriggers(false).front()->getListeners())
    driven += dynamic_cast<const Element&>(*listener).getName()[0];
  EXPECT_EQ(names + names, driven);
}

TEST_F(SceneTest, pastesStepsWithoutTheSlotsThatTheyHaveLost) // as those of a robot that only the other file has
{
  root()->create("lirka.processing.StaticGain", "gain");
  root()->connectSlots("source.Gauss input", "gain.input");
  root()->connectSlots("gain.output", "sum." + input()->getName());
  scene()->selectAll();
  std::string copied = gui::copySelection(*scene());
  // Changes the copied text so that the source of one line names an output that does not exist.
  // The three elements still come as copies, giving six, but only the intact line does, giving
  // three lines.
  copied.replace(copied.find("source.Gauss input"), std::string("source.Gauss input").size(), "source.lost");
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(copied, root(), QPointF(), scene()));
  EXPECT_EQ(6, root()->getElements().size());
  EXPECT_EQ(3, root()->getDataConnections().size());
}

TEST_F(SceneTest, looksAtASelectionOnceWhilePastedAndDeletedItemsComeAndGo) // else thousands of steps take many seconds
{
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  output()->getConnections().front()->addConnectionAnchor({150, 70}, true);
  scene()->addStickyNote(0, 100, 120, 80, "check the gain", 12, Qt::cyan);
  scene()->selectAll();
  const std::string text = gui::copySelection(*scene());
  int changes = 0;
  // The panes of the program look at the selection each time this signal comes, so its number
  // matters and not only the final selection.
  QObject::connect(scene(), &gui::Scene::selectionChanged, &stack, [&] { ++changes; });
  // Starts with everything selected, so that each edit has to deal with a selection that it
  // replaces or empties, and counts the signals of the edit alone.
  const auto countChanges = [&](const std::function<void()>& edit) {
    scene()->selectAll();
    changes = 0;
    edit();
    return changes;
  };
  // A paste may tell of two changes, while undoing it and deleting everything may tell of one
  // each, however many items are concerned.
  EXPECT_EQ(2, countChanges([&] {
              undoRedo::push(std::make_unique<undoRedo::commands::Paste>(text, root(), QPointF(500, 300), scene()));
            }));
  EXPECT_EQ(1, countChanges([&] { stack.undo(); }));
  EXPECT_EQ(1, countChanges([&] { scene()->deleteSelectedElements(true); }));
}

TEST_F(SceneTest, pastesElementsOfTheSameNameOnceEach)
{
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  inner->create("lirka.processing.sources.GaussInput", "source");
  inner->create("lirka.processing.steps.Sum", "sum");
  for (const GroupPtr& group : {root(), inner})
    group->connectSlots("source.Gauss input", "sum." + input()->getName());
  // Two steps called "source" and two called "sum" are selected at once, in different groups. All
  // four go to the root group, which had three elements, so there must be seven, and the line of
  // each pair comes along, giving three.
  for (const char* name : {"source", "sum", "inner.source", "inner.sum"})
    item(name)->setSelected(true);
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
  EXPECT_EQ(7, root()->getElements().size());
  EXPECT_EQ(3, root()->getDataConnections().size());
  stack.undo();
  EXPECT_EQ(3, root()->getElements().size());
}

TEST_F(SceneTest, deletesLinesTogetherWithTheirSteps) // One edit for each of a thousand lines takes minutes.
{
  root()->create("lirka.processing.StaticGain", "gain");
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  root()->connectSlots("source.Gauss input", "gain.input");
  // Both lines are selected along with the sum. The one to the sum goes with this step and needs
  // no edit of its own; the one to the gain does, since both its ends stay.
  for (gui::Connection* line : output()->getConnections())
  {
    line->addConnectionAnchor({150, 70}, true);
    line->setSelected(true);
  }
  const auto nodes = gui::describeLines(*scene());
  item("sum")->setSelected(true);
  scene()->deleteSelectedElements(true);
  EXPECT_EQ(0, root()->getDataConnections().size());
  EXPECT_EQ(2, stack.command(0)->childCount()) << "for the step, and for the line between others";
  stack.undo();
  EXPECT_EQ(nodes, gui::describeLines(*scene()));
}

TEST_F(SceneTest, bringsBackTheNodesOfDeletedLines)
{
  root()->create("lirka.processing.StaticGain", "gain");
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  root()->connectSlots("source.Gauss input", "gain.input");
  const auto line = [&] { return output()->getConnections().front(); };
  for (gui::Connection* each : output()->getConnections())
    each->addConnectionAnchor(QPointF(150, 40), true);
  root()->addConnector("outside", true); // as in a file that others use as a group
  root()->connectSlots("outside.output", "sum." + input()->getName());
  // Adds a node to the third line. Two lines end at the sum, one of them from a connector of the
  // root group itself, so deleting the sum has to keep the nodes of both for the undo.
  scene()->findLine("", "outside.output", "sum." + input()->getName())->addConnectionAnchor(QPointF(150, 40), true);
  const auto nodes = gui::describeLines(*scene());
  ASSERT_EQ(3, nodes.get_child("connections").size());
  scene()->deleteElements({item("sum")}, true);
  stack.undo();
  EXPECT_EQ(nodes, gui::describeLines(*scene()));
  // Deletes a single line, whose ends both stay, which is another way than losing it with a step.
  // The descriptions of all lines with their nodes must be equal after each undo.
  scene()->deleteElements({line()}, true);
  stack.undo();
  EXPECT_EQ(nodes, gui::describeLines(*scene()));
}

TEST_F(SceneTest, putsTheNodesOfALineBackWithItsSource)
{
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 250);
  root()->connectSlots("source.Gauss input", "sum." + input()->getName());
  output()->getConnections().front()->addConnectionAnchor(QPointF(150, 40), true);
  const auto nodes = gui::describeLines(*scene());
  item("source")->setSelected(true);
  // With the source, the origin for the places of the nodes moves to another group. The
  // description after redo has to equal the one after the drag, and that after undo the one before
  // it.
  drag(item("source")->sceneBoundingRect().center(), item("inner")->mapToScene(300, 100));
  ASSERT_TRUE(item("inner.source"));
  const auto nodesInGroup = gui::describeLines(*scene());
  stack.undo();
  EXPECT_EQ(nodes, gui::describeLines(*scene()));
  stack.redo();
  EXPECT_EQ(nodesInGroup, gui::describeLines(*scene()));
}

TEST_F(SceneTest, takesFurtherNotesAfterOneThatHasGoneTogetherWithAContainer) // as when users hold Ctrl+Z
{
  root()->create("lirka.processing.Group", "inner");
  openContainer("inner");
  scene()->addStickyNote();
  // Removing the group closes the container, for which events have to be processed. The first note
  // is removed after that in the same way.
  root()->remove(root()->getElement("inner"));
  QApplication::processEvents();
  scene()->removeStickyNote(scene()->getStickyNotes().front());
  QApplication::processEvents();
  // These strings have a size meant to take up the memory that has just been freed. If the scene
  // still held a pointer to what has ended, the next note would meet foreign contents there.
  const std::vector<std::string> others(20, std::string(527, 'x')); // in the memory of what has ended
  scene()->addStickyNote();
  EXPECT_EQ(1, scene()->getStickyNotes().size());
}

TEST_F(SceneTest, notesTakeAllThatUsersType)
{
  scene()->addStickyNote(300, 300, 150, 80, "", 10, Qt::yellow);
  EXPECT_EQ(nullptr, scene()->focusItem());
  mouse(QEvent::MouseButtonPress, QPointF(340, 340), Qt::LeftButton);
  mouse(QEvent::MouseButtonRelease, QPointF(340, 340), Qt::NoButton);
  // Qt sends this event before it triggers a shortcut; whoever accepts it gets the key as ordinary
  // input. It is ignored first, as events begin as accepted, which would make the check below
  // meaningless.
  QKeyEvent space(QEvent::ShortcutOverride, Qt::Key_Space, Qt::NoModifier, " ");
  space.ignore();
  QApplication::sendEvent(&view, &space);
  EXPECT_TRUE(space.isAccepted()) << "It would start the simulation.";

  // The clipboard takes ownership of this object. It offers the text both with and without its
  // format, and the note must choose the plain one.
  auto* const formatted = new QMimeData;
  formatted->setHtml("<b>bold</b>");
  formatted->setText("bold");
  QApplication::clipboard()->setMimeData(formatted);
  auto* const text = dynamic_cast<QTextEdit*>(dynamic_cast<QGraphicsProxyWidget*>(scene()->focusItem())->widget());
  text->paste();
  EXPECT_EQ("bold", text->toPlainText());
  EXPECT_FALSE(text->toHtml().contains("font-weight:600")) << "which no file would keep";
}

TEST_F(SceneTest, takesBackWhatIsWrittenOnNotesAmongOtherEdits)
{
  mouse(QEvent::MouseMove, {300, 300}, Qt::NoButton);
  scene()->addStickyNote();
  // Keys with a code below 128 stand for characters and are sent as small letters; others, such as
  // Home, carry no text. The events go to the view, which hands them on to the item with the
  // focus.
  const auto write = [this](const std::vector<int>& keys) {
    for (const int key : keys)
    {
      QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier, key < 128 ? QString(QChar(key)).toLower() : "");
      QApplication::sendEvent(&view, &event);
    }
  };
  const auto text = [this] {
    return scene()->getStickyNotes().empty() ? "no note" : scene()->getStickyNotes().front()->getText();
  };
  mouse(QEvent::MouseButtonPress, {340, 340}, Qt::LeftButton);
  mouse(QEvent::MouseButtonRelease, {340, 340}, Qt::NoButton);
  // Gives "do", then goes back to the beginning and writes "to" in front of it. Moving the cursor
  // separates the two, so they are taken back one after the other.
  write({Qt::Key_D, Qt::Key_O, Qt::Key_Home, Qt::Key_T, Qt::Key_O});
  QKeyEvent shortcut(QEvent::ShortcutOverride, Qt::Key_Z, Qt::ControlModifier);
  shortcut.ignore();
  QApplication::sendEvent(&view, &shortcut);
  EXPECT_FALSE(shortcut.isAccepted()) << "The text would forget it with the note.";

  EXPECT_EQ("todo", text());
  stack.undo();
  // The undo has left "do" with the cursor at the beginning, so these keys make "undo" of it and
  // replace the "to" that could have been redone.
  write({Qt::Key_U, Qt::Key_N});

  const std::vector<std::string> states = {"undo", "do", "", "no note"};
  // Each undo leads one state further, until the last takes away the note itself. When nothing is
  // left to take back, the call has no effect. The loop below goes the same way back.
  for (const std::string& state : states)
  {
    EXPECT_EQ(state, text());
    stack.undo();
  }
  for (auto state = states.rbegin(); state != states.rend(); ++state)
  {
    EXPECT_EQ(*state, text());
    stack.redo();
  }
}

TEST_F(SceneTest, offersTheMenuOfANoteAlsoOnItsText)
{
  scene()->addStickyNote(300, 300, 150, 80, "important", 10, Qt::yellow);
  QApplication::setActiveWindow(&view);
  // Clicking gives the text of the note the focus. An editor with the focus would offer its own
  // menu, but users need that of the note, which begins with the entry for the colour.
  mouse(QEvent::MouseButtonPress, QPointF(340, 340), Qt::LeftButton);
  mouse(QEvent::MouseButtonRelease, QPointF(340, 340), Qt::NoButton);
  QString first;
  openMenu({340, 340}, [&](const QMenu& menu) { first = menu.actions().front()->text(); });
  EXPECT_EQ("color", first);
}

TEST_F(SceneTest, takesBackTheNewSizeOfANote)
{
  const gui::StickyNote* const note = scene()->addStickyNote(100, 200, 150, 80, "important", 10, Qt::yellow);
  // The handle is taken 3 pixels inside the corner and pulled by (40, 30), so the width of 150
  // becomes about 190. The limit of 180 leaves room for rounding.
  const QPointF corner = note->sceneBoundingRect().bottomRight() - QPointF(3, 3);
  drag(corner, corner + QPointF(40, 30));
  const QRectF resized = note->getBorder();
  EXPECT_GT(resized.width(), 180);
  stack.undo();
  EXPECT_EQ(QRectF(100, 200, 150, 80), note->getBorder());
  stack.redo();
  EXPECT_EQ(resized, note->getBorder());
}

TEST_F(SceneTest, bringsBackDeletedNotes)
{
  gui::StickyNote* const note = scene()->addStickyNote(300, 300, 150, 80, "important", 10, Qt::yellow);
  note->setSelected(true);
  // The focus is on the note itself and not on the text in it, so the delete key means the note
  // and not a letter.
  note->setFocus();
  QKeyEvent key(QEvent::KeyPress, Qt::Key_Delete, Qt::NoModifier);
  QApplication::sendEvent(scene(), &key);
  ASSERT_TRUE(scene()->getStickyNotes().empty());
  stack.undo();
  ASSERT_EQ(1, scene()->getStickyNotes().size());
  EXPECT_EQ("important", scene()->getStickyNotes()[0]->getText());
}

TEST_F(SceneTest, offersStepsInGroupsTheThreadsAroundThem)
{
  const GroupPtr inner = createInnerGroup();
  inner->create("lirka.processing.steps.ExponentialSmoothing", "looped");
  root()->create("lirka.processing.LoopedTrigger", "slow");
  // Goes through the entries of the menu to the submenu for threads and picks the one called
  // "slow", which lies in the root group, outside the group of the step.
  const auto choose = [](const QMenu& menu) {
    for (const QAction* entry : menu.actions())
      if (entry->text() == "assign to thread")
        for (QAction* thread : entry->menu()->actions())
          if (thread->text() == "slow")
            thread->trigger();
  };
  const auto threadOfStep = [&] {
    const LoopedTriggerPtr thread = inner->getElementAs<Step>(GroupPath("looped"))->getLoopedTrigger();
    return thread ? thread->getName() : "";
  };
  const std::string former = threadOfStep();
  openMenu(item("inner.looped")->sceneBoundingRect().center(), choose);
  EXPECT_EQ("slow", threadOfStep());
  stack.undo();
  EXPECT_EQ(former, threadOfStep());
  stack.redo();
  EXPECT_EQ("slow", threadOfStep());

  // Shows the group in a widget of its own, which has a root item of its own. A thread must have
  // the same colour there, or users could not recognise it.
  const gui::GroupWidget container(dynamic_cast<gui::Group*>(item("inner")), nullptr);
  const auto slow = root()->getElementAs<LoopedTrigger>(GroupPath("slow"));
  EXPECT_EQ(rootItem->getColorFor(slow), container.getGroup()->getColorFor(slow));
}

TEST_F(SceneTest, assignsAllSelectedStepsToAThreadByOneEdit)
{
  root()->create("lirka.processing.LoopedTrigger", "slow");
  const std::vector<std::string> names = {"first", "second"};
  for (size_t i = 0; i < names.size(); ++i)
  {
    root()->create("lirka.processing.steps.ExponentialSmoothing", names[i]);
    item(names[i])->setPos(300, 200 + 100 * i);
    item(names[i])->setSelected(true);
  }
  const auto expectThread = [&](const char* thread) {
    for (const std::string& name : names)
      EXPECT_EQ(thread, root()->getElementAs<Step>(GroupPath(name))->getLoopedTrigger()->getName());
  };
  // The menu is used twice with the same choice. The second time nothing changes, so it may not
  // leave an edit: one undo then has to lead both steps back to the default thread.
  for (int i = 0; i < 2; ++i)
    openMenu(item("first")->sceneBoundingRect().center(), [](const QMenu& menu) {
      for (QAction* thread : menu.findChildren<QAction*>())
        if (thread->text() == "slow")
          thread->trigger();
    });
  expectThread("slow");
  stack.undo();
  expectThread("default thread");
}

TEST_F(SceneTest, takesNothingOffTheDefaultThread) // which would take it back
{
  root()->create("lirka.processing.LoopedTrigger", "slow");
  for (const char* name : {"looped", "other"})
    root()->create("lirka.processing.steps.ExponentialSmoothing", name);
  item("looped")->setPos(300, 300);
  const auto looped = root()->getElementAs<Step>(GroupPath("looped"));
  for (const bool isDefault : {true, false})
  {
    // The entry is checked in the menu of a single step and in that of several, as these are built
    // separately for different selections. It may be offered only if the step can really lose its
    // thread.
    for (const bool areSeveral : {false, true})
    {
      for (const char* name : {"looped", "other"})
        item(name)->setSelected(areSeveral);
      openMenu(item("looped")->sceneBoundingRect().center(), [&](const QMenu& menu) {
        for (const QAction* entry : menu.findChildren<QAction*>())
          if (entry->text() == "no thread")
          {
            EXPECT_EQ(!isDefault, entry->isEnabled());
          }
      });
    }
    const gui::Element* const thread = scene()->getGraphicsItemFor(looped->getLoopedTrigger().get());
    EXPECT_EQ(!isDefault, thread->findLineTo(item("looped"))->isDeleteable());
    // After the first round the step goes to the other thread. The second round then expects the
    // entry to be enabled and the line to be deletable.
    root()->connectTrigger(root()->getElementAs<Trigger>(GroupPath("slow")), looped);
  }
}

TEST_F(SceneTest, offersForTheLinesOfThreadsOnlyWhatHasAnEffect)
{
  root()->create("lirka.processing.steps.ExponentialSmoothing", "looped");
  item("looped")->setPos(300, 300);
  gui::Element* const thread = scene()->getElementByFullPath("default thread");
  thread->setPos(300, 100);
  const gui::Connection* const line = thread->getConnections().front();
  // The second value lists the enabled entries in the order of the menu, each followed by a comma.
  // In the smart mode the entry for adding a drag node must be missing.
  for (const auto& [isSmart, entries] : {std::pair(false, "jump to source, jump to target, add drag node, "),
                                         {true, "jump to source, jump to target, "}}) // which finds its way itself
  {
    rootItem->toggleSmartConnectionMode(isSmart);
    std::string enabled;
    openMenu(line->mapToScene(line->path().pointAtPercent(0.5)), [&](const QMenu& menu) {
      for (QAction* entry : menu.actions())
      {
        // Noted before the entry is triggered, since that changes the selection. Jumping to the
        // target has to select the step.
        enabled += entry->isEnabled() && !entry->isSeparator() ? entry->text().toStdString() + ", " : "";
        if (entry->text() == "jump to target")
          entry->trigger();
      }
    });
    EXPECT_EQ(entries, enabled);
    EXPECT_TRUE(item("looped")->isSelected());
  }
}

TEST_F(SceneTest, deletesNotesWithWhateverElseIsSelected)
{
  scene()->addStickyNote(300, 300, 150, 80, "first", 10, Qt::yellow);
  scene()->addStickyNote(300, 400, 150, 80, "second", 10, Qt::yellow);
  scene()->selectAll();
  // The focus lies in one of the notes while everything is selected. The delete key must still
  // delete the whole selection, and a single undo bring back both notes and both steps.
  scene()->getStickyNotes()[0]->setFocus();
  QKeyEvent key(QEvent::KeyPress, Qt::Key_Delete, Qt::NoModifier);
  QApplication::sendEvent(scene(), &key);
  EXPECT_TRUE(scene()->getStickyNotes().empty());
  EXPECT_TRUE(root()->getElements().empty());
  stack.undo();
  EXPECT_EQ(2, scene()->getStickyNotes().size());
  EXPECT_EQ(2, root()->getElements().size());
}

TEST_F(SceneTest, keepsWhatUsersHaveWrittenOnAPastedNote)
{
  scene()->addStickyNote(300, 300, 150, 80, "to do", 10, Qt::yellow)->setSelected(true);
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(gui::copySelection(*scene()), root(), QPointF(), scene()));
  // The text is set in the editor inside the pasted note, which is found among the child items of
  // the note through the widget that its proxy holds.
  for (QGraphicsItem* child : scene()->getStickyNotes().back()->childItems())
    if (const auto* const proxy = dynamic_cast<const QGraphicsProxyWidget*>(child))
      if (auto* const text = qobject_cast<QTextEdit*>(proxy->widget()))
        text->setPlainText("results of today");
  stack.undo();
  ASSERT_EQ(2, scene()->getStickyNotes().size()) << "No redo would bring the text back.";
  EXPECT_EQ("to do", scene()->getStickyNotes()[0]->getText());
}

namespace
{
/// Without its badges and other child items
QImage draw(QGraphicsItem& item, int dotsPerMeter = 3780)
{
  // A resolution of 3780 dots per metre is 96 per inch, that of a common desktop. Painting the
  // item directly needs neither the view nor the scene, so nothing else can appear in the picture.
  QImage picture(item.boundingRect().size().toSize(), QImage::Format_RGB32);
  picture.fill(Qt::white);
  picture.setDotsPerMeterX(dotsPerMeter);
  picture.setDotsPerMeterY(dotsPerMeter);
  QPainter painter(&picture);
  const QStyleOptionGraphicsItem option;
  item.paint(&painter, &option, nullptr);
  return picture;
}
}

TEST_F(SceneTest, showsTheLastLetterOfLongNames)
{
  gui::Connectable* const step = item("sum");
  step->setDisplayMode(gui::Connectable::DisplayMode::ICON_AND_TEXT, true);
  const auto drawCalled = [&](const std::string& name) {
    step->getElement()->setName(name);
    return draw(*step);
  };
  // Each name is drawn once complete and once without its last letter. If the end were cut off or
  // did not fit, the two pictures would be equal. Names with several words, without spaces and
  // with wide letters break in different ways.
  for (const char* name : {"node activation", "activation", "interpolation", "cues from python",
                           "memory of the left hand", "memory_of_the_left_hand"})
    EXPECT_NE(drawCalled(std::string(name, strlen(name) - 1)), drawCalled(name)) << name;
}

TEST_F(SceneTest, writesNamesSoThatTheyCanBeReadOnTheColourOfTheThread)
{
  for (const char* name : {"a", "b"}) // which gets a dark colour
    root()->create("lirka.processing.LoopedTrigger", name);
  root()->create("lirka.dynamics.NeuralField", "field");
  root()->create("lirka.processing.Group", "group");
  root()->getElementAs<Group>(GroupPath("group"))->create("lirka.dynamics.NeuralField", "field");
  for (const char* name : {"field", "group"})
    gui::Connectable::assignTrigger(root()->getElementAs<LoopedTrigger>(GroupPath("b")),
                                    root()->getElementAs<Connectable>(GroupPath(name)));
  // Cuts out the part of the step where its name stands, beside the icon. Threads colour the
  // background, so white pixels in this part are those of the letters.
  const auto drawName = [this] { return draw(*item("field")).copy(45, 5, 40, 18); };
  const auto countWhite = [](const QImage& picture) {
    int count = 0;
    for (int x = 0; x < picture.width(); ++x)
      for (int y = 0; y < picture.height(); ++y)
        count += picture.pixelColor(x, y) == Qt::white;
    return count;
  };
  // Groups show their name by a text item among their children, whose colour can be asked for
  // directly. Without colours for threads it has to return to black.
  const auto groupName = [this] {
    for (const QGraphicsItem* child : item("group")->childItems())
      if (const auto* const text = dynamic_cast<const QGraphicsTextItem*>(child))
        return text->defaultTextColor();
    return QColor();
  };
  rootItem->toggleTriggerColors(true);
  EXPECT_LT(0, countWhite(drawName()));
  EXPECT_EQ(QColor(Qt::white), groupName());
  rootItem->toggleTriggerColors(false);
  EXPECT_EQ(QColor(Qt::black), groupName());
}

TEST_F(SceneTest, coloursAGroupAsItsFirstLoopedElementComes)
{
  rootItem->toggleTriggerColors(true);
  const GroupPtr outer = createInnerGroup();
  // The group already has a looped element and thus a thread when another group is created in it.
  // That one is empty at first and has no colour of a thread. It must get the colour as soon as a
  // looped step appears inside, without any other occasion to draw it anew.
  outer->create("lirka.dynamics.NeuralField", "field"); // by which the default thread drives it already
  outer->create("lirka.processing.Group", "group");
  const QColor unlooped = item("inner.group")->getFillColor();
  outer->getElementAs<Group>(GroupPath("group"))->create("lirka.dynamics.NeuralField", "field");
  EXPECT_NE(unlooped, item("inner.group")->getFillColor());
  EXPECT_EQ(item("inner.group.field")->getFillColor(), item("inner.group")->getFillColor());
}

TEST_F(SceneTest, keepsTheClassOfRecordedStepsOffTheirBadges)
{
  root()->create("lirka.dynamics.NeuralField", "field");
  gui::Connectable& field = *item("field");
  field.setRecorded(true);
  // A strip of 25 by 5 pixels near the right edge, just below the place of the badge. No part of
  // the name of the class may reach into it, so it has to be as white as the background.
  const QImage below = draw(field).copy(static_cast<int>(field.width()) - 30, 34, 25, 5);
  QImage empty(below.size(), below.format());
  empty.fill(Qt::white);
  EXPECT_EQ(empty, below);
}

TEST_F(SceneTest, drawsStepsAlikeOnDesktopsWithLargeFonts)
{
  gui::Connectable* const step = item("sum");
  step->setDisplayMode(gui::Connectable::DisplayMode::ICON_AND_TEXT, true);
  step->getElement()->setName("node activation");
  // Twice 96 dots per inch, as on a desktop that is set to large fonts. A size given in points
  // would double the letters, whereas the steps keep their size in pixels.
  EXPECT_EQ(draw(*step), draw(*step, 7560));
}

TEST_F(SceneTest, keepsLongNamesInsideCollapsedGroups)
{
  const GroupPtr group = createInnerGroup();
  group->setName("projection onto columns of the visual field");
  auto& shown = dynamic_cast<gui::Group&>(*item(group->getName()));
  shown.setCollapsed(true);
  const QList<QGraphicsItem*> parts = shown.childItems();
  // The name is the text item among the child items. Its area is mapped to the group and has to
  // lie inside the border of the collapsed group, which is small and forces a long name to be
  // broken or shortened.
  const auto isText = [](const QGraphicsItem* part) { return dynamic_cast<const QGraphicsTextItem*>(part) != nullptr; };
  const QGraphicsItem* const name = *std::find_if(parts.begin(), parts.end(), isText);
  EXPECT_TRUE(shown.boundingRect().contains(name->mapRectToParent(name->boundingRect())));
}

TEST_F(SceneTest, showsThatAFieldIsActiveAlsoWhereItMovesTo)
{
  root()->create("lirka.dynamics.NeuralField", "field");
  const auto field = boost::dynamic_pointer_cast<Step>(item("field")->getElement());
  // Draws only the icon of a step, which shows whether a field is active. The child item is
  // painted directly into a picture of the size of an icon.
  const auto iconOf = [](const gui::Connectable& shown) {
    QImage picture(gui::Connectable::M_ICON_SIZE, gui::Connectable::M_ICON_SIZE, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    for (QGraphicsItem* child : shown.childItems())
      if (auto* const icon = dynamic_cast<gui::ConnectableIconView*>(child))
        icon->paint(&painter, nullptr, nullptr);
    return picture;
  };
  const QImage atRest = iconOf(*item("field"));
  // Strong enough an input to make the field active once the threads run.
  item("source")->getElement()->getParameter("amplitude")->setNumber(100);
  root()->connectSlots("source.Gauss input", "field.input");
  root()->startTriggers(true);
  ASSERT_TRUE(waitWithEvents([&] { return iconOf(*item("field")) != atRest; }));
  // An item that is made now, as when a step moves to another group, gets no signal that the field
  // has become active. It has to ask for the state when it is created.
  EXPECT_EQ(iconOf(*item("field")), iconOf(gui::StepItem(field, nullptr)));
}

TEST_F(SceneTest, exportsOfFullNotesOnlyWhatTheyShow)
{
  const QTemporaryDir folder;
  const QString file = folder.filePath("canvas.svg");
  const QRect note(0, 1000, 200, 100);
  // The text is far too long for the note, and moving the cursor to its end scrolls it. What lies
  // above and below the visible part must not appear in the file.
  scene()->addStickyNote(note.x(), note.y(), note.width(), note.height(), std::string(500, 'M'), 10, Qt::yellow);
  for (QGraphicsItem* item : scene()->items())
    if (const auto* const text = dynamic_cast<QGraphicsProxyWidget*>(item))
      static_cast<QTextEdit*>(text->widget())->moveCursor(QTextCursor::End);
  scene()->addStickyNote(0, 1300, 200, 100, "", 10, Qt::yellow); // leaves room below
  scene()->exportSvg(file);
  QSvgRenderer drawing(file);
  QImage picture(drawing.viewBox().size(), QImage::Format_RGB32);
  picture.fill(Qt::white);
  QPainter painter(&picture);
  drawing.render(&painter);
  painter.end();
  // The picture begins at the corner of the drawn area, so places in the scene have to be shifted
  // by that corner. The areas directly above and below the note are 2 pixels away, which leaves
  // out its frame.
  const QRect shown = note.translated(-drawing.viewBox().topLeft());
  for (const QRect& around : {shown.translated(0, -note.height() - 2), shown.translated(0, note.height() + 2)})
  {
    const QImage outside = picture.copy(around);
    QImage empty(outside.size(), outside.format());
    empty.fill(Qt::white);
    EXPECT_EQ(empty, outside);
  }
  EXPECT_NE(QColor(Qt::white), picture.pixelColor(shown.center()));
}

TEST_F(SceneTest, exportsAllThatItShows)
{
  const QTemporaryDir folder;
  const QString file = folder.filePath("canvas.svg");
  item("source")->setPos(-400, -300);
  item("source")->setFillColor(Qt::red);
  const QPointF place = item("sum")->pos();
  // The scene grows to hold the sum at 9000 and may stay that large after the sum has returned.
  // The export has to go by the items that are there now and not by that extent.
  item("sum")->setPos(9000, 0);
  QApplication::processEvents();
  item("sum")->setPos(place);
  scene()->exportSvg(file);
  QSvgRenderer drawing(file);
  const QRectF area = drawing.viewBoxF();
  EXPECT_LT(area.width(), 1000) << "Most of it is empty.";
  QImage picture(area.size().toSize(), QImage::Format_RGB32);
  QPainter painter(&picture);
  drawing.render(&painter);
  // A point 4 pixels inside the source has to be red in the picture. The source lies at negative
  // coordinates, so this also shows that the upper left part is not cut off.
  const QPointF corner = item("source")->scenePos() + QPointF(4, 4);
  EXPECT_EQ(QColor(Qt::red), picture.pixelColor((corner - area.topLeft()).toPoint()));
  EXPECT_ANY_THROW(scene()->exportSvg(folder.filePath("missing/canvas.svg")));
  QFile text(file);
  ASSERT_TRUE(text.open(QIODevice::ReadOnly));
  // 9 points are 9/72 of an inch, which is an eighth of the dots per inch: 12 pixels at 96.
  const QString size = QString("font-size=\"%1\"").arg(view.logicalDpiX() / 8.); // 9 points
  const QByteArray plain = text.readAll();
  EXPECT_TRUE(plain.contains(size.toUtf8())) << "Texts have another size than in the view.";
  item("source")->setSelected(true);
  item("source")->setGraphicsEffect(new QGraphicsDropShadowEffect); // would make it a picture of the screen
  // The second export is made with the source selected and with a shadow. Its text has to be the
  // same as before, letter by letter, and the selection must still be there afterwards.
  scene()->exportSvg(folder.filePath("selected.svg"));
  QFile selected(folder.filePath("selected.svg"));
  ASSERT_TRUE(selected.open(QIODevice::ReadOnly));
  EXPECT_TRUE(plain == selected.readAll()) << "Pictures show what happens to be selected, or shadows.";
  EXPECT_TRUE(item("source")->isSelected());
}

namespace
{
/// Hides what lies between the source and the sum.
class HiddenElementsTest : public SceneFixture
{
protected:
  HiddenElementsTest()
  {
    for (const std::string name : {"first", "second"})
    {
      root()->create("lirka.processing.StaticGain", name);
      // Both steps lie at the same place, which matters little as long as they are hidden. They
      // stay visible until they are connected on both sides.
      item(name)->setPos(100, 200);
      item(name)->setDisplayMode(gui::Connectable::DisplayMode::HIDE_IN_CONNECTIONS, true);
    }
  }

  std::string slot(const std::string& name, unsigned int role) const
  {
    // Takes the first slot of this kind, which is enough for steps that have one input and one
    // output.
    return name + "." + item(name)->getSlotItems(role).begin()->first;
  }
  void connect(const std::string& source, const std::string& target)
  {
    // The common line is built when events are processed and not in the call itself, so every
    // connection is followed by that.
    root()->connectSlots(slot(source, DataRole::OUTPUT), slot(target, DataRole::INPUT));
    QApplication::processEvents();
  }
  void connectAll()
  {
    // The connection between the two hidden steps comes last. Until then each is connected on one
    // side only, and the scene has to find out at the end that they form one chain.
    connect("source", "first");
    connect("second", "sum");
    connect("first", "second");
  }
  /// Between the source and the sum; null unless it is the only one.
  gui::CouplingCollection* line() const
  {
    // More than one such line, or one between other ends, also yields null, so a test that gets a
    // line knows that nothing was left over.
    std::vector<gui::CouplingCollection*> lines;
    for (QGraphicsItem* item : scene()->items())
      if (auto* const line = dynamic_cast<gui::CouplingCollection*>(item))
        lines.push_back(line);
    return lines.size() == 1 && lines[0]->getSource() == output() && lines[0]->getTarget() == input() ? lines[0]
                                                                                                      : nullptr;
  }
};
}

TEST_F(HiddenElementsTest, shareOneLine)
{
  EXPECT_TRUE(item("first")->isVisible());
  connectAll();
  ASSERT_TRUE(line());
  // The contents are listed in the direction of the line, from the source to the sum.
  EXPECT_EQ((std::vector<std::string>{"first", "second"}),
            (std::vector<std::string>{line()->getContents()[0]->getName(), line()->getContents()[1]->getName()}));
  EXPECT_FALSE(item("first")->isVisible() || item("second")->isVisible());
  // Showing the contents replaces the common line by the ordinary ones and is an edit. Events have
  // to be processed after it and after its undo, before the lines can be checked.
  line()->unhideContents();
  QApplication::processEvents();
  EXPECT_FALSE(line());
  EXPECT_TRUE(item("first")->isVisible() && item("second")->isVisible());
  EXPECT_TRUE(output()->getConnections().front()->isVisible());
  stack.undo();
  QApplication::processEvents();
  EXPECT_TRUE(line()) << "No menu would hide them again.";
}

TEST_F(HiddenElementsTest, areFoundInTheirLine)
{
  connectAll();
  gui::FindDialog dialog(nullptr, &view);
  dialog.findChild<QLineEdit*>()->setText("first");
  // The step that is found cannot be seen, so the search has to select the line that stands for
  // it.
  dialog.findChild<QPushButton*>()->click();
  ASSERT_TRUE(line());
  EXPECT_TRUE(line()->isSelected());
}

TEST_F(HiddenElementsTest, areShownByTheirLineWhenAnEditIsTakenBack)
{
  connectAll();
  const auto gain = item("first")->getElement()->getParameterAs<lirka::aux::DoubleParameter>("gain factor");
  // The command is used directly and not pushed, so that nothing else happens between redo and
  // undo. Undoing shows users what has changed, which for a hidden step is its line, and that must
  // stay selected.
  undoRedo::commands::ChangeParameterValue<double, lirka::aux::DoubleParameter> edit(*gain, 1, 3, scene());
  edit.redo();
  line()->setSelected(true);
  edit.undo();
  ASSERT_TRUE(line());
  EXPECT_TRUE(line()->isSelected()) << "Its parameters would vanish from the pane.";
}

TEST_F(HiddenElementsTest, changeNothingByBeingHidden)
{
  connectAll();
  int changes = 0;
  const QObject listener;
  QObject::connect(scene(), &gui::Scene::sceneChanged, &listener, [&] { ++changes; });
  // Deleting the item makes the scene build it anew when events are processed. Nothing of the
  // architecture is touched, so no change may be reported, or users would be asked to save.
  delete line();
  QApplication::processEvents();
  EXPECT_TRUE(line());
  EXPECT_EQ(0, changes);
}

TEST_F(HiddenElementsTest, areSeenWhileTheyLeadNowhere)
{
  connectAll();
  // Without the sum the second step leads nowhere, and no line can stand for it, so both hidden
  // steps would be lost from sight. Undo has to hide them again.
  scene()->deleteElements({item("sum")}, true);
  QApplication::processEvents();
  EXPECT_TRUE(item("second")->isVisible());
  stack.undo();
  QApplication::processEvents();
  EXPECT_TRUE(line());
  EXPECT_FALSE(item("first")->isVisible() || item("second")->isVisible());
}

TEST_F(HiddenElementsTest, goWithBothEndsOfTheirLine)
{
  connectAll();
  scene()->selectAll();
  // Selecting everything selects the line and not the steps hidden in it. The copy must contain
  // them nevertheless: four elements with the three connections between them.
  const std::string copied = gui::copySelection(*scene());
  scene()->deleteSelectedElements(true);
  EXPECT_TRUE(root()->getElements().empty());
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(copied, root(), QPointF(300, 300), scene()));
  EXPECT_EQ(4, root()->getElements().size());
  EXPECT_EQ(3, root()->getDataConnections().size());
}

TEST_F(HiddenElementsTest, goAlongIntoOtherGroupsWithoutWideningThem)
{
  connectAll();
  root()->create("lirka.processing.Group", "inner");
  item("inner")->setPos(0, 1000);
  // The hidden step is far to the left of the source. When it moves into the group along with the
  // ends of its line, it keeps this distance, but the group may not be widened for something that
  // nobody sees, so it stays at (0, 1000).
  item("first")->setPos(-500, 200);
  const QPointF distance = item("first")->pos() - item("source")->pos();
  item("source")->setSelected(true);
  item("sum")->setSelected(true);
  drag(item("source")->sceneBoundingRect().center(), item("inner")->mapToScene(60, 60));
  ASSERT_TRUE(item("inner.first"));
  EXPECT_EQ(distance, item("inner.first")->pos() - item("inner.source")->pos());
  EXPECT_EQ(QPointF(0, 1000), item("inner")->pos());
}

TEST_F(HiddenElementsTest, showsAConnectorOnlyAsALine)
{
  // The last argument puts a connector into the new line, a group named "connector" that is at
  // once hidden in it. Undo has to remove both, and redo must lead to a valid input again.
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(output(), input(), true, true));
  QApplication::processEvents();
  ASSERT_TRUE(line());
  EXPECT_TRUE(line()->canShowContentsInWindow());
  EXPECT_FALSE(item("connector")->isVisible());
  stack.undo();
  EXPECT_FALSE(item("connector"));
  stack.redo();
  QApplication::processEvents();
  ASSERT_TRUE(line());
  EXPECT_EQ(DataSlot::VALIDITY_VALID, input()->getSlot()->getValidity());
}

TEST_F(HiddenElementsTest, keepTheDragNodesOfTheirLine)
{
  connectAll();
  ASSERT_TRUE(line());
  const auto listNodes = [&] {
    QApplication::processEvents();
    return line()->getLook().nodes;
  };
  // The node is set while the two steps are hidden, on the line that stands for them.
  line()->edit("", [&] { line()->addConnectionAnchor({80, 300}, true); });
  const std::vector<QPointF> nodes = listNodes();
  ASSERT_EQ(1, nodes.size());
  // The line that is built anew has to find its node again, so the node must be kept with
  // something that outlives the item. Undo and redo then work on the new item.
  delete line(); // as when the file is opened again
  EXPECT_EQ(nodes, listNodes());
  stack.undo();
  EXPECT_TRUE(listNodes().empty());
  stack.redo();
  EXPECT_EQ(nodes, listNodes());
}

TEST_F(HiddenElementsTest, showsAConnectorBetweenTheEndsThatHaveMoved)
{
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(output(), input(), true, true));
  // Both ends move away while the connector is hidden, so its own place is out of date. When it is
  // shown, it has to appear in the middle between them.
  item("source")->setPos(0, 1000);
  item("sum")->setPos(800, 1000);
  QApplication::processEvents();
  ASSERT_TRUE(line());
  line()->unhideContents();
  const QRectF connector = item("connector")->mapRectToScene(item("connector")->boundingRect());
  EXPECT_EQ((output()->scenePos() + input()->scenePos()) / 2, connector.center());
  EXPECT_FALSE(connector.intersects(item("sum")->sceneBoundingRect()));

  // From now on the connector holds a step and has been placed by hand. Hiding and showing it
  // again must leave it at (100, 300) and not move it to the middle of the line.
  root()->getElementAs<Group>(GroupPath("connector"))->create("lirka.processing.steps.Sum", "own step");
  item("connector")->setPos(100, 300);
  item("connector")->setDisplayMode(gui::Connectable::DisplayMode::HIDE_IN_CONNECTIONS, true);
  QApplication::processEvents();
  ASSERT_TRUE(line());
  line()->unhideContents();
  EXPECT_EQ(QPointF(100, 300), item("connector")->pos()) << "Users have placed what they have filled.";
}

TEST_F(SceneTest, redoesALineThatLeadsFromAConnectorToAnotherGroup)
{
  for (const auto& [group, step] : {std::pair("left", "sources.GaussInput"), std::pair("right", "steps.Sum")})
  {
    root()->create("lirka.processing.Group", group);
    root()->getElementAs<Group>(GroupPath(group))->create(std::string("lirka.processing.") + step, "step");
  }
  const auto target = [&] { return item("right.step")->getSlotItems(DataRole::INPUT).begin()->second; };
  // Both ends lie in groups of their own, so the line crosses two borders and passes a connector
  // on its way. One connection has to appear in the root group and vanish with undo.
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(
    item("left.step")->getSlotItem(DataRole::OUTPUT, "Gauss input"), target(), true, true));
  // Goes through undo and redo twice, since a redo creates new elements, and the next undo has to
  // find these and not the former ones. The last check sees the state after the second redo.
  for (int i = 0; i < 2; ++i)
  {
    EXPECT_EQ(DataSlot::VALIDITY_VALID, target()->getSlot()->getValidity());
    EXPECT_EQ(1, root()->getDataConnections().size());
    stack.undo();
    EXPECT_EQ(0, root()->getDataConnections().size());
    stack.redo();
  }
  EXPECT_EQ(DataSlot::VALIDITY_VALID, target()->getSlot()->getValidity());
}

TEST_F(SceneTest, keepsTheConnectorOfALineInItsGroup)
{
  for (const std::string name : {"left", "right"})
  {
    root()->create("lirka.processing.Group", name);
    root()->getElementAs<Group>(GroupPath(name))->create("lirka.processing.steps.Sum", "step");
    item(name + ".step")->setPos(50, 60);
  }
  // Far away from the left group, so that the middle between both steps lies outside of it. The
  // connector belongs to the left group and has to be placed within its border all the same.
  item("right")->setPos(2000, 900);
  undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(
    item("left.step")->getSlotItem(DataRole::OUTPUT, "sum"), item("right.step")->getSlotItem(DataRole::INPUT, "terms"),
    true, true));
  const gui::Connectable* const connector = item("left.connector");
  EXPECT_TRUE(item("left")->boundingRect().contains(connector->mapRectToParent(connector->boundingRect())));
}

TEST_F(SceneTest, editsAGroupInItsContainerAsInTheArchitecture)
{
  const GroupPtr inner = createInnerGroup();
  item("inner.other")->setPos(42, 70);
  gui::GroupContainerItem* const container = openContainer("inner");
  gui::Scene* const shown = container->getGroupWidget()->getGroup()->getScene();
  // The container shows the group in a scene of its own, where each element has a second item.
  // Both stand for the same element, so places, plots and deletions have to reach the item in the
  // main scene, the one that is saved.
  gui::Element* const twin = shown->getElementByFullPath("inner.other");
  ASSERT_TRUE(twin);
  EXPECT_EQ(QPointF(42, 70), twin->pos());
  twin->setPos(84, 140);
  EXPECT_EQ(QPointF(84, 140), item("inner.other")->pos()) << "Only this place is saved.";
  dynamic_cast<gui::Connectable&>(*twin).createDockWidget("", new QWidget);
  EXPECT_EQ(1, item("inner.other")->getChildWidgets().size()) << "It stays when the container closes.";
  const gui::Scene* const second = openContainer("inner")->getGroupWidget()->getGroup()->getScene();
  // Compares with an item in the main scene and with one in a second container of the same group.
  // Selecting in one scene has to clear the selection in the others, so that there is one thing at
  // a time that users edit.
  for (gui::Element* const former : {scene()->getElementByFullPath("sum"), second->getElementByFullPath("inner.other")})
  {
    former->setSelected(true);
    twin->setSelected(true);
    EXPECT_FALSE(former->isSelected()) << "Users edit what they have selected last.";
    EXPECT_TRUE(twin->isSelected());
    shown->selectNone();
  }
  shown->deleteElements({twin}, true);
  EXPECT_EQ(nullptr, item("inner.other"));
  // The container in which the step was deleted is closed before the undo. The edit may therefore
  // not depend on that scene, and brings the step back in the main one.
  delete container;
  stack.undo();
  ASSERT_TRUE(item("inner.other"));
  EXPECT_EQ(QPointF(84, 140), item("inner.other")->pos());
}

TEST_F(SceneTest, showsLinesInAContainerAsInTheArchitecture)
{
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  inner->create("lirka.processing.sources.GaussInput", "cue");
  inner->create("lirka.processing.steps.Sum", "other");
  inner->connectSlots("cue.Gauss input", "other.terms");
  item("inner.cue")->setPos(20, 40);
  item("inner.other")->setPos(220, 40);
  const auto lineIn = [](const gui::Scene& shown) { return shown.findLine("inner", "cue.Gauss input", "other.terms"); };
  lineIn(*scene())->addConnectionAnchor({160, 60}, true);
  gui::GroupContainerItem* const container = openContainer("inner");
  container->setPos(0, 250);
  QApplication::processEvents();
  const gui::Scene& shown = *container->getGroupWidget()->getGroup()->getScene();
  // Collects the nodes relative to the source of the line, so that the values of both scenes can
  // be compared although the group lies elsewhere in each.
  const auto placesIn = [&](const gui::Scene& part) {
    std::vector<QPointF> places;
    for (const gui::ConnectionAnchor* node : lineIn(part)->getConnectionAnchorPoints())
      places.push_back(node->posMiddle());
    return places;
  };
  EXPECT_EQ(std::vector<QPointF>({{160, 60}}), placesIn(shown));
  // A node that is added in the container has to appear in the main scene as well, behind the one
  // that was there.
  lineIn(shown)->addConnectionAnchor({170, 90}, true);
  const std::vector<QPointF> both = {{160, 60}, {170, 90}};
  EXPECT_EQ(both, placesIn(*scene())) << "Only these are saved.";

  shown.getElementByFullPath("inner.cue")->setSelected(true);
  for (gui::ConnectionAnchor* node : lineIn(shown)->getConnectionAnchorPoints())
    node->setSelected(true);
  const QPointF middle = shown.getElementByFullPath("inner.cue")->sceneBoundingRect().center();
  // Drags the step and its nodes in the container, from (20, 40) to (20, 70). As the nodes are
  // kept relative to the source, their values stay the same if everything has moved together, and
  // neither the drag nor its undo may add the distance twice.
  drag(middle, middle + QPointF(0, 30), shown.getParentView());
  EXPECT_EQ(QPointF(20, 70), item("inner.cue")->pos());
  EXPECT_EQ(both, placesIn(*scene())) << "They have gone along with their step.";
  stack.undo();
  EXPECT_EQ(both, placesIn(*scene()));

  lineIn(shown)->setActivated(false);
  delete container;
  EXPECT_FALSE(lineIn(*scene())->isActivated()) << "It passes nothing.";
}

TEST_F(SceneTest, showsInAContainerWhatTheViewIsToShow)
{
  const GroupPtr inner = createInnerGroup();
  // The group gets a thread of its own that drives a step in it, so that the container has
  // something to show for each of the switches below.
  inner->add(boost::make_shared<LoopedTrigger>(), "fast");
  inner->create("lirka.processing.steps.ExponentialSmoothing", "looped");
  inner->connectTrigger(inner->getElementAs<Trigger>(GroupPath("fast")),
                        inner->getElementAs<Step>(GroupPath("looped")));
  view.hideTriggerConnections();
  gui::Scene* const shown = openContainer("inner")->getGroupWidget()->getGroup()->getScene();
  const auto colorIn = [](const gui::Scene& part) {
    return dynamic_cast<gui::Connectable&>(*part.getElementByFullPath("inner.looped")).getFillColor();
  };
  // Switches each option in the main view on and off and expects the container to follow: visible
  // threads, colours of threads, smart connections and the grid.
  for (const bool isOn : {true, false})
  {
    isOn ? view.showTriggerConnections() : view.hideTriggerConnections();
    rootItem->toggleTriggerColors(isOn);
    rootItem->toggleSmartConnectionMode(isOn);
    scene()->setSnapToGrid(isOn);
    EXPECT_EQ(isOn, shown->getElementByFullPath("inner.fast")->isVisible());
    EXPECT_EQ(isOn, colorIn(*shown) != Qt::white);
    EXPECT_EQ(isOn, shown->getRootGroup()->getSmartConnection());
    EXPECT_EQ(isOn, shown->getSnapToGrid());
  }
  rootItem->toggleTriggerColors(true);
  // The new thread shifts the colours of the others. The container must take up the new colours
  // too, not keep those from when it was opened.
  root()->add(boost::make_shared<LoopedTrigger>(), "a new thread"); // takes over the first colour
  EXPECT_EQ(colorIn(*scene()), colorIn(*shown));
  // Deletes the group while its container is open, together with a thread, and then lets the
  // events take effect that close the container.
  scene()->deleteElements({item("inner"), scene()->getElementByFullPath("a new thread")}, true);
  QApplication::processEvents();
}

TEST_F(SceneTest, marksRecordedStepsAlsoInAContainer)
{
  const auto sum = createInnerGroup()->getElementAs<Step>(GroupPath("other"));
  const gui::Scene* const shown = openContainer("inner")->getGroupWidget()->getGroup()->getScene();
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  const DataSlotPtr slot = sum->getSlot(DataRole::OUTPUT, "sum");
  // A recorded step has a child item whose tool tip speaks of the recorder. The mark comes and
  // goes with an event, so these are processed before looking.
  const auto isMarked = [](const gui::Scene& part) {
    QApplication::processEvents();
    const auto parts = part.getElementByFullPath("inner.other")->childItems();
    return std::any_of(parts.begin(), parts.end(),
                       [](const QGraphicsItem* child) { return child->toolTip().contains("recorder"); });
  };
  for (const bool isRecorded : {true, false})
  {
    // The recorder is shared by the whole program, and the second round takes the registration
    // back. It knows nothing of scenes, so both have to hear of the change from it.
    isRecorded
      ? recorder->registerData(slot->getData(), lirka::unit::Time::from_value(.1), slot->getDataPath().toString())
      : recorder->unregisterData(slot->getData());
    EXPECT_EQ(isRecorded, isMarked(*scene()));
    EXPECT_EQ(isRecorded, isMarked(*shown));
  }
}

TEST_F(SceneTest, showsLinesInGroupsThatComeIntoAContainer)
{
  root()->create("lirka.processing.Group", "outer");
  root()->create("lirka.processing.Group", "inner");
  const auto inner = root()->getElementAs<Group>(GroupPath("inner"));
  inner->create("lirka.processing.sources.GaussInput", "cue");
  inner->create("lirka.processing.steps.Sum", "other");
  inner->connectSlots("cue.Gauss input", "other.terms");
  auto* const outer = dynamic_cast<gui::Group*>(item("outer"));
  gui::GroupContainerItem* const container = openContainer("outer");
  // The container is open when the group with the line comes into the group it shows. The line has
  // to appear in both scenes, although it belongs to a group that neither scene had at this place
  // before.
  outer->addElements({item("inner")});
  for (const gui::Scene* const shown : {scene(), container->getGroupWidget()->getGroup()->getScene()})
    EXPECT_TRUE(shown->findLine("outer.inner", "cue.Gauss input", "other.terms"));
}

TEST_F(SceneTest, showsThreadsOfCopiedGroupsInAContainerWhereTheyLie)
{
  root()->create("lirka.processing.Group", "outer");
  const auto outer = root()->getElementAs<Group>(GroupPath("outer"));
  outer->create("lirka.processing.Group", "inner");
  outer->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.LoopedTrigger", "thread");
  const QPointF place(70, 40);
  // Put at a certain place inside the group, which is then copied into the outer one. Both the
  // main scene and the container have to show the thread of the copy at this place.
  scene()->getElementByFullPath("outer.inner.thread")->setPos(place);
  gui::GroupContainerItem* const container = openContainer("outer");
  item("outer.inner")->setSelected(true);
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(gui::copySelection(*scene()), outer, QPointF(), scene()));
  for (const gui::Scene* const shown : {scene(), container->getGroupWidget()->getGroup()->getScene()})
    EXPECT_EQ(place, shown->getElementByFullPath("outer.inner 2.thread")->pos());
}

TEST_F(SceneTest, callsNoArchitectureChangedWhereUsersOnlyLookAtAGroupInAContainer)
{
  createInnerGroup();
  int changes = 0;
  const QObject untilTheEnd;
  QObject::connect(scene(), &gui::Scene::sceneChanged, &untilTheEnd, [&] { ++changes; });
  // Opening, placing, resizing and closing a container are matters of the view. None of them may
  // count as a change of the architecture, or users would be asked to save it.
  gui::GroupContainerItem* const container = openContainer("inner");
  EXPECT_EQ(0, changes) << "when it opens";
  container->setPos(0, 250);
  container->setBounds({0, 250, 600, 400});
  EXPECT_EQ(0, changes) << "when users place it";
  delete container;
  EXPECT_EQ(0, changes) << "when it closes";
}

TEST_F(SceneTest, showsNoSettingsFromAContainerThatUsersHaveClosed)
{
  createInnerGroup();
  gui::GroupContainerItem* const container = openContainer("inner");
  QApplication::processEvents();
  const gui::Element* shown = nullptr;
  // The signal passes the selected element, or null when there is none. The last value tells what
  // a pane with settings would show.
  QObject::connect(scene(), &gui::Scene::elementSelected, [&](const gui::Element* element) { shown = element; });
  container->getGroupWidget()->getGroup()->getScene()->getElementByFullPath("inner.other")->setSelected(true);
  EXPECT_NE(nullptr, shown);
  // The first button in the window of the container is the one that closes it. The selection in it
  // ends at that moment, and the signal has to say so, as the element shown would no longer exist
  // in that scene.
  container->getGroupWidget()->window()->findChild<QPushButton*>()->click();
  EXPECT_EQ(nullptr, shown);
}

TEST_F(SceneTest, widensGroupsAroundWhatIsMovedInTheirContainer)
{
  createInnerGroup();
  item("inner")->setPos(0, 250);
  gui::GroupContainerItem* const container = openContainer("inner");
  const auto areaOf = [&](const char* name) { return item(name)->mapRectToScene(item(name)->boundingRect()); };
  const QRectF former = areaOf("inner");
  gui::Scene* const shown = container->getGroupWidget()->getGroup()->getScene();
  const QPointF middle = shown->getElementByFullPath("inner.other")->sceneBoundingRect().center();
  // Moves the step down by the height of the whole group, so that it certainly leaves the former
  // border. The group has to grow in the main scene although the drag happened in the container,
  // and both are taken back by one undo.
  drag(middle, middle + QPointF(0, former.height()), shown->getParentView());
  EXPECT_LT(former.bottom(), areaOf("inner.other").bottom());
  EXPECT_TRUE(areaOf("inner").contains(areaOf("inner.other")));
  stack.undo();
  EXPECT_EQ(former, areaOf("inner"));
}

TEST_F(SceneTest, showsAllThatAGroupHoldsWhenItsContainerOpens)
{
  root()->create("lirka.processing.Group", "inner");
  for (const std::string name : {"first", "last"})
    root()->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", name);
  // Far below the first step, so that a container of ordinary size shows both only if it adapts
  // its zoom and its place on opening.
  item("inner.last")->setPos(500, 900);
  gui::GroupContainerItem* const container = openContainer("inner");
  QApplication::processEvents();
  const gui::Scene& shown = *container->getGroupWidget()->getGroup()->getScene();
  const gui::View& canvas = *shown.getParentView();
  for (const char* const path : {"inner.first", "inner.last"})
    EXPECT_TRUE(canvas.viewport()->rect().contains(canvas.mapFromScene(shown.getElementByFullPath(path)->scenePos())));
}

TEST_F(SceneTest, keepsContentsInPlaceInAContainerWhoseGroupIsResized)
{
  const GroupPtr inner = createInnerGroup();
  inner->addConnector("result", false);
  inner->connectSlots("other.sum", "result.input");
  item("inner.other")->setPos(200, 70);
  const auto nodeIn = [](const gui::Scene& scene) {
    return scene.findLine("inner", "other.sum", "result.input")->getLook().nodes.at(0);
  };
  scene()->findLine("inner", "other.sum", "result.input")->addConnectionAnchor(QPointF(70, 40), true);
  gui::GroupContainerItem* const container = openContainer("inner");
  QApplication::processEvents();
  gui::Group& shown = *container->getGroupWidget()->getGroup();
  const gui::View& canvas = *shown.getScene()->getParentView();
  // The pixel at which the container shows the step. It may move by no more than 2 in total,
  // otherwise the contents would jump under the eyes of users.
  const auto placeOf = [&] {
    return canvas.mapFromScene(shown.getScene()->getElementByFullPath("inner.other")->scenePos());
  };
  const QPoint place = placeOf();
  // Twenty times the border goes out by 10 to the left and right and by 5 above and below, so the
  // origin moves many times. An error of a fraction per round would add up here.
  for (int i = 0; i < 20; ++i) // as the mouse drags a corner
    item("inner")->setBounds(item("inner")->boundingRect().adjusted(-10, -5, 10, 5));
  EXPECT_LE((placeOf() - place).manhattanLength(), 2);
  EXPECT_EQ(QPointF(70, 40), nodeIn(*scene()));
  EXPECT_EQ(QPointF(70, 40), nodeIn(*shown.getScene()));
  const ConstDataSlotPtr connector = inner->getElementAs<Connectable>(GroupPath("result"))->getInputSlot("input");
  const auto* const own = dynamic_cast<gui::Group*>(item("inner"));
  // The connectors hang at the border, so both items of this one have to be at the same place
  // relative to their group after it has grown.
  EXPECT_EQ(own->getSinkConnectorItem(connector)->pos(), shown.getSinkConnectorItem(connector)->pos());
}

TEST_F(SceneTest, writesNothingOverAnotherIntoTheBarOfAContainer)
{
  createInnerGroup();
  gui::View& canvas = *openContainer("inner")->getGroupWidget()->getGroup()->getScene()->getParentView();
  // Long coordinates need the most room in the bar.
  canvas.setCoordinatesDisplay({"root", "-123.456", "-123.456"});
  QApplication::processEvents();
  int end = 0;
  // Goes through the visible controls beside the button in the order of the layout and expects
  // each to begin no further left than the previous one ends. The last check makes sure that there
  // were any.
  for (const QWidget* const control : canvas.findChild<QPushButton*>()->parentWidget()->findChildren<QWidget*>())
    if (control->isVisible())
    {
      EXPECT_LE(end, control->x());
      end = control->geometry().right();
    }
  EXPECT_GT(end, 0);
}

TEST_F(SceneTest, takesBackDragsOfDragNodesInAContainer)
{
  const GroupPtr inner = createInnerGroup();
  inner->create("lirka.processing.sources.GaussInput", "cue");
  inner->connectSlots("cue.Gauss input", "other.terms");
  item("inner")->setPos(0, 200);
  item("inner.other")->setPos(260, 60);
  item("inner.cue")->setPos(60, 60);
  gui::Scene& shown = *openContainer("inner")->getGroupWidget()->getGroup()->getScene();
  const auto lineIn = [](const gui::Scene& scene) { return scene.findLine("inner", "cue.Gauss input", "other.terms"); };
  // The node is added as an edit in the main scene; the container then shows it too.
  lineIn(*scene())->edit("", [&] { lineIn(*scene())->addConnectionAnchor(QPointF(150, 40), true); });
  const gui::Connection::Look before = lineIn(*scene())->getLook(); // seen from the cue
  // With the group collapsed, its contents are hidden and cannot be selected in the main scene,
  // yet the container still shows them. A drag there has to move them and undo to put them back
  // all the same: the cue goes from (60, 60) to (120, 100).
  for (const bool isCollapsed : {false, true})                      // in which nothing can be selected
  {
    dynamic_cast<gui::Group*>(item("inner"))->setCollapsed(isCollapsed);
    shown.selectAll();
    const QPointF grip = shown.getGraphicsItemFor(inner->getElement("cue"))->sceneBoundingRect().center();
    drag(grip, grip + QPointF(60, 40), shown.getParentView());
    EXPECT_EQ(QPointF(120, 100), item("inner.cue")->pos());
    stack.undo();
    // Places of nodes are relative to the source, so the look must equal the former one in both
    // scenes once the drag has been taken back.
    for (const gui::Scene* place : {scene(), &shown})
      EXPECT_TRUE(before == lineIn(*place)->getLook());
  }
}

TEST_F(SceneTest, goesOnShowingAGroupInItsContainerThatUsersMoveIntoAnother)
{
  const GroupPtr inner = createInnerGroup();
  root()->create("lirka.processing.Group", "outer");
  const auto outer = root()->getElementAs<Group>(GroupPath("outer"));
  // Becomes null when the container is destroyed, so the test can ask for it safely after the
  // events have been handled.
  const QPointer<gui::GroupContainerItem> container(openContainer("inner"));
  const auto finishEvents = [] {
    QApplication::processEvents();
    // Objects that are to be deleted later are not removed by processEvents() when no event loop
    // has been left in between, so their events are sent explicitly.
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  };
  outer->add(std::list<ElementPtr>{inner});
  finishEvents();
  ASSERT_TRUE(container);
  const gui::Group& shown = *container->getGroupWidget()->getGroup();
  // The container must be connected to the item of the group at its new place, so a new size and a
  // moved step have to arrive in it. Removing the outer group ends the inner one and closes the
  // container.
  item("outer.inner")->setBounds({10, 20, 700, 500});
  EXPECT_EQ(700, shown.width());
  item("outer.inner.other")->setPos(300, 200);
  EXPECT_EQ(QPointF(300, 200), shown.getScene()->getElementByFullPath("outer.inner.other")->pos());
  root()->remove(outer);
  finishEvents();
  EXPECT_FALSE(container) << "It closes with its group.";
}

TEST_F(SceneTest, movesWhatUsersDragIntoAContainerAndOutOfIt)
{
  createInnerGroup();
  item("inner")->setPos(600, 0);
  gui::GroupContainerItem* const container = openContainer("inner");
  container->setPos(0, 250);
  QApplication::processEvents();
  const QPointF place = item("sum")->pos(), target = container->sceneBoundingRect().center() + QPointF(60, 30);
  // Drops the sum on the container, which means into the group that it shows, at the place where
  // users see the mouse.
  drag(item("sum")->sceneBoundingRect().center(), target);
  ASSERT_TRUE(item("inner.sum")) << "It would lie hidden behind the container.";
  const QPointF middle = item("inner.sum")->mapRectToParent(item("inner.sum")->boundingRect()).center();
  // The target is converted from the main scene to the group through the container. The middle of
  // the sum may differ from it by less than 3 because of rounding and zoom.
  EXPECT_LT((middle - container->mapToGroup(target)).manhattanLength(), 3);
  stack.undo();
  EXPECT_EQ(place, item("sum")->pos());

  const QRectF border = item("inner")->sceneBoundingRect();
  scene()->selectNone();
  // Drags a step of the group from the main scene to the container of the same group. It has to
  // stay within the border, since its group does not change.
  drag(item("inner.other")->sceneBoundingRect().center(), target);
  EXPECT_TRUE(border.contains(item("inner.other")->scenePos())) << "It was in the group already.";

  gui::Scene* const shown = container->getGroupWidget()->getGroup()->getScene();
  const QPointF outside(560, 400);
  // Begins in the container and ends outside of it, at a place given in coordinates of the group,
  // as the events go to the view in the container. The step has to leave the group and land in the
  // main scene under the mouse.
  drag(shown->getElementByFullPath("inner.other")->sceneBoundingRect().center(), container->mapToGroup(outside),
       shown->getParentView());
  ASSERT_TRUE(item("other")) << "It would lie far away in the group.";
  EXPECT_LT((item("other")->sceneBoundingRect().center() - outside).manhattanLength(), 3);
  EXPECT_TRUE(item("other")->isSelected()) << "Users may go on placing it.";
  stack.undo();
  EXPECT_TRUE(border.contains(item("inner.other")->scenePos()));
}

TEST_F(SceneTest, opensMenusInContainersUnderTheMouse)
{
  QWidget window;
  view.setParent(&window);
  // The view is put lower in a window of its own, so that its coordinates, those of the window and
  // those of the screen all differ. Together with the scale of 0.5 this shows any conversion that
  // is left out.
  view.move(0, 200); // below a tool bar
  window.show();
  view.show();
  QApplication::setActiveWindow(&window);
  view.setFocus();
  createInnerGroup();
  gui::GroupContainerItem* const container = openContainer("inner");
  container->setPos(0, 250);
  view.scale(0.5, 0.5);
  QApplication::processEvents();
  const QPointF middle = container->sceneBoundingRect().center();
  const QPoint place = view.viewport()->mapToGlobal(view.mapFromScene(middle));
  // The menu must open at the cursor, which is therefore put where the events say that it is.
  QCursor::setPos(place);
  mouse(QEvent::MouseButtonPress, middle, Qt::RightButton); // which gives it the focus
  QPoint corner;
  std::string first;
  openMenu(middle, [&](const QMenu& menu) {
    corner = menu.pos();
    first = menu.actions().front()->text().toStdString();
  });
  // The window would delete its children when it ends, but the view is a member of the fixture, so
  // it has to be taken out first.
  view.setParent(nullptr);
  EXPECT_EQ(place, corner);
  EXPECT_EQ("plot", first) << "It is that of the step in the middle.";
}

TEST_F(SceneTest, importsNothingIntoTheContainerOfALinkedGroup) // The next save would lose it.
{
  const QTemporaryDir folder;
  const std::string file = (folder.path() + "/model.json").toStdString();
  root()->create("lirka.processing.Group", "part");
  root()->writeJson(file);
  // In the middle of the container, where the linked group is empty and the menu of the scene
  // opens.
  const QPointF middle =
    openContainer(root()->createLinkedGroup("part", file)->getName())->sceneBoundingRect().center();
  QApplication::setActiveWindow(&view);
  view.setFocus();
  QApplication::processEvents();
  mouse(QEvent::MouseButtonPress, middle, Qt::RightButton); // which gives it the focus
  // Lists the enabled entries in their order. Copying the coordinates changes nothing and may
  // stay; whatever would add something has to be disabled.
  std::string possible;
  openMenu(middle, [&](const QMenu& menu) {
    for (const QAction* entry : menu.actions())
      possible += entry->isEnabled() && !entry->isSeparator() ? entry->text().toStdString() + ", " : "";
  });
  EXPECT_EQ("copy coordinates, ", possible);
}

TEST_F(SceneTest, explainsWhatUsersPointAtInContainers)
{
  createInnerGroup();
  gui::GroupContainerItem* const container = openContainer("inner");
  item("sum")->setPos(container->pos() + QPointF(50, 50)); // hidden behind it
  item("sum")->setToolTip("shown before");
  view.scale(0.5, 0.5);
  view.show();
  QApplication::processEvents();
  // A tool tip needs the mouse to be there first, so a move is sent before the event that asks for
  // the tip.
  const auto pointAt = [&](const QPointF& scenePosition) {
    const QPoint place = view.mapFromScene(scenePosition);
    QMouseEvent move(QEvent::MouseMove, place, view.viewport()->mapToGlobal(place), Qt::NoButton, {}, {});
    QApplication::sendEvent(view.viewport(), &move);
    QHelpEvent event(QEvent::ToolTip, place, view.viewport()->mapToGlobal(place));
    QApplication::sendEvent(view.viewport(), &event);
  };
  const gui::Scene& shown = *container->getGroupWidget()->getGroup()->getScene();
  const QPointF step = shown.getElementByFullPath("inner.other")->sceneBoundingRect().center();
  pointAt(container->mapFromGroup(step));
  EXPECT_TRUE(QToolTip::text().contains("inner.other")) << QToolTip::text().toStdString();
  // The sum lies behind the container and must not explain itself through it. Its tip text shows
  // that the tip of an item that is covered has not been taken.
  pointAt(item("sum")->sceneBoundingRect().center());
  EXPECT_TRUE(waitWithEvents([] { return !QToolTip::isVisible(); })) << QToolTip::text().toStdString();
  for (const QPushButton* button : container->getGroupWidget()->findChildren<QPushButton*>())
    if (button->text() == "Full")
      for (int moves = 0; moves < 2; ++moves)
        pointAt(container->mapToScene(button->mapTo(button->window(), button->rect().center())));
  const QDeadlineTimer fading(500);
  waitWithEvents([&] { return fading.hasExpired(); });
  EXPECT_TRUE(QToolTip::isVisible()) << "It fades when it is hidden in between.";
}

TEST_F(SceneTest, locksGroupsAlsoInTheContainerThatShowsThem)
{
  root()->create("lirka.processing.Group", "outer");
  root()->getElementAs<Group>(GroupPath("outer"))->create("lirka.processing.Group", "inner");
  gui::GroupContainerItem* const container = openContainer("outer");
  const gui::Element* const twin =
    container->getGroupWidget()->getGroup()->getScene()->getElementByFullPath("outer.inner");
  // The command calls the function with true when it is done and with false when it is undone. It
  // gets the item in the container, but the lock has to reach both items of the group.
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeLook>(
    *twin, "", [](gui::Element& group, bool isNew) { dynamic_cast<gui::Group&>(group).setLockGeometry(isNew); }));
  EXPECT_FALSE(item("outer.inner")->canBeDragged());
  EXPECT_FALSE(twin->canBeDragged());
  stack.undo();
  EXPECT_TRUE(twin->canBeDragged());
}

TEST_F(SceneTest, keepsWhatBelongsToGroupsWhoseFilesOrPluginsAreMissing)
{
  const QTemporaryDir folder;
  const lirka::aux::Path file((folder.path() + "/model.json").toStdString());
  // A linked group can be missing in two ways: its file does not exist, or its template is
  // unknown. In both cases all that refers to its contents has to be kept.
  for (const std::string link :
       {R"("linked file": "/absent.json", "linked group name": "memory")", R"("linked group template": "absent")"})
  {
    std::ofstream(file.toString()) << R"({"meta": {"format": "1", "required plugins": ["absent plug-in"]},
      "name": "root", "groups": {"model": {"name": "model", )"
                                   << link << R"(}}, "records": {"model.field[OUTPUT].activation": "0.3 s"},
      "parameter links": {"": {"type": "lirka.aux.DirectParameterLink", "target element": "model.field",
        "source parameter": "time factor", "target parameter": "resting level"}}})";
    std::ofstream(file.toString() + ".data")
      << R"({"model": {"field": {"BUFFER": {"weights": "what it has learned"}}}})";
    // The second round opens what the program has written after the first. The file with the data
    // is deleted in between, so the learned data has to have been taken into the architecture
    // file.
    for (int i = 0; i < 2; ++i)
    {
      EXPECT_THROW(rootItem->readJson(file), ArchitectureLoadingException);
      EXPECT_EQ(2u, gui::countWaiting(*root())) << "the group and the recording";
      // Deleting the group and taking it back must not lose what waits for its contents either.
      item("model")->setSelected(true);
      scene()->deleteSelectedElements(true);
      stack.undo();
      std::ostringstream text;
      write_json(text, rootItem->describeArchitecture());
      // Each part stands for one kind of thing: the required plug-in, the data, the parameter link
      // with its target and parameter, and the recording.
      for (const char* part : {"absent plug-in", "what it has learned", "\"model.field\"", "resting level",
                               "model.field[OUTPUT].activation"})
        ASSERT_NE(std::string::npos, text.str().find(part)) << part << " with " << link;
      std::ofstream(file.toString()) << text.str();
      QFile::remove(QString::fromStdString(file.toString() + ".data"));
    }
    scene()->deleteElements({item("model")}, true);
  }
}

TEST_F(SceneTest, keepsRecordingsOfWhatALinkedGroupCallsOtherwiseUntilUsersChooseOthers)
{
  const QTemporaryDir folder;
  const std::string parts = folder.filePath("parts.json").toStdString();
  const lirka::aux::Path file(folder.filePath("model.json").toStdString());
  // The linked file has changed since the model was saved: the step called "old" has become "new",
  // and the connector "older" is now "newer". The recordings of the model still use the former
  // names.
  std::ofstream(parts) << R"({"meta": {"format": "1"}, "groups": {"memory": {"name": "memory",
    "connectors": {"newer": "false"}, "steps": {"lirka.processing.steps.Sum": {"name": "new"}},
    "groups": {"inner": {"name": "inner"}}}}})";
  std::ofstream(file.toString()) << R"({"meta": {"format": "1"}, "name": "root", "groups": {"model": {"name": "model",
    "linked group name": "memory", "linked file": ")"
                                 << parts << R"("}}, "records": {"model.inner.old[OUTPUT].sum": "0.3 s",
    "model[OUTPUT].older": "0.3 s"}})";
  EXPECT_THROW(rootItem->readJson(file), ArchitectureLoadingException);
  // Looks into what would be saved, since a recording that waits has no slot to ask. A missing
  // part counts as none.
  const auto countRecords = [&](const char* name) {
    const lirka::aux::ConfigurationNode written = rootItem->describeArchitecture();
    const auto records = written.find("records");
    return records == written.not_found() ? 0 : records->second.count(name);
  };
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  const struct
  {
    const char *element, *slot, *newName, *oldName;
  } cases[] = {{"model.new", "sum", "model.new[OUTPUT].sum", "model.inner.old[OUTPUT].sum"},
               {"model", "newer", "model[OUTPUT].newer", "model[OUTPUT].older"}};
  for (const auto& [element, slot, newName, oldName] : cases)
  {
    EXPECT_EQ(1, countRecords(oldName)) << "A colleague's new name must not end it unnoticed.";
    const auto data = root()->getElementAs<Connectable>(GroupPath(element))->getOutput(slot);
    // Users start and stop a recording of the slot under its new name. That is a choice of their
    // own, after which the old entry, which could belong to it, has to go.
    recorder->registerData(data, lirka::unit::Time::from_value(.3), newName);
    EXPECT_EQ(1, countRecords(newName));
    recorder->unregisterData(data);
    EXPECT_EQ(0, countRecords(oldName));
  }
}

TEST_F(SceneTest, forgetsRecordingsOfWhatALinkedGroupHasReplaced) // else each opening would complain of them
{
  const QTemporaryDir folder;
  const std::string parts = folder.filePath("parts.json").toStdString();
  const lirka::aux::Path file(folder.filePath("model.json").toStdString());
  std::ofstream(parts)
    << R"({"meta": {"format": "1"}, "groups": {"step": {"name": "step"}, "group": {"name": "group"}}})";
  std::ofstream(file.toString()) << R"({"meta": {"format": "1"}, "name": "root",
    "steps": {"lirka.processing.steps.Sum": {"name": "step"}},
    "groups": {"group": {"name": "group", "connectors": {"out": "false"},
      "steps": {"lirka.processing.steps.Sum": {"name": "inner"}}}},
    "records": {"step[OUTPUT].sum": "0.3 s", "group[OUTPUT].out": "0.3 s", "group.inner[OUTPUT].sum": "0.3 s"}})";
  // All three recordings fit the file at first. Then each element is replaced by a linked group of
  // the same name that has no such slot or step, and what was recorded there does not come back.
  // With the last one gone, the part itself is left out of the description.
  rootItem->readJson(file);
  EXPECT_EQ(3, rootItem->describeArchitecture().get_child("records").size());
  for (const std::string name : {"step", "group"})
  {
    scene()->deleteElements({item(name)}, true);
    root()->createLinkedGroup(name, parts);
    ASSERT_TRUE(item(name));
  }
  EXPECT_EQ(0, rootItem->describeArchitecture().count("records"));
}

TEST_F(SceneTest, keepsWhatStepsHadLearnedWhoseLinkedGroupCallsThemOtherwiseNow)
{
  const QTemporaryDir folder;
  const lirka::aux::Path file((folder.path() + "/model.json").toStdString());
  std::ofstream(folder.filePath("parts.json").toStdString()) << R"({"meta": {"format": "1"}, "groups": {"memory":
    {"name": "memory", "groups": {"inner": {"name": "inner", "steps": {"lirka.processing.steps.Sum": {"name": "new"}}}}}}})";
  std::ofstream(file.toString()) << R"({"meta": {"format": "1"}, "name": "root", "groups": {"model": {"name": "model",
    "linked group name": "memory", "linked file": ")"
                                 << folder.filePath("parts.json").toStdString() << R"("}}})";
  std::ofstream(file.toString() + ".data")
    << R"({"model": {"inner": {"old": {"BUFFER": {"weights": "what it has learned"}}}}})";
  const LogRecorder log;
  // Opens, writes and opens again. The first round takes the data of the unknown step from the
  // separate file, the later ones from the architecture file. It must be there each time.
  for (int i = 0; i < 3; ++i)
  {
    rootItem->readJson(file);
    std::ostringstream text;
    write_json(text, rootItem->describeArchitecture());
    ASSERT_NE(std::string::npos, text.str().find("what it has learned")) << "opened after " << i << " times";
    std::ofstream(file.toString()) << text.str();
    QFile::remove(QString::fromStdString(file.toString() + ".data"));
  }
  const auto warnings = log.warnings();
  // The complaint about the step comes when its data is first found to belong to nothing, and not
  // again each time the file is opened.
  EXPECT_EQ(1, std::count_if(warnings.begin(), warnings.end(), [](const std::string& warning) {
              return warning.find("\"model.inner.old\"") != std::string::npos;
            }));
}

TEST_F(SceneTest, keepsWhatStepsHadLearnedBesideThoseThatAreMissingOnlyNow)
{
  const QTemporaryDir folder;
  const std::string parts = folder.filePath("parts.json").toStdString();
  const lirka::aux::Path file(folder.filePath("model.json").toStdString());
  std::ofstream(parts) << R"({"meta": {"format": "1"}, "groups": {"outer": {"name": "outer", "groups": {"inner":
    {"name": "inner", "linked group name": "memory", "linked file": "/absent.json"}}}}})";
  // The model holds data kept from an earlier time, and the separate file holds newer data, for
  // different steps of the same missing group. Reading has to merge both and let neither replace
  // the other.
  std::ofstream(file.toString())
    << R"({"meta": {"format": "1"}, "name": "root", "groups": {"outer": {"name": "outer",
    "linked group name": "outer", "linked file": ")"
    << parts << R"(", "stored data": {"inner": {"renamed": {"BUFFER": {"weights": "earlier"}}}}}}})";
  std::ofstream(file.toString() + ".data") << R"({"outer": {"inner": {"field": {"BUFFER": {"weights": "lately"}}}}})";
  EXPECT_THROW(rootItem->readJson(file), ArchitectureLoadingException);
  const auto kept = rootItem->describeArchitecture().get_child("groups.outer.stored data.inner");
  EXPECT_EQ("earlier", kept.get("renamed.BUFFER.weights", ""));
  EXPECT_EQ("lately", kept.get("field.BUFFER.weights", ""));
}

TEST_F(SceneTest, givesNewGroupsNotTheLookOfOneThatWasCalledLikeThem)
{
  std::istringstream text(R"({"meta": {"format": "1"}, "name": "root", "groups": {"Group": {"name": "Group",
    "ui generic": {"width": "900", "height": "300", "collapsed": "true"}}}})");
  lirka::aux::ConfigurationNode file;
  read_json(text, file);
  root()->readConfiguration(file);
  EXPECT_TRUE(dynamic_cast<gui::Group&>(*item("Group")).isCollapsed());
  // The group that was read keeps its look under its new name. The next group that is called
  // "Group" must not inherit it, so it has to appear expanded.
  root()->getElement(GroupPath("Group"))->setName("memory");
  root()->create("lirka.processing.Group", "Group");
  EXPECT_FALSE(dynamic_cast<gui::Group&>(*item("Group")).isCollapsed());
}

TEST_F(SceneTest, keepsPlotsOfStepsWhoseLinkedGroupCallsThemOtherwiseForATime)
{
  const QTemporaryDir folder;
  const std::string parts = folder.filePath("parts.json").toStdString();
  const auto writeParts = [&](const std::string& name) {
    std::ofstream(parts) << R"({"meta": {"format": "1"}, "groups": {"part": {"name": "part", "steps": {
      "lirka.processing.steps.Sum": {"name": ")"
                         << name << R"("}}}}})";
  };
  const lirka::aux::Path file((folder.path() + "/model.json").toStdString());
  writeParts("old");
  root()->createLinkedGroup("part", parts);
  item("part.old")->plotAll();
  rootItem->writeJson(file);
  root()->remove(root()->getElement("part"));
  const LogRecorder log;
  std::string group = "part";
  // The file is opened three times: twice while the step is called "new", then with its old name
  // again. The plot is shown only in the last round, so it has to wait through two savings, and
  // through a new name for its group.
  for (const char* name : {"new", "new", "old"})
  {
    writeParts(name);
    rootItem->readJson(file);
    EXPECT_EQ(name == std::string("old"), !item(group + "." + name)->getChildWidgets().empty());
    root()->getElement(group)->setName("memory"); // Users may rename it meanwhile.
    group = "memory";
    rootItem->writeJson(file);
    root()->remove(root()->getElement(group));
  }
  const auto warnings = log.warnings();
  // The lost plot is reported in the first round only. The second finds it already waiting, and
  // the third can show it.
  EXPECT_EQ(1, std::count_if(warnings.begin(), warnings.end(), [](const std::string& warning) {
              return warning.find("The plots of \"part.old\"") != std::string::npos;
            }));
}

TEST_F(SceneTest, savesLinksThatUsersHaveBegunAndThoseThatWaitForAParameter)
{
  // The first link is complete, the second names a parameter that the target does not have. The
  // keys are empty and equal, so both have to be kept as separate entries.
  std::istringstream text(R"({"meta": {"format": "1"}, "name": "root",
    "steps": {"lirka.processing.sources.GaussInput": {"name": "cue"},
              "lirka.processing.steps.LinearFunction": {"name": "line"}},
    "parameter links": {"": {"type": "lirka.aux.DirectParameterLink", "source element": "cue", "target element": "line",
      "source parameter": "amplitude", "target parameter": "slope"},
      "": {"type": "lirka.aux.DirectParameterLink", "source element": "cue", "target element": "line",
      "source parameter": "amplitude", "target parameter": "renamed by a colleague"}}})");
  lirka::aux::ConfigurationNode file;
  read_json(text, file);
  root()->readConfiguration(file);
  const auto begun = boost::make_shared<lirka::aux::DirectParameterLink>();
  begun->postConstructor();
  const ElementPtr cue = root()->getElement(GroupPath("cue"));
  // This link has a source but no target yet, as when users have begun it in the dialog. It is
  // saved with a mark that its target is not set.
  begun->setSource(cue->getParameter("amplitude"));
  root()->addParameterLink(cue, ElementPtr(), begun);
  const lirka::aux::ConfigurationNode links = rootItem->describeArchitecture().get_child("parameter links");
  std::vector<std::string> targets;
  for (const auto& [key, link] : links)
    targets.push_back(link.get("target parameter", ""));
  EXPECT_EQ((std::vector<std::string>{"slope", "renamed by a colleague", "(not set)"}), targets);
}

TEST_F(SceneTest, keepsWhatJoinsStepsWhoseClassesAreMissingWithOthers)
{
  std::istringstream text(R"({"meta": {"format": "1"}, "name": "root", "groups": {"inner": {"name": "inner",
    "steps": {"plugin.Absent": {"name": "lost"}, "lirka.processing.steps.Sum": {"name": "adder"},
              "lirka.dynamics.NeuralField": {"name": "field"}},
    "triggers": {"lirka.processing.LoopedTrigger": {"name": "thread", "listeners": ["lost", "field"]}},
    "connections": [{"source": "lost.out", "target": "adder.terms"},
                    {"source": "field.sigmoided activation", "target": "adder.terms"}]}},
    "records": {"inner.lost[OUTPUT].out": "0.3 s"}})");
  lirka::aux::ConfigurationNode file;
  read_json(text, file);
  // Reading throws because of the unknown class, but what could be read stays in the group. The
  // next call has the missing step shown and remembered, along with what refers to it.
  EXPECT_THROW(root()->readConfiguration(file), ArchitectureLoadingException);
  gui::keepMissingSteps(*root());
  // Renames what the kept entries refer to, the target of a line, a thread and the group itself.
  // Whatever is written later has to use the new names, also in the entries that wait for the
  // missing step.
  for (const auto& [from, to] : {std::pair("inner.adder", "sum"), {"inner.thread", "loop"}, {"inner", "part"}})
    root()->getElement(GroupPath(from))->setName(to);
  const lirka::aux::ConfigurationNode written = rootItem->describeArchitecture();
  const lirka::aux::ConfigurationNode& inner = written.get_child("groups.part");
  std::vector<std::string> sources, listeners;
  for (const auto& [key, connection] : inner.get_child("connections"))
    if (connection.get("target", "") == "sum.terms")
      sources.push_back(connection.get("source", ""));
  for (const auto& [classId, trigger] : inner.get_child("triggers"))
    for (const auto& [key, listener] : trigger.get_child("listeners"))
      listeners.push_back(listener.data());
  // The missing entries have to return to their former places, before those of the elements that
  // exist, since the order decides about terms and about which step a thread drives first.
  EXPECT_EQ((std::vector<std::string>{"lost.out", "field.sigmoided activation"}), sources);
  EXPECT_EQ((std::vector<std::string>{"lost", "field"}), listeners);
  EXPECT_EQ("part.lost[OUTPUT].out", written.get_child("records").front().first);
}

TEST_F(SceneTest, leavesElementsWithTheMissingStepsThatTheyAreConnectedTo)
{
  std::istringstream text(R"({"meta": {"format": "1"}, "name": "root", "steps": {"plugin.Absent": {"name": "lost"}},
    "groups": {"inner": {"name": "inner"}},
    "connections": {"": {"source": "lost.out", "target": "sum.terms"}}})");
  lirka::aux::ConfigurationNode file;
  read_json(text, file);
  EXPECT_THROW(root()->readConfiguration(file), ArchitectureLoadingException);
  gui::keepMissingSteps(*root());
  item("inner")->setPos(0, 250);
  scene()->select({item("sum"), item("source")});
  // Both steps are dropped into the group, but the sum is the target of a line from the missing
  // step, which cannot be led across a border. The sum therefore stays, the source moves, and the
  // connection is still written.
  drag(item("sum")->sceneBoundingRect().center(), item("inner")->mapToScene(200, 100));
  EXPECT_TRUE(item("inner.source"));
  EXPECT_TRUE(item("sum")) << "Its connection cannot follow it.";
  const lirka::aux::ConfigurationNode written = rootItem->describeArchitecture();
  ASSERT_EQ(1, written.count("connections"));
  EXPECT_EQ("lost.out", written.get_child("connections").front().second.get("source", ""));
}

TEST_F(SceneTest, keepsTellingWhichPluginsAreMissingForGroups)
{
  const QTemporaryDir folder;
  const std::string parts = folder.filePath("parts.json").toStdString();
  const lirka::aux::Path file(folder.filePath("model.json").toStdString());
  const std::string own = R"({"name": "inner", "steps": {"plugin.Absent": {"name": "lost"}}})";
  const std::string linked = R"({"name": "inner", "linked group name": "inner", "linked file": ")" + parts + "\"}";
  std::ofstream(parts) << R"({"meta": {"format": "1"}, "groups": {"inner": )" << own << "}}";
  // The missing step lies once in a group of this architecture and once in a group of another file
  // that is linked here. In both cases the file has to go on asking for its plug-in, until the
  // group has been deleted and nothing needs it any more.
  for (const std::string& group : {own, linked})
  {
    std::ofstream(file.toString()) << R"({"meta": {"format": "1", "required plugins": ["steps"]}, "name": "root",
      "groups": {"inner": )" << group
                                   << "}}";
    EXPECT_THROW(rootItem->readJson(file), ArchitectureLoadingException);
    EXPECT_EQ(1, rootItem->describeArchitecture().get_child("meta").count("required plugins")) << group;
    scene()->deleteElements({item("inner")}, true);
    EXPECT_EQ(0, rootItem->describeArchitecture().get_child("meta").count("required plugins")) << group;
  }
}

TEST_F(SceneTest, keepsStepsWhoseClassesAreMissing)
{
  const QTemporaryDir folder;
  const lirka::aux::Path file((folder.path() + "/model.json").toStdString());
  // The missing step has everything that can refer to it: a parameter, a line, a parameter link, a
  // place and a recording, and its data in a separate file. All of it must survive reading,
  // deleting, undoing and copying.
  std::ofstream(file.toString()) << R"({"meta": {"format": "1"}, "name": "root", "groups": {"inner": {"name": "inner",
    "steps": {"plugin.Absent": {"name": "lost", "gain": "3"}, "lirka.processing.steps.Sum": {"name": "adder"}},
    "connections": {"": {"source": "lost.out", "target": "adder.terms"}},
    "parameter links": {"": {"type": "lirka.aux.DirectParameterLink", "target element": "lost",
      "source parameter": "time factor", "target parameter": "gain"}},
    "ui": {"": {"type": "step", "step": "lost", "positionX": "14", "positionY": "28"}}}},
    "records": {"inner.lost[OUTPUT].out": "0.3 s"}})";
  std::ofstream(file.toString() + ".data") << R"({"inner": {"lost": {"BUFFER": {"weights": "what it has learned"}}}})";
  EXPECT_THROW(rootItem->readJson(file), ArchitectureLoadingException);
  // The whole architecture as text, so that any difference counts, and parts can be searched for
  // without knowing where they belong.
  const auto described = [&] {
    std::ostringstream text;
    write_json(text, rootItem->describeArchitecture());
    return text.str();
  };
  const std::string before = described();
  for (const char* part :
       {"plugin.Absent", "what it has learned", R"("target element": "lost")", R"("inner.lost[OUTPUT].out": "0.3 s")"})
    ASSERT_NE(std::string::npos, before.find(part)) << part;
  scene()->deleteElements({item("inner")}, true);
  stack.undo();
  EXPECT_EQ(before, described());

  item("inner")->setSelected(true);
  const std::string copied = gui::copySelection(*scene());
  undoRedo::push(std::make_unique<undoRedo::commands::Paste>(copied, root(), QPointF(300, 300), scene()));
  const std::string twice = described();
  // The first and the last occurrence of the class differ only if it appears at least twice, once
  // in the original and once in the copy.
  EXPECT_NE(twice.find("plugin.Absent"), twice.rfind("plugin.Absent"));
  stack.undo();

  const QList<QGraphicsItem*> inside = item("inner")->childItems();
  // The missing step is no element, so it has no path. It is found by the kind of its item among
  // the children of the group, at the place that the file gives it.
  const auto lost = std::find_if(inside.begin(), inside.end(),
                                 [](QGraphicsItem* child) { return dynamic_cast<gui::MissingStepItem*>(child); });
  ASSERT_NE(inside.end(), lost);
  EXPECT_EQ(QPointF(14, 28), (*lost)->pos());
  // Deleting it has to remove every trace, also the line, the link and the recording that name it.
  // Undo brings all of them back in the same order, so the text is equal again.
  scene()->deleteElements({*lost}, true);
  EXPECT_EQ(std::string::npos, described().find("lost"));
  stack.undo();
  EXPECT_EQ(before, described());
}
