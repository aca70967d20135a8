/*
 * Checks a step that reads a vector of activations as places between two limits and moves its rate
 * towards their center of mass. `activationAt` builds the vectors, and the tester sets the upper
 * limit to 10, so that place and rate are the same number by default. The buffer "fix point" holds
 * the goal and the output holds the rate on its way there. The tests also cover the circular mean,
 * jumping, NaN, and limits or time scales at their edges.
 */
#include "dynamics/steps/SpaceToRateCode.h"

#include "tests/processing/StepTester.h"

using namespace lirka;
using proc::Triggerable;
using test::StepTester;

namespace
{
/// Eleven places from 0 to 10.
cv::Mat activationAt(std::initializer_list<int> places, float activation = 1)
{
  cv::Mat matrix = cv::Mat::zeros(11, 1, CV_32F);
  for (const int place : places)
    matrix.at<float>(place) = activation;
  return matrix;
}

struct SpaceToRateCode : StepTester
{
  SpaceToRateCode() : StepTester("lirka.dynamics.SpaceToRateCode") { set("upperLimit", "10"); }

  float rate() const { return output("output").at<float>(0); }
  float fixPoint() const
  {
    return boost::dynamic_pointer_cast<const aux::MatData>((*this)->getBuffer("fix point"))->getData().at<float>(0);
  }
};
}

TEST(SpaceToRateCode, approachesTheCenterOfMass)
{
  const struct
  {
    cv::Mat input;
    double seconds;
    // The speed grows with the summed activation: in 0.01 s one place at 3 moves the rate by 0.3,
    // a tenth of the way, and an activation of 2 or two places move it by 0.6. A single step of
    // 0.15 s would overshoot to 4.5 but ends at 3. A negative activation has its center at 3, yet
    // the rate does not move.
    float rate;
  } rows[] = {
    {activationAt({3}), 0.01, 0.3f},    {activationAt({3}).t(), 0.01, 0.3f}, {activationAt({3}, 2), 0.01, 0.6f},
    {activationAt({2, 4}), 0.01, 0.6f}, {activationAt({3}), 0.15, 3},        {activationAt({3}), 0.3, 3},
    {activationAt({3}), 0, 0},          {activationAt({}), 0.01, 0},         {activationAt({3}, -1), 0.01, 0}};
  for (const auto& row : rows)
  {
    SpaceToRateCode code;
    code.input("input", row.input).advance(row.seconds);
    EXPECT_FLOAT_EQ(row.rate, code.rate()) << &row - rows;
    EXPECT_FLOAT_EQ(cv::countNonZero(row.input) ? 3 : 0, code.fixPoint()) << &row - rows;
  }
  SpaceToRateCode code;
  code.set("jump to fixed point", "true").input("input", activationAt({3})).advance(0.01);
  EXPECT_FLOAT_EQ(3, code.rate());
  code->callReset();
  EXPECT_EQ(0, code.rate());
  EXPECT_EQ(0, code.fixPoint());
}

TEST(SpaceToRateCode, canCloseTheIntervalToACircle)
{
  const struct
  {
    std::string lower, upper;
    std::initializer_list<int> places;
    double rate;
  } rows[] = {{"0", "10", {1, 9}, 0}, {"0", "10", {8}, 8},   {"-5", "5", {1, 9}, 5}, {"-5", "5", {2}, -3},
              {"-5", "5", {7, 9}, 3}, {"-10", "0", {4}, -6}, {"5", "-5", {2}, 3},    {"1", "11", {9}, 10}};
  for (const auto& row : rows)
  {
    SpaceToRateCode code;
    code.set("use cyclic mean", "true").set("jump to fixed point", "true");
    code.set("lowerLimit", row.lower).set("upperLimit", row.upper);
    code.input("input", activationAt(row.places)).advance(0.01);
    // Rates that differ by 10 are the same point of the circle, so -5 passes for 5. Places 1 and 9
    // meet at the ends, where a plain mean would give the middle.
    EXPECT_NEAR(0, std::remainder(code.rate() - row.rate, 10), 0.1) << &row - rows << ": " << code.rate();
  }
}

TEST(SpaceToRateCode, showsTheOnlyPlaceBetweenEqualLimits)
{
  SpaceToRateCode code;
  code.set("use cyclic mean", "true").input("input", activationAt({3})).advance(0.1);
  // The limits are now both 0, so every place means 0 and the circle has no length. The rate still
  // glides there: 0.05 s cover half the way from 3.
  code.set("upperLimit", "0").advance(0.05);
  EXPECT_NEAR(1.5, code.rate(), 0.01) << "half the way there";
  code.advance(0.1);
  EXPECT_EQ(0, code.rate());
}

TEST(SpaceToRateCode, takesTheShorterWayRoundACircle)
{
  for (const auto& [lower, upper] : {std::pair(0, 10), std::pair(5, -5)})
  {
    SpaceToRateCode code;
    code.set("use cyclic mean", "true").set("lowerLimit", std::to_string(lower));
    code.set("upperLimit", std::to_string(upper));
    const auto placeAfter = [&](int target, double seconds) {
      code.input("input", activationAt({target})).advance(seconds);
      // Converts the rate back to a place from 0 to 10, so that the same numbers hold for limits
      // that run downwards.
      return (code.rate() - lower) / (upper - lower) * 10;
    };
    EXPECT_NEAR(9, placeAfter(9, 0.1), 0.1);
    // From 9 to 2 it is 3 forwards across the end but 7 backwards. Half of the 3 leads to 10.5,
    // which is 0.5.
    EXPECT_NEAR(0.5, placeAfter(2, 0.05), 0.1) << "from " << lower << " to " << upper; // half the way
    // From 0.5 back to 9 it is 1.5 across the end, and half of it leads to -0.25, which is 9.75.
    EXPECT_NEAR(9.75, placeAfter(9, 0.05), 0.1) << "from " << lower << " to " << upper;
  }
}

TEST(SpaceToRateCode, tellsOnRequestThatThereIsNoPeak)
{
  SpaceToRateCode code;
  code.set("NaN if no peak", "true").set("jump to fixed point", "true");
  code.input("input", activationAt({})).advance(0.01);
  EXPECT_TRUE(std::isnan(code.rate()) && std::isnan(code.fixPoint()));
  // The rate must not stay NaN once there is a peak again; it approaches 3 as if it came from 0.
  code.set("jump to fixed point", "false").input("input", activationAt({3})).advance(0.01);
  EXPECT_FLOAT_EQ(0.3f, code.rate());
}

TEST(SpaceToRateCode, arrivesAtOnceWithAStoredTimeScaleOfZero)
{
  SpaceToRateCode code;
  // The time scale divides the elapsed time elsewhere, so a zero needs to mean a jump to the goal.
  code.set("tau", "0 s").input("input", activationAt({3})).advance(0.01);
  EXPECT_FLOAT_EQ(3, code.rate());
}

TEST(SpaceToRateCode, readsVectorsOfFloatsOnly)
{
  // A single place, a square that is neither row nor column, and doubles.
  for (const cv::Mat& input : {cv::Mat(cv::Mat::ones(1, 1, CV_32F)), cv::Mat(cv::Mat::ones(2, 2, CV_32F)),
                               cv::Mat(cv::Mat::ones(5, 1, CV_64F))})
  {
    SpaceToRateCode code;
    code.input("input", input).advance(0.01);
    EXPECT_EQ(Triggerable::STATE_BLOCKED, code->getState()) << input;
  }
}
