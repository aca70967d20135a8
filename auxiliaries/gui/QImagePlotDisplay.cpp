/*
 * Paints the picture centred and scaled into the label, or leaves the painting of a text to
 * QLabel. Painting and clicks both ask getPictureArea() for the place of the picture, so that they
 * agree after a change of size or aspect ratio.
 */
#include "auxiliaries/gui/QImagePlotDisplay.h"

#include <QMouseEvent>
#include <QPainter>

namespace lirka::aux::gui
{
QImagePlot::ImageDisplay::ImageDisplay(QImagePlot& plot) : QLabel("no data"), mPlot(plot)
{
  setAlignment(Qt::AlignCenter);
  setWordWrap(true);
  setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::MinimumExpanding);
  setMinimumSize(5, 5);
}

void QImagePlot::ImageDisplay::showContent(const Content& content)
{
  mImage = content.image;
  setText(content.text);
  update();
}

QRect QImagePlot::ImageDisplay::getPictureArea() const
{
  // In a label of 200 x 150, a picture of 400 x 100 that keeps its ratio gets 200 x 50 at (0, 50).
  // One of 1000 x 1 would get a height of 0, which is raised to 1.
  const QSize fitting =
    mImage.size().scaled(size(), mPlot.keepAspectRatio() ? Qt::KeepAspectRatio : Qt::IgnoreAspectRatio);
  const QSize visible = fitting.expandedTo(QSize(1, 1)); // also for long vectors
  return {QPoint((width() - visible.width()) / 2, (height() - visible.height()) / 2), visible};
}

void QImagePlot::ImageDisplay::paintEvent(QPaintEvent* event)
{
  if (mImage.isNull())
    return QLabel::paintEvent(event);
  const QRect area = getPictureArea();
  QPainter painter(this);
  painter.setRenderHint(QPainter::SmoothPixmapTransform, mPlot.isSmoothScaling());
  // Painters are fast, but leave out thin lines of pictures that shrink.
  const bool isShrinking = area.width() < mImage.width() || area.height() < mImage.height();
  if (isShrinking && mPlot.isSmoothScaling())
    painter.drawImage(area.topLeft(), mImage.scaled(area.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
  else
    painter.drawImage(area, mImage);
}

void QImagePlot::ImageDisplay::mousePressEvent(QMouseEvent* event)
{
  if (mImage.isNull())
    return;
  const QRect area = getPictureArea();
  const QPointF position = event->localPos() - area.topLeft();
  // Clicks beside the picture give values below 0 or above 1, which plotClicked() has to expect.
  // The area is at least one pixel wide and high, so nothing is divided by 0.
  mPlot.plotClicked(event, position.x() / area.width(), position.y() / area.height());
}
}
