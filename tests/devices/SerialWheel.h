/*
 * Sends a component's speed round a serial line and back: the command hook writes it as text, the
 * device repeats it, and the parsed answer is what the measurement hook reports. A measured speed
 * thus proves that the command reached the device.
 */
#pragma once

#include "devices/Component.h"
#include "devices/SerialChannel.h"
#include "tests/devices/SerialDevice.h"

#include <boost/property_tree/ptree.hpp>

/// A component on a serial line, whose device repeats what it is told.
class SerialWheel : public lirka::dev::Component
{
public:
  static std::string repeat(const std::string& command) { return command + "\r\n"; }

  explicit SerialWheel(const SerialDevice& device) : Component(makeLine(device))
  {
    installCommandAndMeasurementType(SPEED, "speed");
    setCommandAndMeasurementDimensionality(SPEED, 1);
    // The text has six decimals, so 0.5 travels as "0.500000" and comes back exactly. hasSpeed()
    // compares without tolerance and needs speeds that survive this. If the exchange throws,
    // mAnswer keeps its last value.
    registerCommandHook(SPEED, [this](const cv::Mat& speed) {
      const auto line = boost::static_pointer_cast<lirka::dev::SerialChannel>(getChannel());
      mAnswer = std::stof(line->writeAndReadLocked(std::to_string(speed.at<float>(0))));
    });
    registerMeasurementHook(SPEED, [this] { return cv::Mat(1, 1, CV_32F, mAnswer); });
    setStepSize(lirka::unit::Time::from_value(0.001));
    setName("wheel");
  }
  ~SerialWheel() override { prepareComponentDestructAbsolutelyRequired(); }

  void drive(float speed) { setUserSideCommandBuffer(SPEED, cv::Mat(1, 1, CV_32F, speed)); }
  bool isDriven() const { return isCommanded(SPEED); }
  bool hasSpeed(float speed) const { return getUserSideMeasurementBufferIndex(SPEED, 0) == speed; }

private:
  static constexpr Type SPEED = 1;

  // Static, because it runs before the base class is constructed. It configures the channel but
  // does not open it.
  static lirka::dev::ChannelPtr makeLine(const SerialDevice& device)
  {
    const auto line = boost::make_shared<lirka::dev::SerialChannel>();
    lirka::aux::ConfigurationNode node;
    node.put("device path", device.getPath());
    node.put("time out", "0.02 s");
    line->readConfiguration(node);
    return line;
  }
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override
  {
    // Braking commands a speed of zero, which goes through the same hook to the device.
    startController(SPEED, [] { return cv::Mat(cv::Mat::zeros(1, 1, CV_32F)); });
    return true;
  }

  float mAnswer = 0;
};
