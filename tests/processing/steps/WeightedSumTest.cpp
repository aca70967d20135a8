/*
 * Checks how a plan with a peak becomes a velocity, which plan sizes are accepted and how noise
 * changes the weights. The plans are zero but for a single one, so a weighted sum over them shows
 * just the weight at that place.
 */
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
cv::Mat planWithPeak(int rows, int columns, int row, int column)
{
  cv::Mat plan = cv::Mat::zeros(rows, columns, CV_32F);
  plan.at<float>(row, column) = 1;
  return plan;
}

void setSizes(StepTester& step, const std::vector<unsigned int>& sizes)
{
  // The cast to a reference throws if the parameter has another type, so a wrong one cannot go
  // unnoticed.
  dynamic_cast<aux::UIntVectorParameter&>(*step->getParameter("sizes")).setValue(sizes);
}

cv::Mat weights(const StepTester& step, const std::string& buffer)
{
  return boost::dynamic_pointer_cast<const aux::MatData>(step->getBuffer(buffer))->getData();
}
}

TEST(WeightedSum, leadsToThePeak)
{
  StepTester step("lirka.processing.WeightedSum");
  EXPECT_TRUE(equalMatrices(cv::Mat::zeros(2, 1, CV_32F), step.output("velocity")));
  step.input("uPlan", planWithPeak(99, 99, 0, 98));
  // Of 99 places number 50 has the weight zero: row 0 gives (0 - 50) / 50 = -1 and column 98 gives
  // (98 - 50) / 50 = 0.96.
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>({2, 1}, {-1, 0.96f}), step.output("velocity"), 1e-6));
  // The length of that velocity: 1 + 0.96 * 0.96 = 1.9216 under the root.
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>(1, 1, std::sqrt(1.9216f)), step.output("tangential velocity"), 1e-6));
  step.input("uPlan", planWithPeak(99, 99, 50, 50));
  EXPECT_TRUE(equalMatrices(cv::Mat::zeros(2, 1, CV_32F), step.output("velocity")));

  step.set("dimensionality", "1").input("uPlan", planWithPeak(99, 3, 98, 0));
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>(1, 1, 0.96f), step.output("velocity"), 1e-6));
}

TEST(WeightedSum, refusesPlansOfOtherSizes)
{
  StepTester step("lirka.processing.WeightedSum");
  step.input("uPlan", planWithPeak(99, 99, 0, 0)).trigger();
  EXPECT_EQ(proc::Triggerable::STATE_ACTIVE, step->getState());
  // New sizes judge the plan that is already there again, without a trigger.
  setSizes(step, {99, 51});
  EXPECT_EQ(proc::Triggerable::STATE_BLOCKED, step->getState());
  setSizes(step, {99, 99});
  EXPECT_EQ(proc::Triggerable::STATE_ACTIVE, step->getState());
  setSizes(step, {99, 51});
  step.input("uPlan", planWithPeak(99, 51, 0, 0)).trigger();
  EXPECT_EQ(proc::Triggerable::STATE_ACTIVE, step->getState());
}

TEST(WeightedSum, drawsWeightsAtTheBorder)
{
  StepTester step("lirka.processing.WeightedSum");
  setSizes(step, {9, 99});
  const cv::Mat line = weights(step, "weightsX");
  step.set("function type", "NOISY");
  // Choosing noise alone changes no weight; it only opens the percentage for editing.
  EXPECT_TRUE(equalMatrices(line, weights(step, "weightsX")));
  EXPECT_FALSE(step->getParameter("noise_percentage")->isConstant());

  // Equal bounds leave nothing to chance, and with a percentage of 1 each weight takes the size
  // 0.5 but keeps its sign. Row 5 of 9 is the zero of the line and stays zero.
  step.set("noise lower bound", "0.5").set("noise upper bound", "0.5").set("noise_percentage", "1");
  EXPECT_TRUE(equalMatrices(cv::Mat_<float>({9, 1}, {-0.5, -0.5, -0.5, -0.5, -0.5, 0, 0.5, 0.5, 0.5}),
                            weights(step, "weightsX")));
  step.set("function type", "LINEAR");
  EXPECT_TRUE(step->getParameter("noise_percentage")->isConstant());
  EXPECT_TRUE(equalMatrices(line, weights(step, "weightsX")));
}
