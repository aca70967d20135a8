/*
 * Finds the slots and channels of a robot by name, creates channels when they are asked for, and
 * starts and stops the communication of the whole robot. The maps of slots, channel types and
 * channel configurations are filled when the configuration is read; allocateChannel() makes a
 * channel from the latter two, and getChannel() returns it from then on. Starting opens channels
 * before it turns to components, and stopping goes the other way round. Both give the other parts
 * their turn after a failure and throw the first one at the end.
 */
#include "devices/Robot.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/describeCurrentException.h"
#include "devices/Channel.h"
#include "devices/ComponentSlot.h"
#include "devices/KinematicChain.h"
#include "devices/exceptions.h"
#include "devices/namesIn.h"
#include "devices/readPart.h"

#include <ostream>

namespace lirka::dev
{
// Slots

std::vector<std::string> Robot::listComponentSlots() const { return namesIn(mComponentSlots); }

ComponentSlotPtr Robot::getComponentSlot(const std::string& name) const
{
  const auto slot = mComponentSlots.find(name);
  if (slot == mComponentSlots.end())
    LIRKA_THROW(ResourceNotAvailableException,
                "The robot does not have a component slot with the name \"" + name + "\" .");
  return slot->second;
}

ComponentPtr Robot::getComponent(const std::string& name) const { return getComponentSlot(name)->getComponent(); }

std::vector<ComponentPtr> Robot::getPresentComponents() const
{
  std::vector<ComponentPtr> components;
  for (const auto& entry : mComponentSlots)
    if (const ComponentPtr component = entry.second->getPresentComponent())
      components.push_back(component);
  return components;
}

// A failure in a slot does not keep the chains from being connected or the parameters from being
// recorded. The caller learns of it last, when the robot is consistent with the components it now
// has.
void Robot::instantiateComponentConfiguration(const std::string& configurationName)
{
  aux::FirstFailure failure;
  failure.attempt([&] {
    for (const auto& entry : mComponentSlots)
      entry.second->instantiateConfiguration(configurationName);
  });
  failure.attempt([this] { connectComponents(); }); // Some may be new ones.
  rememberParametersFromFiles();
  failure.rethrow();
}

// Channels

std::vector<std::string> Robot::listChannels() const { return namesIn(mChannelTypes); }

void Robot::allocateChannel(const std::string& channelName)
{
  // Makes repeated calls harmless: a second instance would replace the one that components may
  // already hold.
  if (hasChannelInstance(channelName))
    return;
  const auto configuration = mChannelConfigurations.find(channelName);
  if (configuration == mChannelConfigurations.end())
    LIRKA_THROW(ChannelConfigurationNotFoundException,
                "Could not find configuration for channel \"" + channelName + "\" for robot \"" + getName() + "\".");
  // The lookup with [] below would add an empty type for an unknown name, so the name must be
  // among the available channels.
  LIRKA_ASSERT(this->mChannelTypes.find(channelName) != this->mChannelTypes.end());
  const ChannelPtr channel = aux::Singleton<ChannelFactory>::getInstance()->allocate(mChannelTypes[channelName]);
  channel->postConstructor();
  readPart(*channel, channelName, configuration->second);
  // Comes last, so that a channel whose parameters cannot be read is not kept.
  // hasChannelInstance() stays false and a later call tries again.
  mChannels[channelName] = channel;
}

ChannelPtr Robot::getChannel(const std::string& channel)
{
  // Channels are not created here: allocateChannel() has to come first. Without this check []
  // would insert a null pointer, and hasChannelInstance() would report a channel from then on.
  if (!hasChannelInstance(channel))
    LIRKA_THROW(ChannelNotInstantiatedException, "Channel \"" + channel + "\" has not been instantiated.");
  return mChannels[channel];
}

ConstChannelPtr Robot::getChannel(const std::string& channel) const
{
  // Callers of the const overload have to ask hasChannelInstance() before, as the output operator
  // does.
  LIRKA_ASSERT(this->hasChannelInstance(channel));
  return mChannels.at(channel);
}

// Communicating

namespace
{
/// A line that does not open may say so in the log alone.
void openChannel(const std::string& name, Channel& channel)
{
  channel.open();
  if (channel.isOpen())
    return;
  channel.close(); // Users may have to change its parameters.
  LIRKA_THROW(CommunicationException, "Its channel \"" + name + "\" does not open.");
}
}

// Leaves alone what is open or communicating already, so a repeated call starts just the rest. If
// one of two channels does not open, components on it are skipped, those on the other are started,
// and the failure of the first channel is thrown at the end.
void Robot::startCommunicationOfComponents(bool suppressUserSideInteraction)
{
  aux::FirstFailure failure; // Others may have lines of their own.
  std::set<ChannelPtr> silent; // To try takes a while and fills the log, so not every component does it again.
  for (const auto& entry : mChannels)
    if (!entry.second->isOpen() && !failure.attempt([&] { openChannel(entry.first, *entry.second); }))
      silent.insert(entry.second);
  // A component on a silent channel adds no failure of its own, since that of the channel is
  // already held. One without a channel is started, as null is never among the silent ones.
  for (const ComponentPtr& component : getPresentComponents())
    if (!component->isCommunicating() && silent.count(component->getChannel()) == 0)
      failure.attempt([&] { component->startCommunication(suppressUserSideInteraction); });
  failure.rethrow();
}

void Robot::stopCommunicationOfComponents()
{
  aux::FirstFailure failure;
  // Components stop before the channels close, because stopping may still have to send something
  // through them.
  for (const ComponentPtr& component : getPresentComponents())
    failure.attempt([&] {
      component->stopCommunication();
      component->clearUserSideCommand(); // It may be somewhere else when it is connected again.
    });
  for (const auto& entry : mChannels)
    failure.attempt([&] { entry.second->close(); });
  failure.rethrow();
}

void Robot::disconnect()
{
  for (const auto& entry : mComponentSlots)
    entry.second->disconnect();
  // Each channel has its own try block, so one that fails to close does not keep the next ones
  // open. clear() relies on this to go on and remove the parts.
  for (const auto& [name, channel] : mChannels)
    try
    {
      if (channel->isOpen())
        channel->close();
    }
    catch (...)
    {
      aux::Singleton<aux::Log>::getInstance()->error("Closing the channel \"" + name + "\" of robot \"" + getName()
                                                       + "\" failed: " + aux::describeCurrentException(),
                                                     "lirka::dev::Robot::disconnect()");
    }
}

namespace
{
bool isCommunicating(const ComponentPtr& component) { return component->isCommunicating(); }
}

// True for a robot without any present component, whereas areSomeComponentsCommunicating() is
// false for it.
bool Robot::areAllComponentsCommunicating() const
{
  const std::vector<ComponentPtr> components = getPresentComponents();
  return std::all_of(components.begin(), components.end(), isCommunicating);
}

bool Robot::areSomeComponentsCommunicating() const
{
  const std::vector<ComponentPtr> components = getPresentComponents();
  return std::any_of(components.begin(), components.end(), isCommunicating);
}

// What people read

namespace
{
void writeHeading(std::ostream& stream, char rule, const std::string& text)
{
  const std::string line(47, rule);
  stream << line << std::endl << " " << text << std::endl << line << std::endl << std::endl;
}
}

std::ostream& operator<<(std::ostream& stream, const Robot& robot)
{
  std::ostringstream address;
  address << static_cast<const void*>(&robot);
  writeHeading(stream, '=', "Robot called \"" + robot.getName() + "\" @" + address.str());
  for (const std::string& name : robot.listComponentSlots())
  {
    writeHeading(stream, '-', "Slot: " + name);
    stream << robot.getComponentSlot(name) << std::endl << std::endl;
  }
  for (const std::string& name : robot.listChannels())
  {
    writeHeading(stream, '-', "Channel: " + name);
    // The list also names channels that were not created so far, for which getChannel() must not
    // be called.
    if (robot.hasChannelInstance(name))
      stream << *robot.getChannel(name) << std::endl << std::endl << std::endl;
    else
      stream << "  (not instantiated)" << std::endl << std::endl;
  }
  return stream;
}

// The pointer must not be null. Without these two overloads the stream would take the operator of
// the shared pointer, which writes just the address.
std::ostream& operator<<(std::ostream& stream, const RobotPtr& robot) { return stream << *robot; }

std::ostream& operator<<(std::ostream& stream, const ConstRobotPtr& robot) { return stream << *robot; }
}
