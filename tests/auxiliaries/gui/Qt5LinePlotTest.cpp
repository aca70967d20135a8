/*
 * Draws vectors with Qt5LinePlot and inspects the chart: points, axis ranges, texts, legend, menu
 * and stored settings. vectorOf() makes the data, show() appends them as lines and opens the plot,
 * and hasRanges() waits until the axes fit. A matching range serves in many tests as the sign that
 * new data have been drawn, so points and texts are read after it. Data are changed under their
 * write lock, which is released before the wait. Some tests look at the screen itself, since they
 * are about what is painted there.
 */
#include "auxiliaries/gui/Qt5LinePlot.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/Dimensions.h"
#include "tests/waitWithEvents.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QDialog>
#include <QDoubleSpinBox>
#include <QElapsedTimer>
#include <QInputDialog>
#include <QMenu>
#include <QScreen>
#include <QtCharts/QChartView>
#include <QtCharts/QLegendMarker>
#include <QtCharts/QLineSeries>
#include <QtCharts/QScatterSeries>
#include <QtCharts/QValueAxis>
#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace QtCharts;

namespace
{
using Numbers = std::vector<double>;
const QPointF GAP(-1000, -1000); // for comparisons, which fail for what is no number

MatDataPtr vectorOf(const cv::Mat& matrix, const Numbers& positions = {})
{
  const auto data = boost::make_shared<MatData>(matrix);
  const auto dimension = boost::make_shared<annotation::Dimensions>(1);
  dimension->setLabel(0, "place");
  if (!positions.empty())
    dimension->setSamplingPositions(0, positions);
  data->setAnnotation(dimension);
  return data;
}

class Qt5LinePlotTest : public testing::Test
{
protected:
  void show(const std::vector<MatDataPtr>& lines)
  {
    for (const MatDataPtr& line : lines)
      plot->append(line, "line " + std::to_string(series().size()));
    plot->show();
  }

  QChart& chart() const { return *static_cast<QWidget&>(*plot).findChild<QChartView*>()->chart(); }
  QList<QAbstractSeries*> series() const { return chart().series(); }
  QVector<QPointF> pointsOf(int line) const
  {
    QVector<QPointF> points = dynamic_cast<QXYSeries&>(*series()[line]).pointsVector();
    for (QPointF& point : points)
      if (std::isnan(point.y()))
        point = GAP;
    return points;
  }
  // Horizontal axis before vertical, so the order is x min, x max, y min, y max.
  Numbers ranges() const
  {
    Numbers ranges;
    for (const QAbstractAxis* const axis : chart().axes())
      for (const char* const end : {"min", "max"})
        ranges.push_back(axis->property(end).toDouble());
    return ranges;
  }
  testing::AssertionResult hasRanges(const Numbers& expected) const
  {
    if (waitWithEvents([&] { return ranges() == expected; }))
      return testing::AssertionSuccess();
    return testing::AssertionFailure() << testing::PrintToString(ranges());
  }

  /// Beside the axes.
  QStringList texts() const
  {
    QStringList texts;
    for (const QGraphicsItem* const item : chart().scene()->items())
      if (const auto* const text = dynamic_cast<const QGraphicsTextItem*>(item); text && text->isVisible())
        texts.append(text->toPlainText());
    return texts;
  }

  void chooseFromMenu(const QString& name)
  {
    QContextMenuEvent event(QContextMenuEvent::Mouse, {9, 9});
    QApplication::sendEvent(plot.get(), &event);
    for (QAction* const action : static_cast<QWidget&>(*plot).findChildren<QAction*>())
      if (action->text() == name)
        return action->trigger();
    FAIL() << name.toStdString();
  }

  // Held by pointer, so that tests can replace or delete the plot.
  std::unique_ptr<gui::Qt5LinePlot> plot = std::make_unique<gui::Qt5LinePlot>();
};
}

