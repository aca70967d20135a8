/*
 * Chains a sum of inputs, a convolution, a weighting per element, a constant factor and an
 * optional projection. compute() runs through them in this order, starting from mInputSum, whose
 * dimensionality decides whether the kernels and the mapping apply. sumInputs() shapes that sum
 * and adapts both kernel lists to it, so it must come before convolve() and weighPointWise(). New
 * inputs and the projection switch lead to reconfigure(), which prepares the projection if it
 * matches the sum and then computes. Weights, kernels and mapping can also be written to XML and
 * read back.
 */
#include "processing/steps/SynapticConnection.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/convolution/Convolution.h"
#include "auxiliaries/math/tools.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/OwnedData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/Sum.h"

#include <boost/property_tree/ptree.hpp>
#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
namespace
{
/// Else kernels and mapping stay as they are: the sum keeps the shape of former inputs, which no file knows.
bool isFed(const ExternalData& input)
{
  // One matrix that is not empty suffices, and a single number counts as one, unlike in
  // firstTensorAt().
  for (unsigned int i = 0; i < input.getDataCount(); ++i)
    if (const auto data = boost::dynamic_pointer_cast<const aux::MatData>(input.getData(i)); data && !data->isEmpty())
      return true;
  return false;
}

/// The sum begins anew with each matrix of another size, which only a hint can tell.
DataSlot::VALIDITY hintAtOtherSizes(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data, std::string& info)
{
  aux::ConstMatDataPtr first;
  // The first matrix met becomes the measure for the others, and single numbers are passed over.
  // As the new data is asked first, the terms are compared with it: a new 3x3 beside a number, a
  // 3x3 and a 4x4 leads to the warning at the 4x4.
  const auto hasOtherSize = [&](const aux::ConstDataPtr& term) {
    const aux::ConstMatDataPtr matrix = snapshotOf(term);
    if (!matrix || matrix->getDimensionality() == 0)
      return false;
    first = first ? first : matrix;
    return !aux::math::matrixSizesEqual(first->getData(), matrix->getData());
  };
  const auto& terms = static_cast<const ExternalData&>(*slot);
  bool areDifferent = hasOtherSize(data);
  for (unsigned int i = 0; i < terms.getDataCount() && !areDifferent; ++i)
    areDifferent = hasOtherSize(terms.getData(i));
  if (!areDifferent)
    return DataSlot::VALIDITY_VALID;
  info = "Not all matrices are of same size. The sum holds only those since the size has changed last.";
  return DataSlot::VALIDITY_WARNING;
}

/// Empty while there are only single numbers, which often stand for matrices that are still to come.
cv::Mat firstTensorAt(const ExternalData& input)
{
  for (unsigned int i = 0; i < input.getDataCount(); ++i)
    if (const auto data = boost::dynamic_pointer_cast<const aux::MatData>(input.getData(i)))
      if (data->getDimensionality() > 0)
        return asColumn(data->getData());
  return cv::Mat();
}

/// Kernels spread single numbers that far along each of their dimensions.
constexpr int EXTENT = 50;

// A single number gets kernels of two dimensions, as many as the sum has when the step is
// constructed.
unsigned int dimensionalityForKernels(const aux::MatDataPtr& sum)
{
  const unsigned int dimensionality = snapshotOf(sum)->getDimensionality();
  return dimensionality == 0 ? 2 : dimensionality;
}
}

void SynapticConnection::CompressionType::construct(aux::EnumBase& table)
{
  // The values are OpenCV's own codes for reductions.
  table.def(aux::Enum(cv::REDUCE_SUM, "SUM", "Sum"));
  table.def(aux::Enum(cv::REDUCE_MAX, "MAXIMUM", "Maximum"));
}

