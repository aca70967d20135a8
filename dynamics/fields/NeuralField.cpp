/*
 * Sets up a neural field and keeps its matrices, slots and kernels in step with its parameters, so
 * that the computation finds them ready. A change of dimensionality or sizes ends in
 * updateMatrices(), which replaces the matrices, starts the activation at the resting level and
 * has the inputs judged anew. Lateral kernels pass from the parameter list into the convolution,
 * whose signal in turn refreshes the matrices that show the kernels. Code that replaces or
 * annotates the field's main data holds a DataLocker, and prepares what it can before taking it.
 */
#include "dynamics/fields/NeuralField.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/annotation/DiscreteMetric.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/annotation/ValueRangeHint.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Convolution.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/math/TransferFunction.h"
#include "dynamics/gui/NeuralFieldView.h"
#include "processing/DataPath.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"

#include <opencv2/core.hpp>

namespace lirka::dyn
{
using aux::BoolParameter;
using aux::DoubleParameter;
using aux::MatData;
using proc::DataRole;

namespace
{
constexpr double HIGHEST = std::numeric_limits<double>::max();
constexpr double LOWEST = std::numeric_limits<double>::lowest();
// For doubles, min() is the smallest positive normal number, not the most negative one. It keeps
// the time scale above zero, since integrate() divides by it.
constexpr double SMALLEST = std::numeric_limits<double>::min();
// Limits the product of all sizes, which the limit of 5000 for each one does not: 2000 x 2000 =
// 4,000,000 elements pass, but 5000 x 5000 = 25,000,000 make zerosOfShape() throw.
constexpr double MOST_ELEMENTS = 8589934.59;
const char* const ACTIVATION = "activation";
const char* const SIGMOIDED_ACTIVATION = "sigmoided activation";

boost::shared_ptr<aux::kernel::Gauss> createKernel(unsigned int dimensionality, double amplitude)
{
  const auto kernel = boost::make_shared<aux::kernel::Gauss>(dimensionality, amplitude);
  kernel->postConstructor();
  return kernel;
}
}

// Members are initialised in the order of their declaration, so the buffers are locked before the
// outputs. eulerStep() also waits for the outputs while it holds the buffers; the opposite order
// here could leave both waiting for each other.
NeuralField::DataLocker::DataLocker(const NeuralField& field)
  : buffers(field, field.getBufferLockSet()),
    outputs(field.outputLocks())
{}

std::set<aux::LockEntry> NeuralField::outputLocks() const
{
  return {{&mActivation->getLock(), aux::LOCK_TYPE_WRITE}, {&mSigmoidalActivation->getLock(), aux::LOCK_TYPE_WRITE}};
}

NeuralField::NeuralField()
  : mActivation(new MatData),
    mSigmoidalActivation(new MatData),
    mLateralInteraction(new MatData),
    mInputSum(new MatData),
    mNoise(new MatData),
    mLocationOfMaximum(new MatData(cv::Mat::zeros(2, 1, CV_32F))),
    mCurrentDeltaTime(new MatData(cv::Mat::zeros(1, 1, CV_32F))),
    mLateralKernel(new MatData),
    mNoiseKernel(new MatData),
    mFullLateralKernel(new MatData(cv::Mat::zeros(50, 50, CV_32F))),
    mActivationAsOutput(new BoolParameter(this, "activation as output", false)),
    mDiscreteMetric(new BoolParameter(this, "discrete metric (workaround)", false)),
    mUpdateIcon(new BoolParameter(this, "update stepIcon according to output", true)),
    mIconThreshold(new DoubleParameter(this, "threshold for updating the stepIcon", 0.8, 0, HIGHEST, 0.1)),
    mDimensionality(new aux::UIntParameter(this, "dimensionality", 2, 0, 4)),
    _mSizes(new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 5000)),
    mTimeScale(new DoubleParameter(this, "time scale", 100, SMALLEST, HIGHEST, 1)),
    mRestingLevel(new DoubleParameter(this, "resting level", -5, LOWEST, 0, 0.1)),
    mInputNoiseGain(new DoubleParameter(this, "input noise gain", 0.1, 0, HIGHEST, 0.1)),
    mMultiplicativeInputNoise(new BoolParameter(this, "multiplicative noise (input)", false)),
    mMultiplicativeActivationNoise(new BoolParameter(this, "multiplicative noise (activation)", false)),
    mSigmoid(new aux::ObjectParameterTemplate<aux::math::TransferFunction>(
      this, "sigmoid", boost::make_shared<aux::math::AbsSigmoid>())),
    mGlobalInhibition(new DoubleParameter(this, "global inhibition", -0.01, LOWEST, 0, 0.01)),
    mLateralConvolution(new aux::conv::Convolution),
    mNoiseConvolution(new aux::conv::Convolution)
{
  mIsXMLExportable = true;
  mXMLExportNames = {"time scale", "resting level", "global inhibition", "input noise gain"};
  // eulerStep() locks the activation and the output by itself, and only while it writes them.
  // Automatic locking would hold outputs for the whole computation.
  setAutoLockInputsAndOutputs(false);
  for (const aux::ParameterPtr& parameter :
       {aux::ParameterPtr(mActivationAsOutput), aux::ParameterPtr(mDiscreteMetric), aux::ParameterPtr(mUpdateIcon),
        aux::ParameterPtr(mIconThreshold), aux::ParameterPtr(mMultiplicativeInputNoise),
        aux::ParameterPtr(mMultiplicativeActivationNoise)})
    parameter->markAdvanced(true);
  // The order matters: followParameters() connects to the kernel list and the convolutions that
  // declareKernels() fills, and updateMatrices() needs the slots as well as the kernels.
  declareSlots();
  declareKernels();
  followParameters();
  transferKernelsToConvolution();
  updateMatrices();
}

