// A neural field in files: older forms of its configuration, and the exchange of networks as XML.
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Convolution.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/kernel/Box.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/math/TransferFunction.h"
#include "auxiliaries/numberText.h"
#include "dynamics/fields/NeuralField.h"
#include "processing/GroupXMLFileFormatV1.h"

#include <boost/property_tree/ptree.hpp>
#include <boost/signals2/shared_connection_block.hpp>

namespace lirka::dyn
{
using aux::ConfigurationNode;
using aux::annotation::SizesRangeHint;
using proc::GroupXMLFileFormatV1;

namespace
{
/// Old files hold the parameters of the sigmoid without its type, and each kernel as an entry of its own.
ConfigurationNode withoutOldForms(ConfigurationNode node, const std::string& type)
{
  // Erasing during the walk needs the iterator that erase returns, since the erased one is no
  // longer valid. The comparison covers the 13 letters of the prefix, so lateralKernel0 and
  // lateralKernel12 both go. The node is a copy, so the caller's own still holds these entries.
  for (auto entry = node.begin(); entry != node.end();)
    entry = entry->first == "numberOfKernels" || entry->first.compare(0, 13, "lateralKernel") == 0 ? node.erase(entry)
                                                                                                   : std::next(entry);
  // Parameters without a type are taken for those of the transfer function that the field has at
  // present. A type that the file does give is left alone.
  const auto sigmoid = node.find("sigmoid");
  if (sigmoid != node.not_found() && sigmoid->second.count("type") == 0)
    sigmoid->second.push_front({"type", ConfigurationNode(type)});
  return node;
}
}

void NeuralField::readConfiguration(const ConfigurationNode& node)
{
  // Reading goes on after a failure of the base class, so that the convolution still gets the
  // kernels that did arrive. The failure is passed on at the end.
  aux::FirstFailure failure;
  {
    // Both blocks last until the closing brace. Without them, each kernel that the base class
    // removes or adds would call the connected slots in the middle of reading.
    const boost::signals2::shared_connection_block adding(mKernelAddedConnection);
    const boost::signals2::shared_connection_block removing(mKernelRemovedConnection);
    failure.attempt(
      [&] { Dynamics::readConfiguration(withoutOldForms(node, mSigmoid->getTypeOfObject(mSigmoid->getValue()))); });
  }
  // This makes up for the blocked signals and has to follow their release, whether or not the
  // reading succeeded.
  transferKernelsToConvolution();
  // This takes the original node, because the legacy entries were cut from the copy that the base
  // class read.
  readLegacyKernels(node);
  failure.rethrow();
}

void NeuralField::readLegacyKernels(const ConfigurationNode& node)
{
  // A missing count is the same as 0: the method returns before removeAll, and kernels read in the
  // present form survive.
  const auto count = node.find("numberOfKernels");
  const unsigned int number = count == node.not_found() ? 0 : aux::numberFromText<unsigned int>(count->second.data());
  if (number == 0)
    return;
  const auto warn = [](const std::string& text) {
    aux::Singleton<aux::Log>::getInstance()->warning(
      text, "lirka::dyn::NeuralField::readConfiguration(const lirka::aux::ConfigurationNode&)");
  };
  warn("Reading kernels for field \"" + getName() + "\" with legacy mode. This overrides all kernels previously set!");
  mLateralKernels->removeAll();
  for (unsigned int i = 0; i < number; ++i)
  {
    // A gap costs only its own kernel. With a count of 3 and no lateralKernel1, the list ends with
    // two kernels, those of entries 0 and 2.
    const auto description = node.find("lateralKernel" + std::to_string(i));
    if (description == node.not_found())
    {
      warn("Could not find legacy kernel description for kernel " + std::to_string(i) + " in field \"" + getName()
           + "\". Skipping kernel!");
      continue;
    }
    // Each legacy entry becomes a Gauss kernel. It is configured before it joins the list, so that
    // the slots, which are active again, meet it with its final parameters.
    const auto kernel = boost::make_shared<aux::kernel::Gauss>();
    kernel->postConstructor();
    kernel->readConfiguration(description->second);
    mLateralKernels->pushBack(kernel);
  }
}

void NeuralField::writeConfigurationXML(ConfigurationNode& node) const
{
  Dynamics::writeConfigurationXML(node);
  GroupXMLFileFormatV1::writeActivationFunctionParameter(mSigmoid.get(), node, "ActivationFunction");
  // The range is no parameter of the field. It is taken from the annotation of the sigmoidal
  // activation, which therefore has to be present.
  GroupXMLFileFormatV1::writeDimensionsParameter(
    mDimensionality, _mSizes, mSigmoidalActivation->getAnnotation<SizesRangeHint>()->getRange(), node, "Dimensions");
  ConfigurationNode kernels;
  GroupXMLFileFormatV1::writeKernelListParameter(mLateralKernels.get(), kernels);
  node.push_back({"InteractionKernel", kernels});
}

void NeuralField::readConfigurationXML(const ConfigurationNode& node)
{
  // Each part is attempted on its own, so that a file with one bad entry still delivers the
  // others.
  aux::FirstFailure failure;
  failure.attempt([&] { Dynamics::readConfigurationXML(node); });
  failure.attempt([&] {
    GroupXMLFileFormatV1::Ranges ranges;
    GroupXMLFileFormatV1::readDimensionsParameter(mDimensionality, _mSizes, ranges, node, "Dimensions");
    // The ranges come as a by-product of reading the dimensions and are applied once the sizes are
    // set.
    updateSizesRange(ranges);
  });
  // The child is fetched inside the attempt because get_child throws if there is none. Outside, a
  // file without kernels would also lose its activation function.
  failure.attempt(
    [&] { GroupXMLFileFormatV1::readKernelListParameter(mLateralKernels.get(), node.get_child("InteractionKernel")); });
  failure.attempt(
    [&] { GroupXMLFileFormatV1::readActivationFunctionParameter(mSigmoid.get(), node, "ActivationFunction"); });
  failure.rethrow();
}

namespace
{
bool areExportable(const std::vector<aux::kernel::KernelPtr>& kernels, bool isNode)
{
  // An empty list passes, so a field without kernels can be exported. One Box among Gauss kernels
  // is enough to refuse a field of one or more dimensions.
  return std::all_of(kernels.begin(), kernels.end(), [&](const aux::kernel::KernelPtr& kernel) {
    return boost::dynamic_pointer_cast<aux::kernel::Gauss>(kernel)
           || (isNode && boost::dynamic_pointer_cast<aux::kernel::Box>(kernel));
  });
}

bool isExportable(const aux::math::Sigmoid& sigmoid)
{
  return dynamic_cast<const aux::math::ExpSigmoid*>(&sigmoid) || dynamic_cast<const aux::math::AbsSigmoid*>(&sigmoid)
         || dynamic_cast<const aux::math::HeavisideSigmoid*>(&sigmoid);
}
}

bool NeuralField::isXMLExportable(std::string& reason)
{
  // The cast gives null for a transfer function that is no sigmoid. The checks below test for that
  // before they use the pointer, so their order matters.
  const auto sigmoid = boost::dynamic_pointer_cast<aux::math::Sigmoid>(mSigmoid->getValue());
  const auto findReason = [&]() -> const char* {
    if (!areExportable(mLateralKernels->getValue(), getDimensionality() == 0))
      return "The XML export only supports Gauss kernels (and Box kernels for Nodes).";
    // Fields of three dimensions skip this check and may have another border type.
    if (getDimensionality() != 3 && mLateralConvolution->getBorderType() != aux::conv::BorderType::Zero)
      return "The XML export only supports \"zero-filled borders\" as border type.";
    if (mLateralConvolution->getMode() != aux::conv::Mode::Same)
      return "The XML export only supports \"same\" as mode.";
    if (mLateralConvolution->getAlternateEvenKernelCenter())
      return "The XML export only supports \"alternate even kernel center\" set to false.";
    if (!sigmoid)
      return "The XML export only supports sigmoids as transfer functions.";
    if (sigmoid->getThreshold() != 0)
      return "The XML export only supports 0 as the threshold for sigmoids.";
    if (!isExportable(*sigmoid))
      return "The XML export only supports \"AbsSigmoid\", \"ExpSigmoid\" and \"HeavisideSigmoid\" as the transfer "
             "function.";
    return nullptr;
  };
  const char* const found = findReason();
  // The caller's text is changed only when there is something to report, and then it names the
  // first obstacle alone.
  if (found)
    reason = found;
  return !found;
}
}
