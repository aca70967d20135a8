#include "auxiliaries/gui/ImagePlot.h"

#include "auxiliaries/UnitData.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/annotation/ValueRangeHint.h"
#include "tests/LogRecorder.h"
#include "tests/auxiliaries/gui/PictureTester.h"

#include <QContextMenuEvent>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QMessageBox>
#include <QTemporaryDir>

using namespace lirka::aux;
using annotation::ColorSpace;
using Tester = PictureTester<gui::ImagePlot>;

namespace
{
template<class T> cv::Mat rowOf(const std::vector<T>& values) { return cv::Mat(values, true).reshape(0, 1); }

const QString LOWEST = "#000080", MIDDLE = "#7fff7f", HIGHEST = "#830000"; // of the default colours
}

TEST(ImagePlotTest, coloursNumbersAndKeepsTheColoursOfPictures)
{
  using Space = boost::shared_ptr<ColorSpace>;
  struct Row
  {
    const char* what;
    cv::Mat matrix;
    Space space;
    QStringList colors;
  };
  const auto one = [](ColorSpace::ChannelType channel) { return boost::make_shared<ColorSpace>(channel); };
  const Space hsv(new ColorSpace(ColorSpace::Hue, ColorSpace::Saturation, ColorSpace::Value));
  const std::vector<Row> rows = {
    {"numbers", rowOf<float>({-4, 1, 6}), Space(), {LOWEST, MIDDLE, HIGHEST}},
    {"bytes", rowOf<uchar>({0, 128, 255}), Space(), {LOWEST, MIDDLE, HIGHEST}},
    {"few bytes", rowOf<uchar>({0, 1}), Space(), {LOWEST, "#000083"}},
    {"one number", rowOf<double>({7, 7}), Space(), {LOWEST, LOWEST}},
    {"grey", rowOf<uchar>({50, 75, 100}), ColorSpace::gray(), {"#000000", "#808080", "#ffffff"}},
    {"grey depths", rowOf<ushort>({5000, 7000}), ColorSpace::gray(), {"#000000", "#ffffff"}},
    {"even grey", rowOf<uchar>({100, 100}), ColorSpace::gray(), {"#646464", "#646464"}},
    {"red", rowOf<float>({0, 1}), one(ColorSpace::Red), {"#000000", "#ff0000"}},
    {"blue", rowOf<float>({0, 1}), one(ColorSpace::Blue), {"#000000", "#0000ff"}},
    {"hue", rowOf<uchar>({0, 60, 90}), one(ColorSpace::Hue), {"#ff0000", "#00ff00", "#00ffff"}},
    {"hue in degrees", rowOf<int>({0, 120}), one(ColorSpace::Hue), {"#ff0000", "#00ff00"}},
    {"picture", rowOf<cv::Vec3b>({{1, 2, 3}, {0, 0, 255}}), ColorSpace::bgr(), {"#030201", "#ff0000"}},
    {"HSV picture", rowOf<cv::Vec3b>({{60, 255, 255}, {0, 0, 100}}), hsv, {"#00ff00", "#646464"}},
    {"picture of floats", rowOf<cv::Vec3f>({{0, 0, 2}, {1, 0, 0}}), Space(), {"#ff0000", "#000080"}},
  };
  Tester tester;
  for (const Row& row : rows)
  {
    const auto data = boost::make_shared<MatData>(row.matrix);
    if (row.space)
      data->setAnnotation(row.space);
    tester.plot.plot(data, row.what);
    EXPECT_TRUE(tester.shows(1, row.matrix.cols, row.colors)) << row.what;
  }
}

TEST(ImagePlotTest, saysWhatItCannotShow)
{
  Tester tester;
  EXPECT_THROW(tester.plot.plot(boost::make_shared<UnitData>(), "quantity"), gui::InvalidPlotData);
  const auto data = boost::make_shared<MatData>(cv::Mat::zeros(2, 2, CV_8UC2));
  tester.plot.plot(data, "data");
  EXPECT_TRUE(tester.shows("Cannot display matrix of type CV_8UC2."));
  tester.set(*data, cv::Mat::zeros(3, std::vector<int>{2, 3, 4}.data(), CV_32F));
  EXPECT_TRUE(tester.shows("cannot display matrices of dimensionality > 2"));
  tester.set(*data, cv::Mat::zeros(1, 1, CV_32F));
  EXPECT_TRUE(tester.shows(1, 1, {LOWEST}));
  tester.set(*data, cv::Mat());
  EXPECT_TRUE(tester.shows("Matrix is empty."));
}

