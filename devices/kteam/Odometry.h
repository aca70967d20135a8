#pragma once

#include "devices/Odometry.h"
#include "devices/kteam/Drive.h"

namespace lirka::dev::kteam
{
/// Follows a robot by the pulses that its wheels count. The robot looks along the y axis of the frame.
class Odometry : public dev::Odometry
{
public:
  using DrivePtr = boost::shared_ptr<Drive>;

  /// Begins in the origin. What the wheels have counted before is taken for a movement.
  explicit Odometry(const DrivePtr& drive);
  Odometry(const DrivePtr& drive, const LocalCoordinateFramePtr& frame);

protected:
  void update() override;

private:
  void move(const unit::Length& distance, const unit::PlaneAngle& turn);

  const DrivePtr mDrive;
  std::vector<int> mLastEncoders{0, 0};
};
}
