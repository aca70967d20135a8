/*
 * Lets a callback give an item its new or former look. The item is searched by its path on each
 * run, and if it has gone, nothing happens.
 */
#include "processing/undoRedo/commands/ChangeLook.h"

#include "processing/Element.h"
#include "processing/gui/Element.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
ChangeLook::ChangeLook(const gui::Element& item, const QString& text, const Show& show)
  : UndoCommand(dynamic_cast<gui::Scene*>(item.scene())),
    mPath(item.getElement()->getFullPath()),
    mShow(show)
{
  setText(text + ": " + QString::fromStdString(mPath));
}

void ChangeLook::apply(bool isNew) const
{
  gui::Element* const item = scene()->getElementByFullPath(mPath);
  if (!item)
    return;
  // The signals come after the change, so receivers see the new look.
  mShow(*item, isNew);
  Q_EMIT scene()->itemPlaced(item); // for the containers that show it, too
  scene()->emitSceneChanged();
}
}
