/*
 * Converts between the movement of a two-wheeled base and the speeds of its wheels. Forward
 * velocity, turning rate or both run through wheelSpeedsFor(), whose result columnOf() packs as
 * one 2 x 1 command of type WHEEL_SPEED, left wheel first. The two transformation hooks and
 * commandMovement() share that path, so a change in convertToWheelSpeed() reaches them all. The
 * wheel distance is read from its parameter at each conversion and not kept.
 */
#include "devices/DifferentialDrive.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"

namespace lirka::dev
{
using unit::AngularVelocity;
using unit::Length;
using unit::Velocity;

cv::Mat DifferentialDrive::columnOf(const Velocity& left, const Velocity& right)
{
  return cv::Mat_<float>({2, 1}, {static_cast<float>(left.value()), static_cast<float>(right.value())});
}

DifferentialDrive::DifferentialDrive(const ChannelPtr& channel)
  : Locomotion(channel),
    mWheelDistance(new aux::LengthParameter(this, "wheel distance", Length::from_value(0.1), Length::from_value(0),
                                            Length::from_value(1))),
    mWheelRadius(new aux::LengthParameter(this, "wheel radius", Length::from_value(0.01), Length::from_value(0),
                                          Length::from_value(1))),
    mHardwareSpeedLimits(new aux::math::LimitsParameter<Velocity>(
      this, "hardware speed limits", Velocity::from_value(0.1), {Velocity::from_value(0), Velocity::from_value(0.2)},
      Velocity::from_value(0.1), {Velocity::from_value(0.2), Velocity::from_value(2)}))
{
  constexpr auto SUBSET = "differential drive interface";

  installCommandAndMeasurementType(WHEEL_SPEED, "Wheel Speed");
  setCommandAndMeasurementDimensionality(WHEEL_SPEED, 2);
  standStillByZerosOf({WHEEL_SPEED, FORWARD_VELOCITY, TURNING_RATE});
  defineUserSelectableCommandTypeSubset(SUBSET);
  addCommandTypeToUserSelectableCommandTypeSubset(SUBSET, WHEEL_SPEED);
  // A forward velocity alone means no turning: the empty rate is zero, so both wheels get the same
  // speed. The threshold has to act before the conversion, while there is still one value to
  // limit.
  registerCommandTransformationHook(FORWARD_VELOCITY, WHEEL_SPEED, [this](const unit::Time&, const cv::Mat& command) {
    auto velocity = Velocity::from_value(command.at<float>(0));
    thresholdForwardVelocity(velocity);
    return wheelSpeedsFor(velocity, {});
  });
  // Without a forward velocity the wheels run against each other. With 0.1 m between them, 2 rad/s
  // gives -0.1 m/s on the left and 0.1 m/s on the right.
  registerCommandTransformationHook(TURNING_RATE, WHEEL_SPEED, [this](const unit::Time&, const cv::Mat& command) {
    auto rate = AngularVelocity::from_value(command.at<float>(0));
    thresholdTurningRate(rate);
    return wheelSpeedsFor({}, rate);
  });
}

void DifferentialDrive::setWheelSpeed(const WheelSpeeds& wheelSpeed)
{
  LIRKA_ASSERT(wheelSpeed.size() == 2);
  setUserSideCommandBuffer(WHEEL_SPEED, columnOf(wheelSpeed[0], wheelSpeed[1]));
}

DifferentialDrive::WheelSpeeds DifferentialDrive::getWheelSpeed() const
{
  const auto data = boost::static_pointer_cast<const aux::MatData>(getUserSideCommandData(WHEEL_SPEED));
  // Held until both speeds are copied into the result, so that they belong to the same command.
  const QReadLocker locker(&data->getLock());
  const cv::Mat& speeds = data->getData();
  return {Velocity::from_value(speeds.at<float>(0)), Velocity::from_value(speeds.at<float>(1))};
}

Length DifferentialDrive::getWheelDistance() const { return aux::lockedValue(mWheelDistance); }

Length DifferentialDrive::getWheelRadius() const { return aux::lockedValue(mWheelRadius); }

// Conversions

void DifferentialDrive::convertToForwardVelocityAndTurningRate(const Velocity& left, const Velocity& right,
                                                               Velocity& forwardVelocity,
                                                               AngularVelocity& turningRate) const
{
  forwardVelocity = (left + right) * 0.5;
  turningRate = (right - left) / getWheelDistance() * unit::DEFAULT_PLANE_ANGLE_UNIT;
}

void DifferentialDrive::convertToWheelSpeed(const Velocity& forwardVelocity, const AngularVelocity& turningRate,
                                            Velocity& left, Velocity& right) const
{
  // Half of what the wheels differ by. Dividing by the angle unit leaves a plain velocity: 0.1 m
  // at 1 rad/s gives 0.05 m/s, so 0.5 m/s forward becomes 0.45 left and 0.55 right.
  const Velocity difference = getWheelDistance() * turningRate / (2. * unit::DEFAULT_PLANE_ANGLE_UNIT);
  left = forwardVelocity - difference;
  right = forwardVelocity + difference;
}

cv::Mat DifferentialDrive::wheelSpeedsFor(const Velocity& velocity, const AngularVelocity& rate) const
{
  Velocity left, right;
  convertToWheelSpeed(velocity, rate, left, right);
  return columnOf(left, right);
}

void DifferentialDrive::commandMovement(const Velocity& velocity, const AngularVelocity& rate)
{
  setUserSideCommandBuffer(WHEEL_SPEED, wheelSpeedsFor(velocity, rate));
}

void DifferentialDrive::thresholdToHardwareLimits(Velocity& left, Velocity& right) const
{
  // Read once, so that both wheels are held to the same pair. With limits of 0.1 and 0.5, a speed
  // of 0 becomes 0.1, 0.3 stays and 0.8 becomes 0.5.
  const aux::math::Limits<Velocity> limits = aux::lockedValue(mHardwareSpeedLimits);
  for (Velocity* speed : {&left, &right})
    if (limits.lower > *speed)
      *speed = limits.lower;
    else if (*speed > limits.upper)
      *speed = limits.upper;
}

bool DifferentialDrive::applyBrakeNowController()
{
  // Empty velocities are zero. The controller keeps its own handle on this matrix, which outlives
  // the call.
  const cv::Mat standstill = columnOf({}, {});
  startController(WHEEL_SPEED, [standstill] { return standstill; }); // until somebody takes over
  storeCommand(WHEEL_SPEED, standstill);
  return true;
}
}
