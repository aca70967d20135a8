/*
 * Checks the general matrix helpers: size comparison, access to entries, separation of products,
 * reduction and flipping along dimensions, search for extremes and peaks, and averaging and
 * normalizing of angles. Most inputs come from numbered(), whose entries reveal their own
 * position, so a mixed-up index shows as a wrong number. Besides results, the tests fix which
 * exception is thrown for unsuitable dimensions, types and indices.
 */
#include "auxiliaries/math/tools.h"

#include "auxiliaries/Exceptions.h"

#include <gtest/gtest.h>
#include <limits>

using namespace lirka::aux;
using namespace lirka::aux::math;

namespace
{
// Counts from 1 in memory order, the last dimension running fastest: with sizes {2, 3, 4} the
// element (i, j, k) is 12i + 4j + k + 1. The matrix is filled as integers through a plain pointer,
// which works because a newly allocated matrix has no gaps, and converted afterwards.
cv::Mat numbered(const std::vector<int>& sizes, int type = CV_32F)
{
  cv::Mat matrix(sizes, CV_32S);
  for (int i = 0; i < static_cast<int>(matrix.total()); ++i)
    reinterpret_cast<int*>(matrix.data)[i] = i + 1;
  matrix.convertTo(matrix, type);
  return matrix;
}

bool equal(const cv::Mat& first, const cv::Mat& second)
{
  // Size and type are compared first, as cv::norm would throw on a mismatch instead of giving a
  // number.
  return first.size == second.size && first.type() == second.type() && cv::norm(first, second, cv::NORM_INF) == 0;
}
}

TEST(tools, comparesSizesWhateverTheDirectionOfVectors)
{
  EXPECT_TRUE(matrixSizesEqual(cv::Mat(1, 5, CV_8U), cv::Mat(5, 1, CV_32F)));
  EXPECT_FALSE(matrixSizesEqual(cv::Mat(2, 5, CV_8U), cv::Mat(5, 2, CV_8U)));
  EXPECT_FALSE(matrixSizesEqual(cv::Mat(1, 5, CV_8U), cv::Mat(1, 1, CV_8U)));
  EXPECT_FALSE(matrixSizesEqual(numbered({2, 3, 4}), numbered({2, 3, 5})));
}

TEST(tools, readsAndWritesEntriesOfEveryNumberType)
{
  for (const int type : {CV_8U, CV_8S, CV_16U, CV_16S, CV_32S, CV_32F, CV_64F})
  {
    // The column range leaves gaps between the rows, so access has to respect the row step. Entry
    // (1, 1) of the part is (1, 2) of the whole: 4 + 2 + 1 = 7.
    const cv::Mat part = numbered({3, 4}, type).colRange(1, 3);
    EXPECT_EQ(7, getMatrixEntry(part, 1, 1));
    EXPECT_EQ(10, getMatrixEntry(part.col(0), 2));
    EXPECT_EQ(3, getMatrixEntry(part.row(0), 1));
  }
  cv::Mat row = numbered({1, 4}, CV_8U);
  setMatrixEntry(row, 2, 9);
  EXPECT_EQ(9, row.at<uchar>(2));

  EXPECT_THROW(getMatrixEntry(numbered({2, 2, 2}), 0, 0), FailedAssertionException);
  EXPECT_THROW(getMatrixEntry(cv::Mat(2, 2, CV_32FC2), 0, 0), FailedAssertionException);
  EXPECT_THROW(getMatrixEntry(numbered({2, 2}), 0), FailedAssertionException);
  // An empty matrix counts as an index problem, whereas wrong dimensions, channels or a single
  // index into a true matrix are assertion failures.
  EXPECT_THROW(getMatrixEntry(cv::Mat(), 0, 0), IndexOutOfRangeException);
  EXPECT_THROW(setMatrixEntry(row, 4, 0), IndexOutOfRangeException);
}

TEST(tools, spacesNumbersEvenly)
{
  EXPECT_TRUE(equal((cv::Mat_<float>(5, 1) << -1, -0.5, 0, 0.5, 1), evenlySpacedColumn(CV_32F, 5, -1, 1)));
  // One number is refused because the step divides by the count minus one; five numbers from -1 to
  // 1 give 2 / 4 = 0.5.
  EXPECT_THROW(evenlySpacedColumn(CV_32F, 1, 0, 1), FailedAssertionException);
}

