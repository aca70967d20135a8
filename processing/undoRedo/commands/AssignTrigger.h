#pragma once

#include "processing/pointers.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Lets another thread drive looped elements, or none.
class AssignTrigger : public UndoCommand
{
public:
  /// The trigger may be null.
  AssignTrigger(const std::vector<ConnectablePtr>& elements, const TriggerPtr& trigger, gui::Scene* scene);

private:
  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listRewired() const override;
  void assign(const std::string& element, const std::string& trigger) const;

  std::map<std::string, std::string> mFormer; // the paths of the elements and of their triggers, empty for none
  const std::string mPresent;
};
}
