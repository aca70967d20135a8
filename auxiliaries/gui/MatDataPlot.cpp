/*
 * Chooses the plot that a matrix opens with. Each call of plot() converts the data, judges it by
 * annotations and channels, puts a new inner plot in place and hands the matrix on to it. A static
 * initializer registers this choice as the default for MatData.
 */
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/annotation/Depth.h"
#include "auxiliaries/annotation/Disparity.h"
#include "auxiliaries/gui/Glimpse.h"
#include "auxiliaries/gui/ImagePlot.h"
#include "auxiliaries/gui/MatrixPlot.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"
#include "auxiliaries/gui/toMatData.h"

namespace lirka::aux::gui
{
namespace
{
// One criterion is enough: two channels make a picture even without an annotation.
bool isPicture(const MatData& data)
{
  const QReadLocker lock(&data.getLock());
  return data.hasAnnotation<annotation::ColorSpace>() || data.hasAnnotation<annotation::Disparity>()
         || data.hasAnnotation<annotation::Depth>() || data.getData().channels() > 1;
}
}

/// What matrices open with: pictures stay pictures, all others get the plot for their number of dimensions.
class MatDataPlot : public PlotDispatcher
{
public:
  explicit MatDataPlot(QWidget* parent = nullptr) : PlotDispatcher(parent) {}

  void plot(ConstDataPtr data, const std::string& title) override
  {
    const ConstMatDataPtr matrix =
      toMatData(data, "Cannot cast to lirka::aux::MatData in lirka::aux::gui::MatrixPlot::display.");
    const Glimpse glimpse(matrix);
    if (isPicture(Glimpse::of(*matrix)))
      exchangeWidget(new ImagePlot);
    else
    {
      auto* const plot = new MatrixPlot;
      // Passes the inner plot's signal on to those who are connected to this widget.
      connect(plot, &PlotInterface::dataChanged, this, &PlotInterface::dataChanged);
      exchangeWidget(plot);
    }
    // Comes after the exchange, so that the new plot gets the matrix.
    getPlot()->plot(matrix, title);
  }
};

namespace
{
bool declareAsDefault()
{
  Singleton<PlotManager>::getInstance()->setDefault<MatData, MatDataPlot>();
  return declarePlot<MatData, MatDataPlot>();
}
[[maybe_unused]] const bool isDeclared = declareAsDefault();
}
}
