/*
 * Drives the whole main window through its actions, dialogs and panes and checks what becomes of
 * the architecture, its files and its robots. For each test the fixture copies an example into a
 * temporary folder and opens it; tests then reach actions by their visible texts and elements by
 * their paths. A modal dialog holds up the code that opens it, so answers are queued with timers
 * beforehand. Whatever threads or later events bring about is awaited with waitWithEvents.
 * Recorder, settings, undo stack, clock and current directory are reached globally and shared by
 * the tests, which is why several of them put such state back.
 */
#include "processing/gui/Ide.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/CommandLineParser.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LastingValue.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/PluginProxy.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/UnitData.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "devices/ComponentParameter.h"
#include "devices/KinematicChain.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "devices/sensors/visual/PictureGrabber.h"
#include "processing/Arguments.h"
#include "processing/CppScript.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/ProjectionMappingParameter.h"
#include "processing/Step.h"
#include "processing/auxiliaries/gui/Configurable.h"
#include "processing/devices/gui/RobotManager.h"
#include "processing/experiment/ActionSequence.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/action/Action.h"
#include "processing/gui/AdvancedParameterLinker.h"
#include "processing/gui/CodeWidget.h"
#include "processing/gui/CommentWidget.h"
#include "processing/gui/Connection.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/ElementTreeWidget.h"
#include "processing/gui/ExperimentDialog.h"
#include "processing/gui/FindDialog.h"
#include "processing/gui/Group.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/GroupWidget.h"
#include "processing/gui/LabeledPlot.h"
#include "processing/gui/PlotWidget.h"
#include "processing/gui/RecorderWidget.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/showException.h"
#include "processing/matrices.h"
#include "processing/undoRedo/UndoStack.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"
#include "tests/LogRecorder.h"
#include "tests/devices/RobotFiles.h"
#include "tests/processing/RobotSet.h"
#include "tests/processing/groups.h"
#include "tests/typeKeys.h"
#include "tests/waitWithEvents.h"

#include <QAbstractButton>
#include <QAction>
#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDateTime>
#include <QDir>
#include <QDockWidget>
#include <QElapsedTimer>
#include <QFileDialog>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMenu>
#include <QMessageBox>
#include <QMouseEvent>
#include <QPixmapCache>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QScreen>
#include <QSlider>
#include <QSpinBox>
#include <QStyleOptionComboBox>
#include <QTemporaryDir>
#include <QTimer>
#include <QToolBar>
#include <QTreeWidget>
#include <QUndoView>
#include <fstream>
#include <future>
#include <gtest/gtest.h>

using namespace lirka::proc;

namespace
{
/// The main window with an example, as users work with it.
class IdeTest : public testing::Test
{
protected:
  IdeTest()
  {
    // Tests save over the file, so they work on a copy. The variable LIRKA_SOURCE_DIR has to be
    // set, else the path would start at "/examples" and nothing would be copied.
    QFile::copy(QString(getenv("LIRKA_SOURCE_DIR")) + "/examples/competition.json", file);
    // Otherwise closing a changed window would open a question that nobody answers. Tests about
    // these questions switch them on again.
    window.suppressCloseDialog(true);
    window.show();
    window.loadFile(file);
  }
  // Members are destroyed after this body, so the window closes while its folder and the log still
  // exist.
  ~IdeTest() override { window.close(); }

  gui::Scene* scene() const { return window.getArchitectureView()->getScene(); }
  // Asked anew at each call, since loading a file puts another group in its place. Whoever keeps
  // the returned pointer keeps the former architecture alive, so tests about its end hold a weak
  // one.
  ConstGroupPtr root() const { return window.getGroup()->getGroup(); }
  // Compares the whole text, including dots as in "Thread control...", and gives the first match
  // or null.
  QAction* find(const QString& text) const
  {
    for (QAction* action : window.findChildren<QAction*>())
      if (action->text() == text)
        return action;
    return nullptr;
  }
  // A failed assertion leaves this helper but not the test, which goes on without the action.
  void trigger(const QString& text) const
  {
    ASSERT_NE(nullptr, find(text)) << text.toStdString();
    find(text)->trigger();
  }

  // The order of these members counts: the file's name is built from the folder, the window takes
  // the parser, and the log is there before the window. They go in reverse, so the folder is
  // removed last.
  const QTemporaryDir folder;
  const QString file = folder.path() + "/model.json";
  const LogRecorder log;
  const lirka::aux::CommandLineParser parser;
  gui::Ide window{parser};
};
}

TEST_F(IdeTest, namesRecentFilesAsTheyAreCalled)
{
  const QString other = folder.path() + "/R&D.json";
  QFile::copy(file, other);
  window.loadFile(other);
  QMenu* const recent = find("Recent files")->menu();
  // Opening the menu with a mouse would send this signal, on which it fills in its entries; here
  // it has to be sent by hand.
  Q_EMIT recent->aboutToShow();
  EXPECT_TRUE(recent->actions().front()->text().endsWith("/R&&D.json")) << "A single & marks a key.";
}

TEST_F(IdeTest, runsEditsSavesAndOpensAgain)
{
  // The threads go on through plotting, duplicating, undoing and saving, so this also covers edits
  // to a running architecture.
  trigger("Start/Pause simulation");
  ASSERT_TRUE(waitWithEvents([&] { return root()->isAnyTriggerRunning(); }));
  const size_t elements = root()->getElements().size();
  gui::Element* const field = scene()->getElementByFullPath("decision");
  field->setSelected(true);
  dynamic_cast<gui::Connectable*>(field)->plotAll();
  trigger("Duplicate");
  EXPECT_EQ(elements + 1, root()->getElements().size());
  EXPECT_TRUE(window.isWindowModified());
  trigger("Undo");
  EXPECT_EQ(elements, root()->getElements().size());
  EXPECT_TRUE(window.save());
  EXPECT_FALSE(window.isWindowModified());
  trigger("Start/Pause simulation");
  ASSERT_TRUE(waitWithEvents([&] { return !root()->isAnyTriggerRunning(); }));

  trigger("New");
  EXPECT_EQ(nullptr, scene()->getElementByFullPath("decision"));
  // Repeated because the action does nothing while the last stop is not over. The new architecture
  // has no thread, so an accepted start can end in nothing but this warning.
  ASSERT_TRUE(waitWithEvents([&] {
    trigger("Start/Pause simulation");
    const std::vector<std::string> warnings = log.warnings();
    return std::count(warnings.begin(), warnings.end(),
                      "No thread runs this architecture. Use \"Thread control...\" to add one.");
  }));
  // A clock that ran without a thread would make the window look as if it simulated.
  EXPECT_FALSE(lirka::aux::globalClock()->isRunning());
  window.loadFile(file);
  EXPECT_EQ(elements, root()->getElements().size());
  // The plot window opened by plotAll above was saved with the file and has to come back as the
  // element's one window.
  EXPECT_EQ(1, dynamic_cast<gui::Connectable*>(scene()->getElementByFullPath("decision"))->getChildWidgets().size());
}

TEST_F(IdeTest, showsNoNewIconAtEachStart) // whose pictures would fill the memory during long experiments
{
  // The key stays the same for copies of one icon and differs for one that is built anew, even
  // from the same picture.
  const auto icon = [&] { return find("Start/Pause simulation")->icon().cacheKey(); };
  // Triggers until the icon changes and returns the new key. The inner comparison avoids a second
  // trigger after the change, which would toggle back.
  const auto toggle = [&] {
    const qint64 former = icon();
    EXPECT_TRUE(waitWithEvents([&] {
      if (icon() == former)
        trigger("Start/Pause simulation"); // which does nothing while the last start is not over
      return icon() != former;
    }));
    return icon();
  };
  // The declarators are evaluated from left to right, so the first toggle starts the simulation
  // and gives the icon for a pause. The next round must find the same two keys.
  const qint64 pause = toggle(), start = toggle();
  EXPECT_EQ(pause, toggle());
  EXPECT_EQ(start, toggle());
}

TEST_F(IdeTest, writesNineBackupsAndThenReplacesTheOldest)
{
  // The single "?" stands for one digit, and QDir::Hidden is needed because the names begin with a
  // dot.
  const auto list = [&] { return QDir(folder.path()).entryList({".model.json.bak.?"}, QDir::Files | QDir::Hidden); };
  const auto save = [&] { window.backupSave(); }; // which does nothing while the last one is being written
  ASSERT_TRUE(waitWithEvents([&] {
    save();
    return list().size() == 9;
  }));
  // Number 4 is made the oldest by its date, not by its number, and is emptied. As soon as it has
  // a size again, it has been replaced; a choice by number would have taken another.
  const QString oldest = folder.path() + "/.model.json.bak.4";
  QFile backup(oldest);
  ASSERT_TRUE(backup.open(QIODevice::ReadWrite | QIODevice::Truncate));
  backup.setFileTime(QDateTime::fromSecsSinceEpoch(0), QFileDevice::FileModificationTime);
  backup.close();
  ASSERT_TRUE(waitWithEvents([&] {
    save();
    return QFileInfo(oldest).size() > 0;
  }));
  // Replacing must not add a tenth file or drop one of the others.
  EXPECT_EQ(9, list().size());
}

TEST_F(IdeTest, backsUpOnlyWhatIsNotSaved)
{
  const auto interval = lirka::aux::Singleton<gui::Settings>::getInstance()->getParameterAs<lirka::aux::UIntParameter>(
    "ui.autosave interval");
  // The setting is shared by the whole program. Restoring it at the end of the scope also works
  // when an assertion leaves the test early.
  const lirka::aux::CallOnScopeExit restore([&, former = interval->getValue()] { interval->setValue(former); });
  interval->setValue(1);
  scene()->getElementByFullPath("decision")->setSelected(true);
  trigger("Duplicate");
  ASSERT_TRUE(window.save());
  // Running alone is no change. The architecture has just been saved, so nothing may be written
  // although the interval passes.
  trigger("Start/Pause simulation");
  const auto isBackedUp = [&] { return QFile::exists(folder.path() + "/.model.json.bak.1"); };
  QElapsedTimer waited;
  waited.start();
  // Ends at once if a backup appears, else after 1.5 s, so a failure shows without the full wait.
  ASSERT_TRUE(waitWithEvents([&] { return isBackedUp() || waited.hasExpired(1500); }));
  EXPECT_FALSE(isBackedUp()) << "The log would offer this backup when the file is opened again.";
  trigger("Duplicate");
  EXPECT_TRUE(waitWithEvents(isBackedUp));
}

TEST_F(IdeTest, backsUpWhatIsNotSavedBeforeItIsEnded)
{
  const auto countBackups = [&] {
    return QDir(folder.path()).entryList({".*.bak.?"}, QDir::Files | QDir::Hidden).size();
  };
  // Nothing has been changed since loading, so there is nothing to back up.
  window.backUpUnsaved();
  EXPECT_EQ(0, countBackups());
  scene()->getElementByFullPath("decision")->setSelected(true);
  // Each change gets a backup of its own: the second call must add number 2 rather than overwrite
  // number 1.
  for (const int number : {1, 2})
  {
    trigger("Duplicate");
    window.backUpUnsaved();
    EXPECT_EQ(number, countBackups());
  }
}

TEST_F(IdeTest, backsUpAlsoWhenTheLastFolderHasGone) // such as one on a disk that users have taken along
{
  QDir(folder.path()).removeRecursively();
  scene()->getElementByFullPath("decision")->setSelected(true);
  trigger("Duplicate");
  // With the folder gone, the backup goes to the home folder, under the name used for
  // architectures without a file.
  window.backUpUnsaved();
  EXPECT_TRUE(QFile::exists(QDir::homePath() + "/.unnamed.json.bak.1"));
}

namespace
{
/// Answers each question with yes, and dismisses all other dialogs.
class DialogCloser
{
public:
  DialogCloser()
  {
    // The timer also fires in the event loops that modal dialogs run, so one closer deals with
    // several dialogs in a row, one each 10 ms.
    QObject::connect(&mTimer, &QTimer::timeout, [] {
      QWidget* const dialog = QApplication::activeModalWidget();
      const auto* const question = qobject_cast<QMessageBox*>(dialog);
      // A box without a Yes button gives null here and is closed like other dialogs. A closed file
      // dialog means that no name was chosen, so with a closer at work, save() returns false just
      // where a name was asked for. Several tests below rest on this.
      if (question && question->button(QMessageBox::Yes))
        question->button(QMessageBox::Yes)->click();
      else if (dialog)
        dialog->close();
    });
    mTimer.start(10);
  }

private:
  QTimer mTimer;
};

/// Types a name into the dialog that asks for one.
void answerWith(const QString& fileName)
{
  // Call this before the action that opens the dialog, which does not return until the dialog has
  // closed. The delay gives it time to appear.
  QTimer::singleShot(100, [=] {
    auto* const dialog = qobject_cast<QFileDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    dialog->findChild<QLineEdit*>("fileNameEdit")->setText(fileName);
    // QFileDialog::accept is protected, but as a slot it can be invoked by its name.
    QMetaObject::invokeMethod(dialog, "accept");
  });
}

// Replaces each occurrence in a file, as another program might do while the window is open.
void exchange(const QString& fileName, const QByteArray& from, const QByteArray& to)
{
  QFile file(fileName);
  ASSERT_TRUE(file.open(QIODevice::ReadOnly));
  const QByteArray text = file.readAll().replace(from, to);
  file.close();
  // The check comes before the file is opened for writing, which empties it. If the new text is
  // not there, the file stays as it was and the test fails here rather than later for an unclear
  // reason.
  ASSERT_TRUE(text.contains(to) && file.open(QIODevice::WriteOnly));
  file.write(text);
}
}

TEST_F(IdeTest, keepsStepsWhoseClassIsMissing)
{
  // Place, bent line, connections and script are all things that a file must keep while the
  // classes they belong to are unknown.
  scene()->getElementByFullPath("column")->setPos(120, 340);
  scene()->findLine("", "decision.sigmoided activation", "column.input")->addConnectionAnchor(QPointF(60, 90), true);
  const lirka::aux::ConfigurationNode lines = gui::describeLines(*scene());
  const size_t connections = root()->getDataConnections().size();
  scene()->getRootGroup()->getGroup()->createScript("lirka.dyn.scripts.ExecuteFunctionOnSteps");
  ASSERT_TRUE(window.save());
  // Renaming the classes in the file makes them unknown, as if their plug-in were not installed.
  // Saving and renaming them back must then give the same architecture as before.
  exchange(file, "lirka.processing.Projection", "missing.Projection");
  exchange(file, "lirka.dyn.scripts", "missing.scripts");
  const DialogCloser closer;
  window.loadFile(file);
  ASSERT_EQ(nullptr, scene()->getElementByFullPath("column"));
  EXPECT_TRUE(window.save());
  exchange(file, "missing.Projection", "lirka.processing.Projection");
  exchange(file, "missing.scripts", "lirka.dyn.scripts");
  window.loadFile(file);
  ASSERT_NE(nullptr, scene()->getElementByFullPath("column"));
  EXPECT_EQ(QPointF(120, 340), scene()->getElementByFullPath("column")->pos());
  EXPECT_EQ(connections, root()->getDataConnections().size());
  EXPECT_EQ(lines, gui::describeLines(*scene()));
  EXPECT_EQ(1u, root()->getScripts().size());
}

TEST_F(IdeTest, keepsTheThreadOfAGroupWhoseOnlyLoopedStepsAreMissing)
{
  // With its one step unknown, the group "team" is left without anything that a thread could
  // drive, yet it is listed as a listener of "slow". This listing has to survive loading and
  // saving.
  std::ofstream(file.toStdString()) << R"({"meta": {"format": "1"}, "name": "root",
    "groups": {"team": {"name": "team", "steps": {"missing.Field": {"name": "field"}}}},
    "triggers": {"lirka.processing.LoopedTrigger": {"name": "slow", "listeners": ["team"]}}})";
  const DialogCloser closer; // for that which tells of errors
  window.loadFile(file);
  // The closer would dismiss a dialog that asks for another name, and save() would return false.
  EXPECT_TRUE(window.save()) << "Nothing is lost in the file.";
  exchange(file, "missing.Field", "lirka.dynamics.NeuralField");
  window.loadFile(file);
  // With the class known again, the group can be driven, and the thread must still have it as its
  // listener.
  EXPECT_EQ(1u, root()->getElementAs<Trigger>("slow")->getListeners().size());
}

