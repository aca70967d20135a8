/*
 * Checks transfer functions, which map single numbers as well as whole matrices. The two ways are
 * largely held against each other: the result for a number serves as the reference for the matrix
 * element at the same place. Inputs are chosen to upset fast matrix code, with gaps in memory, odd
 * lengths, infinities, NaN and huge factors. Functions come from the factory by name, or are
 * constructed directly where no parameters are needed.
 */
#include "auxiliaries/math/TransferFunction.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/math/TransferFunctionDeclaration.h"

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;
using namespace lirka::aux::math;

namespace
{
// Parameters left out keep their defaults, so an empty list gives the function as the factory
// creates it.
TransferFunctionPtr make(const std::string& name, const std::vector<std::pair<std::string, double>>& values)
{
  const auto function =
    Singleton<FactoryManager<TransferFunctionPtr>>::getInstance()->allocate("lirka.aux.math." + name);
  for (const auto& [parameter, value] : values)
    function->getParameterAs<DoubleParameter>(parameter)->setValue(value);
  return function;
}

// 3-dimensional, and with gaps in memory
cv::Mat someElements(int type)
{
  // The cut leaves 3 x 5 x 19 elements. Rows are no longer adjacent, so code that runs through the
  // data in one go would read elements outside the cut, and the odd 19 leaves a rest for loops
  // that take several elements at once.
  cv::Mat whole(std::vector<int>{3, 7, 21}, type);
  cv::randu(whole, -3, 3);
  const cv::Range ranges[] = {cv::Range::all(), cv::Range(1, 6), cv::Range(2, 21)};
  return whole(ranges);
}
}

TEST(TransferFunction, matricesAndNumbersGiveTheSame)
{
  const TransferFunctionPtr functions[] = {make("AbsSigmoid", {{"threshold", 0.5}, {"beta", 3}}),
                                           make("ExpSigmoid", {{"threshold", 0.5}, {"beta", 3}}),
                                           make("HeavisideSigmoid", {{"threshold", 0.1}}),
                                           make("LinearSigmoid", {{"factor", 3}, {"offset", -0.1}}),
                                           make("Logarithm", {}),
                                           make("SemiLinearSigmoid", {{"beta", 3}})};
  for (const TransferFunctionPtr& function : functions)
  {
    // The functions share one loop, so the type name tells which one failed.
    SCOPED_TRACE(typeid(*function).name());
    const cv::Mat floats = someElements(CV_32F), doubles = someElements(CV_64F);
    const cv::Mat fromFloats = function->compute(floats), fromDoubles = function->compute(doubles);
    for (int i = 0; i < 3; ++i)
      for (int j = 0; j < 5; ++j)
        for (int k = 0; k < 19; ++k)
        {
          const float expected = function->compute(floats.at<float>(i, j, k));
          const double precise = function->compute(doubles.at<double>(i, j, k));
          // Half of the inputs are negative, where the logarithm is not a number. NaN equals
          // nothing, not even itself, so both sides are compared by isnan and then skipped.
          EXPECT_EQ(std::isnan(expected), std::isnan(fromFloats.at<float>(i, j, k)));
          EXPECT_EQ(std::isnan(precise), std::isnan(fromDoubles.at<double>(i, j, k)));
          if (std::isnan(expected) || std::isnan(precise))
            continue;
          EXPECT_NEAR(expected, fromFloats.at<float>(i, j, k), 1e-6);
          EXPECT_DOUBLE_EQ(precise, fromDoubles.at<double>(i, j, k));
        }
    EXPECT_TRUE(function->compute(cv::Mat()).empty());
  }
}

namespace
{
// From all orders of magnitude of both signs, with the denormal, the infinite and what is no number
cv::Mat_<float> floatsOfAllKinds()
{
  // The two infinities are listed by hand because the steps below miss their bit patterns.
  std::vector<uint32_t> bits = {0x7f800000, 0xff800000};
  // The odd step varies the low bits too and gives about 262,000 samples. The counter needs 64
  // bits, as one of 32 would wrap around before reaching the end.
  for (uint64_t i = 0; i < 1ull << 32; i += 16411)
    bits.push_back(static_cast<uint32_t>(i));
  // The matrix merely wraps the vector's memory, which is gone after the return; clone makes it
  // own its elements.
  return cv::Mat(static_cast<int>(bits.size()), 1, CV_32F, bits.data()).clone();
}

// Accepts results up to two representable floats away on either side, which suits all magnitudes
// alike. An actual NaN fails when a number is expected, because comparisons with it are false.
bool isPrecise(float expected, float actual)
{
  const auto twoUnitsTowards = [&](float end) { return std::nextafter(std::nextafter(expected, end), end); };
  return std::isnan(expected) ? std::isnan(actual)
                              : twoUnitsTowards(-INFINITY) <= actual && actual <= twoUnitsTowards(INFINITY);
}
}

