/*
 * Drives an experiment dialog through its own widgets, next to an editor window that supplies the
 * architecture, and checks the experiment, the files on disk and the questions to the user. A
 * fixture builds both windows anew for each test and works in a temporary folder. Tests click
 * buttons and pick entries by their text, or change the architecture directly, and let queued
 * events run before they look at the outcome. A modal question would block the test, so its answer
 * is queued with a timer before the call that may open it.
 */
#include "processing/gui/ExperimentDialog.h"

#include "auxiliaries/CommandLineParser.h"
#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "processing/experiment/ActionParameter.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/Scene.h"
#include "processing/gui/View.h"
#include "tests/LogRecorder.h"
#include "tests/processing/experiment/ExperimentTester.h"
#include "tests/typeKeys.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMessageBox>
#include <QPushButton>
#include <QScrollBar>
#include <QSpinBox>
#include <QTimer>

using namespace lirka;
using namespace lirka::test;
using proc::experiment::ActionParameter;
using proc::experiment::StepPropertyParameter;

namespace
{
// Members are built in the order of their declaration: the current directory moves into the
// temporary folder before the window exists, and the dialog comes last because it receives the
// window's address. Destruction runs backwards, so the dialog goes before the window, and the
// folder is removed after both.
class ExperimentDialogTest : public testing::Test
{
protected:
  proc::GroupPtr group() const { return window.getArchitectureView()->getScene()->getRootGroup()->getGroup(); }
  // Searches children of any depth by their Qt object name and gives null if none of that type has
  // it, so the names used here must match those that the dialog sets.
  template<class Widget> Widget* find(const char* name) const { return dialog.findChild<Widget*>(name); }
  void click(const QString& text) const
  {
    // The first match wins, so "+" and "-" mean the first such button found. isVisibleTo also
    // accepts a button that would appear if the dialog were shown, which lets tests click without
    // show(). Without a match nothing is clicked, and later expectations have to notice it.
    for (QPushButton* button : dialog.findChildren<QPushButton*>())
      if (button->text() == text && button->isVisibleTo(&dialog))
      {
        button->click();
        break;
      }
    QCoreApplication::processEvents();
  }
  /// The box that offers or holds the text.
  QComboBox* boxWith(const QString& text) const
  {
    // findText compares whole entries and respects case by default, so "u" does not find "U". The
    // entry need not be the current one, and the first box that has it is taken.
    for (QComboBox* box : dialog.findChildren<QComboBox*>())
      if (box->isVisibleTo(&dialog) && box->findText(text) >= 0)
        return box;
    return nullptr;
  }
  // The assertion leaves just this helper when no box has the text; the test itself goes on.
  void choose(const QString& text) const
  {
    QComboBox* const box = boxWith(text);
    ASSERT_TRUE(box) << text.toStdString();
    box->setCurrentIndex(box->findText(text));
    // Setting an index in code makes Qt emit currentIndexChanged but not activated, which it keeps
    // for choices by users, so that signal is sent by hand.
    Q_EMIT box->activated(box->currentIndex());
    QCoreApplication::processEvents();
  }
  /// A copy, since the log of an experiment lies beside its file.
  QString copyOf(const QString& example) const
  {
    const QString copy = folder.filePath(example);
    // QFile::copy does not overwrite, so a second call with the same name in one test leaves the
    // first copy as it is.
    QFile::copy(qEnvironmentVariable("LIRKA_SOURCE_DIR") + "/examples/" + example, copy);
    return copy;
  }

