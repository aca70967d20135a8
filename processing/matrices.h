#pragma once

#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/Limits.h"
#include "auxiliaries/math/tools.h"

#include <functional>
#include <opencv2/core/mat.hpp>
#include <optional>
#include <vector>

namespace lirka::aux
{
class MatData;
}

/// What steps do with matrices, besides auxiliaries/math/tools.h. Two matrices may be alike in three ways: in their
/// type and sizes (haveSameShape), in their sizes (first.size == second.size), or in their sizes with a row being like
/// a column (aux::math::matrixSizesEqual).
namespace lirka::proc
{
using aux::math::MOST_ELEMENTS;

// Shapes
bool haveSameShape(const cv::Mat& first, const cv::Mat& second);
cv::Mat zerosLike(const cv::Mat& matrix);
/// The matrix of a field: one element without dimensions, a column with one, else as many entries along each dimension
/// as the sizes say. Throws RangeException above the given number of elements.
cv::Mat zerosOfShape(unsigned int dimensionality, const std::vector<unsigned int>& sizes,
                     double mostElements = MOST_ELEMENTS);
/// Whether a matrix holds floats in such a shape, with one size for each dimension. Vectors may be rows or columns.
bool hasShape(const cv::Mat& matrix, const std::vector<unsigned int>& sizes);
/// Turns a row into a column, as which steps compute with vectors.
cv::Mat asColumn(const cv::Mat& matrix);
/// From 0 to the last index along each dimension.
std::vector<aux::math::Limits<double>> rangesOf(const std::vector<unsigned int>& sizes);

// Values
/// Of whatever type; nothing for an empty matrix.
std::optional<double> firstNumberIn(const cv::Mat& matrix);
/// The number at an optional input that takes the place of a parameter, or the parameter's without one. Users cannot
/// change the parameter as long as it does not count.
double numberOr(const cv::Mat& input, aux::DoubleParameter& parameter);
/// factor x + offset for every element x, in one pass. Of several channels, only the first one gets the offset.
cv::Mat scaleAndShift(const cv::Mat& matrix, double factor, double offset);
/// For functions of the matrix library that take neither signed bytes nor 32-bit integers: these go there as doubles
/// and come back as what they were.
cv::Mat calculateWithCommonTypes(const cv::Mat& matrix, const std::function<cv::Mat(const cv::Mat&)>& calculate);
/// The same matrix if it holds floats already. Throws UnhandledTypeException for several channels.
cv::Mat asFloats(const cv::Mat& matrix);
/// The matrix that comes closest to the inverse of any matrix of floating-point numbers. The damping keeps it small
/// where there is nearly no inverse: a singular value s becomes s / (s^2 + damping^2) in place of 1 / s. Throws
/// ValidationFailedException for matrices with elements that are not finite.
cv::Mat pseudoInverseOf(const cv::Mat& matrix, double damping = 0);
/// The matrix of an output, for writing into it. When others show the same memory, they keep it and this is a copy.
cv::Mat& writable(aux::MatData& output);

// Parameters
/// Gives the sizes an entry for each dimension, and forces both parameters into their limits: stored values may lie
/// outside. Announces what it changes.
void fitSizes(aux::UIntParameter& dimensionality, aux::UIntVectorParameter& sizes);
/// For parameters whose new entries are others than their default ones. Entries that were cut off before come back.
template<class T> void resize(aux::VectorParameter<T>& entries, size_t size, std::common_type_t<T> newEntry);
}
