/*
 * Sets up a step that learns weights between a source and a target, and keeps its parameters, its
 * stored matrices and the input sizes it expects in agreement. Parameter changes arrive in the
 * update and follow methods, which gather them into a new Setting. Where that needs other weights,
 * resetWeights() replaces the weights, the setting and the output in one locked change and then
 * has the inputs judged again; otherwise the setting alone is exchanged. The computation takes its
 * sizes from mSetting and not from the parameters, so the weights and the setting must change
 * together.
 */
#include "dynamics/steps/HebbianConnection.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/math/TransferFunction.h"
#include "auxiliaries/math/functions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/matrices.h"

#include <chrono>
#include <opencv2/core.hpp>
#include <random>

namespace lirka::dyn::steps
{
using aux::BoolParameter;
using aux::DoubleParameter;
using aux::DoubleVectorParameter;
using aux::MatData;
using aux::UIntParameter;
using aux::UIntVectorParameter;
using aux::annotation::SizesRangeHint;

void HebbianConnection::LearningRule::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(OJA, "Oja's Rule"));
  table.def(aux::Enum(BCM, "BCM Rule"));
}

namespace
{
using TransferFunctionParameter = aux::ObjectParameterTemplate<aux::math::TransferFunction>;

// The step at 0.5 makes an on or off gate of an activation: 0.4 gives 0 and 0.6 gives 1.
TransferFunctionParameter* createStepFunction(aux::Configurable* owner, const std::string& name)
{
  return new TransferFunctionParameter(owner, name, boost::make_shared<aux::math::HeavisideSigmoid>(0.5));
}

// The BCM parameters are built with this object as their owner, so it must exist before them. That
// holds because the class declares mBcmParameters ahead of them, and members are initialized in
// the order of their declaration.
aux::ConfigurablePtr createChild()
{
  const auto child = boost::make_shared<aux::Configurable>();
  child->postConstructor();
  return child;
}
}

// The slots must be declared before the last call, which ends in resetWeights() and judges inputs
// by name. That call runs the chain once by hand, through updateSizes() and followSetting(). The
// default Setting has no sizes, so it differs from the one read there and the first weights are
// made.
HebbianConnection::HebbianConnection()
  : mConnectionWeights(new MatData),
    mTheta(new MatData),
    mWeightOutput(new MatData),
    mWeightedInput(new MatData),
    mWeightedInputSum(new MatData(cv::Mat::zeros(1, 1, CV_32F))),
    mSetting(std::make_shared<Setting>()),
    mLearningRule(new aux::EnumParameter(this, "learning rule", LearningRule::typePtr(), LearningRule::OJA)),
    mTimeScale(new DoubleParameter(this, "time scale", 0)),
    mTimeScaleDecay(new DoubleParameter(this, "time scale decay", 0)),
    mSourceDimension(new UIntParameter(this, "source dimension", 1, 0, 3)),
    mSourceSizes(new UIntVectorParameter(this, "source sizes", 1, 50, 1, 5000)),
    mTargetDimension(new UIntParameter(this, "target dimension", 2, 0, 3)),
    mTargetSizes(new UIntVectorParameter(this, "target sizes", 2, 50, 1, 5000)),
    mLearningRate(new DoubleParameter(this, "learning rate", 0.01)),
    mSourceSigmoid(createStepFunction(this, "f (source sigmoid)")),
    mRewardSigmoid(createStepFunction(this, "g (reward sigmoid)")),
    mTargetSigmoid(new TransferFunctionParameter(this, "h (target sigmoid)",
                                                 boost::make_shared<aux::math::LinearTransferFunction>())),
    mUseFixedRewardDuration(new BoolParameter(this, "fixed reward duration", false)),
    mRewardDuration(new DoubleParameter(this, "reward duration", 200)),
    mUseManualWeights(new BoolParameter(this, "manual weights", false)),
    mWeightCenters(new DoubleVectorParameter(this, "weight centers", 2, 3)),
    mWeightSigmas(new DoubleVectorParameter(this, "weight sigmas", 2, 3)),
    mWeightAmplitude(new DoubleParameter(this, "weight amplitude", 6)),
    mWeightInitBase(new DoubleParameter(this, "weight init value", 0)),
    mWeightInitNoise(new DoubleParameter(this, "weight init noise", 0.001)),
    mBcmParameters(createChild()),
    mTauWeights(new DoubleParameter(mBcmParameters.get(), "tau weights", 1)),
    mTauTheta(new DoubleParameter(mBcmParameters.get(), "tau theta", 10000)),
    mMinThetaValue(new DoubleParameter(mBcmParameters.get(), "min theta value", 0)),
    mUseFixedTheta(new BoolParameter(mBcmParameters.get(), "use fixed theta", false)),
    mFixedTheta(new DoubleParameter(mBcmParameters.get(), "fixed theta value", 0.5, 0, 1))
{
  mIsXMLExportable = true;
  mXMLExportNames = {"learning rate",  "fixed reward duration", "reward duration", "manual weights",
                     "weight centers", "weight sigmas",         "weight amplitude"};
  addConfigurableChild("BCM Parameters", mBcmParameters);
  mSourceDimension->addDeprecatedName("input dimension");
  mSourceSizes->addDeprecatedName("input sizes");
  mTargetDimension->addDeprecatedName("association dimension");
  mTargetSizes->addDeprecatedName("association sizes");
  mWeightInitBase->markAdvanced(true);
  mWeightInitNoise->markAdvanced(true);
  declareSlots();
  // Resetting announces, which may make other steps read the data at once: it must not run under the locks.
  registerFunction(
    "reset Weights", [this] { resetWeights(); }, false);
  followParameters();
  updateLearningRule();
}

