// How a neural field advances, and what it accepts as input.
#include "auxiliaries/MatData.h"
#include "auxiliaries/convolution/Convolution.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/math/TransferFunction.h"
#include "auxiliaries/math/tools.h"
#include "dynamics/fields/NeuralField.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/gui/dynamicFieldIcons.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/Sum.h"

#include <QWriteLocker>
#include <opencv2/core.hpp>

namespace lirka::dyn
{
void NeuralField::onTrigger(proc::ArgumentsPtr arguments, proc::TriggerPtr trigger)
{
  Dynamics::onTrigger(arguments, trigger);
  tellOutputState();
}

void NeuralField::tellOutputState()
{
  const bool isActive = mIsActive;
  if (mIsToldToBeActive.exchange(isActive) != isActive)
    Q_EMIT outPutValueChanged(isActive);
}

void NeuralField::eulerStep(const unit::Time& time)
{
  // While the other buffers are locked nobody else writes the activation and the output. So they are locked only where
  // others could read what is being written, and never two at once: fields that feed each other would wait in a circle.
  if (!updateInputSum())
    return;
  const cv::Mat output = computeOutput(time.value());
  {
    const QWriteLocker locker(&mSigmoidalActivation->getLock());
    mSigmoidalActivation->setData(output);
  }
  updateOutputState();
  const cv::Mat lateral = mLateralConvolution->convolve(output);
  mLateralInteraction->setData(lateral.isContinuous() ? lateral : lateral.clone());
  {
    const QWriteLocker locker(&mActivation->getLock());
    integrate(time);
  }
  proc::writable(*mCurrentDeltaTime).at<float>(0) = static_cast<float>(time.value());
}

cv::Mat NeuralField::computeOutput(double seconds)
{
  const cv::Mat& activation = mActivation->getData();
  const auto sigmoid = mSigmoid->getValue();
  if (mNoiseCorrelation->getAmplitude() == 0)
    return sigmoid->compute(activation);
  cv::randn(mCorrelatedNoise, 0, 1);
  mCorrelatedNoise = mNoiseConvolution->convolve(mCorrelatedNoise);
  return sigmoid->compute(activation + std::sqrt(seconds) * mCorrelatedNoise);
}

void NeuralField::updateOutputState()
{
  if (!mUpdateIcon->getValue() || !proc::gui::useDynamicFieldIcons())
  {
    mIsActive = false; // The icon would stay as it is for good.
    return;
  }
  const cv::Mat& output = mSigmoidalActivation->getData();
  double maximum = 0;
  int location[4] = {};
  cv::minMaxIdx(output, nullptr, &maximum, nullptr, location);
  if (output.dims == 2)
    for (int i = 0; i < 2; ++i)
      proc::writable(*mLocationOfMaximum).at<float>(i) = static_cast<float>(location[i]);
  const double threshold = mIconThreshold->getValue();
  mIsActive = maximum > threshold || (mIsActive && maximum == threshold);
}

/// Returns false when an input or the field got another shape a moment ago: the input is about to be judged anew.
bool NeuralField::updateInputSum()
{
  proc::steps::Sum::sumSlot(mInput, proc::writable(*mInputSum), true);
  const cv::Mat& activation = mActivation->getData();
  if (mInputSum->getData().size == activation.size)
    return true;
  mInputSum->setData(cv::Mat::zeros(activation.dims, activation.size.p, CV_32F));
  return false;
}

void NeuralField::updateNoise()
{
  cv::Mat& noise = proc::writable(*mNoise);
  cv::randn(noise, 0, 1);
  if (mMultiplicativeInputNoise->getValue())
    cv::multiply(noise, mInputSum->getData(), noise);
  else if (mMultiplicativeActivationNoise->getValue())
    cv::multiply(noise, mActivation->getData(), noise);
}

void NeuralField::integrate(const unit::Time& time)
{
  cv::Mat& u = proc::writable(*mActivation);
  const cv::Mat& sigmoid_u = mSigmoidalActivation->getData();
  const cv::Mat& lateral_interaction = mLateralInteraction->getData();
  const cv::Mat& input_sum = mInputSum->getData();
  LIRKA_ASSERT(u.size == sigmoid_u.size);
  LIRKA_ASSERT(u.size == lateral_interaction.size);
  LIRKA_ASSERT(u.size == input_sum.size);
  updateNoise();
  const auto change = static_cast<float>(lengthIn(*mTimeScale, time));
  const auto noiseGain =
    static_cast<float>(std::sqrt(time.value() / 0.001) / mTimeScale->getValue() * mInputNoiseGain->getValue());
  const auto restingLevel = static_cast<float>(mRestingLevel->getValue());
  const auto inhibition = static_cast<float>(mGlobalInhibition->getValue() * cv::sum(sigmoid_u)[0]);
  const auto* lateral = lateral_interaction.ptr<float>();
  const auto* input = input_sum.ptr<float>();
  const auto* noise = mNoise->getData().ptr<float>();
  auto* activation = u.ptr<float>();
  // In one pass, since large fields are bound by the speed of memory.
  for (size_t i = 0; i < u.total(); ++i)
  {
    const float du = -activation[i] + restingLevel + lateral[i] + inhibition + input[i];
    activation[i] = changedBy(activation[i], change * du + noiseGain * noise[i]);
  }
}

void NeuralField::reset()
{
  const aux::LockSetLocker locker(outputLocks());
  proc::writable(*mActivation).setTo(mRestingLevel->getValue());
  for (const aux::MatDataPtr& data :
       {mInputSum, mLateralInteraction, mSigmoidalActivation, mNoise, mLocationOfMaximum, mCurrentDeltaTime})
    proc::writable(*data).setTo(0);
  mCorrelatedNoise.setTo(0);
  mIsActive = false;
  callWhenFree([this] { tellOutputState(); });
}

// Inputs

proc::DataSlot::VALIDITY NeuralField::determineInputValidity(proc::ConstDataSlotPtr slot, aux::ConstDataPtr data) const
{
  const bool isInput = slot->getRole() == proc::DataRole::INPUT && slot->getName() == "input";
  const aux::ConstMatDataPtr matrix = proc::snapshotOf(data);
  if (isInput && matrix && isMatrixCompatibleInput(matrix->getData()))
    return proc::DataSlot::VALIDITY_VALID;
  slot->setValidityInfo("Expected 32-bit floats of the size of the field, or a single one.");
  return proc::DataSlot::VALIDITY_ERROR;
}

bool NeuralField::isMatrixCompatibleInput(const cv::Mat& matrix) const
{
  if (matrix.empty() || matrix.type() != CV_32F)
    return false;
  if (aux::math::getDimensionalityOf(matrix) == 0)
    return true; // is added to every element
  // What the parameters say may not have been followed yet, or be too large.
  return aux::math::matrixSizesEqual(matrix, proc::snapshotOf(mSigmoidalActivation)->getData());
}
}
