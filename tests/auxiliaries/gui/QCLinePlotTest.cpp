/*
 * Checks which matrices count as lines, how the axes fit the values, and what the menu, the dialog
 * and stored settings change. The fixture draws one line with the values 1, 5 and 2, and
 * LinePlotTester reads points and ranges back from the QCustomPlot drawing. Ranges are listed as
 * lower and upper end of x, then of y. Changes of data or settings take effect through events, so
 * expectSoon() or waitWithEvents() follows them.
 */
#include "auxiliaries/gui/QCLinePlot.h"

#include "auxiliaries/annotation/Dimensions.h"
#include "auxiliaries/annotation/DiscreteMetric.h"
#include "tests/auxiliaries/gui/LinePlotTester.h"

#include <QAction>
#include <QApplication>
#include <QContextMenuEvent>
#include <QDialog>
#include <QDoubleSpinBox>
#include <QMenu>
#include <opencv2/core.hpp>

using namespace lirka::aux;
using gui::QCLinePlot;
using Points = LinePlotTester::Points;
using Numbers = std::vector<double>;

namespace
{
MatDataPtr dataOf(const cv::Mat& matrix) { return boost::make_shared<MatData>(matrix); }

class QCLinePlotTest : public testing::Test
{
protected:
  void set(const std::string& parameter, bool value) { plot.getParameterAs<BoolParameter>(parameter)->setValue(value); }
  // Opens the menu at the center of the drawing and triggers the entries with this text. The menu
  // is deleted so that the next call does not find it again.
  void chooseInMenu(const QString& text)
  {
    const QPoint place = tester.drawing.rect().center();
    QContextMenuEvent click(QContextMenuEvent::Mouse, place, tester.drawing.mapToGlobal(place));
    QApplication::sendEvent(&tester.drawing, &click);
    auto* const menu = tester.widget.findChild<QMenu*>();
    for (QAction* action : menu->actions())
      if (action->text() == text)
        action->trigger();
    delete menu;
  }

  const MatDataPtr data = dataOf((cv::Mat1f(3, 1) << 1, 5, 2));
  QCLinePlot plot{data, "data"};
  LinePlotTester tester{&plot};
};
}

TEST_F(QCLinePlotTest, readsVectorsOfAllKinds)
{
  const Points expected{{0, 1}, {1, 5}, {2, 2}};
  cv::Mat block = cv::Mat::zeros(3, 4, CV_16S);
  const cv::Mat column = block.col(2); // with other elements between its own
  // column is const, so OpenCV cannot allocate it anew and converts the numbers to 16 bits within
  // block. Otherwise column would become a matrix of its own, without gaps.
  data->getData().copyTo(column);
  cv::Mat pairs;
  // Of two channels, the plot takes the first.
  cv::merge(std::vector<cv::Mat>{data->getData(), cv::Mat1f::zeros(3, 1)}, pairs);
  for (const cv::Mat& matrix : {data->getData(), cv::Mat(data->getData().t()), column, pairs})
  {
    const MatDataPtr other = dataOf(matrix);
    ASSERT_TRUE(plot.canAppend(other));
    plot.append(other, "other");
    EXPECT_EQ(expected, tester.pointsOf(1)) << matrix.type();
    plot.detach(other);
  }
}

TEST_F(QCLinePlotTest, followsItsDataAndSettings)
{
  EXPECT_EQ(Numbers({0, 2, 0.5, 5.5}), tester.ranges());
  const auto ranges = [&] { return tester.ranges(); };
  // NAN and INFINITY count as positions on x but not for the range of y, which is -1 to 1 with 0.5
  // added at both ends.
  data->setData((cv::Mat1d(1, 4) << -1, NAN, INFINITY, 1));
  tester.expectSoon(Numbers({0, 3, -1.5, 1.5}), ranges);
  set("discrete plot", true);
  // Dots get half a position at both sides, and y a margin of 1.
  tester.expectSoon(Numbers({-0.5, 3.5, -2, 2}), ranges);
  data->setData((cv::Mat1d(1, 3) << 0, 9, 3000));
  // Pixels grow downwards, so the difference is the room below 0. In a range of 3000, a fixed
  // margin of 1 would be less than a pixel in a window of usual size.
  const auto hasRoomForDots = [&] {
    const QCPAxis& y = *tester.drawing.yAxis;
    return tester.pointsOf(0).size() == 3 && y.coordToPixel(y.range().lower) - y.coordToPixel(0) >= 5;
  };
  EXPECT_TRUE(waitWithEvents(hasRoomForDots));
  data->setData((cv::Mat1d(1, 4) << -1, NAN, INFINITY, 1));
  set("discrete plot", false);
  plot.setFixedYAxisScaling(2, 7);
  tester.expectSoon(Numbers({0, 3, 2, 7}), ranges);
  const auto dimensions = boost::make_shared<annotation::Dimensions>(1);
  dimensions->setSamplingPositions(0, {-4, 1});
  data->setAnnotation(dimensions);
  // The axis begins at the first given position and still ends at 3, the index of the fourth
  // value.
  tester.expectSoon(Numbers({-4, 3, 2, 7}), ranges);
}

TEST_F(QCLinePlotTest, keepsTheDotsOfNodesWhenUsersChooseOtherSettings) // as dashboards do
{
  data->setAnnotation(boost::make_shared<annotation::DiscreteMetric>());
  QCLinePlot nodes(data, "nodes");
  ConfigurationNode settings;
  // The settings say nothing about dots, so reading them must not switch them off.
  settings.put("major grid visible", true);
  nodes.readConfiguration(settings);
  EXPECT_TRUE(nodes.getParameterAs<BoolParameter>("discrete plot")->getValue());
}

