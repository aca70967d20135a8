#pragma once

#include "processing/gui/Connection.h"
#include "processing/undoRedo/UndoCommand.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::undoRedo::commands
{
/// Leads a line along other drag nodes, or lets it pass its data or not.
class ChangeLine : public UndoCommand
{
public:
  /// Only for lines between data slots. It may have its present look already.
  ChangeLine(const gui::Connection& line, const QString& text, const gui::Connection::Look& former,
             const gui::Connection::Look& present);

private:
  void redoAction() override { show(mPresent); }
  void undoAction() override { show(mFormer); }
  void show(const gui::Connection::Look& look) const;

  const lirka::aux::ConfigurationNode mEnds;
  const gui::Connection::Look mFormer, mPresent;
};
}
