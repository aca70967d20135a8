// What architectures keep of the parameters that users change in a robot's parts. Everything else follows its files.
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/Channel.h"
#include "devices/Component.h"
#include "devices/ComponentDeclaration.h"
#include "devices/ComponentSlot.h"
#include "devices/Robot.h"

#include <regex>

namespace lirka::dev
{
using aux::ConfigurationNode;

namespace
{
const std::string ORIGINAL = "original";
const std::string ORIGINALS = "originals of "; // the kinds of parts

ConfigurationNode parametersOf(const aux::Configurable& part)
{
  ConfigurationNode parameters;
  part.writeConfiguration(parameters);
  if (const auto frame = parameters.get_child_optional("root coordinate frame"))
    frame->erase("name"); // It follows that of the arm, and must not fix the arm's place.
  return parameters;
}

/// A parameter and a child may share a key.
std::vector<ConfigurationNode> entriesOf(const ConfigurationNode& node, const std::string& key)
{
  std::vector<ConfigurationNode> entries;
  for (auto [entry, end] = node.equal_range(key); entry != end; ++entry)
    entries.push_back(entry->second);
  return entries;
}

bool isObject(const ConfigurationNode& node) { return !node.empty() && !node.front().first.empty(); }

/// Such as the joints of an arm.
bool areObjectsOfSameTypes(const ConfigurationNode& some, const ConfigurationNode& others)
{
  return isObject(some)
         && std::equal(some.begin(), some.end(), others.begin(), others.end(), [](const auto& one, const auto& other) {
              return one.first == other.first && isObject(one.second) && isObject(other.second);
            });
}

/// Such as two pairs of limits, or two coordinate frames, where changes stand behind the rest. Names of classes, which
/// have dots, are no such keys.
bool haveSameKeys(const ConfigurationNode& some, const ConfigurationNode& others)
{
  return isObject(some) && some.size() == others.size() && std::all_of(some.begin(), some.end(), [&](const auto& one) {
           return others.count(one.first) == 1 && one.first.find('.') == std::string::npos;
         });
}

ConfigurationNode differences(const ConfigurationNode& node, const ConfigurationNode& other);

ConfigurationNode differencesOfObjects(const std::string& list, const ConfigurationNode& some,
                                       const ConfigurationNode& others)
{
  ConfigurationNode different;
  auto other = others.begin();
  size_t index = 0;
  for (const auto& entry : some)
  {
    const std::string prefix = list + "[" + std::to_string(index++) + "].";
    for (const auto& [key, value] : differences(entry.second, (other++)->second))
      different.push_back({prefix + key, value});
  }
  return different;
}

/// The entries that the other node has not, or has otherwise. Those in lists of objects are named "joints[0].axis",
/// those in single ones "angle limits.upper limit".
ConfigurationNode differences(const ConfigurationNode& node, const ConfigurationNode& other)
{
  ConfigurationNode different;
  for (const auto& [key, value] : node)
  {
    const std::vector<ConfigurationNode> others = entriesOf(other, key);
    if (entriesOf(node, key) == others)
      continue;
    ConfigurationNode changes;
    if (others.size() == 1 && areObjectsOfSameTypes(value, others.front()))
      changes = differencesOfObjects(key, value, others.front());
    else if (others.size() == 1 && haveSameKeys(value, others.front()))
      for (const auto& [inner, change] : differences(value, others.front()))
        changes.push_back({key + "." + inner, change});
    else
      changes.push_back({key, value});
    different.insert(different.end(), changes.begin(), changes.end());
  }
  return different;
}

/// Null when there is none any more, as in a list that has become shorter.
ConfigurationNode* findObject(ConfigurationNode& parameters, const std::string& name, const std::string& index)
{
  const auto entry = parameters.find(name);
  if (entry == parameters.not_found() || index.empty())
    return entry == parameters.not_found() ? nullptr : &entry->second;
  const size_t number = std::stoul(index);
  return number < entry->second.size() ? &std::next(entry->second.begin(), static_cast<std::ptrdiff_t>(number))->second
                                       : nullptr;
}

/// Of an object, perhaps in a list, and what it names there.
const std::regex IN_OBJECT(R"(([^\[.]+)(?:\[(\d{1,9})\])?\.(.+))");

/// Returns those of objects that are missing.
ConfigurationNode applyChanges(const ConfigurationNode& changes, ConfigurationNode& parameters)
{
  for (const auto& entry : changes)
    parameters.erase(entry.first);
  ConfigurationNode missing;
  for (const auto& [key, value] : changes)
    if (std::smatch parts; !std::regex_match(key, parts, IN_OBJECT))
      parameters.push_back({key, value});
    else if (ConfigurationNode* const object = findObject(parameters, parts[1], parts[2]))
    {
      ConfigurationNode change;
      change.push_back({parts[3], value});
      applyChanges(change, *object);
    }
    else
      missing.push_back({key, value});
  return missing;
}

/// The parameters that a file gives each changed object in a list. By these it is found when others come before it.
ConfigurationNode originalsOf(const ConfigurationNode& changes, ConfigurationNode fromFiles)
{
  ConfigurationNode originals;
  for (const auto& change : changes)
    if (std::smatch parts; std::regex_match(change.first, parts, IN_OBJECT) && parts[2].matched)
      if (const std::string key = parts[1].str() + "[" + parts[2].str() + "]." + ORIGINAL; originals.count(key) == 0)
        if (const ConfigurationNode* const object = findObject(fromFiles, parts[1], parts[2]))
          originals.push_back({key, *object});
  return originals;
}

/// The former place where the file has no such object any more: somebody may have edited it.
std::string findPlace(const ConfigurationNode& original, const std::string& former, const ConfigurationNode& list)
{
  const auto isOriginal = [&](const auto& object) { return object.second == original; };
  const size_t place = std::stoul(former);
  if (place < list.size() && isOriginal(*std::next(list.begin(), static_cast<std::ptrdiff_t>(place))))
    return former;
  const auto found = std::find_if(list.begin(), list.end(), isOriginal);
  return found == list.end() ? former : std::to_string(std::distance(list.begin(), found));
}

/// Lets changes of objects in lists stand where these are now.
ConfigurationNode followObjects(const ConfigurationNode& changes, const ConfigurationNode& originals,
                                const ConfigurationNode& fromFiles)
{
  ConfigurationNode moved;
  for (const auto& [key, value] : changes)
    if (std::smatch parts; std::regex_match(key, parts, IN_OBJECT) && parts[2].matched)
    {
      const std::string list = parts[1], former = parts[2], rest = parts[3];
      const auto original = originals.find(list + "[" + former + "]." + ORIGINAL);
      const std::string place = original == originals.not_found()
                                  ? former // in files of former versions
                                  : findPlace(original->second, former, aux::partOf(fromFiles, list));
      moved.push_back({list + "[" + place + "]." + rest, value});
    }
    else
      moved.push_back({key, value});
  return moved;
}

/// Leaves a part alone that has these parameters already, since it may be running.
void setParameters(aux::Configurable& part, const ConfigurationNode& fromFiles, const ConfigurationNode& changes)
{
  ConfigurationNode parameters = fromFiles;
  applyChanges(changes, parameters);
  if (differences(parameters, parametersOf(part)).empty())
    return;
  part.readConfiguration(parameters);
  part.resetChangedStates(false); // Editors show what users change from now on.
}

template<class P> std::string typeOf(const P& part)
{
  return aux::Singleton<aux::FactoryManager<P>>::getInstance()->getTypeId(part);
}
}

std::vector<Robot::Part> Robot::listParts() const
{
  std::vector<Part> parts;
  for (const auto& [name, slot] : mComponentSlots)
    if (const ComponentPtr component = slot->getPresentComponent())
      parts.push_back({"components", name, typeOf(component), component});
  for (const auto& [name, channel] : mChannels)
    parts.push_back({"channels", name, typeOf(channel), channel});
  return parts;
}

void Robot::rememberParametersFromFiles()
{
  mParametersFromFiles.clear();
  for (const Part& part : listParts())
    aux::retrievePart(mParametersFromFiles, part.kind).push_back({part.name, parametersOf(*part.object)});
}

std::string Robot::getNameInFiles(const std::string& slotName) const
{
  return aux::partOf(aux::partOf(mParametersFromFiles, "components"), slotName).get("name", "");
}

ConfigurationNode Robot::listChangedParameters() const
{
  ConfigurationNode changes = mChangedParametersOfMissingParts;
  for (const Part& part : listParts())
  {
    const ConfigurationNode& fromFiles = aux::partOf(aux::partOf(mParametersFromFiles, part.kind), part.name);
    const ConfigurationNode changed = differences(parametersOf(*part.object), fromFiles);
    for (const auto& [kind, entries] :
         {std::pair(part.kind, changed), std::pair(ORIGINALS + part.kind, originalsOf(changed, fromFiles))})
      if (!entries.empty())
      {
        ConfigurationNode& all =
          aux::retrievePart(aux::retrievePart(aux::retrievePart(changes, kind), part.name), part.type);
        all.insert(all.end(), entries.begin(), entries.end());
      }
  }
  return changes;
}

bool Robot::hasPart(const std::string& kind, const std::string& name, const std::string& type) const
{
  const std::vector<Part> parts = listParts();
  return std::any_of(parts.begin(), parts.end(),
                     [&](const Part& part) { return part.kind == kind && part.name == name && part.type == type; });
}

ConfigurationNode Robot::followObjectsInFiles(const ConfigurationNode& stored) const
{
  using aux::partOf;
  ConfigurationNode node = stored;
  for (auto& [kind, parts] : node)
    for (auto& [name, types] : parts)
      for (auto& [type, changes] : types)
      {
        const ConfigurationNode& originals = partOf(partOf(partOf(stored, ORIGINALS + kind), name), type);
        changes = followObjects(changes, originals, partOf(partOf(mParametersFromFiles, kind), name));
      }
  return node;
}

void Robot::readChangedParameters(const ConfigurationNode& stored)
{
  using aux::partOf;
  const ConfigurationNode node = followObjectsInFiles(stored);
  aux::FirstFailure failure;
  for (const Part& part : listParts())
    failure.attempt([&] {
      setParameters(*part.object, partOf(partOf(mParametersFromFiles, part.kind), part.name),
                    partOf(partOf(partOf(node, part.kind), part.name), part.type));
    });
  mChangedParametersOfMissingParts.clear();
  for (const auto& [kind, parts] : node)
    for (const auto& [name, types] : parts)
      for (const auto& [type, changes] : types)
      {
        const std::string own = aux::replaceAll(kind, ORIGINALS, "");
        ConfigurationNode parameters = partOf(partOf(mParametersFromFiles, own), name);
        const ConfigurationNode missing = hasPart(own, name, type) ? applyChanges(changes, parameters) : changes;
        if (!missing.empty())
          aux::retrievePart(aux::retrievePart(mChangedParametersOfMissingParts, kind), name).push_back({type, missing});
      }
  failure.rethrow();
}
}
