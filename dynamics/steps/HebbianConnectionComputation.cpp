// How a Hebbian connection learns, and what it shows.
#include "auxiliaries/MatData.h"
#include "auxiliaries/math/TransferFunction.h"
#include "auxiliaries/math/tools.h"
#include "dynamics/steps/HebbianConnection.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"

#include <opencv2/core.hpp>

namespace lirka::dyn::steps
{
// Learns first and shows afterwards, so the output already contains the change of this step.
// Learning needs all three inputs, while the output needs only the source. An input that is absent
// or of other sizes arrives as an empty matrix and leaves the weights as they are.
void HebbianConnection::eulerStep(const unit::Time& time)
{
  if (const char* problem = mSetting->findProblem())
    return setState(STATE_CAUTION, problem); // The output has been zero since the setting was made.
  // Both matrices are stored with the architecture and may come back in sizes other than those
  // set. The loops below go through raw pointers by the sizes of the setting, so a mismatch would
  // take them out of bounds.
  expectToFit(proc::hasShape(mConnectionWeights->getData(), mSetting->weightSizes())
                && (mSetting->rule != LearningRule::BCM || proc::hasShape(mTheta->getData(), mSetting->target)),
              "reset Weights");
  const cv::Mat source = inputOf("source node", mSetting->source);
  const cv::Mat target = inputOf("target field", mSetting->target);
  const cv::Mat reward = inputOf("reward signal", {});
  // The time is in seconds and the reward duration in milliseconds: 0.02 becomes 20.
  if (!source.empty() && !target.empty() && !reward.empty() && isLearning(time.value() / 0.001, source, target, reward))
  {
    const cv::Mat change = computeWeightChange(time, source, target, reward);
    if (!change.empty())
      proc::writable(*mConnectionWeights) += change;
  }
  mWeightOutput->setData(source.empty() ? zeroOutput() : computeOutput(source));
  updateWeightedInput();
}

bool HebbianConnection::isLearning(double milliseconds, const cv::Mat& source, const cv::Mat& target,
                                   const cv::Mat& reward)
{
  // Without a fixed duration the answer is always true, and the reward acts later, inside the
  // learning rule. With one, a window opens at the start of a reward and closes when the reward
  // ends. Silent nodes are asked again in each step, so the window can still open later during the
  // same reward.
  const bool isRewarded = mRewardSigmoid->getValue()->compute(reward.at<float>(0)) > 0;
  const bool hasWindow = mUseFixedRewardDuration->getValue();
  if (isRewarded && hasWindow && !mLearningWindowOpen)
  {
    // Two nodes that are both silent have nothing to learn from this reward.
    mLearningWindowOpen = !mSetting->source.empty() || !mSetting->target.empty()
                          || mSourceSigmoid->getValue()->compute(source.at<float>(0)) >= 0.5f
                          || mTargetSigmoid->getValue()->compute(target.at<float>(0)) >= 0.5f;
    mRewardTime = 0;
  }
  // The present step is counted before the comparison. With a duration of 200 and steps of 20, the
  // first nine steps learn (20 to 180) and the tenth does not, as 200 is not below 200. The window
  // stays marked as open then, so a lasting reward cannot start another one.
  if (isRewarded)
    mRewardTime += milliseconds;
  else if (hasWindow)
    mLearningWindowOpen = false;
  return !hasWindow || (mLearningWindowOpen && mRewardTime < mRewardDuration->getValue());
}

// Learning rules

cv::Mat HebbianConnection::computeWeightChange(const unit::Time& time, const cv::Mat& source, const cv::Mat& target,
                                               const cv::Mat& reward)
{
  const cv::Mat x = mSourceSigmoid->getValue()->compute(source);
  const cv::Mat y = mTargetSigmoid->getValue()->compute(target);
  const float r = mRewardSigmoid->getValue()->compute(reward.at<float>(0));
  if (mSetting->rule == LearningRule::OJA)
    return changeByOja(time.value(), x, y, r);
  // The change must be computed before updateTheta(), so that it uses the thresholds from before
  // this step. They move even when the reward is too weak for the weights to change.
  const cv::Mat change = r > 0.5f ? changeByBcm(time.value(), x, y) : cv::Mat();
  if (!mUseFixedTheta->getValue())
    updateTheta(time.value(), y);
  return change;
}

namespace
{
/// One value that is no number would spoil a weight for ever.
float finiteOrZero(float change) { return std::isfinite(change) ? change : 0; }
}

cv::Mat HebbianConnection::changeByOja(double seconds, const cv::Mat& source, const cv::Mat& target, float reward) const
{
  // Weights move towards a goal p. From a node it is the target, gated by the source; from a field
  // to a node it is the source, gated by the target. Between fields it is the outer product. It
  // has one value for each weight, in the same order. Both activations have passed their sigmoids
  // already.
  const bool isFromNode = mSetting->source.empty();
  const bool isBetweenFields = !isFromNode && !mSetting->target.empty();
  const cv::Mat goal = isBetweenFields ? aux::math::outerProduct({source, target}) : isFromNode ? target : source;
  // Between fields the reward does not count.
  const float gate = isBetweenFields ? 1 : (isFromNode ? source : target).at<float>(0) * reward;
  const float speed = static_cast<float>(mLearningRate->getValue()) * gate;

  // Without a time scale each step counts fully, however long it is. With a scale of 100 ms a step
  // of 0.02 s gives a factor of 0.2. A decay scale of 0 follows the growth, and a negative one
  // turns the timing off altogether.
  const double timeScale = mTimeScale->getValue(), timeScaleDecay = mTimeScaleDecay->getValue();
  const bool isTimed = timeScale > 0 && timeScaleDecay >= 0;
  const double growth = isTimed ? seconds / (timeScale * 0.001) : 1;
  const double decay = isTimed && timeScaleDecay > 0 ? seconds / (timeScaleDecay * 0.001) : growth;

  const cv::Mat& weights = mConnectionWeights->getData();
  cv::Mat change(weights.size(), CV_32F);
  const auto *w = weights.ptr<float>(), *p = goal.ptr<float>();
  auto* d = change.ptr<float>();
  // The goal itself blends the two factors: p = 1 uses growth alone and p = 0 decay alone. With a
  // rate of 0.01, an open gate and no time scale, a weight of 0 with p = 1 gains 0.01.
  for (size_t i = 0; i < weights.total(); ++i)
    d[i] = finiteOrZero(static_cast<float>((p[i] - w[i]) * speed * ((1 - p[i]) * decay + p[i] * growth)));
  return change;
}

// Places run at the same time and without a lock, so the work may write only to the part of a
// matrix that belongs to its place. The first two sizes are read unchecked, which needs a BCM
// setting without a problem.
void HebbianConnection::forEachPlace(const boost::function<void(size_t)>& work) const
{
  cv::parallel_for_(cv::Range(0, mSetting->source[0] * mSetting->source[1]), [&](const cv::Range& places) {
    for (int place = places.start; place < places.end; ++place)
      work(place);
  });
}

// A target above its threshold strengthens the weight, one below weakens it. With a rate of 0.01,
// a step of 0.02 s and a tau of 1 ms the speed is 0.2. For x = 1 and theta = 0.5, y = 1 then adds
// 0.2 and y = 0.25 takes away 0.025.
cv::Mat HebbianConnection::changeByBcm(double seconds, const cv::Mat& source, const cv::Mat& target) const
{
  const size_t sources = mSetting->source[2], targets = mSetting->target[2];
  const auto speed =
    static_cast<float>(mLearningRate->getValue()) * static_cast<float>(seconds / (mTauWeights->getValue() * 0.001));
  cv::Mat change = zeros(mSetting->weightSizes());
  forEachPlace([&](size_t place) {
    const float* x = source.ptr<float>() + place * sources;
    const float* y = target.ptr<float>() + place * targets;
    const float* theta = mTheta->getData().ptr<float>() + place * targets;
    float* d = change.ptr<float>() + place * sources * targets;
    // Source features form the outer loop, as in weightSizes(); projectFeatures() relies on the
    // same order. A threshold of 0 makes the quotient infinite or not a number, and such a change
    // counts as 0.
    for (size_t k = 0; k < sources; ++k)
      for (size_t l = 0; l < targets; ++l)
        *d++ = finiteOrZero((x[k] / theta[l]) * (speed * y[l] * (y[l] - theta[l])));
  });
  return change;
}

// Each threshold drifts towards the square of its target value and stops at the lowest value
// allowed. With a tau of 10000 ms, a step of 0.02 s and y = 1, a threshold of 0.5 becomes 0.501.
void HebbianConnection::updateTheta(double seconds, const cv::Mat& target)
{
  const auto speed = static_cast<float>(seconds / (mTauTheta->getValue() * 0.001));
  const auto lowest = static_cast<float>(mMinThetaValue->getValue());
  cv::Mat& thresholds = proc::writable(*mTheta);
  const auto* y = target.ptr<float>();
  auto* theta = thresholds.ptr<float>();
  for (size_t i = 0; i < thresholds.total(); ++i)
    theta[i] = std::max(theta[i] + finiteOrZero((y[i] * y[i] - theta[i]) * speed), lowest);
}

// Outputs

cv::Mat HebbianConnection::computeOutput(const cv::Mat& source) const
{
  // The source sigmoid shapes the output only when one end is a node under Oja's rule. Between
  // fields, and under BCM, the source goes through the weights as it is.
  if (mSetting->rule == LearningRule::BCM)
    return projectFeatures(source);
  const cv::Mat& weights = mConnectionWeights->getData();
  const auto sigmoid = mSourceSigmoid->getValue();
  if (mSetting->source.empty())
    return weights * sigmoid->compute(source.at<float>(0));
  if (mSetting->target.empty())
    return cv::Mat(1, 1, CV_32F, cv::Scalar(weights.dot(sigmoid->compute(source))));
  // For N source and M target values the weights are N x M and the source is a column, so the
  // product is a column of M values.
  return weights.t() * source;
}

// Each target feature sums over the source features of its own place. With x = {1, 2} and weights
// 3 and 4 towards one feature it becomes 1 * 3 + 2 * 4 = 11.
cv::Mat HebbianConnection::projectFeatures(const cv::Mat& source) const
{
  const size_t sources = mSetting->source[2], targets = mSetting->target[2];
  cv::Mat output = zeros(mSetting->target);
  forEachPlace([&](size_t place) {
    const float* x = source.ptr<float>() + place * sources;
    const float* w = mConnectionWeights->getData().ptr<float>() + place * sources * targets;
    float* y = output.ptr<float>() + place * targets;
    for (size_t k = 0; k < sources; ++k)
      for (size_t l = 0; l < targets; ++l)
        y[l] += x[k] * *w++;
  });
  return output;
}

cv::Mat HebbianConnection::zeroOutput() const
{
  const Sizes& target = mSetting->target;
  if (mSetting->findProblem())
    return mSetting->rule == LearningRule::BCM && target.size() > 2 ? zeros({target[0], target[1]}) : zeros({});
  // A field source goes through computeOutput(), so this is what a silent source would show.
  // Towards a node, a sigmoid that is not 0 at 0 can make it differ from zero.
  return mSetting->source.empty() ? zeros(target) : computeOutput(zeros(mSetting->source));
}

// Weights and target can be multiplied value by value when they have the same shape, as from a
// node to a field. Otherwise a blank matrix and a sum of 0 are shown. The sum reads the product,
// so it has to follow it.
void HebbianConnection::updateWeightedInput()
{
  const cv::Mat target = inputOf("target field", mSetting->target);
  const cv::Mat& weights = mConnectionWeights->getData();
  const bool areComparable = !target.empty() && weights.size == target.size;
  mWeightedInput->setData(areComparable ? weights.mul(target) : cv::Mat::zeros(100, 100, CV_32F));
  proc::writable(*mWeightedInputSum).setTo(areComparable ? cv::sum(mWeightedInput->getData())[0] : 0);
}

// Inputs

cv::Mat HebbianConnection::inputOf(const std::string& name, const Sizes& sizes) const
{
  // The step before may have changed its output and not announced it yet.
  const aux::ConstMatDataPtr data = getMatrixInput(name);
  if (!data || !proc::hasShape(data->getData(), sizes))
    return cv::Mat();
  // The loops above run through a pointer to the first value, which needs a matrix without gaps
  // between its rows. One with gaps is therefore copied.
  const cv::Mat matrix = sizes.size() == 1 ? proc::asColumn(data->getData()) : data->getData();
  return matrix.isContinuous() ? matrix : matrix.clone();
}

proc::DataSlot::VALIDITY HebbianConnection::determineInputValidity(proc::ConstDataSlotPtr slot,
                                                                   aux::ConstDataPtr data) const
{
  // Loaded once, so that the judgement rests on a single setting even if resetWeights() replaces
  // it meanwhile. The reward signal falls through to empty sizes, which stand for a single value.
  const auto setting = std::atomic_load(&mSetting);
  const std::string& name = slot->getName();
  const Sizes sizes = name == "target field" ? setting->target : name == "source node" ? setting->source : Sizes();
  const aux::ConstMatDataPtr matrix = proc::snapshotOf(data);
  if (matrix && proc::hasShape(matrix->getData(), sizes))
    return proc::DataSlot::VALIDITY_VALID;
  slot->setValidityInfo("Expected 32-bit floats of the sizes that are set for this input.");
  return proc::DataSlot::VALIDITY_ERROR;
}

void HebbianConnection::inputConnectionChanged(const std::string& name)
{
  // The weighted input depends on the target, so connecting or removing one shows at once and does
  // not wait for the next step.
  if (name == "target field")
    changeData([this] { updateWeightedInput(); });
}
}
