#pragma once

#include <opencv2/core/mat.hpp>
#include <vector>

namespace lirka::proc
{
class ProjectionMapping;
}

/// Turns matrices of N dimensions into matrices of M dimensions as a mapping says. Where dimensions are dropped, all
/// elements along them are reduced to one; where the output has further dimensions, the elements are repeated along
/// them. Vectors are columns: of a row only the first element counts, unless the output is a single element.
namespace lirka::proc::ProjectionFunctions
{
/// Throws aux::NotImplementedException for dimensionalities that cannot be projected onto each other.
void checkDimensionalities(unsigned int input, unsigned int output);
/// The result's sizes: those of the input where the mapping leads one there, else the free ones. An empty input leaves
/// all free.
std::vector<int> getOutputSizes(const cv::Mat& input, const ProjectionMapping& mapping,
                                const std::vector<unsigned int>& freeSizes);
/// Takes single-channel floats and doubles, and a valid mapping with one entry for each dimension of the input. The
/// reduction is an operation of cv::reduce.
cv::Mat project(const cv::Mat& input, const ProjectionMapping& mapping, const std::vector<unsigned int>& freeSizes,
                int reduction);
}
