#pragma once

#include "processing/undoRedo/UndoCommand.h"

#include <QPointF>
#include <boost/property_tree/ptree.hpp>
#include <vector>

namespace lirka::proc::gui
{
class StickyNote;
}

namespace lirka::proc::undoRedo::commands
{
/// Moves notes, which users have dragged to where they are now.
class MoveNotes : public UndoCommand
{
public:
  /// The notes, and where each was before.
  MoveNotes(const std::vector<std::pair<const gui::StickyNote*, QPointF>>& notes, gui::Scene* scene);

private:
  struct Moved
  {
    lirka::aux::ConfigurationNode note; // as it looks where it is now
    QPointF before, after;
  };

  void redoAction() override { move(&Moved::after); }
  void undoAction() override { move(&Moved::before); }
  void move(QPointF Moved::*place);

  std::vector<Moved> mMoved;
};
}
