/*
 * Checks the conversions between axes, twists, rotation matrices, rigid transformations and
 * adjoints, mostly by going one way and back or by comparing with a result known from geometry.
 * Twists are columns of six numbers with the translational part first and the rotation axis last.
 * The exponential functions take such a column and an angle, and the logarithms must find a column
 * and angle that produce the same matrix again. Calls whose element type differs from that of the
 * matrix must fail with an assertion exception.
 */
#include "auxiliaries/math/screwCalculus.h"

#include "auxiliaries/Exceptions.h"

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;
using namespace lirka::aux::math;

namespace
{
// The values are copied (second argument true) because callers pass temporary vectors; a matrix
// that merely pointed to them would dangle after the call.
cv::Mat column(const std::vector<double>& values) { return cv::Mat(values, true); }

void expectNear(const cv::Mat& expected, const cv::Mat& actual, double tolerance = 1e-12)
{
  // The sizes are asserted first since cv::norm throws on matrices of different size; the
  // assertion leaves just this helper, and the calling test goes on.
  ASSERT_EQ(expected.size(), actual.size());
  EXPECT_LE(cv::norm(expected, actual, cv::NORM_INF), tolerance) << expected << "\n" << actual;
}
}

TEST(screwCalculus, wedgesComeBack)
{
  const cv::Mat axis = column({1, 2, 3});
  const cv::Mat skew = wedgeAxis<double>(axis);
  expectNear((cv::Mat_<double>(3, 3) << 0, -3, 2, 3, 0, -1, -2, 1, 0), skew, 0);
  expectNear(axis, veeAxis<double>(skew), 0);
  const cv::Mat twist = column({1, 2, 3, 4, 5, 6});
  expectNear(twist, veeTwist<double>(wedgeTwist<double>(twist)), 0);
  expectNear(cv::Mat::zeros(1, 4, CV_64F), wedgeTwist<double>(twist).row(3), 0);

  // The result has to be written into the memory of the given submatrix, not into a new one: entry
  // (0, 1) of the skew matrix, -3, lands at (1, 2) of the larger matrix, whose rows are five
  // elements apart.
  cv::Mat larger = cv::Mat::zeros(5, 5, CV_64F);
  cv::Mat part = larger(cv::Rect(1, 1, 3, 3));
  wedgeAxis<double>(axis, part);
  EXPECT_EQ(-3, larger.at<double>(1, 2));
}

TEST(screwCalculus, twistsMoveRigidly)
{
  expectNear((cv::Mat_<double>(3, 3) << 0, -1, 0, 1, 0, 0, 0, 0, 1), expAxis<double>(column({0, 0, 1}), M_PI / 2));
  expectNear((cv::Mat_<double>(4, 4) << 1, 0, 0, 2, 0, 1, 0, 4, 0, 0, 1, 6, 0, 0, 0, 1),
             expTwist<double>(column({1, 2, 3, 0, 0, 0}), 2));

  // The axis through (1, 0, 0) along z has the direction (0, 0, 2), which is normalized to w = (0,
  // 0, 1). The translational part is -w x q = (0, -1, 0). Any point on that axis, such as (1, 0,
  // 7), must stay where it is.
  const cv::Mat joint = twistCoordinates<double>(column({1, 0, 0, 1}), column({0, 0, 2, 0}));
  expectNear(column({0, -1, 0, 0, 0, 1}), joint);
  const cv::Mat point = column({1, 0, 7, 1});
  expectNear(point, expTwist<double>(joint, M_PI / 2) * point);
}

