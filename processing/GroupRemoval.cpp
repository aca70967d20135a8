// Taking elements out of a group, and renaming them.
#include "auxiliaries/Log.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/TriggerConnection.h"
#include "processing/elementNames.h"
#include "processing/exceptions.h"

namespace lirka::proc
{
// Takes elements out of a group step by step: data connections first, then running threads and
// trigger connections, then the entries in the maps. Each removal passes through remove() and
// release(), and forget() ends the membership. When the whole group ends, recordings and
// connections are dealt with for all elements beforehand, and listeners get no new thread.
// Renaming keeps the element but moves its entries to the new key, for which mListedName remembers
// the old one.
void Group::removeAll(bool destructing)
{
  // Nobody fires the triggers of a group that ends, so their orders need not follow each removal.
  const bool held = mHoldTriggerChainUpdates;
  // A hold that was set before the call stays in force, and the end puts back the earlier value
  // instead of clearing it.
  mHoldTriggerChainUpdates = held || destructing;
  if (destructing)
  {
    for (const ElementPtr& element : copyOfElements()) // while they still show what is recorded
      takeRecordings(element, element->getFullPath());
    // After this dropTriggerConnectionsOf() finds nothing in this group and returns at once for
    // each element.
    cutAllConnections();
  }
  // The first entry is fetched anew each time, since remove() invalidates it. The loop ends
  // because each key is the name of its element: otherwise remove() would return without erasing.
  while (!mElements.empty())
    remove(ElementPtr(mElements.begin()->second), destructing);
  mHoldTriggerChainUpdates = held;
}

void Group::cutAllConnections()
{
  while (!mDataConnections.empty())
  {
    // Taken off the list before it is dropped, so the loop advances whatever the drop does. The
    // local pointer keeps the connection alive until then.
    const DataConnectionPtr connection = mDataConnections.back();
    mDataConnections.pop_back();
    dropDataConnection(connection);
  }
  while (!mTriggerConnections.empty())
    mTriggerConnections.extract(mTriggerConnections.begin()); // and forget the connection after that
}

void Group::remove(ElementPtr element, bool destructing)
{
  // Only what this group holds directly is removed; for any other element the call does nothing.
  if (!holds(*element))
    return;
  disconnectDataOf(element);
  release(element, destructing);
}

void Group::release(const ElementPtr& element, bool destructing)
{
  // From here on announceState() no longer passes the element's states to this group, including
  // those it reports while it is being stopped.
  element->mFollowingGroup = nullptr;
  if (const auto thread = boost::dynamic_pointer_cast<LoopedTrigger>(element))
    thread->stop(); // Its last reference must not fall on its own thread.
  if (const auto group = boost::dynamic_pointer_cast<Group>(element))
    group->stopTriggers(true); // Outside it would be taken for an architecture of its own, and stop the clock.
  const auto trigger = boost::dynamic_pointer_cast<Trigger>(element);
  // Copied now, because the connections are dropped before the listeners are needed again.
  const Trigger::Listeners orphans = trigger ? trigger->getListeners() : Trigger::Listeners();
  // Triggers of the groups above may list the element, or something inside it.
  for (Group* group = this; group; group = group->getGroup().get())
    group->dropTriggerConnectionsOf(element);
  // The full path needs the parent, so this must come before forget(). For a group that ends,
  // removeAll() has already taken them.
  if (!destructing)
    element->mEndedRecordings = takeRecordings(element, element->getFullPath());
  forget(element);
  mElementRemovedSignal(element);
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element))
  {
    // Must follow forget(): a state reported at the same time is either counted before and taken
    // out here, or finds the element no longer held and is not counted.
    uncountTriggerableState(*triggerable);
    Q_EMIT triggerableStateCountsChanged();
  }
  const bool isDefault = element->getName() == DEFAULT_THREAD || element->getName() == FORMER_DEFAULT_THREAD;
  // In a root group, listeners that lose their trigger go to the default thread so that something
  // still drives them. If the default thread itself was removed, they stay without one.
  if (!destructing && isRoot() && !isDefault)
    for (const TriggerablePtr& orphan : orphans)
      if (const auto* listener = dynamic_cast<const Element*>(orphan.get()); listener && holds(*listener))
        if (const LoopedTriggerPtr thread = getDefaultThread(); !thread->isListener(orphan)) // as it is of a new one
          connectTrigger(thread, orphan);
}

void Group::disconnectDataOf(const ElementPtr& element)
{
  const auto connectable = boost::dynamic_pointer_cast<Connectable>(element);
  if (!connectable)
    return;
  // Gathered first, so that no slot's list is walked while connections are being cut. A connection
  // from an element to itself is listed twice, once for each role.
  std::list<DataConnectionPtr> connections;
  for (const unsigned int role : {DataRole::INPUT, DataRole::OUTPUT})
    if (connectable->hasSlotForRole(role))
      for (const DataSlotPtr& slot : connectable->getOrderedDataSlots(role))
        connections.insert(connections.end(), slot->getDataConnections().begin(), slot->getDataConnections().end());
  disconnectSlots(connections);
}

