#pragma once

#include "auxiliaries/kernel/Kernel.h"

namespace lirka::aux::kernel
{
/// A kernel that is the product of one column for each dimension, which convolutions are much faster with.
class Separable : public Kernel
{
public:
  using Kernel::Kernel;

  unsigned int getSize(size_t dimension) const override { return getKernelPart(dimension).rows; }
  cv::Mat getKernelPart(size_t index) const { return getSnapshot()->parts.at(index); }
  size_t kernelPartCount() const { return getSnapshot()->parts.size(); }

protected:
  /// Columns of floats: one for each dimension, and a single number when there is none.
  virtual std::vector<cv::Mat> calculateParts(unsigned int dimensionality) const = 0;

private:
  void calculate(Snapshot& snapshot) const override;
};
}
