/*
 * Converts between rotations or rigid transformations and the axes or twists that generate them,
 * and between rigid transformations and their adjoint matrices. The functions check that their
 * matrices hold elements T, the result included, copy the input into small matrices of doubles,
 * compute there and write back. store() fills the matrix that the caller gave, while replace()
 * hands over a new one. Twists are columns with the translation in the first three rows and the
 * rotation axis in the last three. logAxis() and logTwist() recover what expAxis() and expTwist()
 * were given, up to the choice of turn.
 */
#include "auxiliaries/math/screwCalculus.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/math/tools.h"

#include <cmath>
#include <limits>

namespace lirka::aux::math
{
namespace
{
// Everything is computed in double precision, whatever the type of the matrices.
using Axis = cv::Vec3d;
using Rotation = cv::Matx33d;

// cv::Rect takes the column before the row. The conversion copies the block as doubles, so the
// source may be overwritten afterwards.
template<class Block> Block blockOf(const cv::Mat& matrix, int row, int column)
{
  return matrix(cv::Rect(column, row, Block::cols, Block::rows));
}

// Writes into the matrix that the caller gave, which may be part of a larger one.
template<class T, class Value> void store(const Value& value, cv::Mat& result)
{
  // The inner matrix borrows the value without a copy. convertTo() keeps the target's memory if
  // its size and type already fit.
  cv::Mat(value, false).convertTo(result, cv::DataType<T>::type);
}

// Gives the caller a new matrix and leaves the old one to those who share it.
template<class T, class Value> void replace(const Value& value, cv::Mat& result)
{
  cv::Mat fresh;
  store<T>(value, fresh);
  result = fresh;
}

template<class T, class Operation> cv::Mat resultOf(int rows, int columns, Operation operation)
{
  // The operations check the element type of their result on entry, so it must be allocated before
  // they run.
  cv::Mat result = cv::Mat::zeros(rows, columns, cv::DataType<T>::type);
  operation(result);
  return result;
}

template<int size>
void place(const cv::Matx<double, 3, 3>& block, cv::Matx<double, size, size>& matrix, int row, int column)
{
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      matrix(row + i, column + j) = block(i, j);
}

// Multiplying this matrix by a vector gives the cross product of the axis and that vector.
Rotation skew(const Axis& axis) { return {0, -axis[2], axis[1], axis[2], 0, -axis[0], -axis[1], axis[0], 0}; }
// Reads one entry of each mirrored pair, which is enough for antisymmetric matrices.
Axis unskew(const Rotation& matrix) { return {matrix(2, 1), matrix(0, 2), matrix(1, 0)}; }

Rotation rotate(const Axis& axis, double angle)
{
  const Rotation generator = skew(axis);
  // Rodrigues' formula needs an axis of length 1; an axis of 0 gives the identity. For the z axis
  // and pi / 2 it turns x into y.
  return Rotation::eye() + std::sin(angle) * generator + (1 - std::cos(angle)) * generator * generator;
}

cv::Matx44d homogeneous(const Rotation& rotation, const Axis& translation)
{
  cv::Matx44d result = cv::Matx44d::eye();
  place(rotation, result, 0, 0);
  for (int i = 0; i < 3; ++i)
    result(i, 3) = translation[i];
  return result;
}

cv::Matx66d adjoint(const Rotation& rotation, const Rotation& upperRight)
{
  cv::Matx66d result = cv::Matx66d::zeros();
  place(rotation, result, 0, 0);
  place(rotation, result, 3, 3);
  place(upperRight, result, 0, 3);
  return result;
}

cv::Vec6d join(const Axis& translation, const Axis& rotation)
{
  return {translation[0], translation[1], translation[2], rotation[0], rotation[1], rotation[2]};
}

// From a quarter turn on, the antisymmetric part of a rotation fades away, while the symmetric one, which holds the
// axis up to its sign, grows. A half turn gets the axis whose first entry that is not 0 is positive.
Axis axisOfWideTurn(const Rotation& rotation, const Axis& difference, double angle)
{
  // What remains is (1 - cos(angle)) times the axis times its transpose, so the columns are
  // multiples of the axis. The one with the largest diagonal entry is the longest and suffers
  // least from rounding. A half turn about z leaves diag(0, 0, 2) and thus (0, 0, 1).
  const Rotation symmetric = (rotation + rotation.t()) * 0.5 - Rotation::eye() * std::cos(angle);
  int largest = 0;
  for (int i = 1; i < 3; ++i)
    if (symmetric(i, i) > symmetric(largest, largest))
      largest = i;
  const Axis axis = cv::normalize(Axis(symmetric.col(largest).val));
  // The difference is 2 sin(angle) times the axis and settles the sign, but at a half turn it
  // vanishes into rounding.
  if (std::abs(angle - M_PI) >= 1e-8)
    return axis.dot(difference) < 0 ? -axis : axis;
  for (int i = 0; i < 3; ++i)
    if (std::abs(axis[i]) > 1e-8)
      return axis[i] < 0 ? -axis : axis;
  return axis;
}

// A rotation by an angle around an axis of length 1. The axis is 0 when there is no turn, which
// logTwist() tests for.
struct Turn
{
  Axis axis;
  double angle;
};

// Turns below the smallest angle cannot be told from the rounding of the matrix.
Turn turnOf(const Rotation& rotation, double smallestAngle, bool alternative)
{
  const Axis difference = unskew(rotation - rotation.t());
  // The arguments are 2 sin(angle) and 2 cos(angle), so the angle lies between 0 and pi and stays
  // precise near both ends, unlike an arc cosine. A quarter turn about z gives atan2(2, 0).
  const double angle = std::atan2(cv::norm(difference), cv::trace(rotation) - 1);
  if (angle < smallestAngle)
    return {Axis(), alternative ? 2 * M_PI : 0};
  const Axis axis = angle < M_PI / 2 ? cv::normalize(difference) : axisOfWideTurn(rotation, difference, angle);
  if (!alternative)
    return {axis, angle};
  // The same rotation the other way round: pi / 2 about z becomes 3 pi / 2 about -z. At pi both
  // ways are equally long, and the axis keeps its sign.
  return {angle == M_PI ? axis : -axis, 2 * M_PI - angle};
}

// About 3.5e-4 for float and 1.5e-8 for double.
template<class T> double smallestAngle() { return std::sqrt(std::numeric_limits<T>::epsilon()); }
}

template<class T> void wedgeAxis(const cv::Mat& rAxis, cv::Mat& rResult)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rAxis));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rResult));
  store<T>(skew(rAxis), rResult);
}

