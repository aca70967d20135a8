/*
 * Helpers for the matrices of steps: they make and check shapes, calculate across element types,
 * and fit the parameters that hold sizes. asColumn(), asFloats() and others return the input
 * itself when there is nothing to convert, so a result may share its elements with the argument.
 * Whoever writes into an output in place gets it from writable() first.
 */
#include "processing/matrices.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/tools.h"

#include <algorithm>
#include <cfloat>

namespace lirka::proc
{
bool haveSameShape(const cv::Mat& first, const cv::Mat& second)
{
  return first.type() == second.type() && first.size == second.size;
}

cv::Mat zerosLike(const cv::Mat& matrix)
{
  return matrix.empty() ? cv::Mat() : cv::Mat(matrix.dims, matrix.size.p, matrix.type(), cv::Scalar::all(0));
}

cv::Mat zerosOfShape(unsigned int dimensionality, const std::vector<unsigned int>& sizes, double mostElements)
{
  LIRKA_ASSERT(dimensionality <= sizes.size());
  // Counted as a floating-point number, since integers could wrap around: four sizes of 65536 make
  // 2^64, which is 0 in 64 bits. A size of 0 counts as 1, so that it does not hide how large the
  // others are.
  double elements = 1;
  for (unsigned int i = 0; i < dimensionality; ++i)
  {
    elements *= std::max(sizes[i], 1u);
    if (elements > mostElements)
      LIRKA_THROW(aux::RangeException, "cannot handle matrices of this size, which have more than "
                                         + std::to_string(static_cast<long long>(mostElements)) + " elements");
  }
  std::vector<int> shape(sizes.begin(), sizes.begin() + dimensionality);
  // Matrices have at least two dimensions: a single size of 5 gives 5 x 1, and no size gives 1 x
  // 1.
  while (shape.size() < 2)
    shape.push_back(1);
  return cv::Mat(shape, CV_32F, cv::Scalar(0));
}

bool hasShape(const cv::Mat& matrix, const std::vector<unsigned int>& sizes)
{
  if (matrix.empty() || matrix.type() != CV_32F)
    return false;
  // One size fits a row as well as a column: 5 accepts 5 x 1 and 1 x 5. No size at all accepts a
  // single element.
  if (sizes.size() < 2)
    return matrix.dims == 2 && std::min(matrix.rows, matrix.cols) == 1
           && matrix.total() == (sizes.empty() ? 1 : sizes.front());
  // This form of std::equal compares the lengths, too, so sizes of 3 and 4 do not fit a matrix of
  // 3 x 4 x 2.
  return std::equal(sizes.begin(), sizes.end(), matrix.size.p, matrix.size.p + matrix.dims);
}

cv::Mat asColumn(const cv::Mat& matrix) { return matrix.dims == 2 && matrix.rows == 1 ? matrix.t() : matrix; }

std::optional<double> firstNumberIn(const cv::Mat& matrix)
{
  if (matrix.empty())
    return std::nullopt;
  // A header of one element over the same memory, which works for any number of dimensions. Taking
  // the depth instead of the type leaves the first channel only.
  return aux::math::getMatrixEntry(cv::Mat(1, 1, matrix.depth(), matrix.data), 0);
}

double numberOr(const cv::Mat& input, aux::DoubleParameter& parameter)
{
  const std::optional<double> number = firstNumberIn(input);
  // Set on every call, so the parameter is constant only as long as the input brings a number.
  parameter.setConstant(number.has_value());
  return number.value_or(parameter.getValue());
}

cv::Mat scaleAndShift(const cv::Mat& matrix, double factor, double offset)
{
  if (matrix.channels() > 1)
    return matrix * factor + offset;
  cv::Mat result;
  // Scales and shifts before it rounds and saturates: with bytes, 200 * 2 - 200 gives 200, where a
  // separate product would stop at 255. The -1 keeps the element type.
  matrix.convertTo(result, -1, factor, offset);
  return result;
}

cv::Mat calculateWithCommonTypes(const cv::Mat& matrix, const std::function<cv::Mat(const cv::Mat&)>& calculate)
{
  const int depth = matrix.depth();
  if (depth != CV_8S && depth != CV_32S)
    return calculate(matrix);
  // Doubles hold each 32-bit integer exactly. The way back rounds and saturates to the former
  // depth.
  cv::Mat doubles, result;
  matrix.convertTo(doubles, CV_64F);
  calculate(doubles).convertTo(result, depth);
  return result;
}

cv::Mat asFloats(const cv::Mat& matrix)
{
  if (matrix.channels() > 1)
    LIRKA_THROW(aux::UnhandledTypeException, "The step takes matrices of one channel, not of "
                                               + std::to_string(matrix.channels())
                                               + ". A ChannelSplit gives each channel by itself.");
  if (matrix.depth() == CV_32F)
    return matrix;
  cv::Mat floats;
  matrix.convertTo(floats, CV_32F);
  return floats;
}

cv::Mat pseudoInverseOf(const cv::Mat& matrix, double damping)
{
  if (!cv::checkRange(matrix)) // With such elements the library may end the program.
    LIRKA_THROW(aux::ValidationFailedException, "A matrix with infinite elements or not-a-numbers has no inverse.");
  const cv::SVD parts(matrix);
  const cv::Mat_<double> values(parts.w);
  // The library's own pseudoinverse takes rounding errors for values, and so blows up where there is no inverse.
  const double precision = matrix.depth() == CV_32F ? FLT_EPSILON : DBL_EPSILON;
  // Singular values come in descending order, so values(0) is the largest. For a 3 x 3 matrix of
  // floats whose largest is 1, those up to about 3.6e-7 count as zero.
  const double leastValue = std::max(matrix.rows, matrix.cols) * precision * values(0);
  // Without damping the factor is 1 / value. With it, small values are held down: a value of 0.1
  // and a damping of 0.1 give 1 / (0.1 + 0.1) = 5 instead of 10. In a matrix of zeros no value
  // exceeds the limit of 0, so nothing is divided by zero.
  for (int i = 0; i < values.rows; ++i)
    parts.vt.row(i) *= values(i) > leastValue ? 1 / (values(i) + damping * damping / values(i)) : 0;
  cv::Mat inverse;
  // Multiplies both transposed factors; as the rows of vt are scaled already, no diagonal matrix
  // is needed.
  cv::gemm(parts.vt, parts.u, 1, cv::noArray(), 0, inverse, cv::GEMM_1_T | cv::GEMM_2_T);
  return inverse;
}

cv::Mat& writable(aux::MatData& output)
{
  cv::Mat& matrix = output.getData();
  // Another header on the same elements would see the changes, so the output gets its own copy
  // first.
  if (matrix.u && matrix.u->refcount > 1)
    matrix = matrix.clone();
  return matrix;
}

void fitSizes(aux::UIntParameter& dimensionality, aux::UIntVectorParameter& sizes)
{
  dimensionality.setValue(aux::lockedValue(&dimensionality), true);
  sizes.resizeWithDefault(aux::lockedValue(&dimensionality));
  // Read only after resizing, so that there is one entry per dimension.
  const std::vector<unsigned int> stored = aux::lockedValue(&sizes);
  for (size_t i = 0; i < stored.size(); ++i)
    sizes.setValue(i, stored[i], true);
}

template<class T> void resize(aux::VectorParameter<T>& entries, size_t size, std::common_type_t<T> newEntry)
{
  {
    // The lock covers the comparison and the resizing, so no other thread changes the size in
    // between. It ends before the signal, whose receivers may want to lock the entries themselves.
    const aux::Parameter::WriteLocker locker(&entries);
    if (entries.size() == size)
      return;
    entries.resize(size, newEntry, true);
  }
  entries.emitPropertyChangedSignal();
}

// The template is defined in this source file, so others can link only to the types instantiated
// here.
template void resize(aux::VectorParameter<unsigned int>&, size_t, unsigned int);
template void resize(aux::VectorParameter<bool>&, size_t, bool);

std::vector<aux::math::Limits<double>> rangesOf(const std::vector<unsigned int>& sizes)
{
  std::vector<aux::math::Limits<double>> ranges;
  // A size of 4 gives 0 to 3. Converting before subtracting keeps a size of 0 from wrapping around
  // to a huge number.
  for (const unsigned int size : sizes)
    ranges.emplace_back(0, static_cast<double>(size) - 1);
  return ranges;
}
}
