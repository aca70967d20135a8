/*
 * Holds a place on a robot that one of several configured components can fill. The robot's
 * description is read into two maps keyed by configuration name, one for the component type and
 * one for its parameters, so readConfiguration() has to come before instantiateConfiguration().
 * Choosing a configuration drops a component of another type, connects the channel if one is
 * required and hands over the parameters, while getComponent() creates the component if none is
 * there. The mutex guards the component and its type, and is released before communication is
 * stopped.
 */
#include "devices/ComponentSlot.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/describeCurrentException.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/partOf.h"
#include "devices/Component.h"
#include "devices/ComponentDeclaration.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "devices/namesIn.h"
#include "devices/readPart.h"

namespace lirka::dev
{
ComponentSlot::ComponentSlot(const RobotPtr& robot, const std::string& name)
  : mRobot(robot),
    mName(name),
    mConfigurationName(new aux::StringParameter(this, "configuration name", ""))
{}

RobotPtr ComponentSlot::getRobot() const
{
  // The slot holds its robot weakly, so this must not be called after the robot is gone.
  const RobotPtr robot = mRobot.lock();
  LIRKA_ASSERT(robot);
  return robot;
}

std::string ComponentSlot::getPath() const
{
  return aux::Singleton<RobotManager>::getInstance()->getRobotName(getRobot()) + "." + mName;
}

std::string ComponentSlot::getConfigurationName() const { return aux::lockedValue(mConfigurationName); }

std::vector<std::string> ComponentSlot::listConfigurations() const { return namesIn(mComponentTypeIds); }

// The component

ComponentPtr ComponentSlot::getPresentComponent() const
{
  const std::lock_guard<std::mutex> guard(mComponentMutex);
  return mComponent;
}

ComponentPtr ComponentSlot::getComponent()
{
  ComponentPtr component = getPresentComponent();
  // createComponent() returns null if the configuration changed during the creation; the type is
  // then looked up afresh.
  while (!component)
    component = createComponent(findComponentType());
  return component;
}

std::string ComponentSlot::findComponentType() const
{
  const auto type = mComponentTypeIds.find(getConfigurationName());
  return type == mComponentTypeIds.end() ? "" : type->second;
}

ComponentPtr ComponentSlot::createComponent(const std::string& type)
{
  // Creation runs without the lock, so two threads may both build a component. The later one is
  // dropped, and both get the one that was stored.
  const ComponentPtr created = aux::Singleton<ComponentFactory>::getInstance()->allocate(type);
  created->postConstructor();
  // shared_from_this() needs the slot to be owned by a shared pointer already.
  created->setSlot(boost::static_pointer_cast<ComponentSlot>(shared_from_this()));
  const std::lock_guard<std::mutex> guard(mComponentMutex);
  // Another thread may have been faster, or have chosen another configuration.
  if (!mComponent && type == findComponentType())
  {
    mComponent = created;
    mTypeOfComponent = type;
  }
  return mComponent;
}

// With an unchanged type the component stays, and instantiateConfiguration() reuses it with the
// new parameters.
void ComponentSlot::removeComponentUnlessOf(const std::string& type)
{
  {
    const std::lock_guard<std::mutex> guard(mComponentMutex);
    if (mTypeOfComponent == type)
      return;
  }
  disconnect(); // Others may hold the component longer.
  // Declared before the guard, so it is destroyed after the unlocking: if this was the last owner,
  // the component's destructor runs without the mutex held.
  ComponentPtr removed;
  const std::lock_guard<std::mutex> guard(mComponentMutex);
  mComponent.swap(removed);
}

// A failure is logged and not passed on, so that removing the component or changing its channel
// goes ahead regardless.
void ComponentSlot::disconnect()
{
  const ComponentPtr component = getPresentComponent();
  if (!component || !component->isCommunicating())
    return;
  try
  {
    component->stopCommunication();
  }
  catch (...)
  {
    aux::Singleton<aux::Log>::getInstance()->error("Stopping " + component->prettifyName()
                                                     + " failed: " + aux::describeCurrentException(),
                                                   "lirka::dev::ComponentSlot::disconnect()");
  }
}

// Choosing a configuration

namespace
{
const char* const REQUIRED_CHANNEL = "requires channel";
}

void ComponentSlot::instantiateConfiguration(const std::string& configurationName)
{
  LIRKA_ASSERT(!configurationName.empty());
  // The name comes first because findComponentType() looks it up. With an unknown name the old
  // component is dropped before the exception is thrown.
  mConfigurationName->setValue(configurationName, true);
  removeComponentUnlessOf(findComponentType());
  const auto configuration = _mComponentConfigurations.find(configurationName);
  if (configuration == _mComponentConfigurations.end())
    LIRKA_THROW(aux::UnknownTypeException, "Configuration \"" + configurationName + "\" for \"" + mName
                                             + "\" is missing. Check the file under resources/robots/.");

  aux::ConfigurationNode parameters = mSharedComponentParameters; // The first of two equal keys counts.
  parameters.insert(parameters.end(), configuration->second.begin(), configuration->second.end());
  const auto channel = parameters.find(REQUIRED_CHANNEL);
  if (channel != parameters.not_found())
    connectToChannel(channel->second.data());
  // Shared parameters may be for components of other classes.
  std::set<std::string> keysOfOthers{REQUIRED_CHANNEL};
  for (const auto& entry : mSharedComponentParameters)
    keysOfOthers.insert(entry.first);
  readPart(*getComponent(), mName, parameters, keysOfOthers);
}

void ComponentSlot::connectToChannel(const std::string& channelName)
{
  const RobotPtr robot = getRobot();
  robot->allocateChannel(channelName);
  const ChannelPtr channel = robot->getChannel(channelName);
  const ComponentPtr component = getComponent();
  // Choosing a configuration on the same channel does not interrupt a running component.
  if (component->getChannel() == channel)
    return;
  disconnect(); // It goes on with another device.
  component->setChannel(channel);
}

// What the robot's description says

void ComponentSlot::readConfiguration(const aux::ConfigurationNode& node)
{
  warnOfUnknownKeys(node, "The slot \"" + mName + "\"",
                    {"icon path", "configuration name", "shared component parameters", "available components"});
  mSharedComponentParameters = aux::partOf(node, "shared component parameters");
  // Both maps are emptied first, since a second reading would otherwise trip over the duplicate
  // check below.
  mComponentTypeIds.clear();
  _mComponentConfigurations.clear();
  for (const auto& [channel_name, channel_node] : aux::partOf(node, "available components"))
  {
    // The single child is named after the type: an entry "left" that holds "Gripper" with speed 3
    // stores the type "Gripper" and the parameter speed 3 under "left".
    LIRKA_ASSERT(channel_node.size() == 1);
    LIRKA_ASSERT(this->_mComponentConfigurations.find(channel_name) == this->_mComponentConfigurations.end());
    mComponentTypeIds[channel_name] = channel_node.front().first;
    _mComponentConfigurations[channel_name] = channel_node.front().second;
  }
  if (const auto iconPath = node.get_optional<std::string>("icon path"))
    mIconPath = QString::fromStdString(*iconPath);
  Configurable::readConfiguration(node);
}

std::ostream& operator<<(std::ostream& stream, const ComponentSlot& slot)
{
  stream << "slot";
  // Printing looks at the present component and does not create one.
  if (slot.hasComponent())
    stream << " with component instance of type " << aux::objectTypeToString(*slot.getPresentComponent()) << std::endl;
  else
    stream << " currently holds no component instance" << std::endl;
  stream << "available components:" << std::endl;
  for (const std::string& name : slot.listConfigurations())
    stream << "  " << name << std::endl;
  return stream;
}

std::ostream& operator<<(std::ostream& stream, const ComponentSlotPtr& slot)
{
  // The pointer is dereferenced and must not be null.
  return stream << "Component slot @ " << static_cast<const void*>(slot.get()) << std::endl << *slot;
}
}
