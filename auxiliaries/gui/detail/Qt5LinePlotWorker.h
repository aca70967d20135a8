#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/Limits.h"

#include <QObject>
#include <QPointF>
#include <QVector>

namespace lirka::aux::gui
{
class Qt5LinePlot;

namespace detail
{
const math::Limits<double> EMPTY_RANGE(std::numeric_limits<double>::max(), std::numeric_limits<double>::lowest());

/// What a vector looks like at one moment.
struct Line
{
  ConstMatDataPtr data;
  QVector<QPointF> points;
  math::Limits<double> x = EMPTY_RANGE;
  math::Limits<double> y = EMPTY_RANGE;
  std::string dimension;
};

/// Reads lines in a thread of its own: the window must not wait for steps that hold their data while they compute.
class Qt5LinePlotWorker : public QObject
{
public:
  explicit Qt5LinePlotWorker(Qt5LinePlot& plot) : mPlot(plot) {}

  /// Hands the lines to the plot, in the plot's thread, or tells it that one of them is none any more.
  void convert(const std::vector<ConstMatDataPtr>& vectors, bool accepts0DData) const;

private:
  Qt5LinePlot& mPlot;
};
}
}
