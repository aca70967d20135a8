#pragma once

#include <vector>

namespace cv
{
class Mat;
}

namespace lirka::aux
{
/// Walks over the indices of all elements of a matrix that is not empty, dimension 0 fastest: column by column.
/// The matrix must outlive the iterator and keep its sizes.
class MatrixIterator
{
public:
  explicit MatrixIterator(const cv::Mat& matrix);

  /// False once all elements were visited.
  bool increment();
  const int* getCurrentIndex() const { return mIndex.data(); }
  const std::vector<int>& getCurrentIndexVector() const { return mIndex; }

private:
  std::vector<int> mIndex;
  const cv::Mat* mMatrix;
};
}
