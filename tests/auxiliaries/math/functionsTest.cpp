/*
 * Checks free mathematical functions: sigmoids, spherical coordinates, box and Gauss matrices, and
 * the real roots of polynomials. Expected values are worked out by hand or from the plain formula,
 * and matrix versions are compared with those for numbers. Much of the attention goes to borders:
 * thresholds, boxes that reach past the end, curves that wrap around, multiple roots and very
 * small or large scales.
 */
#include "auxiliaries/math/functions.h"

#include "auxiliaries/Exceptions.h"

#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace lirka::aux::math;

TEST(functions, sigmoidsTurnAtTheirThreshold)
{
  EXPECT_EQ(0.5, sigmoidAbs(0.3, 100, 0.3));
  // The arguments are x, beta and threshold. 2 * (3 - 1) = 4 gives the quotient 4 / (1 + 4), hence
  // 0.9 in all.
  EXPECT_DOUBLE_EQ(0.5 * (1 + 4.0 / 5), sigmoidAbs(3, 2, 1));
  EXPECT_DOUBLE_EQ(0.5 * (1 - 4.0 / 5), sigmoidAbs(-1, 2, 1));
  // Beta keeps its sign in the denominator as well: -0.5 / (1 - 0.5) = -1, which makes the result
  // 0 and not 1 / 3.
  EXPECT_DOUBLE_EQ(0, sigmoidAbs(1.5, -1, 1)); // falls
  EXPECT_DOUBLE_EQ(1 / (1 + std::exp(-4)), sigmoidExp(3, 2, 1));
  // The step counts as reached only above the threshold, not on it.
  EXPECT_EQ(0, sigmoidHeaviside(0, 0));
  EXPECT_EQ(1, sigmoidHeaviside(1e-300, 0));
  EXPECT_EQ(5, sigmoidSemiLinear(3, 1, 2));
  EXPECT_EQ(1, sigmoidSemiLinear(-3, 1, 2));
  // Each row holds x, the value and the inverse, which is 1 minus the value. The interval runs
  // from 2 to 4, so 3 lies halfway.
  const double interval[][3] = {{1, 0, 1}, {2, 0, 1}, {3, 0.5, 0.5}, {4, 1, 0}, {5, 1, 0}};
  for (const auto& [x, value, inverse] : interval)
  {
    EXPECT_DOUBLE_EQ(value, sigmoidInterval(x, 2, 4, false));
    EXPECT_DOUBLE_EQ(inverse, sigmoidInterval(x, 2, 4, true));
  }
}

TEST(functions, sigmoidsOfMatricesFollowThoseOfNumbers)
{
  cv::Mat whole(7, 9, CV_64F);
  cv::randu(whole, -2, 2);
  // Cutting out columns leaves gaps between the rows, which the matrix versions have to skip.
  const cv::Mat part = whole.colRange(2, 6);
  const cv::Mat exponential = sigmoid<double>(part, 3, 0.5);
  const cv::Mat absolute = sigmoidAbs(part, 3, 0.5);
  cv::Mat floats;
  part.convertTo(floats, CV_32F);
  cv::Mat inPlace = floats.clone();
  // Input and output are the same matrix, so no element may be read again after it was written.
  sigmoid<float>(inPlace, inPlace, 3, 0.5);
  for (int i = 0; i < part.rows; ++i)
    for (int j = 0; j < part.cols; ++j)
    {
      const double x = part.at<double>(i, j);
      EXPECT_DOUBLE_EQ(sigmoidExp(x, 3, 0.5), exponential.at<double>(i, j));
      EXPECT_DOUBLE_EQ(sigmoidAbs(x, 3, 0.5), absolute.at<double>(i, j));
      EXPECT_FLOAT_EQ(sigmoidExp(floats.at<float>(i, j), 3, 0.5), inPlace.at<float>(i, j));
    }
  // The template argument must match the elements, and these are doubles.
  EXPECT_THROW(sigmoid<float>(part, 3, 0.5), FailedAssertionException);
}

