#pragma once

#include <opencv2/core/mat.hpp>
#include <vector>

/// Functions on matrices. Vectors may be rows or columns; those that the system makes are columns.
namespace lirka::aux::math
{
/// More elements than anybody has memory for.
constexpr double MOST_ELEMENTS = 42949672.95;

/// 0 for one element or none, 1 for one row or one column, else the matrix's number of dimensions.
unsigned int getDimensionalityOf(const cv::Mat& matrix);
size_t get1DMatrixSize(const cv::Mat& vector);
/// A row and a column of the same length count as equal.
bool matrixSizesEqual(const cv::Mat& first, const cv::Mat& second);
/// Whether the elements are single numbers of type T.
template<class T> bool matrixTypeCheck(const cv::Mat& matrix) { return matrix.type() == cv::DataType<T>::type; }

/// Throws RangeException for matrices that would exhaust the memory. Call it before making one whose size users enter.
void checkTotalSize(const std::vector<unsigned int>& sizes);

/// Any single-channel element as a double.
double getMatrixEntry(const cv::Mat& matrix, int row, int column);
double getMatrixEntry(const cv::Mat& vector, int index);
/// For elements that are 8-bit or 16-bit unsigned integers or floats.
void setMatrixEntry(cv::Mat& vector, int index, double value);

/// Numbers from lower to upper, both included, as a column of the given element type.
cv::Mat evenlySpacedColumn(int type, int size, double lower, double upper);
/// The matrix whose element (i, j, ...) is the product of element i of the first column, j of the second, and so on.
cv::Mat outerProduct(const std::vector<cv::Mat>& columns);
/// The two columns whose product is a plane of floats, but for rounding; nothing if there are none.
std::vector<cv::Mat> separate(const cv::Mat& plane);

/// Reduces one dimension of a three-dimensional matrix of elements T into a plane that has the right size already,
/// transposed when swapped. The operations are those of cv::reduce; others write nothing.
template<class T>
void reduceCvMat3D(const cv::Mat& source, cv::Mat& destination, int dimensionToReduce, int operation, bool swapped);

/// Reverses the order of the elements along the flagged dimensions. Vectors have a single flag. From three dimensions
/// up the destination must have its size and type already, and memory of its own.
void flip(const cv::Mat& toFlip, cv::Mat& flipped, const std::vector<bool>& flags);
cv::Mat flip(const cv::Mat& toFlip, const std::vector<bool>& flags);

double max(const cv::Mat& matrix);
double min(const cv::Mat& matrix);
/// The first one, if there are several.
unsigned int maxIndex1D(const cv::Mat& vector);
unsigned int minIndex1D(const cv::Mat& vector);
/// Appends the centre of every connected region that reaches the threshold, the region with the highest value first.
void findPeaks(const cv::Mat& matrix, std::vector<cv::Point>& peaks, double threshold);

/// The direction of the sum of vectors with the given angles and lengths, in 0 ... 2 pi; the fallback if they add up
/// to nothing. Sine and cosine are approximated: one vector of direction pi/2 gives 1.5699.
double cyclicMean(const cv::Mat& angles, const cv::Mat& lengths, double fallback);
/// The same direction in (-pi, pi].
double normalizeAngle(double angle);
}
