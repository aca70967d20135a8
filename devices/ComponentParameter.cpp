/*
 * Keeps a setting that points at a slot of a robot, both as a weak reference and as a pair of
 * names. The names outlast the reference: when a lookup fails or the slot vanishes, they are what
 * gets written back and what the next lookup uses. Signals of the robot manager drive this, a
 * changed configuration by a fresh lookup and a renamed robot by following the name. Slot and
 * names are replaced together in select(), which stays silent; its callers decide whether to emit
 * the changed signal.
 */
#include "devices/ComponentParameter.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/ComponentSlot.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "devices/exceptions.h"

namespace lirka::dev
{
namespace
{
// Exactly one dot: "arm.gripper" passes, "arm" and "arm.left.gripper" do not.
bool isWellFormed(const std::string& path) { return std::count(path.begin(), path.end(), '.') == 1; }

// False for a null pointer, so that having no slot stays distinct from a slot without a
// configuration.
bool isEmpty(const ComponentSlotPtr& slot) { return slot && slot->getConfigurationName().empty(); }
}

ComponentParameter::ComponentParameter(aux::Configurable* owner, const std::string& name)
  : Parameter(owner, name, true),
    mSlot(this, ComponentSlotWeakPtr()),
    mConfigurationChangedConnection(robotManager()->connectToConfigurationChangedSignal([this] { doReselect(); })),
    mRobotNameChangedConnection(
      robotManager()->connectToRobotNameChangedSignal([this](const std::string& oldName, const std::string& newName) {
        // If "arm" becomes "left", a parameter that names "arm" follows and keeps its slot without
        // a new lookup.
        if (mRobotName == oldName)
          mRobotName = newName;
        else if (mRobotName == newName && !hasComponentSlot()) // It has been waiting for this one.
          doReselect();
      }))
{}

bool ComponentParameter::isSlotEmpty() const { return isEmpty(getSlot()); }

ComponentPtr ComponentParameter::getValue() const
{
  const ComponentSlotPtr slot = getSlot();
  if (isEmpty(slot))
    LIRKA_THROW(NoComponentSelectedException,
                "The robot's slot \"" + slot->getName()
                  + "\" is empty. Its configuration does not say what is there, or has a fault that the log names.");
  // Asking for the value may create the component, since the slot makes it on first use.
  return slot ? slot->getComponent() : ComponentPtr();
}

std::string ComponentParameter::getStringRepresentation() const
{
  const ComponentSlotPtr slot = getSlot();
  if (!slot)
    LIRKA_THROW(NoComponentSelectedException, "No component was selected for parameter \"" + getName() + "\".");
  return slot->getPath();
}

void ComponentParameter::select(const ComponentSlotPtr& slot, const std::string& robotName, const std::string& slotName)
{
  mRobotName = robotName;
  mSlotName = slotName;
  mSlot.exchange(slot);
}

void ComponentParameter::setValue(const ComponentSlotPtr& slot)
{
  // A robot that the manager does not find leaves the name empty, and doReselect() then skips this
  // parameter.
  const std::string* robotName = slot ? robotManager()->findRobotName(slot->getRobot()) : nullptr;
  select(slot, robotName ? *robotName : "", slot ? slot->getName() : "");
  emitChangedSignal();
}

void ComponentParameter::setValue(const std::string& path)
{
  setValue(path.empty() ? ComponentSlotPtr() : robotManager()->findComponentSlot(path));
}

void ComponentParameter::makeDefault() { select({}, "", ""); }

// A failed lookup leaves the old selection and names in place. A successful one emits the changed
// signal even if the slot is the same.
void ComponentParameter::doReselect()
{
  if (mRobotName.empty())
    return;
  if (const ComponentSlotPtr slot = findOrWarn(mRobotName, mSlotName))
    setValue(slot);
}

ComponentSlotPtr ComponentParameter::findOrWarn(const std::string& robotName, const std::string& slotName) const
{
  try
  {
    return robotManager()->getRobot(robotName)->getComponentSlot(slotName);
  }
  catch (const aux::UnknownNameException&)
  {
    robotManager()->reportMissingRobot(robotName);
  }
  catch (const ResourceNotAvailableException& error)
  {
    aux::ParameterTemplateDetails::warnWhileReading(*this, "robot \"" + robotName + "\": " + error.getMessage());
  }
  return {};
}

void ComponentParameter::readFromNode(const aux::ConfigurationNode& node)
{
  const std::string& path = aux::ParameterTemplateDetails::textIn(node);
  if (!isWellFormed(path))
    return setValue(path);
  std::string robotName;
  std::string slotName;
  aux::splitFirst(path, ".", robotName, slotName);
  robotName = robotManager()->getPresentRobotName(robotName);
  // The names are stored even when the slot is null, so a robot that appears later can still be
  // matched.
  select(findOrWarn(robotName, slotName), robotName, slotName);
  emitChangedSignal();
}

std::string ComponentParameter::textToWrite() const
{
  try
  {
    return getStringRepresentation();
  }
  catch (const aux::ExceptionBase&) // The slot or its robot is gone.
  {
    return mRobotName.empty() ? "" : mRobotName + "." + mSlotName;
  }
}

void ComponentParameter::writeToNode(aux::ConfigurationNode& root) const
{
  aux::ParameterTemplateDetails::writeText(root, getName(), textToWrite());
}

void ComponentParameter::writeToNodeXML(aux::ConfigurationNode& root) const
{
  aux::ParameterTemplateDetails::writeText(root, aux::ParameterTemplateDetails::keyForXML(getName()), textToWrite());
}
}

#include "moc_ComponentParameter.cpp"
