/*
 * Declares a history plot that pairs each value with a dot. The public constructors create the
 * line plot and delegate to the private one, which keeps its concrete type for what the base class
 * does not offer.
 */
#pragma once

#include "auxiliaries/gui/HistoryPlot0D.h"

namespace QtCharts
{
class QScatterSeries;
}

namespace lirka::aux::gui
{
class Qt5LinePlot;

/// Marks the present value by a dot. Users choose how many samples a history keeps.
class Qt5HistoryPlot0D : public HistoryPlot0D
{
public:
  explicit Qt5HistoryPlot0D(QWidget* parent = nullptr);
  Qt5HistoryPlot0D(ConstDataPtr data, const std::string& title, QWidget* parent = nullptr);

protected:
  void doAppend(ConstDataPtr data, const std::string& title) override;
  void doDetach(ConstDataPtr data) override;
  void timerEvent(QTimerEvent* event) override;

private:
  struct Marker
  {
    SingleValue value;
    // Owned by the chart, and deleted together with its line.
    QtCharts::QScatterSeries* dot;
  };

  Qt5HistoryPlot0D(Qt5LinePlot* linePlot, QWidget* parent);
  size_t getSamplingSize() const override;
  bool marksPresentValue() const override { return true; }
  void addMarker(const ConstDataPtr& data);

  Qt5LinePlot* const mpLinePlot;
  std::vector<Marker> mMarkers;
};
}
