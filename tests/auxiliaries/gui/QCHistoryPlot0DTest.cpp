/*
 * Records single values over time and checks the points that the plot draws for them. The present
 * is at 0 and the past at negative seconds, so older points move left as the global clock
 * advances. The fixture advances that clock by hand with wait(), and expectSoon() then lets the
 * plot catch up.
 */
#include "auxiliaries/gui/QCHistoryPlot0D.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "tests/auxiliaries/gui/LinePlotTester.h"

#include <boost/property_tree/ptree.hpp>

using namespace lirka::aux;
using gui::QCHistoryPlot0D;
using Points = LinePlotTester::Points;

namespace
{
MatDataPtr dataOf(double value) { return boost::make_shared<MatData>(cv::Mat1d(1, 1, value)); }

class QCHistoryPlot0DTest : public testing::Test
{
protected:
  QCHistoryPlot0DTest() { globalClock()->setLoopMode(LoopMode::FakeDT); }
  // The clock is shared by the whole program, so other tests get it back as reset.
  ~QCHistoryPlot0DTest() override { globalClock()->reset(); }
  void wait(double seconds) { globalClock()->addTime(lirka::unit::Time::from_value(seconds)); }
  auto readPoints(int graph)
  {
    // Returned as a function, so that expectSoon() can read the points anew.
    return [=] { return tester.pointsOf(graph); };
  }

  const MatDataPtr data = dataOf(1);
  QCHistoryPlot0D plot{data, "data"};
  LinePlotTester tester{&plot};
};
}

TEST_F(QCHistoryPlot0DTest, drawsTheValuesOfThePast)
{
  EXPECT_EQ(Points({{0, 1}}), tester.pointsOf(0));
  data->setData(cv::Mat1d(1, 1, 3));
  wait(2);
  tester.expectSoon(Points({{-2, 1}, {0, 3}}), readPoints(0));
  const MatDataPtr other = dataOf(7);
  plot.append(other, "other");
  wait(1);
  tester.expectSoon(Points({{-1, 7}, {0, 7}}), readPoints(1));
  // Sampled at 0, 2 and 3 seconds and seen from 3: -3, -1 and 0.
  tester.expectSoon(Points({{-3, 1}, {-1, 3}, {0, 3}}), readPoints(0));
  EXPECT_EQ("time [s]", tester.drawing.xAxis->label());
  plot.detach(data);
  EXPECT_EQ(1, tester.drawing.graphCount());
  plot.plot(data, "data");
  // plot() starts afresh, without the samples taken before detach().
  EXPECT_EQ(Points({{0, 3}}), tester.pointsOf(0));
}

TEST_F(QCHistoryPlot0DTest, drawsNoLineAcrossTheTimeInWhichItWasHidden)
{
  const auto hideWhile = [&](double seconds) {
    plot.hide();
    wait(seconds);
    plot.show();
  };
  data->setData(cv::Mat1d(1, 1, 3));
  wait(2);
  tester.expectSoon(Points({{-2, 1}, {0, 3}}), readPoints(0));
  data->setData(cv::Mat1d(1, 1, 4));
  // No time has passed, so 4 takes the place of 3 at 0 instead of adding a point.
  hideWhile(0);
  tester.expectSoon(Points({{-2, 1}, {0, 4}}), readPoints(0));
  hideWhile(0.5); // as when its window is docked elsewhere
  tester.expectSoon(Points({{-2.5, 1}, {-0.5, 4}, {0, 4}}), readPoints(0));
  // Too long a gap: the older points go instead of being joined to the new one.
  hideWhile(300);
  tester.expectSoon(Points({{0, 4}}), readPoints(0));
}

TEST_F(QCHistoryPlot0DTest, showsWhatUsersChangeWhileTheClockStands)
{
  data->setData(cv::Mat1d(1, 1, 5));
  tester.expectSoon(Points({{0, 5}}), readPoints(0));
}

TEST_F(QCHistoryPlot0DTest, refusesAndReportsWhatIsNoSingleValue)
{
  for (const cv::Mat& matrix : {cv::Mat(), cv::Mat(cv::Mat1d::zeros(2, 2))})
    EXPECT_THROW(plot.plot(boost::make_shared<MatData>(matrix), "data"), gui::InvalidPlotData);
  EXPECT_THROW(plot.plot(boost::make_shared<Data>(), "data"), gui::InvalidPlotData);
  // The refused calls have left the first line in place.
  EXPECT_EQ(1, tester.drawing.graphCount());
  bool isReported = false;
  QObject::connect(&plot, &QCHistoryPlot0D::dataChanged, [&] { isReported = true; });
  data->setData(cv::Mat1d::zeros(2, 1));
  EXPECT_TRUE(waitWithEvents([&] { return isReported; }));
}

TEST_F(QCHistoryPlot0DTest, storesTheSettingsOfItsLines)
{
  ConfigurationNode settings;
  plot.writeConfiguration(settings);
  settings.put("autoscaling", false);
  plot.readConfiguration(settings);
  tester.expectSoon(1, [&] { return tester.drawing.yAxis->range().upper; });
}
