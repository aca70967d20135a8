/*
 * Plots small matrices in an ImagePlot and checks the colours, texts and settings that come out. A
 * PictureTester attached to the plot reads what is drawn, and its checks name one colour per
 * matrix element or the text shown in place of a picture. Since the picture is converted apart
 * from the call that hands over the data, tests wait for a visible result before they rely on it.
 * The order of steps matters where one plot gets several data in turn: what an earlier matrix left
 * behind must not show in the next.
 */
#include "auxiliaries/gui/ImagePlot.h"

#include "auxiliaries/UnitData.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/annotation/ValueRangeHint.h"
#include "tests/LogRecorder.h"
#include "tests/auxiliaries/gui/PictureTester.h"

#include <QFileDialog>
#include <QLineEdit>
#include <QMessageBox>
#include <QTemporaryDir>

using namespace lirka::aux;
using annotation::ColorSpace;

namespace
{
// Copies the values, since callers pass temporaries that are gone after the call. The vector first
// becomes a column; reshape keeps the channels and lays it down as one row, so {-4, 1, 6} gives a
// 1 x 3 matrix and two Vec3b give 1 x 2 with three channels.
template<class T> cv::Mat rowOf(const std::vector<T>& values) { return cv::Mat(values, true).reshape(0, 1); }

const QString LOWEST = "#000080", MIDDLE = "#7fff7f", HIGHEST = "#830000"; // of the default colours
}

// One plot shows the rows in turn, so a range or colour space that outlives its data makes the
// following row fail.
TEST(ImagePlotTest, coloursNumbersAndKeepsTheColoursOfPictures)
{
  using Space = boost::shared_ptr<ColorSpace>;
  struct Row
  {
    const char* what;
    cv::Mat matrix;
    // Null leaves the matrix without annotation, so the plot has to decide by type and channels.
    Space space;
    // Expected colours from left to right, one per column.
    QStringList colors;
  };
  // Builds a space of a single channel, whose values become shades of that channel alone.
  const auto one = [](ColorSpace::ChannelType channel) { return boost::make_shared<ColorSpace>(channel); };
  const Space hsv(new ColorSpace(ColorSpace::Hue, ColorSpace::Saturation, ColorSpace::Value));
  // Floats spread over their finite range: in -4, 1, 6 the 1 lies at 5/10, the middle. Bytes
  // without annotation keep 0 to 255, so 1 stays next to the lowest colour. NaN turns white and
  // infinities take the end colours. Grey is stretched: 75 between 50 and 100 gives 127.5, rounded
  // to 0x80. Byte hues count in steps of two degrees, so 60 is green, as is 120 in integers.
  // Pictures of floats are scaled by their maximum: with 2 as the highest, 1 becomes 0x80.
  const std::vector<Row> rows = {
    {"numbers", rowOf<float>({-4, 1, 6}), Space(), {LOWEST, MIDDLE, HIGHEST}},
    {"bytes", rowOf<uchar>({0, 128, 255}), Space(), {LOWEST, MIDDLE, HIGHEST}},
    {"few bytes", rowOf<uchar>({0, 1}), Space(), {LOWEST, "#000083"}},
    {"one number", rowOf<double>({7, 7}), Space(), {LOWEST, LOWEST}},
    {"rounded numbers", rowOf<float>({-4.987995f, -4.987994f}), Space(), {LOWEST, LOWEST}},
    {"close numbers", rowOf<float>({-4.9880f, -4.9879f}), Space(), {LOWEST, HIGHEST}},
    {"no numbers", rowOf<float>({std::nanf(""), std::nanf("")}), Space(), {"#ffffff", "#ffffff"}},
    {"logarithm of 0", rowOf<float>({-INFINITY, -4, 1, 6}), Space(), {LOWEST, LOWEST, MIDDLE, HIGHEST}},
    {"division by 0",
     rowOf<float>({std::nanf(""), -4, 1, 6, INFINITY}),
     Space(),
     {"#ffffff", LOWEST, MIDDLE, HIGHEST, HIGHEST}},
    {"grey", rowOf<uchar>({50, 75, 100}), ColorSpace::gray(), {"#000000", "#808080", "#ffffff"}},
    {"grey depths", rowOf<ushort>({5000, 7000}), ColorSpace::gray(), {"#000000", "#ffffff"}},
    {"even grey", rowOf<uchar>({100, 100}), ColorSpace::gray(), {"#646464", "#646464"}},
    {"red", rowOf<float>({0, 1}), one(ColorSpace::Red), {"#000000", "#ff0000"}},
    {"blue", rowOf<float>({0, 1}), one(ColorSpace::Blue), {"#000000", "#0000ff"}},
    {"hue", rowOf<uchar>({0, 60, 90}), one(ColorSpace::Hue), {"#ff0000", "#00ff00", "#00ffff"}},
    {"hue in degrees", rowOf<int>({0, 120}), one(ColorSpace::Hue), {"#ff0000", "#00ff00"}},
    {"hue of unknown unit", rowOf<float>({0, 60, 120}), one(ColorSpace::Hue), {LOWEST, MIDDLE, HIGHEST}},
    {"picture", rowOf<cv::Vec3b>({{1, 2, 3}, {0, 0, 255}}), ColorSpace::bgr(), {"#030201", "#ff0000"}},
    {"HSV picture", rowOf<cv::Vec3b>({{60, 255, 255}, {0, 0, 100}}), hsv, {"#00ff00", "#646464"}},
    {"picture of floats", rowOf<cv::Vec3f>({{0, 0, 2}, {1, 0, 0}}), Space(), {"#ff0000", "#000080"}},
  };
  gui::ImagePlot plot;
  PictureTester tester(plot);
  for (const Row& row : rows)
  {
    // Fresh data for each row, so that no annotation of the previous one remains.
    const auto data = boost::make_shared<MatData>(row.matrix);
    if (row.space)
      data->setAnnotation(row.space);
    plot.plot(data, row.what);
    EXPECT_TRUE(tester.shows(1, row.matrix.cols, row.colors)) << row.what;
  }
}

