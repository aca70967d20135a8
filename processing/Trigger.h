#pragma once

#include "processing/Element.h"
#include "processing/Triggerable.h"

#include <map>
#include <memory>
#include <vector>

namespace lirka::proc
{
class TriggeringOrderBuilder;

/// Keeps an ordered list of listeners. When it is fired it calls everything that it reaches downstream, level by level:
/// each triggerable after all that lead to it, up to the next looped one. That order is computed when connections
/// change, not when the trigger fires.
class Trigger : public Element, public Triggerable
{
public:
  using Listeners = std::vector<TriggerablePtr>;
  using TriggeringOrder = std::map<unsigned int, std::set<TriggerablePtr>>;

  explicit Trigger(const std::string& name = "", bool isLooped = false);
  ~Trigger() override;

  void trigger(ArgumentsPtr arguments);
  /// Triggering a trigger passes nothing on.
  void onTrigger(ArgumentsPtr, TriggerPtr) override {}

  /// Whether the trigger accepts the listener; if not, the reason says why.
  virtual bool canTrigger(TriggerablePtr listener, std::string& reason) const;
  bool canTrigger(TriggerablePtr listener) const;
  virtual bool canConnectTo(ConstTriggerablePtr listener) const;
  /// Throws DuplicateConnectionException or InvalidTriggerConnectionException.
  void checkIfCanBeConnectedTo(TriggerablePtr listener) const;
  bool testIfCanBeConnectedTo(TriggerablePtr listener) const;

  bool isListener(ConstTriggerablePtr triggerable) const;
  /// In the order in which they were added. The caller sees to it that the list does not change meanwhile.
  const Listeners& getListeners() const;
  size_t getTriggerCount() const;
  TriggeringOrder getTriggeringOrder() const;
  /// Puts a listener at another place in the list, which files keep. It goes on listening all the time.
  void moveListener(TriggerablePtr listener, size_t place);
  /// The triggerable whose finished trigger this is, or null.
  Triggerable* getOwner() const { return mOwner; }
  aux::Connection connectToTriggerCountChangedSignal(const aux::Callback<size_t>& slot) const
  {
    return mTriggerCountChangedSignal.connect(slot);
  }

  /// The parameters and the names of the listeners. (The virtual operation of the same name writes only the former.)
  void writeConfiguration(aux::ConfigurationNode& node);

protected:
  friend class Triggerable;
  friend class TriggerConnection;
  friend class TriggeringOrderBuilder;

  /// What the listeners follow: the owner, or the runs of a looped trigger.
  ActivityPtr mLead = boost::make_shared<Activity>();

  virtual void removeListener(Triggerable* listener);
  virtual void removeListener(TriggerablePtr listener) { removeListener(listener.get()); }
  virtual void addListener(TriggerablePtr listener);
  /// A copy for calling the listeners without holding their lock.
  Listeners copyOfListeners() const;
  /// Keeps the listeners as they are until the end of the scope.
  class ListenersLock : public aux::ReadScope<aux::ReentrantReadWriteLock>
  {
  public:
    explicit ListenersLock(const Trigger& trigger) : ReadScope(trigger.mListeners.getLock()) {}
  };

private:
  void setOwner(Triggerable* owner) { mOwner = owner; }
  void updateTriggeringOrder(std::set<Trigger*>& visited, bool upward, bool downward) override;

  Triggerable* mOwner = nullptr; // the triggerable whose finished trigger this is
  mutable aux::LockableMember<Listeners, aux::ReentrantReadWriteLock> mListeners;
  // Whether orders of the triggers before this one may list what it leads to. A change of that goes on to them once;
  // until they are built again, none does.
  std::atomic<bool> mIsInOrders{false};
  /// Computed when the trigger first fires after a change, since most triggers of a large architecture never do.
  struct CachedOrder
  {
    bool isValid() const { return builtVersion == version; }
    std::atomic<unsigned int> version{1}; // counts the changes
    unsigned int builtVersion = 0;
    // Each with its level, in ascending order. Weak, since the order must keep nobody alive.
    std::vector<std::pair<unsigned int, TriggerableWeakPtr>> members;
  };
  using OrderLock = aux::ReadScope<aux::ReentrantReadWriteLock>;
  /// The order, up to date unless the owner's group holds such updates. The caller keeps the lock while it uses it.
  const CachedOrder& getOrder(std::unique_ptr<OrderLock>& lock) const;
  void rebuildOrder(unsigned int version) const;
  bool holdsUpdates() const;
  /// Returns false when this thread goes on using the order.
  bool invalidateOrder();
  /// Upward alone, these are only the triggers whose orders list what has changed.
  std::vector<TriggerPtr> collectAffected(std::set<Trigger*>& visited, bool upward, bool downward);
  /// Returns the triggers whose orders have to be computed again.
  std::vector<TriggerPtr> invalidateOrders(std::set<Trigger*>& visited, bool upward, bool downward);
  /// Throws TriggerCycleException for loops that something leads into; with a new listener, for those behind it.
  void checkForLoops(const std::vector<TriggerPtr>& triggers, const TriggerablePtr& newListener);
  bool leadsIntoLoop(const TriggerablePtr& listener);
  bool leadsTo(const TriggerablePtr& listener, Triggerable& triggerable);

  mutable aux::LockableMember<CachedOrder, aux::ReentrantReadWriteLock> mTriggeringOrder;
  mutable aux::LazySignal<void(size_t)> mTriggerCountChangedSignal;
};
}
