/*
 * Does the part of a list parameter that needs no knowledge of the objects' class. The derived
 * template alters its own list first and then calls announceAdded() or announceRemoved(), which
 * bring the owner's locks up to date before slots hear of the index and then of the new value.
 */
#include "auxiliaries/ObjectListParameter.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/contains.h"

#include <algorithm>
#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
void ObjectListParameter::removeAll()
{
  // From the back, so that no removal shifts an index still to come.
  for (size_t i = size(); i > 0; --i)
    removeObject(i - 1);
  emitChangedSignal();
}

void ObjectListParameter::listTypes(std::vector<std::string>& typeIds) const
{
  ObjectHoldingParameter::listTypes(typeIds);
  if (mAllowedTypes.empty())
    return;
  const auto isRefused = [&](const std::string& typeId) { return !contains(mAllowedTypes, typeId); };
  typeIds.erase(std::remove_if(typeIds.begin(), typeIds.end(), isRefused), typeIds.end());
}

void ObjectListParameter::announceAdded(size_t index)
{
  updateLockSetOfOwner();
  mObjectAddedSignal(static_cast<int>(index));
  emitChangedSignal();
}

void ObjectListParameter::announceRemoved(size_t index)
{
  updateLockSetOfOwner();
  mObjectRemovedSignal(static_cast<int>(index));
  emitChangedSignal();
}

void ObjectListParameter::write(ConfigurationNode& root, const std::string& key) const
{
  ConfigurationNode entry;
  // Appending keeps the list's order and gives two objects of one type an entry each.
  for (const ConfigurablePtr& object : getHeldObjects())
    object->writeConfiguration(entry.push_back({getTypeOfObject(object), ConfigurationNode()})->second);
  // Attached only when complete: if an object fails to write, root stays as it was.
  root.push_back({key, ConfigurationNode()})->second.swap(entry);
}

void ObjectListParameter::writeToNode(ConfigurationNode& root) const { write(root, getName()); }

void ObjectListParameter::writeToNodeXML(ConfigurationNode& root) const
{
  write(root, ParameterTemplateDetails::keyForXML(getName()));
}
}
