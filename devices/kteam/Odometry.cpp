#include "devices/kteam/Odometry.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/lockedValue.h"

namespace lirka::dev::kteam
{
Odometry::Odometry(const DrivePtr& drive) : Odometry(drive, boost::make_shared<aux::LocalCoordinateFrame>()) {}

Odometry::Odometry(const DrivePtr& drive, const LocalCoordinateFramePtr& frame) : dev::Odometry(frame), mDrive(drive)
{
  setTranslation({}, {});
  Odometry::update();
}

void Odometry::update()
{
  const std::vector<int> encoders = mDrive->getEncoders();
  const int left = findChange(mLastEncoders[0], encoders[0]);
  const int right = findChange(mLastEncoders[1], encoders[1]);
  mLastEncoders = encoders;
  const unit::Length distancePerPulse = mDrive->getDistancePerPulse();
  move(static_cast<double>(left + right) * distancePerPulse * 0.5,
       static_cast<double>(right - left) * distancePerPulse / mDrive->getWheelDistance() * unit::DEFAULT_PLANE_ANGLE_UNIT);
}

int Odometry::findChange(int previous, int current) const
{
  const aux::math::Limits<int> limits = aux::lockedValue(mDrive->getEncoderLimits());
  const double range = limits.upper - limits.lower + 1;
  const int change = current - previous;
  if (std::abs(change) <= range / 2)
    return change;
  // No wheel turns that fast: the counter has gone on at its other end, or begun anew at zero.
  const int changeOverEnd = std::remainder(change, range);
  return std::abs(changeOverEnd) < range / 8 ? changeOverEnd : current;
}

void Odometry::move(const unit::Length& distance, const unit::PlaneAngle& turn)
{
  const LocalCoordinateFramePtr frame = getCoordinateFrame();
  const cv::Mat transformation = frame->getTransformation();
  setTranslation(frame->getTranslationX() + distance * static_cast<double>(transformation.at<float>(0, 1)),
                 frame->getTranslationY() + distance * static_cast<double>(transformation.at<float>(1, 1)));
  frame->rotate(2, turn);
}
}
