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

  /// The wiring of the group comes back by itself, but a renamed connector would come back as another one.
  ChangeConnectors(const Group& group, const QString& text, const Change& change, gui::Scene* scene,
                   const Change& takeBack = {});

private:
  void redoAction() override { run(mChange); }
  void undoAction() override { run(mTakeBack); }
  void run(const Change& change);
  std::vector<std::string> listRewired() const override { return {mGroupPath}; }
  std::vector<std::string> listPlaced() const override { return {mGroupPath}; }

  const std::string mGroupPath;
  const Change mChange, mTakeBack;
};
}
