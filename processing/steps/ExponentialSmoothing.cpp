#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/TemporalFunction.h"

namespace lirka::proc::steps
{
/// Smooths a signal by Holt's method: it follows the level and the trend of each element, and forecasts the next value.
/// Every computation counts as one step, however much time has passed.
class ExponentialSmoothing : public TemporalFunction
{
public:
  ExponentialSmoothing() : TemporalFunction({{"input"}}, "forecast") { continueWithOtherInputs(); }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    if (mLevel.empty() || mTrend.empty())
      return begin(inputs[0]);
    const double levelWeight = mLevelFactor->getValue(), trendWeight = mTrendFactor->getValue();
    cv::add(mLevel, mTrend, mNextLevel);
    cv::addWeighted(inputs[0], levelWeight, mNextLevel, 1 - levelWeight, 0, mNextLevel, mNextLevel.depth());
    cv::subtract(mNextLevel, mLevel, mLevel); // is no longer needed
    cv::addWeighted(mLevel, trendWeight, mTrend, 1 - trendWeight, 0, mTrend);
    cv::swap(mLevel, mNextLevel);
    cv::Mat forecast;
    cv::add(mLevel, mTrend, forecast, cv::noArray(), inputs[0].depth());
    return forecast;
  }

  /// The first two inputs give the first level and trend.
  cv::Mat begin(const cv::Mat& input)
  {
    // Whole numbers would lose each small step, and go on elsewhere for ever.
    cv::Mat level;
    input.convertTo(level, std::max(input.depth(), CV_32F));
    if (!mLevel.empty())
      mTrend = level - mLevel;
    mLevel = level;
    return input.clone();
  }

  cv::Mat restart(const Matrices& inputs) override
  {
    mLevel.release();
    mTrend.release();
    return inputs[0].empty() ? getLastResult() : inputs[0].clone();
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mLevelFactor =
    new aux::DoubleParameter(this, "data smoothing factor", 0.1, 0, 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mTrendFactor =
    new aux::DoubleParameter(this, "trend smoothing factor", 0.1, 0, 1);
  cv::Mat mLevel;
  cv::Mat mNextLevel; // keeps its memory between computations
  cv::Mat mTrend;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ExponentialSmoothing>(
  {"lirka.processing.steps.ExponentialSmoothing", "Numerics", ":/steps/exponential_smoothing.svg",
   "Implements element-wise exponential smoothing (over time) and thus smoothes your incoming inputs. Holt (i.e. "
   "double exponential) method. TODO: implement optional triple or single exponential methods."});
}
}
