#pragma once

#include "devices/DifferentialDrive.h"

namespace lirka::dev::kteam
{
/// The wheels of a K-Team robot, whose motors count pulses while they turn. Derived classes add the line to the robot:
/// a command hook for wheel speeds and a measurement hook for encoders.
class Drive : public DifferentialDrive
{
public:
  /// The pulses that the left and the right wheel have counted.
  static constexpr Type ENCODERS = 200;
  /// In pulses per second.
  static constexpr Type ENCODERS_CHANGE = 300;
  using PulseRates = std::vector<unit::Frequency>;
  using EncoderLimits = boost::intrusive_ptr<aux::math::LimitsParameter<int>>;

  explicit Drive(const ChannelPtr& channel = ChannelPtr());
  ~Drive() override { prepareComponentDestructAbsolutelyRequired(); }

  std::vector<int> getEncoders() const;
  void setEncoders(const std::vector<int>& encoders);
  /// Between which the robot counts.
  EncoderLimits getEncoderLimits() const { return mEncoderLimits; }
  /// How many pulses lie between two values of an encoder, which may have begun anew meanwhile.
  double findEncoderChange(double previous, double current) const;
  /// How far a wheel rolls for one pulse.
  unit::Length getDistancePerPulse() const;
  float getNumberOfPulsesPerRevolution() const;
  virtual void setWheelSpeedPulses(const PulseRates& wheelSpeedPulses);
  /// The robot counts on: whoever needs changes remembers the last values.
  void reset() {}

protected:
  WheelSpeeds convertPulsesToWheelSpeed(const PulseRates& wheelSpeedPulses) const;
  /// To whole pulses. Throws a CommunicationException for speeds that have none.
  PulseRates convertWheelSpeedToPulses(const WheelSpeeds& wheelSpeed) const;

private:
  cv::Mat calculateEncoderRates(const unit::Time& time, const cv::Mat& encoders) const;
  /// From the changes of the encoders that were measured last.
  WheelSpeeds getMeasuredWheelSpeed() const;
  cv::Mat calculateMovement(Type type) const;

  const boost::intrusive_ptr<aux::DoubleParameter> mPulsesPerRevolution;
  const EncoderLimits mEncoderLimits;
};
}
