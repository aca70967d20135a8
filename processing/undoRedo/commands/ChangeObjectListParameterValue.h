#pragma once

#include "auxiliaries/ObjectListParameter.h"
#include "processing/undoRedo/commands/ParameterCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Adds an object to a list or removes one, which comes back with its settings.
class ChangeObjectListParameterValue : public ParameterCommand
{
public:
  /// Adds one at the end.
  ChangeObjectListParameterValue(const lirka::aux::ObjectListParameter& parameter, const std::string& type,
                                 gui::Scene* scene);
  ChangeObjectListParameterValue(const lirka::aux::ObjectListParameter& parameter, size_t index, gui::Scene* scene);

private:
  void apply(lirka::aux::Parameter& parameter) override { mAdds ? add(parameter) : remove(parameter); }
  void revert(lirka::aux::Parameter& parameter) override { mAdds ? remove(parameter) : add(parameter); }
  void add(lirka::aux::Parameter& parameter) const;
  void remove(lirka::aux::Parameter& parameter);

  const bool mAdds;
  const std::string mType;
  const size_t mIndex;
  lirka::aux::ConfigurationNode mObject;
};

// As edits that can be undone, where there is a history for them.
void addObject(lirka::aux::ObjectListParameter& parameter, const std::string& type, const QObject* editor);
void removeObject(lirka::aux::ObjectListParameter& parameter, size_t index, const QObject* editor);
}
