#include "processing/undoRedo/Receivers.h"

#include "processing/AdaptationWatch.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"
#include "processing/keepParameterLinks.h"

#include <algorithm>
#include <map>

namespace lirka::proc::undoRedo
{
namespace
{
ElementPtr findElement(const GroupPtr& root, const std::string& path)
{
  return root && root->nameExists(GroupPath(path)) ? root->getElement(GroupPath(path)) : nullptr;
}

using Paths = std::map<const Element*, std::string>;

/// The element, or a group around it, may have moved since the paths were noted.
std::string formerPathOf(const Element& element, const Paths& formerPaths)
{
  if (const auto former = formerPaths.find(&element); former != formerPaths.end())
    return former->second;
  const ConstGroupPtr group = element.getGroup();
  return group && !group->isRoot() ? formerPathOf(*group, formerPaths) + "." + element.getName() : element.getName();
}
}

Receivers::Receivers(const GroupPtr& root, const std::vector<std::string>& elementPaths,
                     const std::function<void()>& edit)
{
  Paths formerPaths;
  for (const std::string& path : elementPaths)
    if (const ElementPtr element = findElement(root, path))
      formerPaths.emplace(element.get(), path);
  std::vector<ConstStepPtr> adapted;
  {
    const AdaptationWatch watch([&](const Connectable& receiver) {
      const auto step = boost::dynamic_pointer_cast<const Step>(receiver.weak_from_this().lock());
      if (!step || std::find(adapted.begin(), adapted.end(), step) != adapted.end())
        return;
      adapted.push_back(step);
      mSnapshots.emplace_back(formerPathOf(*step, formerPaths), ParameterSnapshot(*step));
    });
    edit();
  }
  for (size_t i = 0; i < adapted.size(); ++i)
    mSnapshots[i].second.forgetUnchanged(*adapted[i]);
  const auto isUnchanged = [](const auto& entry) { return entry.second.isEmpty(); };
  mSnapshots.erase(std::remove_if(mSnapshots.begin(), mSnapshots.end(), isUnchanged), mSnapshots.end());
}

void Receivers::complete(const Receivers& later)
{
  for (const auto& entry : later.mSnapshots)
  {
    const auto isSame = [&](const auto& present) { return present.first == entry.first; };
    const auto present = std::find_if(mSnapshots.begin(), mSnapshots.end(), isSame);
    if (present == mSnapshots.end())
      mSnapshots.push_back(entry);
    else
      present->second.complete(entry.second);
  }
}

void Receivers::restore(const GroupPtr& root) const
{
  if (!mSnapshots.empty())
    keepParameterLinks(root, [&] {
      for (const auto& [path, snapshot] : mSnapshots)
        if (const ElementPtr element = findElement(root, path))
          snapshot.restore(*element);
    });
}
}
