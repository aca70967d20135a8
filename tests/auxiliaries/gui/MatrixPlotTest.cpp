/*
 * Hands matrices of various sizes to the plots that choose a fitting plot by themselves, and
 * checks which one they put inside. Such an outer plot keeps its present content as the first item
 * of its layout: an inner plot, or a text if nothing fits. When the data changes, the content is
 * exchanged in the event loop, so tests change the data, wait for the expected content and then
 * look at lines, names or settings that had to survive the exchange. MatDataPlot adds one level,
 * as it may hold a MatrixPlot that chooses in turn.
 */
#include "auxiliaries/annotation/Depth.h"
#include "auxiliaries/gui/PlotManager.h"
#include "auxiliaries/gui/QImagePlot.h"
#include "auxiliaries/gui/QwtMatrixPlot.h"
#include "tests/auxiliaries/gui/LinePlotTester.h"

#include <QLabel>
#include <QLayout>
#include <QPushButton>
#include <QScreen>
#include <boost/property_tree/ptree.hpp>

using namespace lirka::aux;
using gui::MultiPlotInterface;

namespace
{
// As in the editor
[[maybe_unused]] const bool sharesContexts = (QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts), true);

// The Qwt plot is made directly, the others by the plot manager from their class name. The result
// is null if the plot made is no MultiPlotInterface.
std::unique_ptr<MultiPlotInterface> create(const std::string& name)
{
  if (name == "QwtMatrixPlot")
    return std::make_unique<gui::QwtMatrixPlot>();
  const auto declaration = Singleton<gui::PlotManager>::getInstance()->getDeclaration("lirka.aux.gui." + name);
  return std::unique_ptr<MultiPlotInterface>(dynamic_cast<MultiPlotInterface*>(declaration->createPlot()));
}

// The content can be exchanged whenever the data changes, so the pointer is to be fetched anew
// after each change.
QWidget* widgetIn(const QWidget& plot) { return plot.layout()->itemAt(0)->widget(); }

/// The class of the plot inside, or the first line of the text in its place.
std::string contentOf(const QWidget& plot)
{
  const QWidget& content = *widgetIn(plot);
  if (dynamic_cast<const gui::PlotInterface*>(&content))
    return replaceAll(unmangleName(typeid(content)), "lirka::aux::gui::", "");
  // Anything that is no plot is the text shown in its place, which is expected to have a label.
  return content.findChild<QLabel*>()->text().section('\n', 0, 0).toStdString();
}

// Without sizes the data holds an empty matrix, otherwise one filled with ones in each channel.
MatDataPtr dataOf(const std::vector<int>& sizes, int type = CV_32F)
{
  return sizes.empty() ? boost::make_shared<MatData>()
                       : boost::make_shared<MatData>(cv::Mat(sizes, type, cv::Scalar::all(1)));
}
}

TEST(MatrixPlotTest, choosesByTheNumberOfDimensions)
{
  struct Row
  {
    const char* plot;
    std::vector<int> sizes;
    const char* content;
  };
  // Sizes of 1 do not count as dimensions here: {1, 1} is a single number, {10, 1} and {1, 10} are
  // lines. The Qwt plot in contrast counts them, and as a cv::Mat has at least two dimensions, it
  // reports 2 for {1, 1}.
  const std::vector<Row> rows{
    {"MatrixPlot", {1, 1}, "QCHistoryPlot0D"},
    {"MatrixPlot", {10, 1}, "QCLinePlot"},
    {"MatrixPlot", {10, 10}, "ImagePlot"},
    {"MatrixPlot", {4, 5, 6}, "MatrixSlicePlot3D"},
    {"MatrixPlot", {2, 2, 2, 2}, "The matrix plot widget can not handle a matrix with the given dimensionality (4)."},
    {"MatrixPlot", {}, "The matrix plot widget can not handle empty matrices."},
    {"QCMatrixPlot", {1, 10}, "QCLinePlot"},
    {"Qt5MatrixPlot", {1, 1}, "Qt5HistoryPlot0D"},
    {"Qt5MatrixPlot", {1, 10}, "Qt5LinePlot"},
    {"Qt5MatrixPlot", {10, 10}, "Qt5SurfacePlot"},
    {"QwtMatrixPlot", {1, 1}, "The qwt matrix plot widget can not handle a matrix with the given dimensionality (2)."},
    {"MatDataPlot", {1, 1}, "MatrixPlot"},
  };
  for (const Row& row : rows)
  {
    const auto plot = create(row.plot);
    plot->plot(dataOf(row.sizes), "data");
    EXPECT_EQ(row.content, contentOf(*plot)) << row.plot;
  }
}

