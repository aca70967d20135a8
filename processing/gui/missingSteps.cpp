#include "processing/gui/missingSteps.h"

#include "auxiliaries/partOf.h"
#include "processing/Group.h"
#include "processing/exceptions.h"

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;
using lirka::aux::partOf;
using lirka::aux::retrievePart;

namespace
{
const char* const MISSING = "missing steps";

/// Puts the steps of one group back among its other elements.
class Returner
{
public:
  Returner(proc::Group& group, ConfigurationNode& node)
    : mGroup(group),
      mRead(group.getLastReadConfiguration()),
      mNode(node)
  {}

  void addAll()
  {
    for (const auto& step : partOf(mRead, MISSING))
      if (const auto name = step.second.get<std::string>("name"); !mGroup.contains(name)) // Nothing has replaced it.
      {
        mNames.insert(name);
        retrievePart(mNode, "steps").push_back(step);
      }
    if (mNames.empty())
      return;
    addPlaces();
    addConnections();
    addListeners();
    completeLinks();
    addPlugins();
  }

private:
  void addPlaces()
  {
    for (const auto& entry : partOf(mRead, "ui"))
      if (mNames.count(entry.second.get("step", "")))
        retrievePart(mNode, "ui").push_back(entry);
  }

  void addConnections()
  {
    for (const auto& entry : partOf(mRead, "connections"))
    {
      const auto ownerOf = [&](const char* end) {
        const std::string slot = entry.second.get(end, "");
        return slot.substr(0, slot.find('.'));
      };
      const std::string source = ownerOf("source"), target = ownerOf("target");
      const auto isThere = [&](const std::string& name) { return mNames.count(name) || mGroup.contains(name); };
      if ((mNames.count(source) || mNames.count(target)) && isThere(source) && isThere(target))
        retrievePart(mNode, "connections").push_back(entry);
    }
  }

  void addListeners()
  {
    for (const auto& [classId, trigger] : partOf(mRead, "triggers"))
      for (const auto& listener : partOf(trigger, "listeners"))
        if (mNames.count(listener.second.data()))
          for (auto& [sameId, written] : retrievePart(mNode, "triggers"))
            if (written.get("name", "") == trigger.get("name", ""))
              retrievePart(written, "listeners").push_back(listener);
  }

  /// Those of parameters were written without the ends that nobody could find.
  void completeLinks()
  {
    const auto written = mNode.find("parameter links");
    if (written == mNode.not_found())
      return;
    for (const auto& read : partOf(mRead, "parameter links"))
      for (auto& link : written->second)
        if (isRestOf(link.second, read.second))
        {
          link.second = read.second;
          break;
        }
  }

  bool isRestOf(const ConfigurationNode& link, const ConfigurationNode& read) const
  {
    bool lacksEnd = false;
    for (const std::string end : {"source", "target"})
    {
      const std::string element = read.get(end + " element", ""), parameter = link.get(end + " parameter", "");
      const bool isMissing = mNames.count(element) > 0;
      lacksEnd |= isMissing;
      if (isMissing ? parameter != "(not set)"
                    : element != link.get(end + " element", "") || parameter != read.get(end + " parameter", ""))
        return false;
    }
    return lacksEnd && link.get("type", "") == read.get("type", "");
  }

  void addPlugins()
  {
    for (const auto& plugin : partOf(partOf(mRead, "meta"), "required plugins"))
    {
      ConfigurationNode& written = retrievePart(retrievePart(mNode, "meta"), "required plugins");
      if (std::find(written.begin(), written.end(), plugin) == written.end())
        written.push_back(plugin);
    }
  }

  const proc::Group& mGroup;
  const ConfigurationNode& mRead;
  ConfigurationNode& mNode;
  std::set<std::string> mNames;
};
}

void keepMissingSteps(proc::Group& group)
{
  ConfigurationNode missing;
  ConfigurationNode& read = group.getLastReadConfiguration();
  for (const auto& step : partOf(read, "steps"))
    if (const std::string name = step.second.get("name", ""); !name.empty() && !group.contains(name))
      missing.push_back(step);
  retrievePart(read, MISSING) = missing;
  for (const GroupPtr& inner : group.findAll<proc::Group>())
    if (!inner->isLinked()) // whose own file keeps them
      keepMissingSteps(*inner);
}

void keepDataOfMissingSteps(proc::Group& group, const ConfigurationNode& data)
{
  for (auto& [classId, step] : getMissingSteps(group))
    if (const ConfigurationNode& stored = partOf(data, step.get("name", "")); !stored.empty())
      retrievePart(step, "stored data") = stored;
  for (const GroupPtr& inner : group.findAll<proc::Group>())
    if (!inner->isLinked())
      keepDataOfMissingSteps(*inner, partOf(data, inner->getName()));
}

ConfigurationNode& getMissingSteps(proc::Group& group)
{
  return retrievePart(group.getLastReadConfiguration(), MISSING);
}

void addMissingSteps(proc::Group& group, ConfigurationNode& node)
{
  Returner(group, node).addAll();
  const auto groups = node.find("groups");
  if (groups == node.not_found())
    return;
  for (auto& [name, content] : groups->second)
    if (const auto inner = group.contains(name) ? group.getElementAs<proc::Group>(GroupPath(name)) : GroupPtr();
        inner && !inner->isLinked())
      addMissingSteps(*inner, content);
}

void writeWithMissingSteps(const ElementPtr& element, ConfigurationNode& node)
{
  element->writeConfiguration(node);
  if (const auto group = boost::dynamic_pointer_cast<proc::Group>(element))
    addMissingSteps(*group, node);
}

namespace
{
bool hasMissingSteps(proc::Group& group)
{
  const auto groups = group.findAll<proc::Group>();
  return !getMissingSteps(group).empty()
         || std::any_of(groups.begin(), groups.end(), [](const GroupPtr& inner) { return hasMissingSteps(*inner); });
}
}

void readWithMissingSteps(const ElementPtr& element, const ConfigurationNode& node)
{
  const auto group = boost::dynamic_pointer_cast<proc::Group>(element);
  if (!group)
    return element->readConfiguration(node);
  try
  {
    group->readConfiguration(node);
  }
  catch (const ArchitectureLoadingException&)
  {
    keepMissingSteps(*group);
    if (!hasMissingSteps(*group)) // of which users know since they opened the file
      throw;
  }
}
}
