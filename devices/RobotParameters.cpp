// What architectures keep of the parameters that users change in a robot's parts. Everything else follows its files.
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/partOf.h"
#include "devices/Channel.h"
#include "devices/Component.h"
#include "devices/ComponentDeclaration.h"
#include "devices/ComponentSlot.h"
#include "devices/Robot.h"

namespace lirka::dev
{
using aux::ConfigurationNode;

namespace
{
ConfigurationNode parametersOf(const aux::Configurable& part)
{
  ConfigurationNode parameters;
  part.writeConfiguration(parameters);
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

/// The entries that the other node has not, or has otherwise.
ConfigurationNode differences(const ConfigurationNode& node, const ConfigurationNode& other)
{
  ConfigurationNode different;
  for (const auto& entry : node)
    if (entriesOf(node, entry.first) != entriesOf(other, entry.first))
      different.push_back(entry);
  return different;
}

/// Leaves a part alone that has these parameters already, since it may be running.
void setParameters(aux::Configurable& part, const ConfigurationNode& fromFiles, const ConfigurationNode& changes)
{
  ConfigurationNode parameters = fromFiles;
  for (const auto& entry : changes)
    parameters.erase(entry.first);
  parameters.insert(parameters.end(), changes.begin(), changes.end());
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

ConfigurationNode Robot::listChangedParameters() const
{
  ConfigurationNode changes = mChangedParametersOfMissingParts;
  for (const Part& part : listParts())
  {
    const ConfigurationNode changed =
      differences(parametersOf(*part.object), aux::partOf(aux::partOf(mParametersFromFiles, part.kind), part.name));
    if (!changed.empty())
      aux::retrievePart(aux::retrievePart(changes, part.kind), part.name).push_back({part.type, changed});
  }
  return changes;
}

bool Robot::hasPart(const std::string& kind, const std::string& name, const std::string& type) const
{
  const std::vector<Part> parts = listParts();
  return std::any_of(parts.begin(), parts.end(),
                     [&](const Part& part) { return part.kind == kind && part.name == name && part.type == type; });
}

void Robot::readChangedParameters(const ConfigurationNode& node)
{
  using aux::partOf;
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
        if (!hasPart(kind, name, type))
          aux::retrievePart(aux::retrievePart(mChangedParametersOfMissingParts, kind), name).push_back({type, changes});
  failure.rethrow();
}
}