TEST(ImagePlotTest, saysWhatItCannotShow)
{
  gui::ImagePlot plot;
  PictureTester tester(plot);
  // UnitData is no matrix, which the caller learns at once by an exception; matrices that cannot
  // be drawn are reported as text in the plot instead.
  EXPECT_THROW(plot.plot(boost::make_shared<UnitData>(), "quantity"), gui::InvalidPlotData);
  const auto data = boost::make_shared<MatData>(cv::Mat::zeros(2, 2, CV_8UC2));
  plot.plot(data, "data");
  EXPECT_TRUE(tester.shows("Cannot display matrix of type CV_8UC2."));
  // Set by the signal with which the plot reports that its data has become something another kind
  // of plot may show better.
  bool asksForOtherPlot = false;
  QObject::connect(&plot, &gui::PlotInterface::dataChanged, [&] { asksForOtherPlot = true; });
  // Three dimensions of sizes 2, 3 and 4. The temporary vector lives until the end of the
  // statement, long enough for zeros to read the sizes.
  tester.set(*data, cv::Mat::zeros(3, std::vector<int>{2, 3, 4}.data(), CV_32F));
  EXPECT_TRUE(tester.shows("cannot display matrices of dimensionality > 2"));
  EXPECT_TRUE(waitWithEvents([&] { return asksForOtherPlot; }));
  // The same data object becomes drawable again, so the text has to give way to a picture without
  // another call of plot.
  tester.set(*data, cv::Mat::zeros(1, 1, CV_32F));
  EXPECT_TRUE(tester.shows(1, 1, {LOWEST}));
  tester.set(*data, cv::Mat());
  EXPECT_TRUE(tester.shows("Matrix is empty."));
}

