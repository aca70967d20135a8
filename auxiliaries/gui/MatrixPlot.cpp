/*
 * Hands the base class a table of four plots, indexed by dimensionality from 0 to 3, and declares
 * the widget as a plot for matrix data during static initialization.
 */
#include "auxiliaries/gui/MatrixPlot.h"

#include "auxiliaries/gui/ImagePlot.h"
#include "auxiliaries/gui/MatrixSlicePlot3D.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/QCHistoryPlot0D.h"
#include "auxiliaries/gui/QCLinePlot.h"

namespace lirka::aux::gui
{
MatrixPlot::MatrixPlot(QWidget* parent)
  : MatrixPlotDispatcher("The matrix plot widget", "MatrixPlot::plot",
                         {create<QCHistoryPlot0D>, create<QCLinePlot>, create<ImagePlot>, create<MatrixSlicePlot3D>},
                         parent)
{}

namespace
{
[[maybe_unused]] const bool isDeclared = declarePlot<MatData, MatrixPlot>();
}
}
