/*
 * Checks the step that turns images into planes of angle over distance, and back. The tests draw a
 * small bright spot at a known offset from the middle of an image, let the step transform it, and
 * look for the spot's centre of mass in the result. Volumes are compared slice by slice with what
 * separate steps make of the single planes. Sizes are written as cv::Size and places as cv::Point,
 * so distances, the columns, come before angles, the rows.
 */
#include "auxiliaries/annotation/Dimensions.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

#include <opencv2/imgproc.hpp>

using namespace lirka;
using aux::annotation::Dimensions;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
const char* const TYPE = "transformation type";
const char* const DIRECTION = "transformation direction";

struct CoordinateTransformation : ::testing::Test
{
  std::string labels() const
  {
    const auto dimensions = tester->getOutput("result")->getAnnotation<Dimensions>();
    return dimensions->getLabel(0) + ", " + dimensions->getLabel(1);
  }
  cv::Size size() const { return tester.output("result").size(); }

  StepTester tester{"lirka.processing.steps.CoordinateTransformation"};
};

/// A bright spot, some elements away from the middle.
cv::Mat spot(int down, int right)
{
  // The middle is element (50, 50). A negative offset goes up or to the left.
  cv::Mat image = cv::Mat::zeros(100, 100, CV_32F);
  cv::circle(image, cv::Point(50 + right, 50 + down), 2, cv::Scalar(1), cv::FILLED);
  return image;
}

// Gives the centre of mass, rounded to whole elements, rather than the largest element. The sum
// m00 must not be zero, and there must be one spot only: one that lies across angle 0 would be
// split between the first and last rows, and its centre would fall in between.
cv::Point placeOfMaximum(const cv::Mat& matrix)
{
  const cv::Moments moments = cv::moments(matrix);
  return cv::Point(cvRound(moments.m10 / moments.m00), cvRound(moments.m01 / moments.m00));
}
}

TEST_F(CoordinateTransformation, findsAnglesAndDistances)
{
  EXPECT_EQ(cv::Size(35, 360), size()) << "a plane from the start, for which steps behind it are set up";
  EXPECT_EQ("angle, distance", labels());
  // Polar angles begin at the right and go up, logarithmic ones begin below and go to the right.
  const struct
  {
    const char* type;
    int down, right;
    // Distance first, then angle: a spot 20 above the middle is expected at column 20, row 90.
    cv::Point expected;
  } rows[] = {{"CartPolar", -20, 0, {20, 90}},
              {"CartPolar", 0, -30, {30, 180}},
              {"CartLogPolar", 0, 20, {30, 90}}, // 10 ln 20
              {"CartLogPolar", -20, 0, {30, 180}}};
  for (const auto& [type, down, right, expected] : rows)
  {
    tester.set(TYPE, type).input("input", spot(down, right));
    // The corners of the image are 50 * sqrt(2) = 70.7 away from the middle, which gives 70
    // columns, and each degree has its row.
    EXPECT_EQ(cv::Size(70, 360), size());
    EXPECT_EQ(expected, placeOfMaximum(tester.output("result"))) << type << " " << down << " " << right;
  }
}

TEST_F(CoordinateTransformation, findsTheWayBack)
{
  const cv::Mat image = spot(0, 20);
  // The spot was at (70, 50). The logarithmic way leads back to that place, the polar one to (50,
  // 70), which is 20 from the middle as well.
  for (const auto& [type, expected] :
       {std::pair("CartPolar", cv::Point(50, 70)), std::pair("CartLogPolar", cv::Point(70, 50))})
  {
    StepTester forward("lirka.processing.steps.CoordinateTransformation");
    forward.set(TYPE, type).input("input", image);
    tester.set(TYPE, type).set(DIRECTION, "Backward").set("rows size", "100").set("cols size", "100");
    tester.set("fill center", "true").input("input", forward.output("result"));
    EXPECT_EQ("y, x", labels());
    EXPECT_EQ(cv::Size(100, 100), size());
    cv::Mat bright;
    // Faint traces elsewhere would pull the centre of mass away from the spot, so only what
    // exceeds 0.5 counts.
    cv::threshold(tester.output("result"), bright, 0.5, 1, cv::THRESH_BINARY);
    // A limit of 1.5 admits a neighbour, even a diagonal one at 1.41, but not an offset of 2.
    EXPECT_LE(cv::norm(expected - placeOfMaximum(bright)), 1.5) << type << placeOfMaximum(bright);
  }
}

