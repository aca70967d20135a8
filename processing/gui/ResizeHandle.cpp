/*
 * A small square on a corner of a scene item, with which users resize that item. During a drag,
 * each position that Qt proposes is turned into bounds for the owner, and the handle then takes
 * the corner that these bounds have. At other times it only follows its owner. The release makes
 * one undo step of the whole drag, unless the owner is a group that deals with the change itself.
 */
#include "processing/gui/ResizeHandle.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/undoRedo/commands/ChangeLook.h"

namespace lirka::proc::gui
{
namespace
{
constexpr double SIZE = 10;
const QPointF MIDDLE(SIZE / 2, SIZE / 2);
}

ResizeHandle::ResizeHandle(GraphicsBase* owner, Direction direction)
  : QGraphicsRectItem(0, 0, SIZE, SIZE),
    mOwner(owner),
    mDirection(direction)
{
  setBrush(Qt::white);
  setZValue(1000);
  // Without ItemSendsGeometryChanges, itemChange() would not be told of the moves.
  setFlags(ItemIsMovable | ItemSendsGeometryChanges);
  // Opposite corners share a diagonal: both comparisons are true at the bottom right and both
  // false at the top left.
  setCursor(isRight() == isBottom() ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor);
  // The owner must be in a scene by now; that scene then owns the handle.
  owner->scene()->addItem(this);
  updatePosition();
}

const std::vector<ResizeHandle::Direction>& ResizeHandle::directions()
{
  static const std::vector<Direction> all = {BOTTOM_RIGHT, BOTTOM_LEFT, TOP_RIGHT, TOP_LEFT};
  return all;
}

QPointF ResizeHandle::cornerOf(const QRectF& bounds) const
{
  return QPointF(isRight() ? bounds.right() : bounds.left(), isBottom() ? bounds.bottom() : bounds.top());
}

void ResizeHandle::updatePosition()
{
  if (!mIsDragged)
    setPos(mOwner->scenePos() - MIDDLE + cornerOf(mOwner->boundingRect()));
}

void ResizeHandle::mousePressEvent(QGraphicsSceneMouseEvent* event)
{
  if (event->button() != Qt::LeftButton)
    return event->ignore(); // The menu that opens takes the release.
  mIsDragged = true;
  mFormerArea = mOwner->getBorder();
  mOwner->setFlag(ItemIsMovable, false);
  QGraphicsRectItem::mousePressEvent(event);
}

void ResizeHandle::mouseReleaseEvent(QGraphicsSceneMouseEvent* event)
{
  QGraphicsRectItem::mouseReleaseEvent(event);
  // Cleared before updatePosition(), which does nothing during a drag.
  mIsDragged = false;
  mOwner->setFlag(ItemIsMovable, true);
  updatePosition();
  const auto* const element = dynamic_cast<const Element*>(mOwner);
  const QRectF former = mFormerArea, area = mOwner->getBorder();
  if (!element || area == former)
    return;
  if (auto* const group = dynamic_cast<Group*>(mOwner); group && group->findBorder() == former)
    return group->moveBorder(former); // Its contents need that.
  undoRedo::push(std::make_unique<undoRedo::commands::ChangeLook>(*element, "Resized", [=](Element& item, bool isNew) {
    const QRectF &from = isNew ? former : area, &to = isNew ? area : former;
    // Bounds are relative to the corner that the item has now: from a left edge at 10 to one at 0,
    // the new left is -10.
    if (item.getBorder() != to)                       // as after the mouse
      item.setBounds(to.translated(-from.topLeft())); // It may lie elsewhere by now.
  }));
}

QVariant ResizeHandle::itemChange(GraphicsItemChange change, const QVariant& value)
{
  if (change != ItemPositionChange || !mIsDragged)
    return QGraphicsRectItem::itemChange(change, value);
  // The reverse of updatePosition(): with the owner at 100 and the handle proposed at 145, the
  // corner is at 145 - 100 + 5 = 50 within the owner.
  QPointF corner = value.toPointF() - mOwner->scenePos() + MIDDLE;
  if (const auto* const scene = dynamic_cast<const Scene*>(this->scene()); scene && scene->getSnapToGrid())
    corner = GraphicsBase::snapped(corner);
  const QRectF bounds = boundsWithCorner(corner);
  // Taken from the bounds and not from the mouse, so the handle stops where the minimum size stops
  // the corner.
  const QPointF position = mOwner->scenePos() + cornerOf(bounds) - MIDDLE;
  mOwner->setBounds(bounds);
  return QGraphicsRectItem::itemChange(change, position);
}

// Moves the two edges that meet at this corner and leaves the opposite ones. With the left edge at
// 0 and a least width of 40, a corner at 25 puts the right edge at 40.
QRectF ResizeHandle::boundsWithCorner(const QPointF& corner) const
{
  const QSizeF& least = mOwner->getMinimumSize();
  QRectF bounds = mOwner->boundingRect();
  if (isRight())
    bounds.setRight(std::max(corner.x(), bounds.left() + least.width()));
  else
    bounds.setLeft(std::min(corner.x(), bounds.right() - least.width()));
  if (isBottom())
    bounds.setBottom(std::max(corner.y(), bounds.top() + least.height()));
  else
    bounds.setTop(std::min(corner.y(), bounds.bottom() - least.height()));
  return bounds;
}
}