void HebbianConnection::declareSlots()
{
  declareInput("target field", false);
  declareInput("reward signal", false);
  declareInput("source node", false);
  // The buffer has thresholds of some size from the beginning. resetWeights() replaces them by
  // ones of the target's sizes as soon as the BCM rule is chosen.
  mTheta->setData(initializeTheta({7, 7, 10}));
  declareBuffer("weights", mConnectionWeights)->setSerializable(true);
  declareBuffer("bcm theta", mTheta)->setSerializable(true);
  declareOutput("learned output", mWeightOutput);
  declareOutput("weighted input", mWeightedInput);
  declareOutput("weighted input sum", mWeightedInputSum);
}

// Following the parameters

void HebbianConnection::followParameters()
{
  // The init value and the init noise are not followed here: they count when the weights are next
  // made. Learning rate, time scales and sigmoids are read anew during the computation and need no
  // follower either.
  onChangeOf({mLearningRule}, &HebbianConnection::updateLearningRule);
  onChangeOf({mSourceDimension, mSourceSizes, mTargetDimension, mTargetSizes}, &HebbianConnection::updateSizes);
  onChangeOf({mUseManualWeights, mWeightCenters, mWeightSigmas, mWeightAmplitude}, &HebbianConnection::followSetting);
  onChangeOf({mUseFixedRewardDuration, mUseManualWeights}, &HebbianConnection::updateConstantParameters);
  onChangeOf({mUseFixedTheta}, &HebbianConnection::toggleFixedTheta);
  onChangeOf({mFixedTheta}, &HebbianConnection::followFixedTheta);
}

void HebbianConnection::updateLearningRule()
{
  const bool isBcm = mLearningRule->getValue() == LearningRule::BCM;
  for (const auto& dimension : {mSourceDimension, mTargetDimension})
  {
    // Opening the lower limit first keeps the range from being empty on the way. After BCM the
    // limits are 3 to 3, and an upper limit of 2 would lie below the lower one. Oja ends with 0 to
    // 2, BCM with 3 to 3.
    dimension->setLowerLimit(0);
    dimension->setUpperLimit(isBcm ? 3 : 2);
    dimension->setLowerLimit(isBcm ? 3 : 0);
  }
  // BCM weights cannot be chosen by hand. The switch has to be off before updateSizes() reads the
  // setting, or manual values would become part of it.
  if (isBcm)
    mUseManualWeights->setValue(false, true);
  updateConstantParameters();
  updateSizes();
}

void HebbianConnection::updateSizes()
{
  proc::fitSizes(*mSourceDimension, *mSourceSizes);
  proc::fitSizes(*mTargetDimension, *mTargetSizes);
  // Centers and sigmas need one entry for each dimension of the weights. A setting with a problem
  // has no weight sizes, and resizing to zero entries would drop the values that users entered.
  const Setting setting = readSetting();
  if (!setting.findProblem())
    for (const auto& parameter : {mWeightCenters, mWeightSigmas})
      parameter->resizeWithDefault(setting.weightSizes().size());
  updateSizesRanges(proc::rangesOf(setting.source), proc::rangesOf(setting.target));
  followSetting();
}