template<class T> void veeAxis(const cv::Mat& rMatrix, cv::Mat& rResult)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rMatrix));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rResult));
  store<T>(unskew(rMatrix), rResult);
}

template<class T> void wedgeTwist(const cv::Mat& rTwist, cv::Mat& rResult)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rTwist));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rResult));
  cv::Matx44d result = homogeneous(skew(rTwist.rowRange(3, 6)), Axis(rTwist.rowRange(0, 3)));
  // homogeneous() sets this entry to 1, but the last row of a twist matrix is 0.
  result(3, 3) = 0;
  replace<T>(result, rResult);
}

template<class T> void veeTwist(const cv::Mat& rMatrix, cv::Mat& rResult)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rMatrix));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rResult));
  store<T>(join(blockOf<Axis>(rMatrix, 0, 3), unskew(blockOf<Rotation>(rMatrix, 0, 0))), rResult);
}

template<class T> void expAxis(const cv::Mat& rAxis, double angle, cv::Mat& rResult)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rAxis));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rResult));
  replace<T>(rotate(rAxis, angle), rResult);
}

template<class T> void expTwist(const cv::Mat& rXi, double angle, cv::Mat& rResult)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rXi));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rResult));
  const Axis direction = rXi.rowRange(0, 3);
  const Axis axis = rXi.rowRange(3, 6);
  const Rotation rotation = rotate(axis, angle);
  // An axis of 0 means a pure shift, for which the general formula would give 0. Otherwise the
  // axis needs length 1. With axis z and direction (0, -1, 0), a half turn gives the translation
  // (2, 0, 0), which keeps the point (1, 0, 0) in place.
  const Axis translation =
    axis == Axis() ? direction * angle
                   : (Rotation::eye() - rotation) * axis.cross(direction) + axis * axis.dot(direction) * angle;
  replace<T>(homogeneous(rotation, translation), rResult);
}

template<class T> void logAxis(const cv::Mat& rRotation, cv::Mat& rOmega, double& angle, bool alternative)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rRotation));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rOmega));
  const Turn turn = turnOf(rRotation, smallestAngle<T>(), alternative);
  angle = turn.angle;
  store<T>(turn.axis, rOmega);
}

template<class T> void logTwist(const cv::Mat& rTransformation, cv::Mat& rXi, double& angle, bool alternative)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rXi));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rTransformation));
  const Rotation rotation = blockOf<Rotation>(rTransformation, 0, 0);
  const Axis translation = blockOf<Axis>(rTransformation, 0, 3);
  const Turn turn = turnOf(rotation, smallestAngle<T>(), alternative);
  // Without a turn the twist is a shift: its length becomes the angle and its direction gets
  // length 1, or stays 0 for the identity. This replaces the angle of an alternative turn too.
  if (turn.axis == Axis())
  {
    angle = cv::norm(translation);
    return store<T>(join(cv::normalize(translation), Axis()), rXi);
  }
  angle = turn.angle;
  // The translation of expTwist() written as a matrix that acts on the direction, so that its
  // inverse recovers the direction.
  const Rotation translationOf =
    (Rotation::eye() - rotation) * skew(turn.axis) + turn.axis * turn.axis.t() * turn.angle;
  store<T>(join(translationOf.inv() * translation, turn.axis), rXi);
}

