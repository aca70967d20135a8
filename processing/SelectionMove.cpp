/*
 * Moves the elements in a fixed course: run() notes which threads drive them, takes their
 * connections off the group's list, hands the elements over, and only then builds up the rest.
 * Connections to the outside become cuts, which leadAnew() turns into links to the slots that
 * findEnds() reaches through passed connectors. Before an input changes, noteChange() stores the
 * places of its data, by which restoreOrder() sorts at the end. Cuts and places are not cleared,
 * so one object serves for one run().
 */
#include "processing/SelectionMove.h"

#include "auxiliaries/Log.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/DataRoute.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/TriggerChainHold.h"
#include "processing/computeTogether.h"
#include "processing/elementNames.h"

#include <algorithm>

namespace lirka::proc
{
namespace
{
/// The slot to which a connection leads from a slot of the role.
DataSlotPtr otherEnd(DataConnection& connection, unsigned int role)
{
  return role == DataRole::OUTPUT ? DataSlotPtr(connection.getTarget()) : connection.getSource();
}
}

SelectionMove::SelectionMove(const GroupPtr& from, const GroupPtr& to, const std::list<ElementPtr>& elements)
  : mFrom(from),
    mTo(to),
    mElements(elements)
{
  // Raw pointers suffice for comparing parents, since mElements keeps the elements alive.
  for (const ElementPtr& element : elements)
    mMoved.insert(dynamic_cast<const Connectable*>(element.get()));
}

void SelectionMove::run()
{
  // Read before the move, while the listener lists still show the old places.
  std::vector<Drive> drives;
  for (const ElementPtr& element : mElements)
    noteDrives(element, drives);
  moveElements(unlistConnections());
  restoreDrives(drives);
  // Between two separate trees nothing is led anew. The inputs that lost a connection are in
  // mChangedInputs all the same, and are brought up to date below.
  if (Group::rootOf(mFrom) == Group::rootOf(mTo))
    for (const Cut& cut : mCuts)
      leadAnew(cut);
  // Has to follow the last link, since link() and findEnds() go on adding changed inputs.
  for (const ExternalDataPtr& input : mChangedInputs)
    restoreOrder(input);
  std::set<TriggerablePtr> receivers;
  for (const ExternalDataPtr& input : mChangedInputs)
    collectReceivers(input, receivers);
  computeTogether(receivers);
}

void SelectionMove::noteDrives(const ElementPtr& element, std::vector<Drive>& drives)
{
  const auto noteDrive = [&](const LoopedTriggerPtr& thread, const TriggerablePtr& listener) {
    const Trigger::Listeners& all = thread->getListeners();
    // A listener that is missing from the list gets the size of the list as its place.
    drives.push_back({thread, listener, size_t(std::find(all.begin(), all.end(), listener) - all.begin())});
  };
  const auto listener = boost::dynamic_pointer_cast<Triggerable>(element);
  const LoopedTriggerPtr thread = listener && listener->isLooped() ? listener->getLoopedTrigger() : nullptr;
  if (thread && thread->getName() != DEFAULT_THREAD) // which drives whoever has no other
    noteDrive(thread, listener);
  // If thread and listener are both moved, the pair can be noted twice, but with the same place.
  if (const auto moved = boost::dynamic_pointer_cast<LoopedTrigger>(element))
    for (const TriggerablePtr& driven : moved->getListeners())
      noteDrive(moved, driven);
  if (const auto group = boost::dynamic_pointer_cast<const Group>(element))
    for (const auto& [name, inner] : group->getElements())
      noteDrives(inner, drives);
}

void SelectionMove::restoreDrives(const std::vector<Drive>& drives)
{
  std::vector<Drive> inOrder = drives;
  // The lowest places come first, so that those that belong before a listener are back when its
  // place is counted. If B and C were taken from A, B, C, then B returns to 1 and after it C to 2.
  std::sort(inOrder.begin(), inOrder.end(),
            [](const Drive& left, const Drive& right) { return left.place < right.place; });
  for (const auto& [thread, listener, place] : inOrder)
    if (const GroupPtr group = thread->getGroup(); group && thread->testIfCanBeConnectedTo(listener))
    {
      group->connectTrigger(thread, listener);
      thread->moveListener(listener, place);
    }
}

SelectionMove::DataConnections SelectionMove::unlistConnections()
{
  // A connection between two moved elements is met from both ends, and the set keeps it once.
  std::set<DataConnectionPtr> all;
  std::map<DataConnectionPtr, Cut> toCut;
  for (const ElementPtr& element : mElements)
    if (const auto connectable = boost::dynamic_pointer_cast<Connectable>(element))
      for (const unsigned int role : {DataRole::INPUT, DataRole::OUTPUT})
        for (const DataSlotPtr& slot : connectable->copyOfSlots(role))
          for (const DataConnectionPtr& connection : slot->copyOfDataConnections())
          {
            all.insert(connection);
            const DataSlotPtr other = otherEnd(*connection, role);
            if (!mMoved.count(other->getParentPtr()))
              toCut.insert({connection, {slot, other}});
          }
  DataConnections kept;
  for (const DataConnectionPtr& connection : mFrom->unlistAll(all))
  {
    const auto entry = toCut.find(connection);
    if (entry == toCut.end())
    {
      kept.push_back(connection);
      continue;
    }
    // Noted while the input still has the connection, since the place of its data could not be
    // told afterwards.
    noteChange(connection->getTarget());
    mFrom->cut(connection);
    const DataSlotPtr beyond = findBeyond(entry->second.other);
    if (beyond && beyond->getDataConnections().empty()) // It leads nowhere, and is free from now on.
      continue;
    mCuts.push_back(entry->second);
    // One entry for each cut, so that a slot with two cuts stands here twice.
    mWaiting.insert(entry->second.other);
  }
  return kept;
}

void SelectionMove::moveElements(const DataConnections& kept)
{
  // Announced while the elements still lie in the old group.
  for (const DataConnectionPtr& connection : kept)
    mFrom->announce(connection, Group::CONNECTION_REMOVED);
  for (const ElementPtr& element : mElements)
    mTo->take(element);
  {
    const TriggerChainHold hold(mTo); // There can be no new loops, which each connection would look for.
    for (const DataConnectionPtr& connection : kept)
    {
      mTo->list(connection);
      mTo->announce(connection, Group::CONNECTION_ADDED);
    }
  }
  for (const DataConnectionPtr& connection : kept)
    Group::followDataConnections(connection->getSource());
}

void SelectionMove::cut(const DataConnectionPtr& connection)
{
  noteChange(connection->getTarget());
  // The group is that of the source's parent, which need not be mFrom or mTo.
  connection->getSource()->getParentPtr()->getGroup()->unlink(connection);
}

void SelectionMove::noteChange(const ExternalDataPtr& input)
{
  if (mChangedInputs.insert(input).second)
    rememberOrder(input);
}

void SelectionMove::rememberOrder(const ExternalDataPtr& input)
{
  const auto [entry, isNew] = mPlaces.try_emplace(input);
  if (!isNew)
    return;
  // Data that occurs twice keeps its first place: at 0 and 2 it counts as 0.
  for (unsigned int i = 0; i < input->getDataCount(); ++i)
    entry->second.insert({input->getData(i), i});
  // A cut before the connector alters these inputs too, and link() may later lead a connection
  // straight to one of them. By then it would be too late to note their order.
  if (const OwnedDataPtr behind = input->getSlotBehind())
    for (const DataConnectionPtr& connection : behind->copyOfDataConnections())
      rememberOrder(connection->getTarget());
}

void SelectionMove::restoreOrder(const ExternalDataPtr& input) const
{
  const auto& places = mPlaces.at(input);
  const auto placeOf = [&](const DataConnectionPtr& connection) {
    // Looked up by data, since a new connection may bring the same data from another slot. Data
    // that was not noted gets the number of noted ones: after places 0 and 1 it gets 2.
    const auto place = places.find(connection->getSource()->getData());
    return place == places.end() ? places.size() : place->second;
  };
  DataConnections connections = input->copyOfDataConnections();
  std::stable_sort(
    connections.begin(), connections.end(),
    [&](const DataConnectionPtr& left, const DataConnectionPtr& right) { return placeOf(left) < placeOf(right); });
  if (connections.size() > 1)
    input->getParentPtr()->getGroup()->arrange(input, connections);
}

void SelectionMove::leadAnew(const Cut& cut)
{
  // Erases a single entry. Erasing by value would drop those of other cuts at the same slot, and
  // findEnds() would cut connections that these still need.
  mWaiting.erase(mWaiting.find(cut.other));
  for (const DataSlotPtr& end : findEnds(cut.other))
    if (end->getRole() == DataRole::OUTPUT)
      link(end, cut.moved);
    else
      link(cut.moved, end);
}

void SelectionMove::link(const DataSlotPtr& output, const DataSlotPtr& input)
{
  const auto target = boost::static_pointer_cast<ExternalData>(input);
  noteChange(target);
  try
  {
    DataRoute(boost::static_pointer_cast<OwnedData>(output), target).reconnect();
  }
  catch (const aux::ExceptionBase& error) // which must not cost the others their connections
  {
    aux::Singleton<aux::Log>::getInstance()->error("The connection from \"" + output->getDataPath().toString()
                                                     + "\" to \"" + input->getDataPath().toString()
                                                     + "\" is lost: " + error.getMessage(),
                                                   "lirka::proc::SelectionMove::link()");
  }
}

std::vector<DataSlotPtr> SelectionMove::findEnds(const DataSlotPtr& slot)
{
  const DataSlotPtr beyond = findBeyond(slot);
  if (!beyond)
    return {slot};
  // With two cuts at a slot that has no other connections, the first still finds an entry in
  // mWaiting and leaves all as it is; the second finds none and cuts what lies beyond.
  const bool isNeeded = !slot->getDataConnections().empty() || mWaiting.count(slot) > 0;
  std::vector<DataSlotPtr> ends;
  for (const DataConnectionPtr& connection : beyond->copyOfDataConnections())
  {
    // Read before the cut. If this is again a passed connector, now left without connections, the
    // next call clears it in its turn.
    const DataSlotPtr next = otherEnd(*connection, beyond->getRole());
    if (!isNeeded)
      cut(connection);
    for (const DataSlotPtr& end : findEnds(next))
      ends.push_back(end);
  }
  return ends;
}

DataSlotPtr SelectionMove::findBeyond(const DataSlotPtr& slot) const
{
  const auto* outer = dynamic_cast<const Group*>(slot->getParentPtr());
  // A group's own slot is passed when the target lies in that group, the slot of an element when
  // the target lies outside the element's group. If elements go from A into C, which lies in B in
  // A, a slot of B is passed, and the search goes on at its inner side.
  const bool isPassed = outer ? mTo->isInside(*outer) : !mTo->isInside(*slot->getParentPtr()->getGroup());
  return isPassed ? slot->getOtherSide() : nullptr;
}
}
