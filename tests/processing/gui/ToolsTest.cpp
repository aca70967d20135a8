// The windows with tools of the editor, as users see them.
#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/CppScript.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/LoopedTrigger.h"
#include "processing/Step.h"
#include "processing/gui/AdvancedParameterLinker.h"
#include "processing/gui/ArchitectureConsistencyCheck.h"
#include "processing/gui/ArchitectureScriptEditor.h"
#include "processing/gui/ArchitectureWidgetList.h"
#include "processing/gui/BoostControl.h"
#include "processing/gui/ElementList.h"
#include "processing/gui/ElementTreeWidget.h"
#include "processing/gui/FindDialog.h"
#include "processing/gui/Group.h"
#include "processing/gui/GroupParameterDesigner.h"
#include "processing/gui/PerformanceOverview.h"
#include "processing/gui/Settings.h"
#include "processing/gui/SettingsDialog.h"
#include "processing/gui/SimulationControl.h"
#include "processing/gui/StepManager.h"
#include "processing/gui/View.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/ChangeObjectParameterValue.h"
#include "tests/LogRecorder.h"
#include "tests/typeKeys.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QElapsedTimer>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPushButton>
#include <QScreen>
#include <QTableWidget>
#include <QTemporaryDir>
#include <QTimer>
#include <gtest/gtest.h>

using namespace lirka::proc;
using lirka::unit::Time;

namespace tools
{
class Script : public CppScript
{
  void run() override {}
};
}

namespace
{
// Initialising this constant declares the script type before the first test runs.
const bool isScriptDeclared = declareScript<tools::Script>();

/// An empty architecture in a view.
class ToolsTest : public testing::Test
{
protected:
  ToolsTest()
  {
    root->setName("root");
    view.getScene()->setGroup(rootItem);
  }

  // Looks the new group up by the name that was asked for, so that name must still be free in
  // root.
  GroupPtr addGroup(const std::string& name)
  {
    root->create("lirka.processing.Group", name);
    return root->getElementAs<Group>(GroupPath(name));
  }

  const LogRecorder log;
  undoRedo::UndoStack stack{nullptr};
  gui::View view;
  // The order of these members matters: rootItem needs the scene of view and root is taken from
  // rootItem, so neither may move above its source. Destruction runs the other way round, so the
  // fixture lets go of both before view ends.
  const boost::shared_ptr<gui::Group> rootItem =
    boost::make_shared<gui::Group>(nullptr, view.getScene(), 250, 250, GroupPtr());
  const GroupPtr root = rootItem->getGroup();
};

// Clicks the first button whose text equals the argument or whose tool tip begins with it, so "+"
// is found by its text and "Create a thread" can be found by the start of a longer tool tip.
// Without a match the test fails, but the caller goes on, because FAIL only leaves this function.
void press(const QWidget& window, const QString& textOrToolTip)
{
  for (QPushButton* button : window.findChildren<QPushButton*>())
    if (button->text() == textOrToolTip || button->toolTip().startsWith(textOrToolTip))
      return button->click();
  FAIL() << textOrToolTip.toStdString();
}

/// The texts of a column, those of inner rows behind their parents'.
std::string rows(QTreeWidget& tree, int column)
{
  std::string texts;
  // Without flags the iterator goes depth first through all rows, including collapsed and hidden
  // ones, so the result does not depend on what is expanded.
  for (QTreeWidgetItemIterator row(&tree); *row; ++row)
    texts += (texts.empty() ? "" : ", ") + (*row)->text(column).toStdString();
  return texts;
}

std::string rows(const QTableWidget& table, int column)
{
  std::string texts;
  // Each cell of the column must have an item, since item() returns null for a cell that was never
  // filled.
  for (int row = 0; row < table.rowCount(); ++row)
    texts += (texts.empty() ? "" : ", ") + table.item(row, column)->text().toStdString();
  return texts;
}
}

TEST_F(ToolsTest, findStepsByTheirNamesBeforeTheirNamespaces)
{
  gui::ElementList palette;
  const auto find = [&](const char* text) {
    palette.findChild<QLineEdit*>()->setText(text);
    // Once there is a text to find, the page in front has to be the list of results. Rows that do
    // not match may stay in the model and only be hidden, so each is asked for its visibility. A
    // space ends each name, which makes "Sum " stand for exactly one hit.
    const auto* const results = dynamic_cast<const QListView*>(palette.currentWidget());
    std::string found;
    for (int row = 0; row < results->model()->rowCount(); ++row)
      if (!results->isRowHidden(row))
        found += results->model()->index(row, 0).data().toString().toStdString() + " ";
    return found;
  };
  EXPECT_EQ("Sinus SinusSignal ", find("SINUS"));
  // The letters "sin" also occur in "processing", so a search through whole type names would bring
  // up Boost and many others.
  EXPECT_EQ(std::string::npos, find("sin").find("Boost")) << "which is in lirka.processing";
  // With a dot the namespace counts too: "steps.sum" matches the end of
  // lirka.processing.steps.Sum.
  EXPECT_EQ("Sum ", find("steps.sum"));
  // Neither the space between the words nor the one at the end may prevent the match with a name
  // written as one word.
  EXPECT_EQ("NeuralField ", find("neural field "));
}

