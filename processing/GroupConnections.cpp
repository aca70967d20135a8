// Data and trigger connections between the elements of a group, and of groups inside it.
#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/DataRoute.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/TriggerConnection.h"
#include "processing/computeTogether.h"
#include "processing/elementNames.h"
#include "processing/exceptions.h"

#include <iostream>

namespace lirka::proc
{
namespace
{
// Gives null if the parent of the slot cannot be triggered.
TriggerablePtr ownerOf(const DataSlotPtr& slot) { return boost::dynamic_pointer_cast<Triggerable>(slot->lockParent()); }

/// Whether looped triggers alone drive the owner of an input, so that it does not wait for data.
bool isDrivenByLoops(const TriggerablePtr& owner)
{
  // A group is excluded even if it is looped, so connections to it still get a trigger connection
  // in list.
  return owner->isLooped() && !boost::dynamic_pointer_cast<Group>(owner);
}

GroupPtr groupOf(const DataSlotPtr& slot) { return slot->getParentPtr()->getGroup(); }

[[noreturn]] void throwMissingConnection(const std::string& group)
{
  LIRKA_THROW(MissingConnectionException, "The data connection between in group " + group + " does not exist!");
}
}

// Connecting

void Group::connectSlots(OwnedDataPtr source, ExternalDataPtr target)
{
  for (const DataSlotPtr& slot : {DataSlotPtr(source), DataSlotPtr(target)})
    if (!holds(*slot->getParentPtr())) // A file could not name it.
      LIRKA_THROW(aux::InvalidNameException,
                  "No element of the name \"" + slot->getParent() + "\" was found in the group \"" + getName() + "\".");
  connectAcrossGroups(source, target);
}

// Unlike connectSlots, this does not ask whether both ends lie in this group; the route between
// them is left to DataRoute. The target is computed afterwards, so that it takes up the new data.
void Group::connectAcrossGroups(OwnedDataPtr source, ExternalDataPtr target)
{
  DataRoute(source, target).connect();
  computeAnew(target);
}

// Both slots know the connection before it is listed and announced, so the trigger update in list
// and the observers find it complete.
void Group::link(const OwnedDataPtr& source, const ExternalDataPtr& target)
{
  const auto connection = boost::make_shared<DataConnection>(source, target);
  source->addOutgoingConnection(connection);
  target->addIncomingConnection(connection);
  list(connection);
  announce(connection, CONNECTION_ADDED);
}

void Group::list(const DataConnectionPtr& connection)
{
  mDataConnections.push_back(connection);
  const TriggerablePtr owner = ownerOf(connection->getSource());
  const TriggerablePtr receiver = ownerOf(connection->getTarget());
  if (isDrivenByLoops(receiver))
    return;
  // One trigger connection serves all data connections between the same two elements. A second one
  // from A to B finds B listening already and only has the triggering order updated.
  const bool isNew = !owner->getFinishedTrigger()->isListener(receiver);
  if (isNew)
    connectTrigger(owner->getFinishedTrigger(), receiver);
  if (!isNew || boost::dynamic_pointer_cast<Group>(owner)) // else that has told those before the source
    followDataConnections(connection->getSource());
}

// Takes the connection out of the list only; slots, triggers and observers are left to cut.
void Group::unlist(const DataConnectionPtr& connection)
{
  const auto position = std::find(mDataConnections.begin(), mDataConnections.end(), connection);
  if (position == mDataConnections.end()) // It belongs to another group.
    throwMissingConnection(getName());
  mDataConnections.erase(position);
}

// Both parts keep their order: from a, b, c, d with b and d to remove, a and c stay and b, d are
// returned. Connections that are not listed here are skipped, where unlist would throw.
Group::DataConnections Group::unlistAll(const std::set<DataConnectionPtr>& connections)
{
  const auto stays = [&](const DataConnectionPtr& connection) { return connections.count(connection) == 0; };
  const auto end = std::stable_partition(mDataConnections.begin(), mDataConnections.end(), stays);
  DataConnections removed(end, mDataConnections.end());
  mDataConnections.erase(end, mDataConnections.end());
  return removed;
}

void Group::announce(const DataConnectionPtr& connection, ConnectionChange change) const
{
  mDataConnectionChangedSignal(connection->getSource(), connection->getTarget(), change);
}

// Runs the elements that really use the input. A slot without another behind it belongs to the
// receiver itself; otherwise the path leads through a connector of a group, to the element inside
// or, on the way out, to all targets the group feeds.
void Group::computeAnew(const ExternalDataPtr& input)
{
  if (isToComputeLater(input))
    return;
  const OwnedDataPtr behind = input->getSlotBehind();
  if (behind && dynamic_cast<Group*>(behind->getParentPtr())) // The input belongs to a sink.
  {
    // The recursion follows each connection on the far side of the connector, through further
    // groups if need be, until it reaches elements to trigger.
    for (const DataConnectionPtr& connection : behind->copyOfDataConnections())
      computeAnew(connection->getTarget());
    return;
  }
  const TriggerablePtr receiver = ownerOf(behind ? DataSlotPtr(behind) : input);
  if (receiver && !receiver->isLooped()) // Others are driven by their looped triggers.
    receiver->onTrigger(ArgumentsPtr(), TriggerPtr());
}

// The place counts in the list without the moved connection: moving a to place 1 in a, b, c gives
// b, a, c. A place that is too large means the end.
void Group::moveConnection(DataConnectionPtr connection, size_t place)
{
  unlist(connection);
  mDataConnections.insert(mDataConnections.begin() + std::min(place, mDataConnections.size()), connection);
  const ExternalDataPtr target = connection->getTarget();
  const DataConnections siblings = target->copyOfDataConnections();
  // The order can only matter to an input with several connections.
  if (siblings.size() < 2)
    return;
  const std::set<DataConnectionPtr> all(siblings.begin(), siblings.end());
  // The input takes its order from the group's list, reduced to the connections that end at it.
  DataConnections order;
  std::copy_if(mDataConnections.begin(), mDataConnections.end(), std::back_inserter(order),
               [&](const DataConnectionPtr& candidate) { return all.count(candidate) > 0; });
  if (arrange(target, order))
    computeAnew(target);
}

// Puts the connections of an input into the given order, both in the group's list and in the
// input. The result tells moveConnection whether computing again is worthwhile.
bool Group::arrange(const ExternalDataPtr& input, const DataConnections& connections)
{
  if (connections != input->getDataConnections())
  {
    const std::set<DataConnectionPtr> all(connections.begin(), connections.end());
    auto next = connections.begin();
    // Only the positions held by these connections are refilled: a, x, b with the new order b, a
    // becomes b, x, a. Connections of other inputs keep their places.
    for (DataConnectionPtr& entry : mDataConnections)
      if (all.count(entry) > 0)
        entry = *next++;
  }
  const bool isNew = input->arrange(connections);
  if (isNew)
    input->getParentPtr()->revalidateInputSlot(input->getName());
  return isNew;
}

// Each text is split at its first dot, so "Blur.image" means slot "image" of element "Blur". An
// element that is not Connectable gives a null pointer and leads to the exception.
void Group::findSlots(const std::string& source, const std::string& target, OwnedDataPtr& output,
                      ExternalDataPtr& input)
{
  std::string element, slot;
  aux::splitFirst(source, ".", element, slot);
  const ConnectablePtr sender = getElementAs<Connectable>(element);
  std::string targetElement, targetSlot;
  aux::splitFirst(target, ".", targetElement, targetSlot);
  const ConnectablePtr receiver = getElementAs<Connectable>(targetElement);
  if (!sender || !receiver)
    LIRKA_THROW(aux::InvalidNameException, "Cannot connect \"" + source + "\" to \"" + target + "\" in group \""
                                             + getName() + "\": an element without slots.");
  output = sender->getOutputSlot(slot);
  input = receiver->getInputSlot(targetSlot);
}

// The duplicate check comes before any slot is looked up; the overload for slots then does the
// connecting.
void Group::connectSlots(const std::string& source, const std::string& target)
{
  if (isConnected(source, target))
    LIRKA_THROW(DuplicateConnectionException, "There is already a connection from \"" + source + "\" to \"" + target
                                                + "\" in Group \"" + getName() + "\"!");
  OwnedDataPtr output;
  ExternalDataPtr input;
  findSlots(source, target, output, input);
  connectSlots(output, input);
}

// Disconnecting

void Group::disconnectSlots(ConstOwnedDataPtr source, ConstExternalDataPtr target)
{
  // Running over a copy keeps the connection alive after unlink has taken it from the slot, as its
  // target is still needed.
  for (const DataConnectionPtr& connection : target->copyOfDataConnections())
    if (connection->equals(source, target))
    {
      unlink(connection);
      return computeAnew(connection->getTarget());
    }
  throwMissingConnection(getName());
}

void Group::disconnectSlots(std::list<DataConnectionPtr> connections)
{
  if (connections.empty())
    return;
  // computeAnew asks isToComputeLater first, so within computeAfter the computing can wait until
  // the whole list is cut, and a receiver that loses several inputs need not run in between.
  computeAfter([&] {
    for (const DataConnectionPtr& connection : connections)
    {
      const ExternalDataPtr target = connection->getTarget();
      unlink(connection);
      computeAnew(target);
    }
  });
}

void Group::disconnectSlots(const std::string& source, const std::string& target)
{
  OwnedDataPtr output;
  ExternalDataPtr input;
  findSlots(source, target, output, input);
  disconnectSlots(ConstOwnedDataPtr(output), ConstExternalDataPtr(input));
}

// Detaches the connection from its two slots only. It must already be out of the group's list, and
// triggers and observers are handled in cut.
void Group::dropDataConnection(const DataConnectionPtr& connection)
{
  const OwnedDataPtr source = connection->getSource();
  const ExternalDataPtr target = connection->getTarget();
  connection->disconnect();
  source->removeOutgoingConnection(connection);
  target->removeIncomingConnection(connection);
  // If a and b led to such an input and b is removed, a is renewed so that its data takes effect
  // again.
  if (const auto& others = target->getDataConnections(); !others.empty() && !target->isCollection())
    DataConnectionPtr(others.back())->renew(); // Where there is room for one matrix, the last one counts.
  // A connector of a group has a slot on either side, so both sides of both ends are examined. The
  // names are only noted here as candidates, since other connections may still use them.
  for (const DataSlotPtr& end : {DataSlotPtr(source), DataSlotPtr(target)})
    for (const DataSlotPtr& side : {end, end->getOtherSide()})
      if (auto* group = side ? dynamic_cast<Group*>(side->getParentPtr()) : nullptr)
        group->mPerhapsFreeConnectors.insert(side->getName());
}

// unlist throws for a connection of another group, and by coming first it does so before any slot
// is changed.
void Group::unlink(const DataConnectionPtr& connection)
{
  unlist(connection);
  cut(connection);
}

// Expects a connection that is no longer listed. The owners are fetched first because the trigger
// update needs them after the slots have been detached.
void Group::cut(const DataConnectionPtr& connection)
{
  const TriggerablePtr source = ownerOf(connection->getSource());
  const TriggerablePtr target = ownerOf(connection->getTarget());
  const Connectable* sender = connection->getSource()->getParentPtr();
  const Connectable* receiver = connection->getTarget()->getParentPtr();
  dropDataConnection(connection);
  if (!isDrivenByLoops(target))
  {
    // The trigger connection goes with the last data connection between the two. If A feeds B
    // twice, cutting one leaves B listening and only updates the triggering order; cutting the
    // other disconnects the trigger.
    if (!areConnected(sender, receiver) && source->getFinishedTrigger()->isListener(target))
      disconnectTrigger(source->getFinishedTrigger(), target);
    else
      followDataConnections(connection->getSource());
  }
  announce(connection, CONNECTION_REMOVED);
}

void Group::followDataConnections(const DataSlotPtr& output)
{
  const TriggerablePtr sender = findSender(output);
  if (!sender)
    return;
  std::set<Trigger*> visited;
  sender->getFinishedTrigger(); // which connectors get only now, and which hands the change on
  sender->updateTriggeringOrder(visited, true, false);
}

// For an output of an element this is the element; for an output of a group it is the owner of the
// slot on the inner side. A null slot or a missing inner side gives null, and
// followDataConnections then does nothing.
TriggerablePtr Group::findSender(const DataSlotPtr& output)
{
  const ConnectablePtr owner = output ? output->lockParent() : ConnectablePtr();
  if (!dynamic_cast<const Group*>(owner.get()))
    return boost::dynamic_pointer_cast<Triggerable>(owner);
  const DataSlotPtr sink = output->getOtherSide();
  return sink ? boost::dynamic_pointer_cast<Triggerable>(sink->lockParent()) : TriggerablePtr();
}

// Reads the inputs of the target instead of the group's list. In cut this works because the
// dropped connection has already left its slot.
bool Group::areConnected(const Connectable* source, const Connectable* target) const
{
  for (const DataSlotPtr& input : target->getOrderedDataSlots(DataRole::INPUT))
    for (const DataConnectionPtr& connection : input->copyOfDataConnections())
      if (connection->getSource()->getParentPtr() == source)
        return true;
  return false;
}

// Follows the source through connectors to the target and cuts the pieces on the way, innermost
// first. Connections for which isKept returns true are neither cut nor followed. The result tells
// whether anything was cut.
bool Group::disconnectAcrossGroups(OwnedDataPtr source, ExternalDataPtr target,
                                   const std::function<bool(const DataConnection&)>& isKept)
{
  std::list<DataConnectionPtr> cut;
  bool isCutBehind = false;
  for (const DataConnectionPtr& connection : source->copyOfDataConnections())
  {
    if (isKept && isKept(*connection))
      continue;
    if (connection->getTarget() == target)
    {
      cut.push_back(connection);
      continue;
    }
    // Without a slot behind, the input is the end of a path that does not lead to the target.
    const OwnedDataPtr behind = connection->getTarget()->getSlotBehind();
    if (!behind || !disconnectAcrossGroups(behind, target, isKept))
      continue;
    isCutBehind = true;
    // If a connector feeds X and Y and the target is X, only the inner piece to X is cut; the
    // outer one stays for Y, and isCutBehind still reports success.
    if (behind->copyOfDataConnections().empty()) // else the connector serves others too
      cut.push_back(connection);
  }
  // Each level of the recursion cuts in the group of its own source, because unlist accepts only
  // connections listed in that group.
  if (!cut.empty())
    groupOf(source)->disconnectSlots(cut);
  return isCutBehind || !cut.empty();
}

// Roles other than input and output are ignored.
void Group::disconnectSlot(unsigned int role, ConnectablePtr connectable, const std::string& name)
{
  if (role == DataRole::INPUT)
    disconnectInputSlot(connectable, name);
  else if (role == DataRole::OUTPUT)
    disconnectOutputSlot(connectable, name);
}

// A slot without connections is no error: the list is then empty and disconnectSlots returns at
// once.
void Group::disconnectInputSlot(ConnectablePtr connectable, const std::string& name)
{
  DataConnections connections;
  getDataConnectionsTo(connectable, name, connections);
  disconnectSlots(std::list<DataConnectionPtr>(connections.begin(), connections.end()));
}

void Group::disconnectOutputSlot(ConnectablePtr connectable, const std::string& name)
{
  DataConnections connections;
  getDataConnectionsFrom(connectable, name, connections);
  disconnectSlots(std::list<DataConnectionPtr>(connections.begin(), connections.end()));
}

// Triggers

void Group::connectTrigger(TriggerPtr trigger, TriggerablePtr triggerable)
{
  // A looped triggerable follows one looped trigger at a time.
  const LoopedTriggerPtr old = triggerable->isLooped() ? triggerable->getLoopedTrigger() : LoopedTriggerPtr();
  // The old loop is given up only if the new trigger is looped and can take the triggerable. If
  // this group does not list the old connection, the group of the old trigger is asked to drop it.
  if (old && boost::dynamic_pointer_cast<LoopedTrigger>(trigger) && trigger->canTrigger(triggerable)
      && !dropTriggerConnection(old, triggerable))
    if (const GroupPtr other = old->getGroup())
      other->dropTriggerConnection(old, triggerable);
  // The renaming must come before the comparison below, which knows only the present name.
  if (trigger->getName() == FORMER_DEFAULT_THREAD)
  {
    std::cout << "  changing name!" << std::endl;
    trigger->setName(DEFAULT_THREAD);
  }
  // The check is left out only if the default thread already has this listener.
  if (trigger->getName() != DEFAULT_THREAD || !trigger->isListener(triggerable))
    trigger->checkIfCanBeConnectedTo(triggerable);
  mTriggerConnections.emplace(TriggerLink(trigger, triggerable),
                              boost::make_shared<TriggerConnection>(trigger, triggerable));
  mTriggerConnectionChangedSignal(trigger, triggerable, true);
}

// An element directly in this group that is left without a looped trigger falls back to the
// default thread, if there is one that can trigger it. One that still follows another loop is left
// alone.
void Group::disconnectTrigger(TriggerPtr trigger, TriggerablePtr triggerable)
{
  disconnectTriggerInternal(trigger, triggerable);
  const auto* element = dynamic_cast<const Element*>(triggerable.get());
  if (!contains(DEFAULT_THREAD) || !element || !holds(*element)) // What lies in a group within is driven with that.
    return;
  const auto defaultThread = getElementAs<LoopedTrigger>(DEFAULT_THREAD);
  if (defaultThread && defaultThread->canTrigger(triggerable) && !triggerable->getLoopedTrigger())
    connectTrigger(defaultThread, triggerable);
}

void Group::disconnectTriggerInternal(TriggerPtr trigger, TriggerablePtr triggerable)
{
  if (dropTriggerConnection(trigger, triggerable))
    return;
  const auto* element = dynamic_cast<const Element*>(triggerable.get());
  LIRKA_THROW(MissingConnectionException, "Group \"" + getName() + "\": Trigger connection between \""
                                            + trigger->getName() + "\" and \"" + (element ? element->getName() : "")
                                            + "\" does not exist!");
}

// Reports a missing connection by its result, which lets connectTrigger try another group;
// disconnectTriggerInternal turns it into an exception.
bool Group::dropTriggerConnection(const TriggerPtr& trigger, const TriggerablePtr& triggerable)
{
  const auto connection = mTriggerConnections.find(TriggerLink(trigger, triggerable));
  if (connection == mTriggerConnections.end())
    return false;
  // The extracted node is discarded, so the connection is destroyed at the end of this statement,
  // when the map no longer contains it and before the signal is sent.
  mTriggerConnections.extract(connection); // Observers shall find the listener gone.
  mTriggerConnectionChangedSignal(trigger, triggerable, false);
  return true;
}

// Reactions to changes of slots

void Group::revalidateInputSlot(const std::string& name)
{
  // The state is cleared first, so that one set during the check by the base class is not wiped
  // out.
  setState(STATE_CLEAR, "");
  Connectable::revalidateInputSlot(name);
}

// The sender's triggering order depends on where its output leads, so it is updated after a
// removal, too.
void Group::outputConnectionRemoved(DataSlotPtr slot) { followDataConnections(slot); }
}
