#include "processing/ConsistencyIssue.h"

#include "processing/Group.h"
#include "processing/LoopedTrigger.h"

namespace lirka::proc
{
std::string LoopedElementInNonLoopedGroup::getDescription() const
{
  return "The looped element \"" + mElement->getName() + "\" is placed in a group which is not looped itself.";
}

std::string LoopedElementNotConnected::getDescription() const
{
  return "The element \"" + mElement->getName() + "\" is not connected to a looped trigger.";
}

std::vector<boost::shared_ptr<ConsistencyIssue>> Group::checkConsistency() const
{
  const std::vector<LoopedTriggerPtr> triggers = listLoopedTriggers(false);
  std::vector<boost::shared_ptr<ConsistencyIssue>> issues;
  for (const ElementPtr& element : copyOfElements())
  {
    const auto triggerable = boost::dynamic_pointer_cast<const Triggerable>(element);
    if (!triggerable || boost::dynamic_pointer_cast<const Trigger>(element))
      continue;
    const bool isDriven = std::any_of(triggers.begin(), triggers.end(), [&](const LoopedTriggerPtr& trigger) {
      return trigger->isListener(triggerable);
    });
    if (triggerable->isLooped() && !isLooped() && !isRoot())
      issues.push_back(boost::make_shared<LoopedElementInNonLoopedGroup>(element));
    else if (triggerable->isLooped() && isRoot() && !isDriven)
      issues.push_back(boost::make_shared<LoopedElementNotConnected>(element));
    if (const auto group = boost::dynamic_pointer_cast<const Group>(element))
      for (const auto& issue : group->checkConsistency())
        issues.push_back(issue);
  }
  return issues;
}
}
