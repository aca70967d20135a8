/*
 * Runs a caller's change on the group found at a path, and another one, if given, to take it back.
 * Both go through run(), which compares the connectors before and after.
 */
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

void ChangeConnectors::run(const Change& change)
{
  gui::Group* const item = scene()->getGroupItemAt(mGroupPath);
  if (!item || !change)
    return;
  Group& group = *item->getGroup();
  // This is a copy, so the change cannot alter what it is compared with.
  const std::map<std::string, bool> before = group.getConnectorMap();
  change(group);
  if (group.getConnectorMap() == before) // There is nothing to take back.
    setObsolete(true);
}
}
