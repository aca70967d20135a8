/*
 * Switches a line between two looks. The command keeps a description of the ends and searches the
 * scene by it, so it holds no pointer to the item.
 */
#include "processing/undoRedo/commands/ChangeLine.h"

#include "processing/gui/Scene.h"
#include "processing/gui/describeItems.h"

namespace lirka::proc::undoRedo::commands
{
ChangeLine::ChangeLine(const gui::Connection& line, const QString& text, const gui::Connection::Look& former,
                       const gui::Connection::Look& present)
  : UndoCommand(dynamic_cast<gui::Scene*>(line.scene())),
    mEnds(gui::describeEnds(line)),
    mFormer(former),
    mPresent(present)
{
  setText(text + ": " + QString::fromStdString(mEnds.get("source slot", "") + " to " + mEnds.get("target slot", "")));
}

void ChangeLine::show(const gui::Connection::Look& look) const
{
  if (gui::Connection* const line = gui::findLine(*scene(), mEnds))
    line->setLook(look);
  // Where the looks differ in other respects alone, this signal is not sent.
  if (mFormer.nodes != mPresent.nodes) // which files keep
    scene()->emitSceneChanged();
}
}
