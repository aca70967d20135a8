#pragma once

#include "processing/undoRedo/UndoCommand.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::gui
{
class StickyNote;
}

namespace lirka::proc::undoRedo::commands
{
/// For a new note that lies on the canvas already. Once users have written on it, it stays.
class AddNote : public UndoCommand
{
public:
  AddNote(const gui::StickyNote& note, gui::Scene* scene);

private:
  void redoAction() override;
  void undoAction() override;

  const lirka::aux::ConfigurationNode mNote;
  bool mWasRemoved = false;
};
}
