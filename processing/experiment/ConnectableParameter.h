/*
 * Offers a reference to a step or group as a parameter that can be edited and stored. It can be
 * set by path or by element, and either way the reference keeps both.
 */
#pragma once

#include "auxiliaries/Parameter.h"
#include "processing/experiment/ConnectableReference.h"

namespace lirka::proc::experiment
{
/// Names a step or group of the experiment's architecture.
class ConnectableParameter : public aux::Parameter
{
public:
  ConnectableParameter(aux::Configurable* owner, const std::string& name) : Parameter(owner, name, false) {}

  void setConnectablePath(const std::string& path);
  /// Call it when the architecture has changed or is another one.
  void lookUp();
  // For an element that was found, this is where it is now, not necessarily the path that was set.
  std::string getConnectablePath() const { return mConnectable.getPath(); }
  void setConnectable(const ConnectablePtr& connectable);
  // Null if the path leads nowhere or the element has been deleted, so callers must check.
  ConnectablePtr getConnectable() { return mConnectable.get(); }
  ConstConnectablePtr getConnectable() const { return mConnectable.get(); }
  bool checkValidity(std::string& error) const { return mConnectable.checkValidity("connectable", error); }

  // Forgets path and element without a signal.
  void makeDefault() override { mConnectable.clear(); }
  void readFromNode(const aux::ConfigurationNode& node) override;
  void writeToNode(aux::ConfigurationNode& root) const override;
  void writeToNodeXML(aux::ConfigurationNode& root) const override;

private:
  ConnectableReference mConnectable;
};
}
