#pragma once

#include <algorithm>
#include <opencv2/core/mat.hpp>

namespace lirka::aux::math
{
/// Writes function(element) for each element of a matrix of elements T, whatever its number of dimensions.
/// The result may be the matrix itself.
template<class T, class Function> void transformElements(const cv::Mat& matrix, cv::Mat& result, Function function)
{
  const cv::Mat source = matrix; // stays when the result is the same object
  result.create(source.dims, source.size.p, source.type());
  const cv::Mat* planes[] = {&source, &result, nullptr};
  uchar* data[2];
  cv::NAryMatIterator plane(planes, data, 2);
  for (size_t i = 0; i < plane.nplanes; ++i, ++plane)
  {
    const T* first = reinterpret_cast<const T*>(data[0]);
    std::transform(first, first + plane.size, reinterpret_cast<T*>(data[1]), function);
  }
}
}
