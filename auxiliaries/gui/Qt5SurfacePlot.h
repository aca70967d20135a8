#pragma once

#include "auxiliaries/gui/PlotInterface.h"

#include <QThread>

namespace QtDataVisualization
{
class Q3DSurface;
}

namespace lirka::aux
{
class MatData;
}

namespace lirka::aux::gui
{
namespace detail
{
class Qt5SurfacePlotWorker;
struct Surface;
}

/// Shows a two-dimensional matrix as a landscape that users can turn: its rows lie along x, its columns along z, and
/// the values are heights and colours.
class Qt5SurfacePlot : public PlotInterface
{
  Q_OBJECT

public:
  /// Throws InvalidPlotData where there is no OpenGL.
  explicit Qt5SurfacePlot(QWidget* parent = nullptr);
  Qt5SurfacePlot(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);
  ~Qt5SurfacePlot() override;

  void plot(ConstDataPtr data, const std::string& title) override;
  /// Also how users have turned it.
  void readConfiguration(const ConfigurationNode& node) override;
  void writeConfiguration(ConfigurationNode& node) const override;
  void showGrid(bool show);
  void setBold(bool bold);

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  friend class Qt5SurfacePlotInputHandler;
  friend class detail::Qt5SurfacePlotWorker;

  void createGraph();
  void createSeries();
  void resetPerspective(size_t index);
  void showContextMenu(const QPoint& globalPosition);
  /// Without a surface the data is no longer two-dimensional.
  void conversionDone(detail::Surface* surface);

  boost::shared_ptr<const MatData> mData;
  int mTimerId = 0;
  bool mIsConverting = false;
  bool mShowGridLines = false;
  bool mBold = false;
  QtDataVisualization::Q3DSurface* mpSurface = nullptr;
  QThread mWorkerThread;
  std::unique_ptr<detail::Qt5SurfacePlotWorker> mWorker;
};
}
