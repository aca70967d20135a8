#pragma once

#include "devices/kteam/Drive.h"

namespace lirka::dev::kteam
{
/// The wheels of a robot on a serial line.
class DriveSerial : public Drive
{
public:
  explicit DriveSerial(const ChannelPtr& line = ChannelPtr());
  ~DriveSerial() override { prepareComponentDestructAbsolutelyRequired(); }

  /// Lets the robot count on from these two numbers.
  void sendEncoders(const cv::Mat& encoders) const;

protected:
  virtual void sendMovementCommand(const cv::Mat& wheelSpeed);

private:
  using Text = const boost::intrusive_ptr<aux::StringParameter>;

  PulseRates findPulsesFor(const cv::Mat& wheelSpeed) const;
  cv::Mat retrieveEncoders() const;
  /// For speeds that become no pulse at all.
  void warnIfFast(float speed);

  Throttle mTooFewPulses{1, 5000, std::chrono::seconds(10)};
  Text mSetSpeed = new aux::StringParameter(this, "command set speed", "D");
  Text mSetEncoders = new aux::StringParameter(this, "command set encoder", "P");
  Text mGetEncoders = new aux::StringParameter(this, "command get encoder", "Q");
};
}
