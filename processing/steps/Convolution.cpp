#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/GroupXMLFileFormatV1.h"
#include "processing/steps/ConvolvingFunction.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::steps
{
/// Convolves a matrix with the one at its second input or, without that, with the kernels that the user lists.
class Convolution : public ConvolvingFunction
{
public:
  Convolution();

  using Step::isXMLExportable;
  bool isXMLExportable(std::string& reason) override;
  void writeConfigurationXML(aux::ConfigurationNode& node) const override;

private:
  using Kernels = aux::ObjectListParameterTemplate<aux::kernel::Kernel>;

  cv::Mat calculate(const Matrices& inputs) override;
  void takeKernels();

  const boost::intrusive_ptr<Kernels> mKernels = new Kernels(this, "kernels", Kernels::Objects());
};

Convolution::Convolution() : ConvolvingFunction(OPTIONAL, boost::make_shared<aux::conv::Convolution>())
{
  setResult(cv::Mat::zeros(1, 1, CV_32F));
  connect(mKernels.get(), &aux::Parameter::valueChanged, this, &Convolution::takeKernels, Qt::DirectConnection);
  // Direct, so that a computation, which adapts the kernels, does not start another one later.
  connect(getConvolution().getKernelList().get(), &aux::conv::KernelList::combinedKernelUpdated, this,
          &Convolution::recompute, Qt::DirectConnection);
}

cv::Mat Convolution::calculate(const Matrices& inputs)
{
  const cv::Mat &matrix = inputs[0], &kernel = inputs[1];
  if (!kernel.empty())
    return convolve(matrix, kernel);
  if (getConvolution().getKernelList()->size() == 0)
    return matrix.clone();
  // The matrix may have got another shape a moment ago, before that was announced. A single number often stands for one
  // that is still to come, which needs the kernels as they are.
  if (const unsigned int dimensionality = aux::math::getDimensionalityOf(matrix); dimensionality > 0)
  {
    getConvolution().supportDimensionality(dimensionality);
    getConvolution().getKernelList()->setDimensionality(dimensionality);
  }
  return convolve(matrix, kernel);
}

void Convolution::takeKernels()
{
  // Never beside a computation: that may be adapting the same kernels to another matrix.
  changeData([this] {
    const Kernels::Objects kernels = mKernels->getValue();
    const auto matrix = boost::dynamic_pointer_cast<const aux::MatData>(getFirstInput()->getData());
    const unsigned int dimensionality = matrix ? matrix->getDimensionality() : 0;
    const unsigned int present = kernels.empty() ? 2 : kernels.front()->getDimensionality();
    getConvolution().getKernelList()->assign(kernels, dimensionality > 0 ? dimensionality : present);
  });
}

bool Convolution::isXMLExportable(std::string& reason)
{
  for (const aux::kernel::KernelPtr& kernel : mKernels->getValue())
    if (!boost::dynamic_pointer_cast<aux::kernel::Gauss>(kernel))
    {
      reason = "The XML export only supports Gauss kernel for Convolution steps.";
      return false;
    }
  return ConvolvingFunction::isXMLExportable(reason);
}

void Convolution::writeConfigurationXML(aux::ConfigurationNode& node) const
{
  ConvolvingFunction::writeConfigurationXML(node);
  GroupXMLFileFormatV1::writeKernelListParameter(mKernels.get(),
                                                 node.push_back({"KernelWeights", aux::ConfigurationNode()})->second);
  if (!getInputSlot("kernel")->copyOfDataConnections().empty())
    aux::Singleton<aux::Log>::getInstance()->warning(
      "Kernel input to Convolution step is not xml-exportable. Only manually set kernels are exported.",
      "lirka::proc::steps::Convolution::writeConfigurationXML()");
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<Convolution>(
  {"lirka.processing.steps.Convolution", "Algebra", ":/steps/convolution.svg",
   "Implements the convolution operation, where the convolution can act via a specified kernel (see parameters) or "
   "optionally via a second input.\nConvolution can be done with to different engines: OpenCV and FFTW. The OpenCV "
   "engine provides Convolution with three modes: Full, same, and valid. Also the border handling can be set as: "
   "Cyclic, zero-filled, mirrowed, and replicate. The FFTW engine only provides cyclic border handling with mode "
   "same.\n\nThe step can either use an kernel matrix (input) to perform the convolution, or it can use  a list of "
   "kernels set via parameters."});
}
}
