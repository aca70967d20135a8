/*
 * Offers a matrix widget that chooses among four plots, whose places in the list tell the
 * dispatcher which one to create. A static initialiser registers the widget for MatData before
 * anyone asks for a plot by hand.
 */
#include "auxiliaries/gui/MatrixPlotDispatcher.h"
#include "auxiliaries/gui/MatrixSlicePlot3D.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/Qt5HistoryPlot0D.h"
#include "auxiliaries/gui/Qt5LinePlot.h"
#include "auxiliaries/gui/Qt5SurfacePlot.h"

namespace lirka::aux::gui
{
class Qt5MatrixPlot : public MatrixPlotDispatcher
{
public:
  explicit Qt5MatrixPlot(QWidget* parent = nullptr)
    : MatrixPlotDispatcher(
      "The QT5 matrix plot widget", "Qt5Matrix::plot",
      {create<Qt5HistoryPlot0D>, create<Qt5LinePlot>, create<Qt5SurfacePlot>, create<MatrixSlicePlot3D>}, parent)
  {}
};

namespace
{
[[maybe_unused]] const bool isDeclared = declarePlot<MatData, Qt5MatrixPlot>();
}
}
