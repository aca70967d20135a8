/*
 * Moves a point towards a target like a damped spring, with a stiffness for each dimension. Each
 * step finds the acceleration from distance and velocity, then updates the velocity and from it
 * the position, and copies all three to the outputs. An optional input can take over the position
 * while its peak detector is above 0.5. With cyclic restrictions, distances take the shorter way
 * round and positions wrap at the limits. Edits of K and B are converted into each other, so that
 * both describe the same damping ratio D.
 */
#include "dynamics/steps/HarmonicOscillator.h"

#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/typecheck/typecheck.h"

#include <QScopedValueRollback>

namespace lirka::dyn::steps
{
using aux::DoubleVectorParameter;

namespace
{
const char* const LAMBDA = "lambda";
const char* const OVERWRITE_INPUT = "overwriteInput";
const char* const OVERWRITE_PEAK_DETECTOR = "overwritePeakDetector";

/// Users may give a list any length.
double entryOf(const DoubleVectorParameter& parameter, int dimension)
{
  // Each access by dimension goes through this check, so that a list that is too short gives a
  // readable error and not a read past its end.
  const std::vector<double>& values = parameter.getValue();
  if (static_cast<size_t>(dimension) >= values.size())
    throw std::out_of_range("The parameter \"" + parameter.getName() + "\" has " + std::to_string(values.size())
                            + " entries, but needs one for each dimension.");
  return values[dimension];
}

// With a ratio of 1 this is critical damping: a stiffness of 4 gives 2 * 2 * 1 = 4. A negative
// stiffness counts as 0, since its root would be NaN.
double dampingOf(double stiffness, double dampingRatio)
{
  return 2 * std::sqrt(std::max(stiffness, 0.0)) * dampingRatio;
}
/// But for rounding.
bool areClose(double first, double second) { return std::abs(first - second) <= 1e-9 * std::abs(second); }
// This is the inverse of dampingOf: a damping of 4 with ratio 1 gives (4 / 2)² = 4. The ratio must
// not be 0, which follow() rules out.
double stiffnessOf(double damping, double dampingRatio) { return std::pow(damping / (2 * dampingRatio), 2); }
}

HarmonicOscillator::HarmonicOscillator()
  : mPositionOutput(declareMatrixOutput("p", cv::Mat::zeros(2, 1, CV_32F))),
    mVelocityOutput(declareMatrixOutput("pDot", cv::Mat::zeros(2, 1, CV_32F))),
    mAccelerationOutput(declareMatrixOutput("pDotDot", cv::Mat::zeros(2, 1, CV_32F))),
    mDimensionality(new aux::UIntParameter(this, "dimensionality", 2, 1, 7)),
    mInitialPosition(new DoubleVectorParameter(this, "Initial Position", 2, 4)),
    mK(new DoubleVectorParameter(this, "K", 2, 4)),
    mB(new DoubleVectorParameter(this, "B", 2, 4)),
    mD(new aux::DoubleParameter(this, "D", 1)),
    mCyclicRestrictions(new aux::BoolParameter(this, "cyclic restrictions", false)),
    mLowerRestrictions(new DoubleVectorParameter(this, "lower restrictions", 1, 0)),
    mUpperRestrictions(new DoubleVectorParameter(this, "upper restrictions", 1, 0)),
    mPosition(2, 1),
    mVelocity(2, 1)
{
  declareInput(LAMBDA);
  declareInput(OVERWRITE_INPUT, false);
  declareInput(OVERWRITE_PEAK_DETECTOR, false)->setCheck(proc::typecheck::number());
  // The outputs start as zeros; this puts the initial position into them.
  reset();
  onChangeOf({mInitialPosition}, &HarmonicOscillator::updateMatrixSize);
  onChangeOf({mK}, &HarmonicOscillator::updateDampingK);
  onChangeOf({mB}, &HarmonicOscillator::updateDampingB);
  onChangeOf({mDimensionality}, &HarmonicOscillator::updateDimensionality);
  onChangeOf({mCyclicRestrictions}, &HarmonicOscillator::completeRestrictions);
  declareSizing({mDimensionality});
}

void HarmonicOscillator::eulerStep(const unit::Time& time)
{
  const unsigned int size = mDimensionality->getValue();
  const aux::ConstMatDataPtr lambda = getMatrixInput(LAMBDA);
  // The parameter, the input and the stored position change one after another, so their sizes can
  // differ for a while.
  if (!lambda || !proc::hasShape(lambda->getData(), {size}) || !proc::hasShape(mPosition, {size}))
    return; // until everything has followed the dimensionality
  cv::Mat_<float> target = proc::asColumn(lambda->getData());
  if (isOverwritten())
  {
    // The loop below writes to the position, so it needs memory of its own and not that of the
    // input. With the target equal to it, the spring has no pull and the remaining velocity is
    // only damped.
    mPosition = proc::asColumn(getMatrixInput(OVERWRITE_INPUT)->getData()).clone();
    target = mPosition.clone();
  }
  for (int i = 0; i < mPosition.rows; ++i)
  {
    const double stiffness = entryOf(*mK, i);
    // The damping is derived from K and D here; B itself is not read. With K 4, D 1, position 4,
    // target 3 and no velocity, the acceleration is -4.
    const double acceleration =
      -stiffness * findDistance(i, mPosition(i), target(i)) - dampingOf(stiffness, mD->getValue()) * mVelocity(i);
    proc::writable(*mAccelerationOutput).at<float>(i) = static_cast<float>(acceleration);
    // The position uses the velocity that was just updated, which keeps an oscillation more stable
    // than the old one would. In a step of 0.01, an acceleration of -4 changes a resting velocity
    // by -0.04 and the position by -0.0004.
    mVelocity(i) = changedBy(mVelocity(i), time.value() * acceleration);
    mPosition(i) = static_cast<float>(wrap(i, changedBy(mPosition(i), time.value() * mVelocity(i))));
  }
  mPosition.copyTo(proc::writable(*mPositionOutput));
  mVelocity.copyTo(proc::writable(*mVelocityOutput));
}

bool HarmonicOscillator::isOverwritten() const
{
  // The shape is tested here because eulerStep takes over the matrix without looking at it again.
  // Without a peak detector the comparison is false.
  const aux::ConstMatDataPtr position = getMatrixInput(OVERWRITE_INPUT);
  return position && proc::hasShape(position->getData(), {mDimensionality->getValue()})
         && getNumberInput(OVERWRITE_PEAK_DETECTOR) > 0.5;
}

double HarmonicOscillator::findDistance(int dimension, double position, double target) const
{
  // A distance of 0 leaves only the damping, so the movement comes to rest. NaN would stay in
  // velocity and position for good.
  if (std::isnan(target)) // as a rate code is while its field has no peak
    return 0;
  const double distance = position - target;
  if (!mCyclicRestrictions->getValue())
    return distance;
  const double period = entryOf(*mUpperRestrictions, dimension) - entryOf(*mLowerRestrictions, dimension);
  // In a range from 0 to 360, position 350 and target 10 are 340 apart; the remainder is -20, so
  // the movement goes up through 360. Equal limits give no period, and a remainder by 0 would be
  // NaN.
  return period == 0 ? distance : std::remainder(distance, period); // The other way round may be shorter.
}

double HarmonicOscillator::wrap(int dimension, double position) const
{
  if (!mCyclicRestrictions->getValue())
    return position;
  const double lower = entryOf(*mLowerRestrictions, dimension);
  const double upper = entryOf(*mUpperRestrictions, dimension);
  // One period is taken off or added, not several. In a range from 0 to 360, 365 becomes 5 and -10
  // becomes 350, while 360 itself stays.
  if (position > upper)
    position += lower - upper;
  return position < lower ? position + upper - lower : position;
}

void HarmonicOscillator::reset()
{
  for (int i = 0; i < mPosition.rows; ++i)
    mPosition(i) = static_cast<float>(entryOf(*mInitialPosition, i));
  mVelocity.setTo(0);
  // The outputs get copies, because position and velocity are later changed in place.
  mPositionOutput->setData(mPosition.clone());
  for (const aux::MatDataPtr& output : {mVelocityOutput, mAccelerationOutput})
    output->setData(mVelocity.clone());
}

void HarmonicOscillator::updateMatrixSize()
{
  // A new initial position also restarts the movement from there, at rest.
  changeData([this] { reset(); });
}

void HarmonicOscillator::updateDimensionality()
{
  // The lists are resized first, because reset() needs an initial position for each dimension.
  for (const auto& parameter : {mInitialPosition, mK, mB})
    parameter->resizeWithDefault(mDimensionality->getValue());
  completeRestrictions();
  changeData([this] {
    // The new matrices hold arbitrary values until reset() fills them.
    mPosition = cv::Mat_<float>(static_cast<int>(mDimensionality->getValue()), 1);
    mVelocity = mPosition.clone();
    reset();
  });
  // Validity depends on the dimensionality, so both are checked again. The peak detector stays a
  // single number and needs no such check.
  for (const char* input : {LAMBDA, OVERWRITE_INPUT})
    revalidateInputSlot(input);
}

/// Editors show no more entries than there are, so that users could not add the missing ones.
void HarmonicOscillator::completeRestrictions()
{
  if (!mCyclicRestrictions->getValue())
    return;
  // Lists only grow here. A lower limit of {-180} becomes {-180, -180, -180} for three dimensions,
  // and an empty list is filled with 0.
  for (const auto& parameter : {mLowerRestrictions, mUpperRestrictions})
    if (const size_t size = mDimensionality->getValue(); parameter->size() < size)
      parameter->resize(size, parameter->size() > 0 ? parameter->getValue().front() : 0);
}

void HarmonicOscillator::updateDampingK() { follow(*mK, *mB, dampingOf, stiffnessOf); }
void HarmonicOscillator::updateDampingB() { follow(*mB, *mK, stiffnessOf, dampingOf); }

void HarmonicOscillator::follow(DoubleVectorParameter& edited, DoubleVectorParameter& follower,
                                double (*convert)(double, double), double (*convertBack)(double, double))
{
  const double dampingRatio = mD->getValue();
  // Without damping, B is 0 for any K, so neither can be derived from the other.
  if (mIsFollowing || dampingRatio == 0)
    return;
  const QScopedValueRollback<bool> following(mIsFollowing, true); // Each change is announced and comes back here.
  // The lists may differ in length while one of them is being resized; entries without a partner
  // are left alone.
  for (size_t i = 0; i < std::min(edited.size(), follower.size()); ++i)
  {
    // A B of -4 with D 1 makes K 4, which converts back to 4, so B becomes 4 as well. A K of -1
    // makes B 0 and then becomes 0 itself.
    const double given = edited.getValue()[i];
    const double converted = convert(given, dampingRatio);
    if (!areClose(converted, follower.getValue()[i])) // A file that is read and saved again stays the same.
      follower.setValue(i, converted, true);
    // A negative value has no counterpart, and a huge one none that is a number: they become what theirs stands for.
    const double possible = convertBack(follower.getValue()[i], dampingRatio);
    if (!areClose(possible, given))
      edited.setValue(i, possible, true);
  }
}

proc::DataSlot::VALIDITY HarmonicOscillator::determineInputValidity(proc::ConstDataSlotPtr slot,
                                                                    aux::ConstDataPtr data) const
{
  // Data that is no matrix gives null here and is refused like a wrong shape.
  const aux::ConstMatDataPtr matrix = proc::snapshotOf(data);
  if (matrix && proc::hasShape(matrix->getData(), {mDimensionality->getValue()}))
    return proc::DataSlot::VALIDITY_VALID;
  slot->setValidityInfo("Expected as many 32-bit floats as \"dimensionality\" says.");
  return proc::DataSlot::VALIDITY_ERROR;
}

namespace
{
// The initialiser registers the element at load time; the constant itself is not read.
[[maybe_unused]] const bool declared = proc::declareElement<HarmonicOscillator>(
  {"lirka.dynamics.HarmonicOscillator", "Numerics", ":/steps/harmonic_oscillator.svg",
   "A looped step that employs the harmonic Oscillator Formula pdotdot = -K(p-x)-B*pdot. K and B are automatically set "
   "to the critically damped solution."});
}
}
