/*
 * Keeps the position and heading of a robot in the transformation of one frame: the getters take
 * the numbers out of its matrix, the setters write them into it.
 */
#include "devices/Odometry.h"

#include "auxiliaries/LocalCoordinateFrame.h"

namespace lirka::dev
{
Odometry::Odometry() : Odometry(boost::make_shared<aux::LocalCoordinateFrame>()) {}

unit::LengthMatrix Odometry::getTranslation() const
{
  const cv::Mat transformation = mFrame->getTransformation();
  cv::Mat position;
  // Rows 0 and 1 of column 3, which are x and y.
  transformation(cv::Rect(3, 0, 1, 2)).convertTo(position, CV_64F);
  return {position, unit::DEFAULT_LENGTH_UNIT};
}

void Odometry::setTranslation(const unit::Length& x, const unit::Length& y) { mFrame->setTranslation(x, y, {}); }

unit::PlaneAngle Odometry::getRotation() const
{
  const cv::Mat transformation = mFrame->getTransformation();
  // The first column of the rotation holds cosine and sine of the heading. The result lies between
  // -pi and pi: a heading set to 3/2 pi comes back as -1/2 pi.
  return unit::PlaneAngle::from_value(std::atan2(transformation.at<float>(1, 0), transformation.at<float>(0, 0)));
}

void Odometry::setRotation(const unit::PlaneAngle& heading)
{
  const float angle = heading / unit::DEFAULT_PLANE_ANGLE_UNIT, sine = std::sin(angle), cosine = std::cos(angle);
  mFrame->setRotation({cosine, -sine, 0, sine, cosine, 0, 0, 0, 1});
}
}

#include "moc_Odometry.cpp"
