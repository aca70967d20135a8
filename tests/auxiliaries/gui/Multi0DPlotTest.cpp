/*
 * Appends single values under names with a dot to a plot that PlotManager creates from its class
 * name. The part behind the dot picks the line, the part before it the position on the x axis, and
 * the expected points show both.
 */
#include "auxiliaries/gui/PlotManager.h"

#include "tests/auxiliaries/gui/LinePlotTester.h"

using namespace lirka::aux;
using Points = LinePlotTester::Points;

namespace
{
MatDataPtr dataOf(const cv::Mat& matrix) { return boost::make_shared<MatData>(matrix); }
MatDataPtr dataOf(float value) { return dataOf(cv::Mat1f(1, 1, value)); }

class Multi0DPlotTest : public testing::Test
{
protected:
  QStringList positions() const
  {
    return qSharedPointerCast<QCPAxisTickerText>(tester.drawing.xAxis->ticker())->ticks().values();
  }

  // Declared before plot and tester, which refer to the object it owns.
  const std::unique_ptr<gui::PlotInterface> created{
    Singleton<gui::PlotManager>::getInstance()->getDeclaration("lirka.aux.gui.Multi0DPlot")->createPlot()};
  gui::MultiPlotInterface& plot = dynamic_cast<gui::MultiPlotInterface&>(*created);
  LinePlotTester tester{created.get()};
};
}

TEST_F(Multi0DPlotTest, putsValuesOfTheSameNameIntoOneLine)
{
  const MatDataPtr data = dataOf(3);
  plot.plot(data, "a.out");
  EXPECT_EQ(Points({{0, 3}}), tester.pointsOf(0));
  plot.append(dataOf(4), "b.out");
  plot.append(dataOf(5), "b.in");
  plot.append(dataOf(cv::Mat1f::zeros(2, 1)), "c.in");
  data->setData(cv::Mat1b(1, 1, uchar(6)));
  tester.expectSoon(Points({{0, 6}, {1, 4}}), [&] { return tester.pointsOf(0); });
  // "in" has no value at position 0, where a stands, so its line starts at 1.
  EXPECT_EQ(Points({{1, 5}, {2, 0}}), tester.pointsOf(1)) << "0 stands for what is no single value";
  EXPECT_EQ(QStringList({"a", "b", "c"}), positions());
  EXPECT_EQ(-0.5, tester.ranges()[0]);
  EXPECT_EQ(2.5, tester.ranges()[1]);
}
