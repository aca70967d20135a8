#pragma once

#include "auxiliaries/ObjectHoldingParameter.h"

namespace lirka::aux
{
/// The part of an object's entry that the object itself has written: all but its class.
ConfigurationNode ownConfiguration(const ConfigurationNode& entry);

/// A parameter that holds one configurable object, whose class the user chooses. ObjectParameterTemplate is its one
/// kind; editors use this base.
class ObjectParameter : public ObjectHoldingParameter
{
public:
  using ObjectHoldingParameter::ObjectHoldingParameter;

  /// Replaces the object by a new one.
  virtual void setType(const std::string& typeId) = 0;
  /// Empty while no object is held.
  std::string getTypeId() const;

  /// The entry holds the object's type under "type" and then the object's own configuration.
  void writeToNode(ConfigurationNode& root) const override;
  void writeToNodeXML(ConfigurationNode& root) const override;

  bool hasSingleConfigurableChild() const override { return true; }

private:
  void write(ConfigurationNode& root, const std::string& key) const;
};
}