template<class T>
void rigidToAdjointTransformation(const cv::Mat& rRigidTransformation, cv::Mat& rAdjointTransformation)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rRigidTransformation));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rAdjointTransformation));
  const Rotation rotation = blockOf<Rotation>(rRigidTransformation, 0, 0);
  const Axis translation = blockOf<Axis>(rRigidTransformation, 0, 3);
  // This block order suits twists with the translation first. adjointToRigidTransformation()
  // multiplies by the inverse rotation to get the translation back.
  replace<T>(adjoint(rotation, skew(translation) * rotation), rAdjointTransformation);
}

template<class T>
void adjointToRigidTransformation(const cv::Mat& rAdjointTransformation, cv::Mat& rRigidTransformation)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rRigidTransformation));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rAdjointTransformation));
  const Rotation rotation = blockOf<Rotation>(rAdjointTransformation, 0, 0);
  const Rotation upperRight = blockOf<Rotation>(rAdjointTransformation, 0, 3);
  replace<T>(homogeneous(rotation, unskew(upperRight * rotation.inv())), rRigidTransformation);
}

template<class T> void invertAdjointTransformation(const cv::Mat& rAdjointTransformation, cv::Mat& rInverse)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rInverse));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rAdjointTransformation));
  // For a rotation the transpose is the inverse, and the new upper right block cancels the mixed
  // term in the product of both matrices.
  const Rotation back = blockOf<Rotation>(rAdjointTransformation, 0, 0).t();
  const Rotation upperRight = blockOf<Rotation>(rAdjointTransformation, 0, 3);
  replace<T>(adjoint(back, -1 * back * upperRight * back), rInverse);
}

template<class T> cv::Mat twistCoordinates(const cv::Mat& rSupportPoint, const cv::Mat& rAxis)
{
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rSupportPoint));
  LIRKA_ASSERT(lirka::aux::math::matrixTypeCheck<T>(rAxis));
  // The first three rows are read, so homogeneous columns with a fourth entry fit too.
  const Axis point = rSupportPoint.rowRange(0, 3);
  const Axis axis = cv::normalize(Axis(rAxis.rowRange(0, 3)));
  // The cross product makes the axis pass through the point: (1, 0, 0) and axis z give the
  // direction (0, -1, 0).
  return resultOf<T>(6, 1, [&](cv::Mat& result) { store<T>(join(point.cross(axis), axis), result); });
}

// The forms that return their result
#define LIRKA_RETURNING(operation, rows, columns)                                                                      \
  template<class T> cv::Mat operation(const cv::Mat& matrix)                                                           \
  {                                                                                                                    \
    return resultOf<T>(rows, columns, [&](cv::Mat& result) { operation<T>(matrix, result); });                         \
  }                                                                                                                    \
  template cv::Mat operation<float>(const cv::Mat&);                                                                   \
  template cv::Mat operation<double>(const cv::Mat&);                                                                  \
  template void operation<float>(const cv::Mat&, cv::Mat&);                                                            \
  template void operation<double>(const cv::Mat&, cv::Mat&);

// The numbers are the rows and columns of the result. The macro also instantiates both forms for
// float and double, so it has to follow the definitions above.
LIRKA_RETURNING(wedgeAxis, 3, 3)
LIRKA_RETURNING(veeAxis, 3, 1)
LIRKA_RETURNING(wedgeTwist, 4, 4)
LIRKA_RETURNING(veeTwist, 6, 1)
LIRKA_RETURNING(rigidToAdjointTransformation, 6, 6)
LIRKA_RETURNING(adjointToRigidTransformation, 4, 4)
LIRKA_RETURNING(invertAdjointTransformation, 6, 6)
#undef LIRKA_RETURNING

template<class T> cv::Mat expAxis(const cv::Mat& rAxis, double angle)
{
  return resultOf<T>(3, 3, [&](cv::Mat& result) { expAxis<T>(rAxis, angle, result); });
}

template<class T> cv::Mat expTwist(const cv::Mat& rXi, double angle)
{
  return resultOf<T>(4, 4, [&](cv::Mat& result) { expTwist<T>(rXi, angle, result); });
}

// These operations take or give an angle or a second input, which the macro above has no place
// for.
#define LIRKA_INSTANTIATE(T)                                                                                           \
  template void expAxis<T>(const cv::Mat&, double, cv::Mat&);                                                          \
  template cv::Mat expAxis<T>(const cv::Mat&, double);                                                                 \
  template void expTwist<T>(const cv::Mat&, double, cv::Mat&);                                                         \
  template cv::Mat expTwist<T>(const cv::Mat&, double);                                                                \
  template void logAxis<T>(const cv::Mat&, cv::Mat&, double&, bool);                                                   \
  template void logTwist<T>(const cv::Mat&, cv::Mat&, double&, bool);                                                  \
  template cv::Mat twistCoordinates<T>(const cv::Mat&, const cv::Mat&);

LIRKA_INSTANTIATE(float)
LIRKA_INSTANTIATE(double)
#undef LIRKA_INSTANTIATE
}