TEST(functions, sphericalCoordinatesComeBack)
{
  const cv::Mat up = (cv::Mat_<double>(3, 1) << 0, 0, 1);
  cv::Mat spherical;
  cartesianToSpherical<double>(up, spherical);
  // The order is radius, angle from the z axis, angle around it.
  EXPECT_EQ(cv::Vec3d(1, 0, 0), cv::Vec3d(spherical));
  const cv::Vec3d alongX = sphericalToCartesian<double>((cv::Mat_<double>(3, 1) << 2, M_PI / 2, 0));
  EXPECT_NEAR(0, cv::norm(alongX, cv::Vec3d(2, 0, 0)), 1e-15);
  // With x and y both negative, y / x = 2 is the same as for (1, 2). Only the separate signs lead
  // back to the right quadrant.
  const cv::Mat point = (cv::Mat_<float>(3, 1) << -1, -2, 3);
  cartesianToSpherical<float>(point, spherical);
  EXPECT_NEAR(0, cv::norm(point, sphericalToCartesian<float>(spherical)), 1e-6);
}

TEST(functions, boxesStayInsideTheMatrix)
{
  // Returns the rows with the box value 3 and checks that the others hold the background 1.
  const auto covered = [](unsigned int left, unsigned int width) {
    const cv::Mat box = boxMatrix(1, {10}, 3, 1, {width}, {left});
    std::vector<int> rows;
    for (int i = 0; i < box.rows; ++i)
      if (box.at<float>(i, 0) == 3)
        rows.push_back(i);
      else
        EXPECT_EQ(1, box.at<float>(i, 0));
    return rows;
  };
  EXPECT_EQ((std::vector<int>{2, 3, 4}), covered(2, 3));
  EXPECT_EQ((std::vector<int>{8, 9}), covered(8, 3));
  // A start beyond the last row is moved onto it, so one row remains.
  EXPECT_EQ((std::vector<int>{9}), covered(12, 3));
  // 1 + 0xFFFFFFFF wraps around to 0 in 32 bits; an end computed that way would leave the box
  // empty.
  EXPECT_EQ((std::vector<int>{1, 2, 3, 4, 5, 6, 7, 8, 9}), covered(1, 0xFFFFFFFF));
  EXPECT_EQ(std::vector<int>(), covered(3, 0));
  // Flattened to a single row for counting.
  EXPECT_EQ(2 * 3 * 4, cv::countNonZero(boxMatrix(3, {5, 6, 7}, 1, 0, {2, 3, 4}, {1, 2, 3}).reshape(1, 1)));
  EXPECT_THROW(boxMatrix(2, {5, 6}, 1, 0, {2, 3}, {1}), std::out_of_range);
}

TEST(functions, gaussCurvesOfAnyDimensionality)
{
  const cv::Mat flat = gaussMatrix(1, {10}, 2, {1}, {0}, false);
  EXPECT_EQ(2, flat.at<float>(0));
  // Nine steps from the center give 81 / 2 = 40.5. When the curve is cyclic, rows 9 and 0 are
  // neighbours, so the exponent is just 0.5.
  EXPECT_FLOAT_EQ(2 * std::exp(-40.5), flat.at<float>(9));
  EXPECT_FLOAT_EQ(2 * std::exp(-0.5), gaussMatrix(1, {10}, 2, {1}, {0}, true).at<float>(9));
  EXPECT_FLOAT_EQ(2 * std::exp(-0.5), gaussMatrix(1, {10}, 2, {1}, {9}, true).at<float>(0));
  // Both centers equal 9 modulo 10 and so lie one step from row 0, after more than one turn.
  for (const double center : {-31., 39.}) // as of a stimulus that goes round and round
    EXPECT_FLOAT_EQ(2 * std::exp(-0.5), gaussMatrix(1, {10}, 2, {1}, {center}, true).at<float>(0)) << center;

  // A sigma of 0 leaves the center alone with the amplitude, without a division by 0.
  EXPECT_EQ(cv::Vec3f(0, 2, 0), cv::Vec3f(gaussMatrix(1, {3}, 2, {0}, {1}, false)));

  const cv::Mat solid = gaussMatrix(3, {3, 4, 5}, 2, {1, 2, 3}, {1, 0.5, 4}, false);
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 4; ++j)
      for (int k = 0; k < 5; ++k)
        EXPECT_FLOAT_EQ(2 * std::exp(-std::pow(i - 1, 2) / 2 - std::pow(j - 0.5, 2) / 8 - std::pow(k - 4, 2) / 18),
                        solid.at<float>(i, j, k));
  EXPECT_THROW(gaussMatrix(2, {42949673, 1}, 1, {1, 1}, {0, 0}, false), RangeException);
  EXPECT_THROW(gaussMatrix(2, {5, 5}, 1, {1, 1}, {0}, false), std::out_of_range);
  EXPECT_THROW(gaussMatrix(0, {5}, 1, {1}, {0}, false), std::out_of_range);
}

