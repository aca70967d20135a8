/*
 * Declares the command that deletes a note, which holds an unchanging description of it instead of
 * a pointer to the item.
 */
#pragma once

#include "processing/undoRedo/UndoCommand.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::gui
{
class StickyNote;
}

namespace lirka::proc::undoRedo::commands
{
/// Takes a note off the canvas.
class DeleteNote : public UndoCommand
{
public:
  DeleteNote(const gui::StickyNote& note, gui::Scene* scene);

private:
  void redoAction() override;
  void undoAction() override;

  const lirka::aux::ConfigurationNode mNote;
};
}
