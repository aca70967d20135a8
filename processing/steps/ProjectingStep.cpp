/*
 * Keeps the settings of a projection in line with each other and with the matrix, and applies
 * them. A changed setting leads to reconfigure() of the derived class, which is to call
 * prepareProjection() for the state, the shown sizes and the output's shape, and then to compute.
 * The computation comes back here through project(). The parameters are null until
 * createProjectionParameters() has run, so derived constructors must call it before anything else
 * that concerns the projection.
 */
#include "processing/steps/ProjectingStep.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/tools.h"
#include "processing/ProjectionFunctions.h"

#include <algorithm>
#include <numeric>

namespace lirka::proc::steps
{
namespace
{
constexpr unsigned int DEFAULT_SIZE = 50;
}

ProjectingStep::ProjectingStep(const std::string& output, const std::string& explanation)
  : mOutput(declareMatrixOutput(output)),
    mExplanation(explanation)
{}

void ProjectingStep::createProjectionParameters(aux::Configurable* owner,
                                                const boost::shared_ptr<aux::EnumBase>& compressionTypes)
{
  mMapping = new ProjectionMappingParameter(owner, "dimension mapping");
  mOutputDimensionality = new aux::UIntParameter(owner, "output dimensionality", 1, 0, 4);
  mOutputSizes = new aux::UIntVectorParameter(owner, "output dimension sizes", 1, DEFAULT_SIZE, 1, 1000);
  mCompressionType = new aux::EnumParameter(owner, "compression type", compressionTypes, 0);
  mMapping->setOutputDimensionality(mOutputDimensionality->getValue());
  declareSizing({mOutputDimensionality, mOutputSizes});
  // Comes last, so that setting up the parameters does not call reconfigure() while some are still
  // missing.
  followProjectionParameters();
}

void ProjectingStep::followProjectionParameters()
{
  const auto follow = [this](const aux::ParameterPtr& parameter, const boost::function<void()>& react) {
    // A direct connection reacts at once, in the thread that changes the value.
    connect(parameter.get(), &aux::Parameter::valueChanged, this, react, Qt::DirectConnection);
  };
  follow(mMapping, [this] { reconfigure(true); });
  follow(mCompressionType, [this] { reconfigure(true); });
  follow(mOutputDimensionality, [this] { outputDimensionalityChanged(); });
  follow(mOutputSizes, [this] {
    // showSizes() writes to this parameter during a reconfiguration, which would otherwise start
    // another one from within.
    if (!mIsShowingSizes)
      reconfigure(true);
  });
}

void ProjectingStep::outputDimensionalityChanged()
{
  const unsigned int dimensionality = aux::lockedValue(mOutputDimensionality);
  // Sizes and mapping must both have the new number of dimensions before reconfigure() reads them.
  mOutputSizes->resize(dimensionality, DEFAULT_SIZE, true);
  mOutputSizes->emitPropertyChangedSignal();
  mMapping->setOutputDimensionality(dimensionality);
  reconfigure(true);
}

namespace
{
/// Whether two dimensions of a volume lead to the same one of a plane, and nothing else is wrong.
bool mapsTwiceOntoOne(const ProjectionMapping& mapping)
{
  // With one of three dimensions dropped, two are left for the two of the plane. An example is 0
  // to 0, 1 to 0 and 2 dropped.
  return mapping.getValidity() == ProjectionMapping::VALIDITY_ERROR && mapping.getNumberOfMappings() == 3
         && mapping.getOutputDimensionality() == 2
         && mapping.isDropped(0) + mapping.isDropped(1) + mapping.isDropped(2) == 1;
}
}

void ProjectingStep::prepareProjection(const cv::Mat& matrix)
{
  const ProjectionMapping mapping = mMapping->getCopy();
  ProjectionFunctions::checkDimensionalities(mapping.getNumberOfMappings(), mapping.getOutputDimensionality());
  // This error leaves the shown sizes and the output untouched, whereas after others both are
  // still updated.
  if (mapsTwiceOntoOne(mapping))
    return setState(STATE_FAULT, "Cannot map the same dimension onto multiple dimensions.");
  if (mapping.getValidity() == ProjectionMapping::VALIDITY_ERROR)
    setState(STATE_FAULT, mExplanation);
  else
    setState(STATE_CLEAR, "Projection mapping is set up correctly.");
  showSizes(matrix, mapping);
  reshapeOutput(matrix);
}

void ProjectingStep::showSizes(const cv::Mat& matrix, const ProjectionMapping& mapping)
{
  std::map<size_t, unsigned int> sizes;
  // Output dimensions that nothing leads to get no entry. For a matrix of 30 by 40 with dimension
  // 0 leading to 1 and dimension 1 dropped, the map holds just 30 for dimension 1. If two lead to
  // the same one, the later size counts.
  for (unsigned int i = 0; i < mapping.getNumberOfMappings(); ++i)
    if (!mapping.isDropped(i))
      sizes[mapping.lookUp(i)] = clampSize(static_cast<unsigned int>(matrix.size[i]));
  mIsShowingSizes = true;
  // Takes the flag back even if follow() throws. Otherwise later changes by users would be
  // ignored.
  const aux::CallOnScopeExit shown([this] { mIsShowingSizes = false; });
  mOutputSizes->follow(sizes);
}

void ProjectingStep::reshapeOutput(const cv::Mat& matrix)
{
  changeData([&] {
    const std::vector<int> sizes = ProjectionFunctions::getOutputSizes(matrix, *mMapping->getValue(), getFreeSizes());
    // The product starts from 1.0 and is thus a double, because four sizes of 1000 make 10^12,
    // more than an int can hold.
    if (std::accumulate(sizes.begin(), sizes.end(), 1.0, std::multiplies<>()) > aux::math::MOST_ELEMENTS)
      return; // The computation will say so.
    const cv::Mat shaped(sizes, matrix.empty() ? CV_32F : matrix.type(), cv::Scalar(0));
    // An output that already has the right shape and type keeps its values.
    if (mOutput->getData().size != shaped.size || mOutput->getCvType() != shaped.type())
      mOutput->setData(shaped);
  });
}

std::vector<unsigned int> ProjectingStep::getFreeSizes() const
{
  std::vector<unsigned int> sizes = mOutputSizes->getValue();
  for (unsigned int& size : sizes) // Files may hold anything.
    size = clampSize(size);
  return sizes;
}

unsigned int ProjectingStep::clampSize(unsigned int size) const
{
  return std::clamp(size, mOutputSizes->getLowerLimit(), mOutputSizes->getUpperLimit());
}

void ProjectingStep::computeUnlessInFault(bool triggerSubsequent)
{
  if (triggerSubsequent)
    onTrigger(ArgumentsPtr(), TriggerPtr());
  else
    callComputeWithoutTriggering();
}

void ProjectingStep::project(const cv::Mat& matrix)
{
  const ProjectionMapping& mapping = *mMapping->getValue();
  if (mapping.getValidity() == ProjectionMapping::VALIDITY_ERROR) // Starts, stops and resets clear the state.
    return setState(STATE_FAULT, mExplanation);
  // The output is replaced only here, after the check, so a mapping in error leaves the last
  // result standing.
  mOutput->setData(
    ProjectionFunctions::project(matrix, mapping, getFreeSizes(), static_cast<int>(mCompressionType->getValue().id())));
}
}
