/*
 * Adds up the movements of a robot from its encoders. Each update() takes the pulses since the
 * last one, turns them into a distance and a turn, and lets move() apply both to the frame.
 */
#include "devices/kteam/Odometry.h"

#include "auxiliaries/LocalCoordinateFrame.h"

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
  const double left = mDrive->findEncoderChange(mLastEncoders[0], encoders[0]);
  const double right = mDrive->findEncoderChange(mLastEncoders[1], encoders[1]);
  mLastEncoders = encoders;
  const unit::Length distancePerPulse = mDrive->getDistancePerPulse();
  // With 100 pulses left, 300 right, 0.1 mm per pulse and wheels 0.05 m apart, the robot moves
  // 0.02 m and turns by 0.4 rad.
  move((left + right) * distancePerPulse * 0.5,
       (right - left) * distancePerPulse / mDrive->getWheelDistance() * unit::DEFAULT_PLANE_ANGLE_UNIT);
}

void Odometry::move(const unit::Length& distance, const unit::PlaneAngle& turn)
{
  const LocalCoordinateFramePtr frame = getCoordinateFrame();
  const cv::Mat transformation = frame->getTransformation();
  // The second column is the direction of the y axis, taken before the frame turns.
  setTranslation(frame->getTranslationX() + distance * static_cast<double>(transformation.at<float>(0, 1)),
                 frame->getTranslationY() + distance * static_cast<double>(transformation.at<float>(1, 1)));
  frame->rotate(2, turn);
}
}
