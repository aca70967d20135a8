/*
 * Computes the angle in radians, from 0 to pi, between two vectors of three numbers, and a vector
 * in their plane at right angles to the first. The angle is what calculate() returns, while the
 * orthogonal vector goes to a second output during the same call. Each has its own way out when
 * the inputs span no plane: the angle becomes NaN for a vector without length, and the orthogonal
 * vector is taken from a parameter.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"
#include "processing/typecheck/Coordinates.h"

#include <algorithm>
#include <cmath>

namespace lirka::proc::steps
{
/// Finds the angle between two vectors, and the direction in their plane that is at right angles to the first.
class AnglesOnPlane : public MatrixFunction
{
public:
  AnglesOnPlane() : MatrixFunction({{"vector a", VECTOR}, {"vector b", VECTOR}}, "angle a-b") { startWithZero(); }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Vec3d a = inputs[0], b = inputs[1];
    const cv::Vec3f orthogonal = findOrthogonal(a, b);
    // The output takes the shape of vector a, so a row stays a row and a column a column.
    mOrthogonal->setData(cv::Mat(orthogonal).reshape(1, inputs[0].rows).clone());
    const double lengths = cv::norm(a) * cv::norm(b);
    const bool isDefined = lengths >= PRACTICALLY_NOTHING;
    // Rounding may lead parallel vectors beyond 1.
    return cv::Mat(1, 1, CV_32F, isDefined ? std::acos(std::clamp(a.dot(b) / lengths, -1., 1.)) : std::nan(""));
  }

  /// It points away from b.
  cv::Vec3d findOrthogonal(const cv::Vec3d& a, const cv::Vec3d& b) const
  {
    // For a = (1, 0, 0) and b = (1, 1, 0), the first product is (0, 0, -1) and the second (0, -1,
    // 0). The result has no length when a and b are parallel or one of them is zero.
    const cv::Vec3d orthogonal = b.cross(a).cross(a);
    const double length = cv::norm(orthogonal);
    if (length >= PRACTICALLY_NOTHING)
      return orthogonal / length;
    std::vector<double> replacement = mReplacement->getValue();
    // The parameter may hold fewer than three numbers, and the next line reads three. The
    // replacement is returned as it is, without being normalized.
    replacement.resize(3, REPLACEMENT);
    return {replacement[0], replacement[1], replacement[2]};
  }

  // Compared with products of lengths, not with single ones: two vectors of length 1e-5 give 1e-10
  // and count as nothing.
  static constexpr double PRACTICALLY_NOTHING = 1e-8;
  static constexpr double REPLACEMENT = 0.0001;
  static inline const typecheck::And VECTOR{typecheck::Coordinates(), typecheck::floats()};
  const aux::MatDataPtr mOrthogonal = declareMatrixOutput("vector orthogonal to a", cv::Mat::zeros(3, 1, CV_32F));
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mReplacement =
    new aux::DoubleVectorParameter(this, "vector orthogonal to a replacement when undefined", 3, REPLACEMENT);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<AnglesOnPlane>(
  {"lirka.processing.steps.AnglesOnPlane", "Robotics", ":/steps/rotation_on_plane.svg",
   "Finds a plane (2D plane embedded in the 3D space) given by the input vectors (see below) and returns the angle "
   "between them as well as other useful information.\n\n"
   "The plane is specified by the two input vectors 'vector a' and 'vector b', which can be 3D. The output 'angle ab' "
   "is calculated between these two base vectors.\n"
   "USAGE: This is typically used for finding a plane for target acquisition. Use current velocity vector as 'vector "
   "a' "
   "and the difference between the current position and the target position 'vector b' to span the plane.This step "
   "will "
   "also return the angle between these two input vectors, as well as a vector (the output 'vector orthogonal to a') "
   "that rotates 'vector a' around that angle, while staying on the plane.\n"
   "DETAILS: The output 'vector orthogonal to a' is normalized. If one of the vectors has length zero, the returned "
   "angle value will be NaN. You may want to treat this with the NaNCheck step."});
}
}
