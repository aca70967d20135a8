/*
 * Builds a flat kernel: calculateParts() makes a column of ones for each dimension, and Separable
 * multiplies the columns into the matrix. The constructor has to end with followParameters(),
 * which calculates the first kernel and so needs both parameters.
 */
#include "auxiliaries/kernel/Box.h"

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/math/tools.h"

namespace lirka::aux::kernel
{
Box::Box()
  : mAmplitude(new DoubleParameter(this, "amplitude", 1)),
    mWidths(new UIntVectorParameter(this, "widths", getDimensionality(), 5, 1))
{
  followParameters({mAmplitude, mWidths});
}

std::vector<cv::Mat> Box::calculateParts(unsigned int dimensionality) const
{
  math::checkTotalSize(mWidths->getValue());
  std::vector<cv::Mat> parts;
  for (unsigned int i = 0; i < dimensionality; ++i)
    parts.push_back(cv::Mat::ones(mWidths->getValue().at(i), 1, CV_32F));
  // Files may say that there are no dimensions.
  if (parts.empty())
    parts.push_back(cv::Mat::ones(1, 1, CV_32F));
  // One column carries the amplitude for all, because the columns are multiplied: an amplitude of
  // 2 over three dimensions gives 2 * 1 * 1 = 2.
  parts.front().setTo(getAmplitude());
  return parts;
}

Kernel::Parameters Box::resizeParameters(unsigned int dimensionality)
{
  mWidths->resize(dimensionality, mWidths->getDefaultValue(), true);
  mWidths->setDefaultSize(dimensionality);
  Parameters resized = Separable::resizeParameters(dimensionality);
  resized.push_back(mWidths);
  return resized;
}

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<KernelPtr>>::getInstance()->registerType<boost::shared_ptr<Box>>();
}
}
