#pragma once

#include "processing/gui/classes.h"
#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <exception>
#include <memory>

namespace lirka::proc::undoRedo::commands
{
/// Adds an element that exists elsewhere, such as a group of another file. What could be read of it is added also when
/// the rest fails. Scene::runAddition() tells users of that.
class AddElement : public UndoCommand
{
public:
  /// Adds it to the group, and returns it, or null when there is none.
  using Add = std::function<ElementPtr(const GroupPtr&)>;

  AddElement(const QString& text, const Add& add, const GroupPtr& group, gui::Scene* scene, const QPointF& position);

  /// Holds what has gone wrong with a part of the element, once the edit has run.
  const std::shared_ptr<std::exception_ptr>& getFailure() const { return mFailure; }

private:
  void redoAction() override;
  void undoAction() override;
  std::vector<std::string> listPlaced() const override { return {mPath}; }
  ElementPtr addTo(const GroupPtr& group) const;

  const QString mText;
  const Add mAdd;
  const std::shared_ptr<std::exception_ptr> mFailure = std::make_shared<std::exception_ptr>();
  const std::string mGroupPath;
  std::string mPath; // of the new element
  const QPointF mPosition;
  std::unique_ptr<UndoCommand> mRemoval; // keeps what has become of the element until it comes back
};
}
