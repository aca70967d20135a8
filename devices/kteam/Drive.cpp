/*
 * Turns the pulse counts of two wheels into rates, wheel speeds, forward velocity and turning
 * rate, and wheel speeds back into pulses per second. Encoder measurements feed the hooks from the
 * constructor: one derives the rates, the others read these from the measurement buffer and scale
 * them by the distance per pulse. Differences between counts go through findEncoderChange(), as a
 * counter may pass its end or restart.
 */
#include "devices/kteam/Drive.h"

#include "auxiliaries/lockedValue.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/exceptions.h"

namespace lirka::dev::kteam
{
using unit::Frequency;
using unit::Velocity;

Drive::Drive(const ChannelPtr& channel)
  : DifferentialDrive(channel),
    mPulsesPerRevolution(new aux::DoubleParameter(this, "number of pulses per revolution", 0.1)),
    mEncoderLimits(new aux::math::LimitsParameter<int>(this, "encoder limits", 0, {-32768, 0}, 32767, {0, 32767}))
{
  installCommandAndMeasurementType(ENCODERS, "Encoders");
  setCommandAndMeasurementDimensionality(ENCODERS, 2);
  installMeasurementType(ENCODERS_CHANGE, "Change Rate of Encoders");
  setMeasurementDimensionality(ENCODERS_CHANGE, 2);
  registerMeasurementTransformationHook(
    ENCODERS, ENCODERS_CHANGE,
    [this](const unit::Time& time, const cv::Mat& encoders) { return calculateEncoderRates(time, encoders); });
  // These hooks ignore the encoder values they are given and read the buffer of ENCODERS_CHANGE,
  // so their results are only as recent as the rates in it.
  for (const Type type : {WHEEL_SPEED, FORWARD_VELOCITY, TURNING_RATE})
    registerMeasurementTransformationHook(ENCODERS, type,
                                          [=](const unit::Time&, const cv::Mat&) { return calculateMovement(type); });
}

// Measurements

std::vector<int> Drive::getEncoders() const
{
  const cv::Mat encoders = getUserSideMeasurementBuffer(ENCODERS);
  return {static_cast<int>(encoders.at<float>(0)), static_cast<int>(encoders.at<float>(1))};
}

double Drive::findEncoderChange(double previous, double current) const
{
  const aux::math::Limits<int> limits = aux::lockedValue(mEncoderLimits);
  // Both ends count: -32768 to 32767 make 65536 values, and a change of up to 32768 is taken as it
  // is.
  const double range = limits.upper - limits.lower + 1;
  const double change = current - previous;
  if (std::abs(change) <= range / 2)
    return change;
  // No wheel turns that fast: the counter has gone on at its other end, or begun anew at zero.
  const double changeOverEnd = std::remainder(change, range);
  // With these limits, 32760 followed by -32760 is a change of -65520, whose remainder is 16
  // pulses. From 30000 to -5000 the remainder is 30536, more than an eighth of the range (8192),
  // so the counter is taken to have restarted and -5000 is the change.
  return std::abs(changeOverEnd) < range / 8 ? changeOverEnd : current;
}

cv::Mat Drive::calculateEncoderRates(const unit::Time& time, const cv::Mat& encoders) const
{
  cv::Mat rates = differentiateComponentData(time, encoders, ENCODERS);
  // This relies on the buffer still holding the values before the new ones. Rates of zero stay
  // untouched, so only the others are corrected and divided by the time.
  const cv::Mat previous = getUserSideMeasurementBuffer(ENCODERS);
  for (int wheel = 0; wheel < rates.rows; ++wheel)
    if (float& rate = rates.at<float>(wheel); rate != 0)
      rate = findEncoderChange(previous.at<float>(wheel), encoders.at<float>(wheel)) / time.value();
  return rates;
}

Drive::WheelSpeeds Drive::getMeasuredWheelSpeed() const
{
  const cv::Mat rates = getUserSideMeasurementBuffer(ENCODERS_CHANGE);
  return convertPulsesToWheelSpeed(
    {Frequency::from_value(rates.at<float>(0)), Frequency::from_value(rates.at<float>(1))});
}

cv::Mat Drive::calculateMovement(Type type) const
{
  const WheelSpeeds speeds = getMeasuredWheelSpeed();
  if (type == WHEEL_SPEED)
    return columnOf(speeds[0], speeds[1]);
  Velocity velocity;
  unit::AngularVelocity rate;
  convertToForwardVelocityAndTurningRate(speeds[0], speeds[1], velocity, rate);
  return cv::Mat(1, 1, CV_32F, type == FORWARD_VELOCITY ? velocity.value() : rate.value());
}

// Commands

void Drive::setEncoders(const std::vector<int>& encoders)
{
  LIRKA_ASSERT(encoders.size() == 2);
  setUserSideCommandBuffer(ENCODERS, cv::Mat(cv::Mat_<float>(cv::Mat(encoders))));
}

void Drive::setWheelSpeedPulses(const PulseRates& wheelSpeedPulses)
{
  setWheelSpeed(convertPulsesToWheelSpeed(wheelSpeedPulses));
}

// Pulses

float Drive::getNumberOfPulsesPerRevolution() const { return aux::lockedValue(mPulsesPerRevolution); }

unit::Length Drive::getDistancePerPulse() const
{
  // The circumference of the wheel divided by its pulses per revolution.
  return getWheelRadius() * (2 * CV_PI) / static_cast<double>(getNumberOfPulsesPerRevolution());
}

Drive::WheelSpeeds Drive::convertPulsesToWheelSpeed(const PulseRates& wheelSpeedPulses) const
{
  LIRKA_ASSERT(wheelSpeedPulses.size() == 2);
  const unit::Length distance = getDistancePerPulse();
  return {distance * wheelSpeedPulses[0], distance * wheelSpeedPulses[1]};
}

Drive::PulseRates Drive::convertWheelSpeedToPulses(const WheelSpeeds& wheelSpeed) const
{
  LIRKA_ASSERT(wheelSpeed.size() == 2);
  PulseRates pulses;
  for (const Velocity& speed : wheelSpeed)
  {
    // At a radius of 0.02 m and 1000 pulses per revolution a pulse is about 0.126 mm, so 0.1 m/s
    // gives 795.8 and is rounded to 796.
    const double rate = std::round((speed / getDistancePerPulse()).value());
    // The negated comparison also catches NaN and infinity, which a distance per pulse of zero
    // leads to. Whatever passes fits into an int.
    if (!(std::abs(rate) <= std::numeric_limits<int>::max()))
      LIRKA_THROW(CommunicationException, prettifyName() + " cannot drive at " + aux::toString(speed.value())
                                            + " m/s: this is no number of pulses per second.");
    pulses.push_back(Frequency::from_value(rate));
  }
  return pulses;
}
}