void Group::dropTriggerConnectionsOf(const ElementPtr& element)
{
  if (mTriggerConnections.empty()) // as for all elements of a group that ends
    return;
  // A trigger connection of an outer group may end at something deep inside the removed group, so
  // the contents are searched too.
  if (const auto group = boost::dynamic_pointer_cast<const Group>(element))
    for (const ElementPtr& inner : group->copyOfElements())
      dropTriggerConnectionsOf(inner);
  for (const TriggerLink& link : triggerLinksOf(element))
  {
    bool isDropped = false;
    // Each call takes out one entry, so equal ones need the loop.
    while (!mTriggerConnections.extract(link).empty())
      isDropped = true;
    const TriggerPtr trigger = link.first.lock();
    const TriggerablePtr listener = link.second.lock();
    const auto* listening = dynamic_cast<const Element*>(listener.get());
    if (isDropped && trigger && holds(*trigger) && listening && holds(*listening)) // Observers look both up by name.
      mTriggerConnectionChangedSignal(trigger, listener, false);
  }
}

// Covers both directions: the triggers that the element listens to, and the listeners of the
// element itself and of its finished trigger.
std::vector<Group::TriggerLink> Group::triggerLinksOf(const ElementPtr& element)
{
  std::vector<TriggerLink> links;
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element);
  if (!triggerable)
    return links;
  {
    // The scope releases this lock before the next one is taken.
    const aux::ReadScope lock(triggerable->mTriggersListenedTo.getLock());
    for (const TriggerWeakPtr& trigger : triggerable->mTriggersListenedTo.member())
      links.emplace_back(trigger, triggerable);
  }
  const aux::ReadScope lock(triggerable->mFinishedTrigger.getLock());
  for (const TriggerPtr& trigger :
       {boost::dynamic_pointer_cast<Trigger>(element), triggerable->mFinishedTrigger.member()})
    if (trigger)
      for (const TriggerablePtr& listener : trigger->getListeners())
        links.emplace_back(trigger, listener);
  return links;
}

void Group::forget(const ElementPtr& element)
{
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element))
  {
    unregisterLoopedTriggerable(triggerable);
    triggerable->leave(mActivity);
  }
  // Null for signal and slot cuts every Qt connection from the element to this group, whose slots
  // would otherwise still be called.
  if (const auto* object = dynamic_cast<const QObject*>(element.get()))
    disconnect(object, nullptr, this, nullptr);
  {
    // Erases by name, so the name must still be the key. One lock for both maps keeps readers from
    // finding the element in only one of them.
    const QWriteLocker locker(&mElementsLock);
    mElements.erase(element->getName());
    mGroupsAndTriggers.erase(element->getName());
  }
  forgetTakenNumbers();
  const auto* group = dynamic_cast<const Group*>(element.get());
  mSubgroups.erase(std::remove(mSubgroups.begin(), mSubgroups.end(), group), mSubgroups.end());
  element->setGroup(GroupPtr());
}

// Called when the element already bears its new name, while the maps still use mListedName as the
// key.
void Group::updateObjectName(ElementPtr element)
{
  const std::string newName = element->getName();
  const std::string oldName = element->mListedName;
  if (findDirectElement(oldName) != element)
    LIRKA_THROW(InvalidObjectException, "Element not registered at this group. Current element name: " + newName);
  if (oldName == newName)
    return;
  if (mElements.count(newName))
  {
    // The maps are untouched so far, so giving back the old name restores the former state.
    element->setName(oldName);
    LIRKA_THROW(DuplicateNameException, "Element name is already in use. Old name of the element: \"" + oldName
                                          + "\", requested name: \"" + newName + "\".");
  }
  // The path is put together by hand because the element's own would contain the new name. For "a"
  // in the group "outer" it is "outer.a", in a root group just "a".
  const Recordings recordings = takeRecordings(element, isRoot() ? oldName : getFullPath() + "." + oldName);
  {
    // Erasing and inserting under one lock keeps readers from missing the element in between.
    const QWriteLocker locker(&mElementsLock);
    mElements.erase(oldName);
    mElements[newName] = element;
    if (mGroupsAndTriggers.erase(oldName) > 0)
      mGroupsAndTriggers[newName] = element;
  }
  // Must precede moveLoopedTriggerable(), since computesBefore() sorts by this name.
  element->mListedName = newName;
  forgetTakenNumbers();
  resumeRecordings(recordings);
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element))
  {
    moveLoopedTriggerable(triggerable);
    // A change of state while the names differed was taken for one of a foreign element.
    triggerableStateChanged(*triggerable);
  }
  Q_EMIT stepNameChanged(oldName, newName);
}
}