  void saveUnlessItAsks() const
  {
    // If the click opens a message box, the timer fires in the event loop of that box and answers
    // No. If not, it fires while click() processes events, finds no modal widget and does nothing.
    // The box must have a No button.
    QTimer::singleShot(0, [] {
      if (auto* const question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
        question->button(QMessageBox::No)->click();
    });
    click("save");
  }

  const LogRecorder log;
  const QTemporaryDir folder;
  // Initialised for its effect. As a member that stands before window and dialog, it changes the
  // directory before either of them is built.
  const bool isThere = QDir::setCurrent(folder.path()); // where experiments without a file leave their log
  const aux::CommandLineParser parser;
  proc::gui::Ide window{parser};
  proc::gui::ExperimentDialog dialog{&window};
};
}

TEST_F(ExperimentDialogTest, runsTheExample)
{
  window.loadFile(copyOf("detection.json"));
  dialog.loadFile(copyOf("detection-experiment.json"));
  EXPECT_EQ(3, find<QSpinBox>("repetitionSpinBox")->value());
  find<QPushButton>("runButton")->click();
  // The status changes while events are processed, so the test has to wait for "Running" first; a
  // check for "Stopped" alone might be met by the state before the start.
  EXPECT_TRUE(waitWithEvents([&] { return find<QLabel>("mStatusText")->text() == "Running"; }));
  EXPECT_FALSE(find<QPushButton>("loadButton")->isEnabled());
  EXPECT_TRUE(waitWithEvents([&] { return find<QLabel>("mStatusText")->text() == "Stopped"; }));
  EXPECT_TRUE(find<QPushButton>("runButton")->isEnabled());

  // Each matching line must begin with its time, since std::stod reads the number at the front and
  // ignores the rest. Three repetitions give three successes, and their times must fall from trial
  // to trial.
  std::istringstream text(textOf(folder.filePath("detection-experiment.log").toStdString()));
  std::vector<double> times;
  for (std::string line; std::getline(text, line);)
    if (line.find("[Trial success]\tdetected") != std::string::npos)
      times.push_back(std::stod(line));
  // Has to be an assertion, because the lines below index three entries.
  ASSERT_EQ(3, times.size()) << text.str();
  EXPECT_GT(times[0], times[1]);
  EXPECT_GT(times[1], times[2]);
}

TEST_F(ExperimentDialogTest, connectsTheRobotsThatItsArchitectureDrives)
{
  window.loadFile(copyOf("vehicle.json"));
  const dev::RobotPtr robot = dev::robotManager()->getRobot("youbot");
  // Makes sure that the communication seen below comes from the click and not from loading the
  // architecture.
  EXPECT_FALSE(robot->areSomeComponentsCommunicating());
  find<QPushButton>("runButton")->click();
  EXPECT_TRUE(robot->areSomeComponentsCommunicating());
}

TEST_F(ExperimentDialogTest, keepsTheNameThatNobodyHasEdited)
{
  const std::string name = dialog.getExperiment()->getName();
  EXPECT_NE("", name) << "Recordings begin with it.";
  auto* const edit = find<QLineEdit>("nameEdit");
  // Sent without any typing, as when the field merely loses the keyboard. The field is empty at
  // first although the experiment has a name, so copying its text here would wipe that name.
  Q_EMIT edit->editingFinished();
  EXPECT_EQ(name, dialog.getExperiment()->getName());
  // The carriage return completes the edit; from then on the typed text counts.
  typeKeys(edit, "mine\r");
  EXPECT_EQ("mine", dialog.getExperiment()->getName());
}

TEST_F(ExperimentDialogTest, keepsTheKeyboardAwayFromItsNameWhenItStartsAndStops)
{
  dialog.show();
  auto *const start = find<QPushButton>("runButton"), *const stop = find<QPushButton>("stopButton");
  // When a focused widget is disabled or hidden, Qt hands the focus to the next one, which could
  // be the name field. The dialog therefore has to pass it between its two buttons itself.
  // focusWidget() of the dialog works without an active window.
  start->setFocus();
  click("start");
  EXPECT_EQ(stop, dialog.focusWidget());
  dialog.getExperiment()->stopExperiment();
  EXPECT_EQ(start, dialog.focusWidget());
}

TEST_F(ExperimentDialogTest, canEndWhileItsNameIsTyped)
{
  // A dialog of its own, because the one of the fixture cannot be destroyed before the test ends.
  auto ending = std::make_unique<proc::gui::ExperimentDialog>(&window);
  ending->show();
  QApplication::setActiveWindow(ending.get());
  auto* const edit = ending->findChild<QLineEdit*>("nameEdit");
  edit->setFocus();
  // Without the focus, the destruction below would take the edit away quietly and the test would
  // show nothing.
  ASSERT_TRUE(edit->hasFocus());
  typeKeys(edit, "mine");
  // No expectation follows: the test passes if the destruction gets through while the edit still
  // has the focus and an unfinished name.
  ending.reset(); // as closing the editor from a task bar does, which leaves the keyboard where it is
}

TEST_F(ExperimentDialogTest, readsNoArchitecture)
{
  EXPECT_THROW(dialog.loadFile(copyOf("detection.json")), aux::MalformedConfigurationTreeException);
  // The exception is not enough. A loader that takes over the file name before it looks at the
  // contents would still leave the architecture as the target of the next save.
  EXPECT_NE(folder.filePath("detection.json").toStdString(), dialog.getExperiment()->getFileName())
    << "Saving would replace it.";
}

TEST_F(ExperimentDialogTest, asksBeforeItReplacesWhatAColleagueHasSaved)
{
  const QString file = copyOf("detection-experiment.json");
  dialog.loadFile(file);
  // One more line break changes the text but not the experiment, so comparing what the file means
  // would miss it. Saving without a question would write the dialog's own text and lose the break.
  const std::string his = textOf(file.toStdString()) + "\n";
  // The temporary stream closes at the end of this statement, so the text is on disk before the
  // dialog looks at it.
  std::ofstream(file.toStdString()) << his;
  saveUnlessItAsks();
  EXPECT_EQ(his, textOf(file.toStdString()));
}

TEST_F(ExperimentDialogTest, leavesAnUnchangedFileOfAColleagueAsItIs)
{
  const QString file = copyOf("detection-experiment.json");
  dialog.loadFile(file);
  // Saved once so that the text has the form that the dialog writes. After this, the path inserted
  // below is the sole difference that could get lost.
  dialog.saveFile(file);
  std::string his = textOf(file.toStdString());
  // The key with its quotes, the colon, the space and the opening quote make 13 characters, so the
  // folder is inserted right at the start of the stored path. The escaped slashes are valid JSON
  // and have to come back in the same form.
  his.replace(his.find("\"filename\": \"") + 13, 0, "\\/his\\/folder");
  std::ofstream(file.toStdString()) << his;
  dialog.loadFile(file);
  dialog.saveFile(file);
  EXPECT_EQ(his, textOf(file.toStdString()));
}

TEST_F(ExperimentDialogTest, savesAgainWhereItsFolderHasGone)
{
  const QString file = folder.filePath("study/experiment.json");
  QDir(folder.path()).mkdir("study");
  dialog.saveFile(file);
  // The dialog has saved to this path before, so it must create the folder again rather than rely
  // on the earlier success.
  QDir(folder.filePath("study")).removeRecursively();
  EXPECT_NO_THROW(dialog.saveFile(file));
  EXPECT_TRUE(QFile::exists(file));
}

TEST_F(ExperimentDialogTest, needsNoFolderThatItsPathOnlyLeadsThrough)
{
  // The folder "models" is not created, so the path works only if "models/.." is cancelled in the
  // text before the file is opened.
  dialog.saveFile(folder.filePath("models/../experiment.json"));
  EXPECT_EQ(folder.filePath("experiment.json").toStdString(), dialog.getExperiment()->getFileName())
    << "Its log would be lost when users rename the other folder.";
}

TEST_F(ExperimentDialogTest, asksBeforeNamesOfAnotherArchitectureGetIntoItsFile)
{
  const QString architecture = copyOf("detection.json"), file = copyOf("detection-experiment.json");
  window.loadFile(architecture);
  dialog.loadFile(file);
  dialog.saveFile(file);
  // Taken after a save, so that a later difference cannot come from the formatting of the example.
  const std::string own = textOf(file.toStdString());
  window.newFile();
  // The new architecture has an element of the same name as the one that the experiment refers to.
  // The experiment follows its renaming to "cue", and saving that would spoil the file for the
  // architecture it was made for. The answer No has to leave the file as it was.
  group()->create("lirka.processing.sources.GaussInput", "stimulus");
  dialog.updateGroup();
  group()->getElement(proc::GroupPath("stimulus"))->setName("cue");
  saveUnlessItAsks();
  EXPECT_EQ(own, textOf(file.toStdString()));

  window.loadFile(architecture);
  dialog.loadFile(file);
  // Loading the same file again creates new elements, yet it counts as the same architecture. The
  // renaming may go into the file without a question; if one came, the answer No would keep "cue"
  // out.
  window.loadFile(architecture);
  dialog.updateGroup();
  group()->getElement(proc::GroupPath("stimulus"))->setName("cue");
  saveUnlessItAsks();
  EXPECT_NE(std::string::npos, textOf(file.toStdString()).find("cue")) << "It is the same one, opened again.";
}

TEST_F(ExperimentDialogTest, bringsNoNamesOfAnotherArchitectureBackToItsOwn)
{
  const QString architecture = copyOf("detection.json"), file = copyOf("detection-experiment.json");
  // True opens the architecture that the experiment belongs to, false an empty one. The dialog
  // learns of the change through updateGroup.
  const auto open = [&](bool isOwn) {
    isOwn ? window.loadFile(architecture) : window.newFile();
    dialog.updateGroup();
  };
  // Events run after each renaming, so the dialog sees every intermediate name and not just the
  // last one.
  const auto type = [&](const std::string& from, const std::string& to) {
    group()->getElement(proc::GroupPath(from))->setName(to);
    QCoreApplication::processEvents();
  };
  const auto saved = [&] {
    dialog.saveFile(file);
    return textOf(file.toStdString());
  };
  window.suppressCloseDialog(true);
  open(true);
  dialog.loadFile(file);
  const std::string own = saved();
  open(false);
  group()->create("lirka.processing.sources.GaussInput", "stimulu");
  // The foreign element takes the name that the experiment uses and then gives it up again. If the
  // experiment followed it, "stimulus B" would be in the text that is saved once its own
  // architecture is back.
  type("stimulu", "stimulus");
  type("stimulus", "stimulus B");
  open(true);
  EXPECT_EQ(own, saved());

  // The architecture itself is not saved, so opening it again brings back an element called
  // "stimulus". The experiment must still keep "cue", because that renaming took place in its own
  // architecture.
  type("stimulus", "cue");
  open(false);
  open(true);
  EXPECT_NE(std::string::npos, saved().find("\"cue\"")) << "It was renamed in its own architecture.";
}

TEST_F(ExperimentDialogTest, keepsWhatOtherRowsHoldWhenAnActionIsAdded)
{
  group()->create("lirka.dynamics.Preshape", "memory");
  click("+");
  click("Add Action");
  choose("CallElementAction");
  const auto sequence = dialog.getExperiment()->getActionSequences().at(0);
  const auto action = sequence->getActions().at(0)->getParameterAs<ActionParameter>("action");
  ASSERT_TRUE(action);
  choose("memory");
  ASSERT_FALSE(action->getListOfActions().empty());
  // Taking the last action lets the test notice a panel that falls back to the first entry when it
  // is rebuilt, as long as the element offers more than one.
  const std::string name = action->getListOfActions().back();
  choose(QString::fromStdString(name));
  EXPECT_EQ(name, action->getAction());
  click("Add Action");
  EXPECT_EQ(2, sequence->getActions().size());
  EXPECT_EQ(name, action->getAction());
  // Removes one of the two actions, which the count below confirms.
  click("-");
  EXPECT_EQ(1, sequence->getActions().size());
}

TEST_F(ExperimentDialogTest, writesNothingIntoItsNameWhenAnActionIsChosenByKeys)
{
  dialog.show();
  click("+");
  click("Add Action");
  QApplication::setActiveWindow(&dialog);
  // "EndTrial" serves to find the box that offers the kinds of action; it stays findable while
  // another entry is chosen.
  boxWith("EndTrial")->setFocus();
  for (const char* key : {"s", "e", "t"})
  {
    // The focused widget is looked up anew for each key, because a choice may rebuild the panel.
    // If the focus then fell to the name field, the following letters would land there, which the
    // last expectation checks.
    typeKeys(QApplication::focusWidget(), key);
    QCoreApplication::processEvents();
  }
  EXPECT_EQ("SetParameterValue", boxWith("EndTrial")->currentText().toStdString());
  EXPECT_EQ("", find<QLineEdit>("nameEdit")->text().toStdString());
}

TEST_F(ExperimentDialogTest, leadsTheTabKeyFromWhatIsChosenToItsValue)
{
  group()->create("lirka.processing.sources.Boost", "cue");
  dialog.show();
  QApplication::setActiveWindow(&dialog);
  click("+");
  click("Add Action");
  click("+");
  // Presses Tab in the box that has the text and returns the number in the field that gets the
  // focus. If that is not a number field, it returns -1, which differs from both expected values,
  // 0 and 1.
  const auto valueAfter = [&](const QString& text) {
    choose(text);
    boxWith(text)->setFocus();
    QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
    QApplication::sendEvent(boxWith(text), &tab);
    const auto* const value = qobject_cast<QDoubleSpinBox*>(dialog.focusWidget());
    return value ? value->value() : -1;
  };
  EXPECT_EQ(0, valueAfter("AtTime"));
  choose("SetParameterValue");
  choose("cue");
  EXPECT_EQ(1, valueAfter("strength"));
}

TEST_F(ExperimentDialogTest, takesNamesAsTheyAreTypedWhereOthersDifferOnlyInTheirCase)
{
  // Completion in editable boxes of Qt ignores case by default, so a typed "u" could turn into the
  // "U" that was created first.
  for (const char* name : {"U", "u"})
    group()->create("lirka.processing.sources.Boost", name);
  click("+");
  choose("OnMatrixValue");
  const QComboBox* const element = boxWith("u");
  typeKeys(element->lineEdit(), "u\r");
  EXPECT_EQ("u", element->currentText());
}

TEST_F(ExperimentDialogTest, hidesNoPartOfAnActionBehindAScrollBar)
{
  dialog.show();
  click("+");
  click("Add Action");
  choose("SetParameterValue");
  const auto* const list = dialog.findChild<QListWidget*>();
  // The row is wider than the list, so a horizontal scroll bar appears and takes height away. The
  // viewport that remains must still be as high as the whole row. The layout settles through
  // events, hence the wait.
  EXPECT_TRUE(waitWithEvents([&] {
    return list->horizontalScrollBar()->isVisible()
           && list->viewport()->height() >= list->visualItemRect(list->item(0)).height();
  }))
    << list->viewport()->height();
}

TEST_F(ExperimentDialogTest, findsElementsThatComeLater)
{
  click("+");
  choose("OnMatrixValue");
  const auto slot =
    dialog.getExperiment()->getActionSequences().at(0)->getCondition()->getParameterAs<StepPropertyParameter>(
      "Step Data");
  const proc::GroupPtr inner = addGroup(group(), "inner");
  // The first round adds the element while the experiment stands still, the second while it runs.
  // The names differ so that the second round cannot find the element of the first.
  for (const bool isRunning : {false, true})
  {
    const std::string name = isRunning ? "meanwhile" : "later";
    slot->setElementPath("inner." + name);
    slot->setParameterPath("boost");
    EXPECT_FALSE(slot->getStep());
    if (isRunning)
      dialog.getExperiment()->startExperiment();
    inner->create("lirka.processing.sources.Boost", name);
    // Called in both rounds, so it also has to work for an experiment that was not started.
    dialog.getExperiment()->stopExperiment();
    EXPECT_TRUE(waitWithEvents([&] { return bool(slot->getStep()); })) << name;
    // The parameter path was set before there was a step to check it against and must not be
    // dropped in the meantime.
    EXPECT_EQ("boost", slot->getParameterPath());
  }
}

TEST_F(ExperimentDialogTest, followsTheOutputOfAGroupThatUsersRename)
{
  const proc::GroupPtr inner = addGroup(group(), "inner");
  inner->addConnector("former", false);
  click("+");
  choose("OnMatrixValue");
  choose("inner");
  choose("former");
  const auto slot =
    dialog.getExperiment()->getActionSequences().at(0)->getCondition()->getParameterAs<StepPropertyParameter>(
      "Step Data");
  // Kept across both renamings, so the dialog must update this very box and not replace it.
  const QComboBox* const box = boxWith("former");
  // Renames there and back, which shows that the experiment also follows a second change, and to a
  // name that was used before.
  for (const auto& [from, to] : {std::pair("former", "renamed"), std::pair("renamed", "former")})
  {
    inner->renameConnector(from, to, false);
    QCoreApplication::processEvents();
    EXPECT_EQ(to, slot->getParameterPath());
    EXPECT_EQ(to, box->currentText().toStdString());
  }
}

TEST_F(ExperimentDialogTest, followsTheParameterOfAGroupThatUsersRename)
{
  const proc::GroupPtr inner = addGroup(group(), "inner");
  const aux::ParameterPtr parameter = inner->addCustomParameter("lirka.aux.DoubleParameter", "former");
  click("+");
  click("Add Action");
  choose("SetParameterValue");
  choose("inner");
  choose("former");
  const auto set =
    dialog.getExperiment()->getActionSequences().at(0)->getActions().at(0)->getParameterAs<StepPropertyParameter>(
      "Step Parameter");
  // The copy holds the value that the experiment is to set, apart from the parameter of the group.
  // The renaming must neither detach the two nor reset the 3.
  set->getParameterCopy()->setNumber(3);
  parameter->setName("renamed");
  QCoreApplication::processEvents();
  EXPECT_EQ(parameter, set->getParameter());
  EXPECT_EQ(3, set->getParameterCopy()->asNumber());
  EXPECT_TRUE(boxWith("renamed"));
}

TEST_F(ExperimentDialogTest, offersAValueForEachDimensionThatAStepHasGotMeanwhile)
{
  group()->create("lirka.processing.sources.GaussInput", "stimulus");
  const auto stimulus = group()->getElement("stimulus");
  const auto dimensionality = stimulus->getParameterAs<aux::UIntParameter>("dimensionality");
  const auto centers = stimulus->getParameterAs<aux::DoubleVectorParameter>("centers");
  dimensionality->setValue(1);
  centers->setValue({7});
  click("+");
  click("Add Action");
  choose("SetParameterValue");
  choose("stimulus");
  choose("centers");
  dimensionality->setValue(2);
  centers->setValue({3, 9});
  dialog.updateGroup();
  // Reads the number fields that share the panel of the box, in order, as the values that the
  // experiment would set.
  const auto values = [&] {
    std::vector<double> values;
    for (const auto* control : boxWith("centers")->parentWidget()->findChildren<QDoubleSpinBox*>())
      values.push_back(control->value());
    return values;
  };
  // The 7 was taken over when "centers" was chosen and stays, although the step now has 3. The
  // second dimension is new, so its 9 comes from the step.
  EXPECT_EQ((std::vector<double>{7, 9}), values());
  centers->setValue({3, 12});
  EXPECT_EQ((std::vector<double>{7, 12}), values()) << "Nobody has chosen the second one for the experiment.";
  // Now the user has chosen the second value, so the step's later change to 14 must no longer
  // reach it.
  boxWith("centers")->parentWidget()->findChildren<QDoubleSpinBox*>().back()->setValue(5);
  centers->setValue({3, 14});
  EXPECT_EQ((std::vector<double>{7, 5}), values());
}

TEST_F(ExperimentDialogTest, waitsForAKernelThatUsersExchange)
{
  group()->create("lirka.dynamics.NeuralField", "field");
  const auto kernels = boost::dynamic_pointer_cast<aux::ObjectListParameter>(
    group()->getElement("field")->getParameter("lateral kernels"));
  click("+");
  click("Add Action");
  choose("SetParameterValue");
  choose("field");
  choose("lateral kernels[0].amplitude");
  const auto amplitude =
    dialog.getExperiment()->getActionSequences().at(0)->getActions().at(0)->getParameterAs<StepPropertyParameter>(
      "Step Parameter");
  EXPECT_TRUE(amplitude->getParameter());
  // The chosen path names the kernel by its index, so it leads nowhere once the list is empty. The
  // update has to cope with that and give no parameter.
  kernels->removeObject(0);
  EXPECT_NO_THROW(dialog.updateGroup());
  EXPECT_FALSE(amplitude->getParameter());
  // Another type of kernel, but it has an amplitude as well, so the same path leads to a parameter
  // again.
  kernels->pushBack("lirka.aux.kernel.Box");
  dialog.updateGroup();
  EXPECT_TRUE(amplitude->getParameter());
}

// Building those of fifty trials takes seconds.
TEST_F(ExperimentDialogTest, keepsItsPanelsWhenElementsAndSequencesCome)
{
  group()->create("lirka.processing.sources.Boost", "former");
  click("+");
  click("Add Action");
  choose("SetParameterValue");
  choose("former");
  const QComboBox* const box = boxWith("former");
  group()->getElement("former")->setName("renamed");
  group()->create("lirka.processing.sources.Boost", "new");
  QCoreApplication::processEvents();
  EXPECT_EQ("renamed", box->currentText().toStdString());
  dialog.getExperiment()->startExperiment();
  QCoreApplication::processEvents();
  dialog.getExperiment()->stopExperiment();
  QCoreApplication::processEvents();
  click("+");
  // Compares addresses: the same widget must have survived the renaming, the start and stop and
  // the second sequence, and must offer the new element too.
  EXPECT_EQ(box, boxWith("new"));
}

TEST_F(ExperimentDialogTest, losesNothingToAFileThatItCannotRead)
{
  click("+");
  dialog.getExperiment()->setTrialCount(5000);
  dialog.saveFile(folder.filePath("good.json"));
  const QString bad = folder.filePath("bad.json");
  // The name and the repetitions are readable and only the sequence is of an unknown type. A
  // loader that applied values as it read them would have replaced 5000 by 1 before it failed.
  std::ofstream(bad.toStdString()) << R"({"name": "bad", "repetitions": "1",
    "ActionSequences": {"lirka.proc.experiment.Unknown": ""}})";
  EXPECT_ANY_THROW(dialog.loadFile(bad));
  EXPECT_EQ(1, dialog.getExperiment()->getActionSequences().size());
  EXPECT_EQ(5000, dialog.getExperiment()->getTrialCount());
  dialog.loadFile(folder.filePath("good.json"));
  EXPECT_EQ(5000, find<QSpinBox>("repetitionSpinBox")->value());
  EXPECT_EQ(5000, dialog.getExperiment()->getTrialCount());
}