NeuralField::~NeuralField()
{
  try
  {
    // timescaleChanged() has told the clock about this field, so the clock has to update when the
    // field goes. An exception that left the destructor would end the program, hence the catch.
    aux::globalClock()->updateCurrentMinTau();
  }
  catch (const std::exception&)
  {
    return; // The program ends and the clock is gone.
  }
}

void NeuralField::declareSlots()
{
  // Declares the slot of the activation in the role that the parameter asks for. No slot exists
  // yet at this point, so nothing is removed and no recording is moved.
  activationAsOutputChanged();
  declareBuffer("lateral interaction", mLateralInteraction);
  declareBuffer("lateral kernel", mLateralKernel);
  declareBuffer("neural noise kernel", mNoiseKernel);
  declareBuffer("input sum", mInputSum);
  declareBuffer("noise", mNoise);
  declareBuffer("location of maximum", mLocationOfMaximum);
  declareBuffer("current delta time", mCurrentDeltaTime);
  declareBuffer("full lateral kernel", mFullLateralKernel);
  Connectable::declareOutput(SIGMOIDED_ACTIVATION, mSigmoidalActivation); // The field announces its shape by itself.
  mSigmoidalActivation->setAnnotation(boost::make_shared<aux::annotation::ValueRangeHint>(0, 1));
  mInput = declareInputCollection("input");
}

void NeuralField::declareKernels()
{
  mLateralKernels = new Kernels(this, "lateral kernels", {createKernel(getDimensionality(), 1)});
  // With an amplitude of 0, computeOutput() skips the correlated noise altogether, so it costs
  // nothing until somebody raises the amplitude.
  mNoiseCorrelation = createKernel(getDimensionality(), 0);
  addConfigurableChild("noise correlation kernel", mNoiseCorrelation);
  mNoiseCorrelation->markAdvanced(true);
  mNoiseConvolution->getKernelList()->append(mNoiseCorrelation);
  mNoiseConvolution->setMode(aux::conv::Mode::Same);
  mNoiseConvolution->setBorderType(aux::conv::BorderType::Zero);
  addConfigurableChild("lateral kernel convolution", mLateralConvolution);
  // The result must have the size of the field, because integrate() asserts that the lateral
  // interaction and the activation are equally large.
  mLateralConvolution->setAllowedModes({aux::conv::Mode::Same});
}

