/*
 * Computes the curves behind transfer functions and steps, fills matrices with boxes and Gauss
 * curves, converts spherical coordinates and solves polynomials up to the fourth degree. Both
 * forms of sigmoidAbs() for floating-point values share absSigmoid(), which bounds the difference
 * from the threshold. The solvers pass through solveInOwnUnit(), which rescales the polynomial so
 * that one tolerance fits all, and scales the roots back. Quartic equations are led back to cubic
 * and quadratic ones.
 */
#include "auxiliaries/math/functions.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/math/tools.h"
#include "auxiliaries/math/transformElements.h"
#include "auxiliaries/math/vectorFunctions.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace lirka::aux::math
{
namespace
{
/// A field that has got out of hand would not come back if its output were no number, as infinity over itself is.
template<class T> T largestDifference(T beta)
{
  // Beta times this bound is at most half the largest T, so adding 1 stays finite. For floats and
  // a beta of 100 it is about 1.7e36. A beta below 1 counts as 1, which keeps the bound itself
  // finite.
  return std::numeric_limits<T>::max() / 2 / std::max(T(1), std::abs(beta));
}

template<class T> T absSigmoid(T x, T beta, T threshold, T largest)
{
  // std::min() and std::max() return their first argument when a comparison fails, so the
  // difference has to stand first; otherwise a NaN would become a bound.
  const T difference = std::max(std::min(x - threshold, largest), -largest); // leaves what is no number
  return T(0.5) * (1 + beta * difference / (1 + beta * std::abs(difference)));
}
}

double sigmoidAbs(double x, double beta, double threshold)
{
  return absSigmoid(x, beta, threshold, largestDifference(beta));
}

double sigmoidExp(double x, double beta, double threshold) { return 1 / (1 + std::exp(-beta * (x - threshold))); }
double sigmoidHeaviside(double x, double threshold) { return x <= threshold ? 0 : 1; }

double sigmoidInterval(double x, double lower, double upper, bool inverse)
{
  // The bounds are tested first, since the cosine would turn back outside them. Between 2 and 4,
  // an x of 2.5 gives about 0.146.
  const double value = x < lower ? 0 : x > upper ? 1 : 0.5 * (1 - std::cos(M_PI * (x - lower) / (upper - lower)));
  return inverse ? 1 - value : value;
}

double sigmoidSemiLinear(double x, double threshold, double beta)
{
  return x > threshold ? threshold + beta * (x - threshold) : threshold;
}

template<class T> void sigmoid(const cv::Mat& matrix, cv::Mat& result, double beta, double threshold)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(matrix));
  transformElements<T>(matrix, result, Logistic(beta, threshold));
}

template<class T> cv::Mat sigmoid(const cv::Mat& matrix, double beta, double threshold)
{
  cv::Mat result;
  sigmoid<T>(matrix, result, beta, threshold);
  return result;
}

std::vector<double> sigmoid(const std::vector<double>& values, double beta, double threshold)
{
  std::vector<double> result = values;
  for (double& value : result)
    value = sigmoidExp(value, beta, threshold);
  return result;
}

namespace
{
template<class T> void transformBySigmoidAbs(const cv::Mat& matrix, cv::Mat& result, T beta, T threshold)
{
  const T largest = largestDifference(beta);
  transformElements<T>(matrix, result, [=](T x) { return absSigmoid(x, beta, threshold, largest); });
}
}

void sigmoidAbs(const cv::Mat& matrix, cv::Mat& result, double beta, double threshold)
{
  if (matrixTypeCheck<float>(matrix))
    return transformBySigmoidAbs<float>(matrix, result, beta, threshold);
  if (matrixTypeCheck<double>(matrix))
    return transformBySigmoidAbs<double>(matrix, result, beta, threshold);
  if (matrix.empty())
    return result.release();
  const cv::Mat difference = matrix - threshold;
  const cv::Mat quotient = (difference * beta) / (cv::abs(difference) * beta + 1);
  result = (quotient + 1) * 0.5;
}

