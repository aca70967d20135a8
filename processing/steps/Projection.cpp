/*
 * Applies the projection of the base class to a single input. The constructor, new connections and
 * changed settings all lead to reconfigure(), which fits the mapping to the input's number of
 * dimensions, prepares state and output and then computes. Without an input, the step is in fault
 * but its output still gets a shape.
 */
#include "processing/steps/Projection.h"

#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"
#include "processing/typecheck/typecheck.h"

#include <boost/property_tree/ptree.hpp>
#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
void Projection::CompressionType::construct(aux::EnumBase& table)
{
  // The ids are handed on to cv::reduce, hence OpenCV's own constants. The sum is 0 and so the
  // default.
  table.def(aux::Enum(cv::REDUCE_SUM, "SUM", "Sum"));
  table.def(aux::Enum(cv::REDUCE_AVG, "AVERAGE", "Average"));
  table.def(aux::Enum(cv::REDUCE_MAX, "MAXIMUM", "Maximum"));
  table.def(aux::Enum(cv::REDUCE_MIN, "MINIMUM", "Minimum"));
}

Projection::Projection()
  : ProjectingStep("output", "The projection, as you have set it up, does not work in the given context."
                               + std::string(20, ' ') + "Please revise the mapping parameters.")
{
  createProjectionParameters(this, CompressionType::typePtr());
  declareInput("input")->setCheck(typecheck::floats().addAcceptedType(CV_64F));
  reconfigure(false);
}

// The input is brought into the same form as in reconfigure(), so that the result has the shape
// prepared there.
void Projection::compute(const Arguments&) { project(asColumn(getMatrixInput("input")->getData())); }

void Projection::inputConnectionChanged(const std::string&)
{
  // Without a matrix at the input, mapping, state and output stay as they are.
  if (getMatrixInput("input"))
    reconfigure(false);
}

void Projection::reconfigure(bool triggerSubsequent)
{
  const aux::ConstMatDataPtr input = snapshotOf(getInput("input"));
  if (!input)
  {
    reshapeOutput(cv::Mat());
    return setState(STATE_FAULT, "Cannot reconfigure without an input.");
  }
  if (input->isEmpty())
    return;
  // The mapping starts afresh only if the number of dimensions differs. Going from 30 by 40 to 50
  // by 60 keeps what users have set, but a volume in place of a plane does not.
  if (mMapping->getCopy().getNumberOfMappings() != input->getDimensionality())
    mMapping->initialize(input->getDimensionality());
  prepareProjection(asColumn(input->getData()));
  computeUnlessInFault(triggerSubsequent);
}

void Projection::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  Step::writeConfigurationXML(node);
  aux::ConfigurationNode mapping;
  mMapping->writeToNodeXML(mapping);
  // put_child() copies the node, so the mapping must be written into it first.
  node.put_child("DimensionMapping", mapping);
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<Projection>(
  {"lirka.processing.Projection", "Algebra", ":/steps/projection.svg",
   "Converts a Nth order tensor into a Mth order tenor. For a projection, i.e. when the output order M < N: you can "
   "choose how the reduction is applied (compression) by either taking the sum, average, min or max along that "
   "dimension.\nFor an immersion, i.e. when the output order M is larger: the emtpy entries are expanded by filling "
   "them with copies of the input."});
}
}
