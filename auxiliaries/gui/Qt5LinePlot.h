#pragma once

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/math/LimitsParameter.h"

#include <QBasicTimer>
#include <QThread>
#include <memory>

class QBrush;
class QPen;

namespace QtCharts
{
class QChart;
class QChartView;
class QScatterSeries;
class QXYSeries;
}

namespace lirka::aux
{
class MatData;
}

namespace lirka::aux::gui
{
namespace detail
{
struct Line;
class Qt5LinePlotWorker;
}

/// Draws vectors as the lines of a chart. A click on a line's name hides it.
class Qt5LinePlot : public MultiPlotInterface
{
public:
  explicit Qt5LinePlot(QWidget* parent = nullptr);
  Qt5LinePlot(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);
  ~Qt5LinePlot() override;

  /// Adds a line: the earlier ones stay.
  void plot(ConstDataPtr data, const std::string& title) override { append(data, title); }
  bool canAppend(ConstDataPtr data) const override;
  /// The last line always stays.
  bool canDetach(ConstDataPtr data) const override;

  /// Draws single values as well, names the x axis after the first dimension of the data, and lets users choose how
  /// many samples a history has.
  void setAccepts0DData(bool accepts) { mAccepts0DData = accepts; }
  size_t getSamplingSize() const { return mSamplingSize->getValue(); }
  /// How the line of this data is drawn. Throws NotFoundException.
  void getStyleFor(boost::shared_ptr<MatData> data, QPen& pen, QBrush& brush) const;
  /// Belongs to the line that was appended last, and to the chart.
  void attachMarker(QtCharts::QScatterSeries* marker);

  void readConfiguration(const ConfigurationNode& node) override;
  void writeConfiguration(ConfigurationNode& node) const override;

protected:
  void doAppend(ConstDataPtr data, const std::string& title) override;
  void doDetach(ConstDataPtr data) override;
  void timerEvent(QTimerEvent* event) override;
  void contextMenuEvent(QContextMenuEvent* event) override;
  QtCharts::QChartView* getPlot() const { return mpChartView; }

private:
  friend class detail::Qt5LinePlotWorker;

  struct PlotSeriesData
  {
    boost::shared_ptr<const MatData> data;
    QtCharts::QXYSeries* series;
    QtCharts::QXYSeries* marker;
  };
  using Series = std::vector<PlotSeriesData>;

  Series::const_iterator find(const ConstDataPtr& data) const;
  void addLine(const boost::shared_ptr<const MatData>& data);
  void add(QtCharts::QXYSeries* series);
  /// Without lines one of them shows something else by now.
  void conversionDone(const std::vector<detail::Line>& lines);
  void updateAxes(math::Limits<double> x, const math::Limits<double>& y);
  void showLegend();
  void toggle(const PlotSeriesData& line);
  void showAsStored(const PlotSeriesData& line);
  void storeHiddenLines() const;
  void fixYAxis(bool fix);
  void fixSamplingSize(bool fix);

  const boost::intrusive_ptr<BoolParameter> mAutoscaling{new BoolParameter(this, "autoscaling", true)};
  const boost::intrusive_ptr<BoolParameter> mGrid{new BoolParameter(this, "major grid visible", false)};
  const boost::intrusive_ptr<math::LimitsParameter<double>> mYLimits;
  const boost::intrusive_ptr<BoolParameter> mShowLegend{new BoolParameter(this, "show legend", true)};
  const boost::intrusive_ptr<UIntParameter> mSamplingSize;
  /// As files have it. Lines with these titles may still be missing.
  const boost::intrusive_ptr<VectorParameter<std::string>> mHiddenLines;
  QtCharts::QChart* const mpChart;
  QtCharts::QChartView* const mpChartView;
  Series mSeries;
  bool mAccepts0DData = false;
  math::Limits<double> mDrawnValues{0, 1};
  QBasicTimer mTimer;
  bool mIsConverting = false;
  QThread mWorkerThread;
  std::unique_ptr<detail::Qt5LinePlotWorker> mWorker;
};
}
