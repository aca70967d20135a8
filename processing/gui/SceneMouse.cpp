/*
 * Turns presses, moves and releases of the mouse into new connections and into moved elements. A
 * press on a slot or trigger begins a line, which later moves pull along and the release connects;
 * other presses go to the toolkit, which moves the selection. While items are dragged, the group
 * under the mouse is looked up and highlighted, and the release turns the result into undoable
 * commands. The members for the line, the positions at the press and the drop target hold the
 * state between events and are emptied at the end. Scenes shown in a container can hand a drag
 * over to the main scene.
 */
#include "auxiliaries/gui/plainToolTip.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Trigger.h"
#include "processing/gui/Connection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/GroupWidget.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/View.h"
#include "processing/undoRedo/commands/CreateDeleteConnection.h"
#include "processing/undoRedo/commands/MoveElement.h"

#include <QApplication>
#include <QGraphicsProxyWidget>
#include <QGraphicsSceneMouseEvent>
#include <QToolTip>

namespace lirka::proc::gui
{
using namespace undoRedo::commands;

bool Scene::isHandScrolling() const { return mView && mView->dragMode() == QGraphicsView::ScrollHandDrag; }

void Scene::mousePressEvent(QGraphicsSceneMouseEvent* event)
{
  // Other buttons leave the state of clicks and drags untouched.
  if (event->button() != Qt::LeftButton)
  {
    QGraphicsScene::mousePressEvent(event);
    return event->accept(); // else the view begins a rubber band, whose end the menu takes
  }
  if (isHandScrolling())
    return QGraphicsScene::mousePressEvent(event);
  // Stays true until the mouse has gone far enough for a drag, so that a shaky click neither moves
  // items nor pulls off a line.
  mIsClick = true;
  const Items under = items(event->scenePos());
  // A press where at most one item lies leaves the mode for slots. This precedes the next test, so
  // the same press can already begin a line.
  if (mMode == MODE_MOVE_OUTPUT_SLOTS && under.size() < 2)
    mMode = MODE_SELECT;
  // A press that begins a line is not passed to the toolkit, and so neither selects nor grabs
  // anything. finishLine makes up for the selection if it was only a click.
  if (mMode == MODE_SELECT && beginLine(withoutCovered(under)))
  {
    setFocusItem(nullptr); // as the toolkit does for other presses, or keys would go on writing in a note
    return event->accept();
  }
  QGraphicsScene::mousePressEvent(event);
}

// Drawing a line

/// Users mean what they see at a place. What lies around the item on top, as its group does, counts as seen.
Scene::Items Scene::withoutCovered(const Items& items)
{
  // The given items are ordered from the top down. For a slot, its step, another step behind and
  // the group around the first step, the result is slot, step and group: the step becomes the top,
  // the other one is covered, the group is an ancestor.
  Items seen;
  const QGraphicsItem* top = nullptr;
  for (QGraphicsItem* item : items)
  {
    // Tested before the top is set, so that the top item itself is kept.
    if (!top || item->isAncestorOf(top))
      seen.push_back(item);
    if (!top && dynamic_cast<const GraphicsBase*>(item) && !dynamic_cast<const DataSlotItem*>(item))
      top = item;
  }
  return seen;
}

/// From a slot or trigger, or by pulling the only line off an input.
bool Scene::beginLine(const Items& items)
{
  // Two passes, because an item from which a line can start takes precedence over an input lying
  // above it.
  for (QGraphicsItem* item : items)
    if (auto* const base = dynamic_cast<GraphicsBase*>(item); base && base->canConnect() && !base->isReadOnly())
    {
      startConnectMode(base);
      return true;
    }
  for (QGraphicsItem* item : items)
    if (auto* const input = dynamic_cast<DataSlotItem*>(item); input && !input->isReadOnly()
                                                               && input->getSlot()->getRole() == DataRole::INPUT
                                                               && input->getNumberOfConnections() == 1)
    {
      // The line is only remembered here and stays in place until the mouse really moves. The new
      // one starts at its source, so that users seem to hold its loose end.
      mPickedUpLine = input->getConnections().front();
      startConnectMode(mPickedUpLine->getSource());
      return true;
    }
  return false;
}

// Everything set up here is taken down in endConnectMode. The line must exist before moveLine
// draws it, and the source before findTarget asks it.
void Scene::startConnectMode(GraphicsBase* source)
{
  mView->setMode(MODE_CONNECT, "");
  mLineSource = source;
  const QPointF anchor = source->getConnectionAnchorRelative();
  // A child of the source, so its points are in the coordinates of the source. It has no length
  // until the first move.
  mLine = new QGraphicsLineItem(QLineF(anchor, anchor), source);
  mLine->setZValue(-1);
  for (QGraphicsItem* item : items())
    if (auto* const base = dynamic_cast<GraphicsBase*>(item))
      base->highlightConnectionTarget(source);
}

void Scene::endConnectMode()
{
  // The member is cleared before the item is deleted, so it never points to a deleted line.
  delete std::exchange(mLine, nullptr);
  mLineSource = nullptr;
  mPickedUpLine = nullptr;
  for (QGraphicsItem* item : items())
  {
    // Only the marks for connecting are removed. Other highlights lie outside of this range of
    // modes and survive.
    auto* const base = dynamic_cast<GraphicsBase*>(item);
    if (base && base->getHighlightMode() >= GraphicsBase::HIGHLIGHT_CONNECT_VALID
        && base->getHighlightMode() <= GraphicsBase::HIGHLIGHT_CONNECT_ERROR)
      base->setHighlightMode(GraphicsBase::HIGHLIGHT_NONE);
    if (auto* const connectable = dynamic_cast<Connectable*>(item))
      connectable->demagnetizeSlots();
  }
  mView->setMode(MODE_SELECT, "");
}

// Needs a line source, so it can be called only between startConnectMode and endConnectMode. Takes
// the topmost item that does not refuse outright; null means that the line would end in nothing.
GraphicsBase* Scene::findTarget(const QPointF& scenePosition) const
{
  for (QGraphicsItem* item : withoutCovered(items(scenePosition)))
    if (auto* const base = dynamic_cast<GraphicsBase*>(item); base && mLineSource->canConnectTo(base) != CONNECT_NO)
      return base;
  return nullptr;
}

void Scene::moveLine(const QGraphicsSceneMouseEvent& event)
{
  if (mPickedUpLine && mIsClick)
    return; // The line would lose its drag nodes.
  // Emptied on the first real move, so the old line is deleted once. finishLine relies on this: if
  // the member is still set there, nothing has been pulled off.
  const Connection* const pickedUp = std::exchange(mPickedUpLine, nullptr);
  // Null if nothing was picked up, and then not found in the list either, so no command is pushed.
  const std::list<Connection*>& lines = mLineSource->getConnections();
  // Since the press, a key may have deleted it.
  if (std::count(lines.begin(), lines.end(), pickedUp))
    undoRedo::push(std::make_unique<CreateDeleteConnection>(pickedUp, false, false));
  if (!mLine)
    return;
  // Only where a line to the element as a whole is not plainly possible do its slots need to react
  // to the mouse.
  for (const auto& [element, item] : mElementMap)
    if (auto* const connectable = dynamic_cast<Connectable*>(item);
        connectable && mLineSource->canConnectTo(connectable) != CONNECT_YES)
      connectable->magnetizeSlots(event.scenePos());
  GraphicsBase* const target = findTarget(event.scenePos());
  explainTarget(target, event.screenPos());
  // The end jumps to the anchor of a target, and otherwise follows the mouse. It is then mapped to
  // the source, in whose coordinates the line lives.
  const QPointF end = target ? target->getConnectionAnchorInScene() : event.scenePos();
  mLine->setLine(QLineF(mLine->line().p1(), mLineSource->mapFromScene(end)));
}

void Scene::explainTarget(const GraphicsBase* target, const QPoint& screenPosition) const
{
  std::string text;
  // A trigger target, an element or none at all leaves the text empty, as only slots have
  // something to explain.
  if (const auto* const slot = dynamic_cast<const DataSlotItem*>(target))
  {
    const std::string info = slot->getSlot()->getValidityInfo();
    text = info.empty() ? "connecting to: " + slot->getName() : slot->getName() + " reports: " + info;
  }
  QToolTip::showText(screenPosition, lirka::aux::gui::plainToolTip(text), mView);
}

void Scene::finishLine(QGraphicsSceneMouseEvent* event)
{
  // Source, target and the test for a click are all worked out first, since endConnectMode clears
  // the members they depend on.
  GraphicsBase* const source = mLineSource;
  // Who only clicks an input has not pulled its line off, nor means another input that lies there.
  GraphicsBase* const target = mPickedUpLine ? nullptr : findTarget(event->scenePos());
  // Released over its own source without any target, the line was just a click, and the source
  // gets selected.
  const bool isClick = !target && items(event->scenePos()).contains(source);
  endConnectMode();
  if (target)
    undoRedo::push(
      std::make_unique<CreateDeleteConnection>(source, target, true, event->modifiers() & Qt::ShiftModifier));
  if (!isClick)
    return;
  // As in the toolkit, Ctrl adds to the selection instead of replacing it.
  if (!(event->modifiers() & Qt::ControlModifier))
    clearSelection();
  source->setSelected(true);
}

// Returns the group made for a connector and null in other cases, so null does not tell a refused
// connection from a direct one. Whether the ends fit is asked again here, independent of what was
// true when the line was drawn.
GroupPtr Scene::createConnection(GraphicsBase* source, GraphicsBase* target, bool withConnector)
{
  if (source->scene() != this || target->scene() != this || source->canConnectTo(target) == CONNECT_NO)
    return nullptr;
  auto* const output = dynamic_cast<DataSlotItem*>(source);
  auto* const input = dynamic_cast<DataSlotItem*>(target);
  if (output && input && withConnector)
    return connectThroughGroup(output, input);
  if (output && input)
    connectSlots(output, input);
  const auto* const trigger = dynamic_cast<TriggerItem*>(source);
  const auto* const element = dynamic_cast<Element*>(target);
  // Null for targets that are no elements or cannot be triggered, which leaves the connection out.
  const auto triggerable = element ? boost::dynamic_pointer_cast<Triggerable>(element->getElement()) : TriggerablePtr();
  if (trigger && triggerable)
    trigger->getTrigger()->getGroup()->connectTrigger(trigger->getTrigger(), triggerable);
  return nullptr;
}

void Scene::connectSlots(DataSlotItem* source, DataSlotItem* target)
{
  proc::Group::connectAcrossGroups(boost::dynamic_pointer_cast<OwnedData>(source->getSlot()),
                                   boost::dynamic_pointer_cast<ExternalData>(target->getSlot()));
}

// Puts a small group between both slots. Data then runs from the source to the group's "input",
// inside to its "output", and on to the target. The group is created beside the owner of the
// source, even if the target lies elsewhere.
GroupPtr Scene::connectThroughGroup(DataSlotItem* source, DataSlotItem* target)
{
  const auto output = boost::dynamic_pointer_cast<OwnedData>(source->getSlot());
  const auto input = boost::dynamic_pointer_cast<ExternalData>(target->getSlot());
  const GroupPtr outer = output->getParentPtr()->getGroup();
  // The position is provisional, as the item finds its place between its neighbours only once its
  // lines exist.
  const auto group =
    boost::dynamic_pointer_cast<proc::Group>(createElement(outer, "lirka.processing.Group", "connector", QPointF()));
  if (!group)
    return nullptr;
  // Both connectors have to exist before they can be joined inside and before their outer slots
  // can be looked up.
  group->addConnector("input", true);
  group->addConnector("output", false);
  group->connectSlots("input.output", "output.input");
  outer->connectSlots(output, group->getInputSlot("input"));
  proc::Group::connectAcrossGroups(group->getOutputSlot("output"), input);
  Group* const item = getGroupFor(group);
  // The connection is complete at this point; without an item there is just nothing to place.
  if (!item)
    return group;
  // A target in another group may be far away: the connector would reach out of its own.
  const auto& lines = item->getSlotItem(DataRole::OUTPUT, "output")->getConnections();
  item->placeBetween(*source, lines.empty() ? *target : *lines.front()->getTarget());
  item->setDisplayMode(Connectable::DisplayMode::HIDE_IN_CONNECTIONS, true);
  return group;
}

// Moving items

std::set<Connection*> Scene::listLinesWithSelectedNodes() const
{
  // Drag nodes are children of their line. A set, because several selected nodes of one line
  // should yield it once.
  std::set<Connection*> lines;
  for (const QGraphicsItem* item : selectedItems())
    if (auto* const line = dynamic_cast<Connection*>(item->parentItem()))
      lines.insert(line);
  return lines;
}

Scene::Items Scene::listDragged() const { return getSelectedParents(QGraphicsItem::ItemIsMovable); }

/// By whichever item users hold the selection, the toolkit moves all of it.
void Scene::prepareMove(bool isAdding)
{
  // Records where everything was at the press, and must therefore run before the toolkit gets the
  // first real move. Without a selected, movable item under the mouse no drag begins, and
  // mIsDragging stays as it was.
  mPressPositions.clear();
  for (QGraphicsItem* item : listDragged()) // Rubber bands also touch slots of what stays.
    if (dynamic_cast<DataSlotItem*>(item) && item != mouseGrabberItem())
      item->setSelected(false);
  auto* const grip = dynamic_cast<GraphicsBase*>(mouseGrabberItem());
  if (!grip || !(grip->flags() & QGraphicsItem::ItemIsMovable))
    return;
  if (isAdding) // which the toolkit does as a click ends, but it moves the item all the same
    grip->setSelected(true);
  if (!grip->isSelected())
    return;
  // Restricted to editable elements and notes. These positions later tell whether something has
  // moved, and by how much.
  for (QGraphicsItem* item : listDragged())
    if (auto* const base = dynamic_cast<GraphicsBase*>(item);
        base && !base->isReadOnly() && (dynamic_cast<Element*>(item) || dynamic_cast<StickyNote*>(item)))
      mPressPositions.emplace_back(base, base->pos());
  for (Connection* line : listLinesWithSelectedNodes())
    line->beginDrag();
  mIsDragging = true;
  mView->startScrollTimer();
}

void Scene::mouseMoveEvent(QGraphicsSceneMouseEvent* event)
{
  // Measured on the screen, so the zoom of the view plays no part. With a drag distance of 10, a
  // way of (6, 4) just counts, as 6 + 4 = 10.
  const QPoint way = event->screenPos() - event->buttonDownScreenPos(Qt::LeftButton);
  const QGraphicsItem* const grip = mouseGrabberItem();
  if (mIsClick && way.manhattanLength() >= QApplication::startDragDistance())
  {
    mIsClick = false;
    if (grip)
      prepareMove(event->modifiers() & Qt::ControlModifier);
  }
  if (mMode == MODE_CONNECT)
    moveLine(*event);
  else if (!mIsClick || !grip || !(grip->flags() & QGraphicsItem::ItemIsMovable)) // as texts, in which users select
    QGraphicsScene::mouseMoveEvent(event);
  // Set before the coordinates are displayed, because getGroupCoordinates reads this member for
  // places within a group.
  mLastMousePosition =
    QPoint(static_cast<int>(event->scenePos().x()), static_cast<int>(event->scenePos().y())); // towards zero
  if (mView)
    mView->setCoordinatesDisplay(getGroupCoordinates(event->scenePos()));
  if (!mIsDragging || mIsClick)
    return;
  for (Connection* line : listLinesWithSelectedNodes()) // whose ends may stay
    line->update();
  highlightTargetGroups(event->scenePos());
}

QStringList Scene::getGroupCoordinates(const QPointF& scenePosition) const
{
  const auto list = [](const std::string& name, const QPointF& position) {
    return QStringList{QString::fromStdString(name), QString::number(position.x()), QString::number(position.y())};
  };
  // The topmost group wins. Its coordinates come from the position cut to whole numbers, those of
  // the scene itself from the exact one.
  for (QGraphicsItem* item : items(scenePosition))
    if (const auto* const group = dynamic_cast<const Group*>(item))
      return list(group->getGroup()->getName(), group->mapFromScene(mLastMousePosition));
  return list(mRootGroup ? mRootGroup->getGroup()->getName() : "", scenePosition); // in a container, not the root
}

// Leaves its result in three members, reset first so that nothing remains from the last move. A
// group without an item means the root, and neither means that the items stay in their groups.
void Scene::findDropTarget(const QPointF& scenePosition, const Items& moving)
{
  mDropTargetItem = nullptr;
  mDropTargetGroup.reset();
  mWayIntoContainer = QPointF();
  // Also true for what lies inside a moving item, as a group cannot be dropped into itself.
  const auto isMoving = [&](const QGraphicsItem* item) {
    return std::any_of(moving.begin(), moving.end(),
                       [&](const QGraphicsItem* other) { return other == item || other->isAncestorOf(item); });
  };
  for (QGraphicsItem* item : items(scenePosition))
  {
    const auto* const container = dynamic_cast<const GroupContainerItem*>(item);
    // A container stands for the group whose contents it shows.
    Group* const group =
      container ? getGroupFor(container->getGroupWidget()->getGroup()->getGroup()) : dynamic_cast<Group*>(item);
    if (!group || isMoving(group) || isMoving(item))
      continue;
    const bool canAdd = group->canAddAny(moving);
    const auto isInside = [group](const QGraphicsItem* item) { return item->parentItem() == group; };
    // A group matters if it can take something or already holds something that moves.
    const bool isConcerned = canAdd || std::any_of(moving.begin(), moving.end(), isInside);
    // A container shows its group at another place and perhaps scale. This is the distance from
    // the mouse to the matching place in the group itself, which placeDragged adds at the end.
    if (container && isConcerned)
      mWayIntoContainer = group->mapToScene(container->mapToGroup(scenePosition)) - scenePosition;
    if (!container && !isConcerned) // as a linked one, which would hide what stays in a group behind it
      continue;
    // The search ends here without a target: over their own group items just move within it, and a
    // container hides whatever lies behind it.
    if (!canAdd)
      return;
    mDropTargetItem = group;
    mDropTargetGroup = group->getGroup();
    return;
  }
  if (mRootGroup && mRootGroup->canAddAny(moving))
    mDropTargetGroup = mRootGroup->getGroup();
}

void Scene::highlightTargetGroups(const QPointF& scenePosition)
{
  const Items moving = listDragged();
  findDropTarget(scenePosition, moving);
  if (!mDropTargetGroup)
    return showMove({}, plainBackground());
  // The groups that items would leave. Null stands for items that lie directly in the scene.
  std::set<const QGraphicsItem*> left;
  for (const QGraphicsItem* item : moving)
    left.insert(item->parentItem());
  // With the root as target there is no item to mark, so the background takes on that role. It
  // shows the leaving colour if something goes from the scene into a group.
  if (!mDropTargetItem)
    showMove(left, GraphicsBase::getTargetGroupBrush());
  else
    showMove(left, left.count(nullptr) ? GraphicsBase::getLeavingGroupBrush() : plainBackground());
}

// Called with an empty set and without a drop target item, it removes the marks of earlier calls,
// which is how a move ends.
void Scene::showMove(const std::set<const QGraphicsItem*>& left, const QBrush& background)
{
  if (background != backgroundBrush()) // A new one has everything drawn again.
    setBackgroundBrush(background);
  for (const auto& [element, item] : mElementMap)
  {
    const auto present = item->getHighlightMode();
    const bool isMarked =
      present == GraphicsBase::HIGHLIGHT_TARGET_GROUP || present == GraphicsBase::HIGHLIGHT_GROUP_BEING_LEFT;
    // Being the target outranks being left. Marks set by former calls are cleared once they no
    // longer apply, and highlights of another kind are kept.
    const auto mode = item == mDropTargetItem ? GraphicsBase::HIGHLIGHT_TARGET_GROUP
                      : left.count(item)      ? GraphicsBase::HIGHLIGHT_GROUP_BEING_LEFT
                      : isMarked              ? GraphicsBase::HIGHLIGHT_NONE
                                              : present;
    if (mode != present)
      item->setHighlightMode(mode);
  }
}

void Scene::mouseReleaseEvent(QGraphicsSceneMouseEvent* event)
{
  // The toolkit has not seen the press for this line, and so does not get the release either.
  if (mMode == MODE_CONNECT)
    return finishLine(event);
  QGraphicsScene::mouseReleaseEvent(event);
  if (mView)
    mView->stopScrollTimer();
  if (!mIsDragging)
    return;
  // Comes first, because it may pass the positions on to the main scene. finishMove then finds
  // none here and merely cleans up.
  leaveContainer(event->scenePos());
  finishMove();
}

// For a drag that ends outside of the view embedded in a container. The items stay in this scene,
// and their counterparts in the main scene are moved instead.
void Scene::leaveContainer(const QPointF& scenePosition)
{
  const auto* const proxy = mView ? mView->window()->graphicsProxyWidget() : nullptr;
  const auto* const container = proxy ? dynamic_cast<const GroupContainerItem*>(proxy->parentItem()) : nullptr;
  if (!container || mView->viewport()->rect().contains(mView->mapFromScene(scenePosition)))
    return;
  const QPointF place = container->mapFromGroup(scenePosition);
  // Same order as the positions, on which the loop below depends as it takes them one by one.
  Items moving;
  for (const auto& [item, before] : mPressPositions)
    moving.push_back(mMainScene->getGraphicsItemFor(dynamic_cast<const Element&>(*item).getElement()));
  mMainScene->findDropTarget(place, moving);
  if (!mMainScene->mDropTargetGroup)
    return;
  for (const auto& [item, before] : std::exchange(mPressPositions, {}))
  {
    auto* const twin = static_cast<GraphicsBase*>(moving.takeFirst());
    // Keeps the distance to the mouse. If the mouse is at (300, 50) here and at (500, 200) in the
    // main scene, an item at (290, 40) goes to (490, 190), then expressed in the coordinates of
    // its parent.
    twin->setStoredPos(twin->parentItem()->mapFromScene(item->scenePos() + place - scenePosition));
    mMainScene->mPressPositions.emplace_back(twin, before);
  }
  mMainScene->finishMove();
}

/// Returns whether they have moved.
bool Scene::placeDragged(const PressPositions& pressed)
{
  const auto hasMoved = [](const auto& item) { return item.first->pos() != item.second; };
  const auto first = std::find_if(pressed.begin(), pressed.end(), hasMoved);
  if (first == pressed.end())
    return false;
  // One moved item is enough to know the way, as all go equally far: from (10, 10) to (40, 25)
  // makes (30, 15). Those that the toolkit left behind are set to the same distance.
  const QPointF distance = first->first->pos() - first->second;
  for (const auto& [item, before] : pressed)
    if (!item->isSelected()) // Nobody can grab what lines hide.
      item->setPos(before + distance);
  // Taken out of the member, so that it is applied once and cannot affect the next move.
  if (const QPointF way = std::exchange(mWayIntoContainer, QPointF()); !way.isNull())
    for (const auto& [item, before] : pressed)
      item->setStoredPos(item->pos() + way);
  return true;
}

void Scene::finishMove()
{
  // The members are emptied before commands run, so that the drag is over for whatever these set
  // off.
  const GroupPtr target = std::exchange(mDropTargetGroup, GroupPtr());
  const PressPositions pressed = std::exchange(mPressPositions, {});
  const bool haveMoved = placeDragged(pressed);
  mIsDragging = false;
  // Has to precede showMove, which would otherwise mark the target again.
  mDropTargetItem = nullptr;
  showMove({}, plainBackground());
  // Leaves before the macro, or a mere click would add an empty step to undo.
  if (!haveMoved)
    return;
  const undoRedo::Macro macro("Moved selected elements");
  for (Connection* line : listLinesWithSelectedNodes())
  {
    Q_EMIT lineChanged(line);
    line->endDrag();
  }
  // Notes record their change themselves, while the elements share one command, which also gets
  // the target group. The pointers to the elements stay valid even if their items are replaced.
  std::vector<ElementPtr> elements;
  for (const auto& [item, before] : pressed)
    if (auto* const note = dynamic_cast<StickyNote*>(item))
      note->keepEdit("Moved note");
    else
      elements.push_back(dynamic_cast<const Element&>(*item).getElement());
  if (!elements.empty())
    undoRedo::push(std::make_unique<MoveElement>(pressed, target, this));
  if (!selectedItems().isEmpty())
    return;
  Items moved; // Containers draw anew what comes into another group, where users go on placing it.
  // Looked up anew by element, since the former items may be gone after the command.
  for (const ElementPtr& element : elements)
    if (Element* const item = getGraphicsItemFor(element))
      moved.push_back(item);
  select(moved);
}
}
