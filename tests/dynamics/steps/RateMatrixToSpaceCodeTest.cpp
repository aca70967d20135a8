/*
 * Checks a step that turns each rate of a matrix into a row of bins with at most one of them
 * marked, the bins being the last dimension of the output. `markedBins` and `sizesOf` reduce such
 * an output to plain vectors, which the tests compare with tables. Besides the choice of the bin,
 * the tests cover the optional values used as marks, the repair of equal limits, and inputs or
 * settings that the step must turn down.
 */
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
const char* const CLASS = "lirka.dynamics.RateMatrixToSpaceCode";

/// The marked bin of each place, or -1.
std::vector<int> markedBins(const cv::Mat& spaceCode)
{
  // The data is read as one continuous block in which the bins of a place lie side by side, so
  // place 2 of 10 bins begins at float 20. The header built on it copies nothing.
  const int bins = spaceCode.size[spaceCode.dims - 1];
  std::vector<int> marked;
  for (size_t place = 0; place < spaceCode.total() / bins; ++place)
  {
    const cv::Mat atPlace(1, bins, CV_32F, const_cast<float*>(spaceCode.ptr<float>()) + place * bins);
    EXPECT_LE(cv::countNonZero(atPlace), 1);
    cv::Point highest;
    cv::minMaxLoc(atPlace, nullptr, nullptr, nullptr, &highest);
    // An empty row needs its own case, because its maximum of 0 would be found at bin 0 and look
    // like a mark there.
    marked.push_back(cv::countNonZero(atPlace) ? highest.x : -1);
  }
  return marked;
}

std::vector<int> sizesOf(const cv::Mat& matrix) { return {matrix.size.p, matrix.size.p + matrix.dims}; }
}

TEST(RateMatrixToSpaceCode, marksTheBinOfEachRate)
{
  const cv::Mat plane = (cv::Mat_<float>(2, 3) << 0.5f, 0, 1, -0.1f, 1.2f, 0.1f);
  const cv::Mat column = (cv::Mat_<float>(3, 1) << 0.9f, 0.1f, std::numeric_limits<float>::quiet_NaN());
  const struct
  {
    cv::Mat rates;
    std::string bins, lower, upper;
    // With ten bins from 0 to 1, a rate of 0.5 marks bin 5, and 1 still belongs to the last bin,
    // 9. Rates outside the limits, such as -0.1 and 1.2, and NaN mark nothing. Swapped limits
    // mirror the bins, so 0.9 moves from 8 to 1. Of a matrix with a single row only the first rate
    // is used.
    std::vector<int> sizes, marked;
  } rows[] = {{plane, "10", "0", "1", {2, 3, 10}, {5, 0, 9, -1, -1, 1}},
              {plane, "1", "0", "1", {2, 3, 1}, {0, 0, 0, -1, -1, 0}},
              {plane, "0", "0", "1", {2, 3, 1}, {0, 0, 0, -1, -1, 0}}, // as a file may hold it
              {column, "10", "0", "1", {3, 10}, {8, 1, -1}},
              {column, "10", "1", "0", {3, 10}, {1, 8, -1}},
              {column.t(), "10", "0", "1", {1, 10}, {8}}};
  for (const auto& row : rows)
  {
    StepTester step(CLASS);
    // The 5 keeps the limits from being equal on the way to the values of the row, as a lower
    // limit of 1 could meet an upper one of 1 and have it changed.
    step.set("number of bins", row.bins).set("upper limit", "5").set("lower limit", row.lower);
    step.set("upper limit", row.upper).input("bin map", row.rates);
    EXPECT_EQ(row.sizes, sizesOf(step.output("output"))) << &row - rows;
    EXPECT_EQ(row.marked, markedBins(step.output("output"))) << &row - rows;
    // Three rates in a single row give one marked place, and the input then carries a warning
    // instead of being valid.
    const bool usesAll = row.marked.size() == row.rates.total();
    EXPECT_EQ(usesAll ? proc::DataSlot::VALIDITY_VALID : proc::DataSlot::VALIDITY_WARNING,
              step->getInputValidity("bin map"));
  }
}

TEST(RateMatrixToSpaceCode, marksWithFittingValues)
{
  const cv::Mat rates = (cv::Mat_<float>(2, 1) << 0, 1);
  const struct
  {
    cv::Mat values;
    bool fits;
  } rows[] = {{(cv::Mat_<float>(2, 1) << 3, 4), true},
              {(cv::Mat_<float>(1, 2) << 3, 4), true},
              {(cv::Mat_<float>(3, 1) << 3, 4, 5), false},
              {(cv::Mat_<double>(2, 1) << 3, 4), false}};
  // Values replace the 1 as the mark, one float for each rate, in a row or a column. A wrong count
  // or type blocks the step, and disconnecting the values brings the 1 back.
  for (const auto& row : rows)
  {
    StepTester step(CLASS);
    step.set("number of bins", "2").input("bin map", rates).input("values", row.values).trigger();
    EXPECT_EQ(row.fits, step->getState() != Triggerable::STATE_BLOCKED) << &row - rows;
    EXPECT_EQ(row.fits, equalMatrices((cv::Mat_<float>(2, 2) << 3, 0, 0, 4), step.output("output"))) << &row - rows;
    step.disconnect("values").trigger();
    EXPECT_TRUE(equalMatrices((cv::Mat_<float>(2, 2) << 1, 0, 0, 1), step.output("output"))) << &row - rows;
  }
}

TEST(RateMatrixToSpaceCode, readsPartsOfLargerMatrices)
{
  // The left two columns hold 0, 1, 1, 0 but are not continuous in memory. Reading straight on
  // would give 0, 1, 0, 1.
  const cv::Mat whole = (cv::Mat_<float>(2, 3) << 0, 1, 0, 1, 0, 1);
  StepTester step(CLASS);
  step.set("number of bins", "2").input("bin map", whole.colRange(0, 2));
  EXPECT_EQ((std::vector<int>{0, 1, 1, 0}), markedBins(step.output("output")));
}

TEST(RateMatrixToSpaceCode, pullsEqualLimitsApart)
{
  const LogRecorder log;
  StepTester step(CLASS);
  step.set("lower limit", "2").set("upper limit", "2");
  EXPECT_DOUBLE_EQ(2.1, step.as<proc::Step>()->getParameterAs<aux::DoubleParameter>("upper limit")->getValue());
  ASSERT_EQ(1, log.warnings().size());
  EXPECT_NE(std::string::npos,
            log.warnings()[0].find("The lower and upper limit of the RateMatrixToSpaceCode step are equal. The upper "
                                   "limit was now reset."));
}

TEST(RateMatrixToSpaceCode, refusesMoreBinsThanMemoryHolds)
{
  const LogRecorder log;
  StepTester step(CLASS);
  // The input comes first so that there is an output with ten bins to keep. The new size would
  // need 100 times 4294967295 floats, about 1.7 terabytes.
  step.input("bin map", cv::Mat::zeros(10, 10, CV_32F)).set("number of bins", "4294967295");
  EXPECT_EQ(Triggerable::STATE_FAULT, step->getState());
  EXPECT_EQ((std::vector<int>{10, 10, 10}), sizesOf(step.output("output")));
}
