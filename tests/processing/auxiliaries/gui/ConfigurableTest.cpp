/*
 * Operates the parameter pane in a real main window: a field is created and selected, its controls
 * are typed into or clicked, and then parameters, controls and the undo history are compared.
 * Tests reach a control by the text that it shows, so they rely on the values with which a new
 * field begins, such as "2" dimensions of size "50". Qt delivers part of the consequences later;
 * where a test needs them, it first has the pending events processed, and separately the deferred
 * deletions.
 */
#include "processing/auxiliaries/gui/Configurable.h"

#include "auxiliaries/CommandLineParser.h"
#include "auxiliaries/DirectParameterLink.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/ProjectionMappingParameter.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/View.h"
#include "processing/gui/copySelection.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/ChangeLink.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"
#include "tests/LogRecorder.h"
#include "tests/typeKeys.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFileDialog>
#include <QLineEdit>
#include <QPushButton>
#include <QTimer>
#include <QTreeWidget>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::proc;

namespace
{
/// The main window with one field, whose parameters its pane shows.
class ParameterPaneTest : public testing::Test
{
protected:
  ParameterPaneTest()
  {
    scene()->getRootGroup()->getGroup()->create("lirka.dynamics.NeuralField", "field");
    scene()->getElementByFullPath("field")->setSelected(true);
  }

  gui::Scene* scene() const { return window.getArchitectureView()->getScene(); }
  ElementPtr field() const { return scene()->getElementByFullPath("field")->getElement(); }
  QUndoStack& stack() const { return *gui::Ide::pUndoStack; }
  /// The control that shows a value.
  template<class Control, class Value> Control* find(const Value& value) const
  {
    // The first match wins, and the text has to agree to the last decimal, as in "3.0000". A spin
    // box contains a line edit with the same number, whose object name begins with "qt_spinbox";
    // it is passed over, so that a search for line edits finds just real ones.
    for (Control* control : window.findChildren<Control*>())
      if (control->text() == value && !control->objectName().startsWith("qt_spinbox"))
        return control;
    return nullptr;
  }
  /// Shows the parameters of another step, and returns what it has learned: ones.
  boost::shared_ptr<lirka::aux::MatData> selectLearnedTrace() const
  {
    scene()->getRootGroup()->getGroup()->create("lirka.dynamics.Preshape", "trace");
    // The field has to leave the selection, so that the pane shows the trace alone.
    scene()->selectNone();
    gui::Element* const trace = scene()->getElementByFullPath("trace");
    trace->setSelected(true);
    const auto data = boost::dynamic_pointer_cast<lirka::aux::MatData>(
      boost::dynamic_pointer_cast<Connectable>(trace->getElement())->getOutputSlot("activation")->getData());
    // Ones can be told from the zeros of a step that starts anew; with 50 x 50 entries there are
    // 2500 of them.
    data->getData().setTo(1);
    // Until then, find() could return a control of the field that shows the same number.
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // The controls of the field go.
    return data;
  }

  const LogRecorder log;
  const lirka::aux::CommandLineParser parser;
  // Built from the parser and therefore declared after it; it is also destroyed first.
  gui::Ide window{parser};
};
}

TEST_F(ParameterPaneTest, closesWhileAnotherThreadChangesWhatItShows) // as an experiment that reloads the architecture
{
  const lirka::aux::ParameterPtr shown = field()->getParameter("resting level");
  std::atomic<bool> hasEnded{false};
  std::thread other([&] {
    // Changes the flag without a pause, so that changes arrive while the pane builds and removes
    // its controls.
    while (!hasEnded)
      for (const bool isChanged : {true, false})
        shown->setChangedFlag(isChanged);
  });
  // Even numbers deselect and odd ones select, so the controls are taken down and built up 50
  // times each. There is no expectation: the test passes if it neither crashes nor hangs.
  for (int i = 0; i < 100; ++i)
    scene()->getElementByFullPath("field")->setSelected(i % 2);
  hasEnded = true;
  // The thread uses local variables by reference and has to end before they do.
  other.join();
}

