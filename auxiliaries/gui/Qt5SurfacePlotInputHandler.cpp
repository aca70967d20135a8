/*
 * Changes the roles of the mouse buttons by passing Q3DInputHandler a press of another button, as
 * there the right one turns the graph and the left one selects. Moves and releases go to the base
 * class unchanged and continue what the press began.
 */
#include "auxiliaries/gui/Qt5SurfacePlotInputHandler.h"

#include "auxiliaries/gui/Qt5SurfacePlot.h"

#include <QMouseEvent>
#include <QtDataVisualization/Q3DSurface>
#include <QtDataVisualization/Q3DTheme>

namespace lirka::aux::gui
{
using QtDataVisualization::Q3DInputHandler;

Qt5SurfacePlotInputHandler::Qt5SurfacePlotInputHandler(Qt5SurfacePlot* plot, QObject* parent)
  : Q3DInputHandler(parent),
    mpPlot(plot)
{}

void Qt5SurfacePlotInputHandler::mousePressEvent(QMouseEvent* event, const QPoint& position)
{
  switch (event->button())
  {
  case Qt::LeftButton: return pressAs(Qt::RightButton, *event, position);
  case Qt::MiddleButton: return pressAs(Qt::LeftButton, *event, position);
  case Qt::RightButton: return mpPlot->showContextMenu(event->globalPos());
  default: Q3DInputHandler::mousePressEvent(event, position);
  }
}

void Qt5SurfacePlotInputHandler::pressAs(Qt::MouseButton button, const QMouseEvent& event, const QPoint& position)
{
  // The button appears twice: as the one that was pressed and as the only one held down.
  QMouseEvent press(event.type(), event.localPos(), event.windowPos(), event.screenPos(), button, button,
                    event.modifiers());
  Q3DInputHandler::mousePressEvent(&press, position);
}

void Qt5SurfacePlotInputHandler::wheelEvent(QWheelEvent* event)
{
  Q3DInputHandler::wheelEvent(event);
  // Labels grow with what they label; they need less of that the closer one looks.
  QtDataVisualization::Q3DTheme* const theme = mpPlot->mpSurface->activeTheme();
  QFont font = theme->font();
  // From 160, thirty steps closer reach the limit of 100. A smaller size from a configuration
  // jumps to 100 at the first step.
  font.setPointSize(std::max(100, font.pointSize() + (event->angleDelta().y() > 0 ? -2 : 2)));
  theme->setFont(font);
}
}
