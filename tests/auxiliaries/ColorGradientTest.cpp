/*
 * Checks how a color gradient mixes its stops and how it turns matrices of numbers into images.
 * The gray gradient serves as a measure, because the level of a pixel tells which entry of the
 * color table was used. Further tests cover odd stops, values out of range and the list of
 * standard gradients.
 */
#include "auxiliaries/ColorGradient.h"

#include "auxiliaries/Exceptions.h"

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;

namespace
{
/// A gradient whose table entries tell their index: i for 0 to 255.
boost::shared_ptr<ColorGradient> gray() { return ColorGradient::getPlotGrayColorJet(); }

// Copies the values, since the matrix would otherwise point into a vector that is soon gone. The
// column becomes a row with one channel.
template<class T> cv::Mat rowOf(const std::vector<T>& values) { return cv::Mat(values, true).reshape(1, 1); }
}

TEST(ColorGradient, mixesNeighbouringStops)
{
  ColorGradient gradient;
  EXPECT_TRUE(gradient.empty());
  EXPECT_EQ(QColor(Qt::black), gradient.getColor(0.5));
  gradient.setStop(0, QColor(0, 0, 0, 100));
  gradient.setStop(1, Qt::red);
  // Replaces the red stop at the same location, so two stops remain.
  gradient.setStop(1, QColor(255, 200, 100, 100));
  EXPECT_EQ(2u, gradient.getStops().size());
  EXPECT_EQ(QColor(0, 0, 0, 100), gradient.getColor(-1));
  // Halfway between 0 and 255 is 127.5, which is cut to 127. Mixed colors are opaque although both
  // stops have alpha 100; that also holds at location 1, while beyond the ends the stop itself
  // comes back with its alpha.
  EXPECT_EQ(QColor(127, 100, 50), gradient.getColor(0.5));
  EXPECT_EQ(QColor(255, 200, 100), gradient.getColor(1));
  EXPECT_EQ(QColor(255, 200, 100, 100), gradient.getColor(2));
}

TEST(ColorGradient, takesStopsOutsideItsRangeUnderProtest)
{
  ColorGradient gradient;
  testing::internal::CaptureStderr();
  gradient.setStop(1.5, Qt::red);
  // Position 0 means that the output begins with the message. The assertion does not throw, and
  // the stop is kept.
  EXPECT_EQ(0u, testing::internal::GetCapturedStderr().find("Non-critical assertion failed: location <= 1.0\n"));
  EXPECT_EQ(1u, gradient.getStops().count(1.5));
}

TEST(ColorGradient, coloursMatricesOfAllNumbers)
{
  struct Row
  {
    cv::Mat matrix;
    double minimum, maximum;
    std::vector<int> indices;
  };
  // Values so far out fit no integer index, so they must be limited before the conversion.
  const float huge = std::numeric_limits<float>::max();
  // The range is spread over 256 entries: 5 between 0 and 10 gives entry 128, and 200 is held at
  // 255. If minimum and maximum are equal, entry 0 is taken.
  const std::vector<Row> rows = {
    {rowOf<float>({0, 1, 0.5, -1, 2, -huge, huge}), 0, 1, {0, 255, 128, 0, 255, 0, 255}},
    {rowOf<double>({1000000, 1000000.5, 1000001}), 1000000, 1000001, {0, 128, 255}},
    {rowOf<signed char>({-128, 0, 127}), -128, 127, {0, 128, 255}},
    {rowOf<unsigned char>({0, 5, 10, 200}), 0, 10, {0, 128, 255, 255}},
    {rowOf<unsigned short>({0, 32768, 65535}), 0, 65535, {0, 128, 255}},
    {rowOf<int>({std::numeric_limits<int>::min(), 0, 2}), 0, 2, {0, 0, 255}},
    {rowOf<float>({3, 3}), 3, 3, {0, 0}},
  };
  for (const Row& row : rows)
  {
    const cv::Mat image = gray()->applyTo(row.matrix, false, row.minimum, row.maximum);
    ASSERT_EQ(CV_8UC3, image.type());
    for (int i = 0; i < row.matrix.cols; ++i)
    {
      // Entry i of the table is the color at i / 256. Red is enough, as gray has equal parts.
      const int level = gray()->getColor(row.indices[i] / 256.0).red();
      EXPECT_EQ(cv::Vec3b::all(level), image.at<cv::Vec3b>(i)) << row.matrix << " at " << i;
    }
  }
}

TEST(ColorGradient, writesBlueFirstAndMarksValuesOutOfRange)
{
  // The first row holds -0.1 and 0, the second 1 and 1.1, so only the corners (0, 0) and (1, 1)
  // are out of range and become white.
  const cv::Mat matrix = (cv::Mat_<float>(2, 2) << -0.1, 0, 1, 1.1);
  const cv::Mat image = ColorGradient::getDefaultPlotColorJet()->applyTo(matrix, true, 0, 1);
  EXPECT_EQ(cv::Vec3b(128, 0, 0), image.at<cv::Vec3b>(0, 1));
  EXPECT_EQ(0, image.at<cv::Vec3b>(1, 0)[0]);
  EXPECT_LT(127, image.at<cv::Vec3b>(1, 0)[2]);
  EXPECT_EQ(cv::Vec3b::all(255), image.at<cv::Vec3b>(0, 0));
  EXPECT_EQ(cv::Vec3b::all(255), image.at<cv::Vec3b>(1, 1));

  // NaN becomes white even if values out of range are not marked.
  const cv::Mat nothing = gray()->applyTo(cv::Mat1f(3, 50, std::nanf("")), false, 0, 1);
  EXPECT_EQ(0, cv::norm(nothing, cv::Mat3b(nothing.size(), cv::Vec3b::all(255))));

  EXPECT_THROW(gray()->applyTo(cv::Mat(1, 1, CV_32FC2), false, 0, 1), FailedAssertionException);
  EXPECT_THROW(ColorGradient().applyTo(matrix, false, 0, 1), std::out_of_range);
}

TEST(ColorGradient, offersStandardGradients)
{
  const EnumBase& table = ColorGradient::StandardGradients::type();
  // Compares pointers, so the getters have to return the same object on each call.
  EXPECT_EQ(gray(), ColorGradient::getStandardGradient(table.get("Gray")));
  EXPECT_EQ(ColorGradient::getPlotInverseGrayColorJet(), ColorGradient::getStandardGradient(table.get(2)));
  for (unsigned int id : {0, 3})
    EXPECT_EQ(ColorGradient::getDefaultPlotColorJet(), ColorGradient::getStandardGradient(table.get(id)));
}
