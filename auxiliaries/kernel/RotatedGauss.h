#pragma once

#include "auxiliaries/kernel/Kernel.h"

namespace lirka::aux::kernel
{
/// A Gauss curve over two dimensions whose axes are turned by an angle. It always has 101 x 101 elements.
class RotatedGauss : public Kernel
{
public:
  RotatedGauss();

  double getAmplitude() const { return mAmplitude->getValue(); }
  void setAmplitude(double amplitude) { mAmplitude->setValue(amplitude); }
  /// In degrees, from -90 to 90. Without rotation axis 0 runs along the columns.
  double getAlpha() const { return mAlpha->getValue(); }
  void setAlpha(double alpha) { mAlpha->setValue(alpha); }
  /// The default when a file states too few.
  double getSigma(unsigned int axis) const;
  void setSigma(unsigned int axis, double sigma);
  bool getNormalize() const { return mNormalize->getValue(); }
  void setNormalize(bool normalize) { mNormalize->setValue(normalize); }
  /// How many elements would hold the curve along an axis. The kernel itself does not use it.
  unsigned int estimateWidth(unsigned int axis) const;

private:
  void configurationLoaded() override;
  void calculate(Snapshot& snapshot) const override;

  const boost::intrusive_ptr<DoubleParameter> mAmplitude;
  const boost::intrusive_ptr<DoubleVectorParameter> mSigmas;
  const boost::intrusive_ptr<DoubleParameter> mAlpha;
  const boost::intrusive_ptr<BoolParameter> mNormalize;
};
}
