/*
 * Hands the factories of four plot widgets to MatrixPlotDispatcher and declares the result as a
 * plot for MatData. The declaration runs during static initialization, as the initializer of a
 * constant that exists only for this call.
 */
#include "auxiliaries/gui/ImagePlot.h"
#include "auxiliaries/gui/MatrixPlotDispatcher.h"
#include "auxiliaries/gui/MatrixSlicePlot3D.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/QCHistoryPlot0D.h"
#include "auxiliaries/gui/QCLinePlot.h"

namespace lirka::aux::gui
{
class QCMatrixPlot : public MatrixPlotDispatcher
{
public:
  explicit QCMatrixPlot(QWidget* parent = nullptr)
    : MatrixPlotDispatcher("The QC matrix plot widget", "QCMatrix::plot",
                           {create<QCHistoryPlot0D>, create<QCLinePlot>, create<ImagePlot>, create<MatrixSlicePlot3D>},
                           parent)
  {}
};

namespace
{
[[maybe_unused]] const bool isDeclared = declarePlot<MatData, QCMatrixPlot>();
}
}
