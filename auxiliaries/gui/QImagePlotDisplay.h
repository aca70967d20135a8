#pragma once

#include "auxiliaries/gui/QImagePlot.h"

#include <QLabel>

namespace lirka::aux::gui
{
/// Shows the picture as large as it fits, or a text.
class QImagePlot::ImageDisplay : public QLabel
{
public:
  explicit ImageDisplay(QImagePlot& plot);

  void showContent(const Content& content);
  /// The same for all pictures, so that plots beside each other keep their places.
  QSize sizeHint() const override { return {200, 150}; }

protected:
  void paintEvent(QPaintEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  /// What a plot tells of the place would vanish with the end of the click.
  void mouseReleaseEvent(QMouseEvent* event) override { mousePressEvent(event); }

private:
  QRect getPictureArea() const;

  QImagePlot& mPlot;
  QImage mImage;
};
}