TEST(functions, polynomialRootsKeepTheirOrder)
{
  // Coefficients start with the constant, so {2, -3, 0, 1} is x³ - 3x + 2 = (x - 1)²(x + 2).
  // Multiple roots are listed once and complex ones left out. Roots are compared by index, which
  // makes their order part of the contract.
  struct
  {
    std::vector<double> coefficients, roots;
  } const cases[] = {
    {{1, 2, 1}, {-1}},
    {{1, 0, 1}, {}},
    {{-1, 0, 1}, {1, -1}},
    {{2, -3, 0, 1}, {-2, 1}},
    {{-6, 11, -6, 1}, {3, 2, 1}},
    {{3, -3, 0, 1}, {-2.1038034027355366}},
    {{-1, 3, -3, 1}, {1}},
    {{4, 0, -5, 0, 1}, {-1, -2, 2, 1}},
    {{0, 6, -7, 0, 1}, {2, 1, -3, 0}},
    {{1, 0, 0, 0, 1}, {}},
  };
  for (const auto& [coefficients, expected] : cases)
  {
    // The number of coefficients picks the solver: 3 for quadratic, 4 for cubic, otherwise
    // quartic.
    const auto solve = coefficients.size() == 3 ? solveQuadric : coefficients.size() == 4 ? solveCubic : solveQuartic;
    const std::vector<double> roots = solve(coefficients);
    EXPECT_EQ(expected.size(), roots.size());
    for (size_t i = 0; i < std::min(expected.size(), roots.size()); ++i)
      EXPECT_NEAR(expected[i], roots[i], 1e-7);
  }
}

TEST(functions, polynomialRootsAreFoundAtEveryScale)
{
  // Stretching the roots by unit multiplies each coefficient by a power of it. For 1e-6 the
  // constant of the first cubic is -6e-18, which a fixed threshold for zero would swallow.
  for (const double unit : {1e-6, 0.01, 1., 1e4})
  {
    const auto expectRoots = [&](const std::vector<double>& expected, const std::vector<double>& roots) {
      // Leaves just the lambda on failure, so the remaining polynomials are still tried.
      ASSERT_EQ(expected.size(), roots.size()) << "in units of " << unit;
      // Dividing by unit makes the tolerance relative to the scale.
      for (size_t i = 0; i < expected.size(); ++i)
        EXPECT_NEAR(expected[i], roots[i] / unit, 1e-7) << "in units of " << unit;
    };
    const double square = unit * unit, cube = square * unit;
    expectRoots({1, -1}, solveQuadric({-square, 0, 1}));
    expectRoots({3, 2, 1}, solveCubic({-6 * cube, 11 * square, -6 * unit, 1}));
    expectRoots({-2, 1}, solveCubic({2 * cube, -3 * square, 0, 1}));
    expectRoots({-1, -2, 2, 1}, solveQuartic({4 * square * square, 0, -5 * square, 0, 1}));
  }
}
