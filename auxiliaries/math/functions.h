#pragma once

#include <opencv2/core/mat.hpp>
#include <vector>

/// Formulas that transfer functions and steps compute with.
namespace lirka::aux::math
{
/// Beta is the steepness, the threshold the point of the transition.
/// 0.5 (1 + beta (x - threshold) / (1 + beta |x - threshold|))
double sigmoidAbs(double x, double beta, double threshold);
/// 1 / (1 + exp(-beta (x - threshold)))
double sigmoidExp(double x, double beta, double threshold);
double sigmoidHeaviside(double x, double threshold);
/// Half a cosine wave that rises from 0 at the lower to 1 at the upper bound, or falls when inverse.
double sigmoidInterval(double x, double lower, double upper, bool inverse);
/// The threshold up to the threshold, then a line of slope beta. Mind the order of the arguments.
double sigmoidSemiLinear(double x, double threshold, double beta);

/// sigmoidExp() of every element of a matrix of elements T, which is float or double.
template<class T> cv::Mat sigmoid(const cv::Mat& matrix, double beta, double threshold);
template<class T> void sigmoid(const cv::Mat& matrix, cv::Mat& result, double beta, double threshold);
std::vector<double> sigmoid(const std::vector<double>& values, double beta, double threshold);

/// For elements of any type; the result has the same.
cv::Mat sigmoidAbs(const cv::Mat& matrix, double beta, double threshold);
void sigmoidAbs(const cv::Mat& matrix, cv::Mat& result, double beta, double threshold);
template<class T> cv::Mat sigmoidAbs(const cv::Mat& matrix, double beta, double threshold)
{
  return sigmoidAbs(matrix, beta, threshold);
}
template<class T> void sigmoidAbs(const cv::Mat& matrix, cv::Mat& result, double beta, double threshold)
{
  sigmoidAbs(matrix, result, beta, threshold);
}

/// Columns (x, y, z) and (distance, angle to the z axis, angle from the x axis towards y), for elements T.
template<class T> void cartesianToSpherical(const cv::Mat& cartesian, cv::Mat& spherical);
template<class T> cv::Mat sphericalToCartesian(const cv::Mat& spherical);
template<class T> void sphericalToCartesian(const cv::Mat& spherical, cv::Mat& cartesian);

/// A float matrix that holds the amplitude inside a box, which is cut at the matrix's end, and else the reference
/// level.
cv::Mat boxMatrix(unsigned int dimensionality, const std::vector<unsigned int>& sizes, double amplitude,
                  double referenceLevel, const std::vector<unsigned int>& widths,
                  const std::vector<unsigned int>& leftBounds);
/// A float matrix with a Gauss curve of the given height, in index units; cyclic ones continue at the opposite border.
cv::Mat gaussMatrix(unsigned int dimensionality, const std::vector<unsigned int>& sizes, double amplitude,
                    const std::vector<double>& sigmas, const std::vector<double>& centers, bool cyclic);

/// The real roots of c0 + c1 x + c2 x^2 + ..., given all coefficients from c0 on. The last one must not be 0.
std::vector<double> solveQuadric(const std::vector<double>& coefficients);
std::vector<double> solveCubic(const std::vector<double>& coefficients);
std::vector<double> solveQuartic(const std::vector<double>& coefficients);
}