void NeuralField::followParameters()
{
  onChangeOf({_mSizes}, &NeuralField::updateMatrices);
  onChangeOf({mDimensionality}, &NeuralField::dimensionalityChanged);
  onChangeOf({mActivationAsOutput}, &NeuralField::activationAsOutputChanged);
  onChangeOf({mDiscreteMetric}, &NeuralField::discreteMetricChanged);
  onChangeOf({mGlobalInhibition}, &NeuralField::updateEducationalKernel);
  onChangeOf({mTimeScale}, &NeuralField::timescaleChanged);
  onChangeOf({mTimeScale}, &NeuralField::leaveFault);
  declareSizing({mDimensionality, _mSizes});
  for (const auto& convolution : {mLateralConvolution, mNoiseConvolution})
    connect(convolution.get(), &aux::conv::Convolution::combinedKernelUpdated, this, [this] {
      updateEducationalKernel();
      leaveFault(); // which a kernel larger than the field causes
    });
  // Both connections are kept in scoped members, which cut them when the field is destroyed; the
  // lambdas use this and must not be called later.
  mKernelAddedConnection = mLateralKernels->connectToObjectAddedSignal([this](int) { transferKernelsToConvolution(); });
  mKernelRemovedConnection =
    mLateralKernels->connectToObjectRemovedSignal([this](int) { transferKernelsToConvolution(); });
}

// Shape

void NeuralField::setSize(unsigned int dim, unsigned int size)
{
  // Only dimensions that already have an entry can be set. For a higher one the dimensionality has
  // to be raised first, whereupon updateMatrices() resizes the list.
  LIRKA_ASSERT(dim < this->_mSizes->size());
  _mSizes->setValue(dim, size);
}

// Holds the shape fixed from onStart() to onStop(), since a new shape would replace the matrices
// and lose the activation of a running field.
void NeuralField::setShapeConstant(bool isConstant)
{
  mDimensionality->setConstant(isConstant);
  _mSizes->setConstant(isConstant);
}

void NeuralField::dimensionalityChanged()
{
  // Above two dimensions both convolutions change to the FFTW engine. Nothing here changes them
  // back when the dimensionality falls again.
  if (getDimensionality() > 2)
    for (const auto& convolution : {mLateralConvolution, mNoiseConvolution})
      convolution->setEngine(aux::ObjectTypes<aux::conv::Engine>::create("lirka.aux.conv.FFTW"));
  // A node keeps the kernels of the field that it was, but files hold only the engine of the lateral interaction.
  mNoiseConvolution->supportDimensionality(mNoiseCorrelation->getDimensionality());
  updateMatrices();
}

void NeuralField::updateMatrices()
{
  // Comes first, because everything below reads the two parameters and relies on one size for each
  // dimension.
  proc::fitSizes(*mDimensionality, *_mSizes);
  const unsigned int dimensionality = getDimensionality();
  const std::vector<unsigned int> sizes = aux::lockedValue(_mSizes);
  // The zeros are made before startAtRest() takes its locks. If the shape is too large, the
  // exception leaves the former matrices in place.
  startAtRest(proc::zerosOfShape(dimensionality, sizes, MOST_ELEMENTS));
  updateSizesRange(proc::rangesOf(sizes));
  if (dimensionality > 0)
  {
    for (const auto& kernel : mLateralKernels->getValue())
      kernel->setDimensionality(dimensionality);
    mNoiseCorrelation->setDimensionality(dimensionality);
  }
  updateEducationalKernel();
  // determineInputValidity() compares an input with the current output matrix, so this has to
  // follow startAtRest(). An input that fitted the former shape may be refused now, and the other
  // way round.
  revalidateInputSlot("input");
  if (hasOutputSlot(ACTIVATION))
    emitOutputPropertiesChangedSignal(ACTIVATION);
  emitOutputPropertiesChangedSignal(SIGMOIDED_ACTIVATION);
}

