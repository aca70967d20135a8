#pragma once

#include "processing/undoRedo/ForgottenMemory.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Changes many parameters of a step or group at once, or what it has learned.
class ChangeConnectable : public UndoCommand
{
public:
  using Change = std::function<void(Connectable&)>;

  ChangeConnectable(const Connectable& connectable, const QString& text, const Change& change, gui::Scene* scene);

  /// The element keeps its name, and the comments that say something about it.
  static Change toConfiguration(const lirka::aux::ConfigurationNode& configuration);

private:
  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listRewired() const override;
  std::vector<std::string> listChanged() const override { return listRewired(); }
  void run(const Change& change);

  const std::string mPath; // empty for the whole architecture
  Change mChange;          // until it has been made
  ParameterSnapshot mBefore, mAfter;
  ForgottenMemory mForgotten;
};
}