TEST_F(ParameterPaneTest, makesOneUndoStepOfAWordThatIsTyped)
{
  auto* const name = find<QLineEdit>("field");
  ASSERT_TRUE(name);
  // Moves the cursor to the end without selecting, so that the keys append to the name instead of
  // replacing it.
  name->end(false);
  typeKeys(name, " two");
  EXPECT_TRUE(scene()->getElementByFullPath("field two"));
  // Four keys were typed and the name followed without Return, yet the history holds one step.
  EXPECT_EQ(1, stack().count());
  stack().undo();
  EXPECT_TRUE(scene()->getElementByFullPath("field"));
  EXPECT_EQ("field", name->text());
}

TEST_F(ParameterPaneTest, bringsBackWhatFollowedFromAnEdit)
{
  auto* const dimensionality = find<QSpinBox>("2");
  ASSERT_TRUE(dimensionality);
  const auto sizes = field()->getParameterAs<aux::UIntVectorParameter>("sizes");
  // Differs from the 50 of a new entry, so that the undo cannot pass by merely adding a fresh one.
  sizes->setValue(1, 30);
  // Going from two dimensions to one drops the second size; the undo has to restore its 30 as
  // well.
  dimensionality->setValue(1);
  EXPECT_EQ(1, sizes->size());
  stack().undo();
  EXPECT_EQ((std::vector<unsigned int>{50, 30}), sizes->getValue());
}

TEST_F(ParameterPaneTest, bringsBackParametersThatFollowEachOther)
{
  scene()->getRootGroup()->getGroup()->create("lirka.dynamics.HarmonicOscillator", "oscillator");
  const ElementPtr oscillator = scene()->getElementByFullPath("oscillator")->getElement();
  const auto stiffness = oscillator->getParameterAs<aux::DoubleVectorParameter>("K");
  oscillator->getParameterAs<aux::DoubleParameter>("D")->setValue(0.5);
  // Read after D was set, so that it includes whatever that did to K.
  const std::vector<double> before = stiffness->getValue(), after = {9, 9};
  // The oscillator is not selected; the spin box given as the editor is one of the field.
  undoRedo::commands::changeValue(*stiffness, before, after, find<QSpinBox>("2"));
  EXPECT_EQ(after, stiffness->getValue());
  stack().undo();
  EXPECT_EQ(before, stiffness->getValue());
}

TEST_F(ParameterPaneTest, keepsWhatHasNoStepOfItsOwnInTheHistory)
{
  scene()->getRootGroup()->getGroup()->create("lirka.processing.Projection", "projection");
  const ElementPtr projection = scene()->getElementByFullPath("projection")->getElement();
  const auto mapping = projection->getParameterAs<ProjectionMappingParameter>("dimension mapping");
  const auto dimensionality = projection->getParameterAs<aux::UIntParameter>("output dimensionality");
  const auto name = projection->getParameterAs<aux::StringParameter>("name");
  const auto* const editor = find<QSpinBox>("2");
  mapping->initialize(1);
  // Both changes name the same editor, but concern different parameters and so have to remain two
  // steps.
  undoRedo::commands::changeValue<unsigned int>(*dimensionality, 1, 2, editor);
  undoRedo::commands::changeValue<std::string>(*name, "projection", "expansion", editor);
  // Leads input dimension 0 to output dimension 1, which exists only since the change from 1 to 2,
  // and adds no step to the history. Undoing the name must leave it alone. Undoing the
  // dimensionality takes the target away, so the input is dropped; redoing it has to bring the
  // mapping back too.
  mapping->changeMapping(0, 1);
  stack().undo();
  EXPECT_FALSE(mapping->getCopy().isDropped(0)) << "Only the name was taken back.";
  stack().undo();
  EXPECT_TRUE(mapping->getCopy().isDropped(0));
  stack().redo();
  EXPECT_FALSE(mapping->getCopy().isDropped(0));
}

