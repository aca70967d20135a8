#pragma once

#include "devices/Locomotion.h"

namespace lirka::dev
{
/// A base with a driven wheel on each side. Derived classes add the device: a command hook for wheel speeds.
class DifferentialDrive : public Locomotion
{
public:
  /// Of the left and the right wheel, along the ground.
  static constexpr Type WHEEL_SPEED = 100;
  using WheelSpeeds = std::vector<unit::Velocity>;
  using HardwareSpeedLimits = boost::intrusive_ptr<aux::math::LimitsParameter<unit::Velocity>>;

  explicit DifferentialDrive(const ChannelPtr& channel = ChannelPtr());
  ~DifferentialDrive() override { prepareComponentDestructAbsolutelyRequired(); }

  void setWheelSpeed(const WheelSpeeds& wheelSpeed);
  /// What was commanded last.
  WheelSpeeds getWheelSpeed() const;

  /// From one wheel to the other.
  unit::Length getWheelDistance() const;
  unit::Length getWheelRadius() const;
  HardwareSpeedLimits getHardwareSpeedLimits() const { return mHardwareSpeedLimits; }

protected:
  /// As commands and measurements of wheel speeds hold them.
  static cv::Mat columnOf(const unit::Velocity& left, const unit::Velocity& right);
  void convertToForwardVelocityAndTurningRate(const unit::Velocity& left, const unit::Velocity& right,
                                              unit::Velocity& forwardVelocity,
                                              unit::AngularVelocity& turningRate) const;
  void convertToWheelSpeed(const unit::Velocity& forwardVelocity, const unit::AngularVelocity& turningRate,
                           unit::Velocity& left, unit::Velocity& right) const;
  /// For devices that cannot turn their wheels slower than this: nothing calls it for commands, since zero would become
  /// the lower limit.
  void thresholdToHardwareLimits(unit::Velocity& left, unit::Velocity& right) const;

private:
  void commandMovement(const unit::Velocity& velocity, const unit::AngularVelocity& rate) override;
  cv::Mat wheelSpeedsFor(const unit::Velocity& velocity, const unit::AngularVelocity& rate) const;
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override;

  const boost::intrusive_ptr<aux::LengthParameter> mWheelDistance;
  const boost::intrusive_ptr<aux::LengthParameter> mWheelRadius;
  const HardwareSpeedLimits mHardwareSpeedLimits;
};
}