TEST_F(IdeTest, keepsTheProblemsOfAFileApartWhereverTheirTextsWrap)
{
  QFile broken(folder.path() + "/broken.json");
  ASSERT_TRUE(broken.open(QIODevice::WriteOnly));
  broken.write(R"({"meta": {"format": "1"}, "steps": {"lirka.processing.VideoSink": {"name": "VideoSink"},
    "lirka.dynamics.CSVToPhoneme": {"name": "CSVToPhoneme"}, "lirka.processing.Projection": {"name": "Projection"}}})");
  broken.close();
  QTimer::singleShot(0, [] {
    auto& dialog = dynamic_cast<QDialog&>(*QApplication::activeModalWidget());
    auto* const list = dialog.findChild<QListWidget*>();
    // Where a text wraps depends on the width, so ten widths from 400 to 490 are tried. A height
    // computed for another wrapping would let a text run into the next entry.
    for (int width = 400; width < 500; width += 10)
    {
      list->resize(width, 260);
      list->doItemsLayout();
      const QImage shown = list->viewport()->grab().toImage();
      // This is the last row of pixels above the third entry. Its first pixel serves as
      // background, and each pixel that differs from it counts as ink of a text that is too long.
      const int end = list->visualItemRect(list->item(2)).top() - 1;
      int inked = 0;
      for (int x = 1; x < shown.width(); ++x)
        inked += shown.pixel(x, end) != shown.pixel(0, end);
      EXPECT_EQ(0, inked) << "The second text reaches into the third in a list of this width: " << width;
    }
    // Closing the dialog lets the call of loadFile below return.
    dialog.accept();
  });
  window.loadFile(broken.fileName());
}

TEST_F(IdeTest, asksBeforeItReplacesWhatAnotherProgramHasWritten)
{
  ASSERT_TRUE(window.save());
  // Changes the file behind the window's back, so that it no longer holds what the window wrote.
  exchange(file, "decision", "choice");
  QString question;
  // Queues the click before saving and returns what save() gives. If no box opens, the timer finds
  // nothing to click, and the question keeps its former text.
  const auto answer = [&](QMessageBox::StandardButton button) {
    QTimer::singleShot(0, [&question, button] {
      if (auto* const box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
      {
        question = box->text();
        box->button(button)->click();
      }
    });
    return window.save();
  };
  // With No, nothing is written and save() tells so. After Yes, the file is the window's own, and
  // the third call, answered with No, succeeds because nothing is asked.
  EXPECT_FALSE(answer(QMessageBox::No));
  EXPECT_TRUE(question.contains(file)) << question.toStdString();
  EXPECT_TRUE(answer(QMessageBox::Yes));
  question.clear();
  EXPECT_TRUE(answer(QMessageBox::No)) << "It is the window's own file again.";
  // The file for learned data counts like the architecture's own: one that another program wrote
  // leads to the same question.
  std::ofstream(file.toStdString() + ".data") << "{}";
  EXPECT_FALSE(answer(QMessageBox::No)) << "What steps have learned elsewhere would be lost.";
  EXPECT_TRUE(answer(QMessageBox::Yes));
  question.clear();
  EXPECT_TRUE(answer(QMessageBox::No));
  QCoreApplication::processEvents(); // else it would answer a question of the next test
  EXPECT_EQ("", question);
}

TEST_F(IdeTest, callsNoBugWhatFilesOrUsersGotWrong)
{
  // Runs something that fails and returns what the user would read. showUncaughtException takes no
  // argument, so it has to be called within the handler, where the exception is still the current
  // one.
  const auto remarkOn = [](const std::function<void()>& fail) {
    QString text;
    QTimer::singleShot(0, [&] {
      QWidget* const dialog = QApplication::activeModalWidget();
      for (const QLabel* label : dialog->findChildren<QLabel*>())
        text += label->text();
      dialog->close();
    });
    try
    {
      fail();
    }
    catch (...)
    {
      gui::showUncaughtException();
    }
    return text;
  };
  ASSERT_TRUE(QDir(folder.path()).mkdir("gone"));
  const QString path = folder.path() + "/gone/model.json";
  answerWith(path);
  ASSERT_TRUE(window.saveAs());
  // The file's folder disappears after the window has learned the path, so the next save fails for
  // a reason outside the program.
  ASSERT_TRUE(QDir(folder.path() + "/gone").removeRecursively());
  const QString text = remarkOn([&] { window.save(); });
  EXPECT_TRUE(text.contains(path) && !text.contains("bug")) << text.toStdString();
  // The opposite case: a failed assertion is the program's own fault and has to be called a bug.
  // Without it, a dialog that left out the word altogether would pass the other checks.
  EXPECT_TRUE(remarkOn([] { LIRKA_ASSERT(false); }).contains("bug"));
  // 250 x 250 x 250 are 15,625,000 entries, more than the limit of 8,000,000 that is passed, and
  // the message has to name this limit.
  const QString large = remarkOn([] { lirka::proc::zerosOfShape(3, {250, 250, 250}, 8e6); });
  EXPECT_TRUE(large.contains("8000000") && !large.contains("bug")) << large.toStdString();
  // A comma for the decimal point is an ordinary slip, so the message shows how to write it
  // instead.
  const QString comma = remarkOn([] { lirka::aux::TimeParameter::parseQuantity("1,5 s"); });
  EXPECT_TRUE(comma.contains("1.5 s") && !comma.contains("bug")) << comma.toStdString();
  const QString table = remarkOn([] { LIRKA_THROW(lirka::aux::ParseException, "The delimiter is not correct."); });
  EXPECT_FALSE(table.contains("bug")) << "This is what a step says that gets another table than it can read.";
  const QString missing = remarkOn([] { LIRKA_THROW(lirka::aux::NotFoundException, "There is no recording."); });
  EXPECT_FALSE(missing.contains("bug")) << "This is what the tool for recordings tells its first users.";
  const QString noExperiment = remarkOn([&] { gui::ExperimentDialog(&window).loadFile(file); });
  EXPECT_FALSE(noExperiment.contains("bug")) << noExperiment.toStdString();
  const QString foreign = folder.path() + "/foreign.json";
  QFile::copy(QString(getenv("LIRKA_SOURCE_DIR")) + "/examples/detection-experiment.json", foreign);
  // A condition whose class is unknown points to a plug-in that is not loaded. The message has to
  // name the class and the menu entry that helps.
  exchange(foreign, "lirka.proc.experiment.condition", "missing.condition");
  const QString noCondition = remarkOn([&] { gui::ExperimentDialog(&window).loadFile(foreign); });
  EXPECT_TRUE(noCondition.contains("missing.condition") && noCondition.contains("Manage plugins"))
    << noCondition.toStdString();
  const QString snapshot = remarkOn([] { lirka::dev::sensors::visual::PictureGrabber().saveSnapshot(0); });
  EXPECT_FALSE(snapshot.contains("bug")) << snapshot.toStdString();
  const std::string library = folder.filePath("libbroken.so").toStdString();
  // The file exists but holds plain text, so loading it as a library fails. Further below, a path
  // without a file is tried; both messages have to name the library.
  std::ofstream(library) << "no library";
  const QString broken = remarkOn([&] { lirka::aux::PluginProxy::getPlugin(library)->declare(); });
  EXPECT_TRUE(broken.contains("libbroken.so") && !broken.contains("bug")) << broken.toStdString();
  const QString lost = remarkOn([] { lirka::aux::PluginProxy::getPlugin("/nowhere/libgone.so"); });
  EXPECT_TRUE(lost.contains("/nowhere/libgone.so") && !lost.contains("bug")) << lost.toStdString();
}

TEST_F(IdeTest, keepsRoomForValuesWhenItsWindowWasSmall)
{
  const auto* const pane = window.findChild<QDockWidget*>("mpPropertiesWidget");
  // The panes get their new widths while events are handled, so these have to run before the width
  // is read.
  const auto widthIn = [&](int width) {
    window.resize(width, 700);
    QCoreApplication::processEvents();
    return pane->width();
  };
  const int width = widthIn(1300);
  // At 680 pixels the pane gets squeezed. Going back to 1300 must give it the same width as before
  // and not leave it at the squeezed one.
  widthIn(680);
  EXPECT_EQ(width, widthIn(1300));
}

TEST_F(IdeTest, asksForNoFileWithoutDataToSave)
{
  QString text;
  QTimer::singleShot(100, [&] {
    QWidget* const dialog = QApplication::activeModalWidget();
    // The text stays empty if a file dialog has opened instead of a message, which is the case
    // that the check below rejects.
    if (const auto* const message = qobject_cast<QMessageBox*>(dialog))
      text = message->text();
    dialog->close();
  });
  window.saveSerializableDataAs();
  EXPECT_NE("", text) << "Users would look for the file in vain.";
}

TEST_F(IdeTest, tellsOfLearnedDataThatBelongsToNoStep)
{
  // These hide the fixture's folder, file and log. The new log starts after the example was
  // loaded, so the one warning expected belongs to the learned data.
  const QTemporaryDir folder;
  const QString file = folder.filePath("session.data");
  // The data belong to a step "word", which the open architecture does not have.
  std::ofstream(file.toStdString()) << R"({"word": {"meaning": {"BUFFER": {"weights": "1"}}}})";
  const LogRecorder log;
  answerWith(file);
  window.loadSerializableData();
  const std::vector<std::string> warnings = log.warnings();
  ASSERT_EQ(1u, warnings.size());
  EXPECT_NE(std::string::npos, warnings[0].find(": \"word\"")) << warnings[0];
}

TEST_F(IdeTest, tellsWhenLearnedDataWasLeftBehind)
{
  const std::string library = folder.path().toStdString() + "/library.json";
  const auto writeLibrary = [&](const std::string& steps) {
    std::ofstream(library) << R"({"meta": {"format": "1"}, "groups": {"part": {"steps": {)" + steps + "}}}}";
  };
  // Opens the file again with a log of its own and looks for a warning that names the file of
  // learned data.
  const auto isToldOf = [&] {
    const LogRecorder log;
    window.loadFile(file);
    const auto warnings = log.warnings();
    return std::any_of(warnings.begin(), warnings.end(),
                       [](const std::string& warning) { return warning.find("model.json.data") != std::string::npos; });
  };
  // The library first holds a step without learned data, so the architecture is saved with none.
  // Then the library alone changes to a step that learns. Absent data are no loss here, as there
  // have not been any.
  writeLibrary(R"("lirka.processing.steps.Sum": {"name": "sum"})");
  std::ofstream(file.toStdString()) << R"({"meta": {"format": "1"}, "groups": {"use": {"linked group name": "part",
    "linked file": ")" + library + "\"}}}";
  window.loadFile(file);
  ASSERT_TRUE(window.save());
  writeLibrary(R"("lirka.dynamics.Preshape": {"name": "memory"})");
  EXPECT_FALSE(isToldOf()) << "The linked group has got the step only since.";
  ASSERT_TRUE(window.save());
  EXPECT_FALSE(isToldOf());
  // The last save knew of the learning step and wrote its data, so now their absence means that
  // the file was left behind, for instance when only the architecture was copied.
  ASSERT_TRUE(QFile::remove(file + ".data"));
  EXPECT_TRUE(isToldOf());
}

TEST_F(IdeTest, opensToolsInTheMiddleOfTheWindow)
{
  for (const char* tool : {"Thread control", "Undo History"})
  {
    trigger(QString(tool) + "...");
    const auto docks = window.findChildren<QDockWidget*>();
    const auto dock =
      std::find_if(docks.begin(), docks.end(), [&](auto* other) { return other->windowTitle() == tool; });
    const QPoint distance = (*dock)->geometry().center() - window.geometry().center();
    // Horizontal and vertical distance are added, and less than 10 pixels in all leave room for
    // odd sizes and frames.
    EXPECT_LT(distance.manhattanLength(), 10) << tool << " lies at " << distance.x() << ", " << distance.y();
    EXPECT_FALSE((*dock)->findChild<QAbstractButton*>("qt_dockwidget_floatbutton")->isVisible()) << "It does nothing.";
  }
}

TEST_F(IdeTest, laysItselfOutAfterUsersHaveMovedATool)
{
  trigger("Boost control...");
  const auto docks = window.findChildren<QDockWidget*>();
  QDockWidget* const tool =
    *std::find_if(docks.begin(), docks.end(), [](auto* dock) { return dock->windowTitle() == "Boost control"; });
  const QPointF title(60, 8);
  // Sends mouse events straight to the tool. The local place is fixed, but its place on the screen
  // is computed from where the tool is now, so it moves on with each event.
  const auto send = [&](QEvent::Type type, const QPointF& distance, Qt::MouseButton button) {
    const bool isUp = type == QEvent::MouseButtonRelease;
    const QPointF place = title + distance;
    QMouseEvent event(type, place, tool->mapToGlobal(place.toPoint()), button, isUp ? Qt::NoButton : Qt::LeftButton,
                      Qt::NoModifier);
    QApplication::sendEvent(tool, &event);
  };
  const QPoint before = tool->pos();
  send(QEvent::MouseButtonPress, {}, Qt::LeftButton);
  // Each move is 40 + 30 = 70 pixels away from the pressed place, which is beyond the distance at
  // which Qt usually begins a drag.
  for (int step = 0; step < 3; ++step)
    send(QEvent::MouseMove, {40, 30}, Qt::NoButton);
  send(QEvent::MouseButtonRelease, {}, Qt::LeftButton);
  // If the drag had not moved the tool, the check of the layout below would prove nothing.
  ASSERT_NE(before, tool->pos());
  const int height = window.centralWidget()->height();
  // Closing this pane frees room that the centre must take. A drag that was not ended properly
  // would leave the layout as it was.
  window.findChild<QDockWidget*>("mpItemsWidget")->close();
  EXPECT_TRUE(waitWithEvents([&] { return window.centralWidget()->height() > height; }));
}

TEST(Ide, opensAClosedToolWhereItWasBefore)
{
  const lirka::aux::CommandLineParser parser;
  // The first window moves the tool and closes it; the second, built from nothing but what was
  // stored, has to open it at the same place.
  for (const bool isSecond : {false, true})
  {
    gui::Ide window(parser);
    window.show();
    const auto actions = window.findChildren<QAction*>();
    (*std::find_if(actions.begin(), actions.end(), [](auto* action) { return action->text() == "Boost control..."; }))
      ->trigger();
    const auto docks = window.findChildren<QDockWidget*>();
    QDockWidget* const tool =
      *std::find_if(docks.begin(), docks.end(), [](auto* dock) { return dock->windowTitle() == "Boost control"; });
    if (isSecond)
    {
      EXPECT_EQ(QPoint(70, 50), tool->pos());
      // The position alone is not enough: Qt hands it to the desktop as a wish of the program only
      // if this attribute is set.
      EXPECT_TRUE(tool->testAttribute(Qt::WA_Moved)) << "The desktop would choose another place.";
    }
    tool->move(70, 50);
    tool->close();
    window.close();
  }
}

namespace
{
// Notes in which order the watched windows are shown. It returns false, so the events reach their
// windows as usual.
class ShownWindows : public QObject
{
public:
  std::vector<QObject*> inOrder;

private:
  bool eventFilter(QObject* window, QEvent* event) override
  {
    if (event->type() == QEvent::Show)
      inOrder.push_back(window);
    return false;
  }
};
}

TEST(Ide, showsPanesBesideItAfterItself) // else they lie behind it
{
  const lirka::aux::CommandLineParser parser;
  const auto run = [&](bool isBesideNow, const auto& check) {
    ShownWindows shown;
    gui::Ide window(parser);
    auto* const pane = window.findChild<QDockWidget*>("mpPropertiesWidget");
    // Installed before show(), else the first events would be missed.
    window.installEventFilter(&shown);
    pane->installEventFilter(&shown);
    window.show();
    check([&] { return shown.inOrder.back() == pane; });
    // What is set here is stored when the window closes and so decides how the next window starts.
    // The first run leaves the pane detached and checks nothing; the second checks the order and
    // docks the pane again for later windows.
    pane->setFloating(isBesideNow);
    window.close();
  };
  run(true, [](const auto&) {});
  run(false, [](const auto& isPaneLast) { EXPECT_TRUE(waitWithEvents(isPaneLast)); });
}

TEST(Ide, fitsIntoTheScreenWhateverSizeWasStored)
{
  const lirka::aux::CommandLineParser parser;
  // A window whose content is as high as the available screen gets higher than it with its title
  // bar, so the next one has to be lower than this.
  const int room = QGuiApplication::primaryScreen()->availableSize().height();
  for (const auto state : {Qt::WindowNoState, Qt::WindowMaximized})
  {
    {
      gui::Ide former(parser);
      // The size has to be set in the normal state, since it is the one to which a maximised
      // window returns. Only then does the window take the state that is to be stored.
      former.setWindowState(Qt::WindowNoState);
      former.resize(983, room);
      former.setWindowState(state);
      former.close();
    }
    gui::Ide window(parser);
    EXPECT_EQ(state, window.windowState());
    // Leaving the maximised state brings up the stored normal size, which must fit as well.
    window.setWindowState(Qt::WindowNoState);
    EXPECT_LT(window.height(), room);
    window.close();
  }
}

TEST_F(IdeTest, keepsTheOpenArchitectureWhenAFileHoldsNone)
{
  const DialogCloser closer; // for the errors
  // The first text breaks off in the middle, and the second is correct JSON but describes an
  // experiment. Neither may replace the open architecture or its file name.
  for (const char* content : {"{ \"steps\": ", R"({ "name": "an experiment", "ActionSequences": "" })"})
  {
    QFile other(folder.path() + "/other.json");
    ASSERT_TRUE(other.open(QIODevice::WriteOnly));
    other.write(content);
    other.close();
    window.loadFile(other.fileName());
    EXPECT_NE(nullptr, scene()->getElementByFullPath("decision")) << content;
    EXPECT_EQ(file.toStdString(), window.getGroup()->getFileName()) << "Saving would replace the other file.";
    EXPECT_TRUE(window.save());
  }
}

TEST_F(IdeTest, choosesThePlotGroupThatAFileShows) // else storing the open plots would replace another
{
  gui::Group* const item = scene()->getGroupItemAt("");
  item->addPlotGroup("hidden");
  // "hidden" is the first group and was displayed before, but "shown" is the one that the file is
  // saved with.
  item->displayPlotGroup("hidden");
  item->addPlotGroup("shown");
  ASSERT_TRUE(window.save());
  window.loadFile(file);
  // This stores into the group that is chosen as the current one. If loading had chosen "hidden",
  // that group would now hold the open plots and count as visible.
  trigger("Store Open Plots in Current Plot Group");
  EXPECT_FALSE(scene()->getGroupItemAt("")->isPlotGroupVisible("hidden")) << "It holds the plots of the other.";
}

TEST_F(IdeTest, namesTheFileThatItHasSavedAfterAnExport)
{
  scene()->deleteElements({scene()->getElementByFullPath("sender")}, true);
  answerWith(folder.path() + "/other.xml");
  ASSERT_TRUE(window.exportXML());
  ASSERT_TRUE(window.save());
  // The export chose another name in between, which must not become the name of the architecture.
  EXPECT_TRUE(window.windowTitle().contains(file)) << window.windowTitle().toStdString();
}

TEST_F(IdeTest, fitsWhatItCannotExportIntoTheScreen)
{
  // A hundred steps that cannot be exported make a list that would be much higher than a screen if
  // the dialog grew with it.
  for (int i = 0; i < 100; ++i)
    scene()->getRootGroup()->getGroup()->create("lirka.processing.VectorToScalars", "part " + std::to_string(i));
  int height = 0;
  QTimer::singleShot(0, [&] {
    QWidget* const dialog = QApplication::activeModalWidget();
    // Read while the dialog is open, since it is gone when exportXML returns. A height above 0
    // further below proves that it did open.
    height = dialog->height();
    dialog->close();
  });
  EXPECT_FALSE(window.exportXML());
  EXPECT_GT(height, 0);
  EXPECT_LT(height, 768) << "Users would not find the button to go on.";
}

TEST_F(IdeTest, suggestsNamesForPlotGroupsThatAreFreeAndFit)
{
  const gui::Group* const item = scene()->getGroupItemAt("");
  // Accepts the dialog as it is, so the group gets the name that was suggested.
  const auto add = [&] {
    QTimer::singleShot(0, [] { dynamic_cast<QDialog&>(*QApplication::activeModalWidget()).accept(); });
    trigger("New Plot Group");
  };
  add();
  add();
  // Numbers 0 and 1 have been given. With 0 removed, one group is left, and a name taken from the
  // number of groups would be "Plotgroup#1" again. The free one expected is "Plotgroup#2".
  scene()->getGroupItemAt("")->removePlotGroup("Plotgroup#0");
  const DialogCloser closer; // of a complaint about the name
  add();
  EXPECT_EQ((std::list<std::string>{"Plotgroup#1", "Plotgroup#2"}), item->getPlotGroupNames());
  for (const QComboBox* box : window.findChildren<QComboBox*>())
    if (box->currentText() == "Plotgroup#2")
    {
      // Asks the style how much room the text field has when the box is as large as it wishes to
      // be, which is what a layout goes by, whatever its size is now.
      QStyleOptionComboBox option;
      option.initFrom(box);
      option.rect.setSize(box->sizeHint());
      const int room = box->style()->subControlRect(QStyle::CC_ComboBox, &option, QStyle::SC_ComboBoxEditField).width();
      EXPECT_GE(room, box->fontMetrics().horizontalAdvance("Plotgroup#2")) << "They differ only at their ends.";
    }
}

TEST_F(IdeTest, hidesNoGroupBehindAnotherWhenAFileHoldsNoPlaces)
{
  QFile other(folder.path() + "/groups.json");
  ASSERT_TRUE(other.open(QIODevice::WriteOnly));
  // Each group holds a step and a group with a step, so the check covers places next to each other
  // and places within one another.
  const QByteArray step = R"({"lirka.processing.steps.Sum": {"name": "sum"}})";
  const QByteArray inner = R"("groups": {"deep": {"steps": )" + step + "}}, \"steps\": " + step;
  const QByteArray connectors = R"("connectors": {"in": "true", "out": "false"}, )";
  const auto area = [&](const char* path) { return scene()->getElementByFullPath(path)->sceneBoundingRect(); };
  // Groups are placed once without and once with a line between them, as lines may lead to another
  // arrangement.
  for (const char* connections : {"", R"(, "connections": [{"source": "first.out", "target": "second.in"}])"})
  {
    // The same open file is used twice. It has to be emptied and rewound before writing, and
    // flushed after it, because the window reads it through a handle of its own.
    other.resize(0);
    other.seek(0);
    other.write(R"({"steps": {}, "groups": {"first": {)" + connectors + inner + R"(}, "second": {)" + connectors + inner
                + "}}" + connections + "}");
    other.flush();
    window.loadFile(other.fileName());
    EXPECT_FALSE(area("first").intersects(area("second"))) << connections;
    EXPECT_FALSE(area("first.deep").intersects(area("first.sum")));
    // Boundaries that merely enclose the step would not do: the group's own slots need at least 30
    // units to the right of it.
    EXPECT_GT(area("first").right(), area("first.sum").right() + 30) << "The slots lie upon those of the group.";
  }
}

TEST_F(IdeTest, hidesNoStepBehindAnotherWhenAFileHoldsNoPlaces)
{
  const std::string names = "abcdefgh";
  std::string steps, connections;
  // The class is the key of each entry, so it occurs eight times; such repeated keys are kept
  // apart when the file is read.
  for (const char name : names)
    steps += std::string(name == 'a' ? "" : ", ") + R"("lirka.dynamics.NeuralField": {"name": ")" + name + R"("})";
  // Each field sends to all that come before it in the alphabet, which makes 0 + 1 + ... + 7 = 28
  // lines without a cycle. So many lines leave a layout by layers little choice.
  for (const char source : names)
    for (char target = 'a'; target < source; ++target)
      connections += std::string(connections.empty() ? "" : ", ") + R"({"source": ")" + source
                     + R"(.sigmoided activation", "target": ")" + target + R"(.input"})";
  QFile other(folder.path() + "/fields.json");
  ASSERT_TRUE(other.open(QIODevice::WriteOnly));
  other.write(("{\"steps\": {" + steps + "}, \"connections\": [" + connections + "]}").c_str());
  other.close();
  window.loadFile(other.fileName());
  const auto area = [&](char name) {
    const gui::Element* const item = scene()->getElementByFullPath(std::string(1, name));
    // Slots lie partly outside the step, so two steps whose boxes are apart could still cover each
    // other's slots. The area takes in all children.
    QRectF withSlots = item->sceneBoundingRect();
    for (const QGraphicsItem* child : item->childItems())
      withSlots |= child->sceneBoundingRect();
    return withSlots;
  };
  // Comparing each field with the earlier ones covers each of the 28 pairs once.
  for (const char first : names)
    for (char second = 'a'; second < first; ++second)
      EXPECT_FALSE(area(first).intersects(area(second))) << first << second;
}

