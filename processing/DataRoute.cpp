#include "processing/DataRoute.h"

#include "auxiliaries/Data.h"
#include "processing/DataConnection.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/TriggerChainHold.h"
#include "processing/exceptions.h"

#include <algorithm>

namespace lirka::proc
{
namespace
{
/// From the root on inward.
std::vector<GroupPtr> groupsAround(const DataSlotPtr& slot)
{
  std::vector<GroupPtr> groups;
  for (GroupPtr group = slot->getParentPtr()->getGroup(); group; group = group->getGroup())
    groups.push_back(group);
  std::reverse(groups.begin(), groups.end());
  return groups;
}

/// Whose data an output shows, and the sources inside groups that hand it on up to there.
std::vector<const Connectable*> sendersTo(const DataSlotPtr& output)
{
  std::vector<const Connectable*> senders = {output->getParentPtr()};
  const aux::DataPtr data = output->getData();
  if (const auto* owner = data ? dynamic_cast<const Connectable*>(data->getOwner()) : nullptr)
    senders.push_back(owner); // An output may show what another step holds.
  if (const DataSlotPtr input = output->getOtherSide())
    for (const DataConnectionPtr& connection : input->copyOfDataConnections())
      for (const Connectable* sender : sendersTo(connection->getSource()))
        senders.push_back(sender);
  return senders;
}

/// Whether what arrives at an input reaches one of its senders by connectors alone.
bool leadsBack(const ExternalDataPtr& input, const std::vector<const Connectable*>& senders)
{
  const auto sends = [&](const DataSlotPtr& slot) {
    const Connectable* owner = slot->getParentPtr();
    return !dynamic_cast<const Group*>(owner) && std::count(senders.begin(), senders.end(), owner) > 0;
  };
  const OwnedDataPtr behind = input->getSlotBehind();
  if (!behind)
    return sends(input);
  const Group::DataConnections connections = behind->copyOfDataConnections();
  return sends(behind) || std::any_of(connections.begin(), connections.end(), [&](const DataConnectionPtr& connection) {
           return leadsBack(connection->getTarget(), senders);
         });
}
}

DataRoute::DataRoute(const OwnedDataPtr& source, const ExternalDataPtr& target) : mSource(source), mTarget(target)
{
  const std::vector<GroupPtr> from = groupsAround(source), to = groupsAround(target);
  if (from.empty() || to.empty() || from.front() != to.front())
    LIRKA_THROW(aux::InvalidNameException, "\"" + source->getDataPath().toString() + "\" and \""
                                             + target->getDataPath().toString()
                                             + "\" do not belong to the same architecture.");
  const auto [left, entered] = std::mismatch(from.begin(), from.end(), to.begin(), to.end());
  mLeft.assign(std::make_reverse_iterator(from.end()), std::make_reverse_iterator(left));
  mEntered.assign(entered, to.end());
  mTargetGroup = to.back();
}

bool DataRoute::isCircle() const
{
  const Connectable* sender = mSource->getParentPtr();
  const Connectable* receiver = mTarget->getParentPtr();
  const auto isIn = [](const std::vector<GroupPtr>& groups, const Connectable* connectable) {
    return std::any_of(groups.begin(), groups.end(), [&](const GroupPtr& group) { return group.get() == connectable; });
  };
  return sender == receiver || isIn(mLeft, receiver) || isIn(mEntered, sender)
         || leadsBack(mTarget, sendersTo(mSource));
}

bool DataRoute::reaches(const OwnedDataPtr& output, const Connectable& element)
{
  const Group::DataConnections connections = output->copyOfDataConnections();
  return std::any_of(connections.begin(), connections.end(), [&](const DataConnectionPtr& connection) {
    return leadsBack(connection->getTarget(), {&element});
  });
}

void DataRoute::connect() const { mTargetGroup->link(connectUpToTarget(), mTarget); }

void DataRoute::reconnect() const
{
  const OwnedDataPtr output = connectUpToTarget();
  {
    const TriggerChainHold hold(mTargetGroup);
    mTargetGroup->link(output, mTarget);
  }
  Group::followDataConnections(output);
}

OwnedDataPtr DataRoute::connectUpToTarget() const
{
  if (isCircle())
    LIRKA_THROW(DeadlockException, "This connection would lead to a deadlock.");
  // From the source on, so that nothing lies behind a new connection but behind the last one: each hands its data to a
  // single input, and only the last one can close a loop.
  OwnedDataPtr output = mSource;
  for (const GroupPtr& group : mLeft)
  {
    const ExternalDataPtr input = group->getOrAddConnector(DataRole::OUTPUT);
    group->link(output, input);
    output = input->getSlotBehind();
  }
  for (const GroupPtr& group : mEntered)
  {
    const ExternalDataPtr input = group->getOrAddConnector(DataRole::INPUT);
    group->getGroup()->link(output, input);
    output = input->getSlotBehind();
  }
  return output;
}
}
