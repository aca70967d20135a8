// Starting, stopping and stepping an architecture, the states of its elements, and its pace.
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/lockedValue.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/TriggerStepper.h"
#include "processing/computeTogether.h"

#include <QCoreApplication>
#include <iostream>

namespace lirka::proc
{
namespace
{
bool isAnyRunning(const std::vector<LoopedTriggerPtr>& triggers)
{
  return std::any_of(triggers.begin(), triggers.end(),
                     [](const LoopedTriggerPtr& trigger) { return trigger->isRunning(); });
}
}

std::vector<LoopedTriggerPtr> Group::listLoopedTriggers(bool recursive) const
{
  std::vector<LoopedTriggerPtr> triggers = findAll<LoopedTrigger>();
  if (recursive)
    for (const GroupPtr& group : findAll<Group>())
      for (const LoopedTriggerPtr& trigger : group->listLoopedTriggers(true))
        triggers.push_back(trigger);
  return triggers;
}

std::vector<LoopedTriggerPtr> Group::listRunningTriggers(Element& element)
{
  std::vector<LoopedTriggerPtr> triggers;
  if (const auto* group = dynamic_cast<const Group*>(&element))
    triggers = group->listLoopedTriggers(true);
  else if (dynamic_cast<LoopedTrigger*>(&element))
    triggers = {boost::dynamic_pointer_cast<LoopedTrigger>(element.shared_from_this())};
  triggers.erase(std::remove_if(triggers.begin(), triggers.end(),
                                [](const LoopedTriggerPtr& trigger) { return !trigger->isRunning(); }),
                 triggers.end());
  return triggers;
}

// A trigger runs as soon as its start() has returned, and no longer when its stop() has: there is nothing to wait for.

bool Group::usesTriggerStepper() const
{
  return isRoot() && aux::globalClock()->getLoopMode() == aux::LoopMode::FakeDT;
}

void Group::startTriggers(bool wait)
{
  const std::vector<LoopedTriggerPtr> triggers = listLoopedTriggers(false);
  if (usesTriggerStepper())
  {
    if (mTriggerStepper->isRunning())
      return;
    mTriggerStepper->setTriggers(triggers);
    mTriggerStepper->run();
    Q_EMIT triggerStarted();
    return;
  }
  for (const LoopedTriggerPtr& trigger : triggers)
    if (!trigger->isRunning() && trigger->startWithAll())
      trigger->start();
  for (const GroupPtr& group : findAll<Group>())
    group->startTriggers(wait);
}

void Group::stopTriggers(bool wait)
{
  const bool wasRunning = isTriggerStepperRunning() || isAnyRunning(listLoopedTriggers(true));
  for (const LoopedTriggerPtr& trigger : listLoopedTriggers(true))
    trigger->requestStop(); // None goes on because the step of another one hangs.
  // Whatever the loop mode is by now: it may have changed since the start.
  mTriggerStepper->stop();
  for (const LoopedTriggerPtr& trigger : listLoopedTriggers(false))
    trigger->stop();
  for (const GroupPtr& group : findAll<Group>())
    group->stopTriggers(wait);
  if (wasRunning && isRoot()) // else the clock serves another architecture
    aux::globalClock()->stop();
  Q_EMIT allTriggersStopped();
}

void Group::pauseFor(const boost::function<void()>& change)
{
  const std::function<void()> goOn = pause();
  change();
  goOn();
}

std::function<void()> Group::pause()
{
  const bool wasStepping = isTriggerStepperRunning(), usedTriggerStepper = usesTriggerStepper();
  const std::vector<LoopedTriggerPtr> runningTriggers = listRunningTriggers(*this);
  if (!wasStepping && runningTriggers.empty())
    return [] {};
  stopTriggers(true);
  return [=] {
    if (wasStepping || (usesTriggerStepper() && !usedTriggerStepper))
      return startTriggers(false);
    for (const LoopedTriggerPtr& trigger : runningTriggers)
      trigger->start();
  };
}

void Group::triggerStopped()
{
  if (isAnyTriggerRunning())
    return;
  const GroupPtr parent = getGroup();
  if (!parent)
    aux::globalClock()->stop();
  Q_EMIT allTriggersStopped();
  if (parent)
    parent->triggerStopped();
}

void Group::stepTriggers()
{
  const auto clock = aux::globalClock();
  stepTriggers(clock->getLoopMode() == aux::LoopMode::FakeDT ? clock->getSimulationStepSize()
                                                             : clock->getDefaultCPUStepSize());
}

void Group::stepTriggers(unit::Time step)
{
  aux::globalClock()->addTime(step);
  for (const LoopedTriggerPtr& trigger : listLoopedTriggers(false))
    if (!trigger->isRunning())
      trigger->step(step);
  aux::Singleton<aux::Recorder>::getInstance()->recordCycle();
}

bool Group::isAnyTriggerRunning() const { return isTriggerStepperRunning() || isAnyRunning(listLoopedTriggers(true)); }

bool Group::isTriggerStepperRunning() const { return mTriggerStepper->isRunning(); }

void Group::waitForProcessing() { wait(); }

// What the group passes on

void Group::onTrigger(ArgumentsPtr arguments, TriggerPtr trigger)
{
  for (const TriggerablePtr& triggerable : copyOfLoopedTriggerables())
    if (!triggerable->isDriven()) // else it would get the same time twice
      triggerable->onTrigger(arguments, trigger);
}

std::vector<TriggerablePtr> Group::copyOfFollowers() const
{
  std::vector<TriggerablePtr> followers = findAll<Triggerable>();
  const std::vector<TriggerablePtr> listeners = Triggerable::copyOfFollowers();
  followers.insert(followers.end(), listeners.begin(), listeners.end());
  return followers;
}

void Group::reset()
{
  pauseFor([this] { resetElements(); });
}

void Group::resetElements()
{
  const bool hasControls = QCoreApplication::instance() && isRoot();
  if (hasControls)
    Q_EMIT setSimulationControlsEnabled(false);
  visitElements([&](const ElementPtr& element) {
    const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element);
    if (!triggerable || !triggerable->beginsWithInputs())
      element->callReset();
  });
  // Only then: they begin with what all others show now.
  letFollowersBegin([](const TriggerablePtr& each) { dynamic_cast<Element&>(*each).callReset(); });
  if (hasControls)
    Q_EMIT setSimulationControlsEnabled(true);
}