TEST_F(Qt5LinePlotTest, spreadsValuesOverTheirPositions)
{
  struct Row
  {
    cv::Mat values;
    Numbers positions;
    bool accepts0DData;
    QVector<QPointF> points;
    Numbers ranges;
  };
  // Values stand in even steps from the lower towards the upper end of x. In the third row a step
  // is (3 + 2) / 4 = 1.25, so the third value stands at -2 + 2 * 1.25 = 0.5. NAN and INFINITY both
  // become gaps and do not widen y.
  const std::vector<Row> rows{
    {cv::Mat1f(3, 1, 2), {}, false, {{0, 2}, {1, 2}, {2, 2}}, {0, 3, 1.5, 2.5}},
    {(cv::Mat1b(1, 2) << 7, 9), {}, false, {{0, 7}, {1, 9}}, {0, 2, 6.5, 9.5}},
    {(cv::Mat1d(4, 1) << 1, NAN, 3, INFINITY), {-2, -1, 0}, false, {{-2, 1}, GAP, {0.5, 3}, GAP}, {-2, 3, 0.5, 3.5}},
    {cv::Mat1f(1, 1, 4), {}, true, {{-0.5, 4}}, {-0.5, 0.5, 3.5, 4.5}}};
  for (const Row& row : rows)
  {
    SCOPED_TRACE(cv::format(row.values, cv::Formatter::FMT_C));
    plot = std::make_unique<gui::Qt5LinePlot>();
    plot->setAccepts0DData(row.accepts0DData);
    show({vectorOf(row.values, row.positions)});
    EXPECT_TRUE(hasRanges(row.ranges));
    EXPECT_EQ(row.points, pointsOf(0));
    EXPECT_EQ(row.accepts0DData ? "place" : "", chart().axes().front()->titleText());
  }
}

TEST_F(Qt5LinePlotTest, drawsShortLinesBesideLongOnes)
{
  show({vectorOf(cv::Mat1f(100, 1, 0.f)), vectorOf(cv::Mat1f(10, 1, 5))});
  ASSERT_TRUE(hasRanges({0, 100, -0.5, 5.5}));
  // Ten values end at 9; stretched over the whole axis, the last would be at 90.
  EXPECT_EQ(QPointF(9, 5), pointsOf(1).last());
}

TEST_F(Qt5LinePlotTest, leavesNoFormerNumbersBesideTheAxes)
{
  const MatDataPtr line = vectorOf(cv::Mat1d(4, 1, 0.01));
  QWidget window;
  window.resize(240, 500);
  auto* const above = new gui::Qt5LinePlot(line, "", &window);
  above->setGeometry(0, 0, 240, 250);
  auto& widget = static_cast<QWidget&>(*plot);
  widget.setParent(&window);
  widget.setGeometry(0, 250, 240, 250);
  show({line});
  window.show();
  // Waits 200 ms for the painting to end and then takes the lower plot from the screen. A
  // rendering of the widget would be drawn anew and could not show remains.
  const auto takePicture = [&] {
    QElapsedTimer timer;
    timer.start();
    waitWithEvents([&] { return timer.hasExpired(200); });
    return window.screen()->grabWindow(window.winId()).copy(widget.geometry()).toImage();
  };
  ASSERT_TRUE(hasRanges({0, 4, 0.01 - 0.5, 0.01 + 0.5}));
  takePicture();
  {
    const QWriteLocker lock(&line->getLock());
    line->setData((cv::Mat1d(4, 1) << 0.01, 0.98, 0.98, 0.01));
  }
  ASSERT_TRUE(hasRanges({0, 4, 0.01 - 0.5, 0.98 + 0.5}));
  const QImage drawn = takePicture();
  // Repaints everything; a difference to the picture before means that the change left old pixels.
  widget.findChild<QChartView*>()->viewport()->update();
  EXPECT_TRUE(drawn == takePicture());
  // The plot is owned by the fixture's pointer, and window would delete it as well if it were
  // still a child.
  widget.setParent(nullptr);
}

TEST_F(Qt5LinePlotTest, drawsLinesOfManyPointsWithoutGaps)
{
  cv::Mat1d values(5000, 1, 0.);
  // A single peak, which thinning out the points must not lose.
  values(2500) = 9;
  auto& widget = static_cast<QWidget&>(*plot);
  widget.resize(240, 250);
  show({vectorOf(values)});
  ASSERT_TRUE(hasRanges({0, 5000, -0.5, 9.5}));
  const QColor color = dynamic_cast<const QXYSeries&>(*series()[0]).color();
  const auto isContinuous = [&] {
    const QImage picture = widget.screen()->grabWindow(widget.winId()).toImage();
    for (int y = 0; y < picture.height(); ++y)
    {
      // Counts the pixels of the line's color in this row. The line at 0 spans nearly the whole
      // width, and the tenth left over allows for the peak.
      int length = 0;
      for (int x = 0; x < picture.width(); ++x)
        length += picture.pixelColor(x, y) == color;
      if (length > 0.9 * chart().plotArea().width())
        return true;
    }
    return false;
  };
  EXPECT_TRUE(waitWithEvents(isContinuous));
  const QVector<QPointF> points = pointsOf(0);
  EXPECT_TRUE(points.contains({2500, 9}));
  EXPECT_EQ(QPointF(4999, 0), points.last());
}

