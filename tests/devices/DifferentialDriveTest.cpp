/*
 * Checks how driving commands become wheel speeds and the other way round, and that a base stops
 * when it should. Drive keeps the wheel speeds that it is sent and computes its measurements from
 * them, so a command comes back as a measurement without a real device. The tests command a
 * forward velocity, a turning rate or the wheel speeds themselves and wait until the wheels have
 * been told the expected values.
 */
#include "devices/DifferentialDrive.h"

#include "tests/LogRecorder.h"
#include "tests/waitFor.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using unit::AngularVelocity;
using unit::Velocity;

namespace
{
using Speeds = std::array<float, 2>;

Velocity speed(double value) { return Velocity::from_value(value); }
AngularVelocity rate(double value) { return AngularVelocity::from_value(value); }

/// Its wheels are 0.1 m apart. It measures how it was told to drive.
class Drive : public dev::DifferentialDrive
{
public:
  Drive()
  {
    registerCommandHook(WHEEL_SPEED, [this](const cv::Mat& speeds) {
      mSpeeds = Speeds{speeds.at<float>(0), speeds.at<float>(1)};
    });
    registerMeasurementHook(FORWARD_VELOCITY, [this] { return measure().first; });
    registerMeasurementHook(TURNING_RATE, [this] { return measure().second; });
    setStepSize(unit::Time::from_value(0.001));
    // An empty configuration leaves the defaults in force, on which the distance of the wheels and
    // the limits in the tests rest.
    readConfiguration({});
  }
  ~Drive() override { prepareComponentDestructAbsolutelyRequired(); }

  using DifferentialDrive::thresholdToHardwareLimits;

  bool drivesAt(float left, float right) const
  {
    return waitFor([=] {
      // One copy serves both comparisons, so left and right belong to the same command.
      const Speeds speeds = mSpeeds;
      return std::abs(speeds[0] - left) < 1e-6 && std::abs(speeds[1] - right) < 1e-6;
    });
  }

private:
  std::pair<cv::Mat, cv::Mat> measure() const
  {
    const Speeds speeds = mSpeeds;
    Velocity velocity;
    AngularVelocity turning;
    // Wheel speeds of 0.2 and 0.4 give (0.2 + 0.4) / 2 = 0.3 m/s and (0.4 - 0.2) / 0.1 = 2 rad/s.
    convertToForwardVelocityAndTurningRate(speed(speeds[0]), speed(speeds[1]), velocity, turning);
    return {cv::Mat(1, 1, CV_32F, velocity.value()), cv::Mat(1, 1, CV_32F, turning.value())};
  }

  // The pair is exchanged as a whole, so a reader does not see the left speed of one command with
  // the right speed of another.
  std::atomic<Speeds> mSpeeds{Speeds()};
};
}

TEST(Locomotion, standsStillOnceNobodyDrivesIt)
{
  struct Base : dev::Locomotion
  {
    Base()
    {
      registerCommandHook(FORWARD_VELOCITY, [this](const cv::Mat& command) { velocity = command.at<float>(0); });
      registerCommandHook(TURNING_RATE, [this](const cv::Mat& command) { turning = command.at<float>(0); });
      applyDeviceSideCommandsAs(FORWARD_VELOCITY);
    }
    ~Base() override { prepareComponentDestructAbsolutelyRequired(); }
    // Neither brake starts a controller, so the zeros that the test waits for come from clearing
    // the command.
    bool applyBrakeSlowlyController() override { return false; }
    bool applyBrakeNowController() override { return false; }
    std::atomic<float> velocity{0}, turning{0};
  };
  const LogRecorder log;
  const auto base = boost::make_shared<Base>();
  base->start();
  for (const auto& [type, move] :
       {std::pair(Base::FORWARD_VELOCITY, &base->velocity), {Base::TURNING_RATE, &base->turning}})
  {
    base->setUserSideCommandBuffer(type, cv::Mat::ones(1, 1, CV_32F));
    // The binding is copied into a variable of the lambda, since C++17 does not let lambdas
    // capture structured bindings directly.
    EXPECT_TRUE(waitFor([&, move = move] { return *move == 1; }));
    base->clearUserSideCommand();
    EXPECT_TRUE(waitFor([&, move = move] { return *move == 0; }));
  }
}

