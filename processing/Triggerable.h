#pragma once

#include "auxiliaries/LazySignal.h"
#include "auxiliaries/LockableMember.h"
#include "auxiliaries/ReentrantReadWriteLock.h"
#include "processing/Activity.h"
#include "processing/pointers.h"

#include <QReadWriteLock>
#include <atomic>
#include <boost/function.hpp>
#include <boost/smart_ptr/make_shared.hpp>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <vector>

namespace lirka::proc
{
/// Base of everything that a trigger can reach: steps, groups and triggers.
///
/// When it has processed, a triggerable fires its finished trigger, which leads to others. It is started as long as one
/// of these is: a looped trigger that drives it, the group that holds it, a triggerable whose finished trigger leads to
/// it; and from callOnStart() to callOnStop(). onStart() runs for the first of them and onStop() for the last.
class Triggerable
{
public:
  enum State
  {
    STATE_CLEAR = 0,
    STATE_BLOCKED = 1,    // cannot run
    STATE_CAUTION = 2,    // runs, but does not fire its finished trigger
    STATE_ACTIVE = 3,     // started and working
    STATE_FAULT = 4,      // an exception occurred; does not compute
    STATE_START_FAULT = 5 // onStart() failed; does not compute
  };

  explicit Triggerable(bool isLooped);
  Triggerable(const Triggerable&) = delete;
  Triggerable& operator=(const Triggerable&) = delete;
  virtual ~Triggerable();

  /// Both pointers may be null.
  virtual void onTrigger(ArgumentsPtr arguments, TriggerPtr trigger) = 0;

  void callOnStart();
  /// Undoes one callOnStart(), and nothing that others have started.
  void callOnStop();
  bool isStarted() const { return mActivity->isActive(); }

  /// Driven directly by a looped trigger, with step times.
  bool isLooped() const { return mIsLooped; }
  /// Whether it gets data, perhaps through others, from one of these.
  bool isBehind(const std::function<bool(const TriggerablePtr&)>& isWanted);
  /// If it is not, it only computes on changes.
  bool isBehindLoopedOnes();
  /// Whether it shows what follows from its inputs as soon as it has been reset. They must be reset before it.
  virtual bool beginsWithInputs() const { return !isLooped(); }
  /// For looped ones of these: whether what they show depends on this input.
  virtual bool beginsWith(const std::string& /*input*/) const { return true; }
  /// Lets looped ones of these show nothing of the former run while those before them are reset: they may lead back
  /// there. Without their size they show a single 0, which fits to all others.
  virtual void forgetInputs(bool /*alsoTheirSize*/) {}
  bool isTriggered() const { return !isTriggerSource(); }
  /// Whether no trigger lists this as a listener.
  bool isTriggerSource() const;
  TriggerPtr getFinishedTrigger();
  /// Null when there is none. Throws LoopStateException for a triggerable that is not looped.
  LoopedTriggerPtr getLoopedTrigger();
  ConstLoopedTriggerPtr getLoopedTrigger() const;
  void setLoopedTrigger(LoopedTriggerPtr trigger);
  void resetLoopedTrigger();
  /// Whether it has a looped trigger that runs. May be asked on any thread.
  bool isDriven() const;

  State getState() const { return mStateValue.load(std::memory_order_acquire); }
  std::string getStateAnnotation() const;

  aux::Connection connectToStartedSignal(const aux::Callback<>& slot) const { return mStartedSignal.connect(slot); }
  aux::Connection connectToStoppedSignal(const aux::Callback<>& slot) const { return mStoppedSignal.connect(slot); }
  aux::Connection connectToLoopedTriggerChangedSignal(const aux::Callback<>& slot) const
  {
    return mLoopedTriggerChangedSignal.connect(slot);
  }
  aux::Connection connectToStateChanged(const aux::Callback<>& slot) { return mStateChangedSignal.connect(slot); }

protected:
  friend class DataConnection;
  friend class Group;
  friend class LoopedTrigger;
  friend class Trigger;
  friend class TriggerConnection;
  friend class TriggeringOrderBuilder;

  /// For groups, which are looped while they hold looped elements.
  void setLooped(bool isLooped) { mIsLooped = isLooped; }
  /// Announces only a change.
  void setState(State state, const std::string& annotation);
  /// Leaves STATE_START_FAULT as it is.
  void resetState();
  /// Call it when a trigger comes during a fault.
  void leaveFaultIfAsked();
  /// Overridden where listeners have to wait.
  virtual void signalStateChanged();
  /// Logs what the call throws and makes it the state; returns whether it threw.
  bool exceptionWrappedCall(const boost::function<void()>& call, const std::string& messagePrefix, State errorState);

  /// Those who are started and stopped with this: the listeners of the finished trigger.
  virtual std::vector<TriggerablePtr> copyOfFollowers() const;

  /// Forwards to the finished trigger if there is one.
  virtual void updateTriggeringOrder(std::set<Trigger*>& visited, bool upward, bool downward);

private:
  virtual void onStart() {}
  virtual void onStop() {}

  // Called by triggers
  void triggeredBy(TriggerPtr trigger);
  void noLongerTriggeredBy(TriggerPtr trigger);
  void forgetExpiredTriggers();

  // Who leads to this calls these two when that begins and ends, and the other two when it has started or stopped.
  void follow(const ActivityPtr& leader);
  void leave(const ActivityPtr& leader);
  static void startFollowers(const std::vector<TriggerablePtr>& followers);
  static void stopFollowers(const std::vector<TriggerablePtr>& followers);
  /// Both return whether this has started or stopped.
  bool startIfLed();
  bool stopUnlessLed();
  bool waitsForInputs();
  void leaveFaultWithNextTrigger();
  static void ask(std::vector<TriggerablePtr> followers, bool (Triggerable::*question)());

  // What each computation asks, readable without a lock
  std::atomic<size_t> mNumberOfTriggers{0};
  std::atomic<State> mStateValue{STATE_CLEAR};
  std::atomic<bool> mHasAnnotation{false};
  std::atomic<bool> mIsLooped;
  std::atomic<bool> mLeavesFault{false}; // with the next trigger

  mutable aux::LazySignal<void()> mStartedSignal;
  mutable aux::LazySignal<void()> mStoppedSignal;
  mutable aux::LazySignal<void()> mLoopedTriggerChangedSignal;
  mutable aux::LazySignal<void()> mStateChangedSignal;
  LoopedTriggerWeakPtr mLoopedTrigger;
  ActivityPtr mLoopedActivity; // that of the looped trigger, exchanged atomically
  mutable aux::LockableMember<std::set<TriggerWeakPtr>, aux::ReentrantReadWriteLock> mTriggersListenedTo;
  mutable aux::LockableMember<std::pair<State, std::string>, QReadWriteLock> mState;
  mutable aux::LockableMember<TriggerPtr, aux::ReentrantReadWriteLock> mFinishedTrigger;
  const ActivityPtr mActivity = boost::make_shared<Activity>();
  std::recursive_mutex mStartMutex; // held during onStart() and onStop()
};
}
