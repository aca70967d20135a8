#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/Limits.h"

#include <QObject>
#include <QtDataVisualization/QSurfaceDataProxy>

namespace lirka::aux::gui
{
class Qt5SurfacePlot;

namespace detail
{
struct Surface
{
  explicit Surface(const cv::Mat1d& heights);
  ~Surface();

  math::Limits<double> range;
  /// Whoever takes the points leaves null.
  QtDataVisualization::QSurfaceDataArray* points;
};

/// Makes surfaces in a thread of its own: the window must not wait for steps that hold their data while they compute.
class Qt5SurfacePlotWorker : public QObject
{
public:
  explicit Qt5SurfacePlotWorker(Qt5SurfacePlot& plot) : mPlot(plot) {}

  /// Hands the surface to the plot, in the plot's thread.
  void convert(const MatData& data) const;

private:
  Qt5SurfacePlot& mPlot;
};
}
}