TEST(DifferentialDrive, drivesAndTurns)
{
  const LogRecorder log;
  const auto drive = boost::make_shared<Drive>();
  drive->start();
  drive->setForwardVelocityAndTurningRate(speed(0.3), rate(2));
  // Turning at 2 rad/s adds and takes away 2 * 0.1 / 2 = 0.1 m/s at the wheels, hence 0.3 - 0.1
  // and 0.3 + 0.1.
  EXPECT_TRUE(drive->drivesAt(0.2f, 0.4f));
  EXPECT_TRUE(waitFor([&] { return std::abs(drive->getTurningRate().value() - 2) < 1e-5; }));
  drive->setForwardVelocity(speed(-7)); // It can do 4 m/s.
  // The forward velocity is cut to -4, while the turning rate of 2 rad/s stays in force and still
  // makes a difference of 0.1 m/s on either side.
  EXPECT_TRUE(drive->drivesAt(-4.1f, -3.9f));
  // Called through Locomotion, this brings the wheels to rest. The communication goes on, as the
  // commands below need it.
  static_cast<dev::Locomotion&>(*drive).stop();
  EXPECT_TRUE(drive->drivesAt(0, 0));

  const auto command = [&](dev::Component::Type type, float value) { // as architectures do
    // Another type of command may still be in force, and two types exclude each other.
    drive->clearAll();
    drive->setUserSideCommandBuffer(type, cv::Mat(1, 1, CV_32F, value));
  };
  command(Drive::TURNING_RATE, 1);
  EXPECT_TRUE(drive->drivesAt(-0.05f, 0.05f));
  command(Drive::TURNING_RATE, 30); // It can do 5 rad/s.
  // The rate is cut to 5 rad/s, which makes 5 * 0.05 = 0.25 m/s at each wheel.
  EXPECT_TRUE(drive->drivesAt(-0.25f, 0.25f));
  command(Drive::FORWARD_VELOCITY, 7);
  EXPECT_TRUE(drive->drivesAt(4, 4));
  EXPECT_TRUE(log.errors().empty());
}

TEST(DifferentialDrive, brakesThoughItsUserDrivesOn)
{
  const LogRecorder log;
  const auto drive = boost::make_shared<Drive>();
  drive->start();
  drive->setWheelSpeed({speed(0.5), speed(0.25)});
  EXPECT_TRUE(drive->drivesAt(0.5f, 0.25f));
  drive->startBrakingSlowly();
  EXPECT_EQ(drive->getWheelSpeed(), (Drive::WheelSpeeds{speed(0), speed(0)}));
  drive->setWheelSpeed({speed(0.5), speed(0.25)});
  EXPECT_TRUE(drive->drivesAt(0, 0));
  // Two steps, because the first may have begun before the new speeds were set.
  drive->waitUntilCommunicated();
  drive->waitUntilCommunicated();
  EXPECT_TRUE(drive->drivesAt(0, 0));
  // One speed for two wheels is refused.
  EXPECT_THROW(drive->setWheelSpeed({speed(1)}), aux::FailedAssertionException);
}

TEST(DifferentialDrive, knowsWhatItsWheelsCanDo)
{
  const auto drive = boost::make_shared<Drive>();
  // The pair is the lowest and the highest speed: 0.02 is raised to 0.05, and 1.5 is lowered to 1.
  drive->getHardwareSpeedLimits()->setValue({speed(0.05), speed(1)});
  Velocity left = speed(0.02), right = speed(1.5);
  drive->thresholdToHardwareLimits(left, right);
  EXPECT_EQ(left, speed(0.05));
  EXPECT_EQ(right, speed(1));
}
