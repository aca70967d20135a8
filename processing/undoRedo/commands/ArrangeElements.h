#pragma once

#include "processing/gui/layout/places.h"
#include "processing/undoRedo/UndoCommand.h"

namespace lirka::proc::undoRedo::commands
{
/// Puts the elements of the architecture to where a layout has found room. They lie there already.
class ArrangeElements : public UndoCommand
{
public:
  ArrangeElements(const QString& text, const gui::layout::Places& before, gui::Scene* scene);

  /// Users try several forces in a row.
  bool mergeWith(const QUndoCommand* other) override;

private:
  void redoAction() override;
  void undoAction() override;

  const gui::layout::Places mBefore;
  gui::layout::Places mAfter;
};
}
