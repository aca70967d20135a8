/*
 * Draws a small square with an SVG icon and a tooltip as a child of another graphics item. The
 * rectangle carries position, colour and visibility, and the icon follows as its child. Icon, size
 * and text can change in any order, since each setter leaves behind what the others need.
 */
#include "processing/gui/Decoration.h"

#include <QBrush>
#include <QGraphicsRectItem>
#include <QGraphicsSvgItem>
#include <QPen>
#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::proc::gui
{
Decoration::Decoration(QGraphicsItem* parent, const QString& iconPath, const QString& description,
                       const QColor& background)
  : mRectangle(new QGraphicsRectItem(-1, -1, 14, 14, parent)),
    mBackground(background)
{
  mRectangle->setPen(QPen(Qt::black, 1));
  setColor();
  setIcon(iconPath);
  // This comes after setIcon() so that the icon gets the text too. The call names its class
  // because overrides in derived classes are not reached during construction.
  Decoration::setToolTip(description);
}

// Takes the icon along as a child. The decoration must go before its parent item, which would
// otherwise have deleted the rectangle already.
Decoration::~Decoration() { delete mRectangle; }

boost::shared_ptr<Decoration> Decoration::ofDeprecation(QGraphicsItem* parent, const std::string& advice)
{
  const QString text = "This step is deprecated." + QString::fromStdString(advice.empty() ? "" : " " + advice);
  return boost::make_shared<Decoration>(parent, ":/lirka/auxiliaries/gui/warning.svg", text, QColor(255, 240, 110));
}

void Decoration::setIcon(const QString& path)
{
  // The pointer is cleared along with the old icon, so an empty path leaves a badge without one,
  // which the other methods check for.
  delete std::exchange(mIcon, nullptr);
  if (path.isEmpty())
    return;
  mIcon = new QGraphicsSvgItem(path, mRectangle);
  mIcon->setCacheMode(QGraphicsItem::NoCache);
  mIcon->setToolTip(mRectangle->toolTip());
  // An icon 48 high is scaled by 0.25 to fit a size of 12. The lower bound of 1 avoids a division
  // by zero for a picture without height.
  mIcon->setScale(mIconSize / std::max(1.0, mIcon->boundingRect().height()));
}

void Decoration::setToolTip(const QString& text)
{
  mRectangle->setToolTip(text);
  if (mIcon)
    mIcon->setToolTip(text);
}

void Decoration::setVisible(bool isVisible) { mRectangle->setVisible(isVisible); }

void Decoration::place(double x, double y, double size)
{
  // Kept for setIcon(), which may replace the icon later and must scale the new one alike.
  mIconSize = size;
  mRectangle->setPos(x, y);
  mRectangle->setRect(-1, -1, size + 2, size + 2);
  if (mIcon)
    mIcon->setScale(size / std::max(1.0, mIcon->boundingRect().height()));
}

void Decoration::setColor(const QColor& color) { mRectangle->setBrush(color.isValid() ? color : mBackground); }
}