namespace
{
// Does nothing when computed; it only provides a class that can be declared under two names.
class OfPlugin : public Step
{
  void compute(const Arguments&) override {}
};
// The two categories differ only in the case of their first letter, which the next test relies on.
// The second declaration is reached only if the first returns true.
[[maybe_unused]] const bool areDeclared =
  declareElement<OfPlugin>({"test.Large", "Toys", "", ""}) && declareElement<OfPlugin>({"test.Small", "toys", "", ""});
}

TEST_F(ToolsTest, paletteHasATabForEachCategory)
{
  const gui::ElementList palette;
  std::string found;
  // The comparison ignores case to catch both tabs, while the collected text keeps their spelling.
  // One merged tab, or an element in the wrong one, would therefore change the result.
  for (int tab = 0; tab < palette.count(); ++tab)
    if (palette.tabText(tab).toLower() == "toys")
    {
      const QAbstractItemModel& elements = *static_cast<const QListView*>(palette.widget(tab))->model();
      found += (palette.tabText(tab) + ": " + elements.index(0, 0).data().toString() + ";").toStdString();
    }
  EXPECT_EQ("Toys: Large;toys: Small;", found);
}

TEST_F(ToolsTest, treeFollowsElementsThroughNestedGroups)
{
  gui::ElementTreeWidget tree;
  tree.setFilter([](const ConstElementPtr& element) { return element->getName() != "hidden"; });
  tree.setNameEditingEnabled(true);
  const GroupPtr outer = addGroup("outer"), other = addGroup("other");
  outer->create("lirka.processing.steps.Sum", "sum");
  tree.setGroup(root);
  // Created after the tree got its group, so the filter has to work for later arrivals as well as
  // for the elements found at the start.
  other->create("lirka.processing.steps.Sum", "hidden");
  // The group "other" has no row, because its only element is filtered out and groups without
  // anything to show are left out.
  EXPECT_EQ("outer, sum", rows(tree, 0));
  outer->setName("renamed");
  QTreeWidgetItem* const row = tree.findItemForElement(outer->getElement(GroupPath("sum")));
  EXPECT_EQ("renamed.sum", tree.getPathFromItem(row));
  // Editing the text of a row is how users rename, so this has to reach the element itself.
  row->setText(0, "total");
  EXPECT_TRUE(outer->contains("total"));

  // Adding outer to other moves it out of root while the tree is showing it. The steps a and b are
  // created afterwards to check that both groups are still followed, and that a group followed
  // twice does not give double rows.
  other->add(std::list<ElementPtr>{outer});
  other->create("lirka.processing.steps.Sum", "a");
  outer->create("lirka.processing.steps.Sum", "b");
  EXPECT_EQ("other, a, renamed, b, total", rows(tree, 0)) << "each once";
  outer->remove(outer->getElement(GroupPath("b")));
  outer->remove(outer->getElement(GroupPath("total")));
  // The row of the renamed group goes with its last step, while "other" stays because of a.
  EXPECT_EQ("other, a", rows(tree, 0));
}

TEST_F(ToolsTest, treeTakesBackNamesThatAreTaken)
{
  gui::ElementTreeWidget tree;
  tree.setNameEditingEnabled(true);
  root->create("lirka.processing.steps.Sum", "first");
  root->create("lirka.processing.steps.Sum", "second");
  tree.setGroup(root);
  QString problem;
  // Changing the text below opens a modal box that runs its own event loop and returns only when
  // closed. The check is therefore queued first: the timer fires inside that loop, keeps the
  // message and closes the box. Queued after the change, it would never run.
  QTimer::singleShot(0, [&] {
    auto* const box = dynamic_cast<QMessageBox*>(QApplication::activeModalWidget());
    ASSERT_TRUE(box);
    problem = box->text();
    box->close();
  });
  tree.findItemForElement(root->getElement(GroupPath("first")))->setText(0, "second");
  EXPECT_EQ("Could not rename element. There is already an element with the name \"second\" in this element's group.",
            problem);
  // The row shows its former name again, in step with the element, which was not renamed.
  EXPECT_EQ("first, second", rows(tree, 0));
}

TEST_F(ToolsTest, threadsAreAddedAndDeletedWhereverTheyAre)
{
  const GroupPtr inner = addGroup("inner");
  inner->add(boost::make_shared<LoopedTrigger>(), "nested thread");
  root->create("lirka.processing.steps.ExponentialSmoothing", "looped step"); // which the default thread drives
  gui::SimulationControl control;
  control.setGroup(rootItem);
  auto& tree = *control.findChild<QTreeWidget*>();
  press(control, "Create a thread");
  press(control, "Create a thread");
  // Column 1 holds the names. The second new thread gets a number because "new thread" is already
  // taken.
  EXPECT_EQ("default thread, inner, nested thread, new thread, new thread 2", rows(tree, 1));
  tree.selectAll();
  press(control, "Deletes a selected thread");
  // Everything was selected, yet the default thread stays. The row of inner disappears because the
  // group has no thread left to list.
  EXPECT_EQ("default thread", rows(tree, 1));
  EXPECT_TRUE(inner->getElements().empty());
  // One undo brings back all threads that were deleted together, at their former places. The next
  // one takes back only the second creation, so each press of a button is one step on the stack.
  stack.undo();
  EXPECT_EQ("default thread, inner, nested thread, new thread, new thread 2", rows(tree, 1));
  stack.undo();
  EXPECT_EQ("default thread, inner, nested thread, new thread", rows(tree, 1));
}

