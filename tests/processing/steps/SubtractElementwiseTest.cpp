/*
 * Checks the difference of two inputs, where either may be a single number that applies to each
 * entry of the other, and the fault that follows when sizes differ.
 */
#include "tests/processing/StepTester.h"

using lirka::test::equalMatrices;
using lirka::test::StepTester;

namespace
{
struct Row
{
  const char* name;
  cv::Mat minuend, subtrahend, difference;
};

// Braces hold sizes and then values, whereas (1, 1, 2) means one row, one column and the value 2.
// In the last row, 2 - 5 = -3 and 2 - 7 = -5.
const std::vector<Row> ROWS{
  {"matrices", cv::Mat_<float>({2, 1}, {5, 7}), cv::Mat_<float>({2, 1}, {1, 9}), cv::Mat_<float>({2, 1}, {4, -2})},
  {"a number from a matrix", cv::Mat_<float>({2, 1}, {5, 7}), cv::Mat_<float>(1, 1, 2), cv::Mat_<float>({2, 1}, {3, 5})},
  {"a matrix from a number", cv::Mat_<float>(1, 1, 2), cv::Mat_<float>({2, 1}, {5, 7}), cv::Mat_<float>({2, 1}, {-3, -5})},
};
}

TEST(SubtractElementwise, subtractsMatricesAndNumbers)
{
  for (const Row& row : ROWS)
  {
    SCOPED_TRACE(row.name);
    StepTester step("lirka.processing.SubtractElementwise");
    step.input("minuend", row.minuend).input("subtrahend", row.subtrahend).trigger();
    EXPECT_TRUE(equalMatrices(row.difference, step.output("result")));
  }
}

TEST(SubtractElementwise, saysThatSizesDiffer)
{
  StepTester step("lirka.processing.SubtractElementwise");
  step.input("minuend", cv::Mat_<float>::ones(2, 1)).input("subtrahend", cv::Mat_<float>::ones(3, 1)).trigger();
  EXPECT_EQ(step->getState(), lirka::proc::Triggerable::STATE_FAULT);
}