TEST_F(ExperimentDialogTest, namesWhatItDoesNotKnowInAFile)
{
  window.loadFile(copyOf("detection.json"));
  dialog.loadFile(copyOf("detection-experiment.json"));
  // Shows that a proper file brings no warnings, so the two counted below belong to the misspelt
  // one.
  EXPECT_EQ(std::vector<std::string>(), log.warnings());
  const QString misspelt = folder.filePath("misspelt.json");
  std::ofstream(misspelt.toStdString()) << R"({"name": "sweep", "trials": "5", "ActionSequences":
    {"lirka.proc.experiment.ActionSequence": {"Condition":
    {"type": "lirka.proc.experiment.condition.AtTime", "time": "5 s"}}}})";
  dialog.loadFile(misspelt);
  const std::vector<std::string> warnings = log.warnings();
  ASSERT_EQ(2, warnings.size());
  // The texts are joined because the order of the two warnings does not matter.
  EXPECT_NE(std::string::npos, (warnings[0] + warnings[1]).find("\"trials\"")) << warnings[0];
  EXPECT_NE(std::string::npos, (warnings[0] + warnings[1]).find("\"time\"")) << warnings[1];
}

TEST_F(ExperimentDialogTest, showsNoTrialOfAnExperimentThatHasEnded)
{
  proc::experiment::Experiment* const experiment = dialog.getExperiment().get();
  experiment->startExperiment();
  experiment->stopExperiment();
  Q_EMIT experiment->trialNumberChanged(4); // as its thread has reported just before
  EXPECT_EQ("0", find<QLabel>("mActualRepetition")->text().toStdString());
}

