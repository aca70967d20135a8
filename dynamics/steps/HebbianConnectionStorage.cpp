// A Hebbian connection in networks that are exchanged as XML.
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/math/TransferFunction.h"
#include "dynamics/steps/HebbianConnection.h"
#include "processing/DataSlot.h"
#include "processing/ExternalData.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/OwnedData.h"

namespace lirka::dyn::steps
{
using aux::annotation::SizesRangeHint;
using proc::GroupXMLFileFormatV1;

namespace
{
template<class... Types> bool isAnyOf(const aux::math::TransferFunctionPtr& function)
{
  // A null pointer casts to null, so it matches none of the types, while a class derived from one
  // of them matches too.
  return (dynamic_cast<const Types*>(function.get()) || ...);
}

/// Null when the export can carry the function.
const char* findProblem(const aux::math::TransferFunctionPtr& function)
{
  using namespace aux::math;
  if (isAnyOf<ExpSigmoid, AbsSigmoid, HeavisideSigmoid, LinearTransferFunction>(function))
    return nullptr;
  // The function is already refused here, and its type only selects the message: another kind of
  // Sigmoid gets the list of usable sigmoids, and anything else, null included, gets the general
  // text.
  return isAnyOf<Sigmoid>(function)
           ? "The XML export only supports \"AbsSigmoid\", \"ExpSigmoid\" and \"HeavisideSigmoid\" as the transfer "
             "function."
           : "The XML export only supports sigmoids and LinearTransferFunction as transfer functions.";
}
}

bool HebbianConnection::isXMLExportable(std::string& reason)
{
  const char* problem = mLearningRule->getValue() == LearningRule::OJA
                          ? nullptr
                          : "The XML export only supports Oja's Rule as learning rule.";
  // The first problem found is kept: a wrong learning rule hides those of the functions, and the
  // source function comes before the reward and the target function.
  for (const TransferParameter& function : {mSourceSigmoid, mRewardSigmoid, mTargetSigmoid})
    if (!problem)
      problem = findProblem(function->getValue());
  if (problem)
    reason = problem;
  // The order matters: joinsComponents() may write to the reason too, and is only asked once no
  // problem has been found, so it cannot replace a message set above.
  return !problem && getOutputSlot("learned output")->copyOfDataConnections().size() <= 1
         && getInputSlot("target field")->copyOfDataConnections().size() <= 1
         && GroupXMLFileFormatV1::joinsComponents(*this, reason);
}

void HebbianConnection::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  Dynamics::writeConfigurationXML(node);
  GroupXMLFileFormatV1::writeActivationFunctionParameter(mSourceSigmoid.get(), node, "SourceFunction");
  GroupXMLFileFormatV1::writeActivationFunctionParameter(mRewardSigmoid.get(), node, "RewardFunction");
  GroupXMLFileFormatV1::writeActivationFunctionParameter(mTargetSigmoid.get(), node, "TargetFunction");
  // The range is taken from the matrices' annotations: the weights supply that of the source, the
  // weight output that of the target. Both must carry a SizesRangeHint, because the result is
  // dereferenced at once.
  const auto rangeOf = [](const aux::MatDataPtr& data) { return data->getAnnotation<SizesRangeHint>()->getRange(); };
  GroupXMLFileFormatV1::writeDimensionsParameter(mSourceDimension, mSourceSizes, rangeOf(mConnectionWeights), node,
                                                 "SourceDimensions");
  GroupXMLFileFormatV1::writeDimensionsParameter(mTargetDimension, mTargetSizes, rangeOf(mWeightOutput), node,
                                                 "TargetDimensions");
}

void HebbianConnection::readConfigurationXML(const aux::ConfigurationNode& node)
{
  // Each part is read in an attempt of its own and a failure is rethrown only at the end, so the
  // parts after a broken one are still read.
  aux::FirstFailure failure;
  failure.attempt([&] { Dynamics::readConfigurationXML(node); });
  failure.attempt([&] {
    // Both dimensions share one attempt, so if either cannot be read, the ranges are not applied
    // half filled.
    Ranges source, target;
    GroupXMLFileFormatV1::readDimensionsParameter(mSourceDimension, mSourceSizes, source, node, "SourceDimensions");
    GroupXMLFileFormatV1::readDimensionsParameter(mTargetDimension, mTargetSizes, target, node, "TargetDimensions");
    updateSizesRanges(source, target); // Setting the dimensions has reset them.
  });
  failure.attempt([&] {
    const auto widths = node.find("WeightSigma"); // the name under which products of a node and a Gauss are exported
    // Without this entry the present sigmas stay. The return leaves just this lambda, and the
    // functions below are still read.
    if (widths == node.not_found())
      return;
    mWeightSigmas->readFromNode(widths->second);
    mWeightSigmas->emitChangedSignal();
  });
  for (const auto& [function, name] :
       {std::pair(mSourceSigmoid, "SourceFunction"), std::pair(mRewardSigmoid, "RewardFunction"),
        std::pair(mTargetSigmoid, "TargetFunction")})
    failure.attempt([&, function = function.get(), name = name] {
      GroupXMLFileFormatV1::readActivationFunctionParameter(function, node, name);
    });
  failure.rethrow();
}
}
