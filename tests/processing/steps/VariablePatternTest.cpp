/*
 * Runs the steps that draw a box or a Gaussian at a position given as input, and compares what
 * they draw with expected matrices. The box cases go through expectRows as settings, inputs and
 * result. The Gaussian cases keep one step and change its inputs and parameters between the
 * outputs they read.
 */
#include "tests/LogRecorder.h"
#include "tests/processing/StepRow.h"

using namespace lirka;
using namespace lirka::test;

namespace
{
constexpr float NONE = std::numeric_limits<float>::quiet_NaN();

/// Ones from the first to the last index of ten.
cv::Mat box(int first, int last)
{
  cv::Mat matrix(10, 1, CV_32F, cv::Scalar(0));
  // The end of a row range is exclusive, hence the + 1: box(3, 6) fills the four rows 3, 4, 5 and
  // 6.
  matrix.rowRange(first, last + 1) = 1;
  return matrix;
}
}

TEST(VariableBox, startsOrLiesAroundItsInput)
{
  struct Place
  {
    const char* isCentered;
    float position;
    int first, last;
  };
  // The box is 4 wide on 10 rows. Fractions are cut off, so 8.9 starts at row 8 and the end of the
  // matrix leaves rows 8 and 9. Positions outside, however far, still leave one row or more at the
  // nearer border. NaN counts as 0 here. A centred box starts half its width earlier: 5 - 2 = 3,
  // and 1 - 2 = -1, of which rows 0 to 2 remain.
  for (const auto& [isCentered, position, first, last] : std::vector<Place>{{"false", 3, 3, 6},
                                                                            {"false", 8.9F, 8, 9},
                                                                            {"false", 10, 9, 9},
                                                                            {"false", 1e30F, 9, 9},
                                                                            {"false", -1, 0, 2},
                                                                            {"false", -1e30F, 0, 0},
                                                                            {"false", NONE, 0, 3},
                                                                            {"true", 5, 3, 6},
                                                                            {"true", 1, 0, 2}})
  {
    const std::string settings =
      std::string(R"({ "dimensionality": 1, "sizes": [10], "widths": [4], "center at input": )") + isCentered + "}";
    expectRows("lirka.processing.steps.VariableBox",
               {{std::to_string(position).c_str(), settings.c_str(), {column({position})}, box(first, last)}});
  }
}

TEST(VariableBox, coversEachDimension)
{
  cv::Mat expected(std::vector<int>{4, 5, 6}, CV_32F, cv::Scalar(-1));
  // Widths of 2 from position (1, 2, 3) cover the indices 1 to 2, 2 to 3 and 3 to 4. Inside, the
  // amplitude replaces the reference level rather than being added to it: 7, not 6.
  expected({cv::Range(1, 3), cv::Range(2, 4), cv::Range(3, 5)}) = 7;
  const cv::Mat nothing(4, 5, CV_32F, cv::Scalar(-1));
  // The width 4294967295 is the largest 32-bit unsigned number, so 6 plus this width would wrap
  // around in 32 bits; the box must still reach from 6 to the last row. In the last case a single
  // NaN among the positions is enough to leave only the reference level.
  expectRows(
    "lirka.processing.steps.VariableBox",
    {{"three dimensions",
      R"({ "dimensionality": 3, "sizes": [4, 5, 6], "widths": [2, 2, 2], "amplitude": 7, "reference level": -1 })",
      {column({1, 2, 3})},
      expected},
     {"no end", R"({ "dimensionality": 1, "sizes": [10], "widths": [4294967295] })", {column({6})}, box(6, 9)},
     {"no position",
      R"({ "sizes": [4, 5], "reference level": -1, "no peak if NaN": "true" })",
      {column({1, NONE})},
      nothing}});
}

TEST(VariableGauss, liesAroundItsInput)
{
  StepTester step("lirka.processing.steps.VariableGauss");
  step.input("centers", column({25, 25.5}));
  const cv::Mat gauss = step.output("box");
  // The centre 25.5 lies midway between columns 25 and 26, so both have the same height.
  EXPECT_EQ(gauss.at<float>(25, 25), gauss.at<float>(25, 26));
  // Three rows off the centre the height has fallen to exp(-0.5), which puts the standard
  // deviation at 3.
  EXPECT_NEAR(std::exp(-0.5) * gauss.at<float>(25, 25), gauss.at<float>(28, 25), 1e-6);
  step.input("centers", column({25, NONE})).set("no peak if NaN", "true");
  EXPECT_TRUE(equalMatrices(cv::Mat(50, 50, CV_32F, cv::Scalar(0)), step.output("box")));
}

TEST(VariableGauss, needsAPositionForEachDimension)
{
  const LogRecorder log;
  StepTester step("lirka.processing.steps.VariableGauss");
  step.input("centers", column({5})).trigger();
  EXPECT_EQ(step->getState(), proc::Triggerable::STATE_FAULT);
  // The one position that was too few for two dimensions is enough for one, without a new input.
  step.set("dimensionality", "1");
  EXPECT_EQ(1, step.output("box").at<float>(5));
  step.set("dimensionality", "2").input("centers", column({5, 6}));
  EXPECT_EQ(1, step.output("box").at<float>(5, 6));
  step.disconnect("centers");
  EXPECT_TRUE(step.output("box").empty());
}