TEST(tools, separatesProductsOnly)
{
  cv::Mat_<float> first(5, 1), second(7, 1);
  cv::randu(first, -1, 1);
  cv::randu(second, -1, 1);
  cv::Mat product = outerProduct({first, second});
  const std::vector<cv::Mat> parts = separate(product);
  ASSERT_EQ(2u, parts.size());
  // Only the product is compared, since a factor can move from one part to the other without
  // changing it.
  EXPECT_LE(cv::norm(product, parts[0] * parts[1].t(), cv::NORM_INF), 1e-6);
  product.at<float>(1, 2) += 1e-4f;
  // An empty result means that the matrix is not a product: a change of 1e-4 in one entry
  // suffices, and zeros or a single column are turned down as well.
  EXPECT_TRUE(separate(product).empty());
  EXPECT_TRUE(separate(cv::Mat::zeros(3, 3, CV_32F)).empty());
  EXPECT_TRUE(separate(first).empty());
}

TEST(tools, reducesEachDimension)
{
  const cv::Mat source = numbered({2, 3, 4}, CV_64F);
  const auto element = [&](const cv::Vec3i& index) { return source.at<double>(index); };
  for (int reduced = 0; reduced < 3; ++reduced)
  {
    // These are the two dimensions that remain, in ascending order: 1 and 2, 0 and 2, or 0 and 1.
    const int row = reduced == 0 ? 1 : 0;
    const int column = reduced == 2 ? 1 : 2;
    cv::Mat_<double> sum(source.size[row], source.size[column]);
    // Each result needs its own memory of the right size, as reduceCvMat3D refuses a plane of
    // other dimensions; the transposed one has rows and columns exchanged.
    cv::Mat_<double> average = sum.clone(), transposedMaximum = sum.t(), minimum = sum.clone();
    reduceCvMat3D<double>(source, sum, reduced, cv::REDUCE_SUM, false);
    reduceCvMat3D<double>(source, average, reduced, cv::REDUCE_AVG, false);
    reduceCvMat3D<double>(source, transposedMaximum, reduced, cv::REDUCE_MAX, true);
    reduceCvMat3D<double>(source, minimum, reduced, cv::REDUCE_MIN, false);
    for (int i = 0; i < sum.rows; ++i)
      for (int j = 0; j < sum.cols; ++j)
      {
        cv::Vec3i index;
        index[row] = i;
        index[column] = j;
        EXPECT_EQ(element(index), minimum(i, j)); // the numbers rise along every dimension
        double expected = 0;
        for (index[reduced] = 0; index[reduced] < source.size[reduced]; ++index[reduced])
          expected += element(index);
        EXPECT_EQ(expected, sum(i, j));
        EXPECT_EQ(expected / source.size[reduced], average(i, j));
        // The loop has left the index one past the end; one step back is the last element, which
        // is the largest. Reducing dimension 0 at (0, 0) covers 1 and 13: sum 14, average 7,
        // minimum 1, maximum 13.
        --index[reduced];
        EXPECT_EQ(element(index), transposedMaximum(j, i));
      }
  }
  cv::Mat plane(2, 2, CV_64F);
  EXPECT_THROW(reduceCvMat3D<double>(source, plane, 2, cv::REDUCE_SUM, false), FailedAssertionException);
  EXPECT_THROW(reduceCvMat3D<double>(source, plane, 3, cv::REDUCE_SUM, false), FailedAssertionException);
}

TEST(tools, flipsMatricesOfAnyDimensionality)
{
  // One flag is enough for a vector and applies to its length, whether it lies or stands.
  EXPECT_TRUE(equal((cv::Mat_<float>(1, 3) << 3, 2, 1), flip(numbered({1, 3}), {true})));
  EXPECT_TRUE(equal((cv::Mat_<float>(3, 1) << 3, 2, 1), flip(numbered({3, 1}), {true})));
  EXPECT_TRUE(equal((cv::Mat_<float>(2, 2) << 2, 1, 4, 3), flip(numbered({2, 2}), {false, true})));
  for (const std::vector<int>& sizes : {std::vector<int>{2, 3, 4}, {2, 3, 4, 5}})
  {
    const cv::Mat matrix = numbered(sizes);
    std::vector<bool> flags(sizes.size(), true);
    // Along all dimensions the order of the whole memory is reversed.
    cv::Mat reversed;
    cv::flip(matrix.reshape(1, 1), reversed, 1);
    EXPECT_TRUE(equal(reversed.reshape(1, sizes), flip(matrix, flags)));
    flags[1] = false;
    cv::Mat flipped = flip(matrix, flags);
    std::vector<int> from(sizes.size(), 0), to = from;
    // Dimension 1 is not flipped now, so its index stays 1 while the others go from the first to
    // the last: for {2, 3, 4} the value 5 moves from (0, 1, 0) to (1, 1, 3).
    from[1] = to[1] = 1;
    to[0] = sizes[0] - 1;
    for (size_t i = 2; i < sizes.size(); ++i)
      to[i] = sizes[i] - 1;
    EXPECT_EQ(matrix.at<float>(from.data()), flipped.at<float>(to.data()));
    // Flipping in place is refused, and so are fewer flags than dimensions.
    EXPECT_THROW(flip(flipped, flipped, flags), FailedAssertionException);
    EXPECT_THROW(flip(matrix, {true}), std::out_of_range);
  }
}

