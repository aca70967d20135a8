/*
 * Projects a matrix by picking a kernel for the two dimensionalities and letting it fill an output
 * of the right sizes. project() first checks the type and the mapping, and the kernels rely on
 * that: they take the dropped and kept dimensions by index without looking whether there are
 * enough. Compressions reduce the dropped dimensions, while expansions walk over the output and
 * read some input elements repeatedly.
 */
#include "processing/ProjectionFunctions.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/math/tools.h"
#include "processing/ProjectionMapping.h"

#include <opencv2/core.hpp>

namespace lirka::proc::ProjectionFunctions
{
namespace
{
/// Writes into an output of the right type and sizes.
using Kernel = void (*)(const cv::Mat& input, cv::Mat& output, const ProjectionMapping& mapping, int reduction);

// The indices come in ascending order, on which the kernels build. For the targets {1, drop, 0}
// the kept ones are {0, 2} and the dropped one is {1}.
std::vector<int> selectDimensions(const ProjectionMapping& mapping, bool dropped)
{
  std::vector<int> dimensions;
  for (unsigned int i = 0; i < mapping.getNumberOfMappings(); ++i)
    if (mapping.isDropped(i) == dropped)
      dimensions.push_back(static_cast<int>(i));
  return dimensions;
}

// Compressions

void reducePlane(const cv::Mat& plane, cv::Mat& column, int dimension, int reduction)
{
  // cv::reduce gives a row for dimension 0 and a column for dimension 1. The reshape makes a
  // column of both, since vectors are columns here.
  cv::Mat line;
  cv::reduce(plane, line, dimension, reduction);
  column = line.reshape(0, static_cast<int>(line.total()));
}

void reduceVolume(const cv::Mat& volume, cv::Mat& plane, int dimension, int reduction, bool swapped)
{
  const auto reduce = volume.depth() == CV_32F ? aux::math::reduceCvMat3D<float> : aux::math::reduceCvMat3D<double>;
  reduce(volume, plane, dimension, reduction, swapped);
}

void compress2Dto1D(const cv::Mat& input, cv::Mat& output, const ProjectionMapping& mapping, int reduction)
{
  reducePlane(input, output, selectDimensions(mapping, true)[0], reduction);
}

void compress3Dto1D(const cv::Mat& input, cv::Mat& output, const ProjectionMapping& mapping, int reduction)
{
  const std::vector<int> dropped = selectDimensions(mapping, true);
  // Of three dimensions two are dropped, so the first of them is 0 or 1 and dimension 2 is still
  // there after the first pass. An input of 4 x 5 x 6 that drops {0, 2} gives a plane of 5 x 6.
  cv::Mat plane = cv::Mat::zeros(input.size[dropped[0] == 0 ? 1 : 0], input.size[2], input.type());
  reduceVolume(input, plane, dropped[0], reduction, false);
  // The second dropped dimension has moved down by one, as the first is gone: 2 has become the
  // plane's dimension 1.
  reducePlane(plane, output, dropped[1] - 1, reduction);
}

void compress3Dto2D(const cv::Mat& input, cv::Mat& output, const ProjectionMapping& mapping, int reduction)
{
  const std::vector<int> kept = selectDimensions(mapping, false);
  // The plane is transposed if the earlier kept dimension goes to the later output dimension, as
  // with 0 onto 1 and 2 onto 0.
  reduceVolume(input, output, selectDimensions(mapping, true)[0], reduction,
               mapping.lookUp(kept[0]) > mapping.lookUp(kept[1]));
}

void compressNDto0D(const cv::Mat& input, cv::Mat& output, const ProjectionMapping&, int reduction)
{
  double minimum = 0;
  double maximum = 0;
  switch (reduction)
  {
  case cv::REDUCE_SUM: output.setTo(cv::sum(input)[0]); break;
  case cv::REDUCE_AVG: output.setTo(cv::mean(input)[0]); break;
  default: cv::minMaxIdx(input, &minimum, &maximum); output.setTo(reduction == cv::REDUCE_MAX ? maximum : minimum);
  }
}

// Expansions

/// Goes over the output from one of its dimensions on. The input stands still where its step is 0.
template<class T>
void copyAlong(int dimension, const uchar* from, const std::vector<size_t>& steps, const cv::Mat& output, uchar* to)
{
  // Both pointers advance in bytes, by the strides of their own matrices. With the steps {0, 8}, a
  // column of three doubles is repeated in each row of an output of 2 x 3.
  const bool isInnermost = dimension == output.dims - 1;
  for (int i = 0; i < output.size[dimension]; ++i, from += steps[dimension], to += output.step[dimension])
    if (isInnermost)
      *reinterpret_cast<T*>(to) = *reinterpret_cast<const T*>(from);
    else
      copyAlong<T>(dimension + 1, from, steps, output, to);
}

void expandMDtoND(const cv::Mat& input, cv::Mat& output, const ProjectionMapping& mapping, int)
{
  // Indexed by output dimension, unlike the mapping. Those that no input dimension goes to keep
  // step 0 and repeat the input.
  std::vector<size_t> steps(output.dims, 0);
  for (const int dimension : selectDimensions(mapping, false))
    steps[mapping.lookUp(dimension)] = input.step[dimension];
  const auto copy = input.depth() == CV_32F ? copyAlong<float> : copyAlong<double>;
  copy(0, input.data, steps, output, output.data);
}

Kernel findKernel(unsigned int input, unsigned int output)
{
  // Equal dimensionalities belong here too: 2D onto 2D with 0 onto 1 and 1 onto 0 is a
  // transposition.
  if (input <= output)
    return expandMDtoND;
  if (output == 0)
    return compressNDto0D;
  if (input == 2)
    return compress2Dto1D;
  if (input == 3)
    return output == 1 ? compress3Dto1D : compress3Dto2D;
  LIRKA_THROW(aux::NotImplementedException, "The projection for this configuration is not implemented.");
}
}

void checkDimensionalities(unsigned int input, unsigned int output) { findKernel(input, output); }

std::vector<int> getOutputSizes(const cv::Mat& input, const ProjectionMapping& mapping,
                                const std::vector<unsigned int>& freeSizes)
{
  // Surplus free sizes are cut off and absent ones become 1. For a column of 5 mapped onto
  // dimension 1 of a 2D output, the free sizes {3} become {3, 1} and then {3, 5}.
  std::vector<int> sizes(freeSizes.begin(), freeSizes.end());
  sizes.resize(mapping.getOutputDimensionality(), 1);
  if (!input.empty())
    for (const int dimension : selectDimensions(mapping, false))
      if (const unsigned int target = mapping.lookUp(dimension); target < sizes.size())
        sizes[target] = input.size[dimension];
  // cv::Mat has at least two dimensions, so {5} becomes {5, 1} and a single element {1, 1}.
  sizes.resize(std::max<size_t>(sizes.size(), 2), 1);
  return sizes;
}

cv::Mat project(const cv::Mat& input, const ProjectionMapping& mapping, const std::vector<unsigned int>& freeSizes,
                int reduction)
{
  // The type includes the number of channels, so this turns away matrices with several channels as
  // well.
  if (input.type() != CV_32F && input.type() != CV_64F)
    LIRKA_THROW(aux::UnhandledTypeException, "Cannot project matrices of this type.");
  const unsigned int dimensionality = aux::math::getDimensionalityOf(input);
  LIRKA_ASSERT(mapping.getNumberOfMappings() == dimensionality);
  LIRKA_ASSERT(mapping.getValidity() != ProjectionMapping::VALIDITY_ERROR);
  const Kernel project = findKernel(dimensionality, mapping.getOutputDimensionality());
  const std::vector<int> sizes = getOutputSizes(input, mapping, freeSizes);
  aux::math::checkTotalSize({sizes.begin(), sizes.end()});
  cv::Mat output(sizes, input.type(), cv::Scalar(0));
  project(input, output, mapping, reduction);
  return output;
}
}