TEST_F(IdeTest, hidesNoneOfManyGroupsWhenAFileHoldsNoPlaces) // such as a participant each, as scripts write them
{
  // All 60 groups hang on one source, so they would all belong into the same column. Sixteen steps
  // in each make them large as well.
  constexpr int NUMBER = 60;
  std::string steps, groups, connections;
  for (const char name : std::string("abcdefghijklmnop"))
    steps += std::string(name == 'a' ? "" : ", ") + R"("lirka.processing.steps.Sum": {"name": ")" + name + R"("})";
  for (int i = 0; i < NUMBER; ++i)
  {
    const std::string comma = i == 0 ? "" : ", ", name = std::to_string(i);
    groups += comma + "\"" + name + R"(": {"connectors": {"in": "true"}, "steps": {)" + steps + "}}";
    connections += comma + R"({"source": "all.matrix", "target": ")" + name + R"(.in"})";
  }
  QFile other(folder.path() + "/participants.json");
  ASSERT_TRUE(other.open(QIODevice::WriteOnly));
  other.write((R"({"steps": {"lirka.processing.sources.ConstMatrix": {"name": "all"}}, "groups": {)" + groups
               + "}, \"connections\": [" + connections + "]}")
                .c_str());
  other.close();
  window.loadFile(other.fileName());
  std::vector<QRectF> areas{scene()->getElementByFullPath("all")->sceneBoundingRect()};
  for (int i = 0; i < NUMBER; ++i)
    areas.push_back(scene()->getElementByFullPath(std::to_string(i))->sceneBoundingRect());
  int hidden = 0;
  // Each area is compared with the later ones, so no pair is missed and none counts twice. The sum
  // tells how many of the 61 are covered by a later one.
  for (auto first = areas.begin(); first != areas.end(); ++first)
    hidden += std::any_of(std::next(first), areas.end(), [&](const QRectF& area) { return area.intersects(*first); });
  EXPECT_EQ(0, hidden);
}

TEST_F(IdeTest, opensAnArchitectureWhosePluginIsBroken)
{
  const QString plugin = folder.path() + "/broken.so";
  // An empty file takes the place of a plug-in: it can be found but not loaded.
  ASSERT_TRUE(QFile(plugin).open(QIODevice::WriteOnly));
  exchange(file, "\"meta\": {", "\"meta\": { \"required plugins\": [\"" + plugin.toUtf8() + "\"],");
  // Opening the file from an empty architecture makes sure that "decision" below comes from this
  // loading and not from the one before.
  window.newFile();
  const DialogCloser closer;
  window.loadFile(file);
  EXPECT_NE(nullptr, scene()->getElementByFullPath("decision"));
}

TEST_F(IdeTest, letsGoOfTheFormerArchitecture)
{
  trigger("Start/Pause simulation");
  ASSERT_TRUE(waitWithEvents([&] { return root()->isAnyTriggerRunning(); }));
  // Threads that run and a backup being written could both hold on to the architecture, so both
  // are under way when the next file is opened.
  window.backupSave();
  // A weak pointer, since a strong one would itself keep the architecture alive.
  const boost::weak_ptr<const Group> former = root();
  window.loadFile(file);
  EXPECT_TRUE(former.expired()) << "Its cameras and ports would stay open.";
  EXPECT_EQ(0, lirka::aux::globalClock()->getTime().value()) << "Signals over time would begin somewhere.";
}

