#include "processing/undoRedo/commands/MoveElement.h"

#include "processing/DataRole.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
namespace
{
/// By what they join, since undoing and redoing draws them anew.
std::map<std::string, gui::Connection*> listLinesFrom(const gui::Element& item)
{
  std::map<std::string, gui::Connection*> lines;
  const auto* const connectable = dynamic_cast<const gui::Connectable*>(&item);
  if (!connectable || connectable->getNumberOfSlotsFor(DataRole::OUTPUT) == 0)
    return lines;
  for (const auto& [name, slot] : connectable->getSlotItems(DataRole::OUTPUT))
    for (gui::Connection* line : slot->getConnections())
      if (const auto* const end = dynamic_cast<const gui::DataSlotItem*>(line->getTarget()))
        lines.emplace(name + " to " + end->getSlot()->getParent() + "." + end->getSlot()->getName(), line);
  return lines;
}

std::set<std::string> listLinesWithSelectedNodes(const gui::Element& item)
{
  std::set<std::string> selected;
  for (const auto& [ends, line] : listLinesFrom(item))
    for (const gui::ConnectionAnchor* node : line->getConnectionAnchorPoints())
      if (node->isSelected())
        selected.insert(ends);
  return selected;
}
}

MoveElement::MoveElement(const std::vector<std::pair<gui::GraphicsBase*, QPointF>>& items, const GroupPtr& target,
                         gui::Scene* scene)
  : UndoCommand(scene)
{
  for (const auto& [item, before] : items)
    if (const auto* const element = dynamic_cast<const gui::Element*>(item))
    {
      mMoved.push_back({element->getElement()->getFullPath(), element->getElement()->getName(), before, item->pos(),
                        listLinesWithSelectedNodes(*element)});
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
      place(moved, *item, moved.after);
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
      place(moved, *item, moved.before);
    }
}

/// Nodes that users have dragged along go along again, which only selected ones do.
void MoveElement::place(const Moved& moved, gui::Element& item, const QPointF& position) const
{
  std::vector<gui::ConnectionAnchor*> nodes;
  for (const auto& [ends, line] : listLinesFrom(item))
    if (moved.linesWithDraggedNodes.count(ends))
      for (gui::ConnectionAnchor* node : line->getConnectionAnchorPoints())
        if (!node->isSelected())
          nodes.push_back(node);
  const auto select = [&](bool isSelected) {
    const QSignalBlocker blocker(scene());
    for (gui::ConnectionAnchor* node : nodes)
      node->setSelected(isSelected);
  };
  select(true);
  item.setStoredPos(position);
  select(false);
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
