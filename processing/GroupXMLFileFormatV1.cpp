/*
 * Translates single parameters between their objects and the elements of the XML document: names,
 * transfer functions, dimensions, kernels and projection mappings. The operations are static and
 * share no state but two constant name tables, so steps can call them one by one while they read
 * or write themselves. Reading sets the parameters passed in, and writing appends a child to the
 * node. What the document cannot express is narrowed on the way out: transfer functions become
 * exponential sigmoids, and kernels become Gauss patterns.
 */
#include "processing/GroupXMLFileFormatV1.h"

#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/kernel/Box.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/math/TransferFunction.h"
#include "auxiliaries/numberText.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Connectable.h"
#include "processing/ProjectionMappingParameter.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc
{
using aux::ConfigurationNode;

// Names

const GroupXMLFileFormatV1::NameTable& GroupXMLFileFormatV1::stepNameLookupTableXML()
{
  // The left column is the class identifier and the right one the XML name. Both must be unique,
  // as a bimap turns down a row that repeats either.
  static const std::vector<NameTable::value_type> rows = {
    {"lirka.processing.sources.Boost", "Boost"}, {"lirka.dynamics.HebbianConnection", "HebbianConnection"},
    {"lirka.dynamics.NeuralField", "Field"},     {"lirka.processing.sources.GaussInput", "GaussInput"},
    {"lirka.dynamics.Preshape", "Preshape"},     {"lirka.processing.sources.SpatialTemplate", "SpatialTemplate"}};
  static const NameTable table(rows.begin(), rows.end());
  return table;
}

const GroupXMLFileFormatV1::NameTable& GroupXMLFileFormatV1::transferFunctionNameLookupTableXML()
{
  static const std::vector<NameTable::value_type> rows = {{"lirka.aux.math.AbsSigmoid", "AbsSigmoid"},
                                                          {"lirka.aux.math.ExpSigmoid", "ExpSigmoid"},
                                                          {"lirka.aux.math.HeavisideSigmoid", "HeavisideSigmoid"}};
  static const NameTable table(rows.begin(), rows.end());
  return table;
}

std::string GroupXMLFileFormatV1::bimapNameLookupXML(const NameTable& table, std::string name, bool toXML)
{
  // Reading goes from right to left: "Field" becomes "lirka.dynamics.NeuralField".
  if (!toXML)
  {
    const auto row = table.right.find(name);
    return row == table.right.end() ? name : row->second;
  }
  // Two classes share one XML name, which the bimap cannot hold as two rows. So this one is turned
  // into the other before the lookup, and "HebbianConnection" in a document is read back as the
  // other class.
  if (name == "lirka.processing.ComponentMultiply") // learns by multiplying
    name = "lirka.dynamics.HebbianConnection";
  const auto row = table.left.find(name);
  return row == table.left.end() ? name : row->second;
}

DataSlotPtr GroupXMLFileFormatV1::firstSlot(ConstConnectablePtr connectable, unsigned int role,
                                            const std::string& listName)
{
  const Connectable::OrderedSlots& slots = connectable->getOrderedDataSlots(role);
  // Called by hand so that the message holds the caller's list name, as in "targetSlots.size() >
  // 0". Taking the front of an empty list would be undefined.
  if (slots.empty())
    aux::detail::throwFailedAssertion((listName + ".size() > 0").c_str(), __FILE__, __LINE__);
  return slots.front();
}

// Activation functions

void GroupXMLFileFormatV1::readActivationFunctionParameter(
  aux::ObjectParameterTemplate<aux::math::TransferFunction>* parameter, const ConfigurationNode& node,
  const std::string& name)
{
  const ConfigurationNode& function = node.get_child(name);
  const std::string type =
    bimapNameLookupXML(transferFunctionNameLookupTableXML(), function.get<std::string>("<xmlattr>.type"), false);
  // Read before the type is looked at, so an element without a number here throws whatever its
  // type is.
  const double beta = function.get<double>("Beta");
  if (type == "lirka.aux.math.ExpSigmoid")
    parameter->setValue(boost::make_shared<aux::math::ExpSigmoid>(0, beta));
}

namespace
{
double steepnessOf(const aux::math::TransferFunctionPtr& function)
{
  if (boost::dynamic_pointer_cast<aux::math::HeavisideSigmoid>(function))
    return 9001;
  if (boost::dynamic_pointer_cast<aux::math::LinearTransferFunction>(function))
    return 100;
  // Any other function must bring a parameter named "beta", and the assertion stops those that do
  // not.
  const auto betaParam = function->getParameterAs<aux::DoubleParameter>("beta");
  LIRKA_ASSERT(betaParam != nullptr);
  return betaParam->getValue();
}
}

void GroupXMLFileFormatV1::writeActivationFunctionParameter(
  const aux::ObjectParameterTemplate<aux::math::TransferFunction>* parameter, ConfigurationNode& node,
  const std::string& name)
{
  ConfigurationNode function;
  function.put("Beta", steepnessOf(parameter->getValue()));
  function.put("<xmlattr>.type", "ExpSigmoid");
  node.push_back({name, function});
}

// Dimensions and kernels

namespace
{
/// The number at the start of the text, as documents of other programs hold it; the errors name the conversion.
template<class Number> Number leadingNumber(const std::string& text, const std::string& conversion)
{
  std::istringstream stream(text);
  // The classic locale keeps the point as decimal separator whatever the global locale is. Text
  // after the number is ignored, so "50 px" gives 50.
  stream.imbue(std::locale::classic());
  Number number = 0;
  if (stream >> number)
    return number;
  // A failed extraction stores zero for text that is no number, and the nearest limit for a number
  // that does not fit. So "abc" ends here, while "99999999999" read as a 32-bit int leaves the
  // largest int and goes on to the range error. Empty text leaves the initial zero and counts as
  // invalid too.
  if (number == 0)
    throw std::invalid_argument("invalid " + conversion + " argument");
  throw std::out_of_range(conversion + " argument out of range");
}
}

void GroupXMLFileFormatV1::readDimensionsParameter(DimensionalityPtr dimensionality, SizesPtr sizes, Ranges& sizesRange,
                                                   const ConfigurationNode& node, const std::string& name)
{
  sizesRange.clear();
  std::vector<unsigned int> newSizes;
  for (const auto& [key, dimension] : node.get_child(name))
  {
    const int size = leadingNumber<int>(dimension.get<std::string>("<xmlattr>.size"), "stoi");
    // Clamped before the cast, since -1 would turn into 4294967295 with 32 bits.
    newSizes.push_back(static_cast<unsigned int>(std::max(size, 0)));
    sizesRange.emplace_back(dimension.get<double>("<xmlattr>.lower"), dimension.get<double>("<xmlattr>.upper"));
  }
  // Owners resize their vectors when the dimensionality changes and look at every dimension when a size does.
  dimensionality->setValue(static_cast<unsigned int>(newSizes.size()));
  sizes->setValue(newSizes);
}

void GroupXMLFileFormatV1::writeDimensionsParameter(DimensionalityPtr dimensionality, SizesPtr sizes, Ranges sizesRange,
                                                    ConfigurationNode& node, const std::string& name)
{
  const std::vector<unsigned int> sizesVector = sizes->getValue();
  // Sizes and ranges are held apart but indexed together below, so both need one entry for each
  // dimension.
  LIRKA_ASSERT(sizesVector.size() == dimensionality->getValue());
  LIRKA_ASSERT(sizesRange.size() == dimensionality->getValue());
  ConfigurationNode dimensions;
  for (size_t i = 0; i < sizesVector.size(); ++i)
  {
    ConfigurationNode dimension;
    dimension.put("<xmlattr>.name", "dim_" + std::to_string(i));
    dimension.put("<xmlattr>.lower", sizesRange[i].lower);
    dimension.put("<xmlattr>.upper", sizesRange[i].upper);
    dimension.put("<xmlattr>.size", sizesVector[i]);
    dimensions.push_back({"Dimension", dimension});
  }
  node.push_back({name, dimensions});
}

namespace
{
aux::kernel::KernelPtr readKernel(const ConfigurationNode& node)
{
  std::vector<std::string> widths; // none for a kernel without dimensions
  if (const auto sigmas = node.get<std::string>("Sigmas"); !sigmas.empty())
    aux::split(sigmas, ",", widths);
  // The number of widths sets the dimensionality: "3,5" makes a two-dimensional kernel with sigmas
  // 3 and 5.
  const auto kernel = boost::make_shared<aux::kernel::Gauss>(static_cast<unsigned int>(widths.size()), 1);
  kernel->postConstructor();
  kernel->setAmplitude(node.get<double>("Height"));
  // Height is the amplitude as it stands, which writeKernel took from getDenormalizedAmplitude.
  // Normalizing here would scale it again.
  kernel->setNormalize(false);
  for (unsigned int i = 0; i < widths.size(); ++i)
    kernel->setSigma(i, leadingNumber<double>(widths[i], "stod"));
  return kernel;
}

ConfigurationNode writeKernel(const aux::kernel::KernelPtr& kernel)
{
  // This width stays for a box, whose own has no place here: it comes back as a one-dimensional
  // Gauss with sigma 0 and the box's height.
  std::string widths = "0";
  double height = 0;
  if (const auto gauss = boost::dynamic_pointer_cast<aux::kernel::Gauss>(kernel))
  {
    std::vector<std::string> sigmas;
    for (unsigned int i = 0; i < gauss->getDimensionality(); ++i)
      sigmas.push_back(aux::toString(gauss->getSigma(i)));
    widths = aux::join(sigmas, ",");
    height = gauss->getDenormalizedAmplitude();
  }
  else
  {
    const auto box = boost::dynamic_pointer_cast<aux::kernel::Box>(kernel);
    LIRKA_ASSERT(box != nullptr);
    height = box->getAmplitude();
  }
  ConfigurationNode node;
  node.put("Sigmas", widths);
  node.put("Height", height);
  return node;
}
}

void GroupXMLFileFormatV1::readKernelListParameter(aux::ObjectListParameterTemplate<aux::kernel::Kernel>* kernels,
                                                   const ConfigurationNode& node)
{
  // Looked up before the list is emptied, so a node without the pattern throws and leaves the old
  // kernels in place.
  const ConfigurationNode& pattern = node.get_child("SumWeightPattern");
  kernels->removeAll();
  for (const auto& [key, kernel] : pattern)
    kernels->pushBack(readKernel(kernel));
}

void GroupXMLFileFormatV1::writeKernelListParameter(
  const aux::ObjectListParameterTemplate<aux::kernel::Kernel>* kernels, ConfigurationNode& node)
{
  ConfigurationNode pattern;
  for (const aux::kernel::KernelPtr& kernel : kernels->getValue())
    pattern.push_back({"GaussWeightPattern", writeKernel(kernel)});
  node.push_back({"SumWeightPattern", pattern});
}

// Projection mappings

void GroupXMLFileFormatV1::readProjectionMappingsParameter(
  const boost::intrusive_ptr<ProjectionMappingParameter>& parameter, const ConfigurationNode& node)
{
  // The attribute holds either an index or the word "drop", so it is tested before indexIn, which
  // would take the word for a number.
  const auto isDropped = [](const ConfigurationNode& map) { return map.get<std::string>("<xmlattr>.to") == "drop"; };
  const auto indexIn = [](const ConfigurationNode& map, const char* side) {
    return aux::numberFromText<unsigned int>(map.get<std::string>(std::string("<xmlattr>.") + side));
  };
  unsigned int dimensionality = node.empty() ? 1 : 0; // A number that becomes a vector has no entries.
  // The highest target index decides: targets 0 and 2 give three output dimensions, and dropped
  // entries alone give none. This needs a pass of its own, because the parameter gets its
  // dimensionality before its mappings.
  for (const auto& [key, map] : node)
    if (!isDropped(map))
      dimensionality = std::max(dimensionality, indexIn(map, "to") + 1);
  parameter->setOutputDimensionality(dimensionality);
  for (const auto& [key, map] : node)
    if (isDropped(map))
      parameter->drop(indexIn(map, "from"));
    else
      parameter->changeMapping(indexIn(map, "from"), indexIn(map, "to"));
}
}
