/*
 * Checks the steps that turn distance images into a head-centered map or an allocentric grid and
 * back again, for cameras that roll, tilt and pan. Most tests enter an image in which one pixel
 * has a distance, and findIn expects one non-zero entry in the result. Its place and value are
 * compared with geometry worked out by hand or with the pixel that went in. The round trips give
 * both directions the same pose and joint settings, since a difference between them would move the
 * point.
 */
#include "tests/LogRecorder.h"
#include "tests/processing/StepRow.h"

using namespace lirka;
using namespace lirka::test;

namespace
{
struct Pose
{
  float roll, tilt, pan; // in degrees
};

void turn(StepTester& camera, const Pose& pose)
{
  camera.input("camera roll (deg)", column({pose.roll}))
    .input("camera tilt (deg)", column({pose.tilt}))
    .input("camera pan (deg)", column({pose.pan}));
}

/// An image whose other pixels see nothing.
cv::Mat pixel(const cv::Point& place, float distance, int size = 100)
{
  cv::Mat image(size, size, CV_32F, cv::Scalar(std::nan("")));
  image.at<float>(place) = distance;
  return image;
}

struct Seen
{
  cv::Point place;
  double value;
};

/// The only thing in an image.
Seen findIn(const cv::Mat& image)
{
  Seen seen{{-1, -1}, 0};
  // Counts first, because the maximum alone would hide further entries.
  EXPECT_EQ(1, cv::countNonZero(image));
  cv::minMaxLoc(image, nullptr, &seen.value, nullptr, &seen.place);
  return seen;
}
}

TEST(HeadCenteredTransform, entersPointsByTheirDirectionFromTheHead)
{
  // Cells are column and row of a map with 2 degrees per column, 1 per row and the middle at 90.
  // In the first row the point is 1 m ahead and 0.097 m up: its distance is sqrt(1 + 0.0094) =
  // 1.00469 and its direction atan(0.097) = 5.5 degrees up, so 84.5 falls into row 84. With
  // distance 0 the point is the camera itself, straight above the joint, hence row 0. A pan of
  // 45.5 degrees gives 90 + 22.75, so column 112.
  struct Row
  {
    Pose pose;
    cv::Point pixel;
    float distance;
    cv::Point cell;
    double value;
  };
  // The camera sits 0.097 m above the joint. A pixel 25 columns or rows from the middle is 26.57 degrees aside.
  for (const auto& [pose, place, distance, cell, value] :
       std::vector<Row>{{{0, 0, 0}, {50, 50}, 1, {90, 84}, 1.00469},
                        {{0, 0, 0}, {50, 50}, 0, {90, 0}, 0.097},
                        {{0, 0, 45.5F}, {50, 50}, 1, {112, 84}, 1.00469},
                        {{0, 40, 0}, {50, 50}, 100, {90, 129}, 100},
                        {{0, 0, 0}, {75, 50}, 100, {103, 89}, 100},
                        {{0, 0, 0}, {50, 25}, 100, {90, 63}, 100.04},
                        {{90, 0, 0}, {75, 50}, 100, {89, 63}, 100}})
  {
    StepTester step("lirka.processing.HeadCenteredTransform");
    // A roll of 90 degrees turns the pixel on the right into one above the middle: 90 - 26.57
    // gives row 63 in the last row of the table.
    turn(step, pose);
    step.input("distance image", pixel(place, distance));
    const Seen seen = findIn(step.output("HeadCentered representation"));
    EXPECT_EQ(cell, seen.place) << pose.roll << " " << pose.tilt << " " << pose.pan << " " << place;
    EXPECT_NEAR(value, seen.value, 0.01 * value);
  }
}

TEST(InvHeadCenteredTransform, showsPointsWhereTheCameraSawThem)
{
  for (const Pose& pose : {Pose{0, 0, 0}, Pose{0, 30, -40}, Pose{20, -60, 100}})
    for (const char* distanceToJoint : {"0", "0.2", "-0.2"})
    {
      SCOPED_TRACE(std::string(distanceToJoint) + " " + std::to_string(pose.pan));
      StepTester toMap("lirka.processing.HeadCenteredTransform"), toImage("lirka.processing.InvHeadCenteredTransform");
      // The distance stays text, so that it can be put into the JSON before the closing brace.
      const std::string settings = R"json({ "output sizes": [1800, 1800], "cam distance to tiltjoint (m)": )json";
      toMap->readConfiguration(parse(settings + distanceToJoint + "}"));
      toImage->readConfiguration(parse(R"json({ "output sizes": [100, 100], "cam distance to tiltjoint (m)": )json"
                                       + std::string(distanceToJoint) + "}"));
      turn(toMap, pose);
      turn(toImage, pose);
      toMap.input("distance image", pixel({70, 35}, 2));
      toImage.input("Head-Centered Representation", toMap.output("HeadCentered representation"));
      const Seen seen = findIn(toImage.output("Cameracentric Output"));
      EXPECT_LE(cv::norm(seen.place - cv::Point(70, 35)), 1.5) << seen.place;
      // Pixel (70, 35) lies 20 columns and 15 rows from the middle, which is 0.4 and 0.3 of the
      // way ahead. The 2 m went in along the ray; what comes out is the part straight ahead, 2 /
      // sqrt(1.25) = 1.79.
      EXPECT_NEAR(2 / std::sqrt(1 + 0.4 * 0.4 + 0.3 * 0.3), seen.value, 0.02);
    }
}

