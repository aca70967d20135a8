/*
 * Removes a note from the scene by the description taken when the command was made, and restores
 * it from the same description on undo.
 */
#include "processing/undoRedo/commands/DeleteNote.h"

#include "processing/gui/Scene.h"
#include "processing/gui/describeItems.h"

namespace lirka::proc::undoRedo::commands
{
DeleteNote::DeleteNote(const gui::StickyNote& note, gui::Scene* scene) : UndoCommand(scene), mNote(describe(note))
{
  setText("Deleted note");
}

void DeleteNote::redoAction() { removeNote(*scene(), mNote); }

void DeleteNote::undoAction() { restoreNote(*scene(), mNote, QPointF()); }
}
