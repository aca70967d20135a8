#pragma once

#include <opencv2/core/mat.hpp>

namespace lirka::aux::math
{
/// The size along a dimension, which is 1 beyond the last.
inline int extentOf(const cv::Mat& matrix, int dimension)
{
  return dimension < matrix.dims ? matrix.size[dimension] : 1;
}
}
