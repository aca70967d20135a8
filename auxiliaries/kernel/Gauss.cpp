/*
 * Samples a bell curve for each dimension and hands the columns to Separable, which multiplies
 * them into the matrix. Sigma and limit decide how many elements a column has, the shift where its
 * peak lies, and normalising divides it by its sum. The setters only store a value; the new kernel
 * comes from Kernel::updateKernel(), which is connected to the parameters' signals. Sigmas and
 * shifts need an entry for each dimension, so both lists are resized together.
 */
#include "auxiliaries/kernel/Gauss.h"

#include "auxiliaries/FactoryManager.h"

#include <cmath>

namespace lirka::aux::kernel
{
Gauss::Gauss(unsigned int dimensionality, double amplitude, double sigma, double shift, double limit)
  : Separable(dimensionality),
    mAmplitude(new DoubleParameter(this, "amplitude", amplitude, -10000, 10000)),
    mSigmas(new DoubleVectorParameter(this, "sigmas", getDimensionality(), sigma, 0.01, 10000)),
    mNormalize(new BoolParameter(this, "normalize", true)),
    mShifts(new DoubleVectorParameter(this, "shifts", getDimensionality(), shift, -10000, 10000)),
    mLimit(new DoubleParameter(this, "limit", limit, 0.01, 1000))
{
  mLimit->markAdvanced(true);
  mShifts->markAdvanced(true);
  mNormalize->markAdvanced(true);
  declareSizing({mSigmas, mLimit});
  // This has to stay last: it calculates the first kernel through the virtual calculateParts(),
  // which reads all five parameters. In a constructor of a base class the call would not reach
  // Gauss yet.
  followParameters({mAmplitude, mLimit, mSigmas, mShifts, mNormalize});
}

Gauss::Gauss(double amplitude, const std::vector<double>& sigmas, const std::vector<double>& shifts, double limit,
             unsigned int dimensionality)
  : Separable(dimensionality),
    mAmplitude(new DoubleParameter(this, "amplitude", amplitude, -10000, 10000)),
    mSigmas(new DoubleVectorParameter(this, "sigmas", sigmas, 0.01, 10000, 0.1)),
    mNormalize(new BoolParameter(this, "normalize", true)),
    mShifts(new DoubleVectorParameter(this, "shifts", shifts, -10000, 10000, 0.1)),
    mLimit(new DoubleParameter(this, "limit", limit, 0.01, 1000))
{
  // calculateCurve() asks for a sigma and a shift in each dimension through at(), which throws
  // when a list is too short.
  LIRKA_ASSERT(sigmas.size() == dimensionality);
  LIRKA_ASSERT(shifts.size() == dimensionality);
  declareSizing({mSigmas, mLimit});
  followParameters({mAmplitude, mLimit, mSigmas, mShifts, mNormalize});
}

void Gauss::setSigma(unsigned int dimension, double sigma)
{
  if (dimension >= mSigmas->size())
    LIRKA_THROW(IndexOutOfRangeException, "Error in lirka::aux::kernel::Gauss::setSigma: vector out of bounds");
  mSigmas->setValue(dimension, sigma);
}

void Gauss::setShift(unsigned int dimension, double shift)
{
  if (dimension >= mShifts->size())
    LIRKA_THROW(IndexOutOfRangeException, "Error in lirka::aux::kernel::Gauss::setShift: vector out of bounds");
  mShifts->setValue(dimension, shift);
}

int Gauss::estimateWidth(unsigned int dimension) const
{
  // Setting the lowest bit makes the width odd, so that one element lies in the middle: limit 5
  // and sigma 3 give 15, while sigma 2 gives 10 and then 11.
  return static_cast<int>(std::ceil(mLimit->getValue() * getSigma(dimension))) | 1; // The peak has a place.
}

cv::Mat_<float> Gauss::calculateCurve(unsigned int dimension) const
{
  const double sigma = getSigma(dimension);
  // The formula below would divide 0 by 0 at the peak and fill the column with NaN.
  if (sigma == 0) // only from files
    return cv::Mat_<float>::ones(1, 1);
  cv::Mat_<float> curve(estimateWidth(dimension), 1);
  // The cast drops the fraction, so the peak falls on an element: 15 rows have their middle at 7,
  // and a shift of 1.5 gives 8.5 and then 8.
  const int center = static_cast<int>(curve.rows / 2 + getShift(dimension));
  for (int i = 0; i < curve.rows; ++i)
    curve(i) = static_cast<float>(std::exp(-std::pow(i - center, 2) / (2 * sigma * sigma)));
  return curve;
}

std::vector<cv::Mat> Gauss::calculateParts(unsigned int dimensionality) const
{
  std::vector<cv::Mat> parts;
  for (unsigned int i = 0; i < dimensionality; ++i)
  {
    cv::Mat_<float> curve = calculateCurve(i);
    const double sum = cv::sum(curve)[0];
    // A curve that was shifted far out of its window is 0 everywhere and stays so.
    if (mNormalize->getValue() && sum > 0)
      for (float& value : curve)
        value = static_cast<float>(value / sum);
    parts.push_back(curve);
  }
  if (parts.empty()) // Files may say that there are no dimensions.
    parts.push_back(cv::Mat::ones(1, 1, CV_32F));
  // Scaling one column scales the whole product. As normalised columns add up to 1 each, the
  // matrix then adds up to the amplitude.
  parts.front() *= getAmplitude();
  return parts;
}

double Gauss::getDenormalizedAmplitude() const
{
  double amplitude = getAmplitude();
  // Repeats the division of calculateParts() for the peak, which is 1 in each curve before
  // normalising: with an amplitude of 8 and sums of 2 and 4 the height is 1. Without normalising
  // the loop does not run, and a sum of 0 is left out in both places.
  for (unsigned int i = 0; mNormalize->getValue() && i < getDimensionality(); ++i)
    if (const double sum = cv::sum(calculateCurve(i))[0])
      amplitude /= sum;
  return amplitude;
}

Kernel::Parameters Gauss::resizeParameters(unsigned int dimensionality)
{
  Parameters resized = Separable::resizeParameters(dimensionality);
  for (const auto& parameter : {mSigmas, mShifts})
  {
    parameter->resize(dimensionality, parameter->getDefaultValue(), true);
    parameter->setDefaultSize(dimensionality);
    resized.push_back(parameter);
  }
  return resized;
}

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<KernelPtr>>::getInstance()->registerType<boost::shared_ptr<Gauss>>();
}
}
