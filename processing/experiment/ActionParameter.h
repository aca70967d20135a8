#pragma once

#include "processing/experiment/PropertyParameter.h"

#include <vector>

namespace lirka::proc::experiment
{
/// Names one of the operations that a step offers to its users.
class ActionParameter : public PropertyParameter
{
  Q_OBJECT

public:
  ActionParameter(aux::Configurable* owner, const std::string& name,
                  const boost::intrusive_ptr<ConnectableParameter>& connectable);

  std::string getAction() const { return mAction; }
  void setAction(const std::string& action);
  /// In ascending order; none for a group.
  std::vector<std::string> getListOfActions();
  /// Does nothing without a step, which throws when it does not know the action.
  void callAction();
  bool checkValidity(std::string& error) const override;

  void makeDefault() override { mAction.clear(); }
  void readFromNode(const aux::ConfigurationNode& node) override;
  void writeToNode(aux::ConfigurationNode& root) const override;
  void writeToNodeXML(aux::ConfigurationNode& root) const override;

public Q_SLOTS:
  void connectableChanged() { Q_EMIT actionListChanged(); }

Q_SIGNALS:
  void actionListChanged();

private:
  std::string mAction;
};
}
