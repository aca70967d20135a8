#include "processing/undoRedo/commands/ChangeConnectors.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
ChangeConnectors::ChangeConnectors(const Group& group, const QString& text, const Change& change, gui::Scene* scene,
                                   const Change& takeBack)
  : UndoCommand(scene),
    mGroupPath(group.getFullPath()),
    mChange(change),
    mTakeBack(takeBack)
{
  setText(text + ": " + QString::fromStdString(mGroupPath));
}

void ChangeConnectors::run(const Change& change) const
{
  gui::Group* const group = scene()->getGroupItemAt(mGroupPath);
  if (group && change)
    change(*group->getGroup());
}
}