TEST_F(ToolsTest, typingTheStrengthOfABoostLeavesTheViewWhereItIs)
{
  root->create("lirka.processing.sources.Boost", "boost");
  // Far away from the start, so that centring the view on the boost would noticeably move it.
  view.getScene()->getGraphicsItemFor(root->getElement(GroupPath("boost")))->setPos(5000, 5000);
  gui::BoostControl control(&view);
  control.setGroup(rootItem);
  auto& tree = *control.findChild<QTreeWidget*>();
  tree.setCurrentItem(tree.topLevelItem(0));
  const auto center = [&] { return view.mapToScene(view.viewport()->rect().center()); };
  const QPointF before = center();
  // Return confirms the value in the spin box, but must not also count as activating the current
  // row, which moves the view.
  typeKeys(control.findChild<QAbstractSpinBox*>(), "\r");
  EXPECT_EQ(before, center());
  // Emits the signal of the tree directly in place of a real double click. It proves that the view
  // can move at all, without which the check above would mean little.
  tree.itemActivated(tree.topLevelItem(0), 0);
  EXPECT_NE(before, center()) << "as a double click does";
}

TEST_F(ToolsTest, boostsOfTheFormerArchitectureLeaveNoTrace)
{
  for (const char* name : {"forget", "push", "wake up"})
    root->create("lirka.processing.sources.Boost", name);
  gui::BoostControl control(&view);
  control.setGroup(rootItem);
  control.show();
  // Handles events for 200 ms so that pending painting is done, then copies the window from the
  // screen. Grabbing the widget instead would paint it afresh and so hide any leftovers.
  const auto takePicture = [&] {
    QElapsedTimer timer;
    timer.start();
    waitWithEvents([&] { return timer.hasExpired(200); });
    return control.screen()->grabWindow(control.winId()).toImage();
  };
  takePicture();
  QApplication::setActiveWindow(&control);
  // The check box of a boost gets the focus and the window is deactivated again, so that the
  // picture changes in between before the rows are removed.
  control.findChild<QCheckBox*>()->setFocus();
  QApplication::setActiveWindow(nullptr);
  takePicture();
  control.setGroup(boost::make_shared<gui::Group>(nullptr, view.getScene(), 250, 250, GroupPtr()));
  const QImage drawn = takePicture();
  // Forces the list to be painted completely. Remains of the old rows would vanish now, and the
  // picture would differ from the one taken just before.
  control.findChild<QTreeWidget*>()->viewport()->update();
  EXPECT_TRUE(drawn == takePicture());
}

TEST_F(ToolsTest, threadsCanBeStartedAgainAfterAFailure)
{
  const auto trigger = boost::make_shared<LoopedTrigger>();
  root->add(trigger, "thread");
  bool fails = true;
  // Throws at each start while fails is set, so the same thread can first fail and later run.
  trigger->connectToStartSignal([&] {
    if (fails)
      throw std::runtime_error("no thread");
  });
  gui::SimulationControl control;
  control.setGroup(rootItem);
  // The tool tip tells the state, "Start" for a resting thread and "Stop" for a running one. It
  // must match as a whole and the button must be enabled, so a button that is still waiting for
  // the thread does not count.
  const auto isReady = [&](const QString& toolTip) {
    for (const QPushButton* button : control.findChildren<QPushButton*>())
      if (button->toolTip() == toolTip)
        return button->isEnabled();
    return false;
  };
  press(control, "Start this thread");
  // After the failure the button has to offer the start again instead of staying disabled or
  // claiming that the thread runs.
  EXPECT_TRUE(waitWithEvents([&] { return isReady("Start this thread"); }));
  fails = false;
  press(control, "Start this thread");
  EXPECT_TRUE(waitWithEvents([&] { return isReady("Stop this thread"); }));
  press(control, "Stop this thread");
  EXPECT_TRUE(waitWithEvents([&] { return isReady("Start this thread"); }));
}

TEST_F(ToolsTest, newThreadsLieBesideAllOthers)
{
  addGroup("group");
  gui::SimulationControl control;
  control.setGroup(rootItem);
  press(control, "Create a thread");
  press(control, "Create a thread");
  const gui::Scene& scene = *view.getScene();
  const auto threads = root->findAll<LoopedTrigger>();
  const QRectF first = scene.getGraphicsItemFor(threads[0])->getBorder();
  const QRectF second = scene.getGraphicsItemFor(threads[1])->getBorder();
  const QRectF group = scene.getElementByFullPath("group")->getBorder();
  // Compares all three pairs, since a new thread has to keep clear of the group as well as of the
  // thread created before it.
  EXPECT_FALSE(first.intersects(second) || first.intersects(group) || second.intersects(group));
}

