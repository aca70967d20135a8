/*
 * Takes a note off the canvas by its description and puts it back from that.
 */
#include "processing/undoRedo/commands/AddNote.h"

#include "processing/gui/Scene.h"
#include "processing/gui/describeItems.h"

namespace lirka::proc::undoRedo::commands
{
AddNote::AddNote(const gui::StickyNote& note, gui::Scene* scene) : UndoCommand(scene), mNote(describe(note))
{
  setText("Added note");
}

void AddNote::redoAction()
{
  if (mWasRemoved)
    restoreNote(*scene(), mNote, QPointF());
}

void AddNote::undoAction()
{
  // The count tells whether a note was really removed; only then may redo restore one.
  const auto count = scene()->getStickyNotes().size();
  removeNote(*scene(), mNote);
  mWasRemoved = scene()->getStickyNotes().size() < count;
}
}