TEST(TransferFunction, matricesOfFloatsAreAsPreciseAsNumbers)
{
  const cv::Mat_<float> input = floatsOfAllKinds();
  // The last two are extremes: -1e30 * 1e-29 leaves a moderate -10 from factors far apart, and the
  // largest double does not fit into a float at all.
  const TransferFunctionPtr functions[] = {make("Logarithm", {}), make("ExpSigmoid", {}),
                                           make("ExpSigmoid", {{"threshold", 0.1}, {"beta", 3}}),
                                           make("ExpSigmoid", {{"threshold", -1e30}, {"beta", 1e-29}}),
                                           make("ExpSigmoid", {{"beta", std::numeric_limits<double>::max()}})};
  for (const TransferFunctionPtr& function : functions)
  {
    const cv::Mat_<float> output = function->compute(input);
    // Stops at the first mismatch instead of reporting thousands of them.
    for (int i = 0; i < input.rows; ++i)
      ASSERT_PRED2(isPrecise, function->compute(input(i)), output(i)) << typeid(*function).name() << " of " << input(i);
  }
}

TEST(TransferFunction, numbersThatAreNoneStayVisible)
{
  for (const char* name : {"AbsSigmoid", "ExpSigmoid", "LinearTransferFunction", "Logarithm"})
  {
    const cv::Mat undefined(1, 20, CV_32F, std::numeric_limits<float>::quiet_NaN());
    EXPECT_TRUE(std::isnan(make(name, {})->compute(undefined).at<float>(3))) << name;
  }
}

TEST(TransferFunction, sigmoidsOfHugeNumbersAreZeroOrOne)
{
  // Multiplied by the beta of 100, even the finite inputs overflow their type. A quotient of two
  // infinities would then be NaN instead of 0 or 1.
  for (const char* name : {"AbsSigmoid", "ExpSigmoid"})
    for (const auto& [type, huge] : {std::pair(CV_32F, 3e38), {CV_64F, 1e308}, {CV_32F, INFINITY}, {CV_64F, INFINITY}})
      for (const int sign : {-1, 1})
      {
        const TransferFunctionPtr function = make(name, {{"beta", 100}});
        cv::Mat output;
        // Converted to double so that one way of access serves both element types.
        function->compute(cv::Mat(1, 20, type, sign * huge)).convertTo(output, CV_64F);
        EXPECT_EQ(sign > 0, output.at<double>(3)) << name << " of " << sign * huge;
        EXPECT_EQ(sign > 0, function->compute(sign * huge)) << name << " of " << sign * huge;
      }
}

TEST(TransferFunction, semiLinearMatricesDoNotShiftTheLine)
{
  const TransferFunctionPtr function = make("SemiLinearTransferFunction", {{"threshold", 1}, {"beta", 2}});
  // For a number the line starts at the threshold: 2 * (3 - 1) + 1 = 5. The matrix below leaves
  // the threshold out of the slope and gives 2 * 3 + 1 = 7 for the same input, so the two forms
  // must not be unified unnoticed.
  EXPECT_EQ(5, function->compute(3.0));
  for (const int type : {CV_16S, CV_32F})
  {
    cv::Mat input;
    cv::Mat((cv::Mat_<float>(1, 3) << 0, 1, 3)).convertTo(input, type);
    const cv::Mat_<float> output = function->compute(input);
    EXPECT_EQ(1, output(0));
    EXPECT_EQ(3, output(1));
    EXPECT_EQ(7, output(2));
  }
}

TEST(TransferFunction, refusesElementsThatAreNoFloatingNumbers)
{
  EXPECT_THROW(ExpSigmoid().compute(cv::Mat(2, 2, CV_8U)), NotImplementedException);
  EXPECT_THROW(LinearTransferFunction().compute(cv::Mat(2, 2, CV_32FC2)), NotImplementedException);
  // Integers are accepted here and the result keeps their type, so a value between 0 and 1 ends up
  // as 1.
  EXPECT_EQ(1, AbsSigmoid().compute(cv::Mat(2, 2, CV_32S, 7)).at<int>(0));
}

TEST(TransferFunction, parametersKeepTheSteepnessPositive)
{
  AbsSigmoid sigmoid;
  sigmoid.setBeta(-1);
  EXPECT_GT(sigmoid.getBeta(), 0);
  // At the threshold the result is one half for whatever beta replaced the -1.
  EXPECT_EQ(0.5, sigmoid.compute(0.0));
  EXPECT_TRUE(ExpSigmoid().getParameter("threshold")->isAdvanced());
  EXPECT_FALSE(HeavisideSigmoid().getParameter("threshold")->isAdvanced());
}

TEST(TransferFunctionDeclaration, splitsItsIdentifier)
{
  const TransferFunctionDeclaration dotted(nullptr, "lirka.aux.math.ExpSigmoid", "sigmoids");
  // The last dot separates the class from its namespace. Without a dot, both names are the whole
  // identifier.
  EXPECT_EQ("ExpSigmoid", dotted.getClassName());
  EXPECT_EQ("lirka.aux.math", dotted.getNamespaceName());
  const TransferFunctionDeclaration plain(nullptr, "sigmoid", "");
  EXPECT_EQ("sigmoid", plain.getClassName());
  EXPECT_EQ("sigmoid", plain.getNamespaceName());
}
