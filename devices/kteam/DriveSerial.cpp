/*
 * Drives the wheels and reads their encoders by text commands on a serial line. The constructor
 * hooks both into the base class: wheel speeds are converted to whole pulses and sent, and encoder
 * values are fetched and returned for Drive to derive speeds from. The command words are
 * parameters, read anew for each exchange.
 */
#include "devices/kteam/DriveSerial.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/ComponentDeclaration.h"
#include "devices/exceptions.h"
#include "devices/kteam/protocol.h"

namespace lirka::dev::kteam
{
namespace
{
// Casting drops fractions, so 796.0 and -796.0 become "796,-796". Pulse rates come here already
// rounded and checked to fit into an int.
std::string argumentsOf(double left, double right)
{
  return std::to_string(static_cast<int>(left)) + "," + std::to_string(static_cast<int>(right));
}
}

DriveSerial::DriveSerial(const ChannelPtr& line) : Drive(line)
{
  // The lambda calls a virtual method, so an override in a derived class is reached as well.
  registerCommandHook(WHEEL_SPEED, [this](const cv::Mat& wheelSpeed) { sendMovementCommand(wheelSpeed); });
  registerMeasurementHook(ENCODERS, [this] { return retrieveEncoders(); });
}

DriveSerial::PulseRates DriveSerial::findPulsesFor(const cv::Mat& wheelSpeed) const
try
{
  return convertWheelSpeedToPulses(
    {unit::Velocity::from_value(wheelSpeed.at<float>(0)), unit::Velocity::from_value(wheelSpeed.at<float>(1))});
}
catch (const CommunicationException&)
{
  ask(*this, aux::lockedValue(mSetSpeed), argumentsOf(0, 0)); // It would go on at the speed before.
  throw;
}

void DriveSerial::sendMovementCommand(const cv::Mat& wheelSpeed)
{
  // If this throws, the robot has been told to stand still and nothing more is sent.
  const PulseRates pulses = findPulsesFor(wheelSpeed);
  for (size_t wheel = 0; wheel < pulses.size(); ++wheel)
    if (pulses[wheel].value() == 0)
      warnIfFast(wheelSpeed.at<float>(wheel));
  ask(*this, aux::lockedValue(mSetSpeed), argumentsOf(pulses[0].value(), pulses[1].value()));
}

void DriveSerial::warnIfFast(float speed)
{
  // With 0.1 pulses per revolution and a radius of 0.02 m, one pulse is 1.26 m, so 0.1 m/s comes
  // to 0.08 pulses per second and is rounded to zero.
  constexpr float NOTICEABLE = 0.01f; // m/s, for which every robot counts many pulses
  if (std::abs(speed) < NOTICEABLE)
    return;
  std::string text = prettifyName() + " stands still at " + aux::toString(speed)
                     + " m/s, which is less than one pulse per second. Its \"wheel radius\" or \"number of pulses per "
                       "revolution\" cannot be right.";
  if (mTooFewPulses.isDue(text))
    aux::Singleton<aux::Log>::getInstance()->warning(text, "lirka::dev::kteam::DriveSerial::sendMovementCommand()");
}

cv::Mat DriveSerial::retrieveEncoders() const
{
  // Read once, so that the text sent and the length passed on belong together even if the
  // parameter changes meanwhile.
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