// By its size alone {1, 5} would be a line. The depth annotation or the three channels make it a
// picture, which MatDataPlot shows without a MatrixPlot in between.
TEST(MatrixPlotTest, showsPicturesAsSuchWhateverTheirSize)
{
  const MatDataPtr depth = dataOf({1, 5});
  depth->setAnnotation(boost::make_shared<annotation::Depth>());
  for (const MatDataPtr& data : {depth, dataOf({1, 5}, CV_8UC3)})
  {
    const auto plot = create("MatDataPlot");
    plot->plot(data, "data");
    EXPECT_EQ("ImagePlot", contentOf(*plot));
  }
}

TEST(MatrixPlotTest, refusesWhatIsNoMatrixAndKeepsItsPlot)
{
  for (const char* name : {"MatDataPlot", "MatrixPlot"})
  {
    const auto plot = create(name);
    plot->plot(dataOf({10, 1}), "data");
    // Remembered to check that the failed call leaves the very same widget in place, not merely
    // one of the same kind.
    const QWidget* const before = widgetIn(*plot);
    EXPECT_THROW(plot->plot(boost::make_shared<Data>(), "data"), gui::InvalidPlotData);
    EXPECT_EQ(before, widgetIn(*plot));
  }
}

TEST(MatrixPlotTest, followsItsDataFromOnePlotToTheNext)
{
  const MatDataPtr data = dataOf({});
  const auto plot = create("MatrixPlot");
  plot->plot(data, "data");
  plot->show();
  data->setData(cv::Mat1f::ones(10, 1));
  // The text for empty data sits on a button, and pressing it makes the plot look at its data
  // again. The cast holds as long as that text is shown.
  Q_EMIT static_cast<QPushButton*>(widgetIn(*plot))->pressed();
  const auto content = [&] { return contentOf(*plot); };
  LinePlotTester::expectSoon("QCLinePlot", content);
  data->setData(cv::Mat1f::ones(10, 10));
  LinePlotTester::expectSoon("ImagePlot", content);
  data->setData(cv::Mat1f::ones(10, 1));
  LinePlotTester::expectSoon("QCLinePlot", content);
}

// Here a plot was shown before the data became empty, and it has to come back without anybody
// pressing the button.
TEST(MatrixPlotTest, showsDataAgainThatWasEmptyForAMoment)
{
  const MatDataPtr data = dataOf({1, 1});
  const auto plot = create("MatrixPlot");
  plot->plot(data, "data");
  plot->show();
  const auto content = [&] { return contentOf(*plot); };
  data->setData(cv::Mat());
  LinePlotTester::expectSoon("The matrix plot widget can not handle empty matrices.", content);
  data->setData(cv::Mat1f::ones(1, 1));
  LinePlotTester::expectSoon("QCHistoryPlot0D", content);
}

TEST(MatrixPlotTest, keepsTheOtherLinesWhenOneIsNoLineAnyMore)
{
  const std::vector<MatDataPtr> lines{dataOf({10, 1}), dataOf({10, 1}), dataOf({10, 1})};
  const auto plot = create("MatrixPlot");
  plot->plot(lines[0], "first");
  plot->append(lines[1], "second");
  plot->append(lines[2], "third");
  plot->show();
  // The second line turns into a picture of 10 x 10, which the line plot cannot hold.
  lines[1]->setData(cv::Mat1f::ones(10, 10));
  const auto countLines = [&] { return static_cast<QWidget&>(*plot).findChild<QCustomPlot*>()->graphCount(); };
  LinePlotTester::expectSoon(2, countLines);
  EXPECT_EQ(1, plot->getDataTitleMap().count(lines[2]));
  // The plot no longer lists the second data but still has to watch it, as it returns below.
  EXPECT_EQ(0, plot->getDataTitleMap().count(lines[1]));
  // Becomes null when the widget is deleted, which shows whether a plain change of the first line
  // rebuilds the plot.
  const QPointer<QWidget> lasting = widgetIn(*plot);
  lines[0]->setData(cv::Mat1f::ones(3, 1));
  const LinePlotTester tester(plot.get());
  // Three points in the first graph prove that the change has been handled, so the check of the
  // widget does not come too early.
  tester.expectSoon(3u, [&] { return tester.pointsOf(0).size(); });
  EXPECT_TRUE(lasting) << "The plot was made anew again.";
  lines[1]->setData(cv::Mat1f::ones(10, 1));
  LinePlotTester::expectSoon(3, countLines);
}

