#pragma once

#include "processing/undoRedo/ForgottenMemory.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Gives a step the parameters of another one. It keeps its name, and the comments that say something about it.
class CopyConfiguration : public UndoCommand
{
public:
  CopyConfiguration(const Step& step, const lirka::aux::ConfigurationNode& configuration, gui::Scene* scene);

private:
  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listRewired() const override { return {mPath}; }
  std::vector<std::string> listChanged() const override { return {mPath}; }
  void change(const std::function<void(Step&)>& change);

  const std::string mPath;
  const lirka::aux::ConfigurationNode mConfiguration;
  ParameterSnapshot mBefore;
  ForgottenMemory mForgotten;
};
}