namespace
{
/// Works on its architecture until it is told to stop.
class Busy : public CppScript
{
public:
  // Called here because the destructor of the base class runs too late: by then the promise and
  // this class's run() are gone.
  ~Busy() override { finish(); }
  std::promise<void> hasBegun;

private:
  void run() override
  {
    // This pointer keeps the architecture alive as long as the script runs. The architecture can
    // thus go only after the script has been stopped.
    const GroupPtr group = getGroup();
    hasBegun.set_value();
    // Asks every millisecond whether to stop, as it would otherwise run without end.
    while (!stopRequested())
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
};
// Declares the class while the program starts; the variable exists just to have the call made.
[[maybe_unused]] const bool isBusyDeclared = declareScript<Busy>();
}

TEST_F(IdeTest, endsTheScriptsOfTheFormerArchitecture) // which nobody could stop any more
{
  const boost::weak_ptr<const Group> former = root();
  {
    const auto script = boost::make_shared<Busy>();
    // The block ends the test's own pointer to the script. Before that it waits until the script
    // is running, else loading might come before there is anything to stop.
    scene()->getRootGroup()->getGroup()->addScript(script);
    script->callRun();
    script->hasBegun.get_future().wait();
  }
  window.loadFile(file);
  // Waits, as the script ends in its own time after it has been told to.
  EXPECT_TRUE(waitWithEvents([&] { return former.expired(); }));
}

TEST_F(IdeTest, leavesTheRobotsOfTheFormerArchitectureBehind)
{
  const auto manager = lirka::dev::robotManager();
  // Both files call their robot the same but take it from different templates, so the second
  // loading has to replace the robot and not keep the one it finds under this name.
  for (const std::string kind : {"twoDArm", "youbot"})
  {
    std::ofstream(file.toStdString()) << R"({"meta": {"format": "1"}, "ui generic": {"robots": {"robot": {
      "name": "new robot", "loaded template configuration": "simulator", "template name": ")"
                                      << kind << "\"}}}}";
    window.loadFile(file);
    EXPECT_EQ(kind, manager->getRobotTemplateName("new robot"));
  }
  trigger("New");
  // The robot can still be asked for by its name, but after "New" it must have no slots for
  // components left.
  EXPECT_TRUE(manager->getRobot("new robot")->listComponentSlots().empty());
}

namespace
{
/// Takes its time for a reset, like a camera that is looked for.
class Slow : public Step
{
public:
  Slow() : Step(false) {}

private:
  void compute(const Arguments&) override {}
  // Long enough for the test to open a file while the reset is still going on.
  void reset() override { std::this_thread::sleep_for(std::chrono::milliseconds(300)); }
};
[[maybe_unused]] const bool isSlowDeclared = declareElement<Slow>({"test.Slow", "", "", ""});
}

TEST_F(IdeTest, canBeControlledAlthoughTheFormerArchitectureWasStillBeingReset)
{
  scene()->getRootGroup()->getGroup()->create("test.Slow", "slow");
  trigger("Reset simulation");
  // Editing is locked during a reset, and the disabled action shows that it has begun. The file is
  // opened before it ends, and the lock must not remain on the new architecture.
  ASSERT_TRUE(waitWithEvents([&] { return !find("Undo")->isEnabled(); }));
  window.loadFile(file);
  EXPECT_TRUE(find("Undo")->isEnabled());
}

TEST_F(IdeTest, controlsTheThreadsOfEachArchitecture)
{
  trigger("Thread control...");
  const auto* const panel = window.findChild<gui::ElementTreeWidget*>()->parentWidget();
  const QList<QPushButton*> buttons = panel->findChildren<QPushButton*>();
  QPushButton* const start = *std::find_if(buttons.begin(), buttons.end(), [](const QPushButton* button) {
    return button->toolTip() == "Start or pause all threads";
  });
  // Column 1 of the tree holds the name, so setting its text renames the thread, in a way that
  // "Undo" can take back.
  panel->findChild<QTreeWidget*>()->topLevelItem(0)->setText(1, "renamed");
  EXPECT_TRUE(root()->contains("renamed"));
  trigger("Undo");
  EXPECT_FALSE(root()->contains("renamed"));
  start->click();
  ASSERT_TRUE(waitWithEvents([&] { return root()->isAnyTriggerRunning(); }));
  const boost::weak_ptr<const Group> former = root();
  window.loadFile(file);
  // The panel has listed and started the former threads and must not keep them alive.
  EXPECT_TRUE(former.expired());
  trigger("New"); // which has no thread yet
  // The button belongs to a panel that was opened for the first architecture. It has to act on the
  // present one, which has nothing to start.
  start->click();
  EXPECT_FALSE(lirka::aux::globalClock()->isRunning());
}

namespace
{
/// Notes the times that it is given.
class Diary : public Step
{
public:
  Diary() : Step(true) {}
  using Step::setState;
  std::vector<double> times;

private:
  void compute(const Arguments& arguments) override
  {
    // Arguments without a step time are passed over, so each entry stands for one step of a
    // thread.
    if (const auto* time = dynamic_cast<const StepTime*>(&arguments))
      times.push_back(time->getStepTime().value());
  }
};
[[maybe_unused]] const bool isDiaryDeclared = declareElement<Diary>({"test.Diary", "", "", ""});
}

TEST_F(IdeTest, stepsAThreadWithEachClick)
{
  trigger("Thread control...");
  const auto* const tree = window.findChild<gui::ElementTreeWidget*>();
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  // With simulated time each step lasts exactly what is set, 0.005 s, however long the test takes.
  group->setLoopMode(lirka::aux::LoopMode::FakeDT);
  group->setSimulationTimeStep(lirka::unit::Time::from_value(0.005));
  const auto diary = boost::make_shared<Diary>();
  group->add(diary, "diary");
  for (QPushButton* button : tree->findChildren<QPushButton*>())
    if (button->toolTip() == "Execute a single step")
      for (int click = 0; click < 3; ++click)
        button->click();
  // Three clicks must give three entries of 0.005: none lost, none doubled, and no thread that
  // runs on after a click.
  EXPECT_EQ(std::vector<double>(3, 0.005), diary->times);
}

namespace
{
double now() { return lirka::aux::globalClock()->getTime().value(); }

/// Computes until it may end, and notes when it is reset.
class Patient : public Step
{
public:
  Patient() : Step(true) {}
  // The first promise tells the test that a computation is under way; with the second, the test
  // lets it end. So the test decides when the thread may stop.
  std::promise<void> isComputing, mayEnd;
  // Written by another thread than the one that reads it, hence atomic. The -1 stands for no reset
  // yet and differs from the 0 that is expected.
  std::atomic<double> timeOfReset{-1};

private:
  void compute(const Arguments&) override
  {
    // Only the first computation waits. A promise can be fulfilled once, so a second pass through
    // this block would throw.
    if (std::exchange(mIsFirst, false))
    {
      isComputing.set_value();
      mayEnd.get_future().wait();
    }
  }
  void reset() override { timeOfReset = now(); }
  bool mIsFirst = true;
};
[[maybe_unused]] const bool isPatientDeclared = declareElement<Patient>({"test.Patient", "", "", ""});
}

TEST_F(IdeTest, rewindsTheClockWhenTheLastRunHasEnded)
{
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  const auto patient = boost::make_shared<Patient>();
  group->add(patient, "patient");
  group->connectTrigger(group->getElementAs<Trigger>("default thread"), patient);
  group->setLoopMode(lirka::aux::LoopMode::FakeDT);
  trigger("Start/Pause simulation");
  // From here on the thread is held within compute(), and the clock stands at a time above 0.
  patient->isComputing.get_future().wait();
  const double timeOfComputation = now();
  EXPECT_LT(0, timeOfComputation);
  trigger("Reset simulation");
  // The reset has been requested, but the last step is not over. Rewinding now would let its
  // values be noted at time 0.
  EXPECT_EQ(timeOfComputation, now()) << "Histories would begin with values of the last run.";
  patient->mayEnd.set_value();
  // Once the computation may end, the clock goes back first and the steps are reset after that, so
  // the step reads exactly 0.
  EXPECT_TRUE(waitWithEvents([&] { return patient->timeOfReset == 0; })) << patient->timeOfReset;
}

TEST_F(IdeTest, letsAThreadRunOnWhenItsDeletionIsUndone)
{
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  group->create("lirka.processing.LoopedTrigger", "own");
  group->connectTrigger(group->getElementAs<Trigger>("own"), group->getElementAs<Triggerable>("decision"));
  // The two modes drive threads in different ways, so deleting and restoring is tried with each.
  for (const unsigned int mode : {lirka::aux::LoopMode::FakeDT, lirka::aux::LoopMode::RealDT})
  {
    group->setLoopMode(mode);
    group->startTriggers(true);
    const auto isDriven = [&] { return group->getElementAs<Triggerable>("decision")->isDriven(); };
    ASSERT_TRUE(waitWithEvents(isDriven));
    // The thread is deleted while it runs. Undo must bring back the thread, its link to the step
    // and the fact that it was running.
    scene()->deleteElements({scene()->getElementByFullPath("own")}, true);
    trigger("Undo");
    EXPECT_EQ(group->getElementAs<LoopedTrigger>("own"),
              group->getElementAs<Triggerable>("decision")->getLoopedTrigger());
    EXPECT_TRUE(waitWithEvents(isDriven)) << mode;
    // Ends the threads before the next round changes the mode.
    group->stopTriggers(true);
  }
}

TEST_F(IdeTest, runsFilesWithFormerLoopModes)
{
  // The exchanges build on each other: the example's "real deltaT" becomes "Fixed", and in the
  // second round this "Fixed" becomes "Simulated".
  for (const auto& [former, mode] : {std::pair("real deltaT", "Fixed"), std::pair("Fixed", "Simulated")})
  {
    exchange(file, "\"" + QByteArray(former) + "\"", "\"" + QByteArray(mode) + "\"");
    window.loadFile(file);
    trigger("Start/Pause simulation");
    // Loading sets the clock to 0, so a time above that comes from this start.
    EXPECT_TRUE(waitWithEvents([] { return lirka::aux::globalClock()->getTime().value() > 0; })) << mode;
  }
}

TEST_F(IdeTest, takesEachDigitOfTheStepSize)
{
  scene()->getRootGroup()->getGroup()->setLoopMode(lirka::aux::LoopMode::FakeDT);
  const QList<QDoubleSpinBox*> boxes = window.findChildren<QDoubleSpinBox*>();
  QDoubleSpinBox* const box = *std::find_if(boxes.begin(), boxes.end(), [](const QDoubleSpinBox* other) {
    return other->toolTip().startsWith("Euler step size");
  });
  box->selectAll();
  // The keys arrive one by one, as from a keyboard. A box that rewrote its text after each of them
  // would lose the ".5". The entry is in milliseconds: 12.5 ms are 0.0125 s.
  typeKeys(box, "12.5\r");
  EXPECT_DOUBLE_EQ(0.0125, root()->getSimulationTimeStep().value());
  window.findChild<QToolBar*>("mpToolBar")->findChild<QSlider*>()->setValue(2055);
  // The slider's 2055 corresponds to 0.02055 s, which is rounded to a tenth of a millisecond,
  // 0.0206 s. The architecture has to get the same value that the box shows.
  EXPECT_DOUBLE_EQ(0.0206, root()->getSimulationTimeStep().value()) << "The box shows " << box->text().toStdString();
}

TEST_F(IdeTest, startsWhenSpaceFollowsANewPace)
{
  scene()->getRootGroup()->getGroup()->setLoopMode(lirka::aux::LoopMode::FakeDT);
  trigger("Thread control...");
  int boxes = 0;
  for (QDoubleSpinBox* box : window.findChildren<QDoubleSpinBox*>())
  {
    if (!box->isEnabled())
      continue;
    box->selectAll();
    typeKeys(box, "1\r");
    // Before a key is used as a shortcut, Qt offers it to the focused widget in such an event. If
    // the widget accepts it, the shortcut does not fire and the simulation does not start.
    QKeyEvent space(QEvent::ShortcutOverride, Qt::Key_Space, Qt::NoModifier, " ");
    // Events are created as accepted, so without this the check below would fail even for a box
    // that leaves the event alone.
    space.ignore();
    QApplication::sendEvent(box, &space);
    EXPECT_FALSE(space.isAccepted()) << "This box takes the key for itself: " << box->toolTip().toStdString();
    ++boxes;
  }
  EXPECT_EQ(2, boxes) << "the size of steps and the time for each";
}

TEST_F(IdeTest, switchesShowTheStateOfTheArchitectureThatIsOpened)
{
  const QString hidden = "Toggle visibility of plots", positioning = "Enable data slot positioning (experimental)";
  // Both switches leave their first positions, so that loading has something to set right.
  trigger(hidden);
  trigger(positioning);
  window.loadFile(file);
  EXPECT_FALSE(find(hidden)->isChecked()) << "Its plots are visible.";
  trigger(hidden);
  // With all plots closed there is nothing hidden any more, so the switch has to go back.
  trigger("Close all plots");
  EXPECT_FALSE(find(hidden)->isChecked()) << "The next plots are visible.";
  // Compares the switch with what the scene does rather than with a fixed position: the two must
  // agree, whichever it is.
  EXPECT_EQ(find(positioning)->isChecked(), scene()->getDataSlotPositioningEnabled());
}

namespace
{
class Naming : public Step
{
public:
  const boost::intrusive_ptr<lirka::aux::FileParameter> picture{
    new lirka::aux::FileParameter(this, "picture", lirka::aux::FileParameter::READ)};

private:
  void compute(const Arguments&) override {}
};
[[maybe_unused]] const bool isNamingDeclared = declareElement<Naming>({"test.Naming", "", "", ""});
}

TEST_F(IdeTest, findsFilesAgainAfterSavingInAnotherFolder)
{
  const auto naming = boost::make_shared<Naming>();
  scene()->getRootGroup()->getGroup()->add(naming, "naming");
  naming->picture->setPathMode(lirka::aux::FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
  // The picture lies beside the first file. After saving in "inner", the path relative to the
  // architecture has to lead one folder up.
  naming->picture->setValue(folder.path().toStdString() + "/a.png");
  ASSERT_TRUE(QDir(folder.path()).mkdir("inner"));
  const QString copy = folder.path() + "/inner/copy.json";
  answerWith(copy);
  ASSERT_TRUE(window.saveAs());
  QDir::setCurrent(folder.path());
  // The file is opened by a relative name, which has to be completed at once: it would mean
  // another file as soon as the current directory changes.
  window.loadFile("inner/copy.json");
  EXPECT_EQ(copy.toStdString(), window.getGroup()->getFileName());
  const std::string path = root()->getElementAs<Naming>(GroupPath("naming"))->picture->getPath(true);
  // The path may be relative and contain "..", so it is completed and tidied before it is
  // compared.
  EXPECT_EQ(folder.path() + "/a.png", QDir::cleanPath(QDir::current().filePath(QString::fromStdString(path))));
  // The temporary folder is deleted after the test and must not remain the current directory.
  QDir::setCurrent(QDir::rootPath());
}

TEST_F(IdeTest, looksForNoPartsInTheFolderOfTheArchitectureThatWasOpenBefore)
{
  // Both folders contain files of the same names. The step in the linked part is called like its
  // folder, so its name tells from which of the two it was read.
  for (const std::string name : {"former", "next"})
  {
    ASSERT_TRUE(QDir(folder.path()).mkdir(name.c_str()));
    const std::string path = folder.path().toStdString() + "/" + name;
    std::ofstream(path + "/parts.json") << R"({"groups": {"part": {"steps": {"lirka.processing.steps.Sum": {"name": ")"
                                        << name << R"("}}}}})";
    std::ofstream(path + "/model.json") << R"({"meta": {"format": "1"}, "groups": {
      "part": {"linked file": "parts.json", "linked group name": "part"},
      "task": {"steps": {"lirka.processing.VideoSink": {
        "name": "film", "output file name": {"path": "film.avi", "isRelative": "true"}}}}}})";
    window.loadFile(QString::fromStdString(path + "/model.json"));
    EXPECT_TRUE(root()->nameExists(GroupPath("part." + name))) << name;
  }
  QDir::setCurrent(QDir::rootPath());
}

TEST_F(IdeTest, savesUnderNamesThatItsDialogsShow)
{
  ASSERT_TRUE(QDir(folder.path()).mkdir("parts"));
  // The name tries two things: the detour over ".." has to disappear from the stored path, and the
  // ".2" at the end must not be taken for an extension, so ".json" is still added.
  answerWith(folder.path() + "/parts/../model v1.2");
  EXPECT_TRUE(window.saveAs());
  EXPECT_EQ(folder.path().toStdString() + "/model v1.2.json", window.getGroup()->getFileName());
}

TEST_F(IdeTest, findsTheFilesOfCopiedStepsInAnotherFolder)
{
  const std::string picture = folder.path().toStdString() + "/a.png";
  std::ofstream(picture) << "picture";
  const QTemporaryDir other;
  QFile::copy(file, other.path() + "/other.json");
  // The first path is relative to the architecture. The second was stored on another computer, and
  // no such file exists here, but one of the same name lies beside the architecture. Both must
  // lead to this picture, also after a paste elsewhere.
  for (const auto& [path, isRelative] : {std::pair("a.png", "true"), std::pair("/home/colleague/a.png", "false")})
  {
    window.loadFile(file);
    const auto naming = boost::make_shared<Naming>();
    scene()->getRootGroup()->getGroup()->add(naming, "naming");
    lirka::aux::ConfigurationNode stored;
    stored.put("path", path);
    stored.put("isRelative", isRelative);
    naming->picture->readFromNode(stored);
    scene()->getGraphicsItemFor(naming)->setSelected(true);
    trigger("Copy step configuration");
    trigger("Copy");
    window.setWindowModified(false); // It would ask.
    window.loadFile(other.path() + "/other.json");
    trigger("Paste");
    const auto pasted = root()->getElementAs<Naming>(GroupPath("naming"));
    EXPECT_EQ(picture, pasted->picture->getAbsolutePath());
    // Sets another path first, else pasting the configuration would have nothing to change.
    pasted->picture->setValue(other.path().toStdString() + "/b.png");
    trigger("Paste step configuration");
    EXPECT_EQ(picture, pasted->picture->getAbsolutePath());
    window.setWindowModified(false);
  }
  // Both temporary folders are about to be deleted, so neither may stay the current directory.
  QDir::setCurrent(QDir::rootPath());
}

TEST_F(IdeTest, keepsCommentsOnStepsThatGetTheConfigurationOfOthers)
{
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  const auto step = [&](const char* name) { return group->getElementAs<Step>(GroupPath(name)); };
  scene()->getElementByFullPath("weak input")->setSelected(true);
  step("weak input")->getParameter("amplitude")->setNumber(5);
  trigger("Copy step configuration");
  // Copying writes out the parameters just as saving does, but must not mark them as saved.
  EXPECT_TRUE(step("weak input")->getParameter("amplitude")->isChanged()) << "It is not saved.";
  scene()->selectNone();
  gui::Element* const target = scene()->getElementByFullPath("strong input");
  dynamic_cast<gui::Connectable*>(target)->getConnectable()->setCommentString("wins");
  target->setSelected(true);
  const auto former = step("strong input")->getParameter("amplitude")->asNumber();
  trigger("Paste step configuration");
  // Pasting takes over the values of the other step but leaves the target its own comment.
  EXPECT_EQ(5, step("strong input")->getParameter("amplitude")->asNumber());
  EXPECT_EQ("wins", step("strong input")->getCommentString());
  // If this second paste were noted as an edit, the one undo below would take back the empty edit
  // and leave the amplitude at 5.
  trigger("Paste step configuration"); // which changes nothing now, and so is no edit
  trigger("Undo");
  EXPECT_EQ(former, step("strong input")->getParameter("amplitude")->asNumber());
}

