/*
 * Holds the parts of the parameter template that do not depend on the value's type, and
 * instantiates the template for the common types, which the header declares extern.
 */
#include "auxiliaries/ParameterTemplate.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/stringFunctions.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
namespace ParameterTemplateDetails
{
void writeText(ConfigurationNode& root, const std::string& key, std::string text)
{
  // find() and push_back() take the key as it is, while put() would split a name at its dots.
  // Writing a key again replaces its text and keeps its children.
  const auto present = root.find(key);
  // Appending copies the new node: empty, it costs least.
  ConfigurationNode& node =
    present != root.not_found() ? present->second : root.push_back({key, ConfigurationNode()})->second;
  node.data() = std::move(text);
}

const std::string& textIn(const ConfigurationNode& node) { return node.data(); }

std::string keyForXML(const std::string& parameterName) { return toUpperCamelCase(parameterName, " "); }

void warnWhileReading(const Parameter& parameter, const std::string& problem)
{
  // A parameter may have no named owner; the warning then carries an empty name.
  const NamedConfigurable* owner = parameter.getNamedConfigurableOwner();
  Singleton<Log>::getInstance()->warning("Error while reading parameter '" + parameter.getName() + "': " + problem,
                                         "void lirka::aux::ParameterTemplate<T>::readFromNode(const "
                                         "lirka::aux::ConfigurationNode& node)",
                                         owner ? owner->getName() : "");
}

// The kind stands directly before "parameter value", so one that is not empty has to end with a
// space.
void throwUncopyable(const char* kind, const Parameter& self, const Parameter& other)
{
  LIRKA_THROW(UnhandledTypeException, std::string("Cannot copy ") + kind
                                        + "parameter value: types don't match. Type of this: "
                                        + objectTypeToString(self) + ", type of other: " + objectTypeToString(other));
}

// False tells readFromNode() to call makeDefault(). Only failed conversions are handled here;
// other exceptions go on to the caller.
bool readOrWarn(const Parameter& parameter, const boost::function<void()>& read)
{
  try
  {
    read();
    return true;
  }
  catch (const ConversionFailedException& error)
  {
    LossWhileReading::report();
    warnWhileReading(parameter, error.getMessage() + " Inserting default value instead.");
    return false;
  }
}
}

template class ParameterTemplate<bool>;
template class ParameterTemplate<std::string>;
template class ParameterTemplate<double>;
template class ParameterTemplate<unsigned int>;
template class ParameterTemplate<int>;
}
