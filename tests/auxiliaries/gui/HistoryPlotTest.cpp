/*
 * Checks a plot that shows a vector as a column of colours and lets older columns move to the left
 * as time goes on. The tests sample the picture as a grid of colours and wait with events running
 * until it looks as expected. They also cover what happens when the data is no vector, either from
 * the start or only later, and that the picture depends on the global clock.
 */
#include "auxiliaries/DoubleData.h"
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/UnitData.h"
#include "auxiliaries/gui/PlotManager.h"
#include "tests/auxiliaries/gui/PictureTester.h"

#include <QElapsedTimer>
#include <boost/property_tree/ptree.hpp>

using namespace lirka::aux;

namespace
{
const QString ZERO = "#000080", ONE = "#830000", NOTHING = "#ffffff"; // the ends of the default colours, and none

std::unique_ptr<gui::PlotInterface> createPlot()
{
  return std::unique_ptr<gui::PlotInterface>(
    Singleton<gui::PlotManager>::getInstance()->getDeclaration("lirka::aux::gui::HistoryPlot")->createPlot());
}

// Returns the message of a refusal, or an empty string if the plot takes the data. Other
// exceptions pass through and fail the test.
std::string refusalOf(gui::PlotInterface& plot, const DataPtr& data)
try
{
  plot.plot(data, "data");
  return "";
}
catch (const gui::InvalidPlotData& refusal)
{
  return refusal.getMessage();
}
}

TEST(HistoryPlotTest, movesVectorsToTheLeft)
{
  const auto plot = createPlot();
  const auto data = boost::make_shared<MatData>((cv::Mat1f(1, 3) << 0, 1, 0));
  plot->plot(data, "vector");
  PictureTester tester(*plot);
  // The colours come row by row, 150 to a row, so those of one column lie 150 apart. Dropping
  // repeated columns leaves the order in which different ones appear, however wide each has
  // become.
  const auto phases = [&] { // from left to right
    const QStringList colors = tester.colorsOf(3, 150);
    QStringList columns;
    for (int column = 0; column < 150; ++column)
      columns << colors[column] + colors[150 + column] + colors[300 + column];
    columns.removeDuplicates();
    return columns;
  };
  const QString rest = NOTHING + NOTHING + NOTHING, former = ZERO + ONE + ZERO, latter = ONE + ZERO + ZERO;
  ASSERT_TRUE(waitWithEvents([&] { return phases() == QStringList{rest, former}; }));
  // The same three elements now lie in a column instead of a row, and the plot must treat both
  // alike. The newest state appears at the right.
  tester.set(*data, (cv::Mat1f(3, 1) << 1, 0, 0));
  EXPECT_TRUE(waitWithEvents([&] { return phases() == QStringList{rest, former, latter}; }));
}

TEST(HistoryPlotTest, refusesAllButVectors)
{
  const auto plot = createPlot();
  EXPECT_EQ("Cannot cast to lirka::aux::MatData in lirka::aux::gui::HistoryPlot::plot.",
            refusalOf(*plot, boost::make_shared<UnitData>()));
  EXPECT_EQ("Don't know how to plot this data.", refusalOf(*plot, boost::make_shared<DoubleData>(1)));
  const std::string refusal = "Don't know how to plot MatData with the given dimensionality (2).";
  const auto data = boost::make_shared<MatData>(cv::Mat::zeros(2, 2, CV_32F));
  EXPECT_EQ(refusal, refusalOf(*plot, data));

  data->setData(cv::Mat::zeros(2, 1, CV_32F));
  EXPECT_EQ("", refusalOf(*plot, data));
  PictureTester tester(*plot);
  // Once the data is plotted, an unsuitable size no longer throws. The same message takes the
  // place of the picture.
  tester.set(*data, cv::Mat::zeros(2, 2, CV_32F));
  EXPECT_TRUE(tester.shows(QString::fromStdString(refusal)));
  const int volume[] = {2, 2, 2};
  tester.set(*data, cv::Mat(3, volume, CV_32F, cv::Scalar(0)));
  EXPECT_TRUE(tester.shows("Don't know how to plot MatData with the given dimensionality (3)."));
}

TEST(HistoryPlotTest, keepsItsSettingsWhileItWaitsForAVector)
{
  const auto plot = createPlot();
  const auto data = boost::make_shared<MatData>(cv::Mat1f::zeros(2, 2));
  plot->plotWhenPossible(data, "source that has not begun");
  ConfigurationNode settings;
  // The settings arrive while there is no vector to draw, and must still hold when the picture
  // appears: 0 is then white and 1 black.
  settings.put("color jet", "GrayInverse");
  plot->readConfiguration(settings);
  PictureTester tester(*plot);
  const QString explanation = tester.display().text();
  // The second round shows that the plot can change between explanation and picture more than
  // once.
  for (int begins = 0; begins < 2; ++begins)
  {
    tester.set(*data, (cv::Mat1f(2, 1) << 0, 1));
    const QStringList whole{"#ffffff", "#000000"}; // however thin a true picture of the vector would be
    EXPECT_TRUE(waitWithEvents([&] {
      const QStringList colors = tester.colorsOf(2, 150);
      // These are the right ends of the two rows, where the newest column is drawn.
      return QStringList{colors[149], colors[299]} == whole;
    }));
    tester.set(*data, cv::Mat1f::ones(2, 2));
    EXPECT_TRUE(tester.shows(explanation));
  }
}

TEST(HistoryPlotTest, restsWhileTheClockStands)
{
  const auto plot = createPlot();
  plot->plot(boost::make_shared<MatData>((cv::Mat1f(1, 2) << 1, 0)), "vector");
  PictureTester tester(*plot);
  // Only the first element is 1, so each drawn column adds one sample of this colour, and the
  // count is the number of columns.
  const auto countColumns = [&] { return tester.colorsOf(2, 150).count(ONE); };
  ASSERT_TRUE(waitWithEvents([&] { return countColumns() == 1; }));
  QElapsedTimer time;
  time.start();
  // Serves as a pause of 400 ms in which events are handled. Real time passes but the clock does
  // not, so no column may be added.
  waitWithEvents([&] { return time.elapsed() > 400; });
  EXPECT_EQ(1, countColumns());
  EXPECT_TRUE(waitWithEvents([&] {
    // The clock moves on by 0.01 with each check of the condition, until three columns are filled.
    globalClock()->addTime(lirka::unit::Time::from_value(0.01));
    return countColumns() == 3;
  }));
}
