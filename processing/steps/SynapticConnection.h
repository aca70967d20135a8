#pragma once

#include "auxiliaries/ObjectListParameterTemplate.h"
#include "processing/steps/ProjectingStep.h"

namespace lirka::aux
{
namespace conv
{
class Convolution;
class KernelList;
}
namespace kernel
{
class Kernel;
}
}

namespace lirka::proc::steps
{
/// One weighted connection between steps. It sums its inputs, convolves the sum with kernels, multiplies the result
/// point by point with a pattern of weights and as a whole with a single weight, and projects it if the user wants so.
class SynapticConnection : public ProjectingStep
{
public:
  class CompressionType : public aux::EnumType<CompressionType>
  {
  public:
    static std::string prefix() { return ""; }
    static void construct(aux::EnumBase& table);
  };

  SynapticConnection();

  using ProjectingStep::isXMLExportable;
  bool isXMLExportable(std::string& reason) override;
  void writeConfigurationXML(aux::ConfigurationNode& node) const override;
  void readConfigurationXML(const aux::ConfigurationNode& node) override;

private:
  using Kernels = aux::ObjectListParameterTemplate<aux::kernel::Kernel>;
  using KernelsPtr = boost::intrusive_ptr<Kernels>;

  /// A parameter of a child of its own; the list always holds the same kernels.
  KernelsPtr createKernels(const std::string& child, aux::conv::KernelList& list);
  void createWeight();
  void createProjection();
  void projectionEnabledToggled();

  void compute(const Arguments&) override;
  void sumInputs();
  void adaptKernels(unsigned int dimensionality);
  cv::Mat convolve(const cv::Mat& sum);
  cv::Mat weighPointWise(const cv::Mat& matrix);
  void inputConnectionChanged(const std::string&) override;
  void reconfigure(bool triggerSubsequent) override;

  const ExternalDataPtr mInput;
  const aux::MatDataPtr mInputSum;
  const aux::MatDataPtr mCombinedKernel;
  const aux::MatDataPtr mPointWiseWeights;
  const boost::shared_ptr<aux::conv::Convolution> mConvolution;
  const boost::shared_ptr<aux::conv::KernelList> mWeightPatterns;
  const KernelsPtr mKernels;
  const KernelsPtr mPointWiseKernels;
  boost::intrusive_ptr<aux::DoubleParameter> mSynapseWeight;
  boost::intrusive_ptr<aux::BoolParameter> mEnabled;
};
}
