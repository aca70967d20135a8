#include "auxiliaries/ObjectParameter.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/ParameterTemplate.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
std::string ObjectParameter::getTypeId() const
{
  const ConstConfigurablePtr object = getSingleConfigurableChild();
  return object ? getTypeOfObject(object) : "";
}

void ObjectParameter::write(ConfigurationNode& root, const std::string& key) const
{
  const ConstConfigurablePtr object = getSingleConfigurableChild();
  if (!object)
    return;
  ConfigurationNode entry;
  entry.push_back({"type", ConfigurationNode(getTypeOfObject(object))});
  object->writeConfiguration(entry);
  root.push_back({key, ConfigurationNode()})->second.swap(entry);
}

void ObjectParameter::writeToNode(ConfigurationNode& root) const { write(root, getName()); }

void ObjectParameter::writeToNodeXML(ConfigurationNode& root) const
{
  write(root, ParameterTemplateDetails::keyForXML(getName()));
}
}
