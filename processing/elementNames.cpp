/*
 * Checks the names of elements and repairs them in the tree of a group before it is used, along
 * with the paths that refer to them. A repair first collects the elements of a group, then lets
 * them claim their names, and only then renames those that went without. Inner groups are repaired
 * in the same way, and their renamings are handed outwards with the group's name in front. At the
 * end the keys of groups and the paths in links, records and listeners are brought into line.
 */
#include "processing/elementNames.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Group.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc
{
using aux::ConfigurationNode;

// Returns only the first fault found, and an empty string for a usable name. Whether the name is
// already taken is not checked here.
std::string findFaultInName(const std::string& name, bool isLoopedTrigger)
{
  if (name.find('.') != std::string::npos)
    return "This name contains an invalid character (\".\")";
  if (name.empty())
    return "This element cannot have an empty name.";
  if (name == DEFAULT_THREAD && !isLoopedTrigger)
    return "The name \"" + name + "\" is kept for the trigger that drives the architecture.";
  return "";
}

// Turns "a.b" into "a_b". The result may be taken already, so findFreeName() tests it again.
std::string withoutFault(const std::string& name)
{
  if (name.empty())
    return "element";
  return name == DEFAULT_THREAD ? name + " 2" : aux::replaceAll(name, ".", "_");
}

namespace
{
/// Old and new beginnings of paths.
using Renamings = std::vector<std::pair<std::string, std::string>>;

// A beginning matches only up to the end of the path, a dot or a bracket: with "arm" renamed to
// "arm 2", "arm.speed" becomes "arm 2.speed" while "army" stays. The longest match wins, so that
// an entry for "arm.grip" goes before one for "arm", and the earlier of two equal ones is used.
std::string follow(const Renamings& renamings, const std::string& path)
{
  const std::pair<std::string, std::string>* longest = nullptr;
  for (const auto& renaming : renamings)
  {
    const size_t size = renaming.first.size();
    const bool isMatch =
      path.compare(0, size, renaming.first) == 0 && (path.size() == size || path[size] == '.' || path[size] == '[');
    if (isMatch && (!longest || size > longest->first.size()))
      longest = &renaming;
  }
  return longest ? longest->second + path.substr(longest->first.size()) : path;
}

void followIn(const Renamings& renamings, ConfigurationNode& node, const char* key)
{
  if (const auto entry = node.find(key); entry != node.not_found())
    entry->second.data() = follow(renamings, entry->second.data());
}

/// Keys cannot be changed in place.
template<class NewKey> void changeKeys(ConfigurationNode& node, const NewKey& newKey)
{
  ConfigurationNode changed(node.data());
  // The contents are swapped over rather than copied, and order and duplicate keys are kept. The
  // new key must be worked out before the swap empties the entry.
  for (auto& entry : node)
    changed.push_back({newKey(entry), ConfigurationNode()})->second.swap(entry.second);
  node.swap(changed);
}

void followIn(const Renamings& renamings, ConfigurationNode& group)
{
  // Covers this group's own sections only; inner groups are handled by their own run.
  for (auto& [section, content] : group)
  {
    if (section == "records")
      changeKeys(content, [&](const auto& entry) { return follow(renamings, entry.first); });
    for (auto& entry : content)
      if (section == "connections" || section == "parameter links")
        for (const char* key : {"source", "target", "source element", "target element"})
          followIn(renamings, entry.second, key);
      else if (section == "triggers")
        for (auto& [key, list] : entry.second)
          for (auto& value : list) // Only listeners are a list.
            value.second.data() = follow(renamings, value.second.data());
  }
}

/// Looks at the names of one group's elements, and at those in the groups inside it.
class NameRepair
{
public:
  NameRepair(const Group* present, const std::string& groupName, ConfigurationNode& node)
    : mPresent(present),
      mGroupName(groupName),
      mNode(node)
  {}

  Renamings run();

private:
  struct Entry
  {
    std::string name;
    std::string key; // of a group, where its name stands a second time
    ConfigurationNode* node;
    bool isLoopedTrigger;
    bool isGroup;
    bool keepsName;
  };

  void listElements();
  void addElement(const std::string& section, const std::string& key, ConfigurationNode& node);
  void claimNames();
  bool isFree(const std::string& name, bool isLoopedTrigger) const;
  std::string findFreeName(const Entry& element) const;
  void rename(const Entry& element, const std::string& name);

  const Group* const mPresent; // null for one that is not there yet
  const std::string mGroupName;
  ConfigurationNode& mNode;
  std::vector<Entry> mElements;
  std::map<std::string, std::string> mOwners; // by name
  Renamings mRenamings;
};

void NameRepair::addElement(const std::string& section, const std::string& key, ConfigurationNode& node)
{
  const bool isGroup = section == "groups" || section == "networks";
  const bool isConnector = key == "lirka.processing.sources.GroupSource" || key == "lirka.processing.sinks.GroupSink";
  if (isConnector || !node.data().empty() || (!isGroup && key.empty())) // The last two are values of a parameter.
    return;
  const auto name = node.find("name");
  const std::string ownName = name == node.not_found() ? "" : name->second.data();
  // A group without a name of its own goes by its key.
  mElements.push_back(
    {isGroup && ownName.empty() ? key : ownName, isGroup ? key : "", &node, section == "triggers", isGroup, true});
}

void NameRepair::listElements()
{
  for (auto& [section, content] : mNode)
    if (section == "steps" || section == "triggers" || section == "networks" || section == "groups")
      for (auto& [key, node] : content)
        addElement(section, key, node);
    else if (section == "connectors")
      for (const auto& connector : content)
        mOwners.emplace(connector.first, "connector");
}

void NameRepair::claimNames()
{
  for (size_t i = 0; i < mElements.size(); ++i)
  {
    Entry& element = mElements[i];
    const bool isDefault =
      element.isLoopedTrigger && (element.name == DEFAULT_THREAD || element.name == FORMER_DEFAULT_THREAD);
    // A group may be described in several parts, and the default thread under two names.
    const std::string owner = isDefault ? DEFAULT_THREAD : element.isGroup ? "group " + element.key : std::to_string(i);
    element.keepsName = findFaultInName(element.name, element.isLoopedTrigger).empty()
                        && mOwners.emplace(element.name, owner).first->second == owner;
  }
}

bool NameRepair::isFree(const std::string& name, bool isLoopedTrigger) const
{
  // The present group is asked only about new names. An element that it contains already can
  // therefore keep its name.
  return findFaultInName(name, isLoopedTrigger).empty() && !mOwners.count(name)
         && !(mPresent && mPresent->contains(name));
}

std::string NameRepair::findFreeName(const Entry& element) const
{
  // Fails for anything but a group, whose key is empty and thus a faulty name.
  if (isFree(element.key, element.isLoopedTrigger))
    return element.key;
  const std::string base = withoutFault(element.name);
  std::string name = base;
  // If "a" and "a 2" are taken, the result is "a 3".
  for (int i = 2; !isFree(name, element.isLoopedTrigger); ++i)
    name = base + " " + std::to_string(i);
  return name;
}

void NameRepair::rename(const Entry& element, const std::string& name)
{
  const std::string fault = findFaultInName(element.name, element.isLoopedTrigger);
  aux::Singleton<aux::Log>::getInstance()->warning("The element \"" + element.name + "\" of group \"" + mGroupName
                                                     + "\" is called \"" + name + "\" from now on. "
                                                     + (fault.empty() ? "Another element has its name." : fault),
                                                   "lirka::proc::repairNames()");
  // If the old name has an owner, paths with that name mean the owner and must not follow this
  // element.
  if (!mOwners.count(element.name))
    mRenamings.emplace_back(element.name, name);
  // Reserves the new name against the elements still to come.
  mOwners.emplace(name, "");
  // A group without this entry has its name only in its key, which run() changes later.
  if (!element.isGroup || element.node->count("name") != 0)
    element.node->put("name", name);
}

Renamings NameRepair::run()
{
  listElements();
  // All claims come before the first renaming. With "a.b" followed by "a_b", the first becomes
  // "a_b 2" instead of taking the name of the second.
  claimNames();
  std::map<const ConfigurationNode*, std::string> keys;
  for (const Entry& element : mElements)
  {
    const std::string name = element.keepsName ? element.name : findFreeName(element);
    if (!element.keepsName)
      rename(element, name);
    if (!element.isGroup)
      continue;
    keys[element.node] = name;
    // If "arm" becomes "arm 2" and its "grip" becomes "grip 2", this adds "arm.grip" to "arm
    // 2.grip 2".
    for (const auto& [before, after] : NameRepair(nullptr, name, *element.node).run())
      mRenamings.emplace_back(element.name + "." + before, name + "." + after);
  }
  // Last use of the node addresses: changeKeys() moves the contents into new nodes, after which
  // the pointers in mElements and keys are stale for groups.
  for (auto& [section, content] : mNode)
    if (section == "networks" || section == "groups")
      changeKeys(content, [&](const auto& entry) {
        const auto key = keys.find(&entry.second);
        return key == keys.end() ? entry.first : key->second;
      });
  if (!mRenamings.empty())
    followIn(mRenamings, mNode);
  return mRenamings;
}
}

// The list of renamings is dropped here, so paths outside the node are not adjusted.
void repairNames(const Group& group, ConfigurationNode& node) { NameRepair(&group, group.getName(), node).run(); }

void renameInFile(ConfigurationNode& group, const std::string& from, const std::string& to)
{
  // Adjusts links, records and listeners, but not the names of the triggers themselves, which are
  // plain values and not lists. The loop below does that.
  followIn({{from, to}}, group);
  if (const auto triggers = group.find("triggers"); triggers != group.not_found())
    for (auto& [classId, trigger] : triggers->second)
      followIn({{from, to}}, trigger, "name");
}
}
