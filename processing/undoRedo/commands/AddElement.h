#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <memory>

namespace lirka::proc::undoRedo::commands
{
/// Adds an element that exists elsewhere, such as a group of another file.
class AddElement : public UndoCommand
{
public:
  /// Adds it to the group, and returns it, or null when there is none.
  using Add = std::function<ElementPtr(const GroupPtr&)>;

  AddElement(const QString& text, const Add& add, const GroupPtr& group, gui::Scene* scene, const QPointF& position);

private:
  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listPlaced() const override { return {mPath}; }

  const QString mText;
  const Add mAdd;
  const std::string mGroupPath;
  std::string mPath; // of the new element
  const QPointF mPosition;
  std::unique_ptr<UndoCommand> mRemoval; // keeps what has become of the element until it comes back
};
}
