/*
 * Picks the first channel where there are several, then converts it into a new matrix.
 */
#include "auxiliaries/gui/elementsAsDouble.h"

namespace lirka::aux::gui
{
cv::Mat1d elementsAsDouble(const cv::Mat& vector)
{
  cv::Mat elements = vector;
  if (vector.channels() > 1)
    cv::extractChannel(vector, elements, 0);
  cv::Mat1d result;
  elements.convertTo(result, CV_64F);
  return result;
}
}
