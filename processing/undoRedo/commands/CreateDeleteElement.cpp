#include "processing/undoRedo/commands/CreateDeleteElement.h"

#include "processing/ElementDeclaration.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
CreateDeleteElement::CreateDeleteElement(const gui::Element* item, gui::Scene* scene)
  : UndoCommand(scene),
    mCreates(false),
    mClassId(getElementTypeId(item->getElement())),
    mGroupPath(gui::Scene::groupPathOf(item->getElement()->getGroup())),
    mPath(item->getElement()->getFullPath()),
    mPosition(item->pos())
{
  setText(QString::fromStdString("Deleted element: " + mPath));
}

CreateDeleteElement::CreateDeleteElement(const std::string& classId, const GroupPtr& group, gui::Scene* scene,
                                         const QPointF& position)
  : UndoCommand(scene),
    mCreates(true),
    mClassId(classId),
    mGroupPath(gui::Scene::groupPathOf(group)),
    mPosition(position)
{}

void CreateDeleteElement::redoAction() { mCreates ? create() : remove(); }
void CreateDeleteElement::undoAction() { mCreates ? remove() : create(); }

void CreateDeleteElement::create()
{
  gui::Scene* const scene = this->scene();
  gui::Group* const group = scene->getGroupItemAt(mGroupPath);
  if (!group)
    return;
  const ElementPtr element = scene->createElement(group->getGroup(), mClassId, mPosition);
  if (!element)
    return setObsolete(true);
  if (!mElement.empty())
    element->readConfiguration(mElement);
  if (gui::Element* const item = scene->getGraphicsItemFor(element); item && !mItem.empty())
    item->readConfiguration(mItem);
  mPath = element->getFullPath();
  setText(QString::fromStdString((mCreates ? "Created element: " : "Deleted element: ") + mPath));
}

void CreateDeleteElement::remove()
{
  gui::Element* const item = mPath.empty() ? nullptr : scene()->getElementByFullPath(mPath);
  if (!item)
    return;
  mElement.clear();
  mItem.clear();
  item->getElement()->writeConfiguration(mElement);
  item->writeConfiguration(mItem);
  mPosition = item->pos();
  item->deleteElement();
}
}
