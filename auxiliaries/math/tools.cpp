/*
 * Helpers for OpenCV matrices: size and element access, products of columns, reduction, flipping,
 * extremes, peaks and angles. Much of the code first asks getDimensionalityOf whether it has a
 * single element, a vector or more, and vectors are then read along whichever side is longer than
 * one. Access to single elements runs through checkPosition, which throws for an index outside the
 * matrix. Work on more than two dimensions is broken down into planes or lines, either by
 * recursion over slices or by stepping through memory in bytes. The functions keep no state
 * between calls.
 */
#include "auxiliaries/math/tools.h"

#include "auxiliaries/Exceptions.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <opencv2/imgproc.hpp>

namespace lirka::aux::math
{
// From three dimensions up, cv::Mat sets rows and cols to -1, so such a matrix passes both tests
// and reports dims, even if some of its sizes are 1.
unsigned int getDimensionalityOf(const cv::Mat& matrix)
{
  if (matrix.empty() || (matrix.rows == 1 && matrix.cols == 1))
    return 0;
  return matrix.rows == 1 || matrix.cols == 1 ? 1 : matrix.dims;
}

size_t get1DMatrixSize(const cv::Mat& vector) { return vector.rows == 1 ? vector.cols : vector.rows; }

bool matrixSizesEqual(const cv::Mat& first, const cv::Mat& second)
{
  const unsigned int dimensionality = getDimensionalityOf(first);
  if (dimensionality != getDimensionalityOf(second))
    return false;
  // Only vectors are compared by length, which makes 1 x 5 equal to 5 x 1. An empty matrix and a
  // single element both have dimensionality 0, but differ here because their sizes do.
  return dimensionality == 1 ? get1DMatrixSize(first) == get1DMatrixSize(second) : first.size == second.size;
}

namespace
{
[[noreturn]] void refuse(const std::vector<unsigned int>& sizes)
{
  std::string text;
  for (const unsigned int size : sizes)
    text += (text.empty() ? "" : " x ") + std::to_string(size);
  LIRKA_THROW(RangeException, "cannot handle inputs of this size: " + text + " is more than "
                                + std::to_string(static_cast<long long>(MOST_ELEMENTS)) + " elements");
}
}

// Multiplies as double because a product of unsigned integers could wrap around: 65536 x 65536 is
// 0 in 32 bits. Sizes 6000 x 7000 give 42000000 and pass, 10000 x 5000 give 50000000 and throw.
void checkTotalSize(const std::vector<unsigned int>& sizes)
{
  double total = 1;
  for (const unsigned int size : sizes)
  {
    total *= size;
    if (total > MOST_ELEMENTS)
      refuse(sizes);
  }
}

namespace
{
// cv::Mat::at tests its indices in debug builds only, so this check keeps a bad index from
// reaching foreign memory. Matrices with three or more dimensions have rows and cols of -1, so no
// position in them passes.
void checkPosition(const cv::Mat& matrix, int row, int column)
{
  if (row < 0 || column < 0 || row >= matrix.rows || column >= matrix.cols)
    LIRKA_THROW(IndexOutOfRangeException, "There is no element (" + std::to_string(row) + ", " + std::to_string(column)
                                            + ") in a matrix of " + std::to_string(matrix.rows) + " x "
                                            + std::to_string(matrix.cols) + " elements.");
}

double entryAt(const cv::Mat& matrix, int row, int column)
{
  checkPosition(matrix, row, column);
  // The type includes the number of channels, so an element with several channels matches none of
  // these cases.
  switch (matrix.type())
  {
  case CV_8U: return matrix.at<uchar>(row, column);
  case CV_8S: return matrix.at<schar>(row, column);
  case CV_16U: return matrix.at<ushort>(row, column);
  case CV_16S: return matrix.at<short>(row, column);
  case CV_32S: return matrix.at<int>(row, column);
  case CV_32F: return matrix.at<float>(row, column);
  case CV_64F: return matrix.at<double>(row, column);
  }
  LIRKA_ASSERT(false && "Not implemented for this data type.");
  return 0;
}

bool isRow(const cv::Mat& vector) { return vector.rows == 1; }
}

double getMatrixEntry(const cv::Mat& matrix, int row, int column)
{
  LIRKA_ASSERT(lirka::aux::math::getDimensionalityOf(matrix) <= 2);
  return entryAt(matrix, row, column);
}

double getMatrixEntry(const cv::Mat& matrix, int index)
{
  LIRKA_ASSERT(matrix.type() == CV_8UC1 || matrix.type() == CV_8SC1 || matrix.type() == CV_16UC1
               || matrix.type() == CV_16SC1 || matrix.type() == CV_32SC1 || matrix.type() == CV_32F
               || matrix.type() == CV_64F);
  LIRKA_ASSERT(lirka::aux::math::getDimensionalityOf(matrix) <= 1);
  // A single element counts as a row, so index 0 is the one index it accepts.
  return isRow(matrix) ? entryAt(matrix, 0, index) : entryAt(matrix, index, 0);
}

void setMatrixEntry(cv::Mat& matrix, int index, double value)
{
  LIRKA_ASSERT(matrix.type() == CV_8U || matrix.type() == CV_16U || matrix.type() == CV_32F || matrix.type() == CV_64F);
  LIRKA_ASSERT(lirka::aux::math::getDimensionalityOf(matrix) <= 1);
  // cv::Point takes the column first, the reverse of the (row, column) order of checkPosition.
  const cv::Point position = isRow(matrix) ? cv::Point(index, 0) : cv::Point(0, index);
  checkPosition(matrix, position.y, position.x);
  // The one-element rectangle shares the memory of the matrix, so setTo writes into it. It also
  // converts to the element type with saturation: 300 becomes 255 in an 8-bit matrix.
  matrix(cv::Rect(position, cv::Size(1, 1))).setTo(value);
}

cv::Mat evenlySpacedColumn(int type, int size, double lower, double upper)
{
  // A single element would make the step a division by 0.
  LIRKA_ASSERT(size > 1);
  const double step = (upper - lower) / (size - 1);
  // The values are summed as doubles and converted once at the end, so the rounding of a coarser
  // type does not add up from row to row. Five numbers from 0 to 1 have the step 0.25.
  cv::Mat column(size, 1, CV_64F);
  double value = lower;
  for (int row = 0; row < size; ++row, value += step)
    column.at<double>(row) = value;
  column.convertTo(column, type);
  return column;
}

// Takes the number of rows as the length of each input, so these must be real columns. An empty
// list throws at columns.at(0).
cv::Mat outerProduct(const std::vector<cv::Mat>& columns)
{
  std::vector<unsigned int> sizes;
  for (const cv::Mat& column : columns)
    sizes.push_back(column.rows);
  checkTotalSize(sizes);
  // The copy keeps the result for a single column from sharing memory with the input.
  cv::Mat product = columns.at(0).clone();
  // Each round lays out the product so far as one column and multiplies it by the next column as a
  // row. Lengths 2, 3 and 4 give 2 x 3, then 6 x 1 times 1 x 4 = 6 x 4, and finally 2 x 3 x 4. The
  // last index varies fastest throughout, so reshaping leaves the elements in their places.
  for (size_t i = 1; i < columns.size(); ++i)
    product = product.reshape(1, static_cast<int>(product.total())) * columns[i].t();
  return sizes.size() == 1 ? product : product.reshape(1, std::vector<int>(sizes.begin(), sizes.end()));
}

// Takes the column and the row through the element of largest magnitude and divides the row by
// that element, then multiplies both again to see whether they restore the plane. For rows (1, 2)
// and (3, 6) the element is 6, which gives (2, 6) and (0.5, 1).
std::vector<cv::Mat> separate(const cv::Mat& plane)
{
  if (getDimensionalityOf(plane) != 2 || plane.type() != CV_32F)
    return {};
  double highest = 0;
  cv::Point position;
  cv::minMaxLoc(cv::abs(plane), nullptr, &highest, nullptr, &position);
  // A plane of zeros has no element to divide by.
  if (!(highest > 0))
    return {};
  // All rows of a product are multiples of each other.
  const std::vector<cv::Mat> columns{plane.col(position.x).clone(),
                                     plane.row(position.y).t() / plane.at<float>(position)};
  // The tolerance grows with the largest magnitude, so scaling the plane does not change the
  // verdict.
  return cv::norm(outerProduct(columns), plane, cv::NORM_INF) <= 1e-6 * highest ? columns : std::vector<cv::Mat>();
}

namespace
{
// The elements along one dimension of a matrix, step bytes apart.
template<class T> class Line
{
public:
  Line(const uchar* first, size_t step, int size) : mFirst(first), mStep(step), mSize(size) {}

  T sum() const
  {
    return fold(T(0), [](T result, T element) { return result + element; });
  }
  T average() const { return sum() / static_cast<T>(mSize); }
  // Stored architectures compute with these whole-numbered starts.
  T maximum() const
  {
    return fold(static_cast<T>(INT_MIN), [](T result, T element) { return element > result ? element : result; });
  }
  T minimum() const
  {
    return fold(static_cast<T>(INT_MAX), [](T result, T element) { return element < result ? element : result; });
  }

private:
  // The step is in bytes, hence the arithmetic on uchar pointers before the cast. This lets a line
  // run along any dimension, also where its elements are not adjacent.
  template<class Function> T fold(T result, Function function) const
  {
    for (int i = 0; i < mSize; ++i)
      result = function(result, *reinterpret_cast<const T*>(mFirst + i * mStep));
    return result;
  }

  const uchar* mFirst;
  size_t mStep;
  int mSize;
};

template<class T> T (Line<T>::*findReduction(int operation))() const
{
  switch (operation)
  {
  case cv::REDUCE_SUM: return &Line<T>::sum;
  case cv::REDUCE_AVG: return &Line<T>::average;
  case cv::REDUCE_MAX: return &Line<T>::maximum;
  case cv::REDUCE_MIN: return &Line<T>::minimum;
  }
  return nullptr;
}
}

// Source and destination must both have elements of type T, as the bytes are read and written as T
// without a check.
template<class T>
void reduceCvMat3D(const cv::Mat& source, cv::Mat& destination, int dimensionToReduce, int operation, bool swapped)
{
  LIRKA_ASSERT(dimensionToReduce < 3);
  if (dimensionToReduce < 0)
    LIRKA_ASSERT(false);
  // The two remaining dimensions keep their order: reducing 0 leaves 1 and 2, reducing 1 leaves 0
  // and 2, reducing 2 leaves 0 and 1. A 2 x 3 x 4 source reduced along 1 thus needs a 2 x 4
  // destination, or 4 x 2 when swapped.
  int row = dimensionToReduce == 0 ? 1 : 0;
  int column = dimensionToReduce == 2 ? 1 : 2;
  if (swapped)
    std::swap(row, column);
  const int source_size[] = {source.size[row], source.size[column]};
  LIRKA_ASSERT(destination.rows == source_size[0]);
  LIRKA_ASSERT(destination.cols == source_size[1]);
  const auto reduce = findReduction<T>(operation);
  if (!reduce)
    return;
  // Each destination element reduces one line, which starts at index 0 of the reduced dimension
  // and at i and j in the other two.
  for (int i = 0; i < destination.rows; ++i)
    for (int j = 0; j < destination.cols; ++j)
      destination.at<T>(i, j) = (Line<T>(source.data + i * source.step[row] + j * source.step[column],
                                         source.step[dimensionToReduce], source.size[dimensionToReduce])
                                 .*reduce)();
}

// The template is defined in this source file, so other element types need a line here before
// other sources can link to them.
template void reduceCvMat3D<float>(const cv::Mat&, cv::Mat&, int, int, bool);
template void reduceCvMat3D<double>(const cv::Mat&, cv::Mat&, int, int, bool);

namespace
{
void flipPlane(const cv::Mat& toFlip, cv::Mat& flipped, bool flipRows, bool flipColumns)
{
  if (flipRows && flipColumns)
    cv::flip(toFlip, flipped, -1);
  else if (flipRows)
    cv::flip(toFlip, flipped, 0);
  else if (flipColumns)
    cv::flip(toFlip, flipped, 1);
  else
    toFlip.copyTo(flipped);
}

// The slice keeps the number of dimensions, with size 1 in the last, and shares the matrix's
// memory, so copying into it changes the matrix.
cv::Mat sliceOf(const cv::Mat& matrix, int index)
{
  std::vector<cv::Range> ranges(matrix.dims, cv::Range::all());
  ranges.back() = cv::Range(index, index + 1);
  return matrix(ranges);
}

// Flips the slices along the last dimension one by one, as matrices with one dimension less.
void flipSlices(const cv::Mat& toFlip, cv::Mat& flipped, const std::vector<bool>& flags)
{
  const int last = toFlip.dims - 1;
  // The recursion ends at planes, where the first two flags apply. Each level above handles the
  // flag of its own last dimension.
  if (last == 1)
    return flipPlane(toFlip, flipped, flags.at(0), flags.at(1));
  const std::vector<int> sizes(toFlip.size.p, toFlip.size.p + last);
  for (int i = 0; i < toFlip.size[last]; ++i)
  {
    // A slice along the last dimension is not continuous in memory. The clone is, which the
    // reshape to one dimension less relies on.
    const cv::Mat slice = sliceOf(toFlip, i).clone();
    cv::Mat flippedSlice(sizes, toFlip.type());
    flipSlices(slice.reshape(0, sizes), flippedSlice, flags);
    // With 4 slices and the flag set, slice 0 goes to 3 and slice 1 to 2.
    cv::Mat target = sliceOf(flipped, flags.at(last) ? toFlip.size[last] - 1 - i : i);
    // The shape with the trailing 1 matches the target exactly, so copyTo fills the existing
    // memory instead of allocating new memory that would be lost.
    flippedSlice.reshape(0, toFlip.dims, slice.size.p).copyTo(target);
  }
}
}

void flip(const cv::Mat& toFlip, cv::Mat& flipped, const std::vector<bool>& flags)
{
  switch (getDimensionalityOf(toFlip))
  {
  case 0: return toFlip.copyTo(flipped);
  // The single flag of a vector applies to its long side: the columns of a row, the rows of a
  // column.
  case 1: return flipPlane(toFlip, flipped, flags.at(0) && !isRow(toFlip), flags.at(0) && isRow(toFlip));
  case 2: break;
  // Slices are written while others are still to be read, so shared memory would overwrite
  // elements before their turn.
  default: LIRKA_ASSERT(toFlip.data != flipped.data);
  }
  flipSlices(toFlip, flipped, flags);
}

cv::Mat flip(const cv::Mat& toFlip, const std::vector<bool>& flags)
{
  cv::Mat flipped(toFlip.dims, toFlip.size.p, toFlip.type());
  flip(toFlip, flipped, flags);
  return flipped;
}

namespace
{
struct Extremes
{
  explicit Extremes(const cv::Mat& matrix)
  {
    cv::minMaxLoc(matrix, &minimum, &maximum, &minimumPosition, &maximumPosition);
  }