TEST_F(ToolsTest, threadsKeepStepSizesThatTheBoxesCannotShow)
{
  // Both values are beyond what the boxes can display. A box that wrote its rounded or limited
  // value back would change them.
  root->setDefaultCPUStep(Time::from_value(0.00005));
  root->setMinimumComputationTime(Time::from_value(7));
  gui::SimulationControl control;
  control.setGroup(rootItem);
  // The announcement makes the control refresh while it is showing other numbers than root has;
  // that refresh must not flow back into root.
  root->applyDefaultCPUStep(); // which the clock announces
  EXPECT_DOUBLE_EQ(0.00005, root->getDefaultCPUStep().value());
  EXPECT_DOUBLE_EQ(7, root->getMinimumComputationTime().value());
}

TEST_F(ToolsTest, linksWaitForTheEndOfANameThatBeginsWithAnother)
{
  const auto valueOf = [&](const char* name) {
    return root->getElement(GroupPath(name))->getParameterAs<lirka::aux::DoubleParameter>("strength");
  };
  // The name "boost" is also the beginning of "boost 2", so typing the longer one passes through a
  // valid element.
  for (const char* name : {"boost", "boost 2", "source"})
    root->create("lirka.processing.sources.Boost", name);
  valueOf("source")->setValue(3, true);
  gui::AdvancedParameterLinker linker(root, nullptr);
  linker.show();
  auto& tree = *linker.findChild<QTreeWidget*>();
  linker.findChild<QComboBox*>()->setCurrentText("lirka.aux.DirectParameterLink");
  press(linker, "+");
  EXPECT_EQ("root, (not set).(not set)", rows(tree, 0)) << "The new link is selected.";
  // The fields come in the order source element, source parameter, target element, target
  // parameter. The target element is filled in last, so that its name alone decides when the link
  // is complete.
  const QList<QLineEdit*> edits = linker.findChildren<QLineEdit*>();
  edits[0]->setText("source");
  edits[1]->setText("strength");
  edits[3]->setText("strength");
  edits[2]->clear();
  typeKeys(edits[2], "boost 2");
  // The source is at 3 and the others are at 1. Had the link taken "boost" halfway through the
  // typing, that boost would be at 3 now, and would keep the value after the link had moved on.
  EXPECT_EQ(1, valueOf("boost")->getValue());
  // Return ends the name, and only then does the value pass on, to "boost 2" alone.
  typeKeys(edits[2], "\r");
  EXPECT_EQ(1, valueOf("boost")->getValue());
  EXPECT_EQ(3, valueOf("boost 2")->getValue());
  EXPECT_EQ("boost 2.strength", rows(tree, 1));
  press(linker, "-");
  EXPECT_TRUE(root->getParameterLinks().empty());
}

TEST_F(ToolsTest, newListsOfGroupsBeginWithTheEntriesThatTheyPassOnTo)
{
  const GroupPtr group = addGroup("group");
  group->create("lirka.processing.sources.GaussInput", "input");
  const auto places = boost::dynamic_pointer_cast<lirka::aux::DoubleVectorParameter>(
    group->addCustomParameter("lirka.aux.DoubleVectorParameterPtr", "places"));
  const auto centers =
    group->getElement(GroupPath("input"))->getParameterAs<lirka::aux::DoubleVectorParameter>("centers");
  // The target gets entries while the new list "places" has none, which makes the two ends differ
  // when the link is completed.
  centers->setValue(std::vector<double>{3, 4}, true);
  gui::AdvancedParameterLinker linker(root, nullptr);
  linker.show();
  press(linker, "+");
  const QList<QLineEdit*> edits = linker.findChildren<QLineEdit*>();
  // Return after each name completes it; the last one completes the link from group.places to
  // group.input.centers.
  for (const auto& [edit, text] : {std::pair(0, "group"), {1, "places"}, {2, "group.input"}, {3, "centers"}})
  {
    edits[edit]->clear();
    typeKeys(edits[edit], QString(text) + "\r");
  }
  // Against its usual direction, the link first fills the empty source from the target. Otherwise
  // the empty list would be passed on and erase 3 and 4.
  EXPECT_EQ((std::vector<double>{3, 4}), places->getValue()) << "Nobody could add entries to it.";
  EXPECT_EQ((std::vector<double>{3, 4}), centers->getValue());
  // From here on values go the normal way, from the source to the target.
  places->setValue(std::vector<double>{5, 6}, true);
  EXPECT_EQ((std::vector<double>{5, 6}), centers->getValue());
}

