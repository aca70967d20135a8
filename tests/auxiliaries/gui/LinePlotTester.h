/*
 * Shows a plot and reads points, axis ranges and later changes from the QCustomPlot inside it.
 */
#pragma once

#include "auxiliaries/MatData.h"
#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/gui/customPlot.h"
#include "tests/waitWithEvents.h"

#include <gtest/gtest.h>

/// Reads what a plot draws in its window.
class LinePlotTester
{
public:
  using Points = std::vector<std::pair<double, double>>;

  // The plot must already contain a QCustomPlot, since the result of the search is dereferenced
  // unchecked.
  explicit LinePlotTester(lirka::aux::gui::PlotInterface* plot)
    : widget(*plot),
      drawing(*widget.findChild<QCustomPlot*>())
  {
    widget.show();
  }

  // Leaves out NaN values, so the result can be shorter than the data of the graph.
  Points pointsOf(int graph) const
  {
    Points points;
    for (const QCPGraphData& point : *drawing.graph(graph)->data())
      if (!std::isnan(point.value))
        points.emplace_back(point.key, point.value);
    return points;
  }
  std::vector<double> ranges() const
  {
    const QCPRange x = drawing.xAxis->range(), y = drawing.yAxis->range();
    return {x.lower, x.upper, y.lower, y.upper};
  }

  // Waits until read yields the expected value, then reads once more, so that a timeout reports
  // the actual value.
  template<class Value, class Read> static void expectSoon(const Value& expected, const Read& read)
  {
    waitWithEvents([&] { return read() == expected; });
    EXPECT_EQ(expected, read());
  }

  // Declared before drawing, which is initialised from it.
  QWidget& widget;
  QCustomPlot& drawing;
};