TEST(DistanceImageCoordinateTransform, marksPlacesThatTheCameraFindsAgain)
{
  for (const Pose& pose : {Pose{0, 0, 0}, Pose{0, 30, -40}, Pose{20, -60, 100}})
  {
    SCOPED_TRACE(pose.pan);
    const char* settings =
      R"json({ "output translation (m)": [-0.9, -1.1, -0.8],
               "camera joint translation (depth, horizontal, height in meter)": [0.1, -0.1, 0.2] })json";
    StepTester toGrid("lirka.processing.DistanceImageCoordinateTransform"),
      toImage("lirka.processing.AllocentricToDistanceImage");
    toGrid->readConfiguration(parse(settings));
    toImage->readConfiguration(parse(settings));
    turn(toGrid, pose);
    turn(toImage, pose);
    toGrid.input("distance image", pixel({70, 35}, 0.9F));
    const cv::Mat grid = toGrid.output("allocentric representation");
    // The point is rounded to one marked cell, so the way back needs a few pixels of slack.
    EXPECT_EQ(1, cv::sum(grid.reshape(1, 1))[0]);
    toImage.input("allocentric representation", grid);
    const Seen seen = findIn(toImage.output("egocentric representation"));
    EXPECT_LE(cv::norm(seen.place - cv::Point(70, 35)), 3) << seen.place;
    EXPECT_NEAR(0.9 * std::sqrt(1 + 0.02 + 0.02), seen.value, 0.03); // The image holds distances ahead.
  }
}

TEST(AllocentricToDistanceImage, showsTheNearestOfWhatLiesAhead)
{
  // Cells at 0.1 must not show up. Of the three at 1, the one at index 50 lies 1 m ahead and
  // covers the one at 75 behind it, while the one at 0 gives no pixel of its own.
  cv::Mat grid(std::vector<int>{100, 100, 100}, CV_32F, cv::Scalar(0.1F));
  grid.at<float>(50, 0, 0) = grid.at<float>(75, 0, 0) = grid.at<float>(0, 0, 0) = 1;
  StepTester step("lirka.processing.AllocentricToDistanceImage");
  step.input("allocentric representation", grid);
  const Seen seen = findIn(step.output("egocentric representation"));
  EXPECT_EQ(cv::Point(50, 50), seen.place);
  EXPECT_FLOAT_EQ(1, static_cast<float>(seen.value));
  turn(step, {0, 0, 180});
  EXPECT_EQ(0, cv::countNonZero(step.output("egocentric representation")));
}

TEST(AllocentricToDistanceImage, refusesToRollAroundADistantJoint)
{
  const LogRecorder log;
  StepTester step("lirka.processing.AllocentricToDistanceImage");
  turn(step, {10, 0, 0});
  step.input("allocentric representation", cv::Mat(std::vector<int>{3, 3, 3}, CV_32F, cv::Scalar(1)));
  step.set("cam distance to tiltjoint (m)", "0.1");
  EXPECT_NE(std::string::npos, step->getStateAnnotation().find("Currently Rolling is only supported if the camera "
                                                               "rotated around its own center"));
  // The roll is still 10 degrees. With the camera on the joint it is allowed, so the fault has to
  // go without a new pose.
  step.set("cam distance to tiltjoint (m)", "0");
  EXPECT_NE(step->getState(), proc::Triggerable::STATE_FAULT);
}

TEST(CameraTransform, keepsItsOutputWhenItCannotHaveTheSizes)
{
  const LogRecorder log;
  StepTester step("lirka.processing.HeadCenteredTransform");
  const auto sizes = step->getParameterAs<aux::NumericVectorParameter<int>>("output sizes");
  sizes->setValue({20, 30}, true);
  // The parameter holds rows first and cv::Size the width first, so {20, 30} is 30 wide and 20
  // high.
  EXPECT_EQ(cv::Size(30, 20), step.output("HeadCentered representation").size());
  sizes->setValue({20, -1}, true);
  EXPECT_EQ(1, log.warnings().size());
  // After the refused sizes the step still gets an image and has to work on with the old output.
  step.input("distance image", pixel({50, 50}, 1));
  EXPECT_EQ(cv::Size(30, 20), step.output("HeadCentered representation").size());
}
