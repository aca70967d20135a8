#pragma once

#include "auxiliaries/convolution/Convolution.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Base of steps that convolve the matrix at one input with that at another one. Users set up the convolution; inputs
/// that it cannot bring together are refused.
class ConvolvingFunction : public MatrixFunction
{
protected:
  /// For calculate(): first the matrix, then the kernel.
  ConvolvingFunction(InputKind kernel, const aux::conv::ConvolutionPtr& convolution);

  aux::conv::Convolution& getConvolution() const { return *mConvolution; }
  cv::Mat convolve(const cv::Mat& matrix, const cv::Mat& kernel) const;

private:
  void inputConnectionChanged(const std::string& name) override;
  void adaptTo(const cv::Mat& matrix) override;
  void followSettings();

  const aux::conv::ConvolutionPtr mConvolution;
};
}
