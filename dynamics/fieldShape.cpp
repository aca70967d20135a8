/*
 * Builds and checks the float matrices behind a field, and keeps the parameters for its shape
 * consistent. Since an OpenCV matrix has at least two dimensions, smaller shapes are filled up
 * with extents of 1, which the checks allow for.
 */
#include "dynamics/fieldShape.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/lockedValue.h"

#include <algorithm>

namespace lirka::dyn
{
cv::Mat zerosOfShape(unsigned int dimensionality, const std::vector<unsigned int>& sizes, double mostElements)
{
  LIRKA_ASSERT(dimensionality <= sizes.size());
  double elements = 1;
  for (unsigned int i = 0; i < dimensionality; ++i)
  {
    // A size of 0 counts as 1, so that it cannot cancel the others in the product.
    elements *= std::max(sizes[i], 1u);
    if (elements > mostElements)
      LIRKA_THROW(aux::RangeException, "cannot handle matrices of this size");
  }
  std::vector<int> shape(sizes.begin(), sizes.begin() + dimensionality);
  while (shape.size() < 2)
    shape.push_back(1);
  return cv::Mat(shape, CV_32F, cv::Scalar(0));
}

bool hasShape(const cv::Mat& matrix, const std::vector<unsigned int>& sizes)
{
  if (matrix.empty() || matrix.type() != CV_32F)
    return false;
  if (sizes.size() < 2)
    return matrix.dims == 2 && std::min(matrix.rows, matrix.cols) == 1
           && matrix.total() == (sizes.empty() ? 1 : sizes.front());
  // With both ends given, std::equal also compares the lengths, so a differing number of
  // dimensions fails.
  return std::equal(sizes.begin(), sizes.end(), matrix.size.p, matrix.size.p + matrix.dims);
}

cv::Mat asColumn(const cv::Mat& matrix) { return matrix.dims == 2 && matrix.rows == 1 ? matrix.t() : matrix; }

void fitSizes(aux::UIntParameter& dimensionality, aux::UIntVectorParameter& sizes)
{
  dimensionality.setValue(aux::lockedValue(&dimensionality), true);
  sizes.resizeWithDefault(aux::lockedValue(&dimensionality));
  const std::vector<unsigned int> stored = aux::lockedValue(&sizes);
  for (size_t i = 0; i < stored.size(); ++i)
    sizes.setValue(i, stored[i], true);
}

std::vector<aux::math::Limits<double>> rangesOf(const std::vector<unsigned int>& sizes)
{
  std::vector<aux::math::Limits<double>> ranges;
  // Converted before subtracting: 50 gives 0 to 49, and 0 gives -1 instead of wrapping around.
  for (const unsigned int size : sizes)
    ranges.emplace_back(0, static_cast<double>(size) - 1);
  return ranges;
}
}
