#pragma once

#include <QGraphicsRectItem>
#include <vector>

namespace lirka::proc::gui
{
class GraphicsBase;

/// The small square with which the mouse resizes an item from one corner.
class ResizeHandle : public QGraphicsRectItem
{
public:
  enum Direction
  {
    TOP_RIGHT = 0,
    TOP_LEFT = 1,
    BOTTOM_RIGHT = 2,
    BOTTOM_LEFT = 3
  };

  ResizeHandle(GraphicsBase* owner, Direction direction);

  static const std::vector<Direction>& directions();
  void updatePosition();

protected:
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;
  QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;

private:
  bool isRight() const { return mDirection == TOP_RIGHT || mDirection == BOTTOM_RIGHT; }
  bool isBottom() const { return mDirection == BOTTOM_RIGHT || mDirection == BOTTOM_LEFT; }
  QPointF cornerOf(const QRectF& bounds) const;
  /// The owner's bounds with this corner moved, but not below the owner's least size.
  QRectF boundsWithCorner(const QPointF& corner) const;

  GraphicsBase* const mOwner;
  bool mIsDragged = false;
  QRectF mFormerArea; // of the owner, where the mouse was pressed
  const Direction mDirection;
};
}