TEST_F(CoordinateTransformation, followsItsParameters)
{
  cv::Mat image;
  spot(0, 20).convertTo(image, CV_8U, 255);
  tester.input("input", image).set("samples per degree", "0.5").set("samples per distance", "2");
  // 70.7 * 2 gives 141 columns, and 360 * 0.5 gives 180 rows.
  EXPECT_EQ(cv::Size(141, 180), size());
  EXPECT_EQ(CV_8U, tester.output("result").type());
  const cv::Mat bytes = tester.output("result");
  image.convertTo(image, CV_32S);
  tester.input("input", image).output("result").convertTo(image, CV_8U);
  // Whole numbers of another type may be rounded otherwise, hence the tolerance of 1.
  EXPECT_TRUE(equalMatrices(bytes, image, 1)) << tester->getStateAnnotation();
  {
    const LogRecorder log;
    // 70.7 * 0.001 is less than one column, so there is no size to compute.
    tester.set("samples per distance", "0.001");
    EXPECT_EQ(Triggerable::STATE_FAULT, tester->getState());
    EXPECT_NE(std::string::npos, tester->getStateAnnotation().find("0 columns. Both must lie between 1 and 32766."));
  }
  tester.set("samples per distance", "1");
  EXPECT_EQ(cv::Size(70, 180), size());
}

TEST_F(CoordinateTransformation, transformsVolumesSliceBySlice)
{
  const std::vector<cv::Mat> planes = {spot(0, 20), spot(-20, 0), spot(10, 10)};
  const auto sliced = tester->getParameter("sliced dimension");
  for (int dimension = 0; dimension < 3; ++dimension)
  {
    std::vector<int> sizes = {100, 100};
    // For dimension 1 the volume becomes 100 x 3 x 100.
    sizes.insert(sizes.begin() + dimension, 3);
    cv::Mat volume(sizes, CV_32F);
    std::vector<cv::Range> slice(3, cv::Range::all());
    sizes[dimension] = 1;
    for (int i = 0; i < 3; ++i)
    {
      slice[dimension] = cv::Range(i, i + 1);
      cv::Mat part = volume(slice);
      // The plane's memory is viewed as a slice with one layer, such as 100 x 1 x 100. Its sizes
      // must equal those of the part: otherwise copyTo would allocate new memory for the part and
      // leave the volume unchanged.
      cv::Mat(sizes, CV_32F, planes[i].data).copyTo(part);
    }
    tester.input("input", volume).set("sliced dimension", std::to_string(dimension));
    EXPECT_FALSE(sliced->isConstant());
    for (int i = 0; i < 3; ++i)
    {
      slice[dimension] = cv::Range(i, i + 1);
      // A slice of a volume may lie scattered in memory. The clone is contiguous, so its data can
      // be read as a plane of 360 x 70 below.
      const cv::Mat part = tester.output("result")(slice).clone();
      StepTester single("lirka.processing.steps.CoordinateTransformation");
      single.input("input", planes[i]);
      EXPECT_TRUE(equalMatrices(single.output("result"), cv::Mat(360, 70, CV_32F, part.data)));
    }
  }
  const cv::Mat slicedAlongTheLast = tester.output("result");
  // The largest 32-bit number is beyond the three dimensions and must act like the last one, which
  // the loop has set before.
  tester.set("sliced dimension", "4294967295"); // as only files can hold it
  EXPECT_TRUE(equalMatrices(slicedAlongTheLast, tester.output("result")));
  tester.input("input", planes[0]);
  EXPECT_TRUE(sliced->isConstant());
}
