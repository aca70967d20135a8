/*
 * Turns the held object into one entry that begins with its type, and takes that type away again
 * for reading. The plain and the XML form share write() and differ only in the key.
 */
#include "auxiliaries/ObjectParameter.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/ParameterTemplate.h"

#include <algorithm>
#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
std::string ObjectParameter::getTypeId() const
{
  const ConstConfigurablePtr object = getSingleConfigurableChild();
  return object ? getTypeOfObject(object) : "";
}

ConfigurationNode ownConfiguration(const ConfigurationNode& entry)
{
  ConfigurationNode own(entry);
  // Only the first match goes, since the object may have written a "type" of its own: type, gain,
  // type becomes gain, type.
  const auto type = std::find_if(own.begin(), own.end(), [](const auto& child) { return child.first == "type"; });
  if (type != own.end())
    own.erase(type);
  return own;
}

void ObjectParameter::write(ConfigurationNode& root, const std::string& key) const
{
  const ConstConfigurablePtr object = getSingleConfigurableChild();
  if (!object)
    return;
  // root is touched last, so an object that fails to write leaves no partial entry there.
  ConfigurationNode own, entry;
  object->writeConfiguration(own);
  entry.push_back({"type", ConfigurationNode(getTypeOfObject(object))});
  for (auto& [name, node] : own) // one of which may be called "type" too
    entry.push_back({name, ConfigurationNode()})->second.swap(node);
  root.push_back({key, ConfigurationNode()})->second.swap(entry);
}

void ObjectParameter::writeToNode(ConfigurationNode& root) const { write(root, getName()); }

void ObjectParameter::writeToNodeXML(ConfigurationNode& root) const
{
  write(root, ParameterTemplateDetails::keyForXML(getName()));
}
}
