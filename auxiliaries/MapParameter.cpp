/*
 * Changes single entries of a map of named values and moves the whole map to and from a
 * configuration node, in which each entry is a child with the map's key as its name. Both writers
 * share writeUnder() and differ in the name of the node.
 */
#include "auxiliaries/MapParameter.h"

#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/stringFunctions.h"
#include "auxiliaries/valueText.h"
#include "auxiliaries/warnOfTextForList.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
template<class T>
MapParameter<T>::MapParameter(Configurable* owner, const std::string& name, const Map& defaultMap)
  : Parameter(owner, name, true),
    mValues(this, defaultMap),
    mDefault(defaultMap)
{}

template<class T> void MapParameter<T>::set(const std::string& key, const T& value, bool)
{
  // The old value comes out of the same change() that stores the new one, so the comparison below
  // works on a copy.
  const T old = mValues.change([&](Map& values) { return std::exchange(values[key], value); });
  if (!(old == value))
    emitChangedSignal();
}

template<class T> void MapParameter<T>::readFromNode(const ConfigurationNode& node)
{
  warnOfTextForList(*this, node);
  // Filled apart and exchanged at the end: entries that the node lacks vanish, and of a repeated
  // key the last readable value counts.
  Map values;
  for (const auto& entry : node) // A bad one must not keep the others from being read.
    ParameterTemplateDetails::readOrWarn(*this, [&] { values[entry.first] = valueFromText<T>(entry.second.data()); });
  mValues.exchange(std::move(values));
}

template<class T> void MapParameter<T>::writeUnder(const std::string& name, ConfigurationNode& root) const
{
  // push_back() takes a name literally, so a dot in a key does not split it into a path.
  ConfigurationNode& node = root.push_back({name, ConfigurationNode()})->second;
  for (const auto& [key, value] : mValues.read())
    node.push_back({key, ConfigurationNode(valueToText<T>(value))});
}

template<class T> void MapParameter<T>::writeToNode(ConfigurationNode& root) const { writeUnder(getName(), root); }

template<class T> void MapParameter<T>::writeToNodeXML(ConfigurationNode& root) const
{
  writeUnder(toUpperCamelCase(getName(), " "), root);
}

// The members are defined in this source, so another T needs its own line here.
template class MapParameter<bool>;
}
