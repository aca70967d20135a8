/*
 * Lets users set up, load, save and run an experiment on the architecture that the Ide shows. The
 * controls write straight into mExperiment; fillForm() and redraw() carry its values the other way
 * after it was replaced or loaded. To tell whether there is something to save, the dialog compares
 * the experiment's configuration with two snapshots: mSavedState, as last saved, and
 * mStateElsewhere, as the dialog itself has adapted it to another architecture since.
 * rememberSaved() sets both and has to follow each creation, loading and saving. Signals of the
 * experiment update the buttons, the trial number and the elements that the panels refer to.
 */
#include "processing/gui/ExperimentDialog.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/UnreadKeys.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/RobotManager.h"
#include "processing/Group.h"
#include "processing/experiment/ActionSequence.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/action/Action.h"
#include "processing/experiment/gui/ActionSequence.h"
#include "processing/experiment/gui/lookUpElements.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"
#include "processing/gui/View.h"
#include "processing/gui/askToSave.h"
#include "processing/gui/completedFileName.h"
#include "ui_ExperimentDialog.h"

#include <QDir>
#include <QFileDialog>
#include <QMessageBox>
#include <QTimer>

namespace lirka::proc::gui
{
namespace
{
constexpr char FILES[] = "Experiment Files (*.json)";

// Asked anew at each use, since the Ide may show another architecture by then.
GroupPtr groupOf(const Ide& ide) { return ide.getArchitectureView()->getScene()->getRootGroup()->getGroup(); }

boost::intrusive_ptr<aux::DirectoryParameter> lastDirectory()
{
  return aux::Singleton<Settings>::getInstance()->getExperimentDialogDirectory();
}
QString pathOfLastDirectory() { return QString::fromStdString(lastDirectory()->getAbsolutePath()); }

/// Misspelt names in a file that users have written would else leave its values out unseen.
void readTellingOfUnreadKeys(experiment::Experiment& experiment, const aux::ConfigurationNode& content)
{
  const aux::UnreadKeys unread;
  experiment.readConfiguration(content);
  // Unread keys end up as warnings in the log and do not make loading fail.
  for (const std::string& text : unread.describe(experiment, experiment.getName(), {}))
    aux::Singleton<aux::Log>::getInstance()->warning(text, "lirka::proc::gui::ExperimentDialog::loadFile");
}
}

// The order counts: the experiment needs the Ide's root group, and both the connected controls and
// redraw() use mExperiment without asking whether it is there. The empty file name is not an
// absolute path, so the first save() asks for a place.
ExperimentDialog::ExperimentDialog(Ide* ide) : mIde(ide), mForm(new Ui::ExperimentDialog)
{
  mForm->setupUi(this);
  createExperiment("TestExperiment", "");
  connectForm();
  auto* const timer = new QTimer(this);
  connect(timer, &QTimer::timeout, this, &ExperimentDialog::timeUpdate);
  timer->start(100);
  QPalette palette = mForm->scrollArea->palette();
  palette.setBrush(backgroundRole(), QColor(Qt::white));
  mForm->scrollArea->setPalette(palette);
  mForm->scrollArea->setAutoFillBackground(true);
  redraw();
}

ExperimentDialog::~ExperimentDialog()
{
  hide(); // Its controls report what was typed when the keyboard leaves them, which needs the experiment.
  // Comes before stopping, so that news of the end does not reach a dialog that is being
  // destroyed.
  disconnect(mExperiment.get(), nullptr, this, nullptr);
  mExperiment->stopExperiment();
}

void ExperimentDialog::connectForm()
{
  connect(mForm->mpNewButton, &QPushButton::clicked, this, &ExperimentDialog::createNewExperiment);
  connect(mForm->saveButton, &QPushButton::clicked, this, &ExperimentDialog::save);
  connect(mForm->loadButton, &QPushButton::clicked, this, &ExperimentDialog::load);
  connect(mForm->saveAsButton, &QPushButton::clicked, this, &ExperimentDialog::saveAs);
  connect(mForm->runButton, &QPushButton::clicked, this, &ExperimentDialog::runExperiment);
  connect(mForm->stopButton, &QPushButton::clicked, this, &ExperimentDialog::stopExperiment);
  connect(mForm->mAddActionSequence, &QPushButton::clicked, this, &ExperimentDialog::addActionSequence);
  connect(mForm->nameEdit, &QLineEdit::editingFinished, this, [this] {
    const QLineEdit& name = *mForm->nameEdit;
    // Text that the code sets counts as unmodified. An empty field that nobody touched thus leaves
    // "TestExperiment" in place, while one that the user has cleared does set an empty name.
    if (!name.text().isEmpty() || name.isModified()) // It has the keyboard first, and is left by the first click.
      mExperiment->setName(name.text().toStdString());
  });
  connect(mForm->repetitionSpinBox, QOverload<int>::of(&QSpinBox::valueChanged), this,
          [this](int count) { mExperiment->setTrialCount(count); });
  connect(mForm->mpRepeat, &QCheckBox::toggled, this, [this](bool isChecked) { mExperiment->setRepeating(isChecked); });
}

// Swaps the experiment and moves the connections over. The former one is disconnected, since
// others may still hold it and its signals would be taken for those of the new one. There is none
// yet at the first call.
void ExperimentDialog::setExperiment(const experiment::ExperimentPtr& experiment)
{
  if (mExperiment)
    disconnect(mExperiment.get(), nullptr, this, nullptr);
  mExperiment = experiment;
  connect(experiment.get(), &experiment::Experiment::experimentRunning, this, &ExperimentDialog::experimentRunning);
  connect(experiment.get(), &experiment::Experiment::trialNumberChanged, this, &ExperimentDialog::trialNumberChanged);
  // Queued, since a whole architecture may come or go.
  connect(experiment.get(), &experiment::Experiment::groupChanged, this, [this] {
    // The flag turns a burst of changes into one look-up: of fifty signals in a row, the first
    // queues the call and the others find the flag set. lookUpElements() clears it, except during
    // a run, when it stays set and keeps further calls from being queued.
    if (!std::exchange(mIsLookUpPostponed, true))
      QMetaObject::invokeMethod(this, &ExperimentDialog::lookUpElements, Qt::QueuedConnection);
  });
}

// Name and file are set before rememberSaved() takes its snapshot, so a fresh experiment counts as
// unchanged and can be closed without a question.
void ExperimentDialog::createExperiment(const std::string& name, const std::string& fileName)
{
  const auto experiment = boost::make_shared<experiment::Experiment>(groupOf(*mIde));
  experiment->postConstructor();
  experiment->setName(name);
  experiment->setFileName(fileName);
  setExperiment(experiment);
  rememberSaved();
}

void ExperimentDialog::createNewExperiment()
{
  if (QMessageBox::question(this, "New experiment?", "Do you want to discard the old experiment and create a new one?",
                            QMessageBox::Ok | QMessageBox::Cancel)
      != QMessageBox::Ok)
    return;
  mExperiment->stopExperiment();
  // The relative file name makes save() ask for a place, as for an experiment without a file.
  createExperiment("new experiment", "new experiment.json");
  fillForm();
  redraw();
  // The new experiment has sent no signal yet, so the buttons and the status are brought in line
  // by hand.
  experimentRunning();
}

/// What the form shows here is no edit of the user.
void ExperimentDialog::fillForm()
{
  // Without the blockers, setting the controls would write back into the experiment, for instance
  // a count cut to what the spin box can hold. The name needs none, since setText() does not send
  // editingFinished.
  const QSignalBlocker repeat(mForm->mpRepeat), count(mForm->repetitionSpinBox);
  mForm->mpRepeat->setChecked(mExperiment->getRepeating());
  mForm->nameEdit->setText(QString::fromStdString(mExperiment->getName()));
  // The count is unsigned and may exceed an int: 3000000000 is shown as 2147483647 instead of
  // turning negative.
  const int trials = static_cast<int>(std::min<unsigned int>(mExperiment->getTrialCount(), INT_MAX));
  // A spin box cuts values to its maximum. With a maximum of 99, a count of 5000 would show as 99,
  // so the maximum is raised first and never lowered.
  mForm->repetitionSpinBox->setMaximum(std::max(trials, mForm->repetitionSpinBox->maximum()));
  mForm->repetitionSpinBox->setValue(trials);
}

void ExperimentDialog::load()
{
  if (!checkSave())
    return;
  const QString fileName = QFileDialog::getOpenFileName(this, "Open Experiment", pathOfLastDirectory(), FILES, nullptr,
                                                        QFileDialog::DontUseNativeDialog);
  if (!fileName.isEmpty())
    loadFile(QDir::cleanPath(fileName)); // Users may type "../experiments".
}

// Either loads the whole file or leaves the experiment as it was and passes the exception on. The
// directory is remembered in both cases, because that happens before the reading.
void ExperimentDialog::loadFile(const QString& fileName)
{
  mExperiment->setGroup(groupOf(*mIde));
  lastDirectory()->setValue(fileName.toStdString(), true);
  // Taken after the group is set and before anything is read, for the way back in case of failure.
  const aux::ConfigurationNode former = getState();
  const KnownContent known(fileName);
  try
  {
    aux::ConfigurationNode content;
    aux::readJsonFile(aux::Path(fileName.toStdString()), content);
    // Checked before the experiment reads anything from the content.
    if (content.count("ActionSequences") == 0) // as in an architecture, which saving would replace
      LIRKA_THROW(aux::MalformedConfigurationTreeException,
                  "The file \"" + fileName.toStdString() + "\" holds no experiment: it has no \"ActionSequences\".");
    readTellingOfUnreadKeys(*mExperiment, content);
    // Keeps the file name that the experiment has after reading, before the path it was really
    // loaded from takes its place. saveFile() decides later which of the two goes into the file.
    mNameInFile = mExperiment->getFileName();
    mExperiment->setFileName(fileName.toStdString());
  }
  catch (...)
  {
    // Reading may have failed halfway. The snapshots stay untouched, so edits that were unsaved
    // before still count as unsaved. The form needs no reset, since fillForm() runs only after
    // success, but the panels do.
    mExperiment->readConfiguration(former);
    redraw();
    throw;
  }
  rememberSaved();
  mKnownContent = known;
  fillForm();
  redraw();
}

// True when the file was written, false when the user backed out of one of the questions or of the
// file dialog.
bool ExperimentDialog::save()
{
  const QString fileName = QString::fromStdString(mExperiment->getFileName());
  if (!QDir::isAbsolutePath(fileName)) // The working directory follows the architectures that are opened.
    return saveAs();
  if (!mKnownContent.mayReplace(this, fileName) || !mayTakeNamesOfOthers(fileName))
    return false;
  saveFile(fileName);
  return true;
}

bool ExperimentDialog::saveAs()
{
  const QString chosen = QFileDialog::getSaveFileName(this, "Save Experiment", pathOfLastDirectory(), FILES);
  const QString fileName = completedFileName(this, chosen, ".json");
  if (fileName.isEmpty())
    return false;
  saveFile(fileName);
  return true;
}

// Writes the experiment and makes the path its own. If writing throws, rememberSaved() is not
// reached, and the changes still count as unsaved.
void ExperimentDialog::saveFile(const QString& path)
{
  const QString fileName = QDir::cleanPath(path); // Users may type "../experiments".
  const std::string name = fileName.toStdString();
  const bool isInPlace = name == mExperiment->getFileName();
  // Saving in place keeps a recorded name that does not exist on this computer. An experiment
  // loaded from /work/a.json that names /lab/a.json still names the latter after saving, unless
  // there is such a file here. Saving under another path always records the new one.
  if (!isInPlace || QFile::exists(QString::fromStdString(mNameInFile)))
    mNameInFile = name;
  mExperiment->setFileName(name);
  aux::ConfigurationNode content;
  mExperiment->writeConfiguration(content);
  content.put("filename", mNameInFile);
  aux::Path(name).createDirectories(); // A colleague may have moved the folder meanwhile.
  aux::writeJsonFile(name, content);
  rememberSaved();
  lookUpElements(); // Those of this architecture have the experiment's own names now.
  mKnownContent = KnownContent(fileName);
  lastDirectory()->setValue(fileName.toStdString(), true);
}

// Written within a CopyingScope, unlike what saveFile() puts on disk. The result serves for
// comparing and for undoing a failed load, so compare it only with states that were made here.
aux::ConfigurationNode ExperimentDialog::getState() const
{
  const aux::Configurable::CopyingScope copying;
  aux::ConfigurationNode state;
  mExperiment->writeConfiguration(state);
  return state;
}

void ExperimentDialog::rememberSaved()
{
  // Nothing has been adapted yet, so both snapshots start out equal. The folder is kept along with
  // them, because getComparableState() needs to know where the paths began at that time.
  mSavedState = mStateElsewhere = getState();
  mSavedFolder = aux::getCurrentArchitectureDirectory().absolutePath();
  mExperiment->adoptArchitecture();
}

// Asks only when the experiment is outside its own architecture and its state differs from the
// saved one. A match with mStateElsewhere does not spare the question, since saving such a state
// would put the adapted names into the file.
bool ExperimentDialog::mayTakeNamesOfOthers(const QString& fileName)
{
  return mExperiment->isInOwnArchitecture() || getState() == mSavedState
         || QMessageBox::question(this, "Replace experiment of another architecture?",
                                  "Another architecture was open when you opened or saved the experiment:\n" + fileName
                                    + "\nIt may name elements now as you have renamed them in the present one. Replace "
                                      "it? \"Save as...\" keeps both.")
              == QMessageBox::Yes;
}

namespace
{
/// As seen from the architecture. While none is chosen, the path is ".".
bool isStoredNearby(const aux::FileParameter& file)
{
  // Files that are read, paths of another mode and parameters without a chosen file do not match,
  // and followArchitecture() leaves them alone.
  return file.getMode() == aux::FileParameter::WRITE && file.getPath(true) != "."
         && file.getPathMode() == aux::FileParameter::PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY;
}
}

// Changes the paths in a copy of the state; the experiment keeps its own.
aux::ConfigurationNode ExperimentDialog::getComparableState() const
{
  aux::ConfigurationNode state = getState();
  // Users of another architecture have changed no path that begins there now.
  aux::startPathsAt(state, mSavedFolder, aux::getCurrentArchitectureDirectory().absolutePath());
  return state;
}

// Two states count as unchanged: the one last saved, and the one that followArchitecture() or
// lookUpElements() left behind without any edit by the user. Anything else is taken for an edit.
bool ExperimentDialog::isUnchanged() const
{
  const aux::ConfigurationNode state = getComparableState();
  return state == mSavedState || state == mStateElsewhere;
}

// Runs the given function, which may change the architecture's file name, and adapts the output
// paths of the actions to it. Whether the experiment is unchanged, whether there is a file and
// which folder is current have to be read before the call, as the function may change all of
// these. Without a file before or after it, the paths are left alone.
void ExperimentDialog::followArchitecture(const std::function<void()>& name)
{
  const auto hasFile = [] { return !aux::getCurrentArchitectureFileName().empty(); };
  const bool isSaved = isUnchanged(), hadFile = hasFile();
  const QDir former = aux::getCurrentArchitectureDirectory();
  name();
  if (!hadFile || !hasFile())
    return;
  // Each matching path is set to how it looks from the former folder: with /a as that folder, the
  // absolute path /a/out/x.csv becomes out/x.csv.
  for (const experiment::ActionSequencePtr& sequence : mExperiment->getActionSequences())
    for (const experiment::action::ActionPtr& action : sequence->getActions())
      for (const aux::ParameterPtr& parameter : action->getParameters())
        if (const auto file = boost::dynamic_pointer_cast<aux::FileParameter>(parameter); file && isStoredNearby(*file))
          file->setValue(former.relativeFilePath(QString::fromStdString(file->getAbsolutePath())).toStdString());
  // The new paths come from the dialog, not from the user, so an experiment that was unchanged
  // stays so. One with unsaved edits keeps its old snapshots and is still asked about.
  if (isSaved)
    mStateElsewhere = getComparableState();
}

// True when the caller may go on and drop the present state. Unchanged experiments pass without a
// question.
bool ExperimentDialog::checkSave()
{
  return isUnchanged()
         || askToSave(this, "There are unsaved changes of the experiment. Do you want to close them?",
                      [this] { return save(); });
}

void ExperimentDialog::addActionSequence()
{
  const auto sequence = boost::make_shared<experiment::ActionSequence>(mExperiment);
  sequence->postConstructor();
  sequence->setName("ActionSequence");
  // The new panel is added alone, as redraw() would build those of the other sequences again.
  mExperiment->addActionSequence(sequence);
  addPanelFor(sequence);
}

void ExperimentDialog::addPanelFor(const experiment::ActionSequencePtr& sequence)
{
  // The layout must hold nothing but widgets: redraw() deletes and experimentRunning() enables
  // what stands behind each of its items.
  mForm->mActionSequences->addWidget(new experiment::gui::ActionSequence(sequence, this));
}

/// Hundreds of panels take seconds, and longer beside former ones or in sight.
void ExperimentDialog::redraw()
{
  QWidget* const panels = mForm->scrollAreaWidgetContents;
  panels->hide();
  // Shows the panels again even if building one of them throws.
  const aux::CallOnScopeExit show([=] { panels->show(); });
  // takeAt() hands over the layout item, which the unique_ptr deletes, but the item does not own
  // its panel, so this is deleted separately. At the end takeAt() gives null and stops the loop.
  while (const std::unique_ptr<QLayoutItem> former{mForm->mActionSequences->takeAt(0)})
    delete former->widget();
  for (const experiment::ActionSequencePtr& sequence : mExperiment->getActionSequences())
  {
    addPanelFor(sequence);
    QCoreApplication::sendPostedEvents(); // Each new control searches through those that wait.
  }
}

/// Keeps the panels, since building those of many trials takes seconds.
void ExperimentDialog::lookUpElements()
{
  // During a run the look-up is put off, and the flag stays set as a reminder. experimentRunning()
  // calls this method again at the end, which clears it.
  mIsLookUpPostponed = mExperiment->isRunning();
  if (mIsLookUpPostponed)
    return;
  // Has to be asked before the look-up, which may change the state. In another architecture, an
  // experiment without edits then gets its adapted state as a second unchanged one. In its own
  // architecture, such changes count as changes to save.
  const bool isOnlyAdapted = !mExperiment->isInOwnArchitecture() && isUnchanged();
  experiment::gui::lookUpElements(*mForm->scrollAreaWidgetContents);
  if (isOnlyAdapted)
    mStateElsewhere = getComparableState();
}

void ExperimentDialog::updateGroup()
{
  // The look-up follows at once here instead of waiting in the queue as after groupChanged.
  mExperiment->setGroup(groupOf(*mIde));
  lookUpElements();
}

namespace
{
std::string describe(const std::string& kind, const experiment::Messages& messages)
{
  return messages.empty() ? "" : "The following " + kind + " occurred:\n\n" + aux::join(messages, "\n") + "\n";
}
}

// Neither errors nor warnings prevent the start: the user decides, and isValid merely chooses the
// icon of the box. The report is empty when both lists are, and the box is left out then.
void ExperimentDialog::runExperiment()
{
  experiment::Messages errors, warnings;
  const bool isValid = mExperiment->checkValidity(errors, warnings);
  const std::string report = describe("errors", errors) + describe("warnings", warnings);
  if (!report.empty())
  {
    QMessageBox box(isValid ? QMessageBox::Warning : QMessageBox::Critical, "Issues with the experiment",
                    "Some parts of the experiment are not set up properly. Start anyway?",
                    QMessageBox::Yes | QMessageBox::No, nullptr, Qt::Dialog | Qt::MSWindowsFixedSizeDialogHint);
    box.setDetailedText(QString::fromStdString(report));
    if (box.exec() == QMessageBox::No)
      return;
  }
  dev::robotManager()->connectRobotsAutomatically(); // as whenever users start an architecture
  mExperiment->startExperiment();
}

// True when nothing runs any more, false when the user wants the experiment to go on.
bool ExperimentDialog::stopExperiment()
{
  if (!mExperiment->isRunning())
    return true;
  if (QMessageBox::warning(this, "Cancel Experiment", "Do you really want to stop this experiment?",
                           QMessageBox::Yes | QMessageBox::No)
      != QMessageBox::Yes)
    return false; // also when it has ended by itself meanwhile: users who say no do not want to close the editor
  mExperiment->stopExperiment();
  return true;
}

/// Looks for itself, since the news may be late: a repeated experiment has started again by then.
void ExperimentDialog::experimentRunning()
{
  const bool isRunning = mExperiment->isRunning();
  QPushButton *const start = mForm->runButton, *const stop = mForm->stopButton;
  // Read before the buttons change, because a button that is disabled loses the keyboard. After a
  // click on the run button, that button has it, and it passes to the stop button, which has been
  // enabled by then as setFocus() requires.
  const bool hasKeyboard = focusWidget() == (isRunning ? start : stop);
  for (QPushButton* button : {start, mForm->loadButton, mForm->mAddActionSequence})
    button->setEnabled(!isRunning);
  stop->setEnabled(isRunning);
  if (hasKeyboard) // else the next keys would change the name of the experiment
    (isRunning ? stop : start)->setFocus();
  // Action sequences cannot be edited during a run.
  for (int i = 0; i < mForm->mActionSequences->count(); ++i)
    mForm->mActionSequences->itemAt(i)->widget()->setEnabled(!isRunning);
  mForm->mStatusText->setText(isRunning ? "Running" : "Stopped");
  lookUpElements(); // Some may have come and gone during the run.
}

/// Looks for itself as well: the news of the last trial may come after the end. A number from then would look as if
/// the experiment had stopped in that trial.
void ExperimentDialog::trialNumberChanged()
{
  QLabel* const trial = mForm->mActualRepetition;
  // What stands behind the number would go to and fro with its digits.
  trial->setMinimumWidth(trial->fontMetrics().horizontalAdvance(mForm->repetitionSpinBox->text()));
  // Trials count from zero, so the first one is shown as 1, and 0 is left to mean that nothing
  // runs.
  trial->setNum(mExperiment->isRunning() ? static_cast<int>(mExperiment->getCurrentTrial()) + 1 : 0);
}

void ExperimentDialog::timeUpdate()
{
  // Shows the time of the global clock, which is not counted from the start of the experiment. The
  // timer from the constructor calls this about ten times a second, whether an experiment runs or
  // not.
  mForm->mTimeLabel->setText(QString::fromStdString(aux::formatDuration(aux::globalClock()->getTime())));
}
}

#include "processing/gui/moc_ExperimentDialog.cpp"
