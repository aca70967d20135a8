#pragma once

#include <QGraphicsObject>

namespace lirka::proc::gui
{
/// A numbered disc at the lower left corner of an item: when it is triggered. An object, so that whoever shows it knows
/// whether the item has taken it along.
class ChainMarker : public QGraphicsObject
{
public:
  ChainMarker(QGraphicsItem* item, double diameter, unsigned int level);

  QRectF boundingRect() const override { return QRectF(-1, -1, mDiameter + 2, mDiameter + 2); }
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;

private:
  const double mDiameter;
  const unsigned int mLevel;
};
}
