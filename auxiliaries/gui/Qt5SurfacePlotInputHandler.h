#pragma once

#include <QtDataVisualization/Q3DInputHandler>

namespace lirka::aux::gui
{
class Qt5SurfacePlot;

/// The left button turns the surface, the middle one selects a point, the right one opens the menu.
class Qt5SurfacePlotInputHandler : public QtDataVisualization::Q3DInputHandler
{
public:
  explicit Qt5SurfacePlotInputHandler(Qt5SurfacePlot* plot, QObject* parent = nullptr);

  void mousePressEvent(QMouseEvent* event, const QPoint& position) override;
  void wheelEvent(QWheelEvent* event) override;

private:
  void pressAs(Qt::MouseButton button, const QMouseEvent& event, const QPoint& position);

  Qt5SurfacePlot* const mpPlot;
};
}
