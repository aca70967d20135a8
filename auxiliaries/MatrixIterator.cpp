/*
 * Counts an index up, carrying into the next dimension.
 */
#include "auxiliaries/MatrixIterator.h"

#include <opencv2/core/mat.hpp>

namespace lirka::aux
{
MatrixIterator::MatrixIterator(const cv::Mat& matrix) : mIndex(matrix.dims, 0), mMatrix(&matrix) {}

bool MatrixIterator::increment()
{
  const size_t last = mIndex.size() - 1;
  size_t dimension = 0;
  // The last dimension is not reset: reaching its size marks the end.
  while (++mIndex[dimension] == mMatrix->size[static_cast<int>(dimension)] && dimension < last)
    mIndex[dimension++] = 0;
  return mIndex[last] < mMatrix->size[static_cast<int>(last)];
}
}
