/*
 * Feeds small matrices to a plotter and counts its direct children to check that data of one shape
 * share a plot and that a plot whose data change gets replaced at once.
 */
#include "processing/auxiliaries/gui/DataPlotter.h"

#include "auxiliaries/MatData.h"

#include <QPointer>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
struct Plotter : lirka::proc::aux::gui::DataPlotter
{
  bool canDetach(ConstDataPtr) const override { return false; }
  void doDetach(ConstDataPtr) override {}
};

MatDataPtr makeData(int rows, int columns)
{
  return boost::make_shared<MatData>(cv::Mat(cv::Mat::ones(rows, columns, CV_32F)));
}
}

TEST(DataPlotter, replacesItsPlotWhenTheDataChange)
{
  Plotter plotter;
  const auto plots = [&] { return plotter.findChildren<gui::PlotInterface*>("", Qt::FindDirectChildrenOnly); };
  const MatDataPtr line = makeData(10, 1);
  EXPECT_FALSE(plotter.canAppend(line));
  plotter.append(line, "line");
  ASSERT_EQ(1, plots().size());
  EXPECT_TRUE(plotter.canAppend(makeData(10, 1)));
  plotter.append(makeData(10, 1), "other");
  ASSERT_EQ(1, plots().size());
  // QPointer turns null when its object is deleted, so the check below proves that the old plot is
  // gone as soon as the signal returns.
  const QPointer<gui::PlotInterface> first = plots().front();
  Q_EMIT first->dataChanged();
  EXPECT_FALSE(first);
  EXPECT_EQ(1, plots().size());
}
