/*
 * Samples a single value along the global clock and reads the resulting chart. Series 0 is the
 * line of past samples and series 1 a dot at the present value, which changes also when no time
 * passes. set() changes the value and addTime() moves the clock, and shows() waits until both
 * series have the expected values.
 */
#include "auxiliaries/gui/Qt5HistoryPlot0D.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/gui/Qt5LinePlot.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QInputDialog>
#include <QMenu>
#include <QtCharts/QChartView>
#include <QtCharts/QXYSeries>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class Qt5HistoryPlot0DTest : public testing::Test
{
protected:
  Qt5HistoryPlot0DTest()
  {
    globalClock()->setLoopMode(LoopMode::FakeDT);
    plot.plot(data, "speed");
    plot.show();
  }

  void set(double value)
  {
    const QWriteLocker lock(&data->getLock());
    data->setData(cv::Mat1d(1, 1, value));
  }
  void addTime(double seconds) { globalClock()->addTime(lirka::unit::Time::from_value(seconds)); }
  // The chart belongs to a line plot inside the history plot, and that one receives the menu
  // events.
  QWidget& linePlot() { return *static_cast<QWidget&>(plot).findChild<QtCharts::QChartView*>()->parentWidget(); }
  QList<QtCharts::QAbstractSeries*> series()
  {
    return linePlot().findChild<QtCharts::QChartView*>()->chart()->series();
  }
  std::vector<double> valuesOf(int index)
  {
    std::vector<double> values;
    for (const QPointF& point : dynamic_cast<QtCharts::QXYSeries&>(*series()[index]).pointsVector())
      values.push_back(point.y());
    return values;
  }
  bool shows(const std::vector<double>& line, double dot)
  {
    return waitWithEvents([&] { return valuesOf(0) == line && valuesOf(1) == std::vector<double>{dot}; });
  }

  const MatDataPtr data = boost::make_shared<MatData>(cv::Mat1d(1, 1, 1));
  gui::Qt5HistoryPlot0D plot;
};
}

TEST_F(Qt5HistoryPlot0DTest, marksThePresentValueAlsoWhileTheClockStands)
{
  EXPECT_TRUE(shows({1}, 1));
  addTime(1);
  // The line gains a sample when time passes, even if the value stays the same.
  EXPECT_TRUE(shows({1, 1}, 1));
  set(5);
  EXPECT_TRUE(shows({1, 1}, 5));
  // The line holds ones, so the 5 of the dot plus 0.5 sets the upper end.
  const QObject& height = *series()[0]->attachedAxes()[1];
  EXPECT_TRUE(waitWithEvents([&] { return height.property("max") == 5.5; })) << "The dot is to be seen.";
  set(std::nan(""));
  EXPECT_TRUE(waitWithEvents([&] { return valuesOf(1).empty(); })) << "There is no value now.";
  plot.plot(data, "speed");
  EXPECT_EQ(2, series().size()) << "a line and its dot";
}

TEST_F(Qt5HistoryPlot0DTest, drawsOnlyWhatHasChanged) // else a few charts keep a processor busy while users think
{
  const auto other = boost::make_shared<MatData>(cv::Mat1d(1, 1, 1));
  plot.append(other, "height");
  ASSERT_TRUE(shows({1}, 1));
  int drawn = 0;
  // Counts replacements of the points of the first line and its dot.
  for (const int index : {0, 1})
    QObject::connect(static_cast<const QtCharts::QXYSeries*>(series()[index]), &QtCharts::QXYSeries::pointsReplaced,
                     [&] { ++drawn; });
  for (const double value : {5, 7})
  {
    {
      const QWriteLocker lock(&other->getLock());
      other->setData(cv::Mat1d(1, 1, value));
    }
    const QObject& height = *series()[0]->attachedAxes()[1];
    // The new end of the axis shows that the other line has been drawn, so a count of 0 means
    // something.
    ASSERT_TRUE(waitWithEvents([&] { return height.property("max") == value + 0.5; }));
  }
  EXPECT_EQ(0, drawn);
}

TEST_F(Qt5HistoryPlot0DTest, cutsTheHistoryToTheSizeThatUsersChoose)
{
  std::vector<double> values{1};
  for (const double value : {2, 3, 4})
  {
    set(value);
    addTime(1);
    values.push_back(value);
    // Keeps the next value from coming before this one is sampled.
    ASSERT_TRUE(shows(values, value));
  }
  QContextMenuEvent event(QContextMenuEvent::Mouse, {9, 9});
  QApplication::sendEvent(&linePlot(), &event);
  // The last entry opens the dialog for the number of samples.
  linePlot().findChild<QMenu*>()->actions().last()->trigger();
  auto& dialog = *linePlot().findChild<QInputDialog*>();
  dialog.setIntValue(2);
  dialog.accept();
  set(5);
  addTime(1);
  // Of 1, 2, 3, 4 and the new 5, the last two are left.
  EXPECT_TRUE(shows({4, 5}, 5));
}
