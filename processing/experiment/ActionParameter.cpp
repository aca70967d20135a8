/*
 * Keeps the name of an action and looks it up in the chosen step whenever it is needed. The name
 * is not bound to the step: it stays when another one is chosen, and checkValidity() then tells
 * whether that step has such an action.
 */
#include "processing/experiment/ActionParameter.h"

#include "auxiliaries/ParameterTemplate.h"
#include "processing/Step.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::experiment
{
ActionParameter::ActionParameter(aux::Configurable* owner, const std::string& name,
                                 const boost::intrusive_ptr<ConnectableParameter>& connectable)
  : PropertyParameter(owner, name, connectable)
{
  // Another step offers other actions, so whoever shows the list must fetch it again.
  connect(connectable.get(), &Parameter::valueChanged, this, &ActionParameter::connectableChanged);
}

void ActionParameter::setAction(const std::string& action)
{
  // Setting the same action again sends no signal, so listeners that write the value back cause no
  // endless loop.
  if (action == mAction)
    return;
  mAction = action;
  Q_EMIT valueChanged();
}

std::vector<std::string> ActionParameter::getListOfActions()
{
  std::vector<std::string> names;
  if (const auto step = boost::dynamic_pointer_cast<Step>(getConnectable()))
    for (const auto& action : step->getActions())
      names.push_back(action.first);
  return names;
}

void ActionParameter::callAction()
{
  if (const auto step = boost::dynamic_pointer_cast<Step>(getConnectable()))
    step->callAction(mAction);
}

bool ActionParameter::checkValidity(std::string& error) const
{
  const auto step = boost::dynamic_pointer_cast<const Step>(getConnectable());
  if (step && step->hasAction(mAction))
    return true;
  // Reached in two cases: there is a step, but it lacks the action, or there is no step at all, as
  // when a group is chosen.
  error = step ? "Chosen action could not be found for element \"" + step->copyOfName() + "\"."
               : "No action or connectable set.";
  return false;
}

// A node without the entry clears the action.
void ActionParameter::readFromNode(const aux::ConfigurationNode& node) { setAction(node.get("action", "")); }

void ActionParameter::writeToNode(aux::ConfigurationNode& root) const
{
  // push_back() takes the name as one key, whereas put() would split it at its dots.
  root.push_back({getName(), {}})->second.put("action", mAction);
}

void ActionParameter::writeToNodeXML(aux::ConfigurationNode& root) const
{
  // Unlike in writeToNode(), the name is converted first, since XML does not allow such things as
  // spaces in a tag.
  root.push_back({aux::ParameterTemplateDetails::keyForXML(getName()), {}})->second.put("action", mAction);
}
}

#include "processing/experiment/moc_ActionParameter.cpp"
