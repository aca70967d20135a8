/*
 * Moves elements to other positions and, with a target, into another group, and takes them back on
 * undo. Both directions let moveTo() change the groups first, then place() sets the positions and
 * shifts the nodes of lines that had a selected node when the command was made. Elements are found
 * by their paths, so a change of group or name has to write the new path back to the entry.
 * moveTo() also notes which elements were selected, for afterRewiring() to select them again.
 */
#include "processing/undoRedo/commands/MoveElement.h"

#include "processing/DataRole.h"
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StickyNote.h"

namespace lirka::proc::undoRedo::commands
{
namespace
{
/// By what they join, since undoing and redoing draws them anew.
std::map<std::string, gui::Connection*> listLinesFrom(const gui::Element& item)
{
  // A line from slot "out" to slot "in" gets the key "out to P.in", where P is what getParent()
  // returns for the target slot. Lines that do not end at a data slot are left out.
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
  // One selected node is enough for its line to count.
  std::set<std::string> selected;
  for (const auto& [ends, line] : listLinesFrom(item))
    for (const gui::ConnectionAnchor* node : line->getConnectionAnchorPoints())
      if (node->isSelected())
        selected.insert(ends);
  return selected;
}

QList<QGraphicsItem*> listNodesOf(const gui::Element& item, const std::set<std::string>& lines)
{
  QList<QGraphicsItem*> nodes;
  // Takes all nodes of the named lines, even those that were not selected themselves.
  for (const auto& [ends, line] : listLinesFrom(item))
    if (lines.count(ends))
      for (gui::ConnectionAnchor* node : line->getConnectionAnchorPoints())
        nodes.push_back(node);
  return nodes;
}
}

MoveElement::MoveElement(const std::vector<std::pair<gui::GraphicsBase*, QPointF>>& items, const GroupPtr& target,
                         gui::Scene* scene)
  : UndoCommand(scene)
{
  for (const auto& [item, before] : items)
    if (const auto* const element = dynamic_cast<const gui::Element*>(item))
    {
      // Without a target, source and target are the same, and the element stays in its group. The
      // former position comes from the caller while the new one is read from the item, so the item
      // must have been dragged already.
      const std::string source = gui::Scene::groupPathOf(element->getElement()->getGroup());
      mMoved.push_back({element->getElement()->getFullPath(), element->getElement()->getName(), source,
                        target ? gui::Scene::groupPathOf(target) : source, before, item->pos(),
                        listLinesWithSelectedNodes(*element)});
    }
}

void MoveElement::redoAction()
{
  moveTo(&Moved::target);
  for (Moved& moved : mMoved)
    if (gui::Element* const item = scene()->getElementByFullPath(moved.path))
    {
      // Only the first run reads the position from the item, where users have put it. A later redo
      // starts from where undo has left the item and needs the stored value.
      if (isNew())
        moved.after = item->pos(); // in the new group's coordinates
      place(moved, *item, moved.after);
    }
}

void MoveElement::undoAction()
{
  moveTo(&Moved::source);
  for (Moved& moved : mMoved)
    if (gui::Element* const item = scene()->getElementByFullPath(moved.path))
    {
      // The name may have changed since the command was made. The path has to follow when the old
      // name returns, or later lookups would miss the element.
      if (const ElementPtr element = item->getElement(); element->getName() != moved.name)
      {
        element->setName(moved.name);
        moved.path = element->getFullPath();
      }
      place(moved, *item, moved.before);
    }
}

/// Nodes that users have dragged along go along again.
void MoveElement::place(const Moved& moved, gui::Element& item, const QPointF& position)
{
  // Taken before the item gets its new position. From (10, 20) to (40, 15) the nodes shift by (30,
  // -5). On the first redo the distance is zero, as moved.after has just been read from the item.
  const QPointF distance = position - item.pos();
  item.setStoredPos(position);
  for (const auto& [ends, line] : listLinesFrom(item))
    if (moved.linesWithDraggedNodes.count(ends))
      line->shiftNodes(distance);
}

/// Users go on placing in a group what they have dropped there.
void MoveElement::afterRewiring()
{
  QList<QGraphicsItem*> items;
  for (const Moved& moved : mMoved)
    if (gui::Element* const item = scene()->getElementByFullPath(moved.path); item && moved.wasSelected)
      items += listNodesOf(*item, moved.linesWithDraggedNodes) << item;
  if (!items.isEmpty())
    scene()->select(items);
}

/// Lines between groups may lead through connectors of all others.
std::vector<std::string> MoveElement::listRewired() const
{
  std::vector<std::string> paths;
  // Moves within a group leave the wiring alone, so the list stays empty for them.
  if (changesGroups())
    for (const auto& [name, element] : scene()->getRootGroup()->getGroup()->getElements())
      paths.push_back(element->getFullPath());
  return paths;
}

std::vector<std::string> MoveElement::listPlaced() const
{
  std::vector<std::string> paths;
  for (const Moved& moved : mMoved)
    paths.insert(paths.end(), {moved.path, moved.source}); // whose lines lead out of there now
  return paths;
}

/// Drag nodes are kept by their distance from the line's source, which users have dragged away before the first time.
lirka::aux::ConfigurationNode MoveElement::describeLines() const
{
  if (!isNew())
    return UndoCommand::describeLines();
  // The items go back to their former places just for the description and then return. With x
  // going from 0 to 50, the dragged nodes shift by -50 and then by 50, so they end where they
  // were.
  putAll(&Moved::before);
  const lirka::aux::ConfigurationNode lines = UndoCommand::describeLines();
  putAll(&Moved::after);
  return lines;
}

void MoveElement::putAll(QPointF Moved::*place) const
{
  for (const Moved& moved : mMoved)
    if (gui::Element* const item = scene()->getElementByFullPath(moved.path))
      MoveElement::place(moved, *item, moved.*place);
}

bool MoveElement::changesGroups() const
{
  return std::any_of(mMoved.begin(), mMoved.end(), [](const Moved& moved) { return moved.source != moved.target; });
}

void MoveElement::moveTo(std::string Moved::*group)
{
  const auto exists = [this](const Moved& moved) { return scene()->getElementByFullPath(moved.path) != nullptr; };
  // All or nothing: if one element is missing, no group changes. The code below relies on this, as
  // it uses the items it looks up without testing for null.
  if (!std::all_of(mMoved.begin(), mMoved.end(), exists))
    return;
  // Collects the entries by the group they go to, which is the target on redo and the source on
  // undo, so that each group takes its elements in one call.
  std::map<std::string, std::vector<Moved*>> groups;
  for (Moved& moved : mMoved)
    if (moved.source != moved.target)
      groups[moved.*group].push_back(&moved);
  // Changing groups clears the selection, so selected notes are remembered here and selected again
  // at the end.
  QList<QGraphicsItem*> notes;
  if (!groups.empty())
    for (QGraphicsItem* item : scene()->selectedItems())
      if (dynamic_cast<const gui::StickyNote*>(item))
        notes.push_back(item);
  // Noted before the selection is cleared. If no element changes its group this stays false, and
  // afterRewiring() selects nothing.
  for (Moved& moved : mMoved)
    moved.wasSelected = !groups.empty() && scene()->getElementByFullPath(moved.path)->isSelected();
  for (const auto& [path, chosen] : groups)
    moveTo(path, chosen);
  if (!groups.empty())
    letElementsFindOthers();
  if (!notes.isEmpty())
    scene()->select(notes);
}

void MoveElement::moveTo(const std::string& groupPath, const std::vector<Moved*>& chosen) const
{
  std::list<QGraphicsItem*> items;
  std::vector<ElementPtr> elements;
  // Both lists follow the order of chosen, so that elements[i] belongs to chosen[i] below. The
  // elements are kept because the old paths may no longer find them once they have moved.
  for (const Moved* moved : chosen)
  {
    gui::Element* const item = scene()->getElementByFullPath(moved->path);
    items.push_back(item);
    elements.push_back(item->getElement());
  }
  gui::Group* const group = scene()->getGroupItemAt(groupPath);
  LIRKA_ASSERT(group != nullptr);
  scene()->selectNone(); // else the rest is looked at again with each item that goes
  group->addElements(items);
  for (size_t i = 0; i < elements.size(); ++i)
  {
    chosen[i]->path = elements[i]->getFullPath();
    // The group has not taken this element. With target set to source, its entry becomes a move
    // within one group, and later runs do not try to change the group again.
    if (elements[i]->getGroup() != group->getGroup()) // which the group has told users
      chosen[i]->target = chosen[i]->source;
  }
}
}
