/*
 * Sets up a dispatcher whose first two places stay empty, so that its list offers only pictures
 * and slices.
 */
#include "auxiliaries/gui/QwtMatrixPlot.h"

#include "auxiliaries/gui/ImagePlot.h"
#include "auxiliaries/gui/MatrixSlicePlot3D.h"

namespace lirka::aux::gui
{
QwtMatrixPlot::QwtMatrixPlot(QWidget* parent)
  : MatrixPlotDispatcher("The qwt matrix plot widget", "MatrixPlot::plot",
                         {nullptr, nullptr, create<ImagePlot>, create<MatrixSlicePlot3D>}, parent)
{}
}
