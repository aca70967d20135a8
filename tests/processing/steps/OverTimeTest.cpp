/*
 * Checks that the step holds the largest value seen at each position, and that steps with a memory
 * do not keep values which passed through while a saved architecture was being opened. The first
 * test overwrites one connected matrix and triggers by hand; the second builds a group, writes it
 * and reads it back.
 */
#include "tests/processing/groups.h"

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
  // Connecting alone gives 0, although the input is -1: the maximum starts from zero, so negative
  // values do not show.
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>({2, 1}, {0, 0}), step.output("output")));
  expectAfter(2, -3, cv::Mat_<float>({2, 1}, {2, 0}));
  expectAfter(1, 5, cv::Mat_<float>({2, 1}, {2, 5}));
  step->callReset();
  expectAfter(1, 1, cv::Mat_<float>({2, 1}, {1, 1}));

  step.input("input", cv::Mat_<float>(1, 1, 3.F));
  // A new size discards the old maxima, and the 3 appears without a trigger.
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>(1, 1, 3.F), step.output("output")));
  step.disconnect("input");
  EXPECT_TRUE(step.output("output").empty());
}

TEST(OverTime, forgetsWhatItsInputHeldWhileAnArchitectureWasRead)
{
  using namespace lirka::test;
  const auto group = createGroup();
  const auto sum = addSum(group, "sum");
  connect(addValue(group, "value", 5), sum);
  for (const char* type : {"OverTime", "Delay"})
  {
    group->create(std::string("lirka.processing.steps.") + type, type);
    group->connectSlots("sum.sum", std::string(type) + ".input");
  }
  stepOf(group, "Delay")->getParameterAs<lirka::aux::UIntParameter>("number of time steps")->setValue(3);
  connect(addValue(group, "opposite", -4), sum);
  const auto opened = read(write(group));
  const auto shown = [&](const char* step) {
    return boost::dynamic_pointer_cast<const lirka::aux::MatData>(stepOf(opened, step)->getOutput("output"))
      ->getData()
      .at<float>(0);
  };
  // The sum of both values is 1. A 5 would be left over from the moment when only the first of
  // them was connected.
  EXPECT_EQ(1, shown("OverTime"));
  // The delay reaches three computations back, so five rounds bring up whatever it had stored.
  for (int i = 0; i < 5; ++i, stepOf(opened, "Delay")->onTrigger({}, {}))
    EXPECT_EQ(1, shown("Delay")) << i;
}