/// A configuration announces also what it leaves. Weights stay that are no longer chosen by hand.
void HebbianConnection::followSetting()
{
  // Switching manual weights off leaves the list empty, so the present weights stay and only the
  // setting is exchanged. A new amplitude of 7 instead of 6 while the switch is on makes the lists
  // differ and starts the weights anew, as does a source of 60 instead of 50.
  const auto former = std::atomic_load(&mSetting), setting = std::make_shared<const Setting>(readSetting());
  const bool isLeft = setting->manual.empty() || setting->manual == former->manual;
  if (isLeft && setting->hasSizesOf(*former))
    changeData([&] { std::atomic_store(&mSetting, setting); }); // A computation reads it many times.
  else
    resetWeights();
}

void HebbianConnection::updateSizesRanges(const Ranges& source, const Ranges& target)
{
  changeData([&] {
    mConnectionWeights->setAnnotation(boost::make_shared<SizesRangeHint>(source));
    mWeightOutput->setAnnotation(boost::make_shared<SizesRangeHint>(target));
  });
}

// The fixed theta value takes part only under the BCM rule and with its switch on, so a change of
// either has to lead here.
void HebbianConnection::updateConstantParameters()
{
  const bool isBcm = mLearningRule->getValue() == LearningRule::BCM;
  const auto setConstant = [](std::initializer_list<aux::ParameterPtr> parameters, bool isConstant) {
    for (const aux::ParameterPtr& parameter : parameters)
      parameter->setConstant(isConstant);
  };
  setConstant({mRewardDuration}, !mUseFixedRewardDuration->getValue());
  setConstant({mUseManualWeights, mTimeScale, mTimeScaleDecay}, isBcm);
  setConstant({mWeightCenters, mWeightSigmas, mWeightAmplitude}, !mUseManualWeights->getValue());
  setConstant({mTauWeights, mTauTheta, mMinThetaValue, mUseFixedTheta}, !isBcm);
  setConstant({mFixedTheta}, !isBcm || !mUseFixedTheta->getValue());
}

void HebbianConnection::toggleFixedTheta()
{
  // Switching the fixed threshold off leaves the matrix as it is, and updateTheta() goes on from
  // those values.
  updateConstantParameters();
  if (mUseFixedTheta->getValue())
    applyFixedTheta();
}

/// A configuration announces also what it leaves. Thresholds stay that have been learned.
void HebbianConnection::followFixedTheta()
{
  if (mFixedTheta->getValue() != mAppliedTheta)
    applyFixedTheta();
}

void HebbianConnection::applyFixedTheta()
{
  // Remembered so that followFixedTheta() can tell a new value from one that is merely announced
  // again.
  mAppliedTheta = mFixedTheta->getValue();
  changeData([this] { proc::writable(*mTheta).setTo(mAppliedTheta); });
}

// What the weights are made for

HebbianConnection::Setting HebbianConnection::readSetting() const
{
  std::vector<double> manual;
  if (mUseManualWeights->getValue())
  {
    // The order is amplitude, centers, sigmas: an amplitude of 6 and two dimensions give {6, c0,
    // c1, s0, s1}. followSetting() compares the list as a whole and takes an empty one to mean
    // that nothing is chosen by hand.
    manual = {mWeightAmplitude->getValue()};
    for (const auto& parameter : {mWeightCenters, mWeightSigmas})
      manual.insert(manual.end(), parameter->getValue().begin(), parameter->getValue().end());
  }
  return {mLearningRule->getValue().id(), mSourceSizes->getValue(), mTargetSizes->getValue(), manual};
}

const char* HebbianConnection::Setting::findProblem() const
{
  // A node counts as zero dimensions. Two 1D fields pass with 1 + 1 = 2, as does a node with a 2D
  // field, but a 1D field with a 2D field makes 3.
  if (rule == LearningRule::OJA)
    return source.size() + target.size() <= 2 ? nullptr : "Current Set of Dimensions is not supported yet!";
  if (rule != LearningRule::BCM)
    return "DetermineInputDimension did not recognize the Learning Rule! This should not happen!";
  // Both lengths are checked first, since the elements are read only when they exist.
  if (source.size() == 3 && target.size() == 3 && source[0] == target[0] && source[1] == target[1])
    return nullptr;
  return "Your current setting for the BCM learn rule is not yet implemented.\nCurrent implementation requires a 3D "
         "Input and a 3D Association, which have the same sizes in the first two dimensions";
}

