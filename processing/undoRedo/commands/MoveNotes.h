#pragma once

#include "processing/undoRedo/UndoCommand.h"

#include <QRectF>
#include <boost/property_tree/ptree.hpp>
#include <vector>

namespace lirka::proc::gui
{
class StickyNote;
}

namespace lirka::proc::undoRedo::commands
{
/// Moves or resizes notes, which users have dragged to where they are now.
class MoveNotes : public UndoCommand
{
public:
  /// The notes, and the area of each before.
  MoveNotes(const std::vector<std::pair<const gui::StickyNote*, QRectF>>& notes, gui::Scene* scene);

private:
  struct Moved
  {
    lirka::aux::ConfigurationNode note; // as it looks where it is now
    QRectF before, after;
  };

  void redoAction() override { move(&Moved::after); }
  void undoAction() override { move(&Moved::before); }
  void move(QRectF Moved::*area);

  std::vector<Moved> mMoved;
};
}