// Members are initialised in the order of their declaration in the class, whatever the order here.
// The convolution and the weight patterns have to exist before createKernels() binds to their
// lists.
SynapticConnection::SynapticConnection()
  : ProjectingStep("result", "The projection, as you have set it up, does not work in the given context. Please revise "
                             "the mapping parameters."),
    mInput(declareInputCollection("matrix")),
    mInputSum(new aux::MatData(cv::Mat::zeros(EXTENT, EXTENT, CV_32F))),
    mCombinedKernel(new aux::MatData),
    mPointWiseWeights(new aux::MatData),
    mConvolution(new aux::conv::Convolution),
    mWeightPatterns(new aux::conv::KernelList),
    mKernels(createKernels("convolution", *mConvolution->getKernelList())),
    mPointWiseKernels(createKernels("PointWiseWeight", *mWeightPatterns))
{
  mIsXMLExportable = true;
  mInput->setCheck(&hintAtOtherSizes);
  declareBuffer("convolution kernel", mCombinedKernel);
  declareBuffer("point wise weights", mPointWiseWeights);
  declareBuffer("input sum", mInputSum);
  createWeight();
  createProjection();
  // The switch starts as off without sending a signal, so its effect on the projection parameters
  // is applied by hand. This needs the switch that createProjection() makes.
  projectionEnabledToggled();
}

// Parameters

SynapticConnection::KernelsPtr SynapticConnection::createKernels(const std::string& child, aux::conv::KernelList& list)
{
  // Both lists are named "kernels", and an owner for each keeps them apart.
  const auto owner = boost::make_shared<aux::Configurable>();
  const KernelsPtr kernels = new Kernels(owner.get(), "kernels", Kernels::Objects());
  kernels->setAllowedTypes({"lirka.aux.kernel.Gauss"});
  addConfigurableChild(child, owner);
  // The handlers hold a plain pointer to the parameter, because an owning one, stored in the
  // parameter's own signal, could keep it from ever being freed.
  kernels->connectToObjectAddedSignal([this, &list, parameter = kernels.get()](int index) {
    // A kernel that joins others takes on their dimensionality; the first one follows the sum.
    const std::vector<aux::kernel::SnapshotPtr> others = list.getSnapshots();
    parameter->at(index)->setDimensionality(others.empty() ? dimensionalityForKernels(mInputSum)
                                                           : others.front()->dimensionality);
  });
  const auto takeKernels = [this, &list, parameter = kernels.get()] {
    // Never beside a computation: that may be adapting the same kernels, or convolving with them.
    changeData([&] {
      // Only a real matrix dictates the dimensionality. Single numbers follow the kernels instead,
      // as sizesForNumbers() spreads them to suit.
      if (!firstTensorAt(*mInput).empty())
        list.assign(parameter->getValue(), dimensionalityForKernels(mInputSum));
      else
        list.assign(parameter->getValue());
    });
    if (isFed(*mInput)) // whose sum may have been spread, or become a single number again
      inputConnectionChanged(mInput->getName());
  };
  connect(kernels.get(), &aux::Parameter::valueChanged, this, takeKernels, Qt::DirectConnection);
  // Direct, so that what changes during a computation, which adapts the kernels, does not start another one later.
  connect(&list, &aux::conv::KernelList::combinedKernelUpdated, this, &SynapticConnection::recompute,
          Qt::DirectConnection);
  return kernels;
}

void SynapticConnection::createWeight()
{
  const auto owner = boost::make_shared<aux::Configurable>();
  mSynapseWeight = new aux::DoubleParameter(owner.get(), "Synapse Weight", 1, -10000, 10000);
  addConfigurableChild("static gain", owner);
  triggerOnChangeOf({mSynapseWeight});
}

void SynapticConnection::createProjection()
{
  const auto owner = boost::make_shared<aux::Configurable>();
  mEnabled = new aux::BoolParameter(owner.get(), "enabled", false);
  createProjectionParameters(owner.get(), CompressionType::typePtr());
  addConfigurableChild("projection", owner);
  connect(mEnabled.get(), &aux::Parameter::valueChanged, this, &SynapticConnection::projectionEnabledToggled,
          Qt::DirectConnection);
}

