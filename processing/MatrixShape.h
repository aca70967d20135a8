#pragma once

#include <algorithm>
#include <opencv2/core/mat.hpp>
#include <vector>

namespace lirka::proc
{
/// The type and the sizes of a matrix that may be gone.
class MatrixShape
{
public:
  MatrixShape() = default;
  explicit MatrixShape(const cv::Mat& matrix) { follow(matrix); }

  /// Takes over those of a matrix. Returns whether they are others.
  bool follow(const cv::Mat& matrix)
  {
    const int* const sizes = matrix.size.p;
    if (mType == matrix.type() && std::equal(mSizes.begin(), mSizes.end(), sizes, sizes + matrix.dims))
      return false;
    mType = matrix.type();
    mSizes.assign(sizes, sizes + matrix.dims);
    return true;
  }

private:
  int mType = 0;
  std::vector<int> mSizes;
};
}