TEST_F(IdeTest, pastesIntoTheContainerThatUsersPointTo)
{
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  group->create("lirka.processing.Group", "inner");
  auto* const container = new gui::GroupContainerItem(scene()->getGroupItemAt("inner"));
  scene()->addItem(container);
  // Collapsed, the group shows nothing of its content in the main scene. What is pasted can be
  // seen in the container alone, which has a view of its own.
  scene()->getGroupItemAt("inner")->setCollapsed(true);
  gui::View& canvas = *window.getArchitectureView();
  // At half size, a place in the main view differs from the same place within the container, so a
  // mix-up of the two shows.
  canvas.setZoomLevel(50);
  canvas.centerOn(container);
  const QPointF middle = container->boundingRect().center();
  // Goes from the item over the scene and the view to the screen, as pasting goes by where the
  // mouse is.
  QCursor::setPos(canvas.viewport()->mapToGlobal(canvas.mapFromScene(container->mapToScene(middle))));
  scene()->getElementByFullPath("decision")->setSelected(true);
  trigger("Copy");
  trigger("Paste");
  const auto pasted = group->getElementAs<Group>(GroupPath("inner"))->findAll<Step>();
  ASSERT_EQ(1, pasted.size());
  const gui::View& shown = *container->getGroupWidget()->getGroup()->getScene()->getParentView();
  QGraphicsItem* const item = shown.getScene()->getGraphicsItemFor(pasted.front());
  EXPECT_EQ(QList<QGraphicsItem*>{item}, shown.getScene()->selectedItems()) << "Users drag it to its place.";
  EXPECT_TRUE(scene()->selectedItems().isEmpty());
  const QPoint corner = shown.mapFromScene(item->scenePos());
  // Takes the corner of the pasted item to the coordinates of the embedded window, which are also
  // those in which the container gives its middle.
  const QPoint distance = shown.viewport()->mapTo(shown.window(), corner) - middle.toPoint();
  EXPECT_LE(distance.manhattanLength(), 4) << "as far as whole pixels tell";
  // The action now has to work on the inner scene, where the selection is. There, the copy is
  // selected instead of its original.
  trigger("Duplicate");
  EXPECT_FALSE(item->isSelected()) << "It would go along with its copy.";
  EXPECT_EQ(1, shown.getScene()->selectedItems().size());
  trigger("Select All");
  EXPECT_TRUE(item->isSelected());
  EXPECT_TRUE(scene()->selectedItems().isEmpty());
}

TEST_F(IdeTest, widensGroupsAroundCopiesOfTheirSteps)
{
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  group->create("lirka.processing.Group", "inner");
  group->getElementAs<Group>(GroupPath("inner"))->create("lirka.processing.steps.Sum", "sum");
  const auto areaOf = [&](const std::string& path) {
    const gui::Element* const item = scene()->getElementByFullPath(path);
    // Uses the width and height of the element itself, without whatever else its bounding
    // rectangle may take in.
    return item->mapRectToScene(QRectF(0, 0, item->width(), item->height()));
  };
  const QRectF former = areaOf("inner");
  const gui::View& view = *window.getArchitectureView();
  // The mouse points 40 units to the right of the group and 30 below it, so a copy placed there
  // lies outside the former area.
  const QPointF place = former.bottomRight() + QPointF(40, 30);
  window.getArchitectureView()->centerOn(place);
  QCursor::setPos(view.viewport()->mapToGlobal(view.mapFromScene(place)));
  scene()->getElementByFullPath("inner.sum")->setSelected(true);
  trigger("Duplicate");
  ASSERT_TRUE(scene()->getElementByFullPath("inner.sum 2"));
  EXPECT_TRUE(areaOf("inner").contains(areaOf("inner.sum 2")));
  trigger("Undo");
  // The wider area is part of the same edit, so one undo has to remove the copy and restore the
  // former size exactly.
  EXPECT_EQ(former, areaOf("inner"));
}

TEST_F(IdeTest, keepsDashboardsWithTheArchitecture)
{
  QFile dashboard(folder.path() + "/default.json");
  ASSERT_TRUE(dashboard.open(QIODevice::WriteOnly));
  dashboard.write(R"({"entries": [{"data": "decision[OUTPUT].sigmoided activation"}]})");
  dashboard.close();
  // The menu lists its entries when it is about to open, so this is signalled before the action is
  // looked for by its name.
  const auto chooseDashboard = [&](const QString& text) {
    for (QMenu* menu : window.findChildren<QMenu*>())
      if (menu->title() == "Architecture widgets")
        Q_EMIT menu->aboutToShow();
    trigger(text);
  };
  QTimer::singleShot(0, [] {
    QWidget* const list = QApplication::activeModalWidget();
    ASSERT_TRUE(list);
    list->findChild<QLineEdit*>()->setText("decisions");
    // The outer loop goes over the texts, so "add" is pressed before "Save", wherever the buttons
    // lie in the dialog.
    for (const char* text : {"add", "Save"})
      for (QPushButton* button : list->findChildren<QPushButton*>())
        if (button->text() == text)
          button->click();
    list->close();
  });
  chooseDashboard("Manage...");
  EXPECT_TRUE(window.isWindowModified());
  ASSERT_TRUE(QDir(folder.path()).mkdir("inner"));
  // The architecture moves one folder down while the dashboard stays, so the stored path has to
  // become one that leads up again.
  answerWith(folder.path() + "/inner/copy.json");
  ASSERT_TRUE(window.saveAs());
  window.loadFile(folder.path() + "/inner/copy.json");
  const QTemporaryDir otherProject; // in which the editor was started
  // A decoy: seen from the current directory, "../default.json" is this other dashboard. Only a
  // path that starts at the architecture finds the right one, which has no label "another".
  ASSERT_TRUE(QDir(otherProject.path()).mkdir("start"));
  QDir::setCurrent(otherProject.path() + "/start");
  std::ofstream(otherProject.filePath("default.json").toStdString())
    << R"({"entries": [{"type": "label", "text": "another"}]})";
  chooseDashboard("decisions");
  QDir::setCurrent(QDir::rootPath());
  const auto windows = scene()->getRootGroup()->getChildWidgets();
  ASSERT_EQ(1, windows.size());
  for (const QLabel* label : windows[0]->findChildren<QLabel*>())
    EXPECT_NE("another", label->text());
  EXPECT_EQ("decisions", windows[0]->windowTitle());
  EXPECT_TRUE(windows[0]->isVisible());
  trigger("Close all plots");
  EXPECT_TRUE(scene()->getRootGroup()->getChildWidgets().empty());

  // Here both files lie side by side, so the stored way up leads to nothing, and the dashboard has
  // to be found next to the architecture.
  const QTemporaryDir colleague; // who got both files, but not their folders
  QFile::copy(folder.path() + "/inner/copy.json", colleague.filePath("copy.json"));
  QFile::copy(dashboard.fileName(), colleague.filePath("default.json"));
  window.loadFile(colleague.filePath("copy.json"));
  chooseDashboard("decisions");
  EXPECT_EQ(1, scene()->getRootGroup()->getChildWidgets().size());
}

namespace
{
class Exchanging : public Step
{
public:
  Exchanging()
  {
    // This output remains while the other is exchanged, so a plot of both has something to go on
    // with.
    declareOutput("constant", boost::make_shared<lirka::aux::MatData>(cv::Mat::ones(5, 1, CV_32F)));
    declareOutput("out", boost::make_shared<lirka::aux::MatData>(cv::Mat::ones(5, 1, CV_32F)));
  }
  // Replaces the slot itself, not just its content, as steps do whose outputs depend on their
  // settings.
  void exchange(const lirka::aux::DataPtr& data)
  {
    removeOutputSlot("out");
    declareOutput("out", data);
  }

private:
  void compute(const Arguments&) override {}
};
[[maybe_unused]] const bool isDeclared = declareElement<Exchanging>({"test.Exchanging", "", "", ""});
}

TEST_F(IdeTest, plotsTheNewDataOfASlotThatComesBack)
{
  const auto step = boost::make_shared<Exchanging>();
  scene()->getRootGroup()->getGroup()->add(step, "exchanging");
  auto* const item = dynamic_cast<gui::Connectable*>(scene()->getElementByFullPath("exchanging"));
  item->plotAll();
  const QWidget* const plots = item->getChildWidgets().at(0)->widget();
  // Asks the visible plot among the children, which is the one that shows both outputs.
  const auto shows = [&](const lirka::aux::ConstDataPtr& data) {
    for (const QObject* child : plots->children())
      if (const auto* const plot = dynamic_cast<const gui::LabeledPlot*>(child); plot && plot->isVisible())
        return plot->shows(data);
    return false;
  };
  const lirka::aux::ConstDataPtr former = step->getOutputSlot("out")->getData();
  EXPECT_TRUE(shows(former));
  // Has the same shape and values as the former data, so nothing but the object itself tells them
  // apart.
  const auto fresh = boost::make_shared<lirka::aux::MatData>(cv::Mat::ones(5, 1, CV_32F));
  step->exchange(fresh);
  EXPECT_TRUE(waitWithEvents([&] { return shows(fresh); }));
  EXPECT_FALSE(shows(former)) << "in the plot of both outputs";
}

TEST_F(IdeTest, knowsOfAllEditsInAWindowOfProperties)
{
  auto* const item = dynamic_cast<gui::Connectable*>(scene()->getElementByFullPath("decision"));
  item->openProperties();
  // Opening the window changes nothing that would be saved. The edit after it goes to the
  // parameter directly, and the main window still has to notice it.
  ASSERT_FALSE(window.isWindowModified());
  item->getElement()->getParameter("resting level")->setNumber(-4);
  EXPECT_TRUE(window.isWindowModified());
}

TEST_F(IdeTest, undoesNoEditThatHasLastedForATrial)
{
  using lirka::aux::DoubleParameter;
  const auto level =
    scene()->getElementByFullPath("decision")->getElement()->getParameterAs<DoubleParameter>("resting level");
  const double own = level->getValue();
  {
    // For this block the parameter lasts for a trial only, and edits to it end with the trial.
    const lirka::aux::LastingValue lasting(level, new DoubleParameter(nullptr, "resting level", own));
    level->setValue(-1);
    // An edit made during the trial. If it stayed in the history, undoing it later would set -1, a
    // value of the trial, in the user's architecture.
    undoRedo::commands::changeValue(*level, -1., -2., &window);
    EXPECT_EQ(-2, level->getValue());
  }
  level->setValue(own); // as experiments do after each trial
  trigger("Undo");
  EXPECT_EQ(own, level->getValue());
}

TEST_F(IdeTest, undoesATrialOfAnotherValueAloneWhenTheFormerOneWasSaved)
{
  using lirka::aux::DoubleParameter;
  const auto amplitude =
    scene()->getElementByFullPath("weak input")->getElement()->getParameterAs<DoubleParameter>("amplitude");
  const auto edit = [&](double value) {
    undoRedo::push(std::make_unique<undoRedo::commands::ChangeParameterValue<double, DoubleParameter>>(
      *amplitude, amplitude->getValue(), value, scene()));
  };
  // The example starts with 7. The edits to 8 and 9 are joined into one step of the history, from
  // 7 to 9.
  edit(8);
  edit(9);
  ASSERT_TRUE(window.save());
  // This edit must not join the former ones, since the saved state lies in between. The first undo
  // thus goes from 10 to 9, which is what the file holds, and the second from 9 to 7.
  edit(10);
  trigger("Undo");
  EXPECT_EQ(9, amplitude->getValue());
  trigger("Undo");
  EXPECT_EQ(7, amplitude->getValue()) << "Successive edits are one.";
}

TEST_F(IdeTest, takesNoCommentsThatNobodyWouldSave)
{
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  root->create("lirka.processing.Group", "part");
  root->getElementAs<Group>("part")->create("lirka.processing.steps.Sum", "sum");
  const std::string other = (folder.path() + "/other.json").toStdString();
  root->writeJson(other);
  // Links the part from the file just written. The link has its own name, beside the original
  // "part" that stays in this architecture.
  const std::string linked = root->createLinkedGroup("part", other)->getName();
  const auto* const text = window.findChild<gui::CommentWidget*>()->findChild<QPlainTextEdit*>();
  // A step in a linked group is stored in the other file, so a comment on it would be lost. The
  // link itself and the steps of the ordinary group are stored here and can be commented on.
  for (const auto& [path, isReadOnly] : {std::pair(linked + ".sum", true), {linked, false}, {"part.sum", false}})
  {
    scene()->selectNone();
    scene()->getElementByFullPath(path)->setSelected(true);
    EXPECT_EQ(isReadOnly, text->isReadOnly()) << path;
  }
}

TEST_F(IdeTest, takesNoValuesOfHiddenStepsThatNobodyWouldSave)
{
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  root->create("lirka.processing.Group", "part");
  const auto part = root->getElementAs<Group>("part");
  part->create("lirka.processing.sources.Boost", "boost");
  part->create("lirka.processing.StaticGain", "gain");
  part->create("lirka.processing.steps.Sum", "sum");
  part->connectSlots("boost.boost", "gain.input");
  part->connectSlots("gain.output", "sum.terms");
  const std::string other = (folder.path() + "/other.json").toStdString();
  root->writeJson(other);
  const std::string linked = root->createLinkedGroup("part", other)->getName();
  for (const auto& [group, isReadOnly] : {std::pair(linked, true), {std::string("part"), false}})
  {
    auto* const gain = dynamic_cast<gui::Connectable*>(scene()->getElementByFullPath(group + ".gain"));
    // The gain lies between two others, so when hidden it is represented by an item on their
    // connection. Selecting this item shows the gain's values in the pane.
    gain->setDisplayMode(gui::Connectable::DisplayMode::HIDE_IN_CONNECTIONS, true);
    ASSERT_TRUE(waitWithEvents([&] { return gain->getCollection(); }));
    scene()->selectNone();
    gain->getCollection()->setSelected(true);
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // The controls of the former step go.
    const auto* const pane = window.findChild<lirka::proc::aux::gui::Configurable*>();
    // The box has to be locked in the linked group, whose values are stored elsewhere, and open in
    // the ordinary one.
    EXPECT_EQ(isReadOnly, pane->findChild<QAbstractSpinBox*>()->isReadOnly()) << group;
  }
}

TEST_F(IdeTest, leavesTheArchitectureItsRoomWhenAnElementHasALongName)
{
  gui::Element* const field = scene()->getElementByFullPath("decision");
  field->setSelected(true);
  const QWidget* const comments = window.findChild<gui::CommentWidget*>();
  const int width = comments->minimumSizeHint().width();
  // A label asks for room for its whole text by default. A name of 100 letters would thus widen
  // the pane at the expense of the architecture.
  field->getElement()->setName(std::string(100, 'x'));
  EXPECT_EQ(width, comments->minimumSizeHint().width());
}

TEST_F(IdeTest, takesCommentsBackAndShowsWhoseTheyWere)
{
  gui::Element* const decision = scene()->getElementByFullPath("decision");
  auto* const text = window.findChild<gui::CommentWidget*>()->findChild<QPlainTextEdit*>();
  decision->setSelected(true);
  const QString former = text->toPlainText();
  // Letter by letter, as when typing. One undo below has to take back the whole word, so the four
  // changes must be joined.
  for (const char* const letter : {"w", "i", "n", "s"})
    text->insertPlainText(letter);
  EXPECT_EQ("wins" + former, text->toPlainText());
  scene()->selectNone();
  trigger("Undo");
  // The element was deselected before, so the undo has to select it again; otherwise a comment
  // would change without anyone seeing it.
  EXPECT_TRUE(decision->isSelected());
  EXPECT_EQ(former, text->toPlainText());
  trigger("Redo");
  EXPECT_EQ("wins" + former, text->toPlainText());
}

