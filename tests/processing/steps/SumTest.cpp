/*
 * Checks a step that adds all matrices connected to its one slot "terms", where single numbers
 * count for every entry and terms of different sizes block the step.
 */
#include "processing/ExternalData.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
struct Row
{
  const char* what;
  std::vector<cv::Mat> terms;
  cv::Mat sum;
};

// These constants must stay above ROWS, which copies them while it is initialised.
const cv::Mat A = (cv::Mat_<float>(2, 3) << 1, 2, 3, 4, 5, 6);
const cv::Mat COLUMN = (cv::Mat_<float>(3, 1) << 1, 2, 3);
const cv::Mat TWO = (cv::Mat_<float>(1, 1) << 2);

// The first entry is 1 + 2 + 1 = 4. A row and a column of equal length add up to a column, and 200
// + 100 ends at 255 for bytes.
const Row ROWS[] = {{"tensors and a scalar", {A, TWO, A}, (cv::Mat_<float>(2, 3) << 4, 6, 8, 10, 12, 14)},
                    {"scalars only", {TWO, (cv::Mat_<float>(1, 1) << -0.5f)}, (cv::Mat_<float>(1, 1) << 1.5f)},
                    {"a row beside a column", {COLUMN.t(), COLUMN}, (cv::Mat_<float>(3, 1) << 2, 4, 6)},
                    {"bytes saturate",
                     {cv::Mat(2, 2, CV_8U, cv::Scalar(200)), cv::Mat(2, 2, CV_8U, cv::Scalar(100))},
                     cv::Mat(2, 2, CV_8U, cv::Scalar(255))},
                    {"a scalar that is no number",
                     {A, (cv::Mat_<float>(1, 1) << std::nanf(""))},
                     cv::Mat(2, 3, CV_32F, cv::Scalar(std::nan("")))}};
}

TEST(Sum, addsWhateverIsConnected)
{
  for (const Row& row : ROWS)
  {
    StepTester sum("lirka.processing.steps.Sum");
    // Each call connects a further term instead of replacing the last one.
    for (const cv::Mat& term : row.terms)
      sum.input("terms", term);
    EXPECT_TRUE(equalMatrices(row.sum, sum.trigger().output("sum"))) << row.what;
  }
}

TEST(Sum, refusesTermsThatDoNotFit)
{
  StepTester sum("lirka.processing.steps.Sum");
  sum.input("terms", A).input("terms", cv::Mat::zeros(5, 5, CV_32F)).trigger();
  EXPECT_EQ(proc::Triggerable::STATE_BLOCKED, sum->getState());
  EXPECT_EQ("Not all matrices are of same size.", sum->getInputSlot("terms")->getValidityInfo());
}