namespace
{
bool refusesInputs(const Element& element)
{
  const auto* connectable = dynamic_cast<const Connectable*>(&element);
  return connectable && !connectable->getInvalidInputNames().empty();
}
}

void Group::letFollowersBegin(const std::function<void(const TriggerablePtr&)>& prepare)
{
  std::set<TriggerablePtr> followers, refusing;
  visitElements([&](const ElementPtr& element) {
    const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element);
    if (triggerable && triggerable->beginsWithInputs())
      followers.insert(triggerable);
    if (triggerable && refusesInputs(*element))
      refusing.insert(triggerable);
  });
  // Steps that feed each other keep the size that they have from there, also when what leads to them has got another.
  // Those behind them follow with it.
  std::set<TriggerablePtr> stuck;
  for (const TriggerablePtr& each : refusing)
    if (each->isBehind([&](const TriggerablePtr& sender) { return sender == each; }))
      stuck.insert(each);
  const auto isHeldUp = [&](const TriggerablePtr& follower) {
    return !stuck.empty() && follower->isBehind([&](const TriggerablePtr& sender) { return stuck.count(sender) > 0; });
  };
  std::set<TriggerablePtr> unlooped;
  for (const TriggerablePtr& follower : followers)
    follower->isLooped() ? follower->forgetInputs(isHeldUp(follower)) : void(unlooped.insert(follower));
  if (unlooped.size() < followers.size()) // Steps may feed themselves through the looped ones.
    computeTogether(unlooped, prepare);
  computeTogether(followers, prepare);
}

/// The clock first, since signals over time begin at what it shows, but only when nothing runs any more: else histories
/// would hold values of the last run at the beginning of the next one.
void Group::restart()
{
  pauseFor([this] {
    const std::lock_guard<std::shared_timed_mutex> guard(aux::globalClock()->getCycleMutex());
    aux::globalClock()->reset();
    resetElements(); // No pause here: a thread that users have just started may wait for the cycle, and could not end.
  });
}

void Group::visitElements(const std::function<void(const ElementPtr&)>& visit)
{
  for (const ElementPtr& element : copyOfElements())
    if (const auto group = boost::dynamic_pointer_cast<Group>(element))
      group->visitElements(visit);
    else
      visit(element);
}

void Group::updateTriggerChains(std::set<Trigger*>& visited)
{
  for (const ElementPtr& element : copyOfElements())
    element->updateTriggerChains(visited);
}

// A group is looped while it holds looped elements.

