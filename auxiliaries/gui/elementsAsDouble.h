#pragma once

#include <opencv2/core/mat.hpp>

namespace lirka::aux::gui
{
/// The elements of a vector or single value of any type as a continuous matrix of doubles: what line plots draw. Of
/// elements with several channels it is the first. This is a copy: no lock is needed any more.
cv::Mat1d elementsAsDouble(const cv::Mat& vector);
}
