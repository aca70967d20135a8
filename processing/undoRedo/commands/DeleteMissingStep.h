#pragma once

#include "processing/undoRedo/UndoCommand.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::gui
{
class MissingStepItem;
}

namespace lirka::proc::undoRedo::commands
{
/// Lets files forget a step whose class is missing.
class DeleteMissingStep : public UndoCommand
{
public:
  DeleteMissingStep(const gui::MissingStepItem& item, gui::Scene* scene);

private:
  void redoAction() override;
  void undoAction() override;

  const std::string mGroupPath;
  const std::string mName;
  lirka::aux::ConfigurationNode mSteps; // that were missing in the group before
};
}