TEST_F(QCLinePlotTest, labelsLargeValuesThatDifferLittle)
{
  data->setData((cv::Mat1d(1, 2) << 1e6, 1e6 + 1));
  const auto labels = [&] {
    const QCPAxis& y = *tester.drawing.yAxis;
    QVector<double> ticks;
    QVector<QString> texts;
    // With six digits, the default of QCustomPlot, both values would read 1e+06.
    y.ticker()->generate(y.range(), QLocale::c(), 'g', y.numberPrecision(), ticks, nullptr, &texts);
    return texts;
  };
  EXPECT_TRUE(waitWithEvents([&] { return labels().contains("1000001"); }));
}

TEST_F(QCLinePlotTest, keepsLabelsApartInSmallWindows)
{
  tester.widget.resize(190, 150);
  const auto dimensions = boost::make_shared<annotation::Dimensions>(1);
  dimensions->setSamplingPositions(0, {-0.1, -0.05, 0}); // as the history of a few cycles has them
  data->setAnnotation(dimensions);
  const auto areApart = [&] {
    const QCPAxis& x = *tester.drawing.xAxis;
    QVector<double> ticks;
    QVector<QString> texts;
    x.ticker()->generate(x.range(), QLocale::c(), 'g', x.numberPrecision(), ticks, nullptr, &texts);
    // Right end of the label before; labels are centered on their ticks.
    double end = -INFINITY;
    for (int i = 0; i < ticks.size(); ++i)
    {
      const double center = x.coordToPixel(ticks[i]),
                   width = QFontMetrics(x.tickLabelFont()).horizontalAdvance(texts[i]);
      if (center - width / 2 <= end)
        return false;
      end = center + width / 2;
    }
    // Shows that the new positions have arrived, and that there are labels to compare at all.
    return x.range().lower == -0.1 && ticks.size() > 1;
  };
  EXPECT_TRUE(waitWithEvents(areApart));
}

TEST_F(QCLinePlotTest, keepsLinesApartByTheirColors)
{
  std::vector<MatDataPtr> others;
  for (int i = 0; i < 6; ++i)
    plot.append(others.emplace_back(dataOf(cv::Mat1f::zeros(2, 1))), "other");
  // Six lines remain. A color picked by their number would be that of the last line, so one color
  // would appear twice.
  plot.detach(others[2]);
  plot.append(others[2], "other");
  std::set<QRgb> colors;
  for (int i = 0; i < tester.drawing.graphCount(); ++i)
    colors.insert(tester.drawing.graph(i)->pen().color().rgb());
  EXPECT_EQ(7, colors.size());
}

TEST_F(QCLinePlotTest, keepsItsLastLine)
{
  EXPECT_FALSE(plot.canDetach(data));
  const MatDataPtr other = dataOf(cv::Mat1f::zeros(2, 1));
  plot.append(other, "other");
  EXPECT_TRUE(plot.canDetach(data));
  EXPECT_FALSE(plot.canDetach(dataOf(cv::Mat())));
}

TEST(QCLinePlotEndTest, canBeReplacedWhenItsDataIsNoLineAnyMore)
{
  for (const cv::Mat& matrix : {cv::Mat(cv::Mat1f::zeros(10, 10)), cv::Mat(cv::Mat1f::zeros(1, 1)), cv::Mat()})
  {
    const MatDataPtr data = dataOf(cv::Mat1f::zeros(3, 1));
    // Becomes null when the slot deletes the plot, which the wait below looks for.
    QPointer<QCLinePlot> plot = new QCLinePlot(data, "data");
    QObject::connect(plot, &QCLinePlot::dataChanged, [&] { delete plot; });
    plot->show();
    data->setData(matrix);
    EXPECT_TRUE(waitWithEvents([&] { return !plot; })) << matrix.size();
  }
}

TEST_F(QCLinePlotTest, storesThatUsersWantALegend)
{
  chooseInMenu("legend");
  ConfigurationNode settings;
  plot.writeConfiguration(settings);
  QCLinePlot reopened(data, "data");
  // A new plot has no legend, so the one seen later comes from the settings.
  EXPECT_FALSE(LinePlotTester(&reopened).drawing.legend->visible());
  reopened.readConfiguration(settings);
  EXPECT_TRUE(waitWithEvents([&] { return LinePlotTester(&reopened).drawing.legend->visible(); }));
}

TEST_F(QCLinePlotTest, takesSmallLimitsFromTheDialog)
{
  chooseInMenu("fixed y axis scaling");
  auto* const dialog = tester.widget.findChild<QDialog*>();
  const auto limits = dialog->findChildren<QDoubleSpinBox*>();
  EXPECT_EQ("1", limits[0]->text());
  EXPECT_EQ("5", limits[1]->text());
  // Would become 0 with the two decimals that QDoubleSpinBox has by default.
  limits[0]->setValue(0.001);
  dialog->accept();
  tester.expectSoon(Numbers({0, 2, 0.001, 5}), [&] { return tester.ranges(); });
  chooseInMenu("fixed y axis scaling");
  tester.expectSoon(Numbers({0, 2, 0.5, 5.5}), [&] { return tester.ranges(); });
}
