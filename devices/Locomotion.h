#pragma once

#include "auxiliaries/math/LimitsParameter.h"
#include "devices/Component.h"

namespace lirka::dev
{
/// A mobile base that is driven by its speed ahead and by the rate at which it turns.
class Locomotion : public Component
{
public:
  static constexpr Type FORWARD_VELOCITY = 1;
  static constexpr Type TURNING_RATE = 2;

  explicit Locomotion(const ChannelPtr& channel = ChannelPtr());
  ~Locomotion() override { prepareComponentDestructAbsolutelyRequired(); }

  // What the device measured last
  unit::Velocity getForwardVelocity() const;
  unit::AngularVelocity getTurningRate() const;

  // Commands, forced into the limits. What is not set stays as it was measured last.
  void setForwardVelocityAndTurningRate(unit::Velocity velocity, unit::AngularVelocity rate);
  void setForwardVelocity(unit::Velocity velocity) { setForwardVelocityAndTurningRate(velocity, getTurningRate()); }
  void setTurningRate(unit::AngularVelocity rate) { setForwardVelocityAndTurningRate(getForwardVelocity(), rate); }
  virtual void stop();

protected:
  virtual void thresholdForwardVelocity(unit::Velocity& velocity) const;
  virtual void thresholdTurningRate(unit::AngularVelocity& rate) const;
  /// Makes both the command. A component obeys one type at a time: here that is the forward velocity, beside which a
  /// device finds the turning rate in the user-side data. Bases that have one type for both command that.
  virtual void commandMovement(const unit::Velocity& velocity, const unit::AngularVelocity& rate);
  /// Stores values with the commands, without making their type the one to obey.
  void storeCommand(Type type, const cv::Mat& values);

private:
  const boost::intrusive_ptr<aux::math::LimitsParameter<unit::Velocity>> mForwardVelocityLimits;
  const boost::intrusive_ptr<aux::math::LimitsParameter<unit::AngularVelocity>> mTurningRateLimits;
};
}
