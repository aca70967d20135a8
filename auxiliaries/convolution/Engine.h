#pragma once

#include "auxiliaries/convolution/KernelList.h"

namespace lirka::aux::kernel
{
class Separable;
}

namespace lirka::aux::conv
{
/// Computes the convolutions of a Convolution. Border types and modes are ids of BorderType and Mode; the last flag
/// selects the other one of the two middle elements as the centre of kernels of even size.
/// Classes are registered in FactoryManager<boost::shared_ptr<Engine>>. Several threads may convolve with one engine.
class Engine : public QObject, public Configurable
{
  Q_OBJECT

public:
  Engine();
  ~Engine() override;

  /// The sum of the convolutions with all kernels of a list.
  virtual cv::Mat convolve(const cv::Mat& matrix, ConstKernelListPtr kernels, unsigned int borderType,
                           unsigned int mode, bool alternateEvenCenter) const = 0;
  virtual cv::Mat convolve(const cv::Mat& matrix, kernel::ConstKernelPtr kernel, unsigned int borderType,
                           unsigned int mode, bool alternateEvenCenter) const = 0;
  /// The anchor holds for each dimension its distance from the kernel's centre, and may be empty.
  virtual cv::Mat convolve(const cv::Mat& matrix, const cv::Mat& kernel, unsigned int borderType, unsigned int mode,
                           const std::vector<int>& anchor, bool alternateEvenCenter) const = 0;
  /// With the engine's own kernel list.
  virtual cv::Mat convolve(const cv::Mat& matrix, unsigned int borderType, unsigned int mode,
                           bool alternateEvenCenter) const;
  virtual cv::Mat convolveSeparable(const cv::Mat& matrix, boost::shared_ptr<const kernel::Separable> kernel,
                                    unsigned int borderType, unsigned int mode, bool alternateEvenCenter) const;

  /// Set it before other threads use the engine.
  virtual void setKernelList(KernelListPtr kernels);
  ConstKernelListPtr getKernelList() const { return mKernelList; }
  KernelListPtr getKernelList() { return mKernelList; }

  virtual bool checkCapability(cv::Mat matrix, cv::Mat kernel, unsigned int borderType, unsigned int mode) const = 0;
  virtual bool checkCapability(size_t matrixDimensionality, size_t kernelDimensionality, unsigned int borderType,
                               unsigned int mode) const = 0;
  virtual bool checkBorderTypeCapability(unsigned int borderType) const = 0;
  virtual bool checkModeCapability(unsigned int mode) const = 0;

Q_SIGNALS:
  void kernelListChanged();

private:
  KernelListPtr mKernelList;
};
using EnginePtr = boost::shared_ptr<Engine>;
}
