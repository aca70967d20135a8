#include "processing/undoRedo/commands/ChangeConnectors.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
ChangeConnectors::ChangeConnectors(const Group& group, const QString& text, const Change& change, gui::Scene* scene)
  : UndoCommand(scene),
    mGroupPath(group.getFullPath()),
    mChange(change)
{
  setText(text + ": " + QString::fromStdString(mGroupPath));
}

void ChangeConnectors::redoAction()
{
  if (gui::Group* const group = scene()->getGroupItemAt(mGroupPath))
    mChange(*group->getGroup());
}
}
