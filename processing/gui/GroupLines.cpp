/*
 * Draws the connections of the model as lines between items and keeps the connectors inside a
 * group level with its outer slots. Changes of the model arrive at the two check methods, which
 * look up the items at both ends and then add or delete a line. They leave existing lines alone,
 * so restoreConnections() can go through the whole model at any time. Bends of deleted lines are
 * kept in the scene and offered to new ones. The root's smart mode holds for the lines of all
 * groups.
 */
#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Trigger.h"
#include "processing/gui/Connection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/describeItems.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

namespace lirka::proc::gui
{
namespace
{
using ConnectorItems = std::vector<DataSlotItem*>;

template<class Matches> DataSlotItem* findIn(const ConnectorItems& items, const Matches& matches)
{
  const auto found = std::find_if(items.begin(), items.end(), matches);
  return found == items.end() ? nullptr : *found;
}

// Compares the slot itself and not its name. As it is no template, it is preferred over the one
// above for a ConstDataSlotPtr.
DataSlotItem* findIn(const ConnectorItems& items, const ConstDataSlotPtr& slot)
{
  return findIn(items, [&](DataSlotItem* item) { return item->getSlot() == slot; });
}
}

// Connectors

DataSlotItem* Group::getSourceConnectorItem(const ConstDataSlotPtr& slot) const
{
  return findIn(mSourceConnectorItems, slot);
}

DataSlotItem* Group::getSinkConnectorItem(const ConstDataSlotPtr& slot) const
{
  return findIn(mSinkConnectorItems, slot);
}

DataSlotItem* Group::getSlotItemFor(const boost::shared_ptr<const sources::GroupSource>& connector) const
{
  DataSlotItem* const item = getSourceConnectorItem(connector->getOutputSlot("output"));
  if (!item)
    LIRKA_THROW(lirka::aux::UnknownNameException,
                "Could not find data slot for group source \"" + connector->getName() + "\".");
  return item;
}

void Group::removeConnectorItem(bool isSource, const std::string& name)
{
  ConnectorItems& items = isSource ? mSourceConnectorItems : mSinkConnectorItems;
  // The name sought is that of the connector element, which owns the slot, and not that of the
  // slot.
  DataSlotItem* const item = findIn(items, [&](DataSlotItem* other) { return other->getSlot()->getParent() == name; });
  if (!item)
    LIRKA_THROW(lirka::aux::UnknownNameException, "Could not find connector for data slot \"" + name + "\".");
  // The pointer leaves the list before the item is deleted, so that no later search meets a dead
  // item.
  items.erase(std::remove(items.begin(), items.end(), item), items.end());
  delete item;
}

void Group::slotRemoved(unsigned int role, const std::string& name)
{
  // The base class removes the slot first; the connectors are then aligned with the slots that
  // remain.
  Connectable::slotRemoved(role, name);
  updateConnectorPositions();
}

/// Each lies inside the border, level with the group's own slot of the same name.
void Group::updateConnectorPositions()
{
  constexpr double MARGIN = 5;
  const auto place = [this](const ConnectorItems& connectors, unsigned int role, const auto& findX) {
    if (getNumberOfSlotsFor(role) == 0)
      return;
    for (DataSlotItem* connector : connectors)
    {
      const auto& slots = getSlotItems(role);
      // The connector named "speed" goes with the group's own slot "speed". One without such a
      // partner keeps its place.
      const auto outer = slots.find(connector->getSlot()->getParent());
      if (outer == slots.end())
        continue;
      // The size comes first, because the position of a sink connector depends on its width.
      connector->setSize(outer->second->width(), outer->second->height());
      connector->setPos(findX(*connector), outer->second->y());
    }
  };
  place(mSourceConnectorItems, DataRole::INPUT, [&](const DataSlotItem&) { return MARGIN; });
  // Sinks stand at the right edge: in a group 200 wide, a connector of width 10 gets x = 200 - 5 -
  // 10 = 185.
  place(mSinkConnectorItems, DataRole::OUTPUT,
        [&](const DataSlotItem& item) { return width() - MARGIN - item.width(); });
}

// Data

DataSlotItem* Group::findItemOf(const ConstDataSlotPtr& slot) const
{
  // Connectors have their slot items in the group's own lists, so these are searched before the
  // item of the slot's owner is asked.
  if (DataSlotItem* const item = getSourceConnectorItem(slot))
    return item;
  if (DataSlotItem* const item = getSinkConnectorItem(slot))
    return item;
  auto* const owner = dynamic_cast<Connectable*>(mpScene->getGraphicsItemFor(slot->getParentPtr()));
  // The owner may have no item, or no slots of this role; callers have to expect null.
  if (!owner || owner->getNumberOfSlotsFor(slot->getRole()) == 0)
    return nullptr;
  const auto& items = owner->getSlotItems(slot->getRole());
  const auto item = items.find(slot->getName());
  return item == items.end() ? nullptr : item->second;
}

Connection* Group::findLine(const ConstDataSlotPtr& source, const ConstDataSlotPtr& target) const
{
  DataSlotItem* const sourceItem = findItemOf(source);
  const DataSlotItem* const targetItem = findItemOf(target);
  return sourceItem ? sourceItem->findLineTo(targetItem) : nullptr;
}

void Group::checkDataConnection(const ConstDataSlotPtr& source, const ConstDataSlotPtr& target, Change change)
{
  if (!mpScene)
    return;
  DataSlotItem* const sourceItem = findItemOf(source);
  DataSlotItem* const targetItem = findItemOf(target);
  // This is requested before the items are checked, so it also happens when an end has no item.
  mpScene->updateCollectionsLater();
  if (!sourceItem || !targetItem) // whose element has left, with all its lines
    return;
  // There may be no such line, which removeLine() accepts.
  if (change == proc::Group::CONNECTION_REMOVED)
    return removeLine(sourceItem->findLineTo(targetItem));
  const auto nameOf = [](const ConstDataSlotPtr& slot) {
    return QString::fromStdString(slot->getParent() + "." + slot->getName());
  };
  // A repeated report of the same connection must not draw a second line over the first.
  if (sourceItem->hasGuiConnectionTo(targetItem))
    return;
  Connection* const line = sourceItem->connectTo(targetItem, nameOf(source), nameOf(target));
  line->setSmartMode(isSmart(mpScene));
  // Together with removeLine(), this lets a line that is drawn again get its bends back.
  mpScene->getNodesOfFormerLines().giveTo(*line);
}

void Group::removeLine(Connection* line) const
{
  // The nodes are read from the line, so they have to be kept before it is deleted. Deleting null
  // does nothing.
  if (line)
    mpScene->getNodesOfFormerLines().keep(*line);
  delete line;
}

// Triggers

void Group::checkTriggerConnection(const TriggerPtr& trigger, const TriggerablePtr& triggerable, bool isAdded)
{
  if (!mpScene || trigger->getOwner()) // The finished triggers of steps follow the data, whose lines tell enough.
    return;
  auto* const source = dynamic_cast<TriggerItem*>(mpScene->getGraphicsItemFor(trigger.get()));
  Element* const target = mpScene->getGraphicsItemFor(boost::dynamic_pointer_cast<const proc::Element>(triggerable));
  // Either end may lack an item, and a source that is no TriggerItem counts as lacking too.
  if (!source || !target)
    return;
  if (!isAdded)
    return delete source->findLineTo(target);
  if (!source->hasGuiConnectionTo(target))
    source->connectTo(target)->setSmartMode(isSmart(mpScene));
}

void Group::restoreConnections()
{
  // A connection does not keep its ends alive, so both are locked and a line is drawn only if both
  // exist.
  for (const DataConnectionPtr& connection : mGroup->getDataConnections())
    if (const auto source = connection->lockSource(); source && connection->lockTarget())
      checkDataConnection(source, connection->lockTarget(), proc::Group::CONNECTION_ADDED);
  for (const auto& trigger : mGroup->findAll<Trigger>())
    for (const TriggerablePtr& listener : trigger->getListeners())
      checkTriggerConnection(trigger, listener, true);
  // Each nested group repeats this for its own content. Whatever is reached twice does no harm,
  // since present lines are skipped. Groups without an item are passed over.
  for (const auto& group : mGroup->findAll<proc::Group>())
    if (Group* const item = mpScene->getGroupFor(group))
      item->restoreConnections();
}

// The way of the lines, which the root decides for all

bool Group::isSmart(const Scene* scene) { return scene->getRootGroup() && scene->getRootGroup()->getSmartConnection(); }

void Group::toggleSmartConnectionMode(bool smart) { mSmartMode->setValue(smart); }

void Group::applySmartMode()
{
  if (!isRootGroup())
    return;
  // The scene lists the items of all levels, so lines in nested groups are switched as well.
  for (QGraphicsItem* item : mpScene->items())
    if (auto* const connection = dynamic_cast<Connection*>(item))
      connection->setSmartMode(getSmartConnection());
  Q_EMIT mpScene->displayChanged();
  mpScene->emitSceneChanged();
}
}
