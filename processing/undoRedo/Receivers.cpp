#include "processing/undoRedo/Receivers.h"

#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/OwnedData.h"
#include "processing/keepParameterLinks.h"

#include <algorithm>
#include <set>

namespace lirka::proc::undoRedo
{
namespace
{
ElementPtr find(const GroupPtr& root, const std::string& path)
{
  return root->nameExists(GroupPath(path)) ? root->getElement(GroupPath(path)) : nullptr;
}

/// Goes from element to element, through the connectors of groups, and notes each once.
class Walk
{
public:
  void visit(Element& element)
  {
    if (!mVisited.insert(&element).second)
      return;
    found.push_back(&element);
    if (const auto* const group = dynamic_cast<const Group*>(&element))
      for (const ElementPtr& inner : group->findAll<Element>())
        visit(*inner);
    const auto* const connectable = dynamic_cast<const Connectable*>(&element);
    if (connectable && connectable->hasSlotForRole(DataRole::OUTPUT))
      for (const auto& [name, slot] : connectable->getDataSlots(DataRole::OUTPUT))
        follow(*slot);
  }

  std::vector<Element*> found;

private:
  void follow(const DataSlot& output)
  {
    for (const DataConnectionPtr& connection : output.copyOfDataConnections())
      if (const OwnedDataPtr behind = connection->getTarget()->getSlotBehind())
        follow(*behind);
      else if (Connectable* const receiver = connection->getTarget()->getParentPtr())
        visit(*receiver);
  }

  std::set<const Element*> mVisited;
};
}

Receivers::Receivers(const GroupPtr& root, const std::vector<std::string>& elementPaths)
{
  Walk walk;
  for (const std::string& path : elementPaths)
    if (const ElementPtr element = find(root, path))
      walk.visit(*element);
  for (const Element* element : walk.found)
    mSnapshots.emplace_back(element->getFullPath(), ParameterSnapshot(*element));
}

void Receivers::forgetUnchanged(const GroupPtr& root)
{
  for (auto& [path, snapshot] : mSnapshots)
    if (const ElementPtr element = find(root, path))
      snapshot.forgetUnchanged(*element);
    else // as one that was deleted, whose parameters come back with it
      snapshot = {};
  const auto isUnchanged = [](const auto& entry) { return entry.second.isEmpty(); };
  mSnapshots.erase(std::remove_if(mSnapshots.begin(), mSnapshots.end(), isUnchanged), mSnapshots.end());
}

void Receivers::restore(const GroupPtr& root) const
{
  if (!mSnapshots.empty())
    keepParameterLinks(root, [&] {
      for (const auto& [path, snapshot] : mSnapshots)
        if (const ElementPtr element = find(root, path))
          snapshot.restore(*element);
    });
}
}