TEST(screwCalculus, logarithmsGiveEveryTurnBack)
{
  // These are unit vectors whose first component other than zero is positive. That matters for
  // half turns, where an axis and its negative give the same matrix and the logarithm has to
  // settle for one of them.
  const std::vector<double> axes[] = {{0, 0, 1},
                                      {0, 1, 0},
                                      {0, 0.6, 0.8},
                                      {0.6, -0.8, 0},
                                      {2. / 3, 2. / 3, 1. / 3},
                                      {2. / 3, 2. / 3, -1. / 3},
                                      {1. / 3, -2. / 3, -2. / 3}};
  for (const std::vector<double>& axis : axes)
    for (const double turned : {1e-5, 1.0, M_PI / 2, 3.0, M_PI - 1e-6, M_PI})
      for (const bool alternative : {false, true})
      {
        SCOPED_TRACE(testing::Message() << column(axis) << " by " << turned << (alternative ? ", alternative" : ""));
        cv::Mat omega = column({0, 0, 0});
        double angle = 0;
        logAxis<double>(expAxis<double>(column(axis), turned), omega, angle, alternative);
        // The alternative solution turns the other way round: a turn by 1 becomes one by 2 pi - 1
        // = 5.283 about the negated axis. At pi both angles coincide, and the axis is expected
        // unnegated in either case.
        EXPECT_NEAR(alternative ? 2 * M_PI - turned : turned, angle, 1e-9);
        expectNear(column(axis) * (alternative && turned != M_PI ? -1 : 1), omega, 1e-9);

        // The clone gives the result its own memory; a plain copy of the header would let logTwist
        // overwrite the input.
        cv::Mat twist = column({1, -2, 3, axis[0], axis[1], axis[2]}), found = twist.clone();
        const cv::Mat moved = expTwist<double>(twist, turned);
        logTwist<double>(moved, found, angle, alternative);
        // The transformations are compared instead of the twists, as the alternative solution is a
        // different twist for the same motion.
        expectNear(moved, expTwist<double>(found, angle), 1e-8);
      }
}

TEST(screwCalculus, logarithmsOfTranslationsAndRoundedMatrices)
{
  // The rounded diagonal makes the trace slightly larger than 3, so that (trace - 1) / 2, the
  // cosine of the angle, exceeds 1. The result must still be a zero angle and axis, not NaN.
  cv::Mat omega(3, 1, CV_32F), rotation = cv::Mat::eye(3, 3, CV_32F) * 1.0000002;
  double angle = 1;
  logAxis<float>(rotation, omega, angle, false);
  EXPECT_EQ(0, angle);
  EXPECT_EQ(0, cv::norm(omega));

  cv::Mat twist(6, 1, CV_64F);
  for (const bool alternative : {false, true})
  {
    // Without rotation the angle is the distance covered: (3, 0, 4) has length 5, times 2 gives
    // 10, and the direction becomes (0.6, 0, 0.8). There is no other way round, so both flags
    // agree.
    logTwist<double>(expTwist<double>(column({3, 0, 4, 0, 0, 0}), 2), twist, angle, alternative);
    EXPECT_DOUBLE_EQ(10, angle);
    expectNear(column({0.6, 0, 0.8, 0, 0, 0}), twist);
  }
  logTwist<double>(cv::Mat::eye(4, 4, CV_64F), twist, angle, false);
  expectNear(column({0, 0, 0, 0, 0, 0}), twist, 0);

  // In single precision the trace of a half turn is seldom exactly -1.
  const cv::Mat axis = (cv::Mat_<float>(3, 1) << 0.36, 0.48, 0.8);
  logAxis<float>(expAxis<float>(axis, M_PI), omega, angle, false);
  EXPECT_NEAR(M_PI, angle, 1e-6);
  // Either sign of the axis is right for a half turn, hence the absolute value.
  EXPECT_NEAR(1, std::abs(axis.dot(omega)), 1e-6);
}

TEST(screwCalculus, adjointsFollowTheirTransformations)
{
  const cv::Mat moved = expTwist<double>(column({1, -2, 3, 2. / 3, 2. / 3, -1. / 3}), 0.7);
  const cv::Mat adjoint = rigidToAdjointTransformation<double>(moved);
  expectNear(moved, adjointToRigidTransformation<double>(adjoint));
  // Inverting an adjoint must equal the adjoint of the inverted transformation.
  expectNear(rigidToAdjointTransformation<double>(moved.inv()), invertAdjointTransformation<double>(adjoint));
  // An adjoint maps a twist as the transformation maps the twist's matrix.
  const cv::Mat twist = column({4, 5, 6, 1, 2, 3});
  expectNear(moved * wedgeTwist<double>(twist) * moved.inv(), wedgeTwist<double>(adjoint * twist), 1e-11);
}

TEST(screwCalculus, refusesOtherElementTypes)
{
  cv::Mat empty;
  try
  {
    wedgeAxis<float>(column({1, 2, 3}), empty);
    FAIL();
  }
  catch (const FailedAssertionException& error)
  {
    // The text contains the checked expression with its full namespace, so rewording that
    // assertion breaks this test.
    EXPECT_EQ("Assertion failed: lirka::aux::math::matrixTypeCheck<T>(rAxis)", error.getMessage());
  }
  EXPECT_THROW(expAxis<double>(column({1, 2, 3}), 1, empty), FailedAssertionException);
}