cv::Mat sigmoidAbs(const cv::Mat& matrix, double beta, double threshold)
{
  cv::Mat result;
  sigmoidAbs(matrix, result, beta, threshold);
  return result;
}

template<class T> void cartesianToSpherical(const cv::Mat& cartesian, cv::Mat& spherical)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(cartesian));
  // Copies the values before anything is written, so both arguments may be the same matrix.
  const cv::Vec<T, 3> point = cartesian;
  const T inPlane = std::sqrt(point[0] * point[0] + point[1] * point[1]);
  const cv::Vec<T, 3> result(std::sqrt(point.dot(point)), std::atan2(inPlane, point[2]),
                             std::atan2(point[1], point[0]));
  cv::Mat(result).copyTo(spherical);
}

template<class T> void sphericalToCartesian(const cv::Mat& spherical, cv::Mat& cartesian)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(spherical));
  const cv::Vec<T, 3> point = spherical;
  const T inPlane = std::sin(point[1]) * point[0];
  const cv::Vec<T, 3> result(inPlane * std::cos(point[2]), inPlane * std::sin(point[2]), std::cos(point[1]) * point[0]);
  cv::Mat(result).copyTo(cartesian);
}

template<class T> cv::Mat sphericalToCartesian(const cv::Mat& spherical)
{
  cv::Mat cartesian;
  sphericalToCartesian<T>(spherical, cartesian);
  return cartesian;
}

template cv::Mat sigmoid<float>(const cv::Mat&, double, double);
template cv::Mat sigmoid<double>(const cv::Mat&, double, double);
template void sigmoid<float>(const cv::Mat&, cv::Mat&, double, double);
template void sigmoid<double>(const cv::Mat&, cv::Mat&, double, double);
template void cartesianToSpherical<float>(const cv::Mat&, cv::Mat&);
template void cartesianToSpherical<double>(const cv::Mat&, cv::Mat&);
template cv::Mat sphericalToCartesian<float>(const cv::Mat&);
template cv::Mat sphericalToCartesian<double>(const cv::Mat&);
template void sphericalToCartesian<float>(const cv::Mat&, cv::Mat&);
template void sphericalToCartesian<double>(const cv::Mat&, cv::Mat&);

namespace
{
cv::Range boxRange(unsigned int size, unsigned int leftBound, unsigned int width)
{
  // A box that was moved out of the matrix stays visible at its end.
  if (leftBound >= size)
    return cv::Range(size - 1, size);
  // The left bound is below the size here, so the subtraction cannot wrap. With size 10, left
  // bound 8 and width 5 the box covers 8 and 9.
  return cv::Range(leftBound, leftBound + std::min(width, size - leftBound));
}
}

cv::Mat boxMatrix(unsigned int dimensionality, const std::vector<unsigned int>& sizes, double amplitude,
                  double referenceLevel, const std::vector<unsigned int>& widths,
                  const std::vector<unsigned int>& leftBounds)
{
  std::vector<cv::Range> box;
  for (unsigned int i = 0; i < dimensionality; ++i)
    box.push_back(boxRange(sizes.at(i), leftBounds.at(i), widths.at(i)));
  const std::vector<unsigned int> usedSizes(sizes.begin(), sizes.begin() + dimensionality);
  checkTotalSize(usedSizes);
  cv::Mat result(std::vector<int>(usedSizes.begin(), usedSizes.end()), CV_32F, cv::Scalar(referenceLevel));
  // OpenCV makes a matrix of one size a column with two dimensions, and the selection needs a
  // range for each.
  if (dimensionality == 1)
    box.push_back(cv::Range::all());
  // A width of 0 leaves no box, and the matrix stays at the reference level.
  if (std::none_of(box.begin(), box.end(), [](const cv::Range& range) { return range.empty(); }))
    result(box).setTo(amplitude);
  return result;
}

