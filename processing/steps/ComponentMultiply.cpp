#include "auxiliaries/MatData.h"
#include "auxiliaries/ObjectParameterTemplate.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/math/TransferFunction.h"
#include "auxiliaries/math/tools.h"
#include "processing/DataConnection.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/OwnedData.h"
#include "processing/sources/GaussInput.h"
#include "processing/steps/MatrixFunction.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::steps
{
/// Multiplies any number of matrices with each other, element by element. Those with a single entry are factors of all.
///
/// The product of a Gauss input and a node is exported as a connection from the node that has learned this Gauss.
class ComponentMultiply : public MatrixFunction
{
public:
  ComponentMultiply();

  using Step::isXMLExportable;
  bool isXMLExportable(std::string& reason) override;
  void writeConfigurationXML(aux::ConfigurationNode& node) const override;

private:
  void compute(const Arguments&) override { setResult(calculate(getMatrices())); }
  cv::Mat calculate(const Matrices& operands) override;

  std::vector<ConnectablePtr> getSources() const;
};

ComponentMultiply::ComponentMultiply()
  : MatrixFunction(
    {{"operands", typecheck::And({typecheck::SameSizedCollection(true, false), typecheck::SameTypeCollection()}),
      COLLECTION}},
    "product")
{
  setResult(cv::Mat::zeros(1, 1, CV_32F));
}

namespace
{
cv::Mat multiply(const cv::Mat& first, const cv::Mat& second)
{
  if (aux::math::getDimensionalityOf(first) == 0)
    return second * aux::math::getMatrixEntry(first, 0);
  if (aux::math::getDimensionalityOf(second) == 0)
    return first * aux::math::getMatrixEntry(second, 0);
  return first.mul(second);
}
}

cv::Mat ComponentMultiply::calculate(const Matrices& operands)
{
  if (operands.empty())
    return cv::Mat(getLastResult().dims, getLastResult().size.p, getLastResult().type(), cv::Scalar::all(1));
  if (operands.size() == 1)
    return operands.front().clone();
  cv::Mat product = operands.front();
  for (size_t i = 1; i < operands.size(); ++i)
    product = multiply(product, operands[i]);
  return product;
}

// Export

std::vector<ConnectablePtr> ComponentMultiply::getSources() const
{
  std::vector<ConnectablePtr> sources;
  for (const DataConnectionPtr& connection : getFirstInput()->copyOfDataConnections())
  {
    const ConnectablePtr connectable = connection->getSource()->lockParent();
    LIRKA_ASSERT(connectable != nullptr);
    sources.push_back(connectable);
  }
  return sources;
}

namespace
{
using sources::GaussInput;

/// The library of the fields needs this one, so that they are known by name only.
bool isNode(const ConnectablePtr& source)
{
  if (getElementTypeId(source) != "lirka.dynamics.NeuralField")
    return false;
  aux::ConfigurationNode node;
  source->writeConfiguration(node);
  return node.get<int>("dimensionality") == 0;
}

bool isGauss(const ConnectablePtr& source) { return boost::dynamic_pointer_cast<GaussInput>(source) != nullptr; }

void writeWeights(GaussInput& gauss, const std::string& parameter, const std::string& name,
                  aux::ConfigurationNode& node)
{
  aux::ConfigurationNode weights;
  for (const double weight : gauss.getParameterAs<aux::DoubleVectorParameter>(parameter)->getValue())
    weights.push_back({"Weight" + name + "Elem", aux::ConfigurationNode()})->second.put_value(weight);
  node.push_back({"Weight" + name, weights});
}

void writeGauss(GaussInput& gauss, aux::ConfigurationNode& node)
{
  writeWeights(gauss, "centers", "Centers", node);
  writeWeights(gauss, "sigma", "Sigma", node);
  node.put("WeightAmplitude", gauss.getAmplitude());
  node.push_back({"SourceDimensions", aux::ConfigurationNode()});
  GroupXMLFileFormatV1::writeDimensionsParameter(
    gauss.getParameterAs<aux::UIntParameter>("dimensionality"), gauss.getParameterAs<aux::UIntVectorParameter>("sizes"),
    gauss.getOutput("Gauss input")->getAnnotation<aux::annotation::SizesRangeHint>()->getRange(), node,
    "TargetDimensions");
}

void writeFunction(const aux::math::TransferFunctionPtr& function, const std::string& name,
                   aux::ConfigurationNode& node)
{
  const aux::ObjectParameterTemplate<aux::math::TransferFunction> parameter(nullptr, "temp", function);
  GroupXMLFileFormatV1::writeActivationFunctionParameter(&parameter, node, name);
}
}

bool ComponentMultiply::isXMLExportable(std::string& reason)
{
  const std::vector<ConnectablePtr> sources = getSources();
  if (sources.size() == 2 && std::any_of(sources.begin(), sources.end(), isGauss)
      && std::any_of(sources.begin(), sources.end(), isNode))
    return GroupXMLFileFormatV1::joinsComponents(*this, reason);
  reason = "ComponentMultiply is only exportable with one incoming GaussInput and one incoming Node.";
  return false;
}

void ComponentMultiply::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  MatrixFunction::writeConfigurationXML(node);
  node.put("LearningRate", 0.01);
  node.put("FixedRewardDuration", false);
  node.put("RewardDuration", 200);
  node.put("ManualWeights", true);
  const std::vector<ConnectablePtr> sources = getSources();
  LIRKA_ASSERT(sources.size() == 2);
  const auto gauss = std::find_if(sources.begin(), sources.end(), isGauss);
  if (gauss != sources.end())
    writeGauss(dynamic_cast<GaussInput&>(**gauss), node);
  const auto step = boost::make_shared<aux::math::HeavisideSigmoid>(0);
  writeFunction(step, "SourceFunction", node);
  writeFunction(step, "RewardFunction", node);
  writeFunction(boost::make_shared<aux::math::LinearTransferFunction>(), "TargetFunction", node);
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<ComponentMultiply>({"lirka.processing.ComponentMultiply", "Algebra", ":/steps/component_multiply.svg",
                                     "Multiplies two tensors element-wise."});
}
}
