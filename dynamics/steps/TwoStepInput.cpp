/*
 * Draws a Gaussian whose center lies between two configured points, at a fraction held in mPlace.
 * Each step first advances the countdown, then lets the external switch, the waiting time or the
 * movement set mPlace, and draws the curve from it last. Changes of size or dimensionality lead to
 * reset(), which clears the times, the direction and the switch state before it draws again.
 */
#include "dynamics/steps/TwoStepInput.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/math/functions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::dyn::steps
{
using aux::BoolParameter;
using aux::DoubleParameter;
using aux::DoubleVectorParameter;

namespace
{
const char* const START_COUNTDOWN = "start_countdown";
const char* const EXTERNAL_SWITCH = "external_switch";
}

TwoStepInput::TwoStepInput()
  : mOutput(declareMatrixOutput("twostep", cv::Mat::zeros(50, 50, CV_32F))),
    mAmplitude(new DoubleParameter(this, "amplitude", 1)),
    mISI(new DoubleParameter(this, "ISI", 500)),
    mDimensionality(new aux::UIntParameter(this, "dimensionality", 2, 1, 4)),
    mSigma(new DoubleVectorParameter(this, "sigma", 2, 3, 0.01, 1000)),
    _mCenters(new DoubleVectorParameter(this, "centers", 2, 10, -10000, 10000)),
    _mSecondCenters(new DoubleVectorParameter(this, "secondCenters", 2, 40, -10000, 10000)),
    mSizes(new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 1000)),
    mCyclic(new BoolParameter(this, "cyclic", false)),
    mContinuousMove(new BoolParameter(this, "continuous move", false)),
    mStopMoving(new BoolParameter(this, "stop moving", true)),
    mMovementTime(new DoubleParameter(this, "MovementTime", 500)),
    mBackAndForth(new BoolParameter(this, "Move Back and Forth", false)),
    mExternalSwitch(new BoolParameter(this, "external Switch", false))
{
  // Either input may be absent: eulerStep() then gets an empty optional and does without it.
  for (const char* input : {START_COUNTDOWN, EXTERNAL_SWITCH})
    declareInput(input, false)->setCheck(proc::typecheck::number());
  onChangeOf({mSizes}, &TwoStepInput::updateMatrixSize);
  onChangeOf({mDimensionality}, &TwoStepInput::updateDimensionality);
  declareSizing({mDimensionality, mSizes});
}

void TwoStepInput::eulerStep(const unit::Time& time)
{
  const auto milliseconds = static_cast<float>(time.value() / 0.001);
  // Without a number at this input the count stands still; a number of 0.1 or less sets it back to
  // 0, and the curve then returns unless the ISI is 0 or the switch is in charge.
  if (const std::optional<double> isCounting = getNumberInput(START_COUNTDOWN))
    mCounted = *isCounting > 0.1F ? mCounted + milliseconds : 0;
  const std::optional<double> switchValue = getNumberInput(EXTERNAL_SWITCH);
  // The switch takes precedence over the countdown, which goes on counting meanwhile. Without the
  // switch, an ISI of 500 and steps of 10 ms let the curve leave in the 50th counted step, since
  // 500 > 500 no longer holds.
  if (mExternalSwitch->getValue() && switchValue)
    followSwitch(*switchValue);
  else if (mISI->getValue() > mCounted)
    returnToStart();
  else
    mPlace = mContinuousMove->getValue() ? move(milliseconds) : 1;
  showTarget();
}

// Only the rise above 0.5 toggles the place, so an input that stays high does so once. From a
// place between the two ends, such as 0.3, the toggle leads to 0.
void TwoStepInput::followSwitch(double value)
{
  if (value > 0.5 && !mIsSwitchOn)
    mPlace = mPlace == 0 ? 1 : 0;
  // Exactly 0.5 counts as neither on nor off and keeps the last state.
  if (value != 0.5)
    mIsSwitchOn = value > 0.5;
}

