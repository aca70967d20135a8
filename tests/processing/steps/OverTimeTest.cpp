#include "tests/processing/StepTester.h"

using lirka::test::equalMatrices;
using lirka::test::StepTester;

TEST(OverTime, keepsTheHighestValuesUntilItIsResetOrItsInputChangesItsSize)
{
  cv::Mat_<float> input(2, 1, -1.F); // The step reads it again each time.
  StepTester step("lirka.processing.steps.OverTime");
  step.input("input", input);
  const auto expectAfter = [&](float first, float second, const cv::Mat& expected) {
    input(0) = first;
    input(1) = second;
    step.trigger();
    EXPECT_TRUE(equalMatrices(expected, step.output("output"))) << first;
  };
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>({2, 1}, {0, 0}), step.output("output")));
  expectAfter(2, -3, cv::Mat_<float>({2, 1}, {2, 0}));
  expectAfter(1, 5, cv::Mat_<float>({2, 1}, {2, 5}));
  step->callReset();
  expectAfter(1, 1, cv::Mat_<float>({2, 1}, {1, 1}));

  step.input("input", cv::Mat_<float>(1, 1, 3.F));
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>(1, 1, 3.F), step.output("output")));
  step.disconnect("input");
  EXPECT_TRUE(step.output("output").empty());
}
