#pragma once

#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::gui
{
class Element;
}

namespace lirka::proc::undoRedo::commands
{
/// Changes how users see an element, such as its size.
class ChangeLook : public UndoCommand
{
public:
  /// Gives an item its new look, or the former one.
  using Show = std::function<void(gui::Element& item, bool isNew)>;

  ChangeLook(const gui::Element& item, const QString& text, const Show& show);

private:
  void redoAction() override { apply(true); }
  void undoAction() override { apply(false); }
  std::vector<std::string> listPlaced() const override { return {mPath}; }
  void apply(bool isNew) const;

  const std::string mPath;
  const Show mShow;
};
}
