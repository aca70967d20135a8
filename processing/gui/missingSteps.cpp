#include "processing/gui/missingSteps.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/partOf.h"
#include "processing/Group.h"
#include "processing/elementNames.h"
#include "processing/exceptions.h"
#include "processing/keepParameterLinks.h"

namespace lirka::proc::gui
{
using lirka::aux::ConfigurationNode;
using lirka::aux::partOf;
using lirka::aux::retrievePart;

namespace
{
const char* const MISSING = "missing steps";
const char* const MISSING_SCRIPTS = "missing scripts";
const char* const STORED_DATA = "stored data"; // which elements read beside their parameters

/// The element of a group to which one end of a connection belongs.
std::string ownerOf(const ConfigurationNode& connection, const std::string& end)
{
  const std::string path = connection.get(end, "");
  return path.substr(0, path.find('.'));
}

/// Between the same neighbours as before, since their order tells what computes first. Returns how many there are.
template<class Lacks>
size_t addLacking(const char* key, const ConfigurationNode& from, ConfigurationNode& to, const Lacks& lacks)
{
  const ConfigurationNode& read = partOf(from, key);
  const auto isLacking = [&](const auto& entry) { return lacks(entry.second); };
  const size_t count = std::count_if(read.begin(), read.end(), isLacking);
  if (count == 0)
    return 0;
  ConfigurationNode& written = retrievePart(to, key);
  auto place = written.begin();
  for (const auto& entry : read)
    if (isLacking(entry))
      place = std::next(written.insert(place, entry));
    else if (const auto present = std::find(place, written.end(), entry); present != written.end())
      place = std::next(present);
  return count;
}

/// Also those of groups in it, since users are asked about plug-ins only for the whole file.
bool lacksSteps(proc::Group& group)
{
  const ConfigurationNode& missing = partOf(group.getLastReadConfiguration(), MISSING);
  const auto groups = group.findAll<proc::Group>();
  return group.countDefinitionErrors() > 0
         || std::any_of(missing.begin(), missing.end(),
                        [&](const auto& step) { return !group.contains(step.second.get("name", "")); })
         || std::any_of(groups.begin(), groups.end(), [](const GroupPtr& inner) { return lacksSteps(*inner); });
}

/// Puts the steps of one group back among its other elements.
class Returner
{
public:
  Returner(proc::Group& group, ConfigurationNode& node)
    : mGroup(group),
      mRead(group.getLastReadConfiguration()),
      mNode(node)
  {}

  /// Returns how many entries of the file nobody could read for now.
  size_t addAll()
  {
    const size_t steps = addSteps();
    completeLinks();
    const size_t scripts = addScripts();
    if (scripts > 0 || lacksSteps(mGroup))
      addPlugins();
    addPlaces();
    return steps + scripts + addConnections() + addListeners();
  }

private:
  bool isThere(const std::string& name) const { return mNames.count(name) || mGroup.contains(name); }

  /// Whether nobody could find an element that files still name.
  bool isMissing(const std::string& path) const
  {
    return isThere(path.substr(0, path.find('.'))) && !mGroup.nameExists(GroupPath(path));
  }

  size_t addSteps()
  {
    size_t count = 0;
    for (const auto& step : partOf(mRead, MISSING))
      if (const auto name = step.second.get<std::string>("name"); !mGroup.contains(name)) // Nothing has replaced it.
      {
        mNames.insert(name);
        retrievePart(mNode, "steps").push_back(step);
        ++count;
      }
    return count;
  }

  size_t addScripts()
  {
    size_t count = 0;
    for (const auto& script : partOf(mRead, MISSING_SCRIPTS))
      if (!mGroup.checkScriptNameExists(script.second.get("configuration.name", "")))
      {
        retrievePart(mNode, "scripts").push_back(script);
        ++count;
      }
    return count;
  }

  void addPlaces()
  {
    for (const auto& entry : partOf(mRead, "ui"))
      if (mNames.count(entry.second.get("step", "")))
        retrievePart(mNode, "ui").push_back(entry);
  }

  size_t addConnections()
  {
    return addLacking("connections", mRead, mNode, [&](const ConfigurationNode& entry) {
      const std::string source = ownerOf(entry, "source"), target = ownerOf(entry, "target");
      return (mNames.count(source) || mNames.count(target)) && isThere(source) && isThere(target);
    });
  }

