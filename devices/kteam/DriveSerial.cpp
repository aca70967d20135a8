#include "devices/kteam/DriveSerial.h"

#include "auxiliaries/lockedValue.h"
#include "devices/ComponentDeclaration.h"
#include "devices/kteam/protocol.h"

namespace lirka::dev::kteam
{
namespace
{
std::string argumentsOf(double left, double right)
{
  return std::to_string(static_cast<int>(left)) + "," + std::to_string(static_cast<int>(right));
}
}

DriveSerial::DriveSerial(const ChannelPtr& line) : Drive(line)
{
  registerCommandHook(WHEEL_SPEED, [this](const cv::Mat& wheelSpeed) { sendMovementCommand(wheelSpeed); });
  registerMeasurementHook(ENCODERS, [this] { return retrieveEncoders(); });
  registerNoCommandHook([this](Type) { standStill(); });
  registerNotReadyForCommandHook([this](Type) { standStill(); });
  registerStopCommunicationHook([this] { standStill(); });
}

void DriveSerial::sendMovementCommand(const cv::Mat& wheelSpeed)
{
  const PulseRates pulses = convertWheelSpeedToPulses(
    {unit::Velocity::from_value(wheelSpeed.at<float>(0)), unit::Velocity::from_value(wheelSpeed.at<float>(1))});
  mMayBeMoving = true; // also when the answer is lost
  ask(*this, aux::lockedValue(mSetSpeed), argumentsOf(pulses[0].value(), pulses[1].value()));
  mMayBeMoving = pulses[0].value() != 0 || pulses[1].value() != 0;
}

void DriveSerial::standStill()
{
  if (mMayBeMoving) // The robot goes on at the speed that it was told last.
    sendMovementCommand(columnOf({}, {}));
}

cv::Mat DriveSerial::retrieveEncoders() const
{
  const std::string command = aux::lockedValue(mGetEncoders);
  const std::vector<double> encoders = readNumbers(ask(*this, command), command.size(), 2);
  return cv::Mat_<float>({2, 1}, {static_cast<float>(encoders[0]), static_cast<float>(encoders[1])});
}

void DriveSerial::sendEncoders(const cv::Mat& encoders) const
{
  ask(*this, aux::lockedValue(mSetEncoders), argumentsOf(encoders.at<float>(0), encoders.at<float>(1)));
}

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<DriveSerial>>();
}
}
