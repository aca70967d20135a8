/*
 * Makes a ConnectableReference usable as a parameter: the reference finds and follows the element,
 * and the code here adds the change signals and the storage, which holds just the path.
 */
#include "processing/experiment/ConnectableParameter.h"

#include "auxiliaries/ParameterTemplate.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::experiment
{
void ConnectableParameter::setConnectablePath(const std::string& path)
{
  // A path that leads to no element is stored as well, but without a signal.
  if (mConnectable.setPath(path))
    emitChangedSignal();
}

void ConnectableParameter::lookUp()
{
  // The signal comes whenever there is an element, even if it is the same as before.
  if (mConnectable.lookUp())
    emitChangedSignal();
}

void ConnectableParameter::setConnectable(const ConnectablePtr& connectable)
{
  mConnectable.set(connectable);
  emitChangedSignal();
}

void ConnectableParameter::readFromNode(const aux::ConfigurationNode& node)
{
  setConnectablePath(node.get("connectable path", ""));
}

void ConnectableParameter::writeToNode(aux::ConfigurationNode& root) const
{
  // Writes the present path, which differs from the one that was read if the element has been
  // renamed since.
  root.push_back({getName(), {}})->second.put("connectable path", getConnectablePath());
}

void ConnectableParameter::writeToNodeXML(aux::ConfigurationNode& root) const
{
  root.push_back({aux::ParameterTemplateDetails::keyForXML(getName()), {}})
    ->second.put("connectable path", getConnectablePath());
}
}
