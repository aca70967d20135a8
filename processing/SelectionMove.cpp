#include "processing/SelectionMove.h"

#include "auxiliaries/Log.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"

namespace lirka::proc
{
namespace
{
/// The slot to which a connection leads from a slot of the role.
DataSlotPtr otherEnd(DataConnection& connection, unsigned int role)
{
  return role == DataRole::OUTPUT ? DataSlotPtr(connection.getTarget()) : connection.getSource();
}

GroupPtr rootOf(GroupPtr group)
{
  while (const GroupPtr parent = group->getGroup())
    group = parent;
  return group;
}
}

SelectionMove::SelectionMove(const GroupPtr& from, const GroupPtr& to, const std::list<ElementPtr>& elements)
  : mFrom(from),
    mTo(to),
    mElements(elements)
{
  for (const ElementPtr& element : elements)
    mMoved.insert(dynamic_cast<const Connectable*>(element.get()));
}

void SelectionMove::run()
{
  for (const ElementPtr& element : mElements)
    if (const auto connectable = boost::dynamic_pointer_cast<Connectable>(element))
      for (const unsigned int role : {DataRole::INPUT, DataRole::OUTPUT})
        for (const DataSlotPtr& slot : connectable->copyOfSlots(role))
          keepOrCut(slot);
  moveElements();
  if (rootOf(mFrom) == rootOf(mTo))
    for (const Cut& cut : mCuts)
      leadAnew(cut);
  for (const ExternalDataPtr& input : mChangedInputs)
    Group::computeAnew(input);
}

void SelectionMove::moveElements()
{
  for (const DataConnectionPtr& connection : mKept)
  {
    mFrom->unlist(connection);
    mFrom->announce(connection, Group::CONNECTION_REMOVED);
  }
  for (const ElementPtr& element : mElements)
    mTo->take(element);
  const bool held = mTo->holdTriggerChainUpdates();
  mTo->setHoldTriggerChainUpdates(true); // There can be no new loops, which each connection would look for.
  for (const DataConnectionPtr& connection : mKept)
  {
    mTo->list(connection);
    mTo->announce(connection, Group::CONNECTION_ADDED);
  }
  mTo->setHoldTriggerChainUpdates(held);
  for (const DataConnectionPtr& connection : mKept)
    Group::followDataConnections(dynamic_cast<Triggerable&>(*connection->getSource()->getParentPtr()));
}

void SelectionMove::keepOrCut(const DataSlotPtr& movedSlot)
{
  const unsigned int role = movedSlot->getRole();
  for (const DataConnectionPtr& connection : movedSlot->copyOfDataConnections())
  {
    const DataSlotPtr other = otherEnd(*connection, role);
    if (!mMoved.count(other->getParentPtr()))
    {
      cut(connection);
      const DataSlotPtr beyond = findBeyond(other);
      if (beyond && beyond->getDataConnections().empty()) // It leads nowhere, and is free from now on.
        continue;
      mCuts.push_back({movedSlot, other});
      mWaiting.insert(other);
    }
    else if (role == DataRole::INPUT) // The other end would name it again.
      mKept.push_back(connection);
  }
}

void SelectionMove::cut(const DataConnectionPtr& connection)
{
  mChangedInputs.insert(connection->getTarget());
  connection->getSource()->getParentPtr()->getGroup()->unlink(connection);
}

void SelectionMove::leadAnew(const Cut& cut)
{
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
  mChangedInputs.insert(target);
  try
  {
    Group::linkAcrossGroups(boost::static_pointer_cast<OwnedData>(output), target);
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
  const bool isNeeded = !slot->getDataConnections().empty() || mWaiting.count(slot) > 0;
  std::vector<DataSlotPtr> ends;
  for (const DataConnectionPtr& connection : beyond->copyOfDataConnections())
  {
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
  const bool isPassed = outer ? mTo->isInside(*outer) : !mTo->isInside(*slot->getParentPtr()->getGroup());
  return isPassed ? Group::findOtherSide(slot) : nullptr;
}
}
