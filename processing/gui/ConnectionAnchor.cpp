/*
 * Lets users drag, select and delete one bend of a line, and keeps it in place while the line's
 * source moves. Its position is relative to the source, while mPlace is relative to the group;
 * updatePosition() normally computes the first from the second. Dragging and snapping go the other
 * way and renew mPlace. Edits by mouse or key go through the line, which makes them undoable.
 */
#include "processing/gui/ConnectionAnchor.h"

#include "processing/gui/Connection.h"
#include "processing/gui/GraphicsBase.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"

#include <QGraphicsScene>
#include <QGraphicsSceneMouseEvent>
#include <QKeyEvent>
#include <QPainter>

namespace lirka::proc::gui
{
ConnectionAnchor::ConnectionAnchor(double x, double y, double radius, Connection* connection)
  : QGraphicsEllipseItem(x - radius, y - radius, 2 * radius, 2 * radius, connection),
    mConnection(connection)
{
  // The line must have a source by now. Without these flags Qt ignores presses on the node, so it
  // cannot be dragged.
  if (!connection->getSource()->isReadOnly())
    setFlags(ItemIsMovable | ItemIsSelectable | ItemIsFocusable);
}

void ConnectionAnchor::move(const QPointF& position)
{
  setPos(position);
  snapToGrid();
}

void ConnectionAnchor::snapToGrid()
{
  const auto settings = lirka::aux::Singleton<Settings>::getInstance();
  if (settings->snapToGrid())
  {
    // Into the middle of a cell, where no item's border lies.
    const double middle = settings->getSnapGridSize() / 2 - rect().width() / 2 - 1;
    const QPointF corner = rect().topLeft();
    // In one dimension, with a grid of 20 and a width of 8, middle is 10 - 4 - 1 = 5. A source at
    // 23 lies 3 off the grid. A corner at 41 snaps to 40 and becomes 40 + 5 - 3 = 42, which is 65
    // in the scene and so 5 inside a cell.
    setPos(GraphicsBase::snapped(pos() + corner) + QPointF(middle, middle) - mConnection->gridOffset() - corner);
  }
  // Has to come before anchorsChanged(), which leads to updatePosition() and could set the node
  // back to its old place.
  mPlace = scenePos() - groupPosition();
  mConnection->anchorsChanged();
}

QPointF ConnectionAnchor::groupPosition() const
{
  const QGraphicsItem* const group = mConnection->groupItem();
  return group ? group->scenePos() : QPointF();
}

void ConnectionAnchor::updatePosition(const QPointF& sourceScenePosition)
{
  const auto* const scene = dynamic_cast<const Scene*>(this->scene());
  const bool isDragged = isSelected() && scene && scene->isDragging();
  // With a place of 150 in the outermost group, a source that moves from 60 to 80 changes the
  // position from 90 to 70.
  if (mPlace && !isDragged)
    setPos(*mPlace + groupPosition() - sourceScenePosition);
  else if (!sourceScenePosition.isNull()) // else a file is being read, and the source has not got its place yet
    mPlace = scenePos() - groupPosition();
}

void ConnectionAnchor::shift(const QPointF& distance)
{
  if (mPlace)
    *mPlace += distance;
}

void ConnectionAnchor::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
  const QColor color = mConnection->isActivated() ? mConnection->getColor() : QColor(180, 180, 180);
  painter->setPen(QPen(color, 1, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
  painter->setBrush(color);
  painter->drawEllipse(rect());
  if (!isSelected())
    return;
  painter->setPen(QPen(Qt::black, 1, Qt::DashLine));
  painter->drawEllipse(rect());
}

void ConnectionAnchor::keyPressEvent(QKeyEvent* event)
{
  if (event->key() != Qt::Key_Delete && event->key() != Qt::Key_Backspace)
    return QGraphicsEllipseItem::keyPressEvent(event);
  event->accept(); // else the scene deletes what else is selected
  mConnection->edit("Deleted drag node", [this] { mConnection->deleteAnchor(this); });
}

void ConnectionAnchor::mousePressEvent(QGraphicsSceneMouseEvent* event)
{
  QGraphicsEllipseItem::mousePressEvent(event);
  if (event->button() != Qt::RightButton || isSelected())
    return;
  scene()->clearSelection(); // else "delete" in the menu would delete others
  setSelected(true);
}

void ConnectionAnchor::mouseMoveEvent(QGraphicsSceneMouseEvent* event)
{
  if (!mDragStart)
  {
    mDragStart = pos();
    mFormerLook = mConnection->getLook();
  }
  // Counts from the start of the drag, since small steps added to a snapped position would be
  // lost.
  move(*mDragStart + event->scenePos() - event->buttonDownScenePos(Qt::LeftButton));
}

void ConnectionAnchor::mouseReleaseEvent(QGraphicsSceneMouseEvent* event)
{
  QGraphicsEllipseItem::mouseReleaseEvent(event);
  // A click without a move has set no start and makes no edit.
  if (std::exchange(mDragStart, std::nullopt))
    mConnection->changeLook("Moved drag node", mFormerLook, mConnection->getLook());
}
}
