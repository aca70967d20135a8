/*
 * Estimates the rate of change of a signal from its latest values. calculate() checks the time
 * step, stores the input at the front of mValues and lets differentiate() form the quotient. A
 * step outside the set limits yields the last result again, and a negative one leads to restart(),
 * which empties the history and gives zeros.
 */
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/TemporalFunction.h"

#include <deque>

namespace lirka::proc::steps
{
/// Differentiates a signal over time, by the difference from the value before or by a formula of the fourth order.
class NumericalDifferentiation : public TemporalFunction
{
public:
  NumericalDifferentiation()
    : TemporalFunction({{"input"}, {"delay (optional)", {}, OPTIONAL}}, "differentiated result")
  {
    mShortestStep->markAdvanced(true);
    mLongestStep->markAdvanced(true);
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const double timeStep = getTimeStep(inputs[1]);
    // A connected delay input counts even for the first value, which then gives zeros, as
    // differentiate() has nothing to compare it with.
    const double step = mValues.empty() && inputs[1].empty() ? 0 : timeStep; // The first value has none before it.
    if (step < 0)                                                            // The clock has been reset.
      return restart(inputs);
    // The floor of 1e-8 holds even if the user sets the limit to 0, and keeps the division by the
    // step away from zero.
    const bool counts = step >= std::max(mShortestStep->getValue(), 1e-8) && step <= mLongestStep->getValue();
    // After an ignored step the new value replaces the newest one instead of joining it. If b
    // follows a too soon, b takes its place, and the next value c is compared with b.
    if (!counts && !mValues.empty())
      mValues.pop_front();
    cv::Mat value; // Differences of whole numbers may be negative and broken.
    // The depth of CV_64F is above that of CV_32F, so doubles stay doubles. The conversion also
    // copies, which keeps the history apart from the input's memory.
    inputs[0].convertTo(value, std::max(inputs[0].depth(), CV_32F));
    mValues.push_front(value);
    if (!counts)
      return getLastResult();
    // Drops the oldest value once there are six.
    mValues.resize(std::min<size_t>(mValues.size(), MOST_VALUES));
    return differentiate(step);
  }

  cv::Mat differentiate(double step) const
  {
    const std::deque<cv::Mat>& x = mValues; // the newest first
    // Zeros until the chosen formula has all its values: two, or five.
    if (x.size() < (mUsesFivePoints->getValue() ? MOST_VALUES : 2))
      return floatZerosLike(x[0]);
    // The weights add up to 0, so a constant signal gives about 0. For 4, 3, 2, 1, 0 and step 1
    // the sum is 100 - 144 + 72 - 16 + 0 = 12, hence the slope 1. The newest step stands for all
    // four gaps.
    if (mUsesFivePoints->getValue())
      return (25 * x[0] - 48 * x[1] + 36 * x[2] - 16 * x[3] + 3 * x[4]) / (12 * step);
    cv::Mat difference = x[0] - x[1]; // before it is scaled, so that equal values give exactly 0
    return difference *= 1 / step;
  }

  cv::Mat restart(const Matrices& inputs) override
  {
    mValues.clear();
    // An empty input has no size to make zeros of, so the last result stays.
    return inputs[0].empty() ? getLastResult() : floatZerosLike(inputs[0]);
  }

  static constexpr size_t MOST_VALUES = 5;
  const boost::intrusive_ptr<aux::BoolParameter> mUsesFivePoints =
    new aux::BoolParameter(this, "use five points", false);
  const boost::intrusive_ptr<aux::DoubleParameter> mShortestStep =
    new aux::DoubleParameter(this, "ignore time steps smaller than", 0.002, 0, 10000);
  const boost::intrusive_ptr<aux::DoubleParameter> mLongestStep =
    new aux::DoubleParameter(this, "ignore time steps larger than", 1, 0, 10000);
  std::deque<cv::Mat> mValues;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<NumericalDifferentiation>(
  {"lirka.processing.steps.NumericalDifferentiation", "Numerics", ":/steps/numerical_differentiation.svg",
   "Differentiates the input numerically over time, element-wise.\n"
   "Uses Euler Step OR five point Finite Backwards Difference (using the four past entries and the current one), "
   "selectable via parameter.\n"
   "The delay input is optional and can be used to override the internal estimate of 'dt', the time-step, which by "
   "default comes from the global clock. This will be relevant for scenarios where architectures are large but "
   "require exact results.\n"
   "To avoid big jumps in the output in corner cases, adjust the parameters 'ignore time steps smaller than' and "
   "'ignore time steps larger than', which will prompt resetting of the algorithm in such cases."});
}
}
