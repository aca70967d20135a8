#pragma once

#include "processing/pointers.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Lets another thread drive a looped element, or none.
class AssignTrigger : public UndoCommand
{
public:
  /// The trigger may be null.
  AssignTrigger(const ConnectablePtr& element, const TriggerPtr& trigger, gui::Scene* scene);

private:
  void redoAction() override { assign(mPresent); }
  void undoAction() override { assign(mFormer); }
  std::vector<std::string> listRewired() const override { return {mPath}; }
  void assign(const std::string& trigger) const;

  const std::string mPath;
  const std::string mFormer, mPresent; // the paths of the triggers, empty for none
};
}
