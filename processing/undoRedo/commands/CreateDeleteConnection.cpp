/*
 * Connects or disconnects pairs of graphics items, and does the opposite on undo. The ends are
 * stored as paths, slot names and roles rather than pointers, and apply() finds the items again on
 * each run, passing over a line if either end is missing. Connecting may bring forth a connector
 * group, whose path is kept. Undo then deletes that group through a nested CreateDeleteElement,
 * which the next redo has to undo before it connects again.
 */
#include "processing/undoRedo/commands/CreateDeleteConnection.h"

#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Trigger.h"
#include "processing/computeTogether.h"
#include "processing/gui/Connection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/TriggerItem.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"

namespace lirka::proc::undoRedo::commands
{
using namespace gui;

CreateDeleteConnection::End::End(const GraphicsBase* item)
{
  if (const auto* const element = dynamic_cast<const gui::Element*>(item))
    path = element->getElement()->getFullPath();
  const auto* const slotItem = dynamic_cast<const DataSlotItem*>(item);
  if (!slotItem)
    return;
  const ConstDataSlotPtr slot = slotItem->getSlot();
  const proc::Connectable* const owner = slot->getParentPtr();
  // For the inner side of a connector "in", path is that of the surrounding group and connector is
  // "in". For other slots path is that of the owner and connector stays empty, which is how
  // findIn() tells the two cases apart.
  const bool isInside = !slotItem->getOwner(); // as only connectors are
  path = isInside ? Scene::groupPathOf(owner->getGroup()) : owner->getFullPath();
  connector = isInside ? owner->getName() : "";
  slotName = slot->getName();
  role = slot->getRole();
}

GraphicsBase* CreateDeleteConnection::End::findIn(const Scene& scene) const
{
  gui::Element* const item = connector.empty() ? scene.getElementByFullPath(path) : scene.getGroupItemAt(path);
  if (slotName.empty() || !item)
    return item;
  if (connector.empty())
  {
    auto* const connectable = dynamic_cast<gui::Connectable*>(item);
    // Both conditions come before getSlotItem(), so that a slot that has gone gives null and
    // apply() leaves its line out.
    const bool isPresent =
      connectable->getNumberOfSlotsFor(role) > 0 && connectable->getSlotItems(role).count(slotName);
    return isPresent ? connectable->getSlotItem(role, slotName) : nullptr; // It may be a connector that users renamed.
  }
  auto* const group = dynamic_cast<gui::Group*>(item);
  if (!group || !group->getGroup()->hasConnector(connector)) // Users may have removed or renamed it since.
    return nullptr;
  const DataSlotPtr slot =
    group->getGroup()->getElementAs<proc::Connectable>(GroupPath(connector))->getSlot(role, slotName);
  // The role decides on the side: an output slot of a connector is a source for lines within the
  // group, any other a sink.
  return role == DataRole::OUTPUT ? group->getSourceConnectorItem(slot) : group->getSinkConnectorItem(slot);
}

CreateDeleteConnection::CreateDeleteConnection(const gui::Connection* line, bool create, bool withConnector)
  : CreateDeleteConnection(line->getSource(), line->getTarget(), create, withConnector)
{}

CreateDeleteConnection::CreateDeleteConnection(GraphicsBase* source, GraphicsBase* target, bool create,
                                               bool withConnector)
  : UndoCommand(dynamic_cast<Scene*>(target->scene())),
    mLines{{End(source), End(target)}},
    mCreates(create),
    mWithConnector(withConnector)
{
  setText(QString::fromStdString((create ? "Added connection: " : "Removed connection: ") + mLines[0].source.path
                                 + "-> " + mLines[0].target.path));
}

CreateDeleteConnection::CreateDeleteConnection(const std::vector<const gui::Connection*>& lines)
  : CreateDeleteConnection(lines.front(), false, false)
{
  // The delegated constructor has dealt with the first line, so this starts at 1. Three lines give
  // the text "Removed 3 connections", while a single one keeps the text that names both ends.
  for (size_t i = 1; i < lines.size(); ++i)
    mLines.push_back({End(lines[i]->getSource()), End(lines[i]->getTarget())});
  if (lines.size() > 1)
    setText(QString("Removed %1 connections").arg(lines.size()));
}

std::vector<std::string> CreateDeleteConnection::listRewired() const
{
  // A set, so that an element at which several lines end is listed once.
  std::set<std::string> paths;
  for (const Ends& line : mLines)
    paths.insert({line.source.path, line.target.path});
  if (!mConnectorPath.empty())
    paths.insert(mConnectorPath);
  return {paths.begin(), paths.end()};
}

void CreateDeleteConnection::redoAction()
{
  // The connector group has to be back before apply(), since connect() looks for it by
  // mConnectorPath and would otherwise create the connection from scratch. The exchange empties
  // mRemoval, so that one removal is undone only once, and its result keeps the command alive
  // until undo() returns.
  if (mRemoval)
    std::exchange(mRemoval, nullptr)->undo();
  apply(mCreates);
}

/// A connector that stayed would take the place of a former one of its name, which an older edit brings back.
void CreateDeleteConnection::undoAction()
{
  apply(!mCreates);
  const gui::Element* const connector =
    mConnectorPath.empty() ? nullptr : scene()->getElementByFullPath(mConnectorPath);
  if (!connector)
    return;
  mRemoval = std::make_unique<CreateDeleteElement>(std::vector{connector}, scene());
  mRemoval->redo();
}

void CreateDeleteConnection::apply(bool create)
{
  const Scene* const scene = this->scene();
  if (!scene)
    return;
  computeAfter([&] {
    for (const Ends& line : mLines)
    {
      GraphicsBase* const source = line.source.findIn(*scene);
      GraphicsBase* const target = line.target.findIn(*scene);
      if (source && target)
        create ? connect(source, target) : disconnect(source, target);
    }
  });
}

void CreateDeleteConnection::connect(GraphicsBase* source, GraphicsBase* target)
{
  // The first run finds no path here and goes on to createConnection(), which may return a
  // connector group to remember. On a later redo redoAction() has restored that group, so only the
  // way on from its "output" slot is renewed. If the group cannot be found, the connection is
  // created as on the first run.
  if (const auto* const item = mConnectorPath.empty() ? nullptr : scene()->getElementByFullPath(mConnectorPath))
  {
    // Its own wiring comes back by itself, but not what leads on between groups around the target.
    const auto group = boost::dynamic_pointer_cast<proc::Group>(item->getElement());
    if (group && group->hasConnector("output"))
      proc::Group::connectAcrossGroups(
        group->getOutputSlot("output"),
        boost::dynamic_pointer_cast<ExternalData>(dynamic_cast<DataSlotItem&>(*target).getSlot()));
    return;
  }
  if (const GroupPtr connector = scene()->createConnection(source, target, mWithConnector))
    mConnectorPath = connector->getFullPath();
}

void CreateDeleteConnection::disconnect(GraphicsBase* source, GraphicsBase* target)
{
  // A line drawn directly between the two items is enough. Without one, the search across groups
  // needs a slot at both ends, so other pairs of items are left as they are.
  if (gui::Connection* const line = source->findLineTo(target))
    return line->disconnectUnderlying();
  auto* const output = dynamic_cast<DataSlotItem*>(source);
  auto* const input = dynamic_cast<DataSlotItem*>(target);
  if (!output || !input)
    return;
  const auto& scene = dynamic_cast<const Scene&>(*source->scene());
  // True only if a line is drawn for the connection in the group of its source and that line is
  // not activated. A connection without a group item or a line does not count as deactivated.
  const auto isDeactivated = [&](const DataConnection& connection) { // as on a way that users try to do without
    const ConstDataSlotPtr from = connection.getSource();
    const gui::Group* const group = scene.getGroupFor(from->getParentPtr()->getGroup());
    const gui::Connection* const line = group ? group->findLine(from, connection.getTarget()) : nullptr;
    return line && !line->isActivated();
  };
  // The line leads through groups.
  proc::Group::disconnectAcrossGroups(boost::dynamic_pointer_cast<OwnedData>(output->getSlot()),
                                      boost::dynamic_pointer_cast<ExternalData>(input->getSlot()), isDeactivated);
}
}