TEST(ImagePlotTest, waitsForCamerasThatBeginLater)
{
  gui::ImagePlot plot;
  PictureTester tester(plot);
  const auto data = boost::make_shared<MatData>();
  plot.plot(data, "camera");
  // Counts failed conversions. Waiting for the first one makes sure that the plot has met the
  // empty matrix before the picture arrives; otherwise the test could pass without trying that
  // case.
  int conversions = 0;
  QObject::connect(&plot, &gui::ThreadedPlot::conversionFailedSignal, &plot, [&] { ++conversions; });
  ASSERT_TRUE(waitWithEvents([&] { return conversions > 0; }));
  EXPECT_TRUE(tester.shows("no image loaded"));
  // The plot already knows this data and may read it meanwhile, so the annotation changes under
  // the write lock. Where annotations are set before plot is called, no lock is taken.
  data->lockForWrite();
  data->setAnnotation(ColorSpace::gray());
  data->unlock();
  // Grey is stretched to the range found, so 0 becomes black and 9 white.
  tester.set(*data, rowOf<uchar>({0, 9}));
  EXPECT_TRUE(tester.shows(1, 2, {"#000000", "#ffffff"}));
  // A legend would take width from the display, so equal widths mean that there is none.
  EXPECT_EQ(plot.width(), tester.display().width()) << "The legend is for numbers only.";
}

// Three channels of bytes without a colour space are drawn as blue, green and red, and yet are no
// numbers that a legend could explain.
TEST(ImagePlotTest, hasNoLegendBesidePicturesThatDoNotTellTheirColours)
{
  gui::ImagePlot plot;
  PictureTester tester(plot);
  plot.plot(boost::make_shared<MatData>(rowOf<cv::Vec3b>({{1, 2, 3}})), "part of a picture");
  EXPECT_TRUE(tester.shows(1, 1, {"#030201"}));
  EXPECT_EQ(plot.width(), tester.display().width());
}

TEST(ImagePlotTest, takesTheRangeThatDataAsksFor)
{
  gui::ImagePlot plot;
  PictureTester tester(plot);
  const auto data = boost::make_shared<MatData>(rowOf<float>({-1, 0, 1, 1.5}));
  // The hint sets the range to 0 to 1. The values -1 and 1.5 lie outside and turn white rather
  // than taking the colours of the ends.
  data->setAnnotation(boost::make_shared<annotation::ValueRangeHint>(0, 1));
  plot.plot(data, "hinted");
  EXPECT_TRUE(tester.shows(1, 4, {"#ffffff", LOWEST, HIGHEST, "#ffffff"}));
  // The hint belongs to the former data. Without one the range is again that of the values, -1 to
  // 4.
  plot.plot(boost::make_shared<MatData>(rowOf<float>({-1, 4})), "not hinted");
  EXPECT_TRUE(tester.shows(1, 2, {LOWEST, HIGHEST}));
  // Limits set by hand win over the range of the values: -1 now falls below 0 and turns white.
  plot.setLimits(0, 4);
  EXPECT_TRUE(tester.shows(1, 2, {"#ffffff", HIGHEST}));
}

// A range that comes from a hint must not be stored as if a user had chosen it, or it would stick
// to whatever data the settings are applied to next.
TEST(ImagePlotTest, leavesTheRangeToItsDataUntilUsersChooseOne)
{
  const auto field = boost::make_shared<MatData>(rowOf<float>({0, 1})), source = boost::make_shared<MatData>();
  field->setAnnotation(boost::make_shared<annotation::ValueRangeHint>(0, 1));
  gui::ImagePlot former(field, "field", nullptr), next(source, "source", nullptr);
  // Passes the settings of the first plot on to the second, as when one plot takes the place of
  // another.
  const auto handOn = [&] {
    ConfigurationNode settings;
    former.writeConfiguration(settings);
    next.readConfiguration(settings);
  };
  handOn();
  EXPECT_TRUE(next.isAutoScaling()) << "White would hide what exceeds the range of the former data.";
  // An empty node names no scaling, so the range of the hint has to stay in force.
  former.readConfiguration(ConfigurationNode()); // as of dashboards that choose only colours
  EXPECT_FALSE(former.isAutoScaling());
  // From here on the range is a choice of the user, so it travels with the settings, including its
  // upper limit of 2.
  former.setLimits(0, 2);
  handOn();
  EXPECT_FALSE(next.isAutoScaling());
  EXPECT_EQ(2, next.getValueLimits().upper);
}