TEST(ParameterTree, givesNamesTheRoomTheyNeedUnlessUsersHaveChosenIt)
{
  const auto owner = boost::make_shared<lirka::aux::Configurable>();
  const boost::intrusive_ptr<aux::BoolParameter> parameter(
    new aux::BoolParameter(owner.get(), "output dimension sizes", false));
  lirka::proc::aux::gui::Configurable pane;
  pane.show();
  pane.display(owner, false);
  auto* const tree = pane.findChild<QTreeWidget*>();
  EXPECT_GT(tree->columnWidth(0), tree->fontMetrics().horizontalAdvance("output dimension sizes"));
  // Stands for a user who drags the column narrower than the name. Showing the owner again must
  // not widen it.
  tree->setColumnWidth(0, 80);
  pane.display(owner, false);
  EXPECT_EQ(80, tree->columnWidth(0));
}

TEST_F(ParameterPaneTest, bringsBackWhatAnEditMadeAStepForget)
{
  const auto data = selectLearnedTrace();
  // One dimension less gives the trace a new size, and what it had learned is gone. The undo must
  // restore the 2500 ones, not just the size.
  find<QSpinBox>("2")->setValue(1);
  EXPECT_EQ(0, cv::countNonZero(data->getData()));
  stack().undo();
  EXPECT_EQ(2500, cv::countNonZero(data->getData()));
}

TEST_F(ParameterPaneTest, keepsWhatStepsHaveLearnedWhileTheirSizeIsWrittenAgain)
{
  const auto data = selectLearnedTrace();
  auto* const size = find<QSpinBox>("50");
  size->selectAll();
  // Return confirms the number that was already there, which must not count as a change of size.
  typeKeys(size, "50\r");
  EXPECT_EQ(2500, cv::countNonZero(data->getData()));
  size->selectAll();
  typeKeys(size, "40\r");
  // Shows that typing does reach the parameter, so that the check before means something: 40 * 50
  // = 2000 entries are left.
  EXPECT_EQ(40 * 50, data->getData().total());
}

TEST_F(ParameterPaneTest, takesBackTheRoomOfEntriesThatEnd)
{
  // Layouts settle the heights only once the window is shown.
  window.show();
  QApplication::processEvents();
  find<QSpinBox>("2")->setValue(1);
  QApplication::processEvents();
  // With one dimension a single "50" is left, and its parent holds the entries. A height above the
  // hint would be the room of the entry that went.
  const QWidget* const sizes = find<QSpinBox>("50")->parentWidget();
  EXPECT_EQ(sizes->sizeHint().height(), sizes->height());
}

TEST_F(ParameterPaneTest, keepsTheDigitsOfEntriesThatItDoesNotShow)
{
  const auto sigmas = field()->getParameterAs<aux::DoubleVectorParameter>("lateral kernels[0].sigmas");
  // The box shows this rounded to four decimals, as 3.1235, so the search for "3.0000" finds the
  // second entry. If the edit wrote back all boxes as they are shown, the first would lose its
  // last digits.
  sigmas->setValue(0, 3.123456);
  auto* const second = find<QDoubleSpinBox>("3.0000");
  ASSERT_TRUE(second);
  second->setValue(4);
  EXPECT_EQ((std::vector<double>{3.123456, 4}), sigmas->getValue());
}

TEST_F(ParameterPaneTest, takesAllDigitsThatAreTypedIntoAnEntry)
{
  auto* const sigma = find<QDoubleSpinBox>("3.0000");
  ASSERT_TRUE(sigma);
  sigma->selectAll();
  // The number passes through "0" and "0." on its way. If the box rewrote its text at one of
  // these, the remaining digits would end up in the wrong place.
  typeKeys(sigma, "0.25\r");
  EXPECT_EQ(0.25, field()->getParameterAs<aux::DoubleVectorParameter>("lateral kernels[0].sigmas")->getValue()[0]);
}