TEST(MatrixPlotTest, showsAllLinesAgainThatWerePictures)
{
  const std::vector<MatDataPtr> lines{dataOf({10, 1}), dataOf({10, 1})};
  const auto plot = create("MatDataPlot");
  plot->plot(lines[0], "activation");
  plot->append(lines[1], "output");
  plot->show();
  const auto countLines = [&] {
    const auto* const chart = static_cast<QWidget&>(*plot).findChild<QCustomPlot*>();
    // While pictures are shown there is no chart, which counts as no lines.
    return chart ? chart->graphCount() : 0;
  };
  // First both become pictures, then lines again. Both have to return, not just the one that
  // changed first.
  for (const auto& [sizes, expected] : {std::pair(std::vector{10, 10}, 0), {{10, 1}, 2}})
  {
    for (const MatDataPtr& line : lines)
      line->setData(cv::Mat(sizes, CV_32F, cv::Scalar(1)));
    LinePlotTester::expectSoon(expected, countLines);
  }
}

TEST(MatrixPlotTest, keepsTheColoursOfItsLines)
{
  std::vector<MatDataPtr> lines{dataOf({10, 1}), dataOf({10, 1}), dataOf({10, 1})};
  // Sorted through reverse iterators, the pointers end up in descending order. A plot that kept
  // its lines ordered by pointer would thus reverse them.
  std::sort(lines.rbegin(), lines.rend(), boost::owner_less<MatDataPtr>()); // unlike their order in memory
  const auto plot = create("MatrixPlot");
  plot->plot(lines[0], "input");
  plot->append(lines[1], "activation");
  plot->append(lines[2], "output");
  plot->show();
  // A single number and then a line again: the inner plot is exchanged twice, and each time the
  // lines have to be handed on in the order of their adding.
  for (const auto& [sizes, content] : {std::pair(std::vector{1, 1}, "QCHistoryPlot0D"), {{5, 1}, "QCLinePlot"}})
  {
    for (const MatDataPtr& line : lines)
      line->setData(cv::Mat(sizes, CV_32F, cv::Scalar(1)));
    LinePlotTester::expectSoon(std::string(content), [&] { return contentOf(*plot); });
  }
  // The position of a graph stands for its colour here, so the names have to stay at 0, 1 and 2.
  const auto nameOf = [&](int graph) {
    return static_cast<QWidget&>(*plot).findChild<QCustomPlot*>()->graph(graph)->name();
  };
  EXPECT_EQ("input", nameOf(0));
  EXPECT_EQ("activation", nameOf(1));
  EXPECT_EQ("output", nameOf(2));
}

