#pragma once

#include "auxiliaries/ObjectParameter.h"
#include "processing/undoRedo/commands/ParameterCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Puts an object of another class into a parameter. Both objects come back with their settings.
class ChangeObjectParameterValue : public ParameterCommand
{
public:
  ChangeObjectParameterValue(const lirka::aux::ObjectParameter& parameter, const std::string& type, gui::Scene* scene);

private:
  void apply(lirka::aux::Parameter& parameter) override { exchange(parameter, mNewType, mOldObject, mNewObject); }
  void revert(lirka::aux::Parameter& parameter) override { exchange(parameter, mOldType, mNewObject, mOldObject); }
  void exchange(lirka::aux::Parameter& parameter, const std::string& type, lirka::aux::ConfigurationNode& leaving,
                const lirka::aux::ConfigurationNode& coming) const;

  const std::string mOldType;
  const std::string mNewType;
  lirka::aux::ConfigurationNode mOldObject, mNewObject;
};

/// As an edit that can be undone, where there is a history for it.
void changeType(lirka::aux::ObjectParameter& parameter, const std::string& type, const QObject* editor);
}