TEST_F(ParameterPaneTest, leavesTheKeyboardWhereItIsWhenObjectsComeAndGo)
{
  window.show();
  auto* const pane = window.findChild<lirka::proc::aux::gui::Configurable*>();
  scene()->getRootGroup()->getGroup()->create("lirka.dynamics.NeuralField", "next");
  const ElementPtr next = scene()->getElementByFullPath("next")->getElement();
  pane->display({field(), next}); // as for a line that hides both
  const auto kernels = next->getParameterAs<aux::ObjectListParameter>("lateral kernels");
  for (QPushButton* button : pane->findChildren<QPushButton*>())
    if (button->text() == "+")
      button->setFocus();
  // The field starts with one kernel, so the clicks lead to 2 and 3. The button is looked up anew
  // each time, since adding an object may replace the controls, and the deletions are carried out
  // so that a focus on an old button would be lost here.
  for (const size_t count : {2, 3})
  {
    auto* const focused = qobject_cast<QPushButton*>(window.focusWidget());
    ASSERT_TRUE(focused) << "Space would start the simulation.";
    focused->click();
    QApplication::processEvents();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ(count, kernels->size());
  }
}

TEST_F(ParameterPaneTest, addsMoreObjectsOfTheClassThatUsersHaveChosen)
{
  const auto kernels = field()->getParameterAs<aux::ObjectListParameter>("lateral kernels");
  for (const size_t index : {1, 2})
  {
    for (auto* const button : window.findChild<lirka::proc::aux::gui::Configurable*>()->findChildren<QPushButton*>())
      if (button->text() == "+")
      {
        // Only the first round chooses the class. The second has to find "Gauss" still chosen
        // after the pane has changed.
        if (index == 1)
          button->parent()->findChild<QComboBox*>()->setCurrentText("Gauss");
        button->click();
      }
    QApplication::processEvents();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_EQ("lirka.aux.kernel.Gauss", kernels->getTypeOfObject(kernels->getConfigurableChild(index)));
  }
}

TEST_F(ParameterPaneTest, survivesTheEndOfAnObjectWhoseNumberUsersAreWriting)
{
  window.show();
  const auto kernels = field()->getParameterAs<aux::ObjectListParameter>("lateral kernels");
  // Holds on to the parameter, so that it can still be asked once its kernel is gone.
  const auto amplitude = kernels->getConfigurableChild(0)->getParameter("amplitude");
  // A number of its own, by which find() can tell this box from others.
  amplitude->setNumber(7);
  QApplication::processEvents();
  auto* const box = find<QDoubleSpinBox>("7.000000");
  box->selectAll();
  // Without Return the 3 is still being written when the kernel goes. It must not reach the
  // parameter, which keeps its 7.
  typeKeys(box, "3");
  kernels->removeObject(0); // as a script does
  EXPECT_NO_THROW(QApplication::processEvents());
  EXPECT_EQ(7, amplitude->asNumber());
}

TEST_F(ParameterPaneTest, handsTheKeyboardOnWhereItsNextControlGoesWithTheNumberJustWritten)
{
  window.show();
  // Keyboard focus needs an active window.
  QApplication::setActiveWindow(&window);
  auto* const dimensionality = find<QSpinBox>("2");
  dimensionality->setFocus();
  dimensionality->selectAll();
  typeKeys(dimensionality, "0");
  QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
  // Tab both confirms the 0 and moves on. Without dimensions there are no sizes left to receive
  // the focus, so it has to skip their place.
  QApplication::sendEvent(dimensionality, &tab);
  EXPECT_EQ(0u, field()->getParameterAs<aux::UIntParameter>("dimensionality")->getValue());
  EXPECT_EQ(find<QDoubleSpinBox>("100.000000"), window.focusWidget()) << "That of the time scale comes next.";
}

