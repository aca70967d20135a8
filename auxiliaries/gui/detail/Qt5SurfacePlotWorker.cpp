/*
 * Copies a matrix under its read lock, builds the rows of a 3-D surface from the copy and hands
 * them to the plot's thread. Data that is empty or no plane arrives there as null.
 */
#include "auxiliaries/gui/detail/Qt5SurfacePlotWorker.h"

#include "auxiliaries/gui/Qt5SurfacePlot.h"
#include "auxiliaries/gui/elementsAsDouble.h"

namespace lirka::aux::gui::detail
{
using namespace QtDataVisualization;

namespace
{
/// Empty when the data is no plane.
cv::Mat1d copyHeights(const MatData& data)
{
  const QReadLocker lock(&data.getLock());
  return data.getDimensionality() == 2 ? elementsAsDouble(data.getData()) : cv::Mat1d();
}
}

Surface::Surface(const cv::Mat1d& heights) : points(new QSurfaceDataArray)
{
  // NaN fails the comparison and infinity exceeds the largest double, so neither affects the
  // range.
  const cv::Mat isFinite = cv::abs(heights) <= std::numeric_limits<double>::max(); // All others become holes.
  cv::minMaxLoc(heights, &range.lower, &range.upper, nullptr, nullptr, isFinite);
  points->reserve(heights.rows);
  for (int row = 0; row < heights.rows; ++row)
  {
    auto* const items = new QSurfaceDataRow(heights.cols);
    for (int column = 0; column < heights.cols; ++column)
      (*items)[column].setPosition(QVector3D(row, heights(row, column), column));
    points->append(items);
  }
}

Surface::~Surface()
{
  if (points)
    qDeleteAll(*points);
  delete points;
}

void Qt5SurfacePlotWorker::convert(const MatData& data) const
{
  const cv::Mat1d heights = copyHeights(data);
  const auto surface = heights.empty() ? nullptr : std::make_shared<Surface>(heights);
  // The function shares ownership, so the surface lives until the plot has seen it. Points that
  // the plot does not take are deleted with it.
  QMetaObject::invokeMethod(&mPlot, [plot = &mPlot, surface] { plot->conversionDone(surface.get()); });
}
}
