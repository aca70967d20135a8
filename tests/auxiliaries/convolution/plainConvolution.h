/*
 * Computes a convolution directly from its sum, slowly but simply, as a reference for faster
 * engines. The mode decides for which positions of the matrix a result is computed, and the border
 * type decides what is read where the kernel reaches beyond the matrix. Random matrices serve as
 * input.
 */
#pragma once

#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Mode.h"

#include <opencv2/core.hpp>

namespace lirka::aux::conv
{
/// The definition of a convolution, element by element, to hold the engines against.
struct PlainConvolution
{
  unsigned int borderType = BorderType::Zero;
  unsigned int mode = Mode::Same;
  /// The element of the kernel that stands for no displacement, and how far the result is moved.
  cv::Point center;
  cv::Point offset;

  // Row k of the kernel stands for a displacement of k - center.y and is therefore read against
  // the direction of the matrix. The offset shifts only what is read, not the size of the result,
  // so even valid positions can then touch the border.
  cv::Mat_<float> operator()(const cv::Mat_<float>& matrix, const cv::Mat_<float>& kernel) const
  {
    const cv::Range rows = positions(matrix.rows, kernel.rows, center.y);
    const cv::Range columns = positions(matrix.cols, kernel.cols, center.x);
    cv::Mat_<float> result(rows.size(), columns.size());
    for (int i = 0; i < result.rows; ++i)
      for (int j = 0; j < result.cols; ++j)
      {
        double sum = 0;
        for (int k = 0; k < kernel.rows; ++k)
          for (int l = 0; l < kernel.cols; ++l)
            sum +=
              kernel(k, l)
              * element(matrix, rows.start + i - k + center.y - offset.y, columns.start + j - l + center.x - offset.x);
        result(i, j) = static_cast<float>(sum);
      }
    return result;
  }

private:
  // For 5 elements and a kernel of 3 with its centre at 1, Full gives -1 to 5, Valid 1 to 3, and
  // Same 0 to 4.
  cv::Range positions(int matrixSize, int kernelSize, int kernelCenter) const
  {
    switch (mode)
    {
    case Mode::Full: return {-kernelCenter, matrixSize + kernelSize - 1 - kernelCenter};
    case Mode::Valid: return {kernelSize - 1 - kernelCenter, matrixSize - kernelCenter};
    }
    return {0, matrixSize};
  }

  // The size must be positive, or the remainder would divide by zero and the reflection would
  // never end. With a zero border the index stays outside, and element then returns 0.
  int inside(int index, int size) const
  {
    switch (borderType)
    {
    // The remainder of a negative number is negative or zero in C++, hence the addition: for size
    // 5, -1 becomes 4.
    case BorderType::Cyclic: return (index % size + size) % size;
    case BorderType::Replicate: return std::min(std::max(index, 0), size - 1);
    case BorderType::Reflect:
      // The edge element is repeated, and far indices are folded several times: for size 5, -7
      // becomes 6 and then 3.
      while (index < 0 || index >= size)
        index = index < 0 ? -1 - index : 2 * size - 1 - index;
    }
    return index;
  }

  double element(const cv::Mat_<float>& matrix, int row, int column) const
  {
    row = inside(row, matrix.rows);
    column = inside(column, matrix.cols);
    return row >= 0 && row < matrix.rows && column >= 0 && column < matrix.cols ? matrix(row, column) : 0;
  }
};

inline cv::Mat_<float> randomMatrix(int rows, int columns)
{
  cv::Mat_<float> matrix(rows, columns);
  cv::randu(matrix, -1, 1);
  return matrix;
}
}