TEST(tools, findsExtremesOfVectors)
{
  const cv::Mat row = (cv::Mat_<float>(1, 4) << 2, 3, 3, 1);
  EXPECT_EQ(3, math::max(row));
  EXPECT_EQ(1, math::min(row));
  // Of equal extremes the first one counts.
  EXPECT_EQ(1u, maxIndex1D(row));
  EXPECT_EQ(3u, minIndex1D(row.t()));
}

TEST(tools, findsPeaksFromTheHighestDown)
{
  cv::Mat field = cv::Mat::zeros(10, 12, CV_32F);
  field(cv::Rect(5, 2, 3, 3)) = 2;
  // Matrices are indexed by row and column but points by x and y, so this peak is found as (1, 8).
  field.at<float>(8, 1) = 3;
  field.at<float>(9, 2) = 1; // touches its neighbour by a corner
  std::vector<cv::Point> peaks{{7, 7}};
  findPeaks(field, peaks, 1);
  // New peaks are appended behind the existing entry, the height of 3 before that of 2. The corner
  // neighbour must not appear as a peak of its own.
  EXPECT_EQ((std::vector<cv::Point>{{7, 7}, {1, 8}, {6, 3}}), peaks);

  peaks.clear();
  findPeaks(field, peaks, 3.5);
  // No value passes a comparison with NaN, so nothing is found, just as with a threshold above the
  // maximum of 3.
  findPeaks(field, peaks, std::numeric_limits<double>::quiet_NaN());
  findPeaks(cv::Mat(), peaks, 1);
  EXPECT_TRUE(peaks.empty());
  findPeaks(field, peaks, -1); // one region: everything
  EXPECT_EQ((std::vector<cv::Point>{{5, 4}}), peaks);
}

TEST(tools, averagesDirections)
{
  const cv::Mat angles = (cv::Mat_<double>(2, 1) << 0.2, 2 * M_PI - 0.1);
  // The second angle is equivalent to -0.1, so the mean lies near 0.05, where an arithmetic mean
  // would give about 3.19.
  EXPECT_NEAR(0.05, cyclicMean(angles, cv::Mat::ones(2, 1, CV_64F), 0), 0.1);
  // The tolerance excludes pi / 2 = 1.5708 itself, so this holds cyclicMean to its approximation;
  // an exact result would fail.
  EXPECT_NEAR(1.5699, cyclicMean(cv::Mat(1, 1, CV_64F, M_PI / 2), cv::Mat::ones(1, 1, CV_64F), 0), 5e-5);
  // Weights that sum to as little as 5e-9 count as none, and the third argument is returned.
  EXPECT_EQ(-7, cyclicMean(angles, cv::Mat(2, 1, CV_64F, 2.5e-9), -7));
  EXPECT_THROW(cyclicMean(angles, angles.t(), 0), FailedAssertionException);
}

TEST(tools, normalizesAngles)
{
  EXPECT_EQ(0, normalizeAngle(0));
  EXPECT_EQ(M_PI, normalizeAngle(M_PI));
  // The range is open at -pi and closed at pi.
  EXPECT_EQ(M_PI, normalizeAngle(-M_PI));
  // The expected value is computed with the same rounding, because the comparison is exact.
  EXPECT_EQ(3 * M_PI - 2 * M_PI, normalizeAngle(3 * M_PI));
  EXPECT_NEAR(-1, normalizeAngle(10 * M_PI - 1), 1e-14);
  // Subtracting 2 pi step by step would never end here, as it is far below the spacing of doubles
  // of this size.
  EXPECT_LE(std::abs(normalizeAngle(-1e300)), M_PI);
  EXPECT_TRUE(std::isnan(normalizeAngle(std::numeric_limits<double>::infinity())));
}
