/*
 * Checks a step that turns one to three rates into a Gaussian curve over as many dimensions, with
 * its peak where the rates lie between their limits. The tester adds access to the vector
 * parameters, whose elements belong to one dimension each. The number of connected rates decides
 * how many of these elements count and which shape the output has, so several tests look at
 * settings and output together. Others feed rates or sizes from which no curve can be made.
 */
#include "tests/processing/StepTester.h"

using namespace lirka;
using proc::Triggerable;
using test::equalMatrices;
using test::StepTester;

namespace
{
struct RateToSpaceCode : StepTester
{
  RateToSpaceCode() : StepTester("lirka.dynamics.RateToSpaceCode") {}

  template<class T> boost::intrusive_ptr<aux::NumericVectorParameter<T>> vector(const std::string& name) const
  {
    return as<proc::Step>()->getParameterAs<aux::NumericVectorParameter<T>>(name);
  }
};

// On a circle the way across the ends may be shorter: with size 10, index 0 is 9 away from center
// 9 directly, but only 1 the other way round.
double distance(double index, double center, double size, bool cyclic)
{
  const double direct = std::abs(index - center);
  return cyclic ? std::min(direct, size - direct) : direct;
}
}

TEST(RateToSpaceCode, placesACurveWhereTheRatesLie)
{
  const struct
  {
    cv::Mat rates;
    bool isCyclic;
    // A center is the rate times the size of 10. On a circle it wraps, so 7.25 gives 72.5 and then
    // 2.5, and -0.75 gives -7.5 and then 2.5 too. Without a circle it may lie outside, as -3 does,
    // and only the flank of the curve is seen.
    std::vector<double> centers;
  } rows[] = {{(cv::Mat_<float>(1, 1) << 0.5f), false, {5}},
              {(cv::Mat_<float>(1, 1) << 1), false, {10}},
              {(cv::Mat_<float>(1, 1) << 1), true, {10}},
              {(cv::Mat_<float>(1, 1) << 7.25f), true, {2.5}}, // as the direction of a robot that turns and turns
              {(cv::Mat_<float>(1, 1) << -0.75f), true, {2.5}},
              {(cv::Mat_<float>(1, 1) << -0.3f), false, {-3}},
              {(cv::Mat_<float>(2, 1) << 0.2f, 0.75f), false, {2, 7.5}},
              {(cv::Mat_<float>(1, 2) << 0.2f, 0.75f), false, {2, 7.5}},
              {(cv::Mat_<float>(3, 1) << 0.2f, 0.75f, 0.9f), true, {2, 7.5, 9}}};
  for (const auto& row : rows)
  {
    RateToSpaceCode code;
    code.set("cyclic", row.isCyclic ? "true" : "false").set("amplitude", "2").input("input", row.rates);
    const std::vector<unsigned int> sizes(row.centers.size(), 10);
    code.vector<unsigned int>("output sizes")->setValue(sizes);
    std::vector<int> shape(sizes.begin(), sizes.end());
    // A single rate gives a matrix of one column, as OpenCV matrices have at least two dimensions
    // here.
    if (shape.size() == 1)
      shape.push_back(1);
    cv::Mat expected(shape, CV_32F);
    for (size_t i = 0; i < expected.total(); ++i)
    {
      double exponent = 0;
      size_t index = i;
      // The last dimension varies fastest, so with sizes of 10 the decimal digits of the position
      // are its indices: 27 means row 2, column 7. The 18 is twice the square of a sigma of 3.
      for (size_t dimension = sizes.size(); dimension-- > 0; index /= 10)
        exponent -= std::pow(distance(index % 10, row.centers[dimension], 10, row.isCyclic), 2) / 18;
      expected.ptr<float>()[i] = static_cast<float>(2 * std::exp(exponent));
    }
    EXPECT_TRUE(equalMatrices(expected, code.output("output"), 1e-6)) << &row - rows;
  }
}

TEST(RateToSpaceCode, hasAsManySettingsAsRates)
{
  RateToSpaceCode code;
  // Set while the step still has two dimensions, to show that growing to three keeps the 7 and
  // adds a default of 1.
  code.vector<double>("upper limits")->setValue(1, 7);
  std::vector<std::string> announced;
  code->connectToOutputPropertiesChangedSignal([&](const std::string& output) { announced.push_back(output); });
  code.input("input", cv::Mat::zeros(3, 1, CV_32F));
  EXPECT_EQ(std::vector<unsigned int>(3, 50), code.vector<unsigned int>("output sizes")->getValue());
  EXPECT_EQ((std::vector<double>{1, 7, 1}), code.vector<double>("upper limits")->getValue());
  EXPECT_EQ(3, code.output("output").dims);
  EXPECT_EQ(std::vector<std::string>{"step.output"}, announced);
  code.input("input", cv::Mat::zeros(1, 1, CV_32F)); // as steps show it that are not connected yet
  EXPECT_EQ(cv::Size(1, 50), code.output("output").size());
  const auto limits = code.vector<double>("upper limits");
  // The settings of unused dimensions are locked rather than dropped, so the 7 is still there when
  // more rates are connected again.
  EXPECT_EQ((std::vector<double>{1, 7, 1}), limits->getValue());
  EXPECT_TRUE(!limits->isSingleValueConst(0) && limits->isSingleValueConst(1)) << "Only the first one counts.";
}

TEST(RateToSpaceCode, ignoresOtherInputs)
{
  // Too many rates, a square, doubles and an empty matrix. A refused input must change neither the
  // output nor the number of settings, which stay at two dimensions.
  for (const cv::Mat& input : {cv::Mat(cv::Mat::ones(4, 1, CV_32F)), cv::Mat(cv::Mat::ones(2, 2, CV_32F)),
                               cv::Mat(cv::Mat::ones(2, 1, CV_64F)), cv::Mat()})
  {
    RateToSpaceCode code;
    code.input("input", input).trigger();
    EXPECT_EQ(Triggerable::STATE_BLOCKED, code->getState()) << input;
    EXPECT_TRUE(equalMatrices(cv::Mat::zeros(50, 50, CV_32F), code.output("output")));
    EXPECT_EQ(2, code.vector<double>("sigma")->size());
  }
}

TEST(RateToSpaceCode, givesNoCurveForARateThatIsNoNumber)
{
  RateToSpaceCode code;
  // One NaN clears the whole curve; otherwise it would spread through the exponent to every
  // element.
  code.input("input", (cv::Mat_<float>(2, 1) << 0.5f, std::numeric_limits<float>::quiet_NaN()));
  EXPECT_TRUE(equalMatrices(cv::Mat::zeros(50, 50, CV_32F), code.output("output")));
}

TEST(RateToSpaceCode, survivesEverySize)
{
  RateToSpaceCode code;
  const auto sizes = code.vector<unsigned int>("output sizes");
  for (const bool isConnected : {false, true})
  {
    if (isConnected)
      code.input("input", cv::Mat::ones(2, 1, CV_32F));
    // The refused size leaves the parameter usable for the calls below. The second pass goes on
    // with the 20 that the first one has set.
    EXPECT_THROW(sizes->setValue(1, 4294967295), aux::RangeException);
    sizes->setValue(1, 0); // as while the user types another number
    EXPECT_TRUE(code.output("output").empty());
    sizes->setValue(1, 20);
    EXPECT_EQ(cv::Size(20, 50), code.output("output").size());
    EXPECT_EQ(isConnected, cv::countNonZero(code.output("output")) > 0);
  }
}
