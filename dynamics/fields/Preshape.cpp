/*
 * Integrates a trace that follows its input where the sigmoid of that input is high and falls
 * towards zero where it is low. The trace is the output itself, so its shape is also what the
 * input is checked against. A change of dimensionality or sizes therefore replaces the trace first
 * and has the input checked again afterwards. A reset puts zeros in its place and tells the steps
 * behind it. The exchange as XML covers the sigmoid, the sizes and their ranges, and accepts fewer
 * transfer functions than the step can use.
 */
#include "dynamics/fields/Preshape.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/annotation/ValueRangeHint.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/TransferFunction.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/OwnedData.h"
#include "processing/Trigger.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::dyn
{
using aux::annotation::SizesRangeHint;
using proc::GroupXMLFileFormatV1;

namespace
{
// For doubles, min() is the smallest positive normal number, not the most negative one, so a time
// scale stays above zero.
constexpr double SHORTEST = std::numeric_limits<double>::min();
constexpr double LONGEST = std::numeric_limits<double>::max();
const char* const ACTIVATION = "activation";
const char* const INPUT = "input";
const char* const PEAK_DETECTOR = "peak detector";
}

Preshape::Preshape()
  : mActivation(declareMatrixOutput(ACTIVATION)),
    mDimensionality(new aux::UIntParameter(this, "dimensionality", 2, 0, 4)),
    _mSizes(new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 5000)),
    mTimeScaleBuildUp(new aux::DoubleParameter(this, "time scale build up", 100, SHORTEST, LONGEST)),
    mTimeScaleDecay(new aux::DoubleParameter(this, "time scale decay", 1000, SHORTEST, LONGEST)),
    mSigmoid(new aux::ObjectParameterTemplate<aux::math::TransferFunction>(
      this, "sigmoid", boost::make_shared<aux::math::AbsSigmoid>(0.5, 1000)))
{
  mIsXMLExportable = true;
  mXMLExportNames = {"time scale build up", "time scale decay"};
  getOutputSlot(ACTIVATION)->setSerializable(true);
  mActivation->setAnnotation(boost::make_shared<aux::annotation::ValueRangeHint>(0, 1));
  declareInput(INPUT);
  declareInput(PEAK_DETECTOR, false);
  // The checks are attached to slots by name, so both inputs have to be declared before.
  checkInputs();
  registerFunction("reset memory", [this] { resetMemory(); });
  onChangeOf({mDimensionality, _mSizes}, &Preshape::updateMatrices);
  onChangeOf({mTimeScaleBuildUp, mTimeScaleDecay}, &Preshape::leaveFault);
  declareSizing({mDimensionality, _mSizes});
  // The callbacks above answer only to changes. This call gives the first trace its shape and
  // ranges.
  updateMatrices();
}

void Preshape::checkInputs()
{
  proc::typecheck::Matrix floats;
  floats.addAcceptedType(CV_32F);
  // The comparison is with the slot of the output, so it follows the trace when that gets a new
  // shape.
  proc::typecheck::SameSize fitting;
  fitting.addSlot(getOutputSlot(ACTIVATION));
  proc::typecheck::And check;
  check.addCheck(floats);
  check.addCheck(fitting);
  getInputSlot(INPUT)->setCheck(check);
  proc::typecheck::Matrix single;
  single.addAcceptedDimensionality(0);
  getInputSlot(PEAK_DETECTOR)->setCheck(single);
}

void Preshape::eulerStep(const unit::Time& time)
{
  const double buildUp = lengthIn(*mTimeScaleBuildUp, time);
  const double decay = lengthIn(*mTimeScaleDecay, time);
  // Without a peak detector, the trace changes at full speed.
  const double gain = getNumberInput(PEAK_DETECTOR).value_or(1);
  cv::Mat& trace = proc::writable(*mActivation);
  const cv::Mat& given = getMatrixInput(INPUT)->getData();
  // Only matrices of up to two dimensions can be transposed; others go on as they are to the check
  // below. A 1x50 input becomes 50x1 for a trace of 50x1.
  const cv::Mat input = given.size == trace.size || given.dims > 2 ? given : given.t(); // A row may stand for a column.
  expectToFit(input.size == trace.size, "reset memory");
  const cv::Mat strength = mSigmoid->getValue()->compute(input);
  // Strength weighs the two rates against each other. With gain 1, trace 0.2, input 1 and strength
  // 1, a build-up factor of 0.1 gives a change of 0.08. With strength 0 and a decay factor of 0.01
  // it is -0.002.
  const cv::Mat_<float> change =
    gain * buildUp * (input - trace).mul(strength) - gain * decay * trace.mul(1 - strength);
  std::transform(trace.begin<float>(), trace.end<float>(), change.begin(), trace.begin<float>(), changedBy<float>);
}

