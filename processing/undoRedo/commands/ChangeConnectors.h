#pragma once

#include "processing/pointers.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Adds, renames or removes connectors of a group, and with them perhaps lines.
class ChangeConnectors : public UndoCommand
{
public:
  using Change = std::function<void(Group&)>;

  ChangeConnectors(const Group& group, const QString& text, const Change& change, gui::Scene* scene);

private:
  void redoAction() override;
  void undoAction() override {} // The wiring of the group comes back by itself.
  std::vector<std::string> listRewired() const override { return {mGroupPath}; }

  const std::string mGroupPath;
  const Change mChange;
};
}