HebbianConnection::Sizes HebbianConnection::Setting::weightSizes() const
{
  if (findProblem())
    return {};
  // Under Oja a source {50} and a target {40} give {50, 40}, and a node adds nothing. Under BCM
  // {7, 7, 10} and {7, 7, 5} give {7, 7, 10, 5}. The computation walks the weights in this order.
  Sizes sizes = source;
  // The BCM rule connects all features at each of the places that both fields share.
  sizes.insert(sizes.end(), rule == LearningRule::BCM ? target.begin() + 2 : target.begin(), target.end());
  return sizes;
}

// What the matrices start with

cv::Mat HebbianConnection::zeros(const Sizes& sizes) { return proc::zerosOfShape(sizes.size(), sizes); }

cv::Mat HebbianConnection::initializeWeights(const Setting& setting) const
{
  cv::Mat weights = zeros(setting.weightSizes());
  // Zeros are no dead end for BCM, as changeByBcm() does not multiply by the weights.
  if (setting.rule != LearningRule::OJA)
    return weights;
  if (!mUseManualWeights->getValue())
  {
    std::mt19937 generator(std::chrono::steady_clock::now().time_since_epoch().count());
    std::uniform_int_distribution<int> numbers(0, 32767);
    // The noise is the other end of the range, not a width around the base. With 0 and 0.001 a
    // draw of 0 gives 0 and one of 32767 gives 0.001; a base of 1 would spread the weights between
    // 1 and 0.001.
    const double first = mWeightInitBase->getValue(), last = mWeightInitNoise->getValue();
    std::generate(weights.begin<float>(), weights.end<float>(),
                  [&] { return static_cast<float>(first + (last - first) * numbers(generator) / 32767); });
    return weights;
  }
  // A bell over the target makes sense only from a node, where the weights have the target's
  // shape. It takes one center and one sigma for each dimension, hence the checks. Two nodes share
  // a single weight, which takes the amplitude itself.
  const size_t dimensions = setting.target.size();
  if (setting.source.empty() && dimensions > 0 && mWeightSigmas->size() == dimensions
      && mWeightCenters->size() == dimensions)
    return aux::math::gaussMatrix(dimensions, setting.target, mWeightAmplitude->getValue(), mWeightSigmas->getValue(),
                                  mWeightCenters->getValue(), true);
  weights.at<float>(0) = static_cast<float>(mWeightAmplitude->getValue());
  return weights;
}

cv::Mat HebbianConnection::initializeTheta(const Sizes& sizes) const
{
  return zeros(sizes) + (mUseFixedTheta->getValue() ? mFixedTheta->getValue() : 0.5);
}

void HebbianConnection::resetWeights()
{
  const char* problem = nullptr;
  // The problem text is a literal, so the pointer stays valid after the setting and the lock are
  // gone. It is reported at the end, outside the change.
  changeData([&] {
    const auto setting = std::make_shared<const Setting>(readSetting());
    const cv::Mat weights = initializeWeights(*setting);
    if (setting->rule == LearningRule::BCM)
      mTheta->setData(initializeTheta(setting->target));
    mConnectionWeights->setData(weights);
    // zeroOutput() reads both the weights and mSetting, so it must come after them. Called
    // earlier, it would give an output of the former sizes.
    std::atomic_store(&mSetting, setting);
    mWeightOutput->setData(zeroOutput());
    problem = setting->findProblem();
  });
  // These two inputs are judged by the sizes in mSetting, which may just have changed. The reward
  // signal needs no new judgement, since it is one value in every setting.
  revalidateInputSlot("source node");
  revalidateInputSlot("target field");
  if (problem)
    setState(STATE_CAUTION, problem);
}

// The weights and thresholds are left alone, so what was learned outlasts a reset. mRewardTime
// needs no care, because isLearning() sets it to zero when a reward finds the window closed.
void HebbianConnection::reset()
{
  mLearningWindowOpen = false; // A reward that goes on counts anew, as in each trial of an experiment.
  // They keep their sizes, on which the steps behind rely.
  for (const aux::MatDataPtr& data : {mWeightOutput, mWeightedInput, mWeightedInputSum})
    proc::writable(*data).setTo(0);
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<HebbianConnection>(
  {"lirka.dynamics.HebbianConnection", "DFT", ":/steps/hebbian_connection.svg",
   "A looped step that learns a projection between a node and a field according to a Hebbian rule.\nweightchange = "
   "learnrate * f(source)*g(reward)*(h(target)-weights)"});
}
}