TEST_F(ToolsTest, linksInGroupsOfOtherFilesCannotBeChanged) // which no file would keep
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("parts.json").toStdString();
  // A link without ends is enough, as only a row for it is needed.
  addGroup("part")->addParameterLink(nullptr, nullptr, boost::make_shared<lirka::aux::DirectParameterLink>());
  root->writeJson(file);
  // The name "part" is taken, so the group read from the file becomes "part 2". Both contain the
  // same link, but that of "part 2" belongs to the file.
  root->createLinkedGroup("part", file);
  gui::AdvancedParameterLinker linker(root, nullptr);
  auto& tree = *linker.findChild<QTreeWidget*>();
  for (const auto& [group, isOwn] : {std::pair("part", true), {"part 2", false}})
  {
    // The search goes through all levels but compares whole texts, so "part" does not find "part
    // 2".
    QTreeWidgetItem* const row = tree.findItems(group, Qt::MatchRecursive).front();
    tree.setCurrentItem(row);
    for (const auto* button : linker.findChildren<QPushButton*>())
      EXPECT_EQ(isOwn && button->text() == "+", button->isEnabled()) << group;
    tree.setCurrentItem(row->child(0));
    // With the link selected, all buttons are enabled in the own group and none in the linked one;
    // the fields are read-only just there.
    for (const auto* button : linker.findChildren<QPushButton*>())
      EXPECT_EQ(isOwn, button->isEnabled()) << group;
    for (const auto* edit : linker.findChildren<QLineEdit*>())
      EXPECT_NE(isOwn, edit->isReadOnly()) << group;
  }
}

TEST_F(ToolsTest, namesForLinksTakeThePlaceOfWhatIsNotSet)
{
  root->create("lirka.processing.sources.Boost", "boost");
  gui::AdvancedParameterLinker linker(root, nullptr);
  linker.show();
  press(linker, "+");
  const QList<QLineEdit*> edits = linker.findChildren<QLineEdit*>();
  const QPoint place = edits[0]->rect().center();
  // A real mouse press is sent, because it is the click that gets "(not set)" out of the way.
  // Otherwise the letters would be added to that text.
  QMouseEvent click(QEvent::MouseButtonPress, place, edits[0]->mapToGlobal(place), Qt::LeftButton, Qt::LeftButton, {});
  QApplication::sendEvent(edits[0], &click);
  typeKeys(edits[0], "boost");
  EXPECT_EQ("boost", edits[0]->text());
  EXPECT_TRUE(edits[1]->isEnabled()) << "where the next Tab leads to";
}

TEST_F(ToolsTest, linksWaitForKernelsThatFieldsDoNotHaveYet)
{
  root->create("lirka.dynamics.NeuralField", "field");
  gui::AdvancedParameterLinker linker(root, nullptr);
  linker.show();
  press(linker, "+");
  const QList<QLineEdit*> edits = linker.findChildren<QLineEdit*>();
  edits[0]->setText("field");
  edits[1]->clear();
  // A new field has no kernel with index 1, so the name leads to nothing yet. That must neither
  // throw nor lock the field, as the kernel may be added later.
  EXPECT_NO_THROW(typeKeys(edits[1], "lateral kernels[1].amplitude\r"));
  EXPECT_TRUE(edits[1]->isEnabled());
}

TEST_F(ToolsTest, equationsOfLinksAreTypedLetterByLetter)
{
  gui::AdvancedParameterLinker linker(root, nullptr);
  linker.show();
  linker.findChild<QComboBox*>()->setCurrentText("lirka.aux.EquationParameterLink");
  press(linker, "+");
  // Creates a boost and returns its strength, which starts at 1.
  const auto strengthOf = [this](const char* boost) {
    root->create("lirka.processing.sources.Boost", boost);
    return root->getElement(GroupPath(boost))->getParameterAs<lirka::aux::DoubleParameter>("strength");
  };
  const auto target = strengthOf("target");
  root->getParameterLinks().front().link->setLinkedParameters(strengthOf("source"), target);
  // Finds the field by the text it shows and replaces that letter by letter. No Return follows, so
  // the equation remains unconfirmed. If no field shows the former text, nothing is typed and the
  // checks that follow fail.
  const auto writeEquation = [&](const QString& former, const char* equation) {
    for (QLineEdit* edit : linker.findChildren<QLineEdit*>())
      if (edit->text() == former)
      {
        edit->clear();
        typeKeys(edit, equation);
      }
  };
  writeEquation("target = source", "target = 2 * (source + 1)");
  const auto link = root->getParameterLinks().front().link;
  // The parameter has the whole equation already, while the target still waits for the end of the
  // input.
  EXPECT_EQ("target = 2 * (source + 1)", link->getParameterAs<lirka::aux::StringParameter>("equation")->getValue());
  EXPECT_EQ(1, target->getValue()) << "It follows no half equations.";
  linker.close();
  // Closing the window confirms the equation: 2 * (1 + 1) = 4.
  EXPECT_EQ(4, target->getValue());
  linker.show();
  writeEquation("target = 2 * (source + 1)", "target = 9");
  EXPECT_EQ("target = 9", link->getParameterAs<lirka::aux::StringParameter>("equation")->getValue());
  // Removes the link while "target = 9" is still unconfirmed. The pending equation has to be
  // dropped with it, or the target would jump from 4 to 9.
  press(linker, "-");
  EXPECT_EQ(4, target->getValue()) << "Nothing follows a link that is gone.";
}

