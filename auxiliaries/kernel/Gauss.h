#pragma once

#include "auxiliaries/kernel/Separable.h"

namespace lirka::aux::kernel
{
/// A Gauss curve along each dimension, cut where the limit says, in standard deviations for the whole width.
/// When normalised the kernel adds up to its amplitude, otherwise the amplitude is its height.
class Gauss : public Separable
{
public:
  explicit Gauss(unsigned int dimensionality = 2, double amplitude = 1, double sigma = 3, double shift = 0,
                 double limit = 5);
  Gauss(double amplitude, const std::vector<double>& sigmas, const std::vector<double>& shifts, double limit,
        unsigned int dimensionality);

  double getAmplitude() const { return mAmplitude->getValue(); }
  void setAmplitude(double amplitude) { mAmplitude->setValue(amplitude); }
  /// The height of the kernel's peak, for shifts by whole elements.
  double getDenormalizedAmplitude() const;
  double getSigma(unsigned int dimension) const { return mSigmas->getValue().at(dimension); }
  void setSigma(unsigned int dimension, double sigma);
  double getShift(unsigned int dimension) const { return mShifts->getValue().at(dimension); }
  void setShift(unsigned int dimension, double shift);
  void setNormalize(bool normalize) { mNormalize->setValue(normalize); }

private:
  std::vector<cv::Mat> calculateParts(unsigned int dimensionality) const override;
  Parameters resizeParameters(unsigned int dimensionality) override;
  int estimateWidth(unsigned int dimension) const;
  cv::Mat_<float> calculateCurve(unsigned int dimension) const;

  const boost::intrusive_ptr<DoubleParameter> mAmplitude;
  const boost::intrusive_ptr<DoubleVectorParameter> mSigmas;
  const boost::intrusive_ptr<BoolParameter> mNormalize;
  const boost::intrusive_ptr<DoubleVectorParameter> mShifts;
  const boost::intrusive_ptr<DoubleParameter> mLimit;
};
}