namespace
{
/// The shorter way round. Centers may have gone round any number of times; nothing is near an infinite one.
double cyclicDistance(double index, double center, double size)
{
  // The remainder of infinity would be NaN. With size 10, index 9 and center 21 the distance is
  // -12 + 10 = -2.
  return std::isinf(center) ? center : std::remainder(index - center, size);
}

// One factor of the curve, with height 1 at the center. With a sigma of 0 an index right at the
// center gets 1 and the others exp(-infinity) = 0.
cv::Mat gaussColumn(unsigned int size, double sigma, double center, bool cyclic)
{
  cv::Mat column(size, 1, CV_32F);
  for (unsigned int i = 0; i < size; ++i)
  {
    const double distance = cyclic ? cyclicDistance(i, center, size) : i - center;
    // Users may enter a sigma of 0.
    column.at<float>(i) = distance == 0 ? 1 : static_cast<float>(std::exp(-distance * distance / (2 * sigma * sigma)));
  }
  return column;
}
}

cv::Mat gaussMatrix(unsigned int dimensionality, const std::vector<unsigned int>& sizes, double amplitude,
                    const std::vector<double>& sigmas, const std::vector<double>& centers, bool cyclic)
{
  std::vector<unsigned int> usedSizes;
  for (unsigned int i = 0; i < dimensionality; ++i)
    usedSizes.push_back(sizes.at(i));
  checkTotalSize(usedSizes);
  std::vector<cv::Mat> columns;
  for (unsigned int i = 0; i < dimensionality; ++i)
    columns.push_back(gaussColumn(usedSizes[i], sigmas.at(i), centers.at(i), cyclic));
  // An element of the result multiplies one entry from each column, so the amplitude may enter
  // just one of them.
  columns.at(0) *= amplitude;
  return outerProduct(columns);
}

