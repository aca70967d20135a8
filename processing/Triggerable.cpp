/*
 * Keeps the start and stop bookkeeping, the displayed state and the trigger links of a
 * triggerable. Each one owns an activity. Leaders are added and removed by follow() and leave(),
 * and a change from not started to started, or back, is then passed to the listeners of the
 * finished trigger. That trigger carries the same activity as its lead, so listening to it means
 * following its owner. State changes go through setState(), which mirrors the state into atomics
 * for readers without a lock.
 */
#include "processing/Triggerable.h"

#include "auxiliaries/Log.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/exceptions.h"

namespace lirka::proc
{
Triggerable::Triggerable(bool isLooped) : mIsLooped(isLooped), mState(std::make_pair(STATE_CLEAR, std::string())) {}

Triggerable::~Triggerable()
{
  // The trigger holds its owner as a plain pointer, which would dangle once this object is gone.
  if (const TriggerPtr& trigger = mFinishedTrigger.member())
    trigger->setOwner(nullptr); // Others may still hold the trigger.
  // Normally nothing is left: whoever lists a triggerable keeps it alive.
  while (!mTriggersListenedTo.member().empty())
  {
    const TriggerPtr trigger = mTriggersListenedTo.member().begin()->lock();
    // Erased before removeListener() is called, so the loop moves on even if that throws. An
    // expired entry is simply dropped.
    mTriggersListenedTo.member().erase(mTriggersListenedTo.member().begin());
    try
    {
      if (trigger)
        trigger->removeListener(this);
    }
    catch (const std::exception& error)
    {
      aux::Singleton<aux::Log>::getInstance()->error(error.what(), "lirka::proc::Triggerable::~Triggerable()");
    }
  }
}

// Starting and stopping

void Triggerable::callOnStart() { follow(Activity::ofCalls()); }
void Triggerable::callOnStop() { leave(Activity::ofCalls()); }

void Triggerable::follow(const ActivityPtr& leader)
{
  mActivity->follow(leader);
  // The followers are copied only after this has started, and are left alone if it already ran, is
  // not led or failed in onStart().
  if (startIfLed())
    startFollowers(copyOfFollowers());
}

void Triggerable::leave(const ActivityPtr& leader)
{
  mActivity->leave(leader);
  if (stopUnlessLed())
    stopFollowers(copyOfFollowers());
}

void Triggerable::startFollowers(const std::vector<TriggerablePtr>& followers)
{
  ask(followers, &Triggerable::startIfLed);
}

void Triggerable::stopFollowers(const std::vector<TriggerablePtr>& followers)
{
  ask(followers, &Triggerable::stopUnlessLed);
}

/// Level by level, so that whoever follows many is asked once for all of them.
void Triggerable::ask(std::vector<TriggerablePtr> followers, bool (Triggerable::*question)())
{
  // If A leads to B and C and both lead to D, the first round asks B and C, and the second asks D
  // once. Followers of one that answers false are not visited through it. This also ends the walk
  // in a cycle, where the first member has already started or stopped when its turn comes again.
  while (!followers.empty())
  {
    std::vector<TriggerablePtr> next;
    std::set<TriggerablePtr> listed;
    for (const TriggerablePtr& follower : followers)
      if ((follower.get()->*question)())
        for (const TriggerablePtr& behind : follower->copyOfFollowers())
          if (listed.insert(behind).second)
            next.push_back(behind);
    followers.swap(next);
  }
}

/// Such a step is not triggered before its inputs change, and must go on saying what keeps it from computing until
/// then.
bool Triggerable::waitsForInputs()
{
  const State state = getState();
  // The walk through the senders comes last, since it is needed only for a step in STATE_FAULT. A
  // step with a looped one somewhere before it does not wait in that state.
  return !isLooped() && (state == STATE_BLOCKED || (state == STATE_FAULT && !isBehindLoopedOnes()));
}

/// Whoever starts or stops a step wants to be rid of a fault.
void Triggerable::leaveFaultWithNextTrigger() { mLeavesFault = getState() == STATE_FAULT; }

void Triggerable::leaveFaultIfAsked()
{
  // The exchange takes the request back in the same step, so one request resets the state at most
  // once.
  if (mLeavesFault.exchange(false))
    resetState();
}

bool Triggerable::startIfLed()
{
  {
    const std::lock_guard<std::recursive_mutex> guard(mStartMutex);
    if (isStarted() || !mActivity->isLed())
      return false;
    // On a throw the activity stays inactive and the answer is false, so no follower starts. The
    // state is then STATE_START_FAULT, which resetState() does not clear.
    if (exceptionWrappedCall([this] { onStart(); },
                             "An exception occurred while calling onStart(). You can try to fix this by restarting the "
                             "trigger. The exception is",
                             STATE_START_FAULT))
    {
      mActivity->leave(Activity::ofCalls()); // A call that has failed needs no stop.
      return false;
    }
    mActivity->setActive(true);
  }
  // Emitted after the mutex is released, so slots do not run under it.
  mStartedSignal();
  if (waitsForInputs())
    leaveFaultWithNextTrigger();
  else
    setState(STATE_ACTIVE, "");
  return true;
}

bool Triggerable::stopUnlessLed()
{
  // Asked before anything below changes the state, because the answer depends on the state and is
  // needed again at the end.
  const bool isWaiting = waitsForInputs();
  if (isWaiting)
    leaveFaultWithNextTrigger();
  {
    const std::lock_guard<std::recursive_mutex> guard(mStartMutex);
    // Another leader still keeps this started, so onStop() must not run and the followers stay as
    // they are.
    if (mActivity->isLedFromOutside())
    {
      if (!isWaiting)
        resetState(); // Whoever restarts one of several triggers wants to be rid of a fault.
      return false;
    }
    // After a failed start the activity was never set active, so the state has to be cleared
    // before the return below. resetState() would leave it.
    if (getState() == STATE_START_FAULT)
      setState(STATE_CLEAR, "");
    if (!mActivity->setActive(false))
      return false;
    // The activity is already inactive here, so a throwing onStop() still counts as a stop and the
    // followers are asked all the same.
    exceptionWrappedCall([this] { onStop(); }, "An exception occurred while calling onStop()", STATE_FAULT);
  }
  mStoppedSignal();
  if (!isWaiting)
    setState(STATE_CLEAR, "");
  return true;
}

std::vector<TriggerablePtr> Triggerable::copyOfFollowers() const
{
  const aux::ReadScope lock(mFinishedTrigger.getLock());
  const TriggerPtr& trigger = mFinishedTrigger.member();
  return trigger ? trigger->copyOfListeners() : std::vector<TriggerablePtr>();
}

bool Triggerable::exceptionWrappedCall(const boost::function<void()>& call, const std::string& messagePrefix,
                                       State errorState)
{
  std::string text;
  try
  {
    call();
    return false;
  }
  catch (const aux::ExceptionBase& error)
  {
    text = messagePrefix + ": " + error.exceptionInfo();
  }
  catch (const std::exception& error)
  {
    text = messagePrefix + ": " + error.what();
  }
  catch (...)
  {
    text = messagePrefix + ": Unknown exception type.";
  }
  // What is not an Element has no path and is logged with an empty one.
  const auto* element = dynamic_cast<const Element*>(this);
  aux::Singleton<aux::Log>::getInstance()->error(text, "lirka::proc::Triggerable::exceptionWrappedCall()",
                                                 element ? element->getFullPath() : "");
  setState(errorState, text);
  return true;
}

// State

void Triggerable::setState(State state, const std::string& annotation)
{
  // Skips the lock when, say, STATE_ACTIVE without annotation is set again. With an annotation on
  // either side the texts must be compared under the lock.
  if (state == getState() && annotation.empty() && !mHasAnnotation.load(std::memory_order_acquire))
    return; // by far the most frequent call
  {
    const QWriteLocker locker(mState.getLock());
    auto& present = mState.member();
    if (present.first == state && present.second == annotation)
      return;
    present = {state, annotation};
    mStateValue.store(state, std::memory_order_release);
    mHasAnnotation.store(!annotation.empty(), std::memory_order_release);
  }
  // Comes after the lock is released, so that a listener can read the annotation.
  signalStateChanged();
}

void Triggerable::signalStateChanged()
{
  Group::announceState(*this);
  mStateChangedSignal();
}

void Triggerable::resetState()
{
  if (getState() != STATE_START_FAULT)
    setState(STATE_CLEAR, "");
}

std::string Triggerable::getStateAnnotation() const
{
  const QReadLocker locker(mState.getLock());
  return mState.member().second;
}

// Triggers

bool Triggerable::isTriggerSource() const { return mNumberOfTriggers.load(std::memory_order_acquire) == 0; }

TriggerPtr Triggerable::getFinishedTrigger()
{
  {
    const aux::ReadScope lock(mFinishedTrigger.getLock());
    if (mFinishedTrigger.member())
      return mFinishedTrigger.member();
  }
  const aux::WriteScope lock(mFinishedTrigger.getLock());
  TriggerPtr& trigger = mFinishedTrigger.member();
  // Asked again, since another thread may have created the trigger between the two locks.
  if (!trigger)
  {
    trigger = boost::make_shared<Trigger>("processingDone");
    trigger->setOwner(this);
    // Shares the activity, so whoever listens to the trigger follows this triggerable.
    trigger->mLead = mActivity;
  }
  return trigger;
}

void Triggerable::updateTriggeringOrder(std::set<Trigger*>& visited, bool upward, bool downward)
{
  // A copy keeps the trigger alive and lets the lock go before the walk begins.
  TriggerPtr trigger;
  {
    const aux::ReadScope lock(mFinishedTrigger.getLock());
    trigger = mFinishedTrigger.member();
  }
  if (trigger)
    trigger->updateTriggeringOrder(visited, upward, downward);
}

void Triggerable::triggeredBy(TriggerPtr trigger)
{
  {
    const aux::WriteScope lock(mTriggersListenedTo.getLock());
    mTriggersListenedTo.member().insert(trigger);
    mNumberOfTriggers = mTriggersListenedTo.member().size();
  }
  // Outside the lock, because this may run onStart() and start a whole chain of followers.
  follow(trigger->mLead);
}

void Triggerable::noLongerTriggeredBy(TriggerPtr trigger)
{
  {
    const aux::WriteScope lock(mTriggersListenedTo.getLock());
    const auto iter = mTriggersListenedTo.member().find(trigger);
    // The trigger must still be listed, so each removal needs an earlier triggeredBy().
    LIRKA_ASSERT(iter != this->mTriggersListenedTo.member().end());
    mTriggersListenedTo.member().erase(iter);
    mNumberOfTriggers = mTriggersListenedTo.member().size();
  }
  leave(trigger->mLead);
}

void Triggerable::forgetExpiredTriggers()
{
  const aux::WriteScope lock(mTriggersListenedTo.getLock());
  auto& triggers = mTriggersListenedTo.member();
  for (auto trigger = triggers.begin(); trigger != triggers.end();)
    trigger = trigger->expired() ? triggers.erase(trigger) : std::next(trigger);
  // isTriggerSource() reads this count instead of the set, so it is renewed under the same lock
  // whenever the set changes.
  mNumberOfTriggers = triggers.size();
}

LoopedTriggerPtr Triggerable::getLoopedTrigger()
{
  return boost::const_pointer_cast<LoopedTrigger>(std::as_const(*this).getLoopedTrigger());
}

ConstLoopedTriggerPtr Triggerable::getLoopedTrigger() const
{
  if (!isLooped())
    LIRKA_THROW(LoopStateException, "Only looped triggerables have a looped trigger.");
  return mLoopedTrigger.lock();
}

void Triggerable::setLoopedTrigger(LoopedTriggerPtr trigger)
{
  if (!isLooped())
    LIRKA_THROW(LoopStateException, "Setting a looped trigger is only allowed for looped triggerables.");
  mLoopedTrigger = trigger;
  // Null is allowed and leaves this undriven. The activity is kept beside the weak pointer so that
  // isDriven() can read it on any thread.
  boost::atomic_store(&mLoopedActivity, trigger ? trigger->mLead : ActivityPtr());
  mLoopedTriggerChangedSignal();
}

void Triggerable::resetLoopedTrigger()
{
  mLoopedTrigger.reset();
  boost::atomic_store(&mLoopedActivity, ActivityPtr());
  mLoopedTriggerChangedSignal();
}

bool Triggerable::isDriven() const
{
  // The loaded copy keeps the activity alive while it is asked, even if the looped trigger is
  // exchanged meanwhile.
  const ActivityPtr activity = boost::atomic_load(&mLoopedActivity);
  return activity && activity->isActive();
}
}
