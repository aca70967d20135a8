// Steps that clamp, mask and multiply matrices.
#include "tests/LogRecorder.h"
#include "tests/processing/StepRow.h"

using namespace lirka;
using namespace lirka::test;

namespace
{
// NaN is unequal even to itself, so rows that expect it depend on a comparison that takes two NaN
// as equal.
constexpr float NONE = std::numeric_limits<float>::quiet_NaN();

// The flag makes the matrix copy the entries. Without it the matrix would point into a vector that
// is gone once the caller's expression ends.
cv::Mat bytes(const std::vector<uchar>& entries) { return cv::Mat(entries, true); }
cv::Mat doubles(const std::vector<double>& entries) { return cv::Mat(entries, true); }
}

TEST(Clamp, limitsOrReplacesWhatLiesBeyondItsLimits)
{
  const cv::Mat input = column({-0.5, 0, 0.5, 1, 1.5, NONE});
  const cv::Mat tensor = numbered({2, 3, 4});
  // The lower limit is handled before the upper one: -0.5 is replaced by 5, which the upper limit
  // then cuts to 1. With bytes, the replacement -1 saturates to 0, and 101 exceeds 100.7 and
  // becomes 100, not the nearest number 101. NaN passes through in all the rows that contain it.
  expectRows(
    "lirka.processing.steps.Clamp",
    {{"both limits", "{}", {input}, column({0, 0, 0.5, 1, 1, NONE})},
     {"replacements",
      R"({ "replace lower limit": "true", "replace upper limit": "true", "lower replacement": -7, "upper replacement": 9 })",
      {input},
      column({-7, 0, 0.5, 1, 9, NONE})},
     {"a replacement above the upper limit",
      R"({ "replace lower limit": "true", "lower replacement": 5 })",
      {input},
      column({1, 0, 0.5, 1, 1, NONE})},
     {"neither limit", R"({ "apply lower limit": "false", "apply upper limit": "false" })", {input}, input},
     {"8-bit numbers",
      R"({ "lower limit": 2.5, "upper limit": 100.7, "replace lower limit": "true", "lower replacement": -1 })",
      {bytes({0, 3, 100, 101, 255})},
      bytes({0, 3, 100, 100, 100})},
     {"three dimensions", R"({ "lower limit": 0, "upper limit": 100 })", {tensor}, tensor}});
}

TEST(Clamp, letsUsersChangeOnlyWhatCounts)
{
  StepTester step("lirka.processing.steps.Clamp");
  const auto isConstant = [&](const char* name) { return step->getParameter(name)->isConstant(); };
  EXPECT_FALSE(isConstant("lower limit"));
  EXPECT_TRUE(isConstant("upper replacement"));
  // Switching a limit off locks its value, and switching a replacement on unlocks that one. So -1
  // passes, and 2 becomes the default replacement, 1.
  step.input("input", column({-1, 2})).set("apply lower limit", "false").set("replace upper limit", "true");
  EXPECT_TRUE(isConstant("lower limit"));
  EXPECT_FALSE(isConstant("upper replacement"));
  EXPECT_TRUE(equalMatrices(column({-1, 1}), step.output("thresholded input")));
}

TEST(Mask, keepsOrWeightsTheInput)
{
  cv::Mat colors, weighted;
  cv::merge(std::vector<cv::Mat>{column({2, 4}), column({6, 8}), column({1, 3})}, colors);
  cv::merge(std::vector<cv::Mat>{column({1, 4}), column({3, 8}), column({0.5, 3})}, weighted);
  const cv::Mat input = column({1.5, 2.5, NONE});
  // Masks of bytes, floats and integers only decide: 0.1F keeps 1.5 whole. Masks of doubles are
  // weights: 3 * 0.5 = 1.5. A masked NaN has to become 0, which a plain product would not give.
  // One weight applies to the three channels of its pixel: (2, 6, 1) * 0.5 = (1, 3, 0.5).
  expectRows("lirka.processing.Mask",
             {{"8-bit numbers", "{}", {input, bytes({1, 0, 0})}, column({1.5, 0, 0})},
              {"floats", "{}", {input, column({0.1F, 0, 0})}, column({1.5, 0, 0})},
              {"weights", "{}", {column({3, 5}), doubles({0.5, 2})}, column({1.5, 10})},
              {"integers", "{}", {column({1.5, 2.5}), numbered({2, 1}, CV_32S)}, column({0, 2.5})},
              {"weights of colours", "{}", {colors, doubles({0.5, 1})}, weighted}});
}

TEST(Mask, tellsOfTheShapeOfItsInputAtOnce)
{
  StepTester step("lirka.processing.Mask");
  step.input("input", numbered({3, 4}));
  // No mask is connected yet, but the output already has the size of the input, filled with zeros.
  EXPECT_TRUE(equalMatrices(cv::Mat(3, 4, CV_32F, cv::Scalar(0)), step.output("masked")));
  step.input("mask", cv::Mat(3, 5, CV_8U, cv::Scalar(1))).trigger();
  EXPECT_EQ(step->getInputValidity("mask"), proc::DataSlot::VALIDITY_ERROR);
}

TEST(ShiftedMultiplication, multipliesWithWhatLiesInEachDirection)
{
  const LogRecorder log;
  StepTester step("lirka.processing.steps.ShiftedMultiplication");
  EXPECT_EQ(3, step.output("output").dims) << "steps behind it are set up for a volume";
  step.set("shift distance", "1").set("orientation size", "4");
  step.input("toward signal", numbered({3, 3})).input("away signal", cv::Mat(3, 3, CV_32F, cv::Scalar(2)));
  const cv::Mat output = step.output("output");
  // Layer by layer, twice the toward signal one place to the right, below, to the left and above.
  // In layer 0 the first entry is 1 * 2 = 2. Where the neighbour lies outside the matrix, the
  // entry is 0.
  const std::vector<cv::Mat> layers{
    (cv::Mat_<float>(3, 3) << 2, 4, 0, 8, 10, 0, 14, 16, 0), (cv::Mat_<float>(3, 3) << 6, 8, 10, 12, 14, 16, 0, 0, 0),
    (cv::Mat_<float>(3, 3) << 0, 0, 2, 0, 6, 8, 0, 12, 14), (cv::Mat_<float>(3, 3) << 0, 0, 0, 0, 2, 4, 6, 8, 10)};
  cv::Mat expected;
  // Merging puts the four orientations of a place side by side, and the reshaping turns these
  // channels into the last dimension, as in the output.
  cv::merge(layers, expected);
  EXPECT_TRUE(equalMatrices(expected.reshape(1, std::vector<int>{3, 3, 4}), output));

  step.input("away signal", numbered({3, 4})).trigger();
  // The text contains the asserted expression itself, so renaming its variables in the step breaks
  // this check.
  EXPECT_NE(std::string::npos,
            step->getStateAnnotation().find("Assertion failed: size_x == away_data->getData().cols"));
}