TEST_F(Qt5LinePlotTest, namesSeveralValuesInSmallWindows)
{
  const MatDataPtr data = vectorOf(cv::Mat1d(2, 1, 0.));
  static_cast<QWidget&>(*plot).resize(146, 100);
  show({data});
  for (const auto& [lower, upper] :
       std::vector<std::pair<double, double>>{{-9.3, -6}, {-2.5, 2.5}, {1.5, 8.5}, {0.1, 3.7}, {0, 7}})
  {
    {
      const QWriteLocker lock(&data->getLock());
      data->setData((cv::Mat1d(2, 1) << lower, upper));
    }
    ASSERT_TRUE(hasRanges({0, 2, lower - 0.5, upper + 0.5}));
    const double interval = dynamic_cast<QValueAxis&>(*chart().axes(Qt::Vertical).front()).tickInterval();
    // Counts the multiples of the interval in the range, less one, so at least two ticks are asked
    // for. For -9.8 to -5.5 and an interval of 2, it is -3 - (-4) = 1, with ticks at -8 and -6.
    EXPECT_GE(std::floor((upper + 0.5) / interval) - std::ceil((lower - 0.5) / interval), 1)
      << lower << " to " << upper;
    // Qt Charts shortens labels without room to "...".
    EXPECT_TRUE(texts().filter("...").isEmpty()) << lower << " to " << upper;
  }
}

TEST_F(Qt5LinePlotTest, showsNumbersRatherThanTheNameOfTheAxisWhereNotBothFit)
{
  plot->setAccepts0DData(true);
  for (const int height : {100, 150})
  {
    static_cast<QWidget&>(*plot).resize(150, height);
    // The second pass resizes the same plot, so the name has to appear when there is more room.
    if (height == 100)
      show({vectorOf(cv::Mat1f(4, 1, 50), {-3, -2, -1, 0})});
    const auto isReadable = [&] { return texts().contains("-2.0") && texts().contains("place") == (height == 150); };
    EXPECT_TRUE(waitWithEvents(isReadable)) << height;
  }
}

TEST_F(Qt5LinePlotTest, leavesRoomForAllDigitsBesideTheAxes)
{
  const MatDataPtr data = vectorOf(cv::Mat1d(2, 1, 0.));
  static_cast<QWidget&>(*plot).resize(390, 330);
  show({data});
  for (const auto& [lower, upper] :
       std::vector<std::pair<double, double>>{{-1, 2}, {-30, 11}, {-1.7, 2.2}, {0, 0.2}, {-0.4, 0.4}})
  {
    {
      const QWriteLocker lock(&data->getLock());
      data->setData((cv::Mat1d(2, 1) << lower, upper));
    }
    ASSERT_TRUE(hasRanges({0, 2, lower - 0.5, upper + 0.5}));
    EXPECT_TRUE(texts().filter("...").isEmpty()) << lower << " to " << upper;
    // A tick near 0 may be a tiny negative number, which rounding would print as -0.0.
    EXPECT_TRUE(texts().filter(QRegularExpression("^-0\\.0*$")).isEmpty()) << lower << " to " << upper;
  }
}

TEST_F(Qt5LinePlotTest, countsTicksFromWhereTheNumbersAre) // Beyond 2^31 of them, the chart would take all memory.
{
  show({vectorOf(cv::Mat1d(2, 1, 1e8))});
  ASSERT_TRUE(hasRanges({0, 2, 1e8 - 0.5, 1e8 + 0.5}));
  // Ticks lie at whole intervals from the anchor, and from 0 it would be about a hundred million
  // steps of 1 to this range.
  EXPECT_NEAR(1e8, dynamic_cast<QValueAxis&>(*chart().axes(Qt::Vertical).front()).tickAnchor(), 0.5);
}