std::vector<TriggerablePtr> Group::copyOfLoopedTriggerables() const
{
  const QReadLocker locker(&mLoopedTriggerablesLock);
  return mLoopedTriggerables;
}

void Group::setIsLooped(bool isLooped)
{
  setLooped(isLooped);
  mIsLoopedParameter->setValue(isLooped, false);
  Q_EMIT loopedChanged();
}

/// In the order of files, which say nothing else of it: an architecture that is opened again gives the same results.
bool Group::computesBefore(const TriggerablePtr& first, const TriggerablePtr& second)
{
  const auto place = [](const TriggerablePtr& triggerable) {
    return std::make_pair(dynamic_cast<const Group*>(triggerable.get()) != nullptr,
                          std::cref(dynamic_cast<const Element&>(*triggerable).mListedName));
  };
  return place(first) < place(second);
}

void Group::insertLoopedTriggerable(const TriggerablePtr& triggerable)
{
  std::vector<TriggerablePtr>& all = mLoopedTriggerables;
  all.insert(std::upper_bound(all.begin(), all.end(), triggerable, &Group::computesBefore), triggerable);
}

void Group::moveLoopedTriggerable(const TriggerablePtr& triggerable)
{
  const QWriteLocker locker(&mLoopedTriggerablesLock);
  const auto entry = std::find(mLoopedTriggerables.begin(), mLoopedTriggerables.end(), triggerable);
  if (entry == mLoopedTriggerables.end())
    return;
  mLoopedTriggerables.erase(entry);
  insertLoopedTriggerable(triggerable);
}

void Group::registerLoopedTriggerable(TriggerablePtr triggerable)
{
  bool isFirst = false;
  {
    const QWriteLocker locker(&mLoopedTriggerablesLock);
    isFirst = mLoopedTriggerables.empty();
    insertLoopedTriggerable(triggerable);
  }
  if (isFirst)
    setIsLooped(true);
}

void Group::unregisterLoopedTriggerable(TriggerablePtr triggerable)
{
  bool wasLast = false;
  {
    const QWriteLocker locker(&mLoopedTriggerablesLock);
    const auto entry = std::find(mLoopedTriggerables.begin(), mLoopedTriggerables.end(), triggerable);
    if (entry == mLoopedTriggerables.end())
      return;
    mLoopedTriggerables.erase(entry);
    wasLast = mLoopedTriggerables.empty();
  }
  if (wasLast)
    setIsLooped(false);
}

void Group::onLoopedChanged()
{
  auto* sender = dynamic_cast<Group*>(QObject::sender());
  if (!sender)
  {
    std::cout << "Could not properly react to loop change of element in group \"" << getName()
              << "\": sender is not a group" << std::endl;
    return;
  }
  const auto group = boost::dynamic_pointer_cast<Group>(sender->shared_from_this());
  if (group->isLooped())
  {
    const LoopedTriggerPtr former = group->mFormerTrigger.lock();
    const LoopedTriggerPtr thread = !isRoot() ? nullptr : former && holds(*former) ? former : getDefaultThread();
    registerLoopedTriggerable(group);
    if (thread)
      connectTrigger(thread, group);
    return;
  }
  unregisterLoopedTriggerable(group);
  const LoopedTriggerPtr trigger = group->mLoopedTrigger.lock(); // It may drive looped groups only.
  if (isRoot())
    group->mFormerTrigger = trigger;
  if (const GroupPtr holder = trigger ? trigger->getGroup() : GroupPtr())
    holder->dropTriggerConnection(trigger, group);
}

// How many elements are in trouble

bool Group::isErrorState(State state)
{
  return state == STATE_BLOCKED || state == STATE_FAULT || state == STATE_START_FAULT;
}

namespace
{
/// Read by those who tell a group of a state. One for all groups, since it must outlive each of them, and never
/// destroyed, since some end with the process.
aux::ReentrantReadWriteLock& announcementLock()
{
  static auto* const lock = new aux::ReentrantReadWriteLock;
  return *lock;
}
}

void Group::announceState(const Triggerable& triggerable)
{
  const auto* element = dynamic_cast<const Element*>(&triggerable);
  if (!element || !element->mFollowingGroup)
    return;
  const aux::ReadScope lock(&announcementLock());
  if (Group* group = element->mFollowingGroup)
    group->triggerableStateChanged(triggerable);
}

void Group::awaitAnnouncedStates()
{
  if (announcementLock().isReadByThisThread()) // A listener lets the group end, and would wait for itself.
    return;
  const aux::WriteScope lock(&announcementLock());
}