TEST_F(ParameterPaneTest, replacesTheNumberToWhichUsersMoveOnAlsoWhenTheFormerOneExchangesItsControl)
{
  window.show();
  QApplication::setActiveWindow(&window);
  auto* const dimensionality = find<QSpinBox>("2");
  dimensionality->setFocus();
  dimensionality->selectAll();
  // The third dimension makes the pane exchange the control of the sizes, which is just where Tab
  // leads.
  typeKeys(dimensionality, "3");
  QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
  QApplication::sendEvent(dimensionality, &tab);
  QApplication::processEvents();
  // Nothing is selected by hand here: the box reached by Tab has to have its number selected, so
  // that 40 replaces the 50 instead of being added to its digits.
  typeKeys(window.focusWidget(), "40\r");
  EXPECT_EQ(std::vector<unsigned int>({40, 50, 50}),
            field()->getParameterAs<aux::VectorParameter<unsigned int>>("sizes")->getValue());
}

TEST_F(ParameterPaneTest, leadsTheKeyboardFromRowToRow)
{
  auto* const tree = window.findChild<lirka::proc::aux::gui::Configurable*>()->findChild<QTreeWidget*>();
  std::vector<QWidget*> numbers, reached;
  // Collects the boxes from the top row to the bottom one, as users see them.
  for (QTreeWidgetItemIterator row(tree); *row; ++row)
    if (const QWidget* const editor = tree->itemWidget(*row, 1))
      for (QDoubleSpinBox* const box : editor->findChildren<QDoubleSpinBox*>())
        numbers.push_back(box);
  // The focus chain is a ring, so the walk ends when it is back at the tree. Boxes elsewhere in
  // the window are left out. Equal lists mean the same order, with none missing.
  for (QWidget* next = tree->nextInFocusChain(); next != tree; next = next->nextInFocusChain())
    if (qobject_cast<QDoubleSpinBox*>(next) && tree->isAncestorOf(next))
      reached.push_back(next);
  EXPECT_EQ(numbers, reached);
}

TEST_F(ParameterPaneTest, takesBackAFileAndWhereItsPathBegins)
{
  scene()->getRootGroup()->getGroup()->create("lirka.processing.VideoSink", "video");
  scene()->selectNone();
  gui::Element* const video = scene()->getElementByFullPath("video");
  video->setSelected(true);
  const auto file = video->getElement()->getParameterAs<aux::FileParameter>("output file name");
  auto* const isRelative = find<QCheckBox>("use relative path?");
  ASSERT_TRUE(isRelative);
  isRelative->click();
  // Has to be queued before the click: the dialog is modal, and click() returns only after it has
  // closed. The timer fires within the event loop of the dialog.
  QTimer::singleShot(0, [] {
    auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    dialog->selectFile("/tmp/film.avi");
    // QFileDialog declares accept() protected, but through the base class it can be called, and
    // being virtual it still runs the version of the file dialog.
    static_cast<QDialog*>(dialog)->accept();
  });
  find<QPushButton>("...")->click();
  EXPECT_EQ("/tmp/film.avi", file->getPath(true));
  // The history goes backwards: first the file, then the click on the check box before it.
  stack().undo();
  EXPECT_EQ(".", file->getPath(true));
  stack().undo();
  EXPECT_EQ(aux::PathParameter::PATH_MODE_ABSOLUTE, file->getPathMode());
  EXPECT_FALSE(isRelative->isChecked());
}

TEST_F(ParameterPaneTest, looksForFilesOfARenamedFolderNearTheArchitecture)
{
  scene()->getRootGroup()->getGroup()->create("lirka.processing.VideoSink", "video");
  scene()->selectNone();
  gui::Element* const video = scene()->getElementByFullPath("video");
  video->setSelected(true);
  // A folder that is taken not to exist, so the dialog needs another place to begin.
  video->getElement()->getParameterAs<aux::FileParameter>("output file name")->setValue("/renamed/film.avi");
  aux::setCurrentArchitectureFileName("/usr/model.json");
  QString folder;
  QTimer::singleShot(0, [&] {
    auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    // Read before the dialog closes; nothing is chosen in it.
    folder = dialog->directory().path();
    dialog->close();
  });
  find<QPushButton>("...")->click();
  // The name is global and would otherwise remain for later tests.
  aux::setCurrentArchitectureFileName("");
  EXPECT_EQ("/usr", folder);
}