// Turns the time moved into a place. With a movement time of 500, 250 ms give 0.5 on the way out
// as well as on the way back; 100 ms give 0.2 out, but 0.8 back.
float TwoStepInput::move(float milliseconds)
{
  mMoved += milliseconds;
  const double duration = mMovementTime->getValue();
  // A duration of 0 means arriving at once, and must not become a division by zero.
  auto progress = static_cast<float>(duration > 0 ? mMoved / duration : 1);
  if (mStopMoving->getValue())
    progress = std::min(progress, 1.0F);
  // This comes after the limit of 1, which still satisfies the condition. The turn drops any time
  // beyond the end, and as the direction flips with a progress of 0, the curve stands exactly at
  // the end it has reached.
  if (progress >= 1 && mBackAndForth->getValue())
  {
    progress = mMoved = 0;
    mIsForward = !mIsForward;
  }
  return mIsForward ? progress : 1 - progress;
}

// Interpolates each coordinate linearly: from 10 to 40, a place of 0.5 gives 25, and 1.5, possible
// when the movement does not stop, gives 55. Coordinates without a counterpart in the second list
// keep their first value.
std::vector<double> TwoStepInput::findTarget() const
{
  std::vector<double> target = _mCenters->getValue();
  const std::vector<double>& end = _mSecondCenters->getValue();
  for (size_t i = 0; i < std::min(target.size(), end.size()); ++i)
    target[i] += (end[i] - target[i]) * mPlace;
  return target;
}

// If a list is too short, the exception ends the drawing before setData(), and the output keeps
// its former matrix.
void TwoStepInput::showTarget()
{
  try
  {
    mOutput->setData(aux::math::gaussMatrix(mDimensionality->getValue(), mSizes->getValue(), mAmplitude->getValue(),
                                            mSigma->getValue(), findTarget(), mCyclic->getValue()));
  }
  catch (const std::out_of_range&)
  {
    return; // The lists are too short until they follow the dimensionality.
  }
}

void TwoStepInput::reset()
{
  mCounted = 0;
  mIsSwitchOn = false;
  returnToStart();
  showTarget();
}

// Also runs in every step of the waiting time, so that a movement begins at the first centers,
// forwards and with no time spent.
void TwoStepInput::returnToStart()
{
  mMoved = 0;
  mIsForward = true;
  mPlace = 0;
}

void TwoStepInput::updateMatrixSize()
{
  changeData([this] { reset(); });
}

// All four lists have to reach the new length before reset(), because drawing reads them together.
void TwoStepInput::updateDimensionality()
{
  const unsigned int dimensionality = mDimensionality->getValue();
  for (const auto& parameter : {mSigma, _mCenters, _mSecondCenters})
    parameter->resizeWithDefault(dimensionality);
  mSizes->resizeWithDefault(dimensionality);
  changeData([this] { reset(); });
}

double TwoStepInput::getCenter(unsigned int dimension) const
{
  // The index operator below does not check its range, so this has to come first.
  LIRKA_ASSERT(dimension < this->_mCenters->size());
  return _mCenters->getValue()[dimension];
}

void TwoStepInput::setCenter(unsigned int dimension, double value)
{
  LIRKA_ASSERT(dimension < this->_mCenters->size());
  _mCenters->setValue(dimension, value);
}

double TwoStepInput::getSecondCenter(unsigned int dimension) const
{
  LIRKA_ASSERT(dimension < this->_mSecondCenters->size());
  return _mSecondCenters->getValue()[dimension];
}

void TwoStepInput::setSecondCenter(unsigned int dimension, double value)
{
  LIRKA_ASSERT(dimension < this->_mSecondCenters->size());
  _mSecondCenters->setValue(dimension, value);
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<TwoStepInput>(
  {"lirka.dynamics.steps.TwoStepInput", "Sources", ":/steps/two_step_input.svg",
   "A special GaussInput that allows to switch the center of the Gaussian after a specific amount of time. This might "
   "represent a stimulus in the two-step paradigm."});
}
}