TEST_F(ToolsTest, linksGoOnWithTheFunctionThatTakesThePlaceOfAnother)
{
  root->create("lirka.processing.sources.Boost", "boost");
  root->create("lirka.processing.TransferFunction", "function");
  const ElementPtr source = root->getElement(GroupPath("boost")), target = root->getElement(GroupPath("function"));
  const auto link =
    lirka::aux::Singleton<lirka::aux::FactoryManager<lirka::aux::ParameterLinkPtr>>::getInstance()->allocate(
      "lirka.aux.DirectParameterLink");
  link->setLinkedParameters(source->getParameter("strength"), target->getParameter("function.beta"));
  root->addParameterLink(source, target, link);
  // Looks up "function.beta" anew each time, because it belongs to the function object, which is
  // exchanged between the calls.
  const auto isFollowed = [&](double value) {
    source->getParameter("strength")->setNumber(value);
    return target->getParameter("function.beta")->asNumber() == value;
  };
  // The command goes to the stack of the fixture, which is why stack.undo() can bring the former
  // function back.
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeObjectParameterValue>(
    *target->getParameterAs<lirka::aux::ObjectParameter>("function"), "lirka.aux.math.ExpSigmoid", view.getScene()));
  EXPECT_TRUE(isFollowed(3));
  stack.undo();
  // Uses another number than before, so that a value left from the first check cannot pass for a
  // working link.
  EXPECT_TRUE(isFollowed(4));
}

TEST_F(ToolsTest, scriptsAreDeletedBesideOthersOfTheSameName)
{
  for (int i = 0; i < 2; ++i)
  {
    const auto script = boost::make_shared<tools::Script>();
    script->setName("trial");
    root->addScript(script);
  }
  gui::ArchitectureScriptEditor editor(rootItem, nullptr);
  auto* const list = editor.findChild<QTreeWidget*>();
  list->topLevelItem(1)->setSelected(true);
  // Read before the click, while both scripts exist. The names are equal, so only the object tells
  // which one was kept: the second row is selected, hence the first must remain.
  const CppScriptPtr kept = root->getOrderedScripts().front();
  // Buttons inside nested widgets are left out; the last of the editor's own ones deletes the
  // selection.
  editor.findChildren<QPushButton*>("", Qt::FindDirectChildrenOnly).back()->click();
  EXPECT_EQ(std::set<CppScriptPtr>{kept}, root->getScripts());
}

TEST_F(ToolsTest, groupsGetParametersOfTheirOwn)
{
  gui::GroupParameterDesigner designer(*rootItem, nullptr);
  auto& tree = *designer.findChild<QTreeWidget*>();
  EXPECT_FALSE(designer.isWindowModified());
  for (int i = 0; i < 3; ++i)
    press(designer, "add");
  EXPECT_TRUE(designer.isWindowModified()) << "else users lose it without a question";
  EXPECT_EQ("new parameter, new parameter 2, new parameter 3", rows(tree, 0));
  tree.topLevelItem(0)->setText(0, "speed");
  EXPECT_EQ("speed", root->getCustomParameters().front()->getName());
  tree.topLevelItem(0)->setText(0, "");
  EXPECT_EQ("speed, new parameter 2, new parameter 3", rows(tree, 0)) << "none may go with its name";
  QString refusal;
  // Queued before the edit for the same reason as in the test of taken names: the refusal is modal
  // and blocks setText until it is closed. All labels are collected, so the kind of dialog does
  // not matter.
  QTimer::singleShot(0, [&] {
    QWidget* const dialog = QApplication::activeModalWidget();
    for (const QLabel* label : dialog->findChildren<QLabel*>())
      refusal += label->text();
    dialog->close();
  });
  tree.topLevelItem(1)->setText(0, "speed");
  EXPECT_EQ("speed, new parameter 2, new parameter 3", rows(tree, 0));
  // There has to be a message, and it may not speak of anything dropped, since the parameter stays
  // under its old name.
  EXPECT_FALSE(refusal.isEmpty() || refusal.contains("dropped")) << refusal.toStdString();
  tree.topLevelItem(1)->setSelected(true);
  tree.topLevelItem(2)->setSelected(true);
  press(designer, "delete selected");
  EXPECT_EQ("speed", rows(tree, 0));
  EXPECT_EQ(1, root->getCustomParameters().size());
}

TEST_F(ToolsTest, dashboardsKeepNamesOfTheirOwn)
{
  rootItem->setArchitectureWidgets({{"first", "resource://first.json"}, {"second", "some/file.json"}});
  gui::ArchitectureWidgetList list(nullptr, rootItem);
  auto& table = *list.findChild<QTableWidget*>();
  const auto files = [&] {
    std::string texts;
    for (const auto& [name, path] : rootItem->getArchitectureWidgets())
      texts += name + " " + path.toString(true) + "\n";
    return texts;
  };
  auto& newName = *list.findChild<QLineEdit*>();
  // The first name is taken and the second is empty, so both are turned down and only "third" gets
  // a row.
  for (const char* name : {"second", "", "third"})
  {
    newName.setText(name);
    press(list, "add");
  }
  EXPECT_EQ("first, second, third", rows(table, 0));

  table.selectRow(1);
  // The field for the selected row is recognised by the name it shows.
  for (QLineEdit* edit : list.findChildren<QLineEdit*>())
    if (edit->text() == "second")
    {
      edit->selectAll();
      typeKeys(edit, "first");
      // Each letter is applied at once. The full "first" belongs to row 0, so row 1 stays at
      // "firs", the last name that was free, until "ly" makes it unique again.
      EXPECT_EQ("first, firs, third", rows(table, 0));
      typeKeys(edit, "ly");
    }
  EXPECT_EQ("first, firstly, third", rows(table, 0));
  press(list, "Save");
  // Save hands the table over to rootItem. The renamed dashboard keeps its path, and the added one
  // starts with default.json.
  EXPECT_EQ("first resource://first.json\nfirstly some/file.json\nthird default.json\n", files());

  table.selectAll();
  press(list, "Remove");
  press(list, "Save");
  EXPECT_EQ("", files());
}