void SynapticConnection::projectionEnabledToggled()
{
  // The settings of the projection are locked while it is switched off.
  for (const aux::ParameterPtr& parameter :
       std::initializer_list<aux::ParameterPtr>{mMapping, mOutputSizes, mCompressionType, mOutputDimensionality})
    parameter->setConstant(!mEnabled->getValue());
  reconfigure(true);
}

// Computing

void SynapticConnection::compute(const Arguments&)
{
  // May replace the matrix inside mInputSum, so the sum is looked at only afterwards.
  sumInputs();
  const cv::Mat& sum = mInputSum->getData();
  const unsigned int dimensionality = aux::math::getDimensionalityOf(sum);
  // The multiplication creates a new matrix. Without it the output could share its memory with
  // mInputSum, since both functions hand the sum through when they have no kernel to apply.
  const cv::Mat result = weighPointWise(convolve(sum)) * mSynapseWeight->getValue();
  if (!mEnabled->getValue())
    mOutput->setData(result);
  else if (mMapping->getValue()->getNumberOfMappings() == dimensionality) // else no such input was connected yet
    project(result);
}

namespace
{
/// Weights would round whole numbers or cut them off, and fields take floats only. Pictures in colour stay pictures.
int typeOfSum(const cv::Mat& term)
{
  // The codes of the integer depths are smaller than CV_32F, so the maximum lifts them to float
  // and leaves double as it is. CV_8UC1 becomes CV_32FC1, whereas CV_8UC3 stays.
  const int depth = term.channels() == 1 ? std::max(term.depth(), CV_32F) : term.depth();
  return CV_MAKETYPE(depth, term.channels());
}

/// The kernels keep their dimensions, and with them their widths.
std::vector<int> sizesForNumbers(const aux::conv::KernelList& kernels, const aux::conv::KernelList& patterns)
{
  // The convolution kernels are asked before the weight patterns, and without either a number
  // stays a single element. Two dimensions give 50 by 50; a stored 0 counts as 1 and a 7 as 3.
  for (const aux::conv::KernelList* list : {&kernels, &patterns})
    if (const std::vector<aux::kernel::SnapshotPtr> snapshots = list->getSnapshots(); !snapshots.empty())
      return std::vector<int>(std::clamp(snapshots.front()->dimensionality, 1u, 3u),
                              EXTENT); // Files may hold anything.
  return {1, 1};
}
}

/// The kernels adapt at once: undoing an edit brings back only what has changed by then, and a computation may wait for
/// the end of a fault.
void SynapticConnection::sumInputs()
{
  cv::Mat& sum = writable(*mInputSum);
  cv::Mat model = firstTensorAt(*mInput);
  // Only the size and type of this model are used, so its elements are left uninitialised.
  if (model.empty() && isFed(*mInput))
    model = cv::Mat(sizesForNumbers(*mConvolution->getKernelList(), *mWeightPatterns), CV_32F);
  // Whatever was summed before leaves no trace in the type.
  if (!model.empty() && (sum.size != model.size || sum.type() != typeOfSum(model)))
    sum = cv::Mat(model.dims, model.size.p, typeOfSum(model));
  // sumSlot() clears the sum first, so a matrix newly made above needs no values. The numbers 3
  // and 4 alone, with kernels of two dimensions, fill 50 by 50 elements with 7.
  Sum::sumSlot(mInput, sum, false);
  if (isFed(*mInput))
    adaptKernels(aux::math::getDimensionalityOf(sum));
}

void SynapticConnection::adaptKernels(unsigned int dimensionality)
{
  mConvolution->supportDimensionality(dimensionality);
  mConvolution->getKernelList()->setDimensionality(dimensionality);
  mWeightPatterns->setDimensionality(dimensionality);
}