TEST(ImagePlotTest, tellsNoRangeOfZerosWhereNothingIsANumber)
{
  gui::ImagePlot plot;
  PictureTester tester(plot);
  plot.plot(boost::make_shared<MatData>(rowOf<float>({std::nanf(""), std::nanf("")})), "diverged");
  // Looks for a label with exactly this text anywhere inside the plot, so the test need not know
  // how the legend is built.
  const auto isShown = [&](const QString& text) {
    const QList<QLabel*> labels = plot.findChildren<QLabel*>();
    return std::any_of(labels.begin(), labels.end(), [&](const QLabel* label) { return label->text() == text; });
  };
  // The wait comes first: once "nan" is there the legend has been updated, and the search for "0"
  // no longer looks at an earlier state.
  EXPECT_TRUE(waitWithEvents([&] { return isShown("nan"); }));
  EXPECT_FALSE(isShown("0"));
}

TEST(ImagePlotTest, tellsTheValueUnderTheMouse)
{
  gui::ImagePlot plot;
  PictureTester tester(plot);
  const cv::Mat matrix = (cv::Mat_<float>(2, 3) << 0, 1, 2, 3, 4, 5.25);
  plot.plot(boost::make_shared<MatData>(matrix), "numbers");
  // The value is read from what is shown, so the click has to wait until the last element, the
  // maximum 5.25, has its colour.
  ASSERT_TRUE(waitWithEvents([&] { return tester.colorsOf(2, 3).last() == HIGHEST; }));
  // The click is given as row and column, the text as x and y. Row 1.9 and column 2.9 are cut down
  // to 1 and 2, which gives "2, 1" and the value 5.25.
  EXPECT_EQ("x, y = 2, 1<br />value: 5.25", tester.click(1.9, 2.9, 2, 3));
  // Just left of the picture. Cutting -0.1 towards zero would yield column 0 and tell a value
  // where there is none.
  EXPECT_EQ("", tester.click(1, -0.1, 2, 3));

  const auto picture = boost::make_shared<MatData>(rowOf<cv::Vec3b>({{1, 2, 3}}));
  picture->setAnnotation(ColorSpace::bgr());
  plot.plot(picture, "picture");
  ASSERT_TRUE(tester.shows(1, 1, {"#030201"}));
  // With a colour space the channels are listed in their stored order, followed by the name of
  // that order.
  EXPECT_EQ("x, y = 0, 0<br />value: 1, 2, 3 (BGR)", tester.click(0.5, 0.5, 1, 1));
}

namespace
{
// Returns the first descendant of this type, or null. Dialogs are found this way because they are
// children of the plot.
template<class Widget> Widget* childOf(QWidget& plot) { return plot.findChild<Widget*>(); }

/// Chooses a file in the dialog.
void save(gui::ImagePlot& plot, PictureTester& tester, const QString& file)
{
  tester.chooseInMenu("save image ...");
  auto* const dialog = childOf<QFileDialog>(plot);
  // Lets the events of opening the dialog run before a name is written into it.
  QApplication::processEvents();
  dialog->findChild<QLineEdit*>()->setText(file);
  // QFileDialog makes accept protected, while it is public in QDialog. The call is virtual and
  // still runs the version of the file dialog.
  static_cast<QDialog*>(dialog)->accept();
  // Deleted at once, so that the next call finds its own dialog and not this one.
  delete dialog;
}
}

TEST(ImagePlotTest, savesPicturesInTheChosenColours)
{
  gui::ImagePlot plot;
  PictureTester tester(plot);
  plot.plot(boost::make_shared<MatData>(rowOf<float>({0, 1})), "numbers");
  tester.chooseInMenu("Inverse grayscale Gradient");
  // The new colours have to be on display before saving: 0 is white and 1 black in the inverse
  // gradient.
  ASSERT_TRUE(tester.shows(1, 2, {"#ffffff", "#000000"}));
  const QTemporaryDir folder;
  // The name has no suffix, and the picture is expected under the same name with .png.
  save(plot, tester, folder.filePath("picture"));
  const QImage saved(folder.filePath("picture.png"));
  // One pixel per matrix element, whatever the size on the screen.
  ASSERT_EQ(QSize(2, 1), saved.size());
  EXPECT_EQ(QColor(Qt::white), saved.pixelColor(0, 0));

  // Begins after the first save, so it counts the errors of the second one alone.
  const LogRecorder log;
  save(plot, tester, folder.filePath("picture.unknown"));
  EXPECT_EQ(1, log.errors().size());
  EXPECT_TRUE(childOf<QMessageBox>(plot));
}
