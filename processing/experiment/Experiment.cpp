#include "processing/experiment/Experiment.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/FileLog.h"
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LoopFunctionInThread.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/describeCurrentException.h"
#include "auxiliaries/lockedValue.h"
#include "processing/Announcement.h"
#include "processing/DataRole.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"
#include "processing/experiment/ActionSequence.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/action/Action.h"
#include "processing/keepParameterLinks.h"
#include "processing/sources/GrabberBase.h"

#include <QThread>
#include <algorithm>
#include <future>
#include <shared_mutex>

namespace lirka::proc::experiment
{
void Experiment::ResetType::construct(aux::EnumBase& table)
{
  table.def({None, "None", "", "The architecture is left in the state it had at the end of the trial."});
  table.def({Reset, "Reset", "", "The architecture is reset after reaching the end of the trial."});
  table.def({Reload, "Reload", "", "The architecture is reloaded after reaching the end of the trial."});
}

void Experiment::CompareMethod::construct(aux::EnumBase& table)
{
  table.def({Greater, ">"});
  table.def({Less, "<"});
  table.def({Equal, "="});
}

namespace
{
boost::shared_ptr<aux::Log> processLog() { return aux::Singleton<aux::Log>::getInstance(); }
boost::shared_ptr<aux::Recorder> recorder() { return aux::Singleton<aux::Recorder>::getInstance(); }

/// Ends the present cycle of the experiment's thread when another one stops the experiment, and now waits for it. What
/// is left to be done at the end of the trial is then up to that one.
struct Interruption
{};

/// Interruptions go on.
void logCurrentException()
try
{
  throw;
}
catch (const Interruption&)
{
  throw;
}
catch (...)
{
  processLog()->error("An action or condition of the experiment has failed: " + aux::describeCurrentException(),
                      "Experiment");
}

bool isSimulated() { return aux::globalClock()->getLoopMode() == aux::LoopMode::FakeDT; }

bool isWithinCycle()
{
  const std::shared_lock<std::shared_timed_mutex> pause(aux::globalClock()->getCycleMutex(), std::try_to_lock);
  return !pause.owns_lock();
}

/// Whether what leads to a step keeps it from computing, and not only what is missing there.
bool refusesData(const ConstElementPtr& element)
{
  const auto* step = dynamic_cast<const Step*>(element.get());
  const auto invalid = step ? step->getInvalidInputNames() : std::vector<std::string>();
  return std::any_of(invalid.begin(), invalid.end(), [&](const std::string& input) {
    return step->hasSlot(DataRole::INPUT, input) && step->getInput(input);
  });
}

/// By the clock, after the last trial of any experiment: users may load another one for the same architecture.
std::atomic<double> timeOfReset{0};
}

Experiment::Experiment(const GroupPtr& group)
  : mFileName(new aux::StringParameter(this, "filename", "")),
    mTrialCount(new aux::UIntParameter(this, "repetitions", 1)),
    mActionSequences(new aux::ObjectListParameterTemplate<ActionSequence>(this, "ActionSequences", {})),
    mIsRepeating(new aux::BoolParameter(this, "repeat", false)),
    mTriggerStarter(new aux::CallFunctionInThread([this] {
      std::exchange(mGoOn, [] {})();
      mGroup->startTriggers(false);
    })),
    mLoop(new aux::LoopFunctionInThread([this](unit::Time) { step(); }))
{
  mLoop->allowMissedSteps(); // It resets the architecture between trials, which may take long.
  setGroup(group);
  supervisor()->setExperiment(this);
}

Experiment::~Experiment()
{
  stopExperiment();
  mTriggerStarter->stop();
}

void Experiment::setGroup(const GroupPtr& group)
{
  if (group == mGroup)
    return;
  stopExperiment();
  mTriggerStarter->wait();
  mNameConnections = std::make_unique<QObject>();
  mGroupConnections.clear();
  mGroup = group;
  if (group)
    follow(group);
}

/// Sequences name elements in nested groups too.
void Experiment::follow(const GroupPtr& group)
{
  connect(group.get(), &Group::stepNameChanged, mNameConnections.get(), [this] { Q_EMIT groupChanged(); });
  mGroupConnections.emplace_back(group->connectToElementRemovedSignal([this](const auto&) { announceChange(); }));
  mGroupConnections.emplace_back(group->connectToNewElementAddedSignal([this](const ElementPtr& element) {
    if (const auto inner = boost::dynamic_pointer_cast<Group>(element))
      follow(inner);
    announceChange();
  }));
  const auto followName = [this](const aux::ParameterPtr& parameter) {
    mGroupConnections.emplace_back(parameter->connectToNameChangedSignal([this](const auto&...) { announceChange(); }));
  };
  mGroupConnections.emplace_back(group->connectToCustomParameterAddedSignal(followName));
  for (const aux::ParameterPtr& parameter : group->getCustomParameters())
    followName(parameter);
  for (const GroupPtr& inner : group->findAll<Group>())
    follow(inner);
}

void Experiment::announceChange()
{
  if (!mIsRunning)
    Q_EMIT groupChanged();
}

void Experiment::adoptArchitecture()
{
  mOwnGroup = mGroup;
  mOwnArchitecture = aux::getCurrentArchitectureFileName();
}

bool Experiment::isInOwnArchitecture() const
{
  return mOwnArchitecture.empty() ? mGroup == mOwnGroup.lock()
                                  : mOwnArchitecture == aux::getCurrentArchitectureFileName();
}

std::vector<std::string> Experiment::getGroupSteps() const
{
  std::vector<std::string> paths;
  const auto isConnectable = [](const ConstElementPtr& element) {
    return dynamic_cast<const Connectable*>(element.get()) != nullptr;
  };
  if (mGroup)
    for (const GroupPath& path : mGroup->listElementPaths(isConnectable, GroupPath()))
      paths.push_back(path.toString());
  return paths;
}

unsigned int Experiment::getTrialCount() const { return aux::lockedValue(mTrialCount); }
bool Experiment::getRepeating() const { return aux::lockedValue(mIsRepeating); }

// The run of all trials

void Experiment::startExperiment()
{
  if (mIsRunning)
    return;
  mLoop->stop(); // The last cycle of the former run may still be going on.
  saveGroupState();
  mHasChangedArchitecture = false;
  mRefusing.clear();
  const std::string activity = describeActivity();
  beginRun();
  if (!mIsRunning)
    return;
  if (!activity.empty())
    processLog()->warning("The architecture " + activity + ". The first trial begins in its present state.",
                          "Experiment");
  mLoop->start();
}

/// What lets the first trial begin unlike the others; mostly nothing.
std::string Experiment::describeActivity() const
{
  const double time = aux::globalClock()->getTime().value();
  if (mGroup->isAnyTriggerRunning()) // such as after a run that was stopped during a trial
    return "is running already";
  return time == 0 || time == timeOfReset ? "" : "has run since it was last reset";
}

void Experiment::beginRun()
{
  if (recorder()->isRunning())
  {
    recorder()->stopAllRecordings();
    recorder()->stop();
    processLog()->warning("Stopped previously running Recordings. Restarting recordings for experiment ...",
                          "lirka::proc::experiment::Experiment::startExperiment");
  }
  installLog();
  if (getTrialCount() == 0)
    return;
  try
  {
    callWhereLinksFollow([this] { preExperiment(); });
    const std::string timeStamp = recorder()->getTimeStamp();
    processLog()->message("New experiment started. Timestamp: " + timeStamp, "Experiment");
    // One experiment can run in many, and all write into the same log.
    if (const std::string file = aux::getCurrentArchitectureFileName(); !file.empty())
      processLog()->message("Architecture: " + file, "Experiment");
    prepareRecordings(timeStamp);
  }
  catch (...)
  {
    mOwnValues.clear(); // Else files would go on holding these in place of what users set next.
    removeLog();
    throw;
  }
  mCurrentTrial = 0;
  aux::globalClock()->getCycleGate().setGuarded(true);
  mIsRunning = true;
  Q_EMIT experimentRunning(true);
}

void Experiment::prepareRecordings(const std::string& timeStamp)
{
  // The name is one folder of the recordings, never a way out of them.
  mRecordName = aux::replaceAll(aux::replaceAll(copyOfName(), "/", "_"), "\\", "_") + "_" + timeStamp;
  if (recorder()->hasDataToRecord())
    mRecordName = recorder()->createFolder(mRecordName);
}

void Experiment::stopExperiment()
{
  if (!mLoop->isCurrentThread())
    mLoop->stop();
  closeRun();
  if (mLoop->isCurrentThread())
    mLoop->requestStop(); // Only now, or it would seem to be interrupted.
  goOnAfterReset();
}

void Experiment::step()
try
{
  stepUnlessInterrupted();
}
catch (const Interruption&)
{}

void Experiment::stepUnlessInterrupted()
try
{
  if (mTrialIsRunning)
    executeActionSequences();
  else if (hasMoreTrials())
    startTrial();
  else
    endRun();
}
catch (...)
{
  logCurrentException();
  stopExperiment();
}

void Experiment::endRun()
{
  const bool isRepeated = getRepeating() && !mLoop->stopRequested();
  if (!isRepeated)
  {
    goOnAfterReset();
    mTriggerStarter->wait();
  }
  closeRun();
  if (isRepeated)
    beginRun();
  if (!mIsRunning)
    mLoop->requestStop();
}

/// Whoever stops the experiment gets here after the loop, which may have done all of it.
void Experiment::closeRun()
{
  if (!mIsRunning)
    return;
  aux::globalClock()->getCycleGate().setGuarded(false);
  recorder()->stop();
  ++mCurrentTrial;
  try
  {
    finishTrial();
  }
  catch (...)
  {
    logCurrentException();
  }
  mOwnValues.clear();
  mTrialIsRunning = false;
  mIsRunning = false;
  mCurrentTrial = 0;
  Q_EMIT trialNumberChanged(0);
  Q_EMIT experimentRunning(false);
  processLog()->message("Experiment stopped. Timestamp: " + recorder()->getTimeStamp(), "Experiment");
  removeLog();
}

// Trials

void Experiment::startTrial()
{
  aux::globalClock()->reset();
  aux::globalClock()->start();
  mTrialIsRunning = true;
  callDuringTrial(&ActionSequence::prepareTrial);
  if (!mTrialIsRunning)
    return;
  awaitSteps();
  aux::globalClock()->reset(); // The wait is no part of the trial.
  Q_EMIT trialNumberChanged(static_cast<int>(getCurrentTrial()));
  recorder()->setSubfolder(mRecordName + "/Trial_" + std::to_string(getCurrentTrial()));
  recorder()->start();
  // For a simulation that goes on, whose last cycle belongs to the last trial. The first one is still to be looked at.
  aux::globalClock()->getCycleGate().open();
  startAllTriggers();
}

/// Steps follow their parameters in the thread that made them, which may be busy drawing: without a wait, the first
/// moments of a trial would depend on that.
void Experiment::awaitSteps()
{
  callWhereLinksFollow([] {});
}

void Experiment::callWhereLinksFollow(const std::function<void()>& function)
{
  const auto callAsAWhole = [function] {
    const Announcement whole; // Inputs that do not fit together until all parameters are set are no news.
    function();
  };
  if (mGroup->thread() == QThread::currentThread())
    return callAsAWhole();
  const auto isTaken = std::make_shared<std::atomic<bool>>(false);
  const auto task = std::make_shared<std::packaged_task<void()>>(callAsAWhole);
  std::future<void> hasFollowed = task->get_future();
  const auto call = [=] { isTaken->exchange(true) ? void() : (*task)(); };
  QMetaObject::invokeMethod(mGroup.get(), call, Qt::QueuedConnection);
  while (hasFollowed.wait_for(std::chrono::milliseconds(10)) != std::future_status::ready)
    if (mLoop->stopRequested() && !isTaken->exchange(true))
      throw Interruption();
  hasFollowed.get();
}

void Experiment::changeForTrial(const aux::ParameterPtr& parameter, const std::function<void()>& change)
{
  mSideEffects.noteThoseOf(change, parameter, mGroup);
}

void Experiment::startAllTriggers()
{
  mIsPaused = false;
  mTriggerStarter->start();
}

bool Experiment::isStartingTriggers() const { return mTriggerStarter->isRunning(); }

/// Simulated time waits after each cycle until the sequences have had their turn: batch mode would run far ahead.
void Experiment::executeActionSequences()
{
  if (isSimulated() && isStartingTriggers())
    return; // Conditions on data do not hold until then, and would miss the first cycles.
  aux::CycleGate& gate = aux::globalClock()->getCycleGate();
  bool isHeld = true;
  while (isHeld && mTrialIsRunning && !mLoop->stopRequested())
  {
    isHeld = isSimulated() && gate.awaitArrival(std::chrono::milliseconds(50));
    if (!isHeld && isWithinCycle())
      return; // Large fields take their time.
    mTimeOfTurn = aux::globalClock()->getTime();
    callDuringTrial([&](ActionSequence& sequence) {
      if (sequence.run() && isHeld)
        awaitSteps(); // The next one may wait for what this one has changed.
    });
    if (isHeld && mTrialIsRunning)
      gate.open();
  }
}

void Experiment::callDuringTrial(const std::function<void(ActionSequence&)>& function)
{
  for (const ActionSequencePtr& sequence : getActionSequences())
    if (mTrialIsRunning) // until one of them has ended the trial
      function(*sequence);
}

void Experiment::stopTrial(unsigned int resetType, bool stopTriggers)
{
  if (!mTrialIsRunning)
    return;
  mTriggerStarter->wait(); // Else it might start triggers after they have been stopped.
  if (stopTriggers)
  {
    mGroup->stopTriggers(true);
    aux::globalClock()->stop();
  }
  recorder()->stop();
  LIRKA_ASSERT(resetType != ResetType::Wait
               && "The reset type Wait (value 1) is not supported anymore. Please fix your configuration file.");
  ++mCurrentTrial;
  mDueReset = resetType;
  finishTrial();
  mTrialIsRunning = false;
}

/// After an interruption, all of it is done anew.
void Experiment::finishTrial()
{
  aux::FirstFailure failure;
  failure.attempt([this] {
    callWhereLinksFollow([this] {
      if (mTrialIsRunning) // else the steps have what they get between trials
        tellOfRefusedData();
      postExperiment();
    });
  });
  if (mDueReset != ResetType::None) // Steps begin anew with what their parameters say now.
    resetGroup(mDueReset == ResetType::Reload);
  mDueReset = ResetType::None;
  failure.rethrow();
}

/// Red lines tell nobody who lets it train overnight that its pictures have another size than the steps expect.
void Experiment::tellOfRefusedData()
{
  std::string names;
  for (const GroupPath& path : mGroup->listElementPaths(&refusesData, GroupPath()))
    if (mRefusing.insert(path.toString()).second)
      names += (names.empty() ? "\"" : ", \"") + path.toString() + "\"";
  if (!names.empty())
    processLog()->warning("These steps did not compute at the end of trial " + std::to_string(getCurrentTrial() - 1)
                            + ", since they cannot use what leads to them: " + names + ".",
                          "Experiment");
}

void Experiment::resetGroup(bool isReloaded)
{
  if (mGroup->isAnyTriggerRunning())
  {
    mGoOn = mGroup->pause();
    mIsPaused = true;
  }
  awaitSteps();
  if (isReloaded)
    resetGroupState();
  // Signals over time begin at what the clock shows.
  mIsPaused ? mGroup->restart() : mGroup->reset();
  timeOfReset = aux::globalClock()->getTime().value();
}

void Experiment::goOnAfterReset()
{
  if (mIsPaused)
    startAllTriggers();
}

void Experiment::preExperiment()
{
  for (const ActionSequencePtr& sequence : getActionSequences())
    sequence->preExperiment();
}

void Experiment::postExperiment()
{
  aux::FirstFailure failure; // The others still have values to restore.
  failure.attempt([this] { mOwnValues.giveBackCounts(); });
  for (const ActionSequencePtr& sequence : getActionSequences())
    failure.attempt([&] { sequence->postExperiment(); });
  failure.attempt([this] { mSideEffects.takeBack(mGroup); });
  failure.rethrow();
}

// The architecture as it was before the first trial

namespace
{
std::set<std::string> listChangedParameters(const ElementPtr& element)
{
  std::set<std::string> changed;
  for (const std::string& path : element->listAllParameters())
    if (element->getParameter(path)->isChanged())
      changed.insert(path);
  return changed;
}

void markOnly(const ElementPtr& element, const std::set<std::string>& changed)
{
  if (changed.empty()) // as in most of many thousand steps, which the window waits for
    return element->resetChangedStates(false);
  for (const std::string& path : element->listAllParameters())
    if (changed.count(path) == 0)
      element->getParameter(path)->setChangedFlag(false);
}

aux::ConfigurationNode configurationOf(const ElementPtr& element)
{
  const aux::Configurable::CopyingScope copying; // The user's changes are still in no file.
  aux::ConfigurationNode configuration;
  element->writeConfiguration(configuration);
  return configuration;
}

/// Grabbers record with what reading would replace. All others are read in any case, which makes them forget what they
/// have learned.
bool isRecordingAsBefore(const ElementPtr& element, const aux::ConfigurationNode& configuration)
{
  return dynamic_cast<const sources::GrabberBase*>(element.get()) && configurationOf(element) == configuration;
}
}

void Experiment::saveGroupState()
{
  LIRKA_ASSERT(mGroup);
  mSavedGroupState.clear();
  mSavedData.clear();
  mGroup->writeData(mSavedData);
  mSavedGroupParameters.clear();
  saveParametersOf(mGroup);
  const auto isNoGroup = [](const ConstElementPtr& element) {
    return dynamic_cast<const Group*>(element.get()) == nullptr;
  };
  for (const GroupPath& path : mGroup->listElementPaths(isNoGroup, GroupPath()))
  {
    const ElementPtr element = mGroup->getElement(path);
    mSavedGroupState[path.toString()] = {configurationOf(element), listChangedParameters(element)};
  }
  mSavedNames.clear();
  for (const GroupPath& path : mGroup->listAllElementPaths(GroupPath()))
    mSavedNames.emplace_back(mGroup->getElement(path), mGroup->getElement(path)->getName());
}

/// A group's configuration would make all that it holds anew.
void Experiment::saveParametersOf(const GroupPtr& group)
{
  for (const aux::ParameterPtr& parameter : group->getCustomParameters())
    mSavedGroupParameters[parameter] = makeCopyOf(parameter);
  for (const GroupPtr& inner : group->findAll<Group>())
    saveParametersOf(inner);
}

/// All else is found by them. Those that something else has got meanwhile stay there.
void Experiment::giveBackNames()
{
  for (const auto& [saved, name] : mSavedNames)
  {
    const ElementPtr element = saved.lock();
    const GroupPtr group = element ? element->getGroup() : nullptr;
    if (!group || group->hasConnector(element->getName()) || group->nameExists(name))
      continue;
    mNamesOfUsers.emplace_back(element, element->getName());
    element->setName(name);
  }
}

void Experiment::resetGroupState()
{
  mHasChangedArchitecture = false;
  std::vector<std::pair<ElementPtr, std::set<std::string>>> reloaded;
  const aux::Configurable::CopyingScope copying; // back, so that users have nothing to save
  callWhereLinksFollow([this] { giveBackNames(); });
  keepParameterLinks(mGroup, [&] {
    for (const auto& [path, saved] : mSavedGroupState)
      if (mGroup->nameExists(GroupPath(path)))
      {
        const ElementPtr element = mGroup->getElement(GroupPath(path));
        if (!isRecordingAsBefore(element, saved.configuration))
          element->readConfiguration(saved.configuration);
        reloaded.emplace_back(element, saved.changedParameters);
      }
  });
  callWhereLinksFollow([this] {
    for (const auto& [parameter, value] : mSavedGroupParameters)
      giveBack(parameter, value);
  });
  // Only now, since steps forget what they have learned, and mark parameters, when they follow what was read.
  callWhereLinksFollow([&] {
    mGroup->readData(mSavedData);
    for (const auto& [element, changed] : reloaded)
      markOnly(element, changed);
    for (const auto& [element, name] : std::exchange(mNamesOfUsers, {})) // by which Ctrl+Z looks for lines and steps
      element->setName(name);
    keepReloadedValues();
  });
}

void Experiment::keepReloadedValues()
{
  mOwnValues.clear();
  for (const ActionSequencePtr& sequence : getActionSequences())
    for (const action::ActionPtr& action : sequence->getActions())
      action->architectureReloaded();
}

// The sequences

bool Experiment::checkValidity(Messages& errors, Messages& warnings) const
{
  errors.clear();
  warnings.clear();
  bool isValid = true;
  for (const ActionSequencePtr& sequence : getActionSequences())
    isValid = sequence->checkValidity(errors, warnings) && isValid;
  if (!recorder()->isRunning())
    return isValid;
  errors.push_back("Please stop recording data manually first.");
  return false;
}

std::vector<ActionSequencePtr> Experiment::getActionSequences() const { return mActionSequences->getValue(); }

void Experiment::addActionSequence(const ActionSequencePtr& sequence) { mActionSequences->pushBack(sequence); }

void Experiment::removeActionSequence(const ActionSequencePtr& sequence)
{
  const std::vector<ActionSequencePtr> sequences = getActionSequences();
  const auto position = std::find(sequences.begin(), sequences.end(), sequence);
  if (position != sequences.end())
    mActionSequences->removeObject(position - sequences.begin());
}

void Experiment::configurationLoaded()
{
  NamedConfigurable::configurationLoaded();
  const auto self = boost::dynamic_pointer_cast<Experiment>(shared_from_this());
  for (const ActionSequencePtr& sequence : getActionSequences())
    sequence->setExperiment(self);
}

// The log of a run

void Experiment::installLog()
{
  removeLog();
  const std::string fileName = aux::lockedValue(mFileName);
  mLog = boost::make_shared<aux::FileLog>(fileName.substr(0, fileName.rfind('.')) + ".log", false);
  processLog()->addLoggerAtFront(mLog, boost::make_shared<aux::logFilter::All>());
}

void Experiment::removeLog()
{
  if (mLog)
    processLog()->removeLogger(mLog);
}
}

#include "moc_Experiment.cpp"
