// Steps of robots that need no robot: where to turn, to look and to move.
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "tests/processing/StepRow.h"

using namespace lirka;
using namespace lirka::test;

namespace
{
const float PI = CV_PI;

// The fill value is a float, so whole numbers such as number(0) still give a 1 x 1 matrix of
// CV_32F.
cv::Mat number(float value) { return cv::Mat(1, 1, CV_32F, value); }
}

TEST(VehicleObstacleAvoidanceForceLet, turnsAwayFromObstacles)
{
  // The sign follows the difference of the first two inputs: 0.1 - 0 gives a positive result and
  // equal angles give 0. The third row crosses the wrap of angles: 3.1 - (-3.1) is 6.2, which less
  // 2 pi is about -0.083, so a negative result is expected.
  expectRows(
    "lirka.processing.steps.VehicleObstacleAvoidanceForceLet",
    {{"beside it", "{}", {number(0.1f), number(0), number(1)}, number(0.0357329f), 1e-6},
     {"towards it", "{}", {number(2), number(2), number(1)}, number(0), 1e-6},
     {"on the other side of a half turn", "{}", {number(3.1f), number(-3.1f), number(1)}, number(-0.0299922f), 1e-6},
     {"with other constants",
      "{}",
      {number(0.1f), number(0), number(1), number(2), number(0.5f)},
      number(0.0262908f),
      1e-6}});
}

TEST(VehicleObstacleAvoidanceForceLet, takesConstantsFromItsInputs)
{
  StepTester step("lirka.processing.steps.VehicleObstacleAvoidanceForceLet");
  step.input("input", number(0.1f)).input("obstacle angle (psi)", number(0)).input("obstacle distance (d)", number(1));
  // Reads the output anew on each call, so that the checks below see the effect of the change just
  // before them.
  const auto result = [&] { return step.output("result").at<float>(0); };
  const auto strength = step->getParameterAs<aux::DoubleParameter>("maximal strength (beta_1)");
  // Taken with the default strength. The result is proportional to the strength, and the factors 2
  // and 3 below hold only while that default is 1.
  const float usual = result();
  strength->setValue(2);
  EXPECT_FLOAT_EQ(result(), 2 * usual);
  // A connected input overrides the parameter and locks it. The value 2 set before is kept
  // meanwhile and counts again after the disconnection.
  step.input("maximal strength (beta_1; optional)", number(3));
  EXPECT_FLOAT_EQ(result(), 3 * usual);
  EXPECT_TRUE(strength->isConstant());
  step.disconnect("maximal strength (beta_1; optional)");
  EXPECT_FLOAT_EQ(result(), 2 * usual);
  EXPECT_FALSE(strength->isConstant());
}

TEST(AnglesOnPlane, findsTheAngleAndTheOtherDirection)
{
  struct Row
  {
    cv::Mat a, b;
    float angle;
    cv::Mat orthogonal;
  };
  // Expected where a and b span no plane: if they are parallel, opposite, or if a has no length.
  const cv::Mat replacement = column({1e-4f, 1e-4f, 1e-4f});
  // The second output has length 1, lies in the plane of both vectors and points away from b: for
  // a = (1, 0, 0) and b = (1, 1, 0) it is (0, -1, 0). It takes the shape of a, as the third row
  // shows with a column and a row. The lengths 3 and 2 there change nothing. Without a length the
  // angle is NaN, which the comparison has to accept as equal to NaN.
  const std::vector<Row> rows = {
    {column({1, 0, 0}), column({0, 1, 0}), PI / 2, column({0, -1, 0})},
    {row({1, 0, 0}), row({1, 1, 0}), PI / 4, row({0, -1, 0})},
    {column({3, 0, 0}), row({0, 0, -2}), PI / 2, column({0, 0, 1})},
    {column({0.1f, 0.2f, 0.3f}), column({0.3f, 0.6f, 0.9f}), 0, replacement}, // whose quotient is rounded to above 1
    {column({1, 0, 0}), column({-2, 0, 0}), PI, replacement},
    {column({0, 0, 0}), column({0, 1, 0}), NAN, replacement},
  };
  for (const auto& [a, b, angle, orthogonal] : rows)
  {
    StepTester step("lirka.processing.steps.AnglesOnPlane");
    step.input("vector a", a).input("vector b", b);
    EXPECT_TRUE(equalMatrices(number(angle), step.output("angle a-b"), 1e-3)) << a << b;
    EXPECT_TRUE(equalMatrices(orthogonal, step.output("vector orthogonal to a"), 1e-6)) << a << b;
  }
}

TEST(AnglesOnPlane, takesVectorsInSpaceOnly)
{
  StepTester step("lirka.processing.steps.AnglesOnPlane");
  // The first has the right shape but holds doubles; the others have a wrong number of entries.
  // The inner casts turn the expressions of cv::Mat::ones into matrices, as the elements of the
  // list need one type.
  for (const cv::Mat& wrong : {cv::Mat(cv::Mat::ones(3, 1, CV_64F)), number(1), column({1, 2, 3, 4}),
                               cv::Mat(cv::Mat::ones(3, 3, CV_32F)), cv::Mat()})
    EXPECT_EQ(step.input("vector a", wrong)->getInputValidity("vector a"), proc::DataSlot::VALIDITY_ERROR) << wrong;
}