namespace
{
/// Otherwise they wait for an input that has as many dimensions.
bool fit(const aux::conv::KernelList& kernels, const cv::Mat& matrix)
{
  // A list without kernels fits every matrix, since all_of() holds for an empty range. Callers
  // therefore test for an empty combined kernel themselves.
  const std::vector<aux::kernel::SnapshotPtr> snapshots = kernels.getSnapshots();
  const auto isForMatrix = [dimensionality = aux::math::getDimensionalityOf(matrix)](const auto& kernel) {
    return kernel->dimensionality == dimensionality;
  };
  return std::all_of(snapshots.begin(), snapshots.end(), isForMatrix);
}
}

cv::Mat SynapticConnection::convolve(const cv::Mat& sum)
{
  // Stored before the test, so the buffer shows the kernel even while it does not fit the sum.
  mCombinedKernel->setData(mConvolution->getKernelList()->getCombinedKernel());
  const bool isReady = !mCombinedKernel->isEmpty() && fit(*mConvolution->getKernelList(), sum);
  return isReady ? mConvolution->convolve(sum) : sum;
}

namespace
{
/// The middle of a pattern in the sizes of the matrix, with zeros around a smaller pattern.
cv::Mat fitPattern(const cv::Mat& pattern, const cv::Mat& matrix)
{
  cv::Mat fitted = cv::Mat::zeros(matrix.dims, matrix.size.p, pattern.type());
  std::vector<cv::Range> source;
  std::vector<cv::Range> target;
  for (int i = 0; i < matrix.dims; ++i)
  {
    // A pattern of 7 on a size of 4 has 4 in common: its elements 1 to 4 go to 0 to 3. A pattern
    // of 3 on a size of 8 goes whole to the elements 2 to 4.
    const int common = std::min(pattern.size[i], fitted.size[i]);
    const auto middleOf = [&](int size) { return cv::Range((size - common) / 2, (size - common) / 2 + common); };
    source.push_back(middleOf(pattern.size[i]));
    target.push_back(middleOf(fitted.size[i]));
  }
  // This is a view into the memory of the result. As size and type agree, copyTo() writes through
  // it and does not allocate a matrix of its own.
  cv::Mat middle = fitted(target);
  pattern(source).copyTo(middle);
  return fitted;
}
}

cv::Mat SynapticConnection::weighPointWise(const cv::Mat& matrix)
{
  const cv::Mat pattern = mWeightPatterns->getCombinedKernel();
  // The matrix then passes unchanged, and the buffer of the weights keeps its last content.
  if (pattern.empty() || !fit(*mWeightPatterns, matrix))
    return matrix;
  mPointWiseWeights->setData(fitPattern(pattern, matrix));
  cv::Mat weighted;
  // Naming the depth keeps that of the matrix and allows a pattern of another depth.
  cv::multiply(matrix, mPointWiseWeights->getData(), weighted, 1, matrix.depth());
  return weighted;
}

// Following inputs and parameters

void SynapticConnection::inputConnectionChanged(const std::string&)
{
  bool hasShape = false;
  changeData([&] {
    sumInputs();
    hasShape = isFed(*mInput);
  });
  // Has to come before reconfigure(), which prepares the projection only if the mappings are as
  // many as the dimensions of the sum.
  if (hasShape)
    mMapping->initialize(snapshotOf(mInputSum)->getDimensionality());
  reconfigure(false);
}

void SynapticConnection::reconfigure(bool triggerSubsequent)
{
  const aux::ConstMatDataPtr sum = snapshotOf(mInputSum);
  // Where no projection applies, a fault left from an earlier one is cleared, as it would keep the
  // call at the end from computing.
  if (mEnabled->getValue() && mMapping->getCopy().getNumberOfMappings() == sum->getDimensionality())
    prepareProjection(sum->getData());
  else if (getState() == STATE_FAULT)
    setState(STATE_CLEAR, "");
  computeUnlessInFault(triggerSubsequent);
}