namespace
{
using Roots = std::vector<double>;

/// For values of polynomials in their own unit.
bool isZero(double value) { return std::abs(value) < 1e-12; }

/// Solves the polynomial for x in a unit of the size of its roots. The coefficients are then 1 at most, so that the
/// same value counts as zero for all polynomials.
Roots solveInOwnUnit(Roots coefficients, Roots (*solve)(const Roots&))
{
  const size_t degree = coefficients.size() - 1;
  const double leading = coefficients.back();
  double unit = 0;
  // For x^2 - 300 x + 20000 the candidates are 141.4 and 300. With the unit 300 the polynomial
  // becomes x^2 - x + 0.222, whose roots 2/3 and 1/3 scale back to 200 and 100.
  for (size_t i = 0; i < degree; ++i)
    unit = std::max(unit, std::pow(std::abs(coefficients[i] / leading), 1.0 / static_cast<double>(degree - i)));
  // The unit is 0 when all coefficients below the last are 0, as for 5 x^3, and cannot be divided
  // by.
  if (unit == 0 || !std::isfinite(unit))
    unit = 1;
  for (size_t i = 0; i <= degree; ++i)
    coefficients[i] /= leading * std::pow(unit, degree - i);
  Roots roots = solve(coefficients);
  for (double& root : roots)
    root *= unit;
  return roots;
}

Roots reduceBy(double amount, Roots roots)
{
  for (double& root : roots)
    root -= amount;
  return roots;
}

// These take polynomials in their own unit, whose last coefficient is 1.

Roots solveScaledQuadric(const Roots& c)
{
  const double p = c[1] / 2;
  const double discriminant = p * p - c[0];
  if (isZero(discriminant))
    return {-p};
  // Written as a negation so that a NaN also ends here, without roots.
  if (!(discriminant > 0))
    return {};
  return {std::sqrt(discriminant) - p, -std::sqrt(discriminant) - p};
}

// The roots of x^3 + 3 p x + 2 q
Roots solveDepressedCubic(double p, double q)
{
  const double discriminant = q * q + p * p * p;
  if (isZero(discriminant))
  {
    // Two roots coincide and are given once: x^3 - 3 x + 2 has p = -1 and q = 1, so u is -1 and
    // the roots are -2 and 1.
    const double u = std::cbrt(-q);
    return isZero(q) ? Roots{0} : Roots{2 * u, -u};
  }
  if (discriminant < 0)
  {
    // A negative discriminant means that p is negative and |q| is below sqrt(-p^3), so the square
    // roots and the arc cosine are defined. For x^3 - 3 x the roots are 1.732, 0 and -1.732.
    const double angle = std::acos(-q / std::sqrt(-p * p * p)) / 3;
    const double scale = 2 * std::sqrt(-p);
    return {scale * std::cos(angle), -scale * std::cos(angle + M_PI / 3), -scale * std::cos(angle - M_PI / 3)};
  }
  const double root = std::sqrt(discriminant);
  return {std::cbrt(root - q) - std::cbrt(root + q)};
}

// The roots of x^4 + p x^2 + q x + r, as those of two quadratic factors
Roots solveDepressedQuartic(double p, double q, double r)
{
  // With a root z of this cubic the quartic is (x^2 + z)^2 minus the square of (linear x -
  // constant), which splits into two factors. For p = -5, q = 0 and r = 4, z is 2, u is 0 and v is
  // 9; the factors x^2 + 3 x + 2 and x^2 - 3 x + 2 give -1, -2, 2 and 1.
  const double z = solveCubic({r * p / 2 - q * q / 8, -r, -p / 2, 1}).front();
  const double u = z * z - r;
  const double v = 2 * z - p;
  // Rounding can leave u or v slightly below 0. Such values pass and count as 0 below, as their
  // square root would be NaN.
  if (!(u > 0 || isZero(u)) || !(v > 0 || isZero(v)))
    return {};
  const double constant = isZero(u) ? 0 : std::sqrt(u);
  // The linear part takes the sign of q, because 2 linear constant has to equal q.
  const double linear = (isZero(v) ? 0 : std::sqrt(v)) * (q < 0 ? -1 : 1);
  Roots roots = solveScaledQuadric({z - constant, linear, 1});
  const Roots others = solveScaledQuadric({z + constant, -linear, 1});
  roots.insert(roots.end(), others.begin(), others.end());
  return roots;
}

Roots solveScaledCubic(const Roots& c)
{
  const double a = c[2];
  // Substituting x = y - a / 3 removes the square term. x^3 - 6 x^2 + 11 x - 6 gives p = -1/3 and
  // q = 0; the roots 1, 0 and -1 then move to 3, 2 and 1.
  const double p = (c[1] - a * a / 3) / 3;
  const double q = (2.0 / 27 * a * a * a - a * c[1] / 3 + c[0]) / 2;
  return reduceBy(a / 3, solveDepressedCubic(p, q));
}

Roots solveScaledQuartic(const Roots& coefficients)
{
  const double a = coefficients[3];
  const double b = coefficients[2];
  const double c = coefficients[1];
  const double p = b - 0.375 * a * a;
  const double q = a * a * a / 8 - a * b / 2 + c;
  const double r = -3.0 / 256 * a * a * a * a + a * a * b / 16 - a * c / 4 + coefficients[0];
  if (!isZero(r))
    return reduceBy(a / 4, solveDepressedQuartic(p, q, r));
  // Without a constant term y is a factor, so 0 joins the roots of the remaining cubic.
  Roots roots = solveCubic({q, p, 0, 1});
  roots.push_back(0);
  return reduceBy(a / 4, roots);
}
}

std::vector<double> solveQuadric(const std::vector<double>& c) { return solveInOwnUnit(c, solveScaledQuadric); }
std::vector<double> solveCubic(const std::vector<double>& c) { return solveInOwnUnit(c, solveScaledCubic); }
std::vector<double> solveQuartic(const std::vector<double>& c) { return solveInOwnUnit(c, solveScaledQuartic); }
}