TEST_F(IdeTest, takesLinksBackWithTheValuesThatTheyHaveSet)
{
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  const auto strengthOf = [&](const char* boost) {
    return root->getElement(GroupPath(boost))->getParameterAs<lirka::aux::DoubleParameter>("strength");
  };
  for (const char* name : {"source", "target"})
    root->create("lirka.processing.sources.Boost", name);
  strengthOf("source")->setValue(3);
  gui::AdvancedParameterLinker linker(root, &window);
  const auto press = [&](const char* text) {
    for (auto* button : linker.findChildren<QPushButton*>())
      if (button->text() == text)
        button->click();
  };
  linker.show();
  press("+");
  const QList<QLineEdit*> edits = linker.findChildren<QLineEdit*>();
  // The four fields of the new row are, in order, the element and parameter of the source and
  // those of the target. With the last one filled in, the link is complete and the target takes
  // over the 3.
  for (const auto& [edit, text] : {std::pair(0, "source"), {1, "strength"}, {2, "target"}, {3, "strength"}})
    edits[edit]->setText(text);
  EXPECT_EQ(3, strengthOf("target")->getValue());
  trigger("Undo");
  // Removing the link alone would leave the 3 behind. Undo also brings back the value from before,
  // 1.
  EXPECT_EQ(1, strengthOf("target")->getValue());
  EXPECT_TRUE(root->getParameterLinks().empty());
  trigger("Redo");
  EXPECT_EQ(3, strengthOf("target")->getValue());
  auto* const tree = linker.findChild<QTreeWidget*>();
  tree->setCurrentItem(tree->topLevelItem(0)->child(0));
  press("-");
  // After its removal, the link must no longer pass on values: the source goes to 5 and the target
  // stays at 3.
  strengthOf("source")->setValue(5);
  EXPECT_EQ(3, strengthOf("target")->getValue()) << "The history knows the link, which must not go on.";
  trigger("Undo");
  // The restored link acts at once and hands over the present value of the source, 5, not the 3 of
  // the time when it was removed.
  EXPECT_EQ(5, strengthOf("target")->getValue());
}

TEST_F(IdeTest, opensWindowsWhereUsersSeeThem)
{
  const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
  // So close to the corner, a window that opened with its edge at the mouse would lie mostly
  // beyond the screen.
  const QPoint mouse = screen.bottomRight() - QPoint(20, 20);
  QCursor::setPos(mouse);
  auto* const item = dynamic_cast<gui::Connectable*>(scene()->getElementByFullPath("decision"));
  item->openProperties();
  item->addPlotWidget(new gui::PlotWidget(item->getConnectable(), {}),
                      {screen.right() + 900, 100, 300, 200}); // as stored with a second screen
  const auto windows = item->getChildWidgets();
  ASSERT_EQ(2, windows.size());
  for (const QWidget* shown : windows)
    EXPECT_TRUE(screen.contains(shown->frameGeometry())) << shown->windowTitle().toStdString();
  // The window of properties has to be moved inwards only so far that the mouse is still over it.
  EXPECT_TRUE(windows[0]->frameGeometry().contains(mouse));
}

TEST_F(IdeTest, opensCamerasOfFilesWhereUsersSeeThem)
{
  const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
  ASSERT_FALSE(window.isWindowModified());
  trigger("Add a camera of the scene visualisation...");
  EXPECT_TRUE(window.isWindowModified()) << "else users lose it without a question";
  // The place is saved with the file and lies 900 pixels beyond the right edge, as after work on a
  // second screen that is no longer there.
  window.getGroup()->getChildWidgets().front()->move(screen.right() + 900, 100); // on a second screen
  ASSERT_TRUE(window.save());
  window.loadFile(file);
  const auto windows = window.getGroup()->getChildWidgets();
  ASSERT_EQ(1, windows.size());
  EXPECT_TRUE(screen.contains(windows.front()->frameGeometry()));
}

TEST_F(IdeTest, opensVirtualCamerasAtTheSamePlaceEachTime)
{
  const auto findCamera = [] {
    // The camera's window is looked for among all top-level windows, as it is no child that the
    // main window could be asked for.
    for (const QWidget* shown : QApplication::topLevelWidgets())
      if (shown->isVisible() && shown->windowTitle() == "virtual camera")
        return shown->pos();
    throw std::runtime_error("There is none.");
  };
  scene()->getRootGroup()->getGroup()->create("lirka.processing.sources.VirtualCamera", "camera");
  const QPoint place = findCamera();
  ASSERT_TRUE(window.save());
  window.loadFile(file);
  // Without this, the window of the former camera might still exist, and its place would be
  // compared with itself.
  QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
  EXPECT_EQ(place, findCamera());
}

TEST_F(IdeTest, savesAnOpenedBackupUnderANameOfItsOwn)
{
  const QString backup = folder.path() + "/.model.json.bak.1"; // which later backups replace
  QFile::copy(file, backup);
  window.loadFile(backup);
  const DialogCloser closer; // for that which asks for a name
  // The closer dismisses the question for a name, so false means that the window did ask and did
  // not write into the backup.
  EXPECT_FALSE(window.save());
}

TEST_F(IdeTest, asksForAnotherNameOnlyWhereSavingWouldLoseWhatCouldNotBeRead)
{
  const std::string library = folder.path().toStdString() + "/library.json";
  const std::string wrong = R"("connections": [{"source": "gone.output", "target": "gone.input"}])";
  const std::string newer = R"("steps": {"lirka.processing.steps.Sum": {"name": "sum", "newer setting": "1"}})";
  // The library holds both a connection that leads nowhere and an unknown setting. Saving the
  // architecture does not touch this file, so such faults must not lead to a question; the first
  // row checks this.
  std::ofstream(library) << R"({"meta": {"format": "1"}, "groups": {"part": {"name": "part", )" + wrong + ", " + newer
                              + "}}}";
  const std::string link = R"({"meta": {"format": "1"}, "groups": {"inner": {"groups": {"part": {"name": "part",
    "linked group name": "part", "linked file": ")"
                           + library + "\"}}}}";
  const DialogCloser closer;    // for those which tell of errors and ask for a name
  const std::string missing = R"(, "steps": {"lirka.processing.steps.Sum": {"name": "adder"},
    "plugin.Absent": {"name": "lost"}}, "connections": [{"source": "lost.out", "target": "adder.terms"}],
    "scripts": [{"type": "plugin.Script", "configuration": {"name": "script"}}],
    "records": {"lost[OUTPUT].out": "0.1 s"}, "triggers": {"lirka.processing.LoopedTrigger": {"name": "thread",
      "listeners": ["lost"]})"; // which wait for their plug-in
  // True means that the file can be saved in place. The same faults in the architecture's own part
  // would be lost and lead to a question. Whatever belongs to an absent plug-in is kept as text
  // and written back, except for an unknown thread, as the last row shows. The text for this
  // leaves its last object open, so the rows close it themselves.
  const std::map<std::string, bool> rows = {{"", true},
                                            {R"(, "records": {"inner.part.renamed[OUTPUT].sum": "0.1 s"})", true},
                                            {", " + wrong, false},
                                            {", " + newer, false},
                                            {R"(, "loop mode": "newer")", false},
                                            {missing + "}", true},
                                            {missing + R"(, "plugin.Trigger": {"name": "other"}})", false}};
  for (const auto& [own, isKept] : rows)
  {
    std::ofstream(file.toStdString()) << link + own + "}";
    window.loadFile(file);
    QString title;
    // Queued without delay, so it reads the title before the closer, which comes by every 10 ms,
    // dismisses the dialog.
    if (!isKept)
      QTimer::singleShot(0, [&] { title = QApplication::activeModalWidget()->windowTitle(); });
    EXPECT_EQ(isKept, window.save()) << own;
    EXPECT_NE(isKept, title.contains("could not be read")) << "Users would wonder why they are asked.";
  }
}

TEST_F(IdeTest, asksForAnotherNameWhereSavingWouldLoseWhatAStepHadLearnedUnderAFormerName)
{
  std::ofstream(file.toStdString()) << R"({"meta": {"format": "1"},
    "steps": {"lirka.processing.steps.Sum": {"name": "adder"}}})";
  const DialogCloser closer; // for that which asks for a name
  // The step has an output "sum", so data under this name find their place. Those under "former
  // sum" do not, and saving would overwrite the file without them.
  for (const auto& [name, isKept] : {std::pair("sum", true), {"former sum", false}})
  {
    std::ofstream(file.toStdString() + ".data")
      << R"({"adder": {"OUTPUT": {")" << name << R"(": "Mat,CV_32F,1,1\n3"}}})";
    window.loadFile(file);
    EXPECT_EQ(isKept, window.save()) << name;
  }
  // The warning names the data that were left over.
  EXPECT_NE(std::string::npos, log.warnings().back().find("\"former sum\""));
}

TEST_F(IdeTest, savesInPlaceWhileTheFileOfALinkedGroupCallsItOtherwise)
{
  const std::string library = folder.path().toStdString() + "/library.json";
  std::ofstream(file.toStdString()) << R"({"meta": {"format": "1"},
    "steps": {"lirka.processing.steps.Sum": {"name": "sum"}}, "groups": {"part": {"linked group name": "part",
    "linked file": ")" + library + R"("}}, "connections": [{"source": "sum.sum", "target": "part.place"}]})";
  const DialogCloser closer; // for that which tells of the missing group
  // Writes the library with the group under the given name and opens the architecture. The
  // connection to "part.place" has to exist even if the library has no group "part".
  const auto openWith = [&](const std::string& name) {
    std::ofstream(library) << R"({"meta": {"format": "1"}, "groups": {")" + name + R"(": {"connectors":
      {"place": "true"}, "groups": {"inner": {"steps": {"lirka.processing.steps.Sum": {"name": "sum"}}}}}}})";
    window.loadFile(file);
    EXPECT_EQ(1, scene()->getRootGroup()->getGroup()->getDataConnections().size()) << name;
  };
  const auto findInside = [&] { return scene()->getElementByFullPath("part.inner.sum"); };
  openWith("part");
  const QPointF place(200, 100);
  findInside()->setPos(place);
  // First the group is missing under its name and the architecture is saved like this; then the
  // name is back. The place set before has to survive the save in between.
  for (const std::string name : {"renamed", "part"})
  {
    EXPECT_TRUE(window.save()) << "before " << name;
    openWith(name);
  }
  EXPECT_EQ(place, findInside()->pos());
}

TEST_F(IdeTest, savesLoopsInPlaceWithoutALoopedStep)
{
  const GroupPtr group = scene()->getRootGroup()->getGroup();
  for (const std::string name : {"before", "first", "second"})
    group->create("lirka.processing.steps.Sum", name);
  // "first" and "second" feed each other, and "before" leads into the loop. None of the three
  // steps is a looped one.
  for (const auto& [from, to] : {std::pair("first", "second"), {"second", "first"}, {"before", "first"}})
    group->connectSlots(std::string(from) + ".sum", std::string(to) + ".terms");
  ASSERT_TRUE(window.save());
  const DialogCloser closer; // for that which would ask for a name
  window.loadFile(file);
  // Loading warns of the cycle but keeps all connections, so saving loses nothing and has no
  // reason to ask for a name.
  EXPECT_TRUE(window.save());
  const std::vector<std::string> warnings = log.warnings();
  EXPECT_TRUE(std::any_of(warnings.begin(), warnings.end(),
                          [](const std::string& text) { return text.find("cycles") != std::string::npos; }));
}

TEST_F(IdeTest, tellsOfBackupsThatAreNewerThanWhatWasSaved)
{
  const QString faulty = folder.path() + "/faulty.json";
  std::ofstream(faulty.toStdString())
    << R"({"meta": {"format": "1"}, "connections": [{"source": "gone.output", "target": "gone.input"}]})";
  const DialogCloser closer; // for that which tells of the error
  // Three occasions on which a backup is looked for: opening its own file, asking for one without
  // a name, and opening a file with an error.
  const std::pair<QString, std::function<void()>> rows[] = {
    {".model.json.bak.1", [&] { window.loadFile(file); }},
    {".unnamed.json.bak.1", [&] { window.tellOfUnnamedBackup(); }},
    {".unnamed.json.bak.1", [&] { window.loadFile(faulty); }},
  };
  for (const auto& [name, look] : rows)
    for (const int secondsLater : {60, 1, -60}) // Files of a copied folder are about as old.
    {
      QFile backup(folder.path() + "/" + name);
      ASSERT_TRUE(backup.open(QIODevice::ReadWrite));
      backup.setFileTime(QFileInfo(file).lastModified().addSecs(secondsLater), QFileDevice::FileModificationTime);
      backup.close();
      // A log for each round, so that a warning from an earlier one is not found again.
      const LogRecorder log;
      look();
      const auto warnings = log.warnings();
      EXPECT_EQ(secondsLater > 1, std::any_of(warnings.begin(), warnings.end(),
                                              [&](const std::string& warning) {
                                                return warning.find(name.toStdString()) != std::string::npos;
                                              }))
        << name.toStdString();
    }
}

TEST_F(IdeTest, showsNoRecordingThatCannotStart)
{
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  // The data are registered with the recorder, but recording cannot begin with them.
  recorder->registerData(boost::make_shared<lirka::aux::UnitData>(), lirka::unit::Time::from_value(0.1), "unwritable");
  QAction* const record = find("Record");
  record->setEnabled(true);
  EXPECT_THROW(record->trigger(), lirka::aux::ExceptionBase);
  // The click ticks the action before the failure. The tick has to go again, as it would show a
  // recording that does not run.
  EXPECT_FALSE(record->isChecked());
  recorder->clear();
}

TEST_F(IdeTest, offersNoRecordingWhenWhatWasRecordedHasGone)
{
  scene()->getElementByFullPath("decision")->setSelected(true);
  window.findChild<gui::RecorderWidget*>()->findChild<QCheckBox*>()->click();
  QAction* const record = find("Record");
  ASSERT_TRUE(waitWithEvents([&] { return record->isEnabled(); }));
  // The recording runs while its one source is deleted. Afterwards a snapshot has nothing to take,
  // but the other action must remain usable for ending the recording.
  record->trigger();
  scene()->deleteSelectedElements(true);
  QAction* const snapshot = find("Snapshot");
  ASSERT_TRUE(waitWithEvents([&] { return !snapshot->isEnabled(); }));
  record->trigger();
  // Once the recording has ended, there is nothing left for another one.
  EXPECT_FALSE(record->isEnabled());
}

TEST_F(IdeTest, recordsIntoTheFolderOfTheNameThatAnArchitectureGotDuringTheLastRecording)
{
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  QAction* const record = find("Record");
  record->setEnabled(true);
  record->trigger();
  // The architecture gets another name in the middle of a recording. The next one has to be stored
  // under it, although the change came at a time when the recorder was busy.
  answerWith(folder.path() + "/second.json");
  ASSERT_TRUE(window.saveAs());
  record->trigger();
  EXPECT_EQ("second", recorder->getRecorderProjectName());
}

TEST_F(IdeTest, recordsStepsUnderTheirPresentNames)
{
  gui::Element* const field = scene()->getElementByFullPath("decision");
  field->setSelected(true);
  const auto* const widget = window.findChild<gui::RecorderWidget*>();
  widget->findChild<QCheckBox*>()->click();
  field->getElement()->setName("renamed");
  // The box is in milliseconds. Registered data left under the former name would keep the 200 ms
  // of the beginning and fail the check for 0.05 s.
  widget->findChild<QSpinBox*>()->setValue(50);
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  for (const auto& [name, interval] : recorder->getRegisteredData())
    EXPECT_DOUBLE_EQ(0.05, interval.value()) << name;
  // The symbol on the step has to stay as well, although the data behind it now go by another
  // name.
  EXPECT_TRUE(waitWithEvents([&] {
    const QList<QGraphicsItem*> children = field->childItems();
    return std::any_of(children.begin(), children.end(), [](const QGraphicsItem* item) {
      return item->toolTip().contains("registered in the recorder");
    });
  }));
  recorder->clear();
}

