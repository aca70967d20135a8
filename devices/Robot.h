#pragma once

#include "auxiliaries/NamedConfigurable.h"
#include "devices/gl/RobotVisualisation.h"
#include "devices/pointers.h"

#include <boost/property_tree/ptree.hpp>
#include <iosfwd>

namespace lirka::dev
{
/// A set of named component slots, and of the channels through which their components talk.
///
/// It reads a configuration file, which chooses a configuration for each slot and names a description file. That one
/// says how the robot is built, and serves several configuration files.
class Robot : public aux::NamedConfigurable
{
public:
  /// Replaces all slots, components and channels, after it has stopped them.
  void readConfiguration(const aux::ConfigurationNode& node) override;
  /// Stops all parts and removes them.
  void clear();

  std::vector<std::string> listComponentSlots() const;
  std::vector<std::string> getComponentSlotNames() const { return listComponentSlots(); }
  ComponentSlotPtr getComponentSlot(const std::string& name) const;
  /// Throws for a slot that was given no configuration: ask ComponentSlot::hasComponent() first.
  ComponentPtr getComponent(const std::string& name) const;
  /// Of those slots that have one, by the names of the slots.
  std::vector<ComponentPtr> getPresentComponents() const;
  /// What the robot's files call the component of a slot, whatever users call it now. Empty without one.
  std::string getNameInFiles(const std::string& slotName) const;
  void instantiateComponentConfiguration(const std::string& configurationName);

  /// Those that were created and those that are not needed so far.
  std::vector<std::string> listChannels() const;
  /// Does nothing for a channel that exists.
  void allocateChannel(const std::string& channelName);
  bool hasChannelInstance(const std::string& channel) const { return mChannels.count(channel) > 0; }
  ChannelPtr getChannel(const std::string& channel);
  ConstChannelPtr getChannel(const std::string& channel) const;

  void startCommunicationOfComponents(bool suppressUserSideInteraction);
  /// Stops all that can be stopped, then throws what failed first.
  void stopCommunicationOfComponents();
  /// Stops what communicates and closes what is open. What fails then is only logged.
  void disconnect();
  bool areAllComponentsCommunicating() const;
  bool areSomeComponentsCommunicating() const;

  /// What users have set otherwise than the files say, by the parts of the robot: architectures keep it.
  aux::ConfigurationNode listChangedParameters() const;
  /// Entries of parts that are missing here stay in the list.
  void readChangedParameters(const aux::ConfigurationNode& node);

  /// Null for a robot without a figure.
  gl::RobotVisualisationPtr getVisualisationPtr() const { return mVisualisation; }
  /// The corners of the space that the robot may use, as its description gives them.
  const std::vector<float>& getLowerSaveZone() const { return mLowerSaveZone; }
  const std::vector<float>& getUpperSaveZone() const { return mUpperSaveZone; }

private:
  struct Part
  {
    std::string kind;
    std::string name;
    std::string type;
    aux::ConfigurablePtr object;
  };
  std::vector<Part> listParts() const;
  bool hasPart(const std::string& kind, const std::string& name, const std::string& type) const;

  void rememberParametersFromFiles();
  /// Joints that users have changed may have other places in the robot's file by now.
  aux::ConfigurationNode followObjectsInFiles(const aux::ConfigurationNode& stored) const;

  void readParts(const aux::ConfigurationNode& node);
  virtual void readDescription(const aux::ConfigurationNode& description);
  void readComponentSlots(const aux::ConfigurationNode& slots);
  void readAvailableChannels(const aux::ConfigurationNode& channels);
  void readChannels(const aux::ConfigurationNode& node);
  void readComponentSlotInstantiations(const aux::ConfigurationNode& node);
  void readVisualisation(const aux::ConfigurationNode& description);
  /// Mounts chains on each other.
  void connectComponents() const;
  void readSaveZone(const aux::ConfigurationNode& description);
  void appendChannelConfiguration(const std::string& channelName, const aux::ConfigurationNode& tree);
  KinematicChainPtr getKinematicChain(const std::string& slotName) const;
  RobotPtr getSelf();

  std::map<std::string, std::string> mChannelTypes;
  std::map<std::string, aux::ConfigurationNode> mChannelConfigurations;
  std::map<std::string, ChannelPtr> mChannels;
  std::map<std::string, ComponentSlotPtr> mComponentSlots;
  aux::ConfigurationNode mComponentConnections;
  aux::ConfigurationNode mParametersFromFiles;
  aux::ConfigurationNode mChangedParametersOfMissingParts;
  gl::RobotVisualisationPtr mVisualisation;
  std::vector<float> mLowerSaveZone;
  std::vector<float> mUpperSaveZone;
};

std::ostream& operator<<(std::ostream& stream, const Robot& robot);
std::ostream& operator<<(std::ostream& stream, const RobotPtr& robot);
std::ostream& operator<<(std::ostream& stream, const ConstRobotPtr& robot);
}