TEST_F(ToolsTest, findingShowsTheCollapsedGroupThatHidesAStep)
{
  addGroup("inner")->create("lirka.processing.steps.Sum", "sum");
  auto& inner = dynamic_cast<gui::Group&>(*view.getScene()->getElementByFullPath("inner"));
  gui::FindDialog dialog(nullptr, &view);
  typeKeys(dialog.findChild<QLineEdit*>(), "sum");
  press(dialog, "Find next");
  EXPECT_TRUE(view.getScene()->getElementByFullPath("inner.sum")->isSelected());
  inner.setCollapsed(true);
  press(dialog, "Find next");
  // The sum is still the only hit, but inside a collapsed group it cannot be seen, so the group is
  // selected in its place.
  EXPECT_TRUE(inner.isSelected());
}

TEST_F(ToolsTest, findingPassesOverWhatNobodyCanSee)
{
  const GroupPtr inner = addGroup("inner");
  inner->addConnector("input", true);
  inner->create("lirka.processing.steps.Sum", "sum of inputs");
  root->create("lirka.processing.LoopedTrigger", "thread for inputs");
  // Three names contain "input": the connector, the step and the thread. Only the step may be
  // found here.
  view.hideTriggerConnections();
  gui::FindDialog dialog(nullptr, &view);
  typeKeys(dialog.findChild<QLineEdit*>(), "input");
  // The second round would reach another hit if there were one; instead the search has to come
  // back to the same step.
  for (int round = 0; round < 2; ++round)
  {
    press(dialog, "Find next");
    EXPECT_TRUE(view.getScene()->getElementByFullPath("inner.sum of inputs")->isSelected());
  }
}

TEST_F(ToolsTest, findingMarksAStepNoLongerThanTheDialogIsOpen)
{
  root->create("lirka.processing.steps.Sum", "sum");
  const gui::Element& item = *view.getScene()->getElementByFullPath("sum");
  gui::FindDialog dialog(nullptr, &view);
  typeKeys(dialog.findChild<QLineEdit*>(), "sum");
  press(dialog, "Find next");
  EXPECT_EQ(gui::GraphicsBase::HIGHLIGHT_SEARCH_RESULT, item.getHighlightMode());
  // The step no longer matches "sum" when the dialog closes, so the mark has to be removed from
  // the item that got it, not from what a new search finds.
  item.getElement()->setName("total");
  dialog.reject();
  EXPECT_EQ(gui::GraphicsBase::HIGHLIGHT_NONE, item.getHighlightMode());
}

TEST_F(ToolsTest, findingGoesOnWithWhatIsThere)
{
  for (const char* name : {"first sum", "second sum", "third sum"})
    root->create("lirka.processing.steps.Sum", name);
  gui::FindDialog dialog(nullptr, &view);
  typeKeys(dialog.findChild<QLineEdit*>(), "sum");
  press(dialog, "Find next");
  // Renames the hit that is probably next, between two presses. A search that went by remembered
  // names would look for an element that is gone.
  root->getElement(GroupPath("second sum"))->setName("2nd sum");
  press(dialog, "Find next");
  EXPECT_EQ(1, view.getScene()->selectedItems().size());
}

TEST_F(ToolsTest, findingLeavesThePlaceFreeWhereResultsAppear)
{
  view.resize(700, 400);
  view.move(100, 100);
  view.show();
  gui::FindDialog dialog(&view, &view);
  dialog.show();
  // Both sides are in screen coordinates, which is why the view gets a fixed size and place and is
  // shown first.
  EXPECT_FALSE(dialog.frameGeometry().contains(view.mapToGlobal(view.rect().center())));
}

TEST_F(ToolsTest, checkAndOverviewListWhatIsThere)
{
  const GroupPtr inner = addGroup("inner");
  inner->create("lirka.processing.steps.Sum", "sum");
  inner->addConnector("input", true);
  gui::PerformanceOverview overview(nullptr, &view);
  press(overview, "refresh");
  EXPECT_EQ("inner.sum", rows(*overview.findChild<QTableWidget*>(), 0)) << "no connectors";

  gui::ArchitectureConsistencyCheck check(&view);
  check.setGroup(rootItem);
  auto& issues = *check.findChild<QTableWidget*>();
  check.show();
  EXPECT_EQ("No issues found", rows(issues, 1)) << "checks as it opens";
  // This step brings the default thread along. Removing that thread leaves the step without a
  // trigger, which is the one issue expected.
  root->create("lirka.processing.steps.ExponentialSmoothing", "looped");
  root->remove(root->getElement(GroupPath("default thread")));
  press(check, "recheck");
  EXPECT_EQ("0", rows(issues, 0));
  EXPECT_EQ("The element \"looped\" is not connected to a looped trigger.", rows(issues, 1));
  // Setting a group while the window is open has to start a check by itself, without "recheck".
  check.setGroup(rootItem);
  EXPECT_EQ("0", rows(issues, 0)) << "It also checks an architecture that is opened beside it.";
}

