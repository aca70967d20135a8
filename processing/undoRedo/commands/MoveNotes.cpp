#include "processing/undoRedo/commands/MoveNotes.h"

#include "processing/gui/Scene.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/describeItems.h"

namespace lirka::proc::undoRedo::commands
{
MoveNotes::MoveNotes(const std::vector<std::pair<const gui::StickyNote*, QPointF>>& notes, gui::Scene* scene)
  : UndoCommand(scene)
{
  for (const auto& [note, before] : notes)
    mMoved.push_back({describe(*note), before, note->pos()});
}

void MoveNotes::move(QPointF Moved::*place)
{
  for (Moved& moved : mMoved)
    if (gui::StickyNote* const note = findNote(*scene(), moved.note))
    {
      note->setStoredPos(moved.*place);
      moved.note = describe(*note);
    }
}
}