TEST_F(ParameterPaneTest, marksWhatUsersHaveChangedUntilTheySaveIt)
{
  // Gives a clean start, so that a mark seen later comes from the edit.
  field()->resetChangedStates(false);
  const auto sigmas = field()->getParameter("lateral kernels[0].sigmas");
  find<QDoubleSpinBox>("3.0000")->setValue(4);
  EXPECT_TRUE(sigmas->isChanged());
  find<QLineEdit>("field")->end(false);
  typeKeys(find<QLineEdit>("field"), "s");
  // Neither renaming the field nor copying it saves the architecture, so the mark has to stay.
  // Writing the configuration of the whole group below takes it away.
  copySelection(*scene());
  EXPECT_TRUE(sigmas->isChanged());
  lirka::aux::ConfigurationNode file;
  scene()->getRootGroup()->getGroup()->writeConfiguration(file);
  EXPECT_FALSE(sigmas->isChanged());
}

TEST_F(ParameterPaneTest, marksParametersAsLongAsTheyAreLinked)
{
  using undoRedo::commands::ChangeLink;
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  const auto link = boost::make_shared<aux::DirectParameterLink>();
  // The link starts without ends; the first command gives it both, and the second, without any,
  // takes them away again.
  group->addParameterLink(nullptr, nullptr, link);
  undoRedo::push(std::make_unique<ChangeLink>(scene(), group, link, ChangeLink::End{"field", "time scale"},
                                              ChangeLink::End{"field", "resting level"}));
  const auto isMarked = [&] {
    // Looked up on each call, as the pane may have rebuilt its rows. The mark is the italic font
    // of the name.
    const auto* const tree = window.findChild<lirka::proc::aux::gui::Configurable*>()->findChild<QTreeWidget*>();
    return tree->findItems("time scale", Qt::MatchExactly | Qt::MatchRecursive).first()->font(0).italic();
  };
  EXPECT_TRUE(isMarked());
  undoRedo::push(std::make_unique<ChangeLink>(scene(), group, link));
  EXPECT_FALSE(isMarked());
}

TEST_F(ParameterPaneTest, followsTheParametersThatUsersGiveAGroup)
{
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  lirka::proc::aux::gui::Configurable pane;
  pane.display(group, false);
  const auto* const tree = pane.findChild<QTreeWidget*>();
  const auto isShown = [&](const char* name) {
    // The pane may follow a change only with the next events.
    QApplication::processEvents();
    return !tree->findItems(name, Qt::MatchExactly | Qt::MatchRecursive).isEmpty();
  };
  const lirka::aux::ParameterPtr own = group->addCustomParameter("lirka.aux.DoubleParameter", "own");
  EXPECT_TRUE(isShown("own"));
  own->setName("renamed");
  EXPECT_TRUE(isShown("renamed"));
  // The group has to know the parameter by its new name.
  group->removeCustomParameter("renamed");
  EXPECT_FALSE(isShown("renamed"));
}

TEST_F(ParameterPaneTest, removesAnObjectAndBringsItBackAsItWas)
{
  const auto kernels = field()->getParameterAs<aux::ObjectListParameter>("lateral kernels");
  // Not the value of a new kernel, so that the undo has to restore the old one with its contents.
  kernels->getConfigurableChild(0)->getParameter("amplitude")->setNumber(7);
  for (QPushButton* button : window.findChildren<QPushButton*>())
    if (button->toolTip() == "Remove this object")
    {
      button->click();
      // One removal is enough, and the list dates from before the click, which may have ended
      // other buttons in it.
      break;
    }
  EXPECT_EQ(0, kernels->size());
  stack().undo();
  // Ends the test if the kernel is missing, since the next line reads from it.
  ASSERT_EQ(1, kernels->size());
  EXPECT_EQ(7, kernels->getConfigurableChild(0)->getParameter("amplitude")->asNumber());
}
