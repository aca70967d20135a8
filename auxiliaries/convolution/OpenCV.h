#pragma once

#include "auxiliaries/convolution/Engine.h"

namespace lirka::aux::conv
{
/// Convolves vectors and planes with all border types and modes, and with separable kernels dimension by dimension.
/// The centre of a kernel of even size s is its element s/2 - 1, the alternate one s/2.
class OpenCV : public Engine
{
public:
  using Engine::convolve;
  cv::Mat convolve(const cv::Mat& matrix, ConstKernelListPtr kernels, unsigned int borderType, unsigned int mode,
                   bool alternateEvenCenter) const override;
  cv::Mat convolve(const cv::Mat& matrix, kernel::ConstKernelPtr kernel, unsigned int borderType, unsigned int mode,
                   bool alternateEvenCenter) const override;
  cv::Mat convolve(const cv::Mat& matrix, const cv::Mat& kernel, unsigned int borderType, unsigned int mode,
                   const std::vector<int>& anchor, bool alternateEvenCenter) const override;

  bool checkCapability(cv::Mat matrix, cv::Mat kernel, unsigned int borderType, unsigned int mode) const override;
  bool checkCapability(size_t matrixDimensionality, size_t kernelDimensionality, unsigned int borderType,
                       unsigned int mode) const override;
  bool checkBorderTypeCapability(unsigned int borderType) const override;
  bool checkModeCapability(unsigned int mode) const override;
};
}