TEST_F(IdeTest, tellsTheNameOfWhatUsersRecordOrCommentOnAfterAnUndo)
{
  gui::Element* const field = scene()->getElementByFullPath("decision");
  field->setSelected(true);
  // The second round sets the original name again, as an undo does, so the panes must follow the
  // element and not merely the first change.
  for (const std::string name : {"renamed", "decision"})
  {
    field->getElement()->setName(name);
    for (const QWidget* pane : std::initializer_list<QWidget*>{window.findChild<gui::CommentWidget*>(),
                                                               window.findChild<gui::RecorderWidget*>()})
      EXPECT_EQ(name, pane->findChild<QLabel*>()->text().toStdString());
  }
}

TEST_F(IdeTest, offersOutputsToBeRecordedUnderTheirPresentNames)
{
  const GroupPtr group = lirka::test::addGroup(scene()->getRootGroup()->getGroup(), "inner");
  group->addConnector("former", false);
  scene()->getElementByFullPath("inner")->setSelected(true);
  // The pane already shows the connector under its former name when the new one is given.
  group->renameConnector("former", "renamed", false);
  EXPECT_TRUE(waitWithEvents([&] {
    const auto labels = window.findChild<gui::RecorderWidget*>()->findChildren<QLabel*>();
    return std::any_of(labels.begin(), labels.end(), [](const QLabel* label) { return label->text() == "renamed"; });
  }));
}

TEST_F(IdeTest, takesBackWhatUsersChooseToRecord)
{
  scene()->getElementByFullPath("decision")->setSelected(true);
  const auto* const widget = window.findChild<gui::RecorderWidget*>();
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  widget->findChild<QCheckBox*>()->click();
  widget->findChild<QSpinBox*>()->setValue(50);
  // The latest edit goes first: the interval returns from 50 to 200 ms, which the recorder holds
  // as 0.2 s. The next undo takes back the choice itself.
  gui::Ide::pUndoStack->undo();
  EXPECT_EQ(200, widget->findChild<QSpinBox*>()->value());
  EXPECT_DOUBLE_EQ(0.2, recorder->getRegisteredData().begin()->second.value());
  gui::Ide::pUndoStack->undo();
  EXPECT_FALSE(widget->findChild<QCheckBox*>()->isChecked());
  EXPECT_FALSE(recorder->hasDataToRecord());
  gui::Ide::pUndoStack->redo();
  EXPECT_TRUE(recorder->hasDataToRecord());
  recorder->clear();
}

TEST_F(IdeTest, offersWhatTheRobotMeasuresThatIsLoadedNowToBeRecorded)
{
  // Two kinds of one component, an arm with joints and a vehicle with wheels, in the same slot, so
  // the step keeps its component while its data change.
  const lirka::test::RobotSet::Slots arm{{"part", "'test.Arm': {}"}}, base{{"part", lirka::test::VEHICLE}};
  lirka::test::RobotSet robot(arm);
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  root->create("lirka.processing.steps.Component", "robot");
  root->getElement("robot")->getParameterAs<lirka::dev::ComponentParameter>("component")->setValue("r.part");
  scene()->getElementByFullPath("robot")->setSelected(true);
  const auto* const widget = window.findChild<gui::RecorderWidget*>();
  const auto offers = [&](const char* data) {
    const auto labels = widget->findChildren<QLabel*>();
    return std::any_of(labels.begin(), labels.end(), [&](const QLabel* label) { return label->text() == data; });
  };
  widget->findChild<QCheckBox*>()->click();
  robot.load(base);
  EXPECT_TRUE(waitWithEvents([&] { return offers("Wheel Velocities") && !offers("Joint Angles"); }));
  robot.load(arm);
  // The choice made for the arm has to be back together with its data, although the pane did not
  // show it in the meantime.
  EXPECT_TRUE(waitWithEvents([&] { return offers("Joint Angles") && widget->findChild<QCheckBox*>()->isChecked(); }));
  // The choice is taken back and repeated while the vehicle is loaded, so the data concerned do
  // not exist at that moment. The change has to take effect when the arm returns.
  for (const bool isRecorded : {false, true})
  {
    robot.load(base);
    isRecorded ? gui::Ide::pUndoStack->redo() : gui::Ide::pUndoStack->undo();
    robot.load(arm);
    EXPECT_EQ(isRecorded, lirka::aux::Singleton<lirka::aux::Recorder>::getInstance()->hasDataToRecord());
  }
  lirka::aux::Singleton<lirka::aux::Recorder>::getInstance()->clear();
}

TEST_F(IdeTest, keepsTheIntervalsOfRecordingsWhileUsersScroll)
{
  scene()->getElementByFullPath("decision")->setSelected(true);
  const auto* const widget = window.findChild<gui::RecorderWidget*>();
  widget->findChild<QCheckBox*>()->click();
  auto* const interval = widget->findChild<QSpinBox*>();
  // One notch downwards, which a spin box would take as a step. It has to leave it to the list
  // around it, so that scrolling changes no interval.
  QWheelEvent wheel(QPointF(5, 5), interval->mapToGlobal(QPoint(5, 5)), QPoint(), QPoint(0, -120), Qt::NoButton,
                    Qt::NoModifier, Qt::NoScrollPhase, false);
  QApplication::sendEvent(interval, &wheel);
  EXPECT_EQ(200, interval->value());
  lirka::aux::Singleton<lirka::aux::Recorder>::getInstance()->clear();
}

TEST_F(IdeTest, startsWhenSpaceFollowsALookAtAnotherPageOfSettings)
{
  scene()->getElementByFullPath("decision")->setSelected(true);
  auto* const comments = window.findChild<gui::CommentWidget*>();
  auto* const pages = qobject_cast<QTabWidget*>(comments->parentWidget()->parentWidget());
  pages->setCurrentWidget(comments);
  // The focus lies in the page that is left. Qt passes it on when the page is hidden, and it must
  // not end in a field for text, where a space would be typed.
  comments->findChild<QPlainTextEdit*>()->setFocus();
  pages->setCurrentIndex(0);
  EXPECT_EQ(nullptr, qobject_cast<QLineEdit*>(window.focusWidget())) << "It would be written into the name.";
}

TEST_F(IdeTest, saysThatTheRecordingToolCannotStart)
{
  const auto interpreter =
    lirka::aux::Singleton<lirka::aux::Settings>::getInstance()->getPythonInterpreterPathParameter();
  const std::string path = interpreter->getPath(true);
  // The path belongs to settings that the whole program shares, so it is noted before and set
  // again at the end.
  interpreter->setValue("/missing/python");
  EXPECT_THROW(trigger("Plot Recording Tool"), lirka::aux::NotFoundException);
  interpreter->setValue(path);
}

TEST_F(IdeTest, hidesThePageForCodeWithoutASelectedElement)
{
  gui::View* const view = window.getArchitectureView();
  scene()->getElementByFullPath("decision")->setSelected(true);
  EXPECT_FALSE(view->getCodeWidget()->isVisible());
  // Selecting an element does not bring up the page by itself. It has to be asked for, and it goes
  // with the selection.
  view->showCodeWidget();
  EXPECT_TRUE(view->getCodeWidget()->isVisible());
  scene()->selectNone();
  EXPECT_FALSE(view->getCodeWidget()->isVisible());
}

TEST_F(IdeTest, leavesTheHistoryAloneWhileAnExperimentRuns) // whose trials end with the values from before
{
  trigger("Undo History...");
  const auto* const history = window.findChild<QUndoView*>();
  EXPECT_TRUE(history->isEnabled());
  trigger("Experiments...");
  experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  experiment->startExperiment();
  // Experiments tell of their start in a signal, so the list is locked a little later than the
  // call.
  EXPECT_TRUE(waitWithEvents([&] { return !history->isEnabled(); }));
  experiment->stopExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return history->isEnabled(); }));
}

TEST_F(IdeTest, leavesTheChoiceOfWhatIsRecordedAloneWhileAnExperimentRuns) // whose recorder refuses changes
{
  scene()->getElementByFullPath("decision")->setSelected(true);
  auto* const widget = window.findChild<gui::RecorderWidget*>();
  widget->findChild<QCheckBox*>()->click();
  trigger("Experiments...");
  experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  const auto recorder = lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
  experiment->startExperiment();
  EXPECT_TRUE(waitWithEvents([&] { return recorder->isRunning(); }));
  // The recorder refuses changes during the experiment, so a click must neither reach it nor
  // untick the box, which would then show something that is not so.
  EXPECT_NO_THROW(widget->findChild<QCheckBox*>()->click());
  EXPECT_TRUE(widget->findChild<QCheckBox*>()->isChecked());
  experiment->stopExperiment();
  // After the end the same click works again, which shows that the lock was lifted.
  widget->findChild<QCheckBox*>()->click();
  EXPECT_FALSE(recorder->hasDataToRecord());
  recorder->clear();
}

TEST_F(IdeTest, endsARunningExperimentBeforeItSavesAndCloses)
{
  trigger("Experiments...");
  experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  QFile trial(folder.path() + "/experiment.json");
  ASSERT_TRUE(trial.open(QIODevice::WriteOnly));
  // Sets the resting level to -77 in each trial. This value belongs to the trial and must not get
  // into the saved file.
  trial.write(R"({"ActionSequences": {"lirka.proc.experiment.ActionSequence": {
    "Condition": {"type": "lirka.proc.experiment.condition.OnEachTrial"},
    "ActionSet": {"lirka.proc.experiment.action.SetParameterValue": {"Step Parameter":
      {"element path": "decision", "parameter path": "resting level", "PropertyParameter": "-77"}}}}}})");
  trial.close();
  experiment->readJson(trial.fileName().toStdString());
  experiment->startExperiment();
  const auto level = root()->getElement("decision")->getParameter("resting level");
  ASSERT_TRUE(waitWithEvents([&] { return level->asNumber() == -77; }));

  window.suppressCloseDialog(false);
  window.setWindowModified(true);
  QMessageBox::StandardButton answer = QMessageBox::No;
  QTimer closer;
  QObject::connect(&closer, &QTimer::timeout, [&] {
    auto* const question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget());
    // Boxes that offer the current answer get it. Of the others, the one about the experiment is
    // discarded and the one about the architecture saved.
    if (question && question->button(answer))
      question->button(answer)->click();
    else if (question) // first the one about the architecture
      question->button(question->text().contains("experiment") ? QMessageBox::Discard : QMessageBox::Save)->click();
  });
  closer.start(10);
  // With No, neither the window closes nor the experiment ends. Then Yes does both.
  EXPECT_FALSE(window.close());
  EXPECT_TRUE(experiment->isRunning());
  answer = QMessageBox::Yes;
  EXPECT_TRUE(window.close());
  QFile saved(file);
  ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
  // The experiment has to end, and so put back the former value, before the file is written.
  EXPECT_FALSE(saved.readAll().contains("-77"));
  for (const QWidget* widget : QApplication::topLevelWidgets())
    EXPECT_FALSE(widget->isVisible() && !widget->parentWidget()) << "The editor would run on.";
}

TEST_F(IdeTest, asksBeforeItForgetsWhatStepsHaveLearned)
{
  const auto step = boost::make_shared<Exchanging>();
  step->getOutputSlot("out")->setSerializable(true);
  scene()->getRootGroup()->getGroup()->add(step, "memory");
  // Saves the step with its first data, so that from here on nothing but what the step learns
  // differs from the files.
  trigger("Save");
  window.suppressCloseDialog(false);
  std::vector<std::string> questions;
  QTimer closer;
  QObject::connect(&closer, &QTimer::timeout, [&] {
    if (auto* const question = qobject_cast<QMessageBox*>(QApplication::activeModalWidget()))
    {
      questions.push_back(question->text().toStdString());
      question->button(QMessageBox::Save)->click();
    }
  });
  closer.start(10);
  // The new zeros stand for something learned. No edit was made, so the question must come from
  // the data alone. The slot is new as well and has to be marked again as one to be saved.
  step->exchange(boost::make_shared<lirka::aux::MatData>(cv::Mat::zeros(5, 1, CV_32F)));
  step->getOutputSlot("out")->setSerializable(true);
  EXPECT_TRUE(window.close());
  EXPECT_EQ(1u, questions.size());
  QFile saved(file + ".data");
  ASSERT_TRUE(saved.open(QIODevice::ReadOnly));
  // The five zeros of the new data, and not the ones from before, have to be in the file.
  EXPECT_TRUE(saved.readAll().contains("0,0,0,0,0"));
  EXPECT_TRUE(window.close());
  EXPECT_EQ(1u, questions.size()) << "It has been saved.";
}

TEST_F(IdeTest, backsUpOnceWhatStepsHaveLearnedBeforeItWasPaused)
{
  const auto step = boost::make_shared<Exchanging>();
  scene()->getRootGroup()->getGroup()->add(step, "memory");
  trigger("Save");
  // In each round the data change once and two backups are asked for. The second finds nothing
  // new, so two files result and not four.
  for (const int rows : {5, 6})
  {
    step->exchange(boost::make_shared<lirka::aux::MatData>(cv::Mat::zeros(rows, 1, CV_32F)));
    step->getOutputSlot("out")->setSerializable(true);
    window.backUpUnsaved();
    window.backUpUnsaved();
  }
  EXPECT_TRUE(QFile::exists(folder.path() + "/.model.json.bak.2.data"));
  EXPECT_FALSE(QFile::exists(folder.path() + "/.model.json.bak.3")) << "It would push out good ones.";
}

TEST_F(IdeTest, leavesRoomForPicturesWhenStatesChangeOften)
{
  const auto step = boost::make_shared<Diary>();
  scene()->getRootGroup()->getGroup()->add(step, "diary");
  const int limit = QPixmapCache::cacheLimit();
  // A picture of 16 x 16 with 4 bytes per pixel takes 1 KiB, so about a thousand fill the cache.
  // If each of the 1100 changes below stored a new one, the first picture would be pushed out.
  QPixmapCache::setCacheLimit(1000); // KiB; an icon takes one
  const auto picture = QPixmapCache::insert(QPixmap(16, 16));
  for (int i = 0; i < 1100; ++i)
  {
    step->setState(i % 2 ? Step::STATE_CAUTION : Step::STATE_FAULT, "");
    QCoreApplication::processEvents();
  }
  EXPECT_TRUE(picture.isValid());
  QPixmapCache::setCacheLimit(limit);
}

namespace
{
class CallCounter : public QObject
{
public:
  int count = 0;

private:
  bool eventFilter(QObject*, QEvent* event) override
  {
    // Calls from other threads arrive as events of this kind, so their number tells how often the
    // window is asked to look.
    count += event->type() == QEvent::MetaCall;
    return false;
  }
};
}

TEST_F(IdeTest, looksOnceAtStatesThatManyStepsHaveChanged) // as when a trial of an experiment resets them
{
  const auto step = boost::make_shared<Diary>();
  scene()->getRootGroup()->getGroup()->add(step, "diary");
  QCoreApplication::processEvents();
  CallCounter calls;
  window.installEventFilter(&calls);
  // The thread has ended before any event is handled, so all its 1000 changes are waiting. The
  // window has to combine them instead of looking after each.
  std::thread([&] {
    for (int i = 0; i < 1000; ++i)
      step->setState(i % 2 ? Step::STATE_CAUTION : Step::STATE_FAULT, "");
  }).join();
  QCoreApplication::processEvents();
  EXPECT_LT(calls.count, 100);
  const QList<QLabel*> labels = window.findChildren<QLabel*>();
  const auto warnings = std::find_if(labels.begin(), labels.end(), [](const QLabel* label) {
    return label->toolTip().endsWith("steps in a warning state.");
  });
  // The last change has the odd number 999 and sets the warning state, so exactly one step is in
  // it.
  EXPECT_EQ("1", (*warnings)->text());
}

TEST_F(IdeTest, knowsWhereDetachedPanesAre) // else their lists open elsewhere
{
  auto* const pane = window.findChild<QDockWidget*>("mpPropertiesWidget");
  pane->setFloating(true);
  const QPoint place = pane->pos();
  // The test moves the pane to 0, 0 below, so a pane that was there from the start would prove
  // nothing.
  ASSERT_FALSE(place.isNull());
  pane->move(0, 0); // as some desktops tell
  EXPECT_TRUE(waitWithEvents([&] { return pane->pos() == place; }));
  // The state of the panes is stored when the window closes, so the pane is docked again for the
  // windows that follow.
  pane->setFloating(false);
}