TEST_F(Qt5LinePlotTest, leavesHiddenLinesOutOfTheRange)
{
  const MatDataPtr low = vectorOf(cv::Mat1f(4, 1, 0.f)), high = vectorOf(cv::Mat1f(4, 1, 50));
  show({low, high});
  auto* const marker = new QScatterSeries;
  // Belongs to the line added last, so it hides and goes with high.
  plot->attachMarker(marker);
  ASSERT_TRUE(hasRanges({0, 4, -0.5, 50.5}));
  QLegendMarker* const name = chart().legend()->markers(series()[1]).front();
  name->clicked();
  EXPECT_TRUE(hasRanges({0, 4, -0.5, 0.5}));
  EXPECT_FALSE(marker->isVisible());
  // The name stays, half transparent, so that another click can bring the line back.
  EXPECT_TRUE(name->isVisible());
  EXPECT_NEAR(0.5, name->labelBrush().color().alphaF(), 0.01);
  name->clicked();
  EXPECT_TRUE(hasRanges({0, 4, -0.5, 50.5}));

  ASSERT_TRUE(plot->canDetach(high));
  plot->detach(high);
  EXPECT_EQ(1, series().size()) << "The marker goes with its line.";
  EXPECT_FALSE(plot->canDetach(low));
}

TEST_F(Qt5LinePlotTest, keepsFixedLimits)
{
  show({vectorOf(cv::Mat1f(4, 1, 50))});
  ASSERT_TRUE(hasRanges({0, 4, 49.5, 50.5}));
  chooseFromMenu("fixed y axis scaling");
  const auto boxes = static_cast<QWidget&>(*plot).findChildren<QDoubleSpinBox*>();
  boxes[0]->setValue(7); // Users confuse them.
  // The smaller limit becomes the lower end although it stands in the second box.
  boxes[1]->setValue(0.001);
  dynamic_cast<QDialog&>(*boxes[0]->window()).accept();
  EXPECT_TRUE(hasRanges({0, 4, 0.001, 7}));
  chooseFromMenu("fixed y axis scaling");
  EXPECT_TRUE(hasRanges({0, 4, 49.5, 50.5}));
}

TEST_F(Qt5LinePlotTest, storesWhatUsersChoose)
{
  const MatDataPtr data = vectorOf(cv::Mat1f(4, 1, 50)), other = vectorOf(cv::Mat1f(4, 1, 99));
  plot->setAccepts0DData(true);
  show({data, other});
  // Hides the line of 99, so that the axis follows 50 alone.
  chart().legend()->markers(series()[1]).front()->clicked();
  ASSERT_TRUE(hasRanges({-0.5, 0.5, 49.5, 50.5}));
  chooseFromMenu("legend");
  chooseFromMenu("grid");
  chooseFromMenu("fixed y axis scaling");
  // Finds the box of the lower limit; the upper one keeps 50, the greatest value in sight.
  static_cast<QWidget&>(*plot).findChild<QDoubleSpinBox*>()->setValue(7);
  static_cast<QWidget&>(*plot).findChild<QDialog*>()->accept();
  chooseFromMenu("history buffer size");
  auto* const size = static_cast<QWidget&>(*plot).findChild<QInputDialog*>();
  size->setIntValue(600);
  size->accept();
  ConfigurationNode settings;
  plot->writeConfiguration(settings);

  plot = std::make_unique<gui::Qt5LinePlot>();
  show({data});
  plot->readConfiguration(settings);
  // Appended after the settings are read, which therefore have to be kept for lines still to come.
  show({other});
  // The new plot does not accept single values, so x runs over the four elements again.
  EXPECT_TRUE(hasRanges({0, 4, 7, 50}));
  EXPECT_TRUE(series()[0]->isVisible());
  EXPECT_FALSE(series()[1]->isVisible());
  EXPECT_TRUE(waitWithEvents([&] { return chart().axes().front()->isGridLineVisible(); }));
  EXPECT_FALSE(chart().legend()->isVisible());
  EXPECT_EQ(600, plot->getSamplingSize());

  for (const bool isVisible : {true, false})
  {
    chart().legend()->markers(series()[1]).front()->clicked();
    plot->detach(other);
    show({other});
    EXPECT_EQ(isVisible, series()[1]->isVisible()) << "as users saw it before they exchanged a connection";
  }
}

TEST_F(Qt5LinePlotTest, makesWayForAnotherPlotWhenTheDataIsNoVector)
{
  const MatDataPtr data = vectorOf(cv::Mat1f(4, 1));
  EXPECT_TRUE(plot->canAppend(data));
  // Single values need setAccepts0DData(true).
  EXPECT_FALSE(plot->canAppend(vectorOf(cv::Mat1f(1, 1))));
  // Deletes the plot within its own signal; the wait below looks for the empty pointer.
  QObject::connect(plot.get(), &gui::PlotInterface::dataChanged, [this] { plot.reset(); });
  show({data});
  {
    const QWriteLocker lock(&data->getLock());
    data->setData(cv::Mat1f(4, 4));
  }
  EXPECT_TRUE(waitWithEvents([&] { return !plot; }));
}
