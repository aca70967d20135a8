#pragma once

#include "auxiliaries/convolution/Engine.h"

namespace lirka::aux::conv
{
/// Convolves matrices of any dimensionality through their spectra: cyclic borders and results of the input's size only.
/// Kernels must not be larger than the matrix; their anchors do not count. The centre of a kernel of even size s is its
/// element s/2, the alternate one s/2 - 1. Several threads that use one engine wait for each other.
class FFTW : public Engine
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

private:
  // The spectrum of a kernel, and all that it depends on.
  struct KernelSpectrum
  {
    kernel::SnapshotPtr kernel;
    std::vector<int> sizes;
    bool alternateEvenCenter = false;
    cv::Mat values;
  };

  kernel::SnapshotPtr combine(const std::vector<kernel::SnapshotPtr>& kernels) const;
  cv::Mat convolveWith(const cv::Mat& matrix, const kernel::SnapshotPtr& kernel, bool alternateEvenCenter) const;
  void updateKernelSpectrum(const kernel::SnapshotPtr& kernel, const std::vector<int>& sizes,
                            bool alternateEvenCenter) const;

  mutable std::mutex mMutex; // guards what is kept from one convolution to the next
  mutable std::vector<kernel::SnapshotPtr> mListedKernels;
  mutable kernel::SnapshotPtr mCombinedKernel;
  mutable KernelSpectrum mKernelSpectrum;
  mutable cv::Mat mMatrix;
  mutable cv::Mat mSpectrum;
};
}
