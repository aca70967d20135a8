/*
 * Checks how the drive turns encoder counts into speeds and how the odometry turns them into a
 * position. Robot plays the hardware: a test sets counts with count(), the drive fetches them
 * through the measurement hook, and the test then asks the drive or updates the odometry.
 * Communication has to be started before the first count().
 */
#include "devices/kteam/Odometry.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "devices/exceptions.h"
#include "tests/LogRecorder.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using dev::kteam::Drive;

namespace
{
using Encoders = std::array<int, 2>;

/// Its wheels are 0.1 m apart and roll 0.1 mm for each pulse.
class Robot : public Drive
{
public:
  Robot()
  {
    registerMeasurementHook(ENCODERS, [this] {
      if (isSilent)
        LIRKA_THROW(dev::CommunicationException, "no answer");
      const Encoders encoders = mEncoders;
      // The fraction has to be dropped: count() waits for whole numbers, so a drive that rounded
      // 10.7 to 11 would keep it waiting.
      return cv::Mat(cv::Mat_<float>({2, 1}, {encoders[0] + 0.7f, encoders[1] + 0.7f}));
    });
    setStepSize(unit::Time::from_value(0.001));
    aux::ConfigurationNode node;
    node.put("number of pulses per revolution", 200 * CV_PI);
    readConfiguration(node);
  }
  ~Robot() override { prepareComponentDestructAbsolutelyRequired(); }

  using Drive::convertWheelSpeedToPulses;

  // Returns once the drive reports exactly these counts. New ones arrive only by a measurement, so
  // isSilent has to be false.
  void count(const Encoders& encoders)
  {
    mEncoders = encoders;
    while (getEncoders() != std::vector<int>(encoders.begin(), encoders.end()))
      waitUntilCommunicated();
  }

  std::atomic<bool> isSilent{false};

private:
  std::atomic<Encoders> mEncoders{Encoders{}};
};

struct Odometry : dev::kteam::Odometry
{
  using dev::kteam::Odometry::Odometry;
  using dev::kteam::Odometry::update;

  // The tolerance bounds the sum of both offsets; the heading has its own fixed 1e-3 rad and may
  // differ by whole turns.
  bool isAt(double x, double y, double heading, double tolerance = 1e-3) const
  {
    const cv::Mat position = getTranslation().getNumbers();
    return std::abs(position.at<double>(0) - x) + std::abs(position.at<double>(1) - y) < tolerance
           && std::abs(std::remainder(getRotation().value() - heading, 2 * CV_PI)) < 1e-3;
  }
};
}

TEST(KTeamDrive, drivesInPulses)
{
  const auto robot = boost::make_shared<Robot>();
  const auto pulsesFor = [&](double speed) {
    return robot->convertWheelSpeedToPulses({unit::Velocity::from_value(speed), {}})[0].value();
  };
  EXPECT_EQ(pulsesFor(0.1), 1000);
  // These are -2.6 pulses per second; cutting off the fraction would give -2.
  EXPECT_EQ(pulsesFor(-0.00026), -3);
  EXPECT_THROW(pulsesFor(NAN), dev::CommunicationException);
  EXPECT_THROW(pulsesFor(INFINITY), dev::CommunicationException);
  robot->setWheelSpeedPulses({unit::Frequency::from_value(1000), unit::Frequency::from_value(-1000)});
  EXPECT_NEAR(robot->getWheelSpeed()[1].value(), -0.1, 1e-6);
}

TEST(KTeamDrive, measuresHowFastItDrives)
{
  const LogRecorder log;
  const auto robot = boost::make_shared<Robot>();
  robot->startCommunication(false);
  bool hasDriven = false, hasTurned = false;
  for (int pulses = 0; pulses < 20000 && !(hasDriven && hasTurned); pulses += 10)
  {
    robot->count({pulses, 2 * pulses});
    hasDriven = hasDriven || robot->getForwardVelocity().value() > 0;
    hasTurned = hasTurned || robot->getTurningRate().value() > 0;
  }
  EXPECT_TRUE(hasDriven && hasTurned);
  EXPECT_TRUE(log.errors().empty());
}

TEST(KTeamDrive, measuresNoSpeedThatItCannotHave)
{
  const auto robot = boost::make_shared<Robot>();
  const auto communicate = [&](int steps) {
    for (int i = 0; i < steps; ++i)
      robot->waitUntilCommunicated();
  };
  robot->startCommunication(false);
  robot->count({32700, 32700});
  communicate(5);
  std::atomic<double> fastest{0};
  // The direct connection runs this in the thread that emits the signal, hence the atomic. It is
  // made only after the jump from 0 to 32700.
  QObject::connect(
    robot.get(), &dev::Component::updatedUserSideMeasurementSignal, robot.get(),
    [&] { fastest = std::max(fastest.load(), std::abs(robot->getForwardVelocity().value())); }, Qt::DirectConnection);
  robot->isSilent = true;
  communicate(100);
  robot->isSilent = false;
  robot->count({32, 32}); // 100 pulses on within 0.1 s at least, since the counters begin anew at 32768
  communicate(5);
  EXPECT_GT(fastest, 0);
  // 100 pulses are 10 mm, thus 0.1 m/s over 0.1 s. Squeezed into one step of 1 ms they would look
  // like 10 m/s.
  EXPECT_LT(fastest, 0.2);
}

TEST(Odometry, followsARobotRoundACircle)
{
  constexpr int STEPS = 100, TURN = 6283, START = 32000; // The counters begin anew on the way.

  const LogRecorder log;
  const auto robot = boost::make_shared<Robot>();
  robot->startCommunication(false);
  Odometry odometry(robot);
  const auto count = [&](int left, int right) {
    robot->count({left, right});
    odometry.update();
  };
  count(10000, 10000);
  EXPECT_TRUE(odometry.isAt(0, 1, 0));
  count(START - 10000, START - 10000);
  // Taken for a counter that passed 32768, this would add 10868 pulses or 1.09 m. Counted from
  // zero it adds 0.01 m to the 2.2 m.
  count(100, 100); // It was switched off and on.
  EXPECT_TRUE(odometry.isAt(0, 2.21, 0));
  odometry.setRotation(unit::PlaneAngle::from_value(-CV_PI / 2));
  count(10100, 10100);
  EXPECT_TRUE(odometry.isAt(1, 2.21, -CV_PI / 2));
  count(START - 10000, START - 10000);
  count(START, START);
  EXPECT_TRUE(odometry.isAt(3.19, 2.21, -CV_PI / 2));
  // In all, the left wheel rolls 0.2 m and the right one 0.8283 m. Their difference over 0.1 m
  // gives 6.283 rad, one full turn; their mean over that angle gives the radius, 0.0818 m.
  for (int step = 1; step <= STEPS; ++step)
  {
    count((START + 20 * step) % 32768, (START + 20 * step + TURN * step / STEPS) % 32768);
    if (step == STEPS / 4)
    {
      EXPECT_TRUE(odometry.isAt(3.19 + 0.0818, 2.21 + 0.0818, 0, 0.01));
    }
  }
  EXPECT_TRUE(odometry.isAt(3.19, 2.21, -CV_PI / 2));
}
