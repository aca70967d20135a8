/*
 * Keeps a trigger's listeners and passes each firing on to all that lies behind it. Adding,
 * removing and moving a listener take the same path: the list changes under its write lock, the
 * lock is released, and then the orders that may show the change are invalidated. Firing does not
 * read the list; it walks the order that getOrder() supplies, which is built from such lists
 * beforehand. Adding and removing end with the count signal, sent without the lock but with the
 * number taken under it.
 */
#include "processing/Trigger.h"

#include "auxiliaries/Log.h"
#include "processing/Group.h"
#include "processing/computeTogether.h"
#include "processing/exceptions.h"

#include <algorithm>

namespace lirka::proc
{
Trigger::Trigger(const std::string& name, bool isLooped) : Triggerable(isLooped)
{
  if (!name.empty())
    setName(name);
}

Trigger::~Trigger()
{
  // No shared pointer owns the trigger any more, so shared_from_this() is of no use here and
  // removeListener() cannot do this. The listeners drop their entry because it has expired.
  for (const TriggerablePtr& listener : mListeners.member())
    listener->forgetExpiredTriggers();
}

void Trigger::trigger(ArgumentsPtr arguments)
{
  if (isPreparedToCompute()) // and all behind it will follow in order
    return;
  const TriggerPtr self = boost::dynamic_pointer_cast<Trigger>(shared_from_this());
  // Filled in by getOrder() and declared outside the loop, so that it lasts until after the last
  // call. The order holds weak pointers; a member that has gone is skipped.
  std::unique_ptr<OrderLock> lock;
  // The lock is kept to the end: whoever removes a listener relies on waiting for what still reaches it.
  for (const auto& [level, member] : getOrder(lock).members)
    if (const TriggerablePtr triggerable = member.lock())
      triggerable->onTrigger(arguments, self);
}

// Listeners

Trigger::Listeners Trigger::copyOfListeners() const
{
  const aux::ReadScope lock(mListeners.getLock());
  return mListeners.member();
}

void Trigger::addListener(TriggerablePtr listener)
{
  size_t count = 0;
  bool isNew = false;
  {
    const aux::WriteScope lock(mListeners.getLock());
    Listeners& listeners = mListeners.member();
    // A second adding changes nothing but still sends the count: with A and B listed, adding A
    // again sends 2.
    isNew = std::find(listeners.begin(), listeners.end(), listener) == listeners.end();
    if (isNew)
      listeners.push_back(listener);
    count = listeners.size();
  }
  if (isNew)
  {
    listener->triggeredBy(boost::dynamic_pointer_cast<Trigger>(shared_from_this()));
    std::set<Trigger*> changed, connected;
    invalidateOrders(changed, true, false);
    // The search comes after the adding, so a cycle that throws here leaves the listener in the
    // list. While a TriggerChainHold is in force nobody searches.
    if (!holdsUpdates() && leadsIntoLoop(listener))
      checkForLoops(collectAffected(connected, true, true), listener);
  }
  mTriggerCountChangedSignal(count);
}

void Trigger::removeListener(Triggerable* listener)
{
  size_t count = 0;
  // Keeps the listener alive after its entry is erased, since it still has to be told below.
  TriggerablePtr removed;
  {
    const aux::WriteScope lock(mListeners.getLock());
    Listeners& listeners = mListeners.member();
    const auto position = std::find_if(listeners.begin(), listeners.end(),
                                       [&](const TriggerablePtr& entry) { return entry.get() == listener; });
    if (position != listeners.end())
    {
      removed = *position;
      listeners.erase(position);
    }
    count = listeners.size();
  }
  if (removed)
  {
    removed->noLongerTriggeredBy(boost::dynamic_pointer_cast<Trigger>(shared_from_this()));
    std::set<Trigger*> visited;
    invalidateOrders(visited, true, false);
  }
  mTriggerCountChangedSignal(count);
}

void Trigger::moveListener(TriggerablePtr listener, size_t place)
{
  {
    const aux::WriteScope lock(mListeners.getLock());
    Listeners& listeners = mListeners.member();
    const auto position = std::find(listeners.begin(), listeners.end(), listener);
    if (position == listeners.end())
      LIRKA_THROW(MissingConnectionException, "Trigger \"" + getName() + "\" has no such listener.");
    listeners.erase(position);
    // The place counts in the list without the listener: moving A to 1 in A, B, C gives B, A, C. A
    // place beyond the end, such as 9, becomes 2 and appends it.
    listeners.insert(listeners.begin() + std::min(place, listeners.size()), listener);
  }
  std::set<Trigger*> visited;
  invalidateOrders(visited, true, false);
}

const Trigger::Listeners& Trigger::getListeners() const { return mListeners.member(); }

size_t Trigger::getTriggerCount() const
{
  const aux::ReadScope lock(mListeners.getLock());
  return mListeners.member().size();
}

bool Trigger::isListener(ConstTriggerablePtr triggerable) const
{
  const aux::ReadScope lock(mListeners.getLock());
  const Listeners& listeners = mListeners.member();
  return std::find(listeners.begin(), listeners.end(), triggerable) != listeners.end();
}

bool Trigger::canTrigger(TriggerablePtr, std::string&) const { return true; }

bool Trigger::canTrigger(TriggerablePtr listener) const
{
  std::string reason;
  return canTrigger(listener, reason);
}

bool Trigger::canConnectTo(ConstTriggerablePtr) const { return true; }

void Trigger::checkIfCanBeConnectedTo(TriggerablePtr listener) const
{
  if (isListener(listener))
    LIRKA_THROW(DuplicateConnectionException, "The given triggerable is already a listener of this trigger.");
  std::string reason;
  if (!canTrigger(listener, reason))
    LIRKA_THROW(InvalidTriggerConnectionException, reason);
}

bool Trigger::testIfCanBeConnectedTo(TriggerablePtr listener) const
{
  // Makes the same two tests as checkIfCanBeConnectedTo(), but answers instead of throwing.
  return !isListener(listener) && canTrigger(listener);
}

void Trigger::writeConfiguration(aux::ConfigurationNode& node)
{
  Element::writeConfiguration(node);
  aux::ConfigurationNode names;
  const GroupPtr group = getGroup();
  // Works on a copy, so that the search for paths does not run under the listeners' lock.
  for (const TriggerablePtr& listener : copyOfListeners())
  {
    const auto* element = dynamic_cast<const Element*>(listener.get());
    if (!element)
      continue;
    // A listener in a nested group is named by its path from here.
    const std::string path = group ? group->findPath(element) : "";
    names.push_back({"", aux::ConfigurationNode(path.empty() ? element->getName() : path)});
  }
  if (!names.empty())
    node.push_back({"listeners", names});
}
}
