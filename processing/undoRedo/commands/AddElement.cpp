#include "processing/undoRedo/commands/AddElement.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"

namespace lirka::proc::undoRedo::commands
{
AddElement::AddElement(const QString& text, const Add& add, const GroupPtr& group, gui::Scene* scene,
                       const QPointF& position)
  : UndoCommand(scene),
    mText(text),
    mAdd(add),
    mGroupPath(gui::Scene::groupPathOf(group)),
    mPosition(position)
{}

void AddElement::redoAction()
{
  if (mRemoval)
    return std::exchange(mRemoval, nullptr)->undo();
  gui::Group* const group = scene()->getGroupItemAt(mGroupPath);
  const ElementPtr element = group ? mAdd(group->getGroup()) : nullptr;
  if (!element)
    return setObsolete(true);
  scene()->place(element, mPosition);
  mPath = element->getFullPath();
  setText(mText + ": " + QString::fromStdString(element->getName()));
}

void AddElement::undoAction()
{
  const gui::Element* const item = scene()->getElementByFullPath(mPath);
  if (!item)
    return;
  mRemoval = std::make_unique<CreateDeleteElement>(std::vector{item}, scene());
  mRemoval->redo();
}
}
