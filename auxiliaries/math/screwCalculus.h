#pragma once

namespace cv
{
class Mat;
}

/// Rigid motion in exponential coordinates, for matrices of elements T, which is float or double.
///
/// Vectors are columns. An axis holds 3 numbers; a twist holds 6, the translational part first; a transformation is a
/// homogeneous 4 x 4 matrix; its adjoint, 6 x 6, maps twists. Results that are passed in have the type T already.
/// Axes and twists are used as they are: exponentials are rigid only if the rotational part has length 1 or 0.
namespace lirka::aux::math
{
/// The matrix of the cross product with an axis, and back.
template<class T> void wedgeAxis(const cv::Mat& rAxis, cv::Mat& rResult);
template<class T> cv::Mat wedgeAxis(const cv::Mat& rAxis);
template<class T> void veeAxis(const cv::Mat& rMatrix, cv::Mat& rResult);
template<class T> cv::Mat veeAxis(const cv::Mat& rMatrix);
/// The 4 x 4 matrix of a twist, and back.
template<class T> void wedgeTwist(const cv::Mat& rTwist, cv::Mat& rResult);
template<class T> cv::Mat wedgeTwist(const cv::Mat& rTwist);
template<class T> void veeTwist(const cv::Mat& rMatrix, cv::Mat& rResult);
template<class T> cv::Mat veeTwist(const cv::Mat& rMatrix);

/// The 3 x 3 rotation about an axis.
template<class T> void expAxis(const cv::Mat& rAxis, double angle, cv::Mat& rResult);
template<class T> cv::Mat expAxis(const cv::Mat& rAxis, double angle);
/// The transformation that a twist generates.
template<class T> void expTwist(const cv::Mat& rXi, double angle, cv::Mat& rResult);
template<class T> cv::Mat expTwist(const cv::Mat& rXi, double angle);

/// Axis and angle in 0 ... pi of a rotation; the alternative is the reversed axis and the angle 2 pi - angle.
/// Without a rotation the axis is 0.
template<class T> void logAxis(const cv::Mat& rRotation, cv::Mat& rOmega, double& angle, bool alternative);
/// Twist and angle of a transformation. A pure translation gives its direction and length.
template<class T> void logTwist(const cv::Mat& rTransformation, cv::Mat& rXi, double& angle, bool alternative);

template<class T>
void rigidToAdjointTransformation(const cv::Mat& rRigidTransformation, cv::Mat& rAdjointTransformation);
template<class T> cv::Mat rigidToAdjointTransformation(const cv::Mat& rRigidTransformation);
template<class T>
void adjointToRigidTransformation(const cv::Mat& rAdjointTransformation, cv::Mat& rRigidTransformation);
template<class T> cv::Mat adjointToRigidTransformation(const cv::Mat& rAdjointTransformation);
template<class T> void invertAdjointTransformation(const cv::Mat& rAdjointTransformation, cv::Mat& rInverse);
template<class T> cv::Mat invertAdjointTransformation(const cv::Mat& rAdjointTransformation);

/// The twist of a joint that turns about an axis of any length through a point. Homogeneous points will do.
template<class T> cv::Mat twistCoordinates(const cv::Mat& rSupportPoint, const cv::Mat& rAxis);
}