TEST_F(ExperimentDialogTest,
       keepsTheBoxThatEndsRepetitionsInPlace) // which users would miss, since trials in batch mode are short
{
  dialog.show();
  find<QSpinBox>("repetitionSpinBox")->setValue(120);
  Q_EMIT dialog.getExperiment()->trialNumberChanged(0);
  const auto placeInTrial = [&](int number) {
    // Sets the label directly, as no trial really runs. One digit and three digits must leave the
    // check box at the same place.
    find<QLabel>("mActualRepetition")->setNum(number);
    QCoreApplication::processEvents();
    return find<QCheckBox>("mpRepeat")->x();
  };
  EXPECT_EQ(placeInTrial(1), placeInTrial(120));
}

TEST_F(ExperimentDialogTest, takesNumbersOfTrialsOnlyOnceTheyAreComplete)
{
  auto* const trials = find<QSpinBox>("repetitionSpinBox");
  trials->setValue(30);
  trials->selectAll();
  // The selected 30 is replaced by a 4 and then by 45. Taking the number at each key would set 4
  // for a moment.
  typeKeys(trials, "45");
  EXPECT_EQ(30, dialog.getExperiment()->getTrialCount()) << "A running experiment would end after the fourth trial.";
  typeKeys(trials, "\r");
  EXPECT_EQ(45, dialog.getExperiment()->getTrialCount());
}