TEST(MatrixPlotTest, keepsSettingsWhileItsDataIsEmptyOrAPicture)
{
  const MatDataPtr data = dataOf({});
  const auto plot = create("MatDataPlot");
  plot->plot(data, "data");
  ConfigurationNode settings;
  settings.put("autoscaling", "false");
  plot->readConfiguration(settings);
  // Asks for the settings in the way they are saved. The get throws if the key has been lost.
  const auto isAutoscaling = [&] {
    ConfigurationNode stored;
    plot->writeConfiguration(stored);
    return stored.get<std::string>("autoscaling");
  };
  // No inner plot exists yet that could take the setting, so the outer plots have to keep it
  // themselves.
  EXPECT_EQ("false", isAutoscaling());
  data->setData(cv::Mat1f::ones(10, 1));
  // The MatrixPlot inside the MatDataPlot. It stays the same while its own content changes, so the
  // reference holds through the whole test.
  const QWidget& inner = *widgetIn(*plot);
  Q_EMIT static_cast<QPushButton*>(widgetIn(inner))->pressed();
  LinePlotTester::expectSoon("QCLinePlot", [&] { return contentOf(inner); });
  EXPECT_EQ("false", isAutoscaling());
  plot->show();
  // A picture knows no such key. The setting has to outlast it until a line plot returns.
  data->setData(cv::Mat1f::ones(10, 10));
  LinePlotTester::expectSoon("ImagePlot", [&] { return contentOf(inner); });
  data->setData(cv::Mat1f::ones(10, 1));
  LinePlotTester::expectSoon("QCLinePlot", [&] { return contentOf(inner); });
  EXPECT_EQ("false", isAutoscaling());
}

/// As in a file that is opened before the sender of the lines runs
TEST(MatrixPlotTest, keepsSettingsForDataThatIsStillToCome)
{
  const MatDataPtr data = dataOf({10, 10});
  const auto plot = create("MatDataPlot");
  plot->plot(data, "data");
  const auto settingsOf = [](const gui::PlotInterface& shown) {
    ConfigurationNode settings;
    shown.writeConfiguration(settings);
    return settings;
  };
  const ConfigurationNode ofPicture = settingsOf(*plot);
  ConfigurationNode stored;
  stored.put("autoscaling", "false");
  plot->readConfiguration(stored);
  // The picture does not know this key, yet the settings come back exactly as they were read, so
  // that saving the file again loses nothing.
  EXPECT_EQ(stored, settingsOf(*plot));
  // A full set of picture settings with one value changed; it has to come back without the key for
  // lines that was read before.
  ConfigurationNode chosen = ofPicture;
  chosen.put("smooth scaling", "false");
  plot->readConfiguration(chosen);
  EXPECT_EQ(chosen, settingsOf(*plot));
  plot->show();
  data->setData(cv::Mat1f::ones(10, 1));
  LinePlotTester::expectSoon("QCLinePlot", [&] { return contentOf(*widgetIn(*plot)); });
  // The value from the first reading, kept although settings for pictures were read in between.
  EXPECT_EQ("false", settingsOf(*plot).get<std::string>("autoscaling"));
}

/// As users pick them for a dashboard
TEST(MatrixPlotTest, takesSingleSettingsOfPictures)
{
  const auto plot = create("MatDataPlot");
  plot->plot(dataOf({10, 10}), "data");
  ConfigurationNode chosen;
  // A single key without the others, which must reach the picture inside all the same.
  chosen.put("automatic value scaling", "false");
  plot->readConfiguration(chosen);
  EXPECT_FALSE(plot->QWidget::findChild<gui::QImagePlot*>()->isAutoScaling());
}

TEST(MatrixPlotTest, leavesOtherPlotsVisibleWhenASurfaceGoes)
{
  const MatDataPtr data = dataOf({10, 10});
  const auto plot = create("Qt5MatrixPlot"), other = create("Qt5MatrixPlot");
  plot->plot(data, "plane");
  other->plot(dataOf({10, 1}), "line");
  other->move(800, 500); // where nothing covers it
  plot->show();
  other->show();
  // Reads one pixel near the corner from the screen itself, as a widget can believe itself painted
  // while the window shows nothing. White is the background of the drawn plot.
  const auto isDrawn = [](const QWidget& widget) {
    return widget.screen()->grabWindow(widget.winId(), 2, 2, 1, 1).toImage().pixelColor(0, 0) == Qt::white;
  };
  // Has to be visible beforehand, or its state after the exchange would tell nothing.
  ASSERT_TRUE(waitWithEvents([&] { return isDrawn(*other); }));
  // The surface gives way to a line plot, and neither this window nor the other may lose its
  // picture.
  data->setData(cv::Mat1f::ones(10, 1));
  LinePlotTester::expectSoon("Qt5LinePlot", [&] { return contentOf(*plot); });
  EXPECT_TRUE(waitWithEvents([&] { return isDrawn(*plot); }));
  EXPECT_TRUE(isDrawn(*other));
}
