/*
 * Finds each note by a description of its look rather than by a pointer, gives it the area from
 * before or after the drag, and describes it again, so that the next undo or redo finds it.
 */
#include "processing/undoRedo/commands/MoveNotes.h"

#include "processing/gui/Scene.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/describeItems.h"

namespace lirka::proc::undoRedo::commands
{
MoveNotes::MoveNotes(const std::vector<std::pair<const gui::StickyNote*, QRectF>>& notes, gui::Scene* scene)
  : UndoCommand(scene)
{
  for (const auto& [note, before] : notes)
    mMoved.push_back({describe(*note), before, note->getBorder()});
}

void MoveNotes::move(QRectF Moved::*area)
{
  for (Moved& moved : mMoved)
    if (gui::StickyNote* const note = findNote(*scene(), moved.note))
    {
      note->setSize((moved.*area).width(), (moved.*area).height());
      note->setStoredPos((moved.*area).topLeft());
      moved.note = describe(*note);
    }
}
}
