/*
 * Runs, resets, steps and records the architecture, and keeps the controls in line with it. Clicks
 * merely ask the group or the clock for a change; the flag for a running simulation and the
 * displayed values follow from what these report back, so changes from elsewhere show up as well.
 * Three flags, for running, for enabled controls and for a running experiment, meet in
 * updateControls, which derives the state of most controls from them. Menus and tool bar must be
 * built before followClock and followGroup, since both update the controls at once. Starting,
 * pausing and resetting share one background caller, so that a second request is dropped while the
 * first is under way.
 */
#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/gui/DecimalSpinBox.h"
#include "auxiliaries/gui/Log.h"
#include "devices/Component.h"
#include "devices/RobotManager.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/gui/Group.h"
#include "processing/gui/Ide.h"
#include "processing/gui/RecorderWidget.h"
#include "processing/gui/View.h"
#include "processing/gui/sharedIcon.h"
#include "processing/gui/toggleSimulation.h"

#include <QMenuBar>
#include <QSignalBlocker>
#include <QSlider>
#include <QTimer>
#include <QToolBar>

namespace lirka::proc::gui
{
using lirka::aux::globalClock;
using lirka::aux::LoopMode;

namespace
{
// The values are indexes into the mode box, so they must match the order in which
// buildSimulationControls adds its items.
enum Mode
{
  SIMULATED_TIME = 0,
  REAL_TIME = 1
};

boost::shared_ptr<lirka::aux::Recorder> recorder()
{
  return lirka::aux::Singleton<lirka::aux::Recorder>::getInstance();
}
}

void Ide::buildSimulationMenu()
{
  QMenu* const menu = menuBar()->addMenu("Simulation");
  // The type of the slot is left open because each call passes a different member function. The
  // captures by reference are fine as the lambda does not outlive this method.
  const auto add = [&](const char* name, const char* text, auto slot, const QKeySequence& keys, const char* toolTip) {
    QAction* const action = menu->addAction(sharedIcon(name), text, this, slot, keys);
    action->setToolTip(toolTip);
    return action;
  };
  mpActionStartPauseSimulation = add("start", "Start/Pause simulation", &Ide::startPauseSimulationClicked,
                                     QKeySequence("Space"), "Starts and pauses the simulation.");
  mpActionResetSimulation = add("reset", "Reset simulation", &Ide::resetSimulationClicked, {},
                                "Resets the simulation, i.e., calls reset on the architecture and rewinds the global "
                                "timer.");
  mpThreadsSingleStep = add("singleStep", "Single-step each thread", &Ide::stepThreads, QKeySequence("Ctrl++"),
                            "Execute a single step with each thread");
  menu->addSeparator();
  mpActionRecord = menu->addAction(sharedIcon("record", "recordStop"), "Record");
  mpActionRecord->setToolTip("Record all registered slots.");
  mpActionRecord->setCheckable(true);
  // Unchecking the action from code also ends up in toggleRecorder, which relies on this when a
  // start fails.
  connect(mpActionRecord, &QAction::toggled, this, &Ide::toggleRecorder);
  mpActionSnapshot =
    menu->addAction(QIcon(":/toolbaricons/snapshot.svg"), "Snapshot", this, [] { recorder()->takeSnapshot(); });
  mpActionSnapshot->setToolTip("Takes a snapshot from the registered steps");
  auto* const changes = new QTimer(this); // gathers them, since a file registers its data one by one
  // The interval stays 0 and each start restarts the timer, so 50 changes in one pass of the event
  // loop lead to a single timeout and a single update.
  changes->setSingleShot(true);
  connect(recorder().get(), &lirka::aux::Recorder::recordedDataChanged, changes, QOverload<>::of(&QTimer::start));
  connect(changes, &QTimer::timeout, this, &Ide::recorderDataAddedOrRemoved);
  // Sets the initial state, since no signal tells of data that was registered earlier. It touches
  // just the record and snapshot actions, which exist by now.
  recorderDataAddedOrRemoved();
}

void Ide::buildSimulationControls(QToolBar* bar)
{
  mpSimulationModeComboBox = new QComboBox;
  mpSimulationModeComboBox->addItems({"Simulated Time", "Real Time"});
  mpSimulationModeComboBox->setToolTip("Choose to run the architecture in simulated or real time");
  mpSimulationModeCheckBox = new QCheckBox("batch mode");
  mpSimulationModeCheckBox->setToolTip("Simulate as fast as possible, or as fast as the robots that are in use");
  mpSimulatedTimeStepSlider = new QSlider(Qt::Horizontal);
  // Covers the same span as the spin box: 10 / 100 = 0.1 ms up to 10000 / 100 = 100 ms. A single
  // step of 100 is thus 1 ms.
  mpSimulatedTimeStepSlider->setRange(10, 10000); // hundredths of a millisecond
  mpSimulatedTimeStepSlider->setSingleStep(100);
  mpSimulatedTimeStepSlider->setFixedWidth(100);
  mpSimulatedTimeStepSpinBox = new lirka::aux::gui::DecimalSpinBox;
  mpSimulatedTimeStepSpinBox->setToolTip("Euler step size when choosing simulated time");
  mpSimulatedTimeStepSpinBox->setRange(0.1, 100);
  mpSimulatedTimeStepSpinBox->setDecimals(1);
  mpSimulatedTimeStepSpinBox->setSuffix("ms");
  lirka::proc::aux::gui::ignoreAccidentalInput(mpSimulatedTimeStepSpinBox);
  // The list type is spelled out because the pointers have different types, from which none could
  // be deduced.
  for (QWidget* control : std::initializer_list<QWidget*>{mpSimulationModeComboBox, mpSimulationModeCheckBox,
                                                          mpSimulatedTimeStepSlider, mpSimulatedTimeStepSpinBox})
    bar->addWidget(control);
  // Reached when users choose a mode. updateControls blocks the signal when it sets the index, so
  // showing a mode does not count as a change of the architecture.
  connect(mpSimulationModeComboBox, QOverload<int>::of(&QComboBox::currentIndexChanged), this, [this](int mode) {
    mGroup->getGroup()->setLoopMode(mode == SIMULATED_TIME ? LoopMode::FakeDT : LoopMode::RealDT);
    architectureChanged();
  });
  connect(mpSimulationModeCheckBox, &QCheckBox::toggled, [](bool isOn) { globalClock()->setBatchMode(isOn); });
  // The slider does not set the time step itself but goes through the spin box. At 1234 the box
  // gets 12.34 and keeps 12.3, which setTimeStep passes on; the clock then reports it and the
  // slider moves to 1230. Moves too small to change the rounded value set nothing.
  connect(mpSimulatedTimeStepSlider, &QSlider::valueChanged, mpSimulatedTimeStepSpinBox,
          [this](int value) { mpSimulatedTimeStepSpinBox->setValue(value / 100.); }); // which rounds to what it shows
  connect(mpSimulatedTimeStepSpinBox, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, &Ide::setTimeStep);
}

void Ide::setTimeStep(double milliseconds)
{
  // The group wants seconds: 12.3 ms become 0.0123.
  mGroup->getGroup()->setSimulationTimeStep(unit::Time::from_value(milliseconds * 0.001)); // which the clock announces
  architectureChanged();
}

// Connects first and reads the clock afterwards, so a change in between is not missed. The relay
// keeps the connections, as the signals of the clock are not Qt signals that would end with the
// window.
void Ide::followClock()
{
  const auto clock = globalClock();
  const auto update = mRelay.latest([this] { updateControls(); });
  mRelay.keep(clock->connectToLoopModeChangedSignal(update));
  mRelay.keep(clock->connectToSimulationStepSizeChangedSignal(update));
  mRelay.keep(clock->connectToCurMinTauChangedSignal(mRelay.latest([this] { updateTimeStepSpinBoxColor(); })));
  updateControls();
}

// Has to run again for each new group, since the connections belong to the one that the window has
// now. As there, the signals are connected before the current state is read.
void Ide::followGroup()
{
  const proc::Group* const group = mGroup->getGroup().get();
  connect(group, &proc::Group::triggerStarted, this, [this] { setRunning(true); });
  connect(group, &proc::Group::allTriggersStopped, this, [this] { setRunning(false); });
  connect(group, &proc::Group::setSimulationControlsEnabled, this, &Ide::setSimulationControlsEnabled);
  // Direct, so the wrapper made by the relay runs at once in the emitting thread. A queued
  // connection would post one event for each emission, which adds up when states change often.
  connect(group, &proc::Group::triggerableStateCountsChanged, this,
          mRelay.latest([this] { triggerableStateCountsChanged(); }), Qt::DirectConnection);
  mAreControlsEnabled = true; // A reset of the former group may have disabled them, and cannot tell of its end.
  // Also applies the flag set just above, since setRunning ends in updateControls.
  setRunning(mGroup->getGroup()->isAnyTriggerRunning());
  triggerableStateCountsChanged();
}

// Starting and stopping

void Ide::startPauseSimulationClicked()
{
  if (mSimulationCaller && mSimulationCaller->isRunning()) // A start and a stop never overlap.
    return;
  if (!mSimulationRunning) // First, since steps complain when they start without their robots.
    lirka::dev::robotManager()->connectRobotsAutomatically();
  // The running flag is passed but not flipped here. It changes when the group reports that a
  // trigger has started or that all have stopped.
  mSimulationCaller = toggleSimulation(mGroup->getGroup(), mSimulationRunning);
}

// Dropped while a start, a stop or another reset is under way, and the log is left alone then. The
// lambda holds the group of the click instead of asking the window for it later, so the restart
// stays with that group even if another is loaded meanwhile.
void Ide::resetSimulationClicked()
{
  if (mSimulationCaller && mSimulationCaller->isRunning())
    return;
  mpLog->outdateAllMessages();
  // Which begins only after the longest step has ended, so never on the GUI thread
  mSimulationCaller =
    boost::make_shared<lirka::aux::CallFunctionInThread>([group = mGroup->getGroup()] { group->restart(); });
  mSimulationCaller->start();
}

void Ide::stepThreads() { mGroup->getGroup()->stepTriggers(); }

// Brakes before it looks for an experiment, so the robots do not have to wait for the experiment
// to stop. Without a running one, that first call is all there is to do.
void Ide::brakeAllRobots()
{
  lirka::dev::Component::startBrakingAllComponentsSlowly();
  experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  if (!experiment || !experiment->isRunning())
    return;
  experiment->stopExperiment();
  lirka::dev::Component::startBrakingAllComponentsSlowly(); // That reset may just have been under way.
}

void Ide::setRunning(bool isRunning)
{
  mSimulationRunning = isRunning;
  mpActionStartPauseSimulation->setIcon(sharedIcon(isRunning ? "pause" : "start"));
  updateControls();
}

void Ide::setSimulationControlsEnabled(bool isEnabled)
{
  mAreControlsEnabled = isEnabled;
  updateControls();
}

// The flag has to be set first, because the two updates at the end read it. Saving and loading are
// locked directly here; starting, resetting, undo and redo are locked through updateControls.
void Ide::experimentRunningChanged(bool isRunning)
{
  mIsExperimentRunning = isRunning;
  for (QAction* action : {mpActionSave, mpActionSaveAs, mpActionLoad, mpRecentFiles})
    action->setEnabled(!isRunning);
  mpRecorderWidget->setEnabled(!isRunning); // Each trial is a recording.
  const experiment::Experiment* const experiment = experiment::supervisor()->getExperiment();
  // Checked at the end of an experiment, not at its start, so the architecture is marked at most
  // once for each run.
  if (!isRunning && experiment && experiment->hasChangedArchitecture())
    architectureChanged();
  recorderDataAddedOrRemoved();
  updateControls();
}

/// Shows the state of the simulation and of the clock, from wherever they have changed.
void Ide::updateControls()
{
  const bool isEnabled = mAreControlsEnabled && !mIsExperimentRunning;
  const unsigned int loopMode = globalClock()->getLoopMode();
  const bool isSimulated = loopMode == LoopMode::FakeDT || loopMode == LoopMode::Simulated;
  const double step = globalClock()->getSimulationStepSize().value() * 1000;
  // Block signals until the method returns. Otherwise showing a value would act like input: it
  // would set the loop mode or time step again and mark the architecture as changed.
  const QSignalBlocker modes(mpSimulationModeComboBox), slider(mpSimulatedTimeStepSlider),
    box(mpSimulatedTimeStepSpinBox);
  mpSimulationModeComboBox->setCurrentIndex(isSimulated ? SIMULATED_TIME : REAL_TIME);
  // A step of 0.0123 s is 12.3 ms and gives 1230. Rounding matters, as the product may lie just
  // below the whole number. Steps beyond 100 ms leave the slider at its right end.
  mpSimulatedTimeStepSlider->setValue(qRound(step * 100));
  if (mpSimulatedTimeStepSpinBox->textFromValue(mpSimulatedTimeStepSpinBox->value())
      != mpSimulatedTimeStepSpinBox->textFromValue(step)) // else users could not go on typing after "12"
    mpSimulatedTimeStepSpinBox->setValue(step);
  // Mode and step depend on the simulation being paused, not on the enabled flag, and the step
  // also on simulated time.
  mpSimulationModeComboBox->setEnabled(!mSimulationRunning);
  mpSimulatedTimeStepSlider->setEnabled(!mSimulationRunning && isSimulated);
  mpSimulatedTimeStepSpinBox->setEnabled(!mSimulationRunning && isSimulated);
  // Narrower than the check for simulated time above: the other simulated loop mode shows the same
  // entry in the box but does not allow single steps.
  mpThreadsSingleStep->setEnabled(isEnabled && !mSimulationRunning && loopMode == LoopMode::FakeDT);
  for (QAction* action : {mpActionStartPauseSimulation, mpActionResetSimulation, mpActionUndo, mpActionRedo})
    action->setEnabled(isEnabled);
  // Comes last, since it compares against the value that the spin box has just received.
  updateTimeStepSpinBoxColor();
}

/// Fields get wrong when the step is longer than their time constants.
void Ide::updateTimeStepSpinBoxColor()
{
  // Compared in the milliseconds of the spin box: with a smallest tau of 10, a step of 12.3 turns
  // red, while exactly 10 does not.
  const bool isTooLong = globalClock()->getCurrentMinTau() < mpSimulatedTimeStepSpinBox->value();
  mpSimulatedTimeStepSpinBox->setStyleSheet(isTooLong ? "color: rgb(255,0,0); " : "");
}

void Ide::triggerableStateCountsChanged()
{
  // A count of 0 clears the picture and hides the number, so nothing is shown as long as all is
  // well.
  const auto show = [](QLabel* picture, QLabel* number, const QIcon& icon, unsigned int count) {
    picture->setPixmap(count > 0 ? icon.pixmap(16, 16) : QPixmap());
    number->setVisible(count > 0);
    number->setText(QString::number(count));
  };
  const GroupPtr group = mGroup->getGroup();
  show(mpWarningStateIcon, mpWarningStateCount, mWarningIcon, group->getTriggerablesInWarningStateCount());
  show(mpErrorStateIcon, mpErrorStateCount, mErrorIcon, group->getTriggerablesInErrorStateCount());
}

// Recording

void Ide::toggleRecorder(bool isRecording)
{
  mpRecorderWidget->setEnabled(!isRecording);
  if (!isRecording)
  {
    // Stopped before the recordings are named, and the recorder widget is enabled again before
    // either.
    recorder()->stop();
    recorderDataAddedOrRemoved();    // Users may have deleted meanwhile what was recorded.
    return mGroup->nameRecordings(); // Users may have saved it under another name meanwhile.
  }
  try
  {
    recorder()->start();
  }
  catch (...)
  {
    // Emits toggled, so this method runs again with false before the exception goes on: it enables
    // the widget, stops the recorder and updates the actions.
    mpActionRecord->setChecked(false); // Users must not rely on it.
    throw;
  }
}

void Ide::recorderDataAddedOrRemoved()
{
  const bool hasData = recorder()->hasDataToRecord() && !mIsExperimentRunning;
  // A checked action stays enabled even without data, or a recording whose data was deleted could
  // not be stopped. Once it is unchecked, the call in toggleRecorder disables it.
  mpActionRecord->setEnabled(hasData || mpActionRecord->isChecked());
  mpActionSnapshot->setEnabled(hasData);
}
}
