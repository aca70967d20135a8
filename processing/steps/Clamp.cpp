/*
 * Replaces the values of a matrix that lie beyond a lower or an upper limit, either by the limit
 * or by a number of its own. calculate() turns the switches and numbers into two bounds, where a
 * limit that is switched off becomes infinite, so that one loop serves all combinations. Float
 * matrices go through this loop directly. For 8-bit ones it runs just once over a table of the 256
 * possible values, which is then used for lookup.
 */
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

#include <cmath>
#include <limits>
#include <numeric>

namespace lirka::proc::steps
{
namespace
{
struct Bound
{
  float limit;
  double replacement; // of what lies beyond the limit
};

// No float lies between a limit and these, so that floats can be compared with each other, which is faster.
float lowerLimitFor(double limit)
{
  // As a float, 0.7 becomes about 0.69999999, which is too low, so the next float, about
  // 0.70000005, is taken. Infinity stays as it is.
  const auto nearest = static_cast<float>(limit);
  return nearest < limit ? std::nextafter(nearest, std::numeric_limits<float>::infinity()) : nearest;
}
// The two signs turn rounding up into rounding down.
float upperLimitFor(double limit) { return -lowerLimitFor(-limit); }

/// An upper limit that is its own replacement also holds for the lower replacement.
template<class T> cv::Mat limited(const cv::Mat& input, const Bound& lower, const Bound& upper, bool limitsReplacement)
{
  // One running index serves for all dimensions, so the values must lie without gaps.
  const cv::Mat source = input.isContinuous() ? input : input.clone();
  cv::Mat result(input.dims, input.size.p, input.type());
  // For bytes the cast rounds and keeps to 0 to 255, so a replacement of 300 becomes 255.
  const T below = cv::saturate_cast<T>(lower.replacement), above = cv::saturate_cast<T>(upper.replacement);
  const T* values = source.ptr<T>();
  T* limitedValues = result.ptr<T>();
  for (size_t i = 0, count = source.total(); i < count; ++i)
  {
    // NaN passes both comparisons unchanged, since they are false for it.
    const T value = values[i] < lower.limit ? below : values[i];
    // With a lower limit of 5 and an upper one of 3, the value 1 first becomes 5 and then 3. If
    // the upper limit has a replacement of its own, the original 1 is tested instead and the
    // result is 5.
    limitedValues[i] = (limitsReplacement ? value : values[i]) > upper.limit ? above : value;
  }
  return result;
}
}

/// Replaces values below and above two limits by these limits or by other numbers.
class Clamp : public MatrixFunction
{
public:
  Clamp()
    : MatrixFunction(
      {{"input",
        typecheck::Matrix().addAcceptedDimensionalityRange(0, 3).addAcceptedType(CV_8U).addAcceptedType(CV_32F)}},
      "thresholded input")
  {
    copyAnnotations();
    setResult(cv::Mat(1, 1, CV_32F, cv::Scalar(0)));
    // Called once here so that the marks fit the initial values, before any parameter changes.
    markWhatCounts();
    onChangeOf({mAppliesLower, mAppliesUpper, mReplacesLower, mReplacesUpper}, &Clamp::markWhatCounts);
    triggerOnChangeOf({mAppliesLower, mAppliesUpper, mLower, mUpper, mReplacesLower, mReplacesUpper, mLowerReplacement,
                       mUpperReplacement});
  }

private:
  void markWhatCounts()
  {
    mLower->setConstant(!aux::lockedValue(mAppliesLower));
    mUpper->setConstant(!aux::lockedValue(mAppliesUpper));
    mLowerReplacement->setConstant(!aux::lockedValue(mReplacesLower));
    mUpperReplacement->setConstant(!aux::lockedValue(mReplacesUpper));
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat& input = inputs[0];
    const double infinity = std::numeric_limits<double>::infinity();
    // Nothing is below minus infinity, so the replacement has no effect while the limit is off.
    Bound lower{lowerLimitFor(mAppliesLower->getValue() ? mLower->getValue() : -infinity), mLower->getValue()};
    Bound upper{upperLimitFor(mAppliesUpper->getValue() ? mUpper->getValue() : infinity), mUpper->getValue()};
    // The cast to a byte would round a limit of 2.7 to 3, which is beyond it, so 2 is used. This
    // comes before a replacement of the user's own is set, which is rounded as usual.
    if (input.depth() == CV_8U)
      upper.replacement = std::floor(upper.replacement);
    if (mReplacesLower->getValue())
      lower.replacement = mLowerReplacement->getValue();
    if (mReplacesUpper->getValue())
      upper.replacement = mUpperReplacement->getValue();
    const bool limitsReplacement = !mReplacesUpper->getValue();
    if (input.depth() == CV_32F)
      return limited<float>(input, lower, upper, limitsReplacement);
    // Entry v ends up holding the result for v: with limits 10 and 20, entries 0 to 9 hold 10, and
    // 21 to 255 hold 20.
    cv::Mat_<uchar> table(1, 256);
    std::iota(table.begin(), table.end(), 0);
    cv::Mat result;
    cv::LUT(input, limited<uchar>(table, lower, upper, limitsReplacement), result);
    return result;
  }

  const boost::intrusive_ptr<aux::BoolParameter> mAppliesLower =
    new aux::BoolParameter(this, "apply lower limit", true);
  const boost::intrusive_ptr<aux::BoolParameter> mAppliesUpper =
    new aux::BoolParameter(this, "apply upper limit", true);
  const boost::intrusive_ptr<aux::DoubleParameter> mLower = new aux::DoubleParameter(this, "lower limit", 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mUpper = new aux::DoubleParameter(this, "upper limit", 1);
  const boost::intrusive_ptr<aux::BoolParameter> mReplacesLower =
    new aux::BoolParameter(this, "replace lower limit", false);
  const boost::intrusive_ptr<aux::BoolParameter> mReplacesUpper =
    new aux::BoolParameter(this, "replace upper limit", false);
  const boost::intrusive_ptr<aux::DoubleParameter> mLowerReplacement =
    new aux::DoubleParameter(this, "lower replacement", 0);
  const boost::intrusive_ptr<aux::DoubleParameter> mUpperReplacement =
    new aux::DoubleParameter(this, "upper replacement", 1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Clamp>(
  {"lirka.processing.steps.Clamp", "Arrays", ":/steps/clamp.svg", "Apply upper and lower limits to a matrix."});
}
}
