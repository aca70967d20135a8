/*
 * Draws a light grey box with a red outline, which shows a step's name above the words "class is
 * missing" and names the class in its tool tip. The constructor sets the lasting look, and paint()
 * adds the texts to the frame.
 */
#include "processing/gui/MissingStepItem.h"

#include "auxiliaries/gui/plainToolTip.h"

#include <QPainter>

namespace lirka::proc::gui
{
MissingStepItem::MissingStepItem(const GroupPtr& group, const std::string& name, const std::string& classId)
  : GraphicsBase(124, 40, GRAPHICS_GROUP_NONE, GRAPHICS_GROUP_NONE, BASE_SHAPE_ROUNDED_RECT),
    mGroup(group),
    mName(name)
{
  // setFlags() replaces the whole set, so the flags already there are passed along.
  setFlags(flags() | ItemIsSelectable);
  setFillColor(QColor(235, 235, 235));
  setOutlineColor(Qt::red);
  setToolTip(lirka::aux::gui::plainToolTip(
    "The class \"" + classId + "\" of this step is missing. Files keep the step until you delete it here."));
}

void MissingStepItem::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget)
{
  paintFrame(painter, option, widget);
  const QRectF area = boundingRect().adjusted(5, 3, -5, -3);
  painter->setPen(Qt::darkGray);
  QFont font = painter->font();
  font.setPixelSize(12);
  painter->setFont(font);
  // Measured after the font is set, since the metrics follow the painter's current font.
  const QString name =
    painter->fontMetrics().elidedText(QString::fromStdString(mName), Qt::ElideRight, static_cast<int>(area.width()));
  painter->drawText(area, Qt::AlignTop | Qt::AlignHCenter, name);
  font.setPixelSize(9);
  painter->setFont(font);
  painter->drawText(area, Qt::AlignBottom | Qt::AlignHCenter, "class is missing");
}
}