TEST_F(ExperimentDialogTest, letsNobodyCloseTheEditorWhoSaysNoWhileTheLastTrialEnds)
{
  dialog.getExperiment()->startExperiment();
  QTimer::singleShot(0, &dialog, [&] {
    // Runs inside the question that stopExperiment opens. The experiment ends by itself while the
    // user still thinks, and the No must count nevertheless. The second call finds nothing running
    // and may agree without asking.
    dialog.getExperiment()->stopExperiment();
    if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
      box->button(QMessageBox::No)->click();
  });
  EXPECT_FALSE(dialog.stopExperiment());
  EXPECT_TRUE(dialog.stopExperiment());
}

TEST_F(ExperimentDialogTest, asksOnlyAboutChangesThatNoFileHolds)
{
  int questions = 0;
  // Returns whether a question came and whether the dialog may close.
  const auto mayClose = [&](QMessageBox::StandardButton answer) {
    const int before = questions;
    QTimer::singleShot(0, &dialog, [&questions, answer] {
      if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
        ++questions, box->button(answer)->click();
    });
    const bool mayClose = dialog.checkSave();
    // Without a question the timer has not fired yet. It has to run here, or it would answer the
    // question of the next call with the wrong button.
    QCoreApplication::processEvents();
    return std::make_pair(questions > before, mayClose);
  };
  const auto withoutQuestion = std::make_pair(false, true);
  EXPECT_EQ(withoutQuestion, mayClose(QMessageBox::Cancel));
  find<QSpinBox>("repetitionSpinBox")->setValue(50);
  EXPECT_EQ(std::make_pair(true, false), mayClose(QMessageBox::Cancel));
  // Discard permits closing but does not take the change back, so the file written next holds the
  // 50.
  EXPECT_EQ(std::make_pair(true, true), mayClose(QMessageBox::Discard));
  dialog.saveFile(folder.filePath("trials.json"));
  EXPECT_EQ(withoutQuestion, mayClose(QMessageBox::Cancel));
  click("+");
  EXPECT_EQ(std::make_pair(true, true), mayClose(QMessageBox::Save));
  EXPECT_NE(std::string::npos,
            textOf(folder.filePath("trials.json").toStdString()).find("lirka.proc.experiment.ActionSequence"));
  dialog.loadFile(folder.filePath("trials.json"));
  EXPECT_EQ(withoutQuestion, mayClose(QMessageBox::Cancel));

  const QString inStudy = folder.filePath("stored.json");
  std::ofstream(inStudy.toStdString()) << R"({"ActionSequences": {"lirka.proc.experiment.ActionSequence": {"ActionSet":
    {"lirka.proc.experiment.action.StoreSerializableData": {"filename": {"path": "weights", "isRelative": "true"}}}}}})";
  dialog.loadFile(inStudy);
  const QTemporaryDir other;
  // The stored path is relative, and what it is relative to has now moved. That is no change by
  // the user.
  aux::setCurrentArchitectureFileName(other.filePath("model.json").toStdString());
  EXPECT_EQ(withoutQuestion, mayClose(QMessageBox::Cancel)) << "Another architecture is open now.";

  const QString onLine = folder.filePath("line.json");
  // The file holds one coordinate, "7", while the new stimulus has two. Filling in the second one
  // for display must not count as an edit, but the 50 below must.
  std::ofstream(onLine.toStdString()) << R"({"ActionSequences": {"lirka.proc.experiment.ActionSequence": {"ActionSet":
    {"lirka.proc.experiment.action.SetParameterValue": {"Step Parameter":
      {"element path": "stimulus", "parameter path": "centers", "PropertyParameter": ["7"]}}}}}})";
  dialog.loadFile(onLine);
  window.newFile();
  group()->create("lirka.processing.sources.GaussInput", "stimulus");
  dialog.updateGroup();
  EXPECT_EQ(withoutQuestion, mayClose(QMessageBox::Cancel)) << "The stimulus of another architecture lies on a plane.";
  find<QSpinBox>("repetitionSpinBox")->setValue(50);
  EXPECT_EQ(std::make_pair(true, false), mayClose(QMessageBox::Cancel));
}