  size_t addListeners()
  {
    size_t count = 0;
    for (const auto& [classId, trigger] : partOf(mRead, "triggers"))
      for (auto& [sameId, written] : retrievePart(mNode, "triggers"))
        if (written.get("name", "") == trigger.get("name", ""))
          count += addLacking("listeners", trigger, written, [&](const ConfigurationNode& listener) {
            return mNames.count(listener.data()) > 0 || isAtRest(listener.data(), written);
          });
    return count;
  }

  /// Whether it is a group that no thread can drive while the steps that loop in it are missing. The default thread
  /// finds linked ones again by itself.
  bool isAtRest(const std::string& name, const ConfigurationNode& trigger) const
  {
    const auto group = mGroup.contains(name) ? mGroup.getElementAs<proc::Group>(GroupPath(name)) : GroupPtr();
    const bool isExpected = group && group->isLinked() && trigger.get("name", "") == DEFAULT_THREAD;
    return group && !group->isLooped() && !isExpected && lacksSteps(*group);
  }

  /// Whether the element is there, but not its parameter, such as one that the file of a linked group calls otherwise
  /// now.
  bool lacksParameter(const std::string& path, const std::string& parameter) const
  {
    return !path.empty() && mGroup.nameExists(GroupPath(path))
           && !findParameter(mGroup.getElement(GroupPath(path)), parameter);
  }

  /// Links of parameters were written without the ends that nobody could find, also in groups whose file is missing.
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
      const std::string element = end + " element", parameter = end + " parameter";
      const std::string path = read.get(element, ""), name = read.get(parameter, "");
      const bool isSet = link.get(parameter, "") != "(not set)", isSameElement = link.get(element, "") == path;
      if (!isSet && isSameElement && lacksParameter(path, name))
        lacksEnd = true;
      else if (!isSet && link.count(element) == 0)
        lacksEnd |= isMissing(path);
      else if (!isSameElement || link.get(parameter, "") != name)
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

