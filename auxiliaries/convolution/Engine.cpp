/*
 * Supplies the overloads that need no algorithm of their own: they forward to the pure virtual
 * ones of the derived engine, and a new kernel list is announced by a signal.
 */
#include "auxiliaries/convolution/Engine.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/kernel/Separable.h"

namespace lirka::aux::conv
{
Engine::Engine() = default;
Engine::~Engine() = default;

cv::Mat Engine::convolve(const cv::Mat& matrix, unsigned int borderType, unsigned int mode,
                         bool alternateEvenCenter) const
{
  LIRKA_ASSERT(this->getKernelList());
  return convolve(matrix, getKernelList(), borderType, mode, alternateEvenCenter);
}

cv::Mat Engine::convolveSeparable(const cv::Mat& matrix, boost::shared_ptr<const kernel::Separable> kernel,
                                  unsigned int borderType, unsigned int mode, bool alternateEvenCenter) const
{
  // The cast to the base pointer selects the overload for a single kernel.
  return convolve(matrix, kernel::ConstKernelPtr(kernel), borderType, mode, alternateEvenCenter);
}

void Engine::setKernelList(KernelListPtr kernels)
{
  mKernelList = kernels;
  Q_EMIT kernelListChanged();
}
}

#include "moc_Engine.cpp"
