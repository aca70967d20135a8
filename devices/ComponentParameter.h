#pragma once

#include "auxiliaries/ParameterValue.h"
#include "devices/pointers.h"

namespace lirka::dev
{
/// Names the component of a robot that a step works on: "<robot>.<slot>". It holds the slot, so that the step always
/// gets the component that is in there now.
///
/// A component that is not known here stays named. It is found as soon as its robot is there and the robot manager
/// announces changed configurations.
class ComponentParameter : public aux::Parameter
{
  Q_OBJECT

public:
  ComponentParameter(aux::Configurable* owner, const std::string& name);

  /// Null without a slot.
  ComponentPtr getValue() const;
  bool hasComponentSlot() const { return getSlot() != nullptr; }
  /// Whether the robot's configuration says nothing of the slot.
  bool isSlotEmpty() const;
  /// Also while the component is not known here.
  bool isNamed() const { return !mRobotName.empty(); }
  /// Throws NoComponentSelectedException without a slot.
  std::string getStringRepresentation() const;
  /// A null pointer or an empty path selects nothing.
  void setValue(const ComponentSlotPtr& slot);
  void setValue(const std::string& path);

  // What to select when configurations have changed. Neither changes the selection.
  void setRobotName(const std::string& name) { mRobotName = name; }
  void setSlotName(const std::string& name) { mSlotName = name; }
  void emitReselect() { Q_EMIT reselect(mRobotName, mSlotName); }

  void readFromNode(const aux::ConfigurationNode& node) override;
  void writeToNode(aux::ConfigurationNode& root) const override;
  void writeToNodeXML(aux::ConfigurationNode& root) const override;
  void makeDefault() override;

Q_SIGNALS:
  void reselect(const std::string& robot_name, const std::string& slot_name);

private:
  ComponentSlotPtr getSlot() const { return mSlot.read().lock(); }
  void select(const ComponentSlotPtr& slot, const std::string& robotName, const std::string& slotName);
  void doReselect();
  ComponentSlotPtr findOrWarn(const std::string& robotName, const std::string& slotName) const;
  std::string textToWrite() const;

  aux::ParameterValue<ComponentSlotWeakPtr> mSlot;
  boost::signals2::scoped_connection mConfigurationChangedConnection;
  boost::signals2::scoped_connection mRobotNameChangedConnection;
  std::string mRobotName;
  std::string mSlotName;
};
}