TEST_F(IdeTest, showsTheWholeRobotManagerOnALaptop)
{
  trigger("Robot manager...");
  QWidget* const dialog = window.findChild<dev::gui::RobotManager*>()->window();
  dialog->resize(dialog->width(), 740);
  // A dialog cannot be made smaller than its content demands, so a height of 740 that is kept
  // shows that the content fits.
  EXPECT_EQ(740, dialog->height()) << "\"Done\" would lie below the screen.";
  dialog->close();
}

TEST_F(IdeTest, handsTheKeyboardToTheArchitectureWithWhatIsPastedThere)
{
  scene()->getElementByFullPath("decision")->setSelected(true);
  trigger("Copy");
  // Takes the focus away from the architecture first, so that it can only have come back by
  // pasting.
  window.findChild<QToolBar*>()->findChild<QComboBox*>()->setFocus();
  trigger("Paste");
  EXPECT_EQ(window.getArchitectureView(), window.focusWidget()) << "The Delete key would do nothing.";
}

TEST_F(IdeTest, handsTheKeyboardToAnOpenSearch) // else spaces in a name would start the simulation
{
  const auto isActive = [](const QWidget* other) {
    // The desktop activates windows in its own time, so this has to be awaited.
    return waitWithEvents([=] { return QApplication::activeWindow() == other; });
  };
  trigger("Find");
  const QWidget* const search = window.findChild<gui::FindDialog*>();
  ASSERT_TRUE(isActive(search));
  window.activateWindow();
  ASSERT_TRUE(isActive(&window));
  // The search is open already but lies behind the window. The action has to bring it to the front
  // rather than do nothing.
  trigger("Find");
  EXPECT_TRUE(isActive(search));
}

namespace
{
gui::ExperimentDialog* findExperimentDialog()
{
  // Looked for among all top-level windows, because the dialog is not asked for through the main
  // window; null if it has not been opened.
  for (QWidget* window : QApplication::topLevelWidgets())
    if (auto* const dialog = qobject_cast<gui::ExperimentDialog*>(window))
      return dialog;
  return nullptr;
}
}

TEST_F(IdeTest, bringsAMinimizedExperimentBack)
{
  trigger("Experiments...");
  QWidget* const dialog = findExperimentDialog();
  ASSERT_TRUE(dialog);
  // A minimised window counts as open, so showing it once more would leave it in the task bar.
  dialog->showMinimized();
  ASSERT_TRUE(dialog->isMinimized());
  trigger("Experiments...");
  EXPECT_FALSE(dialog->isMinimized());
}

TEST_F(IdeTest, letsAnExperimentStoreBesideTheArchitectureThatIsOpen)
{
  // Saving and loading may change the current directory, and the temporary folder goes after the
  // test. The former one is thus restored on every way out.
  const lirka::aux::CallOnScopeExit leave([start = QDir::currentPath()] { QDir::setCurrent(start); });
  const auto saveAt = [&](const QString& directory) {
    ASSERT_TRUE(QDir(folder.path()).mkpath(directory));
    answerWith(folder.filePath(directory + "/model.json"));
    ASSERT_TRUE(window.saveAs());
  };
  saveAt("original");
  trigger("Experiments...");
  gui::ExperimentDialog* const dialog = findExperimentDialog();
  const QString file = folder.filePath("experiment.json");
  // Two actions of the same kind: one stores beside the architecture, the other at a fixed place
  // that must stay the same whichever architecture is open.
  std::ofstream(file.toStdString()) << R"({"ActionSequences": {"lirka.proc.experiment.ActionSequence": {"ActionSet":
    {"lirka.proc.experiment.action.StoreSerializableData": {"filename": {"path": "weights", "isRelative": "true"}},
     "lirka.proc.experiment.action.StoreSerializableData": {"filename": {"path": "/tmp/all", "isRelative": "false"}}
    }}}})";
  dialog->loadFile(file);
  // Gives the full path of one action's file as it stands now, so the same question can be asked
  // after each change of the folder.
  const auto stored = [&](size_t action) {
    return dialog->getExperiment()
      ->getActionSequences()
      .at(0)
      ->getActions()
      .at(action)
      ->getParameterAs<lirka::aux::FileParameter>("filename")
      ->getAbsolutePath();
  };
  EXPECT_EQ(folder.filePath("original/weights").toStdString(), stored(0));
  saveAt("copy");
  EXPECT_EQ(folder.filePath("copy/weights").toStdString(), stored(0)) << "It would replace what the original learned.";
  EXPECT_EQ("/tmp/all", stored(1));
  // If the dialog does ask, its question is closed after half a second. The test then fails
  // instead of waiting for ever.
  QTimer::singleShot(500, [] {
    if (QWidget* const question = QApplication::activeModalWidget())
      question->close();
  });
  EXPECT_TRUE(dialog->checkSave()) << "Users have changed nothing.";
  window.loadFile(folder.filePath("original/model.json"));
  // Opening a file has to move the path just as saving under another name does, and again without
  // counting as an edit of the experiment.
  EXPECT_EQ(folder.filePath("original/weights").toStdString(), stored(0)) << "It would replace what the copy learned.";
  EXPECT_TRUE(dialog->checkSave());
}

TEST_F(IdeTest, countsNoChangeThatEndsWithItsTrial)
{
  const auto group = boost::make_shared<Group>();
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  root->add(group, "group");
  group->addCustomParameter("lirka.aux.DoubleParameter", "width");
  root->create("lirka.processing.VectorToScalars", "parts");
  root->create("lirka.processing.steps.Sum", "sum");
  root->connectSlots("parts.scalar 2", "sum.terms");
  // Handles what is still waiting from the edits above. Otherwise it could mark the window as
  // changed after the next line.
  QCoreApplication::processEvents();
  window.setWindowModified(false);
  trigger("Experiments...");
  experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  const std::string trials = folder.path().toStdString() + "/experiment.json";
  const std::string level = R"("decision", "parameter path": "resting level", "PropertyParameter": "-1")";
  // By these, other parameters change, and a line goes for the trial.
  const std::string dimensions = R"("decision", "parameter path": "dimensionality", "PropertyParameter": "1")",
                    outputs = R"("parts", "parameter path": "number of vector entries", "PropertyParameter": "1")";
  // The rows combine the two ways to end a trial with changes of different reach. After "Reset"
  // the single values have to be put back; "Reload" brings back the whole architecture, which also
  // replaces the group with its own parameter that is shown.
  for (const auto& [reset, shown, set] : {std::tuple("Reset", "decision", level),
                                          {"Reset", "decision", dimensions},
                                          {"Reset", "decision", outputs},
                                          {"Reload", "decision", level},
                                          {"Reload", "group", level}})
  {
    scene()->selectNone();
    scene()->getElementByFullPath(shown)->setSelected(true); // The pane shows what happens to its parameters.
    // Two trials: the first sets the value, and each ends at 0 s. The second runs without the
    // change, so the values have to be back by then.
    std::ofstream(trials) << R"({"repetitions": "2", "ActionSequences": {
      "lirka.proc.experiment.ActionSequence": {
        "Condition": {"type": "lirka.proc.experiment.condition.OnTrialNumber", "on trial": "1"},
        "ActionSet": {"lirka.proc.experiment.action.SetParameterValue": {"Step Parameter":
          {"element path": )"
                          << set << R"(}}}},
      "lirka.proc.experiment.ActionSequence": {
        "Condition": {"type": "lirka.proc.experiment.condition.AtTime", "Time": "0 s"},
        "ActionSet": {"lirka.proc.experiment.action.EndTrial": {"Reset type": ")"
                          << reset << R"("}}}}})";
    experiment->readJson(trials);
    ASSERT_FALSE(window.isWindowModified());
    experiment->startExperiment();
    // Whatever the trials changed in between, the window must in the end count as unchanged, as
    // nothing is left to be saved.
    ASSERT_TRUE(waitWithEvents([&] { return !experiment->isRunning(); }));
    QCoreApplication::processEvents();
    EXPECT_FALSE(window.isWindowModified()) << reset << " " << shown << " " << set;
  }
}

TEST_F(IdeTest, countsWhatAnExperimentHasRaisedForGood)
{
  trigger("Experiments...");
  experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  bool hasEnded = false;
  // The connection lasts as long as this object. It is declared after the flag that the function
  // writes to, so it goes first, and no late signal reaches a flag that is gone.
  const QObject watcher;
  QObject::connect(experiment, &experiment::Experiment::experimentRunning, &watcher,
                   [&](bool isRunning) { hasEnded = !isRunning; });
  const std::string trials = folder.path().toStdString() + "/experiment.json";
  // Raising a value is meant to last beyond its trial. "Reload" nevertheless brings back the saved
  // architecture, so nothing remains; after "Reset" the higher value stays and has to count as a
  // change.
  for (const auto& [reset, isChange] : {std::pair("Reload", false), {"Reset", true}})
  {
    std::ofstream(trials) << R"({"repetitions": "1", "ActionSequences": {"lirka.proc.experiment.ActionSequence": {
      "Condition": {"type": "lirka.proc.experiment.condition.AtTime", "Time": "0 s"},
      "ActionSet": {
        "lirka.proc.experiment.action.IncrementParameter": {"StepParameter":
          {"element path": "decision", "parameter path": "resting level", "PropertyParameter": "1"}},
        "lirka.proc.experiment.action.EndTrial": {"Reset type": ")"
                          << reset << R"("}}}}})";
    experiment->readJson(trials);
    ASSERT_FALSE(window.isWindowModified());
    hasEnded = false;
    experiment->startExperiment();
    ASSERT_TRUE(waitWithEvents([&] { return hasEnded; }));
    EXPECT_EQ(isChange, window.isWindowModified()) << reset;
  }
}

TEST_F(IdeTest, endsAnExperimentWhenUsersBrakeAllRobots)
{
  trigger("Experiments...");
  experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  experiment->startExperiment();
  EXPECT_TRUE(experiment->isRunning());
  // Stopping the robots alone would not last, since the experiment goes on to its next trial. The
  // action has to end it as well.
  trigger("Brake all robots");
  EXPECT_FALSE(experiment->isRunning()) << "The reset after the trial would let them go.";
}

TEST_F(IdeTest, letsRobotsStandStillAfterASingleStep)
{
  const robots::Files files;
  const std::string robot = files.writeRobot(
    "robot", "{'component slots': {'arm': {'available components': {'x': {'test.Arm': {}}}}}}", "{'arm': 'x'}");
  window.loadFile(QString::fromStdString(
    files.write("arm.json", "{'ui generic': {'robots': {'robot': {'name': 'r', 'configuration': '" + robot
                              + "'}}}, 'steps': {'lirka.processing.ConstVector': {'name': 'speed', "
                                "'number of vector entries': '1', 'entries': ['0.3']}, "
                                "'lirka.processing.steps.Component': {'name': 'arm', 'component': 'r.arm'}}, "
                                "'triggers': {'lirka.processing.LoopedTrigger': {'name': 'thread', 'listeners': "
                                "['arm']}}, 'connections': [{'source': 'speed.vector', 'target': "
                                "'arm.Joint Velocities'}], 'loop mode': 'fake deltaT'}")));
  // The robot was described in the loaded file and is now found under its name "r" in the robot
  // manager.
  const auto arm = boost::dynamic_pointer_cast<lirka::dev::KinematicChain>(
    lirka::dev::robotManager()->getRobot("r")->getComponent("arm"));
  const unsigned int before = arm->countReunions();
  arm->startCommunication(false);
  // The number has to rise before the steps below, as it shows that the arm has begun to
  // communicate.
  EXPECT_TRUE(waitWithEvents([&] { return arm->countReunions() > before; }));
  // The first step reads the arm's state and the second can then send the speed of 0.3, so the
  // angle gets above 0.
  trigger("Single-step each thread"); // by which the architecture sees where the robot is
  trigger("Single-step each thread");
  EXPECT_TRUE(waitWithEvents([&] { return arm->getJointAngle(0) > 0; }));
  // No thread runs on after a single step, so nobody renews the command. The arm has to be let go
  // instead of keeping the last speed.
  EXPECT_TRUE(waitWithEvents([&] { return !arm->getCommander(); }));
  // Two more rounds let a command that was still under way run out. After that the angle must not
  // change over five rounds.
  arm->waitUntilCommunicated();
  arm->waitUntilCommunicated();
  const float angle = arm->getJointAngle(0);
  for (int step = 0; step < 5; ++step)
    arm->waitUntilCommunicated();
  EXPECT_EQ(arm->getJointAngle(0), angle);
}

TEST_F(IdeTest, takesBackTheChoiceOfAnotherComponentWithTheLinesItCut)
{
  const robots::Files files;
  const std::string robot =
    files.writeRobot("robot",
                     "{'component slots': {'arm': {'available components': {'x': {'test.Arm': {}}}}, "
                     "'eye': {'available components': {'x': {'lirka.dev.kteam.InfraredSensorSerial': {}}}}}}",
                     "{'arm': 'x', 'eye': 'x'}");
  window.loadFile(QString::fromStdString(
    files.write("arm.json", "{'ui generic': {'robots': {'robot': {'name': 'r', 'configuration': '" + robot
                              + "'}}}, 'steps': {'lirka.processing.ConstVector': {'name': 'speed', "
                                "'number of vector entries': '1', 'entries': ['0.3']}, "
                                "'lirka.processing.steps.Component': {'name': 'arm', 'component': 'r.arm'}}, "
                                "'connections': [{'source': 'speed.vector', 'target': 'arm.Joint Velocities'}]}")));
  ASSERT_EQ(1u, root()->getDataConnections().size());
  scene()->getElementByFullPath("arm")->setSelected(true);
  // The button for the choice appears in the pane after the selection, so it is looked for anew at
  // each attempt, and hidden ones of former steps are passed over.
  const auto findButton = [&]() -> QPushButton* {
    for (auto* const button : window.findChildren<QPushButton*>())
      if (button->toolTip() == "select a component" && button->isVisible())
        return button;
    return nullptr;
  };
  ASSERT_TRUE(waitWithEvents(findButton));
  QTimer::singleShot(0, [] {
    auto& dialog = dynamic_cast<QDialog&>(*QApplication::activeModalWidget());
    auto* const slots = dialog.findChild<QTreeWidget*>();
    // The tree lists the slots below their robot, so "eye" is searched for at all levels.
    slots->setCurrentItem(slots->findItems("eye", Qt::MatchRecursive).at(0));
    dialog.accept();
  });
  findButton()->click();
  const auto component =
    scene()->getElementByFullPath("arm")->getElement()->getParameterAs<lirka::dev::ComponentParameter>("component");
  EXPECT_EQ("r.eye", component->getStringRepresentation());
  // The sensor has no slot for joint velocities, so the line from "speed" is cut with the choice.
  EXPECT_EQ(0u, root()->getDataConnections().size());
  trigger("Undo");
  EXPECT_EQ("r.arm", component->getStringRepresentation());
  // A single undo has to bring back both the component and the line. With the component alone, the
  // arm would get no speed any more.
  EXPECT_EQ(1u, root()->getDataConnections().size());
}

TEST_F(IdeTest, takesBackTheChoiceOfAnotherDimension)
{
  const auto mapping = boost::dynamic_pointer_cast<Step>(scene()->getElementByFullPath("column")->getElement())
                         ->getParameterAs<ProjectionMappingParameter>("dimension mapping");
  scene()->getElementByFullPath("column")->setSelected(true);
  const auto findBox = [&]() -> QComboBox* {
    for (auto* const box : window.findChildren<QComboBox*>())
      if (box->toolTip() == "what becomes of input dimension 1")
        return box;
    return nullptr;
  };
  ASSERT_TRUE(waitWithEvents(findBox));
  // The box sends this signal when a user chooses an entry, not when a program sets one, so the
  // choice is imitated by sending it. The first entry drops the dimension.
  Q_EMIT findBox()->activated(0);
  EXPECT_TRUE(mapping->getCopy().isDropped(1));
  trigger("Undo");
  EXPECT_FALSE(mapping->getCopy().isDropped(1));
}