// Export

bool SynapticConnection::isXMLExportable(std::string& reason)
{
  // Looks one connection ahead only, so the last step of a chain passes this test while those
  // before it do not.
  for (const DataConnectionPtr& connection : getOutputSlot("result")->copyOfDataConnections())
    if (dynamic_cast<const SynapticConnection*>(connection->getTarget()->getParentPtr()))
    {
      reason = "The XML export does not support chains of SynapticConnections";
      return false;
    }
  return GroupXMLFileFormatV1::joinsComponents(*this, reason);
}

void SynapticConnection::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  const auto addKernels = [&](const char* key, const Kernels& kernels) {
    // push_back() returns an iterator to the new child, so the kernels are written straight into
    // the tree.
    GroupXMLFileFormatV1::writeKernelListParameter(&kernels, node.push_back({key, aux::ConfigurationNode()})->second);
  };
  addKernels("KernelWeights", *mKernels);
  addKernels("PointWiseWeights", *mPointWiseKernels);
  node.put("ScalarWeight", mSynapseWeight->getValue());
  // Left out while the projection is off, because readConfigurationXML() takes the presence of
  // this node as the sign to switch it on.
  if (mEnabled->getValue())
    mMapping->writeToNodeXML(node.push_back({"DimensionMapping", aux::ConfigurationNode()})->second);
}

void SynapticConnection::readConfigurationXML(const aux::ConfigurationNode& node)
{
  // A key that is absent leaves the present setting untouched.
  if (const auto kernels = node.get_child_optional("KernelWeights"))
    GroupXMLFileFormatV1::readKernelListParameter(mKernels.get(), *kernels);
  if (const auto kernels = node.get_child_optional("PointWiseWeights"))
    GroupXMLFileFormatV1::readKernelListParameter(mPointWiseKernels.get(), *kernels);
  if (node.count("ScalarWeight") > 0)
    mSynapseWeight->setValue(node.get<double>("ScalarWeight"));
  if (const auto mapping = node.get_child_optional("DimensionMapping"))
  {
    // The mapping is read first, since the output dimensionality is derived from it. The switch
    // comes last: its signal is connected directly and runs reconfigure() at once, which needs the
    // finished mapping.
    GroupXMLFileFormatV1::readProjectionMappingsParameter(mMapping, *mapping);
    mOutputDimensionality->setValue(mMapping->getValue()->getOutputDimensionality());
    mEnabled->setValue(true);
  }
}

namespace
{
void definePlots(ElementDeclaration& declaration)
{
  using PlotDefinition = ElementDeclaration::PlotDefinition;
  // The names of the data must match those given to declareBuffer() in the constructor and the
  // output "result", and the default at the end must name a plot defined here.
  PlotDefinition all("default plot", ":/lirka/dynamics/gui/field_plot.svg");
  all.appendData(DataRole::BUFFER, "input sum");
  all.appendData(DataRole::BUFFER, "convolution kernel", true);
  all.appendData(DataRole::BUFFER, "point wise weights", true);
  all.appendData(DataRole::OUTPUT, "result", true);
  declaration.definePlot(all);
  PlotDefinition kernel("convolution kernel", ":/lirka/dynamics/gui/kernel_plot.svg");
  kernel.appendData(DataRole::BUFFER, "convolution kernel");
  declaration.definePlot(kernel);
  PlotDefinition weights("pointWiseWeights", ":/lirka/dynamics/gui/kernel_plot.svg");
  weights.appendData(DataRole::BUFFER, "point wise weights");
  declaration.definePlot(weights);
  declaration.setDefaultPlot("default plot");
}

[[maybe_unused]] const bool declared = declareElement<SynapticConnection>(
  {"lirka.processing.SynapticConnection", "Programming", ":/steps/synaptic_connection.svg",
   "Combines StaticGain, Convolution and Projection into a connection step, that is xml exportable."},
  &definePlots);
}
}