TEST(ImagePlotTest, waitsForCamerasThatBeginLater)
{
  Tester tester;
  const auto data = boost::make_shared<MatData>();
  tester.plot.plot(data, "camera");
  ASSERT_TRUE(Tester::waitWithEvents([&, ticks = 0]() mutable { return ++ticks > 200; }));
  EXPECT_TRUE(tester.shows("no image loaded"));
  data->lockForWrite();
  data->setAnnotation(ColorSpace::gray());
  data->unlock();
  tester.set(*data, rowOf<uchar>({0, 9}));
  EXPECT_TRUE(tester.shows(1, 2, {"#000000", "#ffffff"}));
  EXPECT_EQ(tester.plot.width(), tester.display().width()) << "The legend is for numbers only.";
}

TEST(ImagePlotTest, takesTheRangeThatDataAsksFor)
{
  Tester tester;
  const auto data = boost::make_shared<MatData>(rowOf<float>({-1, 0, 1, 1.5}));
  data->setAnnotation(boost::make_shared<annotation::ValueRangeHint>(0, 1));
  tester.plot.plot(data, "hinted");
  EXPECT_TRUE(tester.shows(1, 4, {"#ffffff", LOWEST, HIGHEST, "#ffffff"}));
  tester.plot.plot(boost::make_shared<MatData>(rowOf<float>({-1, 4})), "not hinted");
  EXPECT_TRUE(tester.shows(1, 2, {LOWEST, HIGHEST}));
  tester.plot.setLimits(0, 4);
  EXPECT_TRUE(tester.shows(1, 2, {"#ffffff", HIGHEST}));
}

TEST(ImagePlotTest, tellsTheValueUnderTheMouse)
{
  Tester tester;
  const cv::Mat matrix = (cv::Mat_<float>(2, 3) << 0, 1, 2, 3, 4, 5.25);
  tester.plot.plot(boost::make_shared<MatData>(matrix), "numbers");
  ASSERT_TRUE(Tester::waitWithEvents([&] { return tester.colorsOf(2, 3).last() == HIGHEST; }));
  EXPECT_EQ("x, y = 2, 1<br />value: 5.25", tester.click(1.9, 2.9, 2, 3));
  EXPECT_EQ("", tester.click(1, -0.1, 2, 3));

  const auto picture = boost::make_shared<MatData>(rowOf<cv::Vec3b>({{1, 2, 3}}));
  picture->setAnnotation(ColorSpace::bgr());
  tester.plot.plot(picture, "picture");
  ASSERT_TRUE(tester.shows(1, 1, {"#030201"}));
  EXPECT_EQ("x, y = 0, 0<br />value: 1, 2, 3 (BGR)", tester.click(0.5, 0.5, 1, 1));
}

namespace
{
void chooseInMenu(QWidget& plot, const QString& text)
{
  QContextMenuEvent event(QContextMenuEvent::Mouse, QPoint(9, 9));
  QApplication::sendEvent(&plot, &event);
  auto* const menu = plot.findChild<QMenu*>();
  for (QAction* const action : menu->findChildren<QAction*>())
    if (action->text() == text)
      action->trigger();
  delete menu;
}

/// Chooses a file in the dialog.
void save(QWidget& plot, const QString& file)
{
  chooseInMenu(plot, "save image ...");
  auto* const dialog = plot.findChild<QFileDialog*>();
  QApplication::processEvents();
  dialog->findChild<QLineEdit*>()->setText(file);
  static_cast<QDialog*>(dialog)->accept();
  delete dialog;
}
}

TEST(ImagePlotTest, savesPicturesInTheChosenColours)
{
  Tester tester;
  tester.plot.plot(boost::make_shared<MatData>(rowOf<float>({0, 1})), "numbers");
  chooseInMenu(tester.plot, "Inverse grayscale Gradient");
  ASSERT_TRUE(tester.shows(1, 2, {"#ffffff", "#000000"}));
  const QTemporaryDir folder;
  save(tester.plot, folder.filePath("picture"));
  const QImage saved(folder.filePath("picture.png"));
  ASSERT_EQ(QSize(2, 1), saved.size());
  EXPECT_EQ(QColor(Qt::white), saved.pixelColor(0, 0));

  const LogRecorder log;
  save(tester.plot, folder.filePath("picture.unknown"));
  EXPECT_EQ(1, log.errors().size());
  EXPECT_TRUE(tester.find<QMessageBox>());
}