void Preshape::resetMemory()
{
  // That of a file may have had another shape.
  mActivation->setData(proc::zerosOfShape(mDimensionality->getValue(), _mSizes->getValue()));
  // Only a fault is cleared; any other state stays as it is.
  if (getState() == STATE_FAULT)
    setState(STATE_CLEAR, "");
  // Else those behind it would go on with the former trace for a cycle, as in the first trial of an experiment.
  callWhenFree([this] { getFinishedTrigger()->trigger(proc::ArgumentsPtr()); });
}

void Preshape::updateMatrices()
{
  proc::fitSizes(*mDimensionality, *_mSizes);
  // The sizes are read after fitSizes has matched them to the dimensionality, so that the zeros
  // and the ranges describe the same shape.
  const std::vector<unsigned int> sizes = aux::lockedValue(_mSizes);
  const cv::Mat zeros = proc::zerosOfShape(aux::lockedValue(mDimensionality), sizes);
  changeData([&] {
    if (!proc::hasShape(mActivation->getData(), sizes)) // A configuration announces also what it leaves.
      mActivation->setData(zeros);
    mActivation->setAnnotation(boost::make_shared<SizesRangeHint>(proc::rangesOf(sizes)));
  });
  // This has to come last, because the input is compared with the trace that was just set.
  revalidateInputSlot(INPUT);
}

// Exchange with other programs

bool Preshape::isXMLExportable(std::string& reason)
{
  // The AbsSigmoid that a new step starts with is refused, so users have to choose an ExpSigmoid
  // before they export.
  const auto sigmoid = boost::dynamic_pointer_cast<aux::math::ExpSigmoid>(mSigmoid->getValue());
  const bool isExportable = sigmoid && sigmoid->getThreshold() == 0;
  if (!sigmoid)
    reason = "The XML export only supports \"ExpSigmoid\" as the transfer function.";
  else if (!isExportable)
    reason = "The XML export only supports 0 as the threshold for the ExpSigmoid transfer function.";
  return isExportable;
}

void Preshape::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  Dynamics::writeConfigurationXML(node);
  GroupXMLFileFormatV1::writeActivationFunctionParameter(mSigmoid.get(), node, "ActivationFunction");
  // The annotation is there from construction on, since updateMatrices sets it.
  GroupXMLFileFormatV1::writeDimensionsParameter(
    mDimensionality, _mSizes, mActivation->getAnnotation<SizesRangeHint>()->getRange(), node, "Dimensions");
}

void Preshape::readConfigurationXML(const aux::ConfigurationNode& node)
{
  aux::FirstFailure failure;
  failure.attempt([&] { Dynamics::readConfigurationXML(node); });
  failure.attempt([&] {
    GroupXMLFileFormatV1::Ranges ranges;
    GroupXMLFileFormatV1::readDimensionsParameter(mDimensionality, _mSizes, ranges, node, "Dimensions");
    // New sizes make updateMatrices write ranges of its own, so those of the file are set after
    // them.
    changeData([&] { mActivation->setAnnotation(boost::make_shared<SizesRangeHint>(ranges)); });
  });
  failure.attempt(
    [&] { GroupXMLFileFormatV1::readActivationFunctionParameter(mSigmoid.get(), node, "ActivationFunction"); });
  failure.rethrow();
}

namespace
{
// Initialising this constant registers the element when the program or library is loaded.
[[maybe_unused]] const bool declared = proc::declareElement<Preshape>(
  {"lirka.dynamics.Preshape", "DFT", ":/steps/preshape.svg",
   "A dynamical system that slowly accumulates activation at locations of strongly active input. The activation decays "
   "slowly over time."});
}
}
