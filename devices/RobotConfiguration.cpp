// How a robot is built from its configuration file and the description file that this one names.
#include "devices/Robot.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/UnreadKeys.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/numberText.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/systemFunctions.h"
#include "devices/Channel.h"
#include "devices/ComponentSlot.h"
#include "devices/KinematicChain.h"
#include "devices/readPart.h"

namespace lirka::dev
{
using aux::ConfigurationNode;

namespace
{
void logInfo(const std::string& text, const std::string& operation)
{
  aux::Singleton<aux::Log>::getInstance()->systemInfo(text, operation);
}
}

// Works only once a shared pointer owns the robot, so nothing that calls it may run in a
// constructor.
RobotPtr Robot::getSelf() { return boost::dynamic_pointer_cast<Robot>(shared_from_this()); }

void Robot::clear()
{
  disconnect(); // Others may hold components, which would go on driving the device.
  mChannelTypes.clear();
  mChannelConfigurations.clear();
  mChannels.clear();
  mComponentSlots.clear();
  mComponentConnections.clear();
  mChangedParametersOfMissingParts.clear();
  mVisualisation.reset();
  mLowerSaveZone.clear();
  mUpperSaveZone.clear();
}

// The parameters are recorded even if reading failed halfway, so that they match the parts that
// did come about. The failure reaches the caller after that.
void Robot::readConfiguration(const ConfigurationNode& node)
{
  aux::FirstFailure failure; // Users go on with the parts that there are.
  failure.attempt([&] { readParts(node); });
  rememberParametersFromFiles();
  failure.rethrow();
}

void Robot::readParts(const ConfigurationNode& node)
{
  const aux::UnreadKeys unwanted; // The file holds much besides parameters of the robot itself.
  // The former parts are gone from here on: if the description file is missing or unreadable, the
  // robot stays without slots and channels.
  clear();
  warnOfUnknownKeys(node, "The robot's configuration",
                    {"name", "description file", "channel parameters", "component instantiations"});
  const auto file = node.find("description file");
  if (file == node.not_found())
    LIRKA_THROW(aux::MalformedConfigurationTreeException, "No \"description file\" specified for the robot.");
  ConfigurationNode description;
  aux::readJsonFile(aux::locateResource(file->second.data()), description);
  // Needed before the steps below: it creates the slots that are filled later, and puts its
  // channel entries ahead of those that readChannels() appends.
  readDescription(description);
  // Qualified, because a plain call would come back to the override in this class and read the
  // parts without end. It precedes the slots, whose error message uses the robot's name.
  NamedConfigurable::readConfiguration(node);
  readChannels(node);
  aux::FirstFailure failure; // of a part whose class may come from a plug-in that is missing here
  failure.attempt([&] { readComponentSlotInstantiations(node); });
  readVisualisation(description);
  // Kept in a member because instantiateComponentConfiguration() connects the chains again when
  // slots have got other components.
  mComponentConnections = aux::partOf(description, "component connections");
  connectComponents();
  readSaveZone(description);
  failure.rethrow();
}

void Robot::readDescription(const ConfigurationNode& description)
{
  warnOfUnknownKeys(
    description, "The robot's description",
    {"component slots", "available channels", "component connections", "GL visualisation class", "save zone"});
  // A robot without slots is worth a note in the log but is not refused.
  if (description.count("component slots") == 0)
    logInfo("Robot has no component slots in its description file.",
            "void lirka::dev::Robot::readDescription(const lirka::aux::ConfigurationNode&)");
  readComponentSlots(aux::partOf(description, "component slots"));
  readAvailableChannels(aux::partOf(description, "available channels"));
}

void Robot::readComponentSlots(const ConfigurationNode& slots)
{
  for (const auto& [name, node] : slots)
  {
    const ComponentSlotPtr slot(new ComponentSlot(getSelf(), name));
    slot->postConstructor();
    slot->readConfiguration(node);
    // A slot is entered after it has read its configuration, so one that throws is not kept, while
    // those before it are. Of two slots with the same name the later one stays.
    mComponentSlots[name] = slot;
  }
}

void Robot::readAvailableChannels(const ConfigurationNode& channels)
{
  for (const auto& [name, node] : channels)
  {
    // front() has no defined result for an empty node, so this check must stay ahead of it.
    if (node.empty())
      LIRKA_THROW(aux::MalformedConfigurationTreeException, "The channel \"" + name + "\" of the robot has no type.");
    // The key of the first child is the type and its content the parameters. From {"line":
    // {"SomeType": {"port": 5}}} the channel "line" gets the type "SomeType" and the configuration
    // {"port": 5}.
    mChannelTypes[name] = node.front().first;
    appendChannelConfiguration(name, node.front().second);
  }
}

void Robot::appendChannelConfiguration(const std::string& channelName, const ConfigurationNode& tree)
{
  ConfigurationNode& configuration = mChannelConfigurations[channelName]; // The first of two equal keys counts.
  // Appends without merging: a key that is given in both files is in the list twice, with the
  // entry of the description file ahead.
  configuration.insert(configuration.end(), tree.begin(), tree.end());
}

// Just collects parameters. The channels themselves come about in allocateChannel(), so later
// changes to this list do not reach a channel that exists.
void Robot::readChannels(const ConfigurationNode& node)
{
  for (const auto& [name, parameters] : aux::partOf(node, "channel parameters"))
    appendChannelConfiguration(name, parameters);
}

namespace
{
// A slot without an entry stays as it is and is noted in the log, whereas
// readComponentSlotInstantiations() refuses a file in which the whole node is missing.
void fill(ComponentSlot& slot, const ConfigurationNode& instantiations)
{
  const auto configuration = instantiations.find(slot.getName());
  if (configuration != instantiations.not_found())
    slot.instantiateConfiguration(configuration->second.data());
  else
    logInfo("Robot configuration is missing an entry for component slot \"" + slot.getName() + "\".",
            "lirka::dev::Robot::readComponentSlotInstantiations(const lirka::aux::ConfigurationNode&)");
}
}

void Robot::readComponentSlotInstantiations(const ConfigurationNode& node)
{
  if (node.count("component instantiations") == 0)
    LIRKA_THROW(aux::MalformedConfigurationTreeException,
                "No node \"component instantiations\" found in the configuration file for robot \"" + getName()
                  + "\".");
  const ConfigurationNode& instantiations = aux::partOf(node, "component instantiations");
  aux::FirstFailure failure;
  // Each slot has an attempt of its own, so one whose component cannot be created leaves the
  // others filled.
  for (const auto& entry : mComponentSlots)
    failure.attempt([&] { fill(*entry.second, instantiations); });
  failure.rethrow();
}

void Robot::readVisualisation(const ConfigurationNode& description)
{
  const std::string& type = aux::partOf(description, "GL visualisation class").data();
  // The pointer stays null then, as clear() has left it.
  if (type.empty() || type == "none")
    return;
  mVisualisation = aux::Singleton<gl::RobotVisualisationFactory>::getInstance()->allocate(type);
  mVisualisation->postConstructor();
  mVisualisation->setRobotPtr(getSelf());
  // OpenGL calls need a context that is current on the calling thread, so on other threads the
  // figure is left uninitialised here.
  if (gl::isOnMainThread())
    mVisualisation->initializeGl();
}

// Null means that the slot is empty, which callers have to expect. An unknown slot throws in
// getComponentSlot(), and a component of another kind throws here, since no later change of
// parameters could make it a chain.
KinematicChainPtr Robot::getKinematicChain(const std::string& slotName) const
{
  const ComponentPtr component = getComponentSlot(slotName)->getPresentComponent();
  const KinematicChainPtr chain = boost::dynamic_pointer_cast<KinematicChain>(component);
  if (component && !chain)
    LIRKA_THROW(aux::MalformedConfigurationTreeException,
                "\"component connections\" names the slot \"" + slotName + "\", which holds no kinematic chain.");
  return chain;
}

void Robot::connectComponents() const
{
  // The key names the slot of the carrier, the value that of the carried chain: {"arm": "hand"}
  // makes the root frame of the hand the end effector of the arm. A pair with an empty slot is
  // passed over and gets its turn when this runs again after the slot is filled.
  for (const auto& [carrierName, node] : mComponentConnections)
  {
    const KinematicChainPtr carrier = getKinematicChain(carrierName);
    const KinematicChainPtr carried = getKinematicChain(node.data());
    if (carrier && carried)
      carrier->setEndEffector(carried->getRootCoordinateFrame());
  }
}

void Robot::readSaveZone(const ConfigurationNode& description)
{
  // Adds to the end of the corner, so it depends on clear() having emptied both. A JSON array
  // becomes children with empty keys, of which the values alone are read: [-1, 0, 2] gives these
  // three numbers in this order.
  const auto readCorner = [&zone = aux::partOf(description, "save zone")](const std::string& key,
                                                                          std::vector<float>& corner) {
    for (const auto& entry : aux::partOf(zone, key))
      corner.push_back(aux::numberFromText<float>(entry.second.data()));
  };
  readCorner("lower", mLowerSaveZone);
  readCorner("upper", mUpperSaveZone);
}
}
