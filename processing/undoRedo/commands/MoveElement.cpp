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
      item->setStoredPos(moved.after);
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
      item->setStoredPos(moved.before);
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

/// Drag nodes are kept by their distance from the line's source, which users have dragged away before the first time.
lirka::aux::ConfigurationNode MoveElement::describeLines() const
{
  if (!mIsFirst)
    return UndoCommand::describeLines();
  putAll(&Moved::before);
  const lirka::aux::ConfigurationNode lines = UndoCommand::describeLines();
  putAll(&Moved::after);
  return lines;
}

void MoveElement::putAll(QPointF Moved::*place) const
{
  for (const Moved& moved : mMoved)
    if (gui::Element* const item = scene()->getElementByFullPath(moved.path))
      item->setStoredPos(moved.*place);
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
  const auto hasMoved = [&](const ElementPtr& element) { return element->getGroup() == group->getGroup(); };
  if (std::none_of(elements.begin(), elements.end(), hasMoved)) // which the group has told users
    mTargetPath = mSourcePath;
  for (size_t i = 0; i < elements.size(); ++i)
    mMoved[i].path = elements[i]->getFullPath();
}
}
