#pragma once

#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/Limits.h"

#include <opencv2/core/mat.hpp>
#include <vector>

namespace lirka::dyn
{
/// The matrix of a field: one element without dimensions, a column with one, else as many entries along each dimension
/// as the sizes say. Throws RangeException above the given number of elements.
cv::Mat zerosOfShape(unsigned int dimensionality, const std::vector<unsigned int>& sizes,
                     double mostElements = 42949672.95);

/// Whether a matrix holds floats in such a shape, with one size for each dimension. Vectors may be rows or columns.
bool hasShape(const cv::Mat& matrix, const std::vector<unsigned int>& sizes);
/// Turns a row into a column, as which steps compute with vectors.
cv::Mat asColumn(const cv::Mat& matrix);

/// Gives the sizes an entry for each dimension, and forces both parameters into their limits: stored values may lie
/// outside. Announces what it changes.
void fitSizes(aux::UIntParameter& dimensionality, aux::UIntVectorParameter& sizes);

/// From 0 to the last index along each dimension.
std::vector<aux::math::Limits<double>> rangesOf(const std::vector<unsigned int>& sizes);
}
