/*
 * Draws a number in a disc that is centred on a corner of another item.
 */
#include "processing/gui/ChainMarker.h"

#include <QPainter>

namespace lirka::proc::gui
{
ChainMarker::ChainMarker(QGraphicsItem* item, double diameter, unsigned int level)
  : QGraphicsObject(item),
    mDiameter(diameter),
    mLevel(level)
{
  // For a diameter of 20 and a height of 50 this is (-10, 40), which puts the centre at (0, 50).
  // The height is read only once, here.
  setPos(-diameter / 2, item->boundingRect().height() - diameter / 2);
}

void ChainMarker::paint(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
  const QRectF disc(0, 0, mDiameter, mDiameter);
  // Half of the pen's width lies outside the disc, which is why boundingRect() adds 1 on each
  // side.
  painter->setPen(QPen(Qt::black, 2));
  painter->setBrush(Qt::white);
  painter->drawEllipse(disc);
  painter->drawText(disc, Qt::AlignCenter, QString::number(mLevel));
}
}
