/*
 * Switches all elements between two recorded arrangements. The later one is read in the
 * constructor, so they must have been moved before.
 */
#include "processing/undoRedo/commands/ArrangeElements.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
ArrangeElements::ArrangeElements(const QString& text, const gui::layout::Places& before, gui::Scene* scene)
  : UndoCommand(scene),
    mBefore(before),
    mAfter(gui::layout::listPlaces(*scene->getRootGroup()))
{
  setText(text);
}

bool ArrangeElements::mergeWith(const QUndoCommand* other)
{
  const auto* const newer = dynamic_cast<const ArrangeElements*>(other);
  // Steps from A to B and from B to C with equal texts become one from A to C.
  if (!newer || newer->text() != text() || newer->mBefore != mAfter)
    return false;
  mAfter = newer->mAfter;
  return true;
}

void ArrangeElements::redoAction() { gui::layout::putBack(*scene()->getRootGroup(), mAfter); }
void ArrangeElements::undoAction() { gui::layout::putBack(*scene()->getRootGroup(), mBefore); }
}
