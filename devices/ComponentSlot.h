#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/ParameterTemplate.h"
#include "devices/pointers.h"

#include <QString>
#include <boost/property_tree/ptree.hpp>
#include <iosfwd>
#include <mutex>

namespace lirka::dev
{
/// A named place of a robot for one component. The robot's description says which configurations it can take; choosing
/// one creates the component, gives it the channel that it requires and its parameters.
class ComponentSlot : public aux::Configurable
{
public:
  ComponentSlot(const RobotPtr& robot, const std::string& name);

  RobotPtr getRobot() const;
  const std::string& getName() const { return mName; }
  /// "<robot>.<slot>", by which steps name the component.
  std::string getPath() const;
  QString getIconPath() const { return mIconPath; }
  /// The one that was asked for last, even when it could not be had.
  std::string getConfigurationName() const;
  bool hasConfiguration(const std::string& name) const { return mComponentTypeIds.count(name) > 0; }
  std::vector<std::string> listConfigurations() const;

  /// Keeps the component as long as its type stays the same. Else the old one is stopped first, and is gone even when
  /// there is no new one: what a slot is labelled with is never another device.
  void instantiateConfiguration(const std::string& configurationName);
  bool hasComponent() const { return getPresentComponent() != nullptr; }
  /// Null when there is none.
  ComponentPtr getPresentComponent() const;
  /// Creates the component when there is none yet.
  ComponentPtr getComponent();
  /// Stops the component if it communicates. What fails then is only logged.
  void disconnect();

  void readConfiguration(const aux::ConfigurationNode& node) override;

private:
  std::string findComponentType() const;
  /// Null when the slot is to hold another type by now.
  ComponentPtr createComponent(const std::string& type);
  void removeComponentUnlessOf(const std::string& type);
  void connectToChannel(const std::string& channelName);

  const RobotWeakPtr mRobot;
  const std::string mName;
  QString mIconPath;
  const boost::intrusive_ptr<aux::StringParameter> mConfigurationName;
  std::map<std::string, std::string> mComponentTypeIds;
  std::map<std::string, aux::ConfigurationNode> _mComponentConfigurations;
  aux::ConfigurationNode mSharedComponentParameters;
  mutable std::mutex mComponentMutex; // Steps ask for the component on the threads of triggers.
  ComponentPtr mComponent;
  std::string mTypeOfComponent;
};

std::ostream& operator<<(std::ostream& stream, const ComponentSlot& slot);
std::ostream& operator<<(std::ostream& stream, const ComponentSlotPtr& slot);
}