TEST_F(ToolsTest, theOverviewCountsNoMissedStepsWhereTheClockWaitsForAll)
{
  root->create("lirka.dynamics.NeuralField", "field");
  root->setLoopMode(lirka::aux::LoopMode::FakeDT);
  root->stepTriggers();
  gui::PerformanceOverview overview(nullptr, &view);
  press(overview, "refresh");
  // Column 1 has the missed steps. One round of the triggers has run, so a wrong count could
  // already show up.
  EXPECT_EQ("0", rows(*overview.findChild<QTableWidget*>(), 1));
}

TEST_F(ToolsTest, theOverviewHasRoomForItsTitlesAndTheArrowOfTheOrder)
{
  gui::PerformanceOverview overview(nullptr, &view);
  overview.show();
  press(overview, "refresh");
  const QHeaderView& header = *overview.findChild<QTableWidget*>()->horizontalHeader();
  // The size hint of a section includes its title and the arrow if one is shown. Column 0 is not
  // checked.
  for (int column = 1; column < header.count(); ++column)
    EXPECT_GE(header.sectionSize(column), header.sectionSizeHint(column)) << column;
}

TEST_F(ToolsTest, theOverviewTellsStepsWithLongNamesApart)
{
  // The names differ only in their last word, so cutting them off at the end would make both rows
  // look the same.
  for (const std::string color : {"red", "blue"})
    root->create("lirka.processing.steps.Sum", "all that attention has found out about what is " + color);
  gui::PerformanceOverview overview(nullptr, &view);
  overview.show();
  press(overview, "refresh");
  auto& table = *overview.findChild<QTableWidget*>();
  const auto picture = [&](int row) {
    // Takes only the pixels of the name's cell, so other columns cannot make the difference.
    return table.viewport()->grab(table.visualItemRect(table.item(row, 0))).toImage();
  };
  EXPECT_NE(picture(0), picture(1));
}

TEST_F(ToolsTest, presetsHideStepsUntilUsersChooseThemselves)
{
  gui::Settings& settings = *lirka::aux::Singleton<gui::Settings>::getInstance();
  // Hidden by the user and no step of the program, so presets must leave it alone.
  settings.setHidden("a group template", true, false);
  gui::StepManager manager;
  auto& presets = *manager.findChild<QComboBox*>();
  const auto choose = [&](const char* preset) {
    presets.setCurrentText(preset);
    // Setting the text does not emit activated, which Qt keeps for choices made by users, so it is
    // emitted here.
    Q_EMIT presets.activated(presets.currentIndex());
  };
  choose("minimal");
  EXPECT_TRUE(settings.isHiddenElement("lirka.processing.Flip"));
  choose("all");
  EXPECT_EQ(std::vector<std::string>{"a group template"}, settings.getHiddenElements());
  int signals = 0;
  QObject counter; // The settings outlive this test.
  // As the context of the connection, counter ends it at the end of the test, before the captured
  // number goes.
  QObject::connect(&settings, &gui::Settings::hiddenElementsChanged, &counter, [&] { ++signals; });
  // Hides one step by hand, next to the template that is hidden already. This makes two hidden
  // elements and one signal, and the choice no longer fits a preset.
  manager.findChild<QTableWidget*>()->item(1, 2)->setCheckState(Qt::Unchecked);
  EXPECT_EQ(2, settings.getHiddenElements().size());
  EXPECT_EQ("custom", presets.currentText().toStdString());
  EXPECT_EQ(1, signals);
}

TEST_F(ToolsTest, cancelledSettingsAreWhatTheyWere)
{
  gui::Settings& settings = *lirka::aux::Singleton<gui::Settings>::getInstance();
  const auto recordings = lirka::aux::Singleton<lirka::aux::Settings>::getInstance()->getRecorderWorkspaceParameter();
  recordings->setValue("/before");
  // The dialog remembers the settings when it is created, so "/before" is what rejecting has to
  // restore, whatever changes while it is open.
  gui::SettingsDialog dialog(nullptr);
  recordings->setValue("/meanwhile");
  settings.setHidden("lirka.processing.Flip", true, true);
  bool isShownByPalettes = false;
  // Asks the settings at the moment of the signal. Were it sent before the old state is restored,
  // palettes would refresh with Flip still hidden.
  QObject::connect(&settings, &gui::Settings::elementListViewReset, &dialog,
                   [&] { isShownByPalettes = !settings.isHiddenElement("lirka.processing.Flip"); });
  dialog.reject();
  EXPECT_EQ("/before", recordings->getPath(false));
  EXPECT_TRUE(isShownByPalettes);
}