  proc::Group& mGroup;
  const ConfigurationNode& mRead;
  ConfigurationNode& mNode;
  std::set<std::string> mNames;
};

/// What belongs to steps that are not there, such as those that a linked file calls otherwise now.
ConfigurationNode findUnclaimed(const proc::Group& group, const ConfigurationNode& data, std::string& names)
{
  ConfigurationNode unclaimed;
  for (const auto& [name, stored] : data)
    if (!group.contains(name))
    {
      unclaimed.push_back({name, stored});
      names += (names.empty() ? "\"" : ", \"") + (group.isRoot() ? "" : group.getFullPath() + ".") + name + "\"";
    }
    else if (const auto inner = group.getElementAs<proc::Group>(GroupPath(name)))
      if (const ConfigurationNode part = findUnclaimed(*inner, stored, names); !part.empty())
        unclaimed.push_back({name, part});
  return unclaimed;
}

/// What only the former part holds stays, such as that of other steps in the same group.
void renew(ConfigurationNode& former, const ConfigurationNode& part)
{
  former.data() = part.data();
  for (const auto& [name, inner] : part)
    renew(retrievePart(former, name), inner);
}

/// Returns the names of the steps that lack.
std::string keepUnclaimed(proc::Group& linked, const ConfigurationNode& data)
{
  std::string names;
  if (const ConfigurationNode unclaimed = findUnclaimed(linked, data, names); !unclaimed.empty())
    renew(retrievePart(linked.getLastReadConfiguration(), STORED_DATA), unclaimed);
  return names;
}
}

void keepMissingSteps(proc::Group& group)
{
  ConfigurationNode missing, scripts;
  ConfigurationNode& read = group.getLastReadConfiguration();
  for (const auto& step : partOf(read, "steps"))
    if (const std::string name = step.second.get("name", ""); !name.empty() && !group.contains(name))
      missing.push_back(step);
  retrievePart(read, MISSING) = missing;
  for (const auto& script : partOf(read, "scripts"))
    if (!group.checkScriptNameExists(script.second.get("configuration.name", "")))
      scripts.push_back(script);
  retrievePart(read, MISSING_SCRIPTS) = scripts;
  for (const GroupPtr& inner : group.findAll<proc::Group>())
    if (!inner->isLinked())
      keepMissingSteps(*inner);
    else // whose own file keeps them, but not what they have learned here
      keepUnclaimed(*inner, partOf(partOf(partOf(read, "groups"), inner->getName()), STORED_DATA));
}

void keepDataOfMissingSteps(proc::Group& group, const ConfigurationNode& data)
{
  for (auto& [classId, step] : getMissingSteps(group))
    if (const ConfigurationNode& stored = partOf(data, step.get("name", "")); !stored.empty())
      retrievePart(step, STORED_DATA) = stored;
  for (const GroupPtr& inner : group.findAll<proc::Group>())
    if (const ConfigurationNode& stored = partOf(data, inner->getName()); !inner->isLinked())
      keepDataOfMissingSteps(*inner, stored);
    else if (const std::string names = keepUnclaimed(*inner, stored); !names.empty())
      lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(
        "Missing in the file of a linked group: " + names + ". What was learned there is kept until it is back.",
        "lirka::proc::gui::keepDataOfMissingSteps()");
}

std::string listStrangers(const proc::Group& group, const ConfigurationNode& data)
{
  std::string names;
  findUnclaimed(group, data, names);
  return names;
}

ConfigurationNode& getMissingSteps(proc::Group& group)
{
  return retrievePart(group.getLastReadConfiguration(), MISSING);
}

namespace
{
struct Place
{
  proc::Group& group;
  std::string name;
};

/// Where an element stands that files name, or would stand.
Place findPlace(proc::Group& group, const std::string& path)
{
  const size_t dot = path.find('.');
  const std::string name = path.substr(0, dot);
  const bool hasGroup = dot != std::string::npos && group.contains(name);
  const GroupPtr inner = hasGroup ? group.getElementAs<proc::Group>(GroupPath(name)) : GroupPtr();
  return inner ? findPlace(*inner, path.substr(dot + 1)) : Place{group, name};
}

Place findOwner(proc::Group& root, const std::string& record)
{
  return findPlace(root, record.substr(0, record.find('[')));
}

bool isMissingStep(const Place& place)
{
  const ConfigurationNode& steps = getMissingSteps(place.group);
  return !place.group.contains(place.name) && std::any_of(steps.begin(), steps.end(), [&](const auto& step) {
    return step.second.get("name", "") == place.name;
  });
}

bool joins(proc::Group& group, const ConfigurationNode& connection, const std::string& name)
{
  const std::string source = ownerOf(connection, "source"), target = ownerOf(connection, "target");
  return (source == name && isMissingStep({group, target})) || (target == name && isMissingStep({group, source}));
}

/// Whether the file of a linked group lacks what was recorded now, or is missing as a whole.
bool isMissingInLink(const Place& place, const std::string& record)
{
  if (!place.group.contains(place.name))
    return place.group.isDefinedElsewhere();
  const DataPath path(record);
  const auto element = place.group.getElementAs<proc::Connectable>(GroupPath(place.name));
  const auto* const group = dynamic_cast<const proc::Group*>(element.get());
  return element && (group ? *group : place.group).isDefinedElsewhere()
         && !element->hasSlot(path.getDataRole(), path.getDataName());
}

/// Whether the file itself holds the element. A linked group that is there now has taken its place.
bool isHeldBy(const ConfigurationNode& file, const std::string& path)
{
  const size_t dot = path.find('.');
  const std::string name = path.substr(0, dot);
  const ConfigurationNode& group = partOf(partOf(file, "groups"), name);
  if (dot != std::string::npos)
    return isHeldBy(group, path.substr(dot + 1));
  const ConfigurationNode& steps = partOf(file, "steps");
  return (!group.empty() && group.count("linked file") == 0 && group.count("linked group template") == 0)
         || std::any_of(steps.begin(), steps.end(),
                        [&](const auto& step) { return step.second.get("name", "") == name; });
}

/// Users see the group that they have linked as one, whatever it holds.
const proc::Group& findLinkedGroup(const proc::Group& group)
{
  const auto parent = group.getGroup();
  return parent && parent->isDefinedElsewhere() ? findLinkedGroup(*parent) : group;
}

/// Whether users have chosen other data there since the file was read, as after it has got a new name.
bool isReplaced(const std::string& record, const Place& place, const ConfigurationNode& present,
                const ConfigurationNode& read)
{
  const std::string owner = place.group.contains(place.name) ? record.substr(0, record.find('[') + 1)
                                                             : findLinkedGroup(place.group).getFullPath() + ".";
  return std::any_of(present.begin(), present.end(), [&](const auto& other) {
    return other.first.compare(0, owner.size(), owner) == 0 && read.count(other.first) == 0;
  });
}

/// At the place where the file had it, so that colleagues see no change there.
void addSorted(ConfigurationNode& records, const ConfigurationNode::value_type& record)
{
  records.insert(
    std::find_if(records.begin(), records.end(), [&](const auto& other) { return other.first > record.first; }),
    record);
}

/// The root lists what is recorded of all steps. Returns how many recordings wait.
size_t addRecords(proc::Group& root, ConfigurationNode& node)
{
  ConfigurationNode& read = retrievePart(root.getLastReadConfiguration(), "records");
  const ConfigurationNode present = partOf(node, "records"), former = read;
  size_t count = 0;
  for (const auto& record : former)
  {
    const Place place = findOwner(root, record.first);
    const bool isMissing =
      isMissingInLink(place, record.first)
      && !isHeldBy(root.getLastReadConfiguration(), record.first.substr(0, record.first.find('[')));
    if (isMissing && isReplaced(record.first, place, present, former))
      read.erase(record.first);
    else if (isMissing || isMissingStep(place))
    {
      addSorted(retrievePart(node, "records"), record);
      ++count;
    }
  }
  return count;
}

/// It also lists the lines that users lead along nodes.
void addLines(proc::Group& root, ConfigurationNode& node)
{
  const auto isLine = [&](const ConfigurationNode& line) {
    const std::string group = line.get("group", "");
    const auto isMissing = [&](const char* end) {
      return isMissingStep(findPlace(root, (group.empty() ? "" : group + ".") + ownerOf(line, end)));
    };
    return isMissing("source slot") || isMissing("target slot");
  };
  for (const auto& read : partOf(root.getLastReadConfiguration(), "ui"))
    for (auto& [key, written] : retrievePart(node, "ui"))
      if (read.second.get("type", "") == "connections" && written.get("type", "") == "connections")
        addLacking("connections", read.second, written, isLine);
}
}

bool isJoinedToMissingStep(proc::Group& group, const std::string& name)
{
  const ConfigurationNode& connections = partOf(group.getLastReadConfiguration(), "connections");
  return !getMissingSteps(group).empty() // as mostly, while thousands of elements may be moved
         && std::any_of(connections.begin(), connections.end(),
                        [&](const auto& connection) { return joins(group, connection.second, name); });
}

namespace
{
void addUnclaimed(proc::Group& linked, ConfigurationNode& node)
{
  const ConfigurationNode& read = linked.getLastReadConfiguration();
  if (read.count(STORED_DATA))
    retrievePart(node, STORED_DATA) = partOf(read, STORED_DATA);
  if (read.count("linked file") + read.count("linked group template") == 0) // What was read last is that file's.
    return;
  for (const char* const places : {"groups", "ui"}) // of elements that are missing with it
    if (const auto entry = read.find(places); entry != read.not_found() && node.count(places) == 0)
      node.insert(node.to_iterator(node.find("ui generic")), *entry);
}
}

size_t addMissingSteps(proc::Group& group, ConfigurationNode& node)
{
  size_t count = Returner(group, node).addAll();
  if (group.isRoot())
  {
    count += addRecords(group, node);
    addLines(group, node);
  }
  const auto groups = node.find("groups");
  if (groups == node.not_found())
    return count;
  for (auto& [name, content] : groups->second)
  {
    const auto inner = group.contains(name) ? group.getElementAs<proc::Group>(GroupPath(name)) : GroupPtr();
    if (inner && !inner->isLinked())
      count += addMissingSteps(*inner, content);
    else if (inner)
      addUnclaimed(*inner, content);
  }
  return count;
}

size_t countWaiting(proc::Group& root)
{
  ConfigurationNode node;
  root.writeConfiguration(node);
  return root.countDefinitionErrors() + addMissingSteps(root, node);
}

void writeWithMissingSteps(const ElementPtr& element, ConfigurationNode& node)
{
  element->writeConfiguration(node);
  const auto group = boost::dynamic_pointer_cast<proc::Group>(element);
  if (group && group->isLinked())
    addUnclaimed(*group, node);
  else if (group)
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
  std::string problem;
  try
  {
    group->readConfiguration(node);
  }
  catch (const ArchitectureLoadingException& error) // What could be read is there, and the edit goes on.
  {
    problem = error.getMessage();
  }
  if (group->isLinked())
    keepUnclaimed(*group, partOf(node, STORED_DATA));
  else
    keepMissingSteps(*group);
  if (!problem.empty() && !hasMissingSteps(*group)) // of which users know since they opened the file
    lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(problem, "lirka::proc::gui::readWithMissingSteps()");
}
}
