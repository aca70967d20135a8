#pragma once

#include "processing/gui/Connection.h"

#include <QGraphicsEllipseItem>
#include <optional>

namespace lirka::proc::gui
{
/// A drag node: a point through which users lead a line. It stays in its place when the source moves, and goes
/// along with the group that both lie in.
class ConnectionAnchor : public QGraphicsEllipseItem
{
public:
  /// Around a centre in the connection's coordinates.
  ConnectionAnchor(double x, double y, double radius, Connection* connection);

  /// The centre in the connection's coordinates.
  QPointF posMiddle() const { return pos() + rect().center(); }
  void move(const QPointF& position);
  void snapToGrid();
  /// The connection calls it when its source has moved.
  void updatePosition(const QPointF& sourceScenePosition);
  /// For a group whose corner moves while its contents stay.
  void shift(const QPointF& distance);

protected:
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;

private:
  QPointF groupPosition() const;

  Connection* const mConnection;
  std::optional<QPointF> mPlace; // in the group
  std::optional<QPointF> mDragStart;
  Connection::Look mFormerLook; // when the drag began
};
}
