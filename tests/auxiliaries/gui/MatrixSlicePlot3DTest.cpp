/*
 * Plots a small matrix with three dimensions and compares what appears on the screen with grids of
 * element numbers. shows() turns such a grid into colors with the jet gradient, and PictureTester
 * waits until the plot shows them. Key presses change how many slices lie side by side, and the
 * menu changes the dimension along which the matrix is cut.
 */
#include "auxiliaries/gui/MatrixSlicePlot3D.h"

#include "auxiliaries/ColorGradient.h"
#include "tests/auxiliaries/gui/PictureTester.h"

using namespace lirka::aux;

namespace
{
constexpr int W = -1; // white: a line or no slice

/// The elements of a 2 x 2 x 3 matrix count from 0 to 11 along the last dimension first.
boost::shared_ptr<MatData> countingMatrix()
{
  const auto data = boost::make_shared<MatData>(cv::Mat(3, std::vector<int>{2, 2, 3}.data(), CV_32F));
  std::iota(data->getData().begin<float>(), data->getData().end<float>(), 0);
  return data;
}

testing::AssertionResult shows(PictureTester& tester, const cv::Mat1i& elements)
{
  QStringList colors;
  // The limits stay 0 and 11 whatever the grid holds, so a number has the same color in each
  // picture, and -1 lies below them.
  const cv::Mat3b picture = ColorGradient::getDefaultPlotColorJet()->applyTo(elements, true, 0, 11);
  // OpenCV keeps blue first, QColor takes red first.
  for (const cv::Vec3b& pixel : picture)
    colors << QColor(pixel[2], pixel[1], pixel[0]).name();
  return tester.shows(elements.rows, elements.cols, colors);
}

void press(QWidget& plot, Qt::Key key)
{
  QKeyEvent event(QEvent::KeyPress, key, Qt::NoModifier);
  QApplication::sendEvent(&plot, &event);
}
}

TEST(MatrixSlicePlot3DTest, laysSlicesBesideEachOther)
{
  gui::MatrixSlicePlot3D plot;
  PictureTester tester(plot);
  plot.plot(countingMatrix(), "cube");
  // Element (i, j, k) is 6i + 3j + k, so the slice with k = 0 holds 0, 3, 6 and 9. Two slices of
  // width 2 and a line between them make 5 columns.
  EXPECT_TRUE(shows(tester, (cv::Mat1i(5, 5) << 0, 3, W, 1, 4, //
                             6, 9, W, 7, 10,                   //
                             W, W, W, W, W,                    //
                             2, 5, W, W, W,                    //
                             8, 11, W, W, W)));
  EXPECT_EQ("index = (1, 1, 2)<br />value = 11", tester.click(4.5, 1.5, 5, 5));
  EXPECT_EQ("", tester.click(4.5, 3.5, 5, 5)) << "where a fourth slice would be";
  EXPECT_EQ("", tester.click(0.5, 6.5, 5, 5)) << "beside the picture";

  for (int i = 0; i < 2; ++i)
    press(plot, Qt::Key_Plus); // once more than there are slices
  EXPECT_TRUE(shows(tester, (cv::Mat1i(2, 8) << 0, 3, W, 1, 4, W, 2, 5, 6, 9, W, 7, 10, W, 8, 11)));
  tester.chooseInMenu("along 0");
  // Two slices of 2 x 3 side by side: 3 + 1 + 3 = 7 columns.
  EXPECT_TRUE(shows(tester, (cv::Mat1i(2, 7) << 0, 1, 2, W, 6, 7, 8, 3, 4, 5, W, 9, 10, 11)));
  tester.chooseInMenu("along 1");
  EXPECT_TRUE(shows(tester, (cv::Mat1i(2, 7) << 0, 1, 2, W, 3, 4, 5, 6, 7, 8, W, 9, 10, 11)));
  for (int i = 0; i < 2; ++i)
    press(plot, Qt::Key_Minus);
  EXPECT_TRUE(shows(tester, (cv::Mat1i(5, 3) << 0, 1, 2, 6, 7, 8, W, W, W, 3, 4, 5, 9, 10, 11)));
  EXPECT_EQ("index = (1, 1, 0)<br />value = 9", tester.click(4.5, 0.5, 5, 3));
}

TEST(MatrixSlicePlot3DTest, asksForAnotherPlotWhenItsDataBecomesFlat)
{
  // On the heap, since the slot below deletes it while its signal is still being sent.
  auto* const plot = new gui::MatrixSlicePlot3D;
  PictureTester tester(*plot);
  EXPECT_THROW(plot->plot(boost::make_shared<MatData>(cv::Mat::zeros(2, 2, CV_32F)), "flat"), gui::InvalidPlotData);
  const auto data = countingMatrix();
  plot->plot(data, "cube");
  int requests = 0;
  QObject::connect(plot, &gui::PlotInterface::dataChanged, [&] {
    ++requests;
    delete plot;
  });
  tester.set(*data, cv::Mat());
  EXPECT_TRUE(tester.shows("Matrix is empty."));
  // Counted after the text has appeared, when the plot has dealt with the empty matrix.
  EXPECT_EQ(0, requests);
  tester.set(*data, cv::Mat::zeros(2, 2, CV_32F));
  EXPECT_TRUE(waitWithEvents([&] { return requests == 1; }));
}
