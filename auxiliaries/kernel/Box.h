/*
 * Declares a separable kernel with one height for the whole and a width for each dimension; Kernel
 * and Separable call the private overrides when they recalculate or resize.
 */
#pragma once

#include "auxiliaries/kernel/Separable.h"

namespace lirka::aux::kernel
{
/// Holds its amplitude everywhere.
class Box : public Separable
{
public:
  Box();

  double getAmplitude() const { return mAmplitude->getValue(); }

private:
  std::vector<cv::Mat> calculateParts(unsigned int dimensionality) const override;
  Parameters resizeParameters(unsigned int dimensionality) override;

  const boost::intrusive_ptr<DoubleParameter> mAmplitude;
  const boost::intrusive_ptr<UIntVectorParameter> mWidths;
};
}
