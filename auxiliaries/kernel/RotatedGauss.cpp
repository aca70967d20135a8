/*
 * Fills a square matrix with a Gauss curve whose two axes can be turned. calculate() rotates the
 * coordinates of each element, adds the exponents along both axes and scales the result; it leaves
 * the parts empty, so Kernel::recalculate() derives them from the matrix. A list of sigmas that is
 * too short stays as it was read, and getSigma() fills the gaps.
 */
#include "auxiliaries/kernel/RotatedGauss.h"

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/ParameterTemplate.h"

#include <array>
#include <cmath>

namespace lirka::aux::kernel
{
namespace
{
constexpr std::array<double, 2> DEFAULT_SIGMAS = {5, 1};

/// Files may state a sigma of 0, whose curve is its peak alone.
double exponent(double distance, double sigma) { return distance == 0 ? 0 : -std::pow(distance / sigma, 2) / 2; }
}

RotatedGauss::RotatedGauss()
  : mAmplitude(new DoubleParameter(this, "amplitude", 1, -10000, 10000)),
    mSigmas(new DoubleVectorParameter(this, "sigmas", std::vector<double>(DEFAULT_SIGMAS.begin(), DEFAULT_SIGMAS.end()),
                                      0.01, 10000, 0.1)),
    mAlpha(new DoubleParameter(this, "alpha", 0, -90, 90)),
    mNormalize(new BoolParameter(this, "normalize", true))
{
  // Calculates the first kernel at once, so the parameters must exist by now.
  followParameters({mAmplitude, mAlpha, mSigmas, mNormalize});
}

double RotatedGauss::getSigma(unsigned int axis) const
{
  const std::vector<double>& sigmas = mSigmas->getValue();
  return axis < sigmas.size() ? sigmas[axis] : DEFAULT_SIGMAS.at(axis);
}

void RotatedGauss::configurationLoaded()
{
  // Only warns: the list is not extended, and getSigma() supplies 1 for a missing second entry.
  if (mSigmas->size() < DEFAULT_SIGMAS.size())
    ParameterTemplateDetails::warnWhileReading(*mSigmas, "there are " + std::to_string(mSigmas->size())
                                                           + " entries, but the kernel needs 2. It takes the default "
                                                             "for the missing ones.");
  Kernel::configurationLoaded();
}

void RotatedGauss::setSigma(unsigned int axis, double sigma)
{
  // The stored list counts here, not the defaults that getSigma() falls back on.
  if (axis >= mSigmas->size())
    LIRKA_THROW(IndexOutOfRangeException, "Error in RotatedGauss::setSigma: vector out of bounds");
  mSigmas->setValue(axis, sigma);
}

unsigned int RotatedGauss::estimateWidth(unsigned int axis) const
{
  return static_cast<unsigned int>(std::ceil(2 * std::pow(getSigma(axis), 2))) | 1;
}

void RotatedGauss::calculate(Snapshot& snapshot) const
{
  constexpr int center = 50;
  const double angle = getAlpha() / 180 * M_PI;
  cv::Mat_<float> matrix(2 * center + 1, 2 * center + 1);
  for (int i = 0; i < matrix.rows; ++i)
    for (int j = 0; j < matrix.cols; ++j)
    {
      const double row = i - center, column = j - center;
      // Turns the element's place into distances along the curve's own axes. At 0 degrees the
      // first distance is the column; at 90 degrees it is the negative row, so the first sigma
      // then works along the rows.
      const double alongFirst = column * std::cos(angle) - row * std::sin(angle);
      const double alongSecond = column * std::sin(angle) + row * std::cos(angle);
      matrix(i, j) =
        static_cast<float>(std::exp(exponent(alongFirst, getSigma(0)) + exponent(alongSecond, getSigma(1))));
    }
  // The sum cannot be 0, since the centre has the exponent 0 and adds 1. Without normalising that
  // 1 becomes the amplitude.
  snapshot.matrix = matrix * (getAmplitude() / (getNormalize() ? cv::sum(matrix)[0] : 1));
}

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<KernelPtr>>::getInstance()->registerType<boost::shared_ptr<RotatedGauss>>();
}
}
