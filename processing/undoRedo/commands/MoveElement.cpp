#include "processing/undoRedo/commands/MoveElement.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
MoveElement::MoveElement(const std::vector<std::pair<gui::GraphicsBase*, QPointF>>& items, const GroupPtr& target,
                         gui::Scene* scene)
  : UndoCommand(scene)
{
  for (const auto& [item, before] : items)
    if (const auto* const element = dynamic_cast<const gui::Element*>(item))
    {
      mMoved.push_back({element->getElement()->getFullPath(), element->getElement()->getName(), before, item->pos()});
      mSourcePath = gui::Scene::groupPathOf(element->getElement()->getGroup());
    }
  mTargetPath = target ? gui::Scene::groupPathOf(target) : mSourcePath;
}

void MoveElement::redoAction()
{
  moveTo(mTargetPath);
  for (Moved& moved : mMoved)
    if (gui::Element* const item = scene()->getElementByFullPath(moved.path))
    {
      if (mIsFirst)
        moved.after = item->pos(); // in the new group's coordinates
      item->setPos(moved.after);
    }
  mIsFirst = false;
}

void MoveElement::undoAction()
{
  moveTo(mSourcePath);
  for (Moved& moved : mMoved)
    if (gui::Element* const item = scene()->getElementByFullPath(moved.path))
    {
      if (const ElementPtr element = item->getElement(); element->getName() != moved.name)
      {
        element->setName(moved.name);
        moved.path = element->getFullPath();
      }
      item->setPos(moved.before);
    }
}

/// Lines between groups may lead through connectors of all others.
std::vector<std::string> MoveElement::listRewired() const
{
  std::vector<std::string> paths;
  if (mSourcePath != mTargetPath)
    for (const auto& [name, element] : scene()->getRootGroup()->getGroup()->getElements())
      paths.push_back(element->getFullPath());
  return paths;
}

void MoveElement::moveTo(const std::string& groupPath)
{
  if (mSourcePath == mTargetPath)
    return;
  gui::Scene* const scene = this->scene();
  std::list<QGraphicsItem*> items;
  std::vector<ElementPtr> elements;
  for (const Moved& moved : mMoved)
    if (gui::Element* const item = scene->getElementByFullPath(moved.path))
    {
      items.push_back(item);
      elements.push_back(item->getElement());
    }
  gui::Group* const group = scene->getGroupItemAt(groupPath);
  LIRKA_ASSERT(group != nullptr);
  if (items.size() != mMoved.size())
    return;
  group->addElements(items);
  if (!elements.empty() && elements.front()->getGroup() != group->getGroup()) // which it has told users
    mTargetPath = mSourcePath;
  for (size_t i = 0; i < elements.size(); ++i)
    mMoved[i].path = elements[i]->getFullPath();
}
}
