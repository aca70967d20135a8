// Taking elements out of a group, and renaming them.
#include "auxiliaries/Log.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/TriggerConnection.h"
#include "processing/exceptions.h"

namespace lirka::proc
{
void Group::removeAll(bool destructing)
{
  // Nobody fires the triggers of a group that ends, so their orders need not follow each removal.
  const bool held = mHoldTriggerChainUpdates;
  mHoldTriggerChainUpdates = held || destructing;
  if (destructing)
    cutAllConnections();
  while (!mElements.empty())
    remove(ElementPtr(mElements.begin()->second), destructing);
  mHoldTriggerChainUpdates = held;
}

void Group::cutAllConnections()
{
  while (!mDataConnections.empty())
  {
    const DataConnectionPtr connection = mDataConnections.back();
    mDataConnections.pop_back();
    dropDataConnection(connection);
  }
  while (!mTriggerConnections.empty())
    mTriggerConnections.pop_back();
}

void Group::remove(ElementPtr element, bool destructing)
{
  if (!holds(*element))
    return;
  element->mFollowingGroup = nullptr;
  if (const auto trigger = boost::dynamic_pointer_cast<LoopedTrigger>(element))
    trigger->stop(); // Its last reference must not fall on its own thread.
  if (const auto group = boost::dynamic_pointer_cast<Group>(element))
    group->stopTriggers(true); // Outside it would be taken for an architecture of its own, and stop the clock.
  disconnectDataOf(element);
  const std::vector<TriggerablePtr> orphans = disconnectTriggersOf(element);
  forget(element);
  mElementRemovedSignal(element);
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element))
  {
    uncountTriggerableState(*triggerable);
    Q_EMIT triggerableStateCountsChanged();
  }
  const bool isDefault = element->getName() == "default thread" || element->getName() == "default trigger";
  if (!destructing && isRoot() && !isDefault)
    for (const TriggerablePtr& orphan : orphans)
      connectTrigger(getDefaultThread(), orphan);
}

void Group::disconnectDataOf(const ElementPtr& element)
{
  const auto connectable = boost::dynamic_pointer_cast<Connectable>(element);
  if (!connectable)
    return;
  std::list<DataConnectionPtr> connections;
  for (const unsigned int role : {DataRole::INPUT, DataRole::OUTPUT})
    if (connectable->hasSlotForRole(role))
      for (const DataSlotPtr& slot : connectable->getOrderedDataSlots(role))
        connections.insert(connections.end(), slot->getDataConnections().begin(), slot->getDataConnections().end());
  disconnectSlots(connections);
}

std::vector<TriggerablePtr> Group::disconnectTriggersOf(const ElementPtr& element)
{
  // Triggers of the groups above may list the element, or something inside it.
  for (GroupPtr group = getGroup(); group; group = group->getGroup())
    group->dropTriggerConnectionsOf(element);
  return dropTriggerConnectionsOf(element);
}

std::vector<TriggerablePtr> Group::dropTriggerConnectionsOf(const ElementPtr& element)
{
  const auto group = boost::dynamic_pointer_cast<const Group>(element);
  const auto isRemoved = [&](const Triggerable* end) {
    const auto* member = dynamic_cast<const Element*>(end);
    return member && (member == element.get() || (group && !group->findPath(member).empty()));
  };
  std::vector<TriggerablePtr> orphans;
  std::vector<TriggerConnectionPtr> remaining, dropped;
  for (const TriggerConnectionPtr& connection : mTriggerConnections)
  {
    const TriggerPtr source = connection->lockSource();
    const TriggerablePtr target = connection->lockTarget();
    const bool isDropped =
      !source || !target || isRemoved(source.get()) || isRemoved(source->getOwner()) || isRemoved(target.get());
    (isDropped ? dropped : remaining).push_back(connection);
    if (isDropped && source && target && source == element)
      orphans.push_back(target);
  }
  mTriggerConnections.swap(remaining);
  const auto isOwn = [this](const Triggerable* end) {
    const auto* member = dynamic_cast<const Element*>(end);
    return member && holds(*member);
  };
  for (const TriggerConnectionPtr& connection : dropped)
    // Observers look both ends up by their names in this group.
    if (isOwn(connection->lockSource().get()) && isOwn(connection->lockTarget().get()))
      mTriggerConnectionChangedSignal(connection->lockSource(), connection->lockTarget(), false);
  return orphans; // The dropped connections end here, and with them the listeners' entries.
}

void Group::forget(const ElementPtr& element)
{
  takeRecordings(element, element->getFullPath());
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element))
  {
    unregisterLoopedTriggerable(triggerable);
    if (isStarted() && !triggerable->isLooped())
      triggerable->callOnStop();
  }
  if (const auto* object = dynamic_cast<const QObject*>(element.get()))
    disconnect(object, nullptr, this, nullptr);
  {
    const QWriteLocker locker(&mElementsLock);
    mElements.erase(element->getName());
  }
  element->setGroup(GroupPtr());
}

void Group::updateObjectName(ElementPtr element)
{
  const auto entry = std::find_if(mElements.begin(), mElements.end(),
                                  [&](const ElementMap::value_type& candidate) { return candidate.second == element; });
  const std::string newName = element->getName();
  if (entry == mElements.end())
    LIRKA_THROW(InvalidObjectException, "Element not registered at this group. Current element name: " + newName);
  const std::string oldName = entry->first;
  if (oldName == newName)
    return;
  if (mElements.count(newName))
  {
    element->setName(oldName);
    LIRKA_THROW(DuplicateNameException, "Element name is already in use. Old name of the element: \"" + oldName
                                          + "\", requested name: \"" + newName + "\".");
  }
  const Recordings recordings = takeRecordings(element, isRoot() ? oldName : getFullPath() + "." + oldName);
  {
    const QWriteLocker locker(&mElementsLock);
    mElements.erase(entry);
    mElements[newName] = element;
  }
  resumeRecordings(recordings);
  // A change of state while the names differed was taken for one of a foreign element.
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element))
    triggerableStateChanged(*triggerable);
  Q_EMIT stepNameChanged(oldName, newName);
}
}