TEST(CoordinateToCameraAngles, letsTheCameraLookAtThePoint)
{
  // A camera 0.1 m off the joint needs a correction of asin(0.1 / distance): 5.7392 degrees at 1
  // m, and -45 + 4.0548 = -40.9452 for the point above, at a distance of 1.4142 m. Upwards is
  // negative. A point at 0.05 m is nearer than the lever is long, so the tilt is NaN while the pan
  // stays defined. Missing entries of a short translation list count as 0.
  const char* const onLever = R"json({"cam distance to tiltjoint (m)": "0.1"})json";
  expectRows("lirka.processing.CoordinateToCameraAngles",
             {{"ahead", onLever, {column({1, 0, 0})}, column({5.7392f, 0}), 1e-4},
              {"aside", onLever, {column({1, 1, 0})}, column({4.0548f, 45}), 1e-4},
              {"above", onLever, {column({1, 0, 1})}, column({-40.9452f, 0}), 1e-4},
              {"from a raised joint",
               R"json({"cam distance to tiltjoint (m)": "0.1",
                   "camera joint translation (depth, horizontal, height in meter)": ["0", "0", "0.5"]})json",
               {column({2, 0, 1.5f})},
               column({-24.0019f, 0}),
               1e-4},
              {"without a lever", "{}", {column({1, 0, 1})}, column({-45, 0}), 1e-4},
              {"too near", onLever, {column({0.05f, 0, 0})}, column({NAN, 0})},
              {"with a short list in the file",
               R"json({"camera joint translation (depth, horizontal, height in meter)": ["1"]})json",
               {column({2, 1, 0})},
               column({0, 45}),
               1e-4}});
}

TEST(CoordinateToCameraAngles, followsACameraThatIsMounted)
{
  StepTester step("lirka.processing.CoordinateToCameraAngles");
  step.input("3D allocentric coordinates (m)", column({1, 0, 1}));
  // The joint moves after the point has arrived. Both are then at height 1, so the tilt is 0 and
  // not the -45 of a joint at the origin.
  step->getParameterAs<aux::DoubleVectorParameter>("camera joint translation (depth, horizontal, height in meter)")
    ->setValue({0, 0, 1}, true);
  EXPECT_TRUE(equalMatrices(column({0, 0}), step.output("output angles (tilt,pan) in deg"), 1e-4));
}

TEST(Nullspace, findsWhatMovesNothing)
{
  // The result is a square matrix with as many rows as the jacobian has columns. It keeps the
  // directions that the jacobian maps to zero: everything for a zero jacobian, nothing for an
  // invertible one.
  expectRows("lirka.processing.Nullspace",
             {{"one joint of two", "{}", {row({1, 0})}, cv::Mat_<float>({2, 2}, {0, 0, 0, 1}), 1e-6},
              {"all of them", "{}", {cv::Mat::zeros(3, 4, CV_32F)}, cv::Mat::eye(4, 4, CV_32F)},
              {"none", "{}", {cv::Mat_<float>({2, 2}, {1, 2, 3, 4})}, cv::Mat::zeros(2, 2, CV_32F), 1e-5}});

  // The fixed seed gives the same jacobian in each run.
  cv::RNG random(7);
  cv::Mat jacobian(3, 7, CV_32F);
  random.fill(jacobian, cv::RNG::UNIFORM, -1, 1);
  jacobian.row(2) = jacobian.row(0) + jacobian.row(1); // as of an arm that is stretched out
  StepTester step("lirka.processing.Nullspace");
  const cv::Mat nullspace = step.input("jacobian", jacobian).output("nullspace");
  // The third row depends on the first two, so the rank is 2 and 7 - 2 = 5 directions remain. The
  // trace of a projection is the number of these directions; projecting twice must equal
  // projecting once.
  EXPECT_NEAR(cv::trace(nullspace)[0], 5, 1e-4);
  EXPECT_LT(cv::norm(nullspace * nullspace - nullspace), 1e-5);
  EXPECT_LT(cv::norm(jacobian * nullspace), 1e-5);
}

TEST(Nullspace, splitsAVector)
{
  StepTester step("lirka.processing.Nullspace");
  step.input("jacobian", row({1, 0})).input("vector", column({3, 4}));
  EXPECT_TRUE(equalMatrices(column({0, 4}), step.output("projected vector"), 1e-5));
  EXPECT_TRUE(equalMatrices(column({3, 0}), step.output("orthogonal vector"), 1e-5));
  // The two parts add up to the vector (3, 4). Without a vector they become empty, while the null
  // space needs the jacobian only and stays.
  step.disconnect("vector");
  EXPECT_TRUE(step.output("projected vector").empty());
  EXPECT_TRUE(step.output("orthogonal vector").empty());
  EXPECT_FALSE(step.output("nullspace").empty());
}