void NeuralField::startAtRest(const cv::Mat& zeros)
{
  const double restingLevel = getRestingLevel();
  const DataLocker locker(*this);
  mActivation->setData(zeros + restingLevel);
  // Copies of a cv::Mat share their elements. Without a clone for each, writing one of these
  // matrices would change the others too.
  for (const aux::MatDataPtr& data : {mSigmoidalActivation, mLateralInteraction, mInputSum, mNoise})
    data->setData(zeros.clone());
  // This matrix belongs to no slot, but computeOutput() fills it in place with cv::randn(), so it
  // needs the shape and type of the field beforehand.
  mCorrelatedNoise = zeros.clone();
}

void NeuralField::updateSizesRange(const std::vector<aux::math::Limits<double>>& ranges)
{
  const DataLocker locker(*this);
  mSigmoidalActivation->setAnnotation(boost::make_shared<aux::annotation::SizesRangeHint>(ranges));
}

void NeuralField::activationAsOutputChanged()
{
  const bool isOutput = activationIsOutput();
  const unsigned int role = isOutput ? DataRole::OUTPUT : DataRole::BUFFER;
  const unsigned int formerRole = isOutput ? DataRole::BUFFER : DataRole::OUTPUT;
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  std::optional<unit::Time> interval; // at which the same data goes on being recorded
  if (hasSlot(formerRole, ACTIVATION))
  {
    // The path under which the data is recorded comes from the slot, so the recording has to end
    // before the slot is removed. The interval stays empty if there is nothing to carry over.
    interval = recorder->endRecording(getSlot(formerRole, ACTIVATION)->getDataPath().toString(), mActivation);
    isOutput ? removeBufferSlot(ACTIVATION) : removeOutputSlot(ACTIVATION);
  }
  if (isOutput && !hasOutputSlot(ACTIVATION))
    Connectable::declareOutput(ACTIVATION, mActivation);
  // The activation is left out of the automatic buffer locks, because eulerStep() takes its write
  // lock while those are held. DataLocker gets it through outputLocks() instead.
  if (!isOutput && !hasBufferSlot(ACTIVATION))
    declareBuffer(ACTIVATION, mActivation, aux::LOCK_TYPE_DONT_LOCK);
  // Recording resumes at the former interval, under the path of the new slot.
  if (interval)
    recorder->registerData(mActivation, *interval, getSlot(role, ACTIVATION)->getDataPath().toString());
}

void NeuralField::discreteMetricChanged()
{
  const bool isDiscrete = aux::lockedValue(mDiscreteMetric);
  const DataLocker locker(*this);
  for (const aux::MatDataPtr& data : {mActivation, mSigmoidalActivation, mLateralInteraction})
  {
    if (isDiscrete)
      data->setAnnotation(boost::make_shared<aux::annotation::DiscreteMetric>());
    else
      data->removeAnnotation<aux::annotation::DiscreteMetric>();
  }
}

void NeuralField::timescaleChanged()
{
  // During construction no shared pointer owns the field yet, and shared_from_this() would throw.
  if (hasShared())
    aux::globalClock()->updateFieldTauMap(shared_from_this(), getTau());
}

// Kernels

void NeuralField::transferKernelsToConvolution()
{
  const auto kernels = mLateralKernels->getValue();
  for (const auto& kernel : kernels)
    if (getDimensionality() > 0) // A single node keeps them for the time when it is a field again.
      kernel->setDimensionality(getDimensionality());
  // The whole list is handed over, so that the same method serves added and removed kernels. They
  // have got the field's dimensionality before, so that kernels of different dimensionality are
  // not combined.
  mLateralConvolution->getKernelList()->assign(kernels);
}

