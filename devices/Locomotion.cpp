/*
 * Turns a wanted speed ahead and turning rate into commands for the device, and its measured
 * numbers back into quantities. The setters and stop() end in setForwardVelocityAndTurningRate(),
 * which forces both values into their limits and then hands them to commandMovement(). That one
 * stores the turning rate before it makes the forward velocity the command.
 */
#include "devices/Locomotion.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"

namespace lirka::dev
{
Locomotion::Locomotion(const ChannelPtr& channel)
  : Component(channel),
    mForwardVelocityLimits(new aux::math::LimitsParameter<unit::Velocity>(
      this, "forward velocity limits", -4. * unit::DEFAULT_VELOCITY_UNIT,
      {-5. * unit::DEFAULT_VELOCITY_UNIT, 0. * unit::DEFAULT_VELOCITY_UNIT}, 4. * unit::DEFAULT_VELOCITY_UNIT,
      {0. * unit::DEFAULT_VELOCITY_UNIT, 5. * unit::DEFAULT_VELOCITY_UNIT})),
    mTurningRateLimits(new aux::math::LimitsParameter<unit::AngularVelocity>(
      this, "turning rate limits", -5. * unit::DEFAULT_ANGULAR_VELOCITY_UNIT,
      {-20. * unit::DEFAULT_ANGULAR_VELOCITY_UNIT, 0. * unit::DEFAULT_ANGULAR_VELOCITY_UNIT},
      5. * unit::DEFAULT_ANGULAR_VELOCITY_UNIT,
      {0. * unit::DEFAULT_ANGULAR_VELOCITY_UNIT, 20. * unit::DEFAULT_ANGULAR_VELOCITY_UNIT}))
{
  installCommandAndMeasurementType(FORWARD_VELOCITY, "Forward Velocity");
  installCommandAndMeasurementType(TURNING_RATE, "Turning Rate");
  // One number each: the getters read index 0 and commandMovement() writes 1 x 1 matrices, so all
  // of these must change together.
  setCommandAndMeasurementDimensionality(FORWARD_VELOCITY, 1);
  setCommandAndMeasurementDimensionality(TURNING_RATE, 1);
  standStillByZerosOf({FORWARD_VELOCITY, TURNING_RATE});
}

unit::Velocity Locomotion::getForwardVelocity() const
{
  return unit::Velocity::from_value(getUserSideMeasurementBufferIndex(FORWARD_VELOCITY, 0));
}

unit::AngularVelocity Locomotion::getTurningRate() const
{
  return unit::AngularVelocity::from_value(getUserSideMeasurementBufferIndex(TURNING_RATE, 0));
}

void Locomotion::setForwardVelocityAndTurningRate(unit::Velocity velocity, unit::AngularVelocity rate)
{
  thresholdForwardVelocity(velocity);
  thresholdTurningRate(rate);
  commandMovement(velocity, rate);
}

void Locomotion::stop() { setForwardVelocityAndTurningRate(unit::Velocity(), unit::AngularVelocity()); }

namespace
{
/// Leaves what is not a number.
template<class Quantity> void clamp(Quantity& value, const aux::math::Limits<Quantity>& limits)
{
  if (value < limits.lower)
    value = limits.lower;
  else if (value > limits.upper)
    value = limits.upper;
}
}

void Locomotion::thresholdForwardVelocity(unit::Velocity& velocity) const
{
  // The limits are asked for at each call, so a changed limit counts from the next command on.
  // With the default limits 6 becomes 4 and -6 becomes -4.
  clamp(velocity, aux::lockedValue(mForwardVelocityLimits));
}

void Locomotion::thresholdTurningRate(unit::AngularVelocity& rate) const
{
  clamp(rate, aux::lockedValue(mTurningRateLimits));
}

void Locomotion::commandMovement(const unit::Velocity& velocity, const unit::AngularVelocity& rate)
{
  // Has to come first: once the forward velocity is the command, a device may look for the turning
  // rate at once and would find the former one.
  storeCommand(TURNING_RATE, cv::Mat(1, 1, CV_32F, rate.value()));
  setUserSideCommandBuffer(FORWARD_VELOCITY, cv::Mat(1, 1, CV_32F, velocity.value()));
}

void Locomotion::storeCommand(Type type, const cv::Mat& values)
{
  // The cast is unchecked, so the type must be one whose data is a MatData. The pointer has to
  // outlive the locker, which still needs the lock inside the data when it is destroyed.
  const auto data = boost::static_pointer_cast<aux::MatData>(getUserSideCommandData(type));
  const QWriteLocker locker(&data->getLock());
  data->setData(values);
}
}
