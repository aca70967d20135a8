/*
 * Checks the way back from bins to rates: each place of a three-dimensional float matrix gives the
 * value of its strongest bin. The first test goes through the choice of the bin and then changes
 * the upper limit on the same step, and the second one feeds shapes and types that block it.
 */
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
const char* const CLASS = "lirka.dynamics.SpaceCodeToRateMatrix";

cv::Mat makeSpaceCode(const std::vector<int>& sizes, int type = CV_32F) { return {sizes, type, cv::Scalar(0)}; }
}

TEST(SpaceCodeToRateMatrix, givesTheValueOfTheMostActiveBin)
{
  cv::Mat spaceCode = makeSpaceCode({2, 3, 5});
  spaceCode.at<float>(0, 1, 3) = 0.5f;
  spaceCode.at<float>(0, 1, 2) = 0.4f;
  // Five bins span the limits with both ends included, so bin 3 of 0 to 4 gives 0.75 and bin 1
  // gives 0.25. In the place whose only entry is -1, the zeros win and bin 0 counts.
  spaceCode.at<float>(1, 2, 1) = spaceCode.at<float>(1, 2, 4) = 2; // the first one counts
  spaceCode.at<float>(1, 0, 4) = -1;
  StepTester step(CLASS);
  step.input("input", spaceCode);
  EXPECT_TRUE(equalMatrices((cv::Mat_<float>(2, 3) << 0, 0.75f, 0, 0, 0, 0.25f), step.output("output")));
  step.set("upper limit", "-1");
  EXPECT_TRUE(equalMatrices((cv::Mat_<float>(2, 3) << 0, -0.75f, 0, 0, 0, -0.25f), step.output("output")));

  const LogRecorder log;
  // Equal limits are pulled apart by 0.1 with one warning, so 0.75 becomes 0.075.
  step.set("upper limit", "0");
  EXPECT_EQ(1, log.warnings().size());
  EXPECT_TRUE(equalMatrices((cv::Mat_<float>(2, 3) << 0, 0.075f, 0, 0, 0, 0.025f), step.output("output"), 1e-7));
}

TEST(SpaceCodeToRateMatrix, acceptsThreeDimensionalFloatsWithBins)
{
  // A single bin, a missing bin dimension and doubles.
  for (const cv::Mat& input : {makeSpaceCode({2, 3, 1}), makeSpaceCode({2, 3}), makeSpaceCode({2, 3, 4}, CV_64F)})
  {
    StepTester step(CLASS);
    step.input("input", input).trigger();
    EXPECT_EQ(Triggerable::STATE_BLOCKED, step->getState());
    EXPECT_TRUE(step.output("output").empty());
  }
}