namespace
{
/// The interaction between two places of the field, for people to see: the kernel in the middle of the inhibition.
cv::Mat addInhibition(const cv::Mat& kernel, double inhibition, const std::vector<unsigned int>& sizes)
{
  const auto padding = [&](size_t dimension, int extent) {
    const int size = dimension < sizes.size() ? static_cast<int>(sizes[dimension]) : 1;
    // The margin on each side. A size of 50 and a kernel of 21 give 29 / 2 = 14, hence 49 elements
    // in all; a kernel larger than the field gets no margin.
    return std::max(size - extent, 0) / 2;
  };
  // cv::copyMakeBorder() pads two dimensions at most. Other kernels get the inhibition added, but
  // no margin.
  if (kernel.dims > 2 || sizes.empty() || sizes.size() > 2)
    return kernel + inhibition;
  const int rows = padding(0, kernel.rows);
  const int columns = padding(1, kernel.cols);
  cv::Mat padded;
  cv::copyMakeBorder(kernel, padded, rows, rows, columns, columns, cv::BORDER_CONSTANT, cv::Scalar(0));
  // The margin was filled with zeros, so it now holds the inhibition alone, as for places beyond
  // the reach of the kernel.
  return padded + inhibition;
}
}

void NeuralField::updateEducationalKernel()
{
  const cv::Mat kernel = mLateralConvolution->getKernelList()->getCombinedKernel();
  const cv::Mat noiseKernel = mNoiseConvolution->getKernelList()->getCombinedKernel();
  const unsigned int dimensionality = getDimensionality();
  const double inhibition = aux::lockedValue(mGlobalInhibition);
  std::vector<unsigned int> sizes = aux::lockedValue(_mSizes);
  // The list may still have more entries than there are dimensions while a change is being
  // followed. It is only cut, never extended.
  sizes.resize(std::min<size_t>(sizes.size(), dimensionality));
  cv::Mat full;
  if (!kernel.empty())
    full = addInhibition(kernel, inhibition, sizes);
  else if (dimensionality > 0 && dimensionality < 4 && sizes.size() == dimensionality)
    full = proc::zerosOfShape(dimensionality, sizes, MOST_ELEMENTS) + inhibition;
  // Taken only now, so that a computation does not wait while the matrices above are worked out.
  const Locker locker(*this, getBufferLockSet());
  mLateralKernel->setData(kernel);
  mNoiseKernel->setData(noiseKernel);
  // If nothing could be built, as for a single node without kernels, the former matrix remains.
  if (!full.empty())
    mFullLateralKernel->setData(full);
}

namespace
{
void definePlots(proc::ElementDeclaration& declaration)
{
  using PlotDefinition = proc::ElementDeclaration::PlotDefinition;
  const std::string icons = ":/lirka/dynamics/gui/";
  // Both field plots show the same data and differ only in name, icon and plot class.
  const auto defineFieldPlot = [&](const std::string& name, const std::string& icon, const std::string& plotClass) {
    PlotDefinition plot(name, icons + icon);
    plot.appendData(DataRole::BUFFER, "input sum", false, plotClass);
    // It is one or the other.
    plot.appendData(DataRole::BUFFER, ACTIVATION, true, plotClass);
    plot.appendData(DataRole::OUTPUT, ACTIVATION, true, plotClass);
    plot.appendData(DataRole::OUTPUT, SIGMOIDED_ACTIVATION, false, plotClass);
    declaration.definePlot(plot);
  };
  defineFieldPlot("field plot", "field_plot.svg", "");
  defineFieldPlot("field plot (image)", "field_image_plot.svg", "lirka::aux::gui::ImagePlot");
  PlotDefinition kernel("kernel", icons + "kernel_plot.svg");
  kernel.appendData(DataRole::BUFFER, "lateral kernel");
  declaration.definePlot(kernel);
  PlotDefinition output("sigmoided activation", icons + "field_plot.svg");
  output.appendData(DataRole::OUTPUT, SIGMOIDED_ACTIVATION);
  declaration.definePlot(output);
  declaration.setDefaultPlot("field plot");
}

// Initialising this constant registers the class together with its view and plots. Nothing reads
// the value, hence the attribute.
[[maybe_unused]] const bool declared = proc::declareElement<NeuralField, gui::NeuralFieldView>(
  {"lirka.dynamics.NeuralField", "DFT", ":/lirka/dynamics/gui/steps/field_generic.svg",
   "An implementation of Amari's dynamic neural fields."},
  &definePlots);
}
}