void Group::triggerableStateChanged(const Triggerable& triggerable)
{
  const auto* element = dynamic_cast<const Element*>(&triggerable);
  uncountTriggerableState(triggerable);
  {
    const std::lock_guard<std::mutex> guard(mCountsMutex);
    // Asked under the mutex, since an element that leaves is taken out of the counts after it is no longer held.
    if (!element || !holds(*element))
      return;
    const State state = triggerable.getState();
    if (isErrorState(state) || state == STATE_CAUTION)
      if (mCountedStates.emplace(&triggerable, state).second)
        ++(state == STATE_CAUTION ? mWarningCount : mErrorCount);
  }
  Q_EMIT triggerableStateCountsChanged();
}

void Group::uncountTriggerableState(const Triggerable& triggerable)
{
  const std::lock_guard<std::mutex> guard(mCountsMutex);
  const auto counted = mCountedStates.find(&triggerable);
  if (counted == mCountedStates.end())
    return;
  --(counted->second == STATE_CAUTION ? mWarningCount : mErrorCount);
  mCountedStates.erase(counted);
}

unsigned int Group::getTriggerablesInErrorStateCount() const
{
  unsigned int count = 0;
  for (const GroupPtr& group : findAll<Group>())
    count += group->getTriggerablesInErrorStateCount();
  const std::lock_guard<std::mutex> guard(mCountsMutex);
  return count + mErrorCount;
}

unsigned int Group::getTriggerablesInWarningStateCount() const
{
  unsigned int count = 0;
  for (const GroupPtr& group : findAll<Group>())
    count += group->getTriggerablesInWarningStateCount();
  const std::lock_guard<std::mutex> guard(mCountsMutex);
  return count + mWarningCount;
}

// The pace of the architecture

unsigned int Group::getLoopMode() const { return aux::lockedValue(mLoopMode).id(); }
double Group::getTimeFactor() const { return aux::lockedValue(mTimeFactor); }
unit::Time Group::getSimulationTimeStep() const { return aux::lockedValue(mSimulationTimeStep); }
unit::Time Group::getDefaultCPUStep() const { return aux::lockedValue(mDefaultCPUStep); }
unit::Time Group::getMinimumComputationTime() const { return aux::lockedValue(mMinimumComputationTime); }

void Group::setLoopMode(unsigned int mode)
{
  mLoopMode->setValue(mode, true);
  applyLoopMode();
}

void Group::setTimeFactor(double factor)
{
  mTimeFactor->setValue(factor, true);
  applyTimeFactor();
}

void Group::setSimulationTimeStep(unit::Time step)
{
  mSimulationTimeStep->setValue(step, true);
  applySimulationTimeStep();
}

void Group::setDefaultCPUStep(unit::Time step)
{
  mDefaultCPUStep->setValue(step, true);
  applyDefaultCPUStep();
}

void Group::setMinimumComputationTime(unit::Time time)
{
  mMinimumComputationTime->setValue(time, true);
  applyMinimumComputationTime();
}

void Group::applyPace()
{
  applyTimeFactor();
  const unsigned int mode = getLoopMode();
  const bool isSimulated = mode == aux::LoopMode::FakeDT || mode == aux::LoopMode::Simulated;
  setLoopMode(isSimulated ? aux::LoopMode::FakeDT : aux::LoopMode::RealDT); // The others of older files have no clock.
  applySimulationTimeStep();
  applyDefaultCPUStep();
  applyMinimumComputationTime();
}

void Group::applyLoopMode()
{
  // All triggers of an architecture share the clock's mode, and a run keeps the one that it was started in.
  auto architecture = boost::dynamic_pointer_cast<Group>(shared_from_this());
  while (const GroupPtr parent = architecture->getGroup())
    architecture = parent;
  architecture->pauseFor([this] { aux::globalClock()->setLoopMode(getLoopMode()); });
}

void Group::applyTimeFactor() { aux::Singleton<aux::Settings>::getInstance()->setGlobalTimeFactor(getTimeFactor()); }
void Group::applySimulationTimeStep() { aux::globalClock()->setSimulationStepSize(getSimulationTimeStep()); }
void Group::applyDefaultCPUStep() { aux::globalClock()->setDefaultCPUStepSize(getDefaultCPUStep()); }
void Group::applyMinimumComputationTime()
{
  aux::globalClock()->setMinimumComputationTime(getMinimumComputationTime());
}
}