  double minimum, maximum;
  cv::Point minimumPosition, maximumPosition;
};

unsigned int indexOf(const cv::Point& position, const cv::Mat& vector)
{
  return isRow(vector) ? position.x : position.y;
}
}

double max(const cv::Mat& matrix) { return Extremes(matrix).maximum; }
double min(const cv::Mat& matrix) { return Extremes(matrix).minimum; }
unsigned int maxIndex1D(const cv::Mat& vector) { return indexOf(Extremes(vector).maximumPosition, vector); }
unsigned int minIndex1D(const cv::Mat& vector) { return indexOf(Extremes(vector).minimumPosition, vector); }

namespace
{
struct Region
{
  double maximum = -std::numeric_limits<double>::infinity();
  int maximumPosition = 0;
  cv::Point centre;
};

// Labels the connected elements that reach the threshold, then finds each region's highest value
// in one scan. The centre is the mean position of the region's elements, cut to whole numbers, and
// not the place of the maximum: a mean of (2.5, 1) gives (2, 1).
std::vector<Region> findRegions(const cv::Mat_<double>& values, double threshold)
{
  cv::Mat_<int> labels;
  cv::Mat_<double> centres;
  cv::Mat statistics;
  std::vector<Region> regions(cv::connectedComponentsWithStats(values >= threshold, labels, statistics, centres));
  int position = 0;
  for (auto label = labels.begin(); label != labels.end(); ++label, ++position)
  {
    const double value = values(position / values.cols, position % values.cols);
    // Being strict, this keeps the first of several equal maxima in scanning order, which
    // findPeaks uses to order regions.
    if (value > regions[*label].maximum)
      regions[*label] = {value, position, cv::Point(int(centres(*label, 0)), int(centres(*label, 1)))};
  }
  regions.erase(regions.begin()); // the background
  return regions;
}
}

void findPeaks(const cv::Mat& matrix, std::vector<cv::Point>& peaks, double threshold)
{
  if (matrix.empty())
    return;
  // As doubles, since the threshold may lie between two floats.
  std::vector<Region> regions = findRegions(cv::Mat_<double>(matrix), threshold);
  std::sort(regions.begin(), regions.end(), [](const Region& a, const Region& b) {
    // Equal maxima are ordered by position, because std::sort alone does not promise an order for
    // them.
    return a.maximum != b.maximum ? a.maximum > b.maximum : a.maximumPosition < b.maximumPosition;
  });
  for (const Region& region : regions)
    peaks.push_back(region.centre);
}

double cyclicMean(const cv::Mat& angles, const cv::Mat& lengths, double fallback)
{
  LIRKA_ASSERT(angles.rows == lengths.rows);
  LIRKA_ASSERT(angles.cols == 1);
  LIRKA_ASSERT(lengths.cols == 1);
  // This looks at the lengths alone, without their directions.
  if (std::abs(cv::sum(lengths)[0]) < 1e-8)
    return fallback;
  double sine = 0, cosine = 0;
  for (int i = 0; i < angles.rows; ++i)
  {
    const double length = getMatrixEntry(lengths, i);
    // Angles in 0 ... 2 pi move to -pi ... pi, around 0, where the truncated series are most
    // accurate. The result is turned back by the same pi, which also brings the range of atan2 to
    // 0 ... 2 pi. For one angle of pi/2, x is -pi/2, the sums are about -0.99984 and -0.00089,
    // atan2 gives -1.5717 and the result is 1.5699.
    const double x = getMatrixEntry(angles, i) - M_PI;
    const double square = x * x;
    // Stored architectures compute with the truncated series.
    sine += length * x * (1 - square / 6 * (1 - square / 20 * (1 - square / 42)));
    cosine += length * (1 - square / 2 * (1 - square / 12 * (1 - square / 30)));
  }
  return std::atan2(sine, cosine) + M_PI;
}

double normalizeAngle(double angle)
{
  constexpr double turn = 2 * M_PI;
  // The remainder keeps the sign of the angle and is shorter than one turn, so a single correction
  // is enough: 3 pi / 2 becomes -pi / 2.
  angle = std::fmod(angle, turn);
  // Including -pi here maps it to pi, so that each direction has one value.
  if (angle <= -M_PI)
    return angle + turn;
  return angle > M_PI ? angle - turn : angle;
}
}
