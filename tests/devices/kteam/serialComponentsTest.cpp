/*
 * Runs the serial components against a simulated device and checks the text they send and how they
 * take the answers. The fixture opens a channel to the device, make() puts a component on it,
 * willAnswer() sets the one text that is returned to whatever is asked next, and the commands the
 * device has recorded tell what was sent. Components that were started talk from a thread of their
 * own, so those tests poll with waitFor() instead of looking once. The test on a shared line
 * builds its own device, which answers by command.
 */
#include "auxiliaries/MatData.h"
#include "devices/ComponentDeclaration.h"
#include "devices/Sensor.h"
#include "devices/exceptions.h"
#include "devices/kteam/DriveSerial.h"
#include "devices/kteam/Led.h"
#include "devices/kteam/SerialChannel.h"
#include "devices/kteam/khepera/Arm.h"
#include "devices/kteam/khepera/Gripper.h"
#include "devices/kteam/protocol.h"
#include "tests/LogRecorder.h"
#include "tests/devices/SerialDevice.h"
#include "tests/waitFor.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka;
using Commands = std::vector<std::string>;

namespace
{
/// A robot on a line, which says what the test wants after it has greeted.
class SerialRobot : public ::testing::Test
{
protected:
  void SetUp() override
  {
    aux::ConfigurationNode node;
    node.put("device path", device.getPath());
    line->readConfiguration(node);
    line->open();
  }

  // The type has to name a class derived from C, otherwise the cast yields null.
  template<class C> boost::shared_ptr<C> make(const std::string& type)
  {
    const auto component =
      boost::dynamic_pointer_cast<C>(aux::Singleton<dev::ComponentFactory>::getInstance()->allocate(type));
    component->setChannel(line);
    return component;
  }
  void willAnswer(const std::string& text)
  {
    const std::lock_guard<std::mutex> guard(mutex);
    answer = text;
  }
  // There is always a last command, because opening the line in SetUp() has already sent the
  // greeting.
  std::string lastCommand() const { return device.commands().back(); }

  // The mutex and the answer stand before the device, whose callback uses them, so they are made
  // earlier and destroyed later than it.
  std::mutex mutex;
  std::string answer = "d";
  SerialDevice device{[this](const std::string&) {
    const std::lock_guard<std::mutex> guard(mutex);
    return answer + "\r\n";
  }};
  const dev::kteam::SerialChannelPtr line = boost::make_shared<dev::kteam::SerialChannel>();
};
}

TEST_F(SerialRobot, isGreetedWhenTheLineIsOpened)
{
  EXPECT_EQ(Commands{"D,0,0"}, device.commands());
  int answers = 0;
  // Neither an error text nor a wrong letter counts as a greeting; the channel asks again until
  // the third answer, "d". A fourth question would make at() throw.
  SerialDevice slow([&](const std::string&) {
    return Commands{"Command not found\r\n", "z\r\n", "d\r\n"}.at(answers++);
  });
  aux::ConfigurationNode node;
  node.put("device path", slow.getPath());
  dev::kteam::SerialChannel other;
  other.readConfiguration(node);
  other.open();
  EXPECT_TRUE(other.isOpen());
  EXPECT_EQ(3u, slow.commands().size());
}

TEST_F(SerialRobot, tellsWhatItsSensorsMeasure)
{
  const auto acceleration = make<dev::Sensor>("lirka.dev.kteam.epuck.AccelerationSensorSerial");
  // The sensor takes the first three values and ignores the surplus 7. Too few values, another
  // letter, a capital letter or text in place of a number are errors, as the loop below shows.
  willAnswer("a,1.5,-2,9.81,7");
  EXPECT_EQ(0, cv::norm(acceleration->getData(), cv::Mat_<float>({1, 3}, {1.5f, -2, 9.81f})));
  for (const std::string wrong : {"a,1,2", "b,1,2,3", "a,1,x,3", "A,1,2,3"})
  {
    willAnswer(wrong);
    EXPECT_THROW(acceleration->getData(), dev::SerialCommunicationException) << wrong;
  }

  const auto infrared = make<dev::Sensor>("lirka.dev.kteam.InfraredSensorSerial");
  willAnswer("n,10,20,30,40,50,60,70,80");
  infrared->start();
  // The infinity norm is the largest absolute value, here that of the last sensor, so 80 shows
  // that the whole answer was read.
  EXPECT_TRUE(waitFor([&] { return cv::norm(infrared->getData(), cv::NORM_INF) == 80; }));
  willAnswer("n,1,2"); // One garbled answer ends nothing.
  EXPECT_TRUE(waitFor([&] { return !infrared->getLastMeasurementCommunicationErrors().empty(); }));
  willAnswer("n,1,2,3,4,5,6,7,8");
  EXPECT_TRUE(waitFor([&] { return cv::norm(infrared->getData(), cv::NORM_INF) == 8; }));
}

TEST_F(SerialRobot, drivesAndBrakes)
{
  const auto drive = make<dev::kteam::DriveSerial>("lirka.dev.kteam.DriveSerial");
  aux::ConfigurationNode node;
  node.put("wheel radius", "0.02 m");
  node.put("number of pulses per revolution", 1000);
  drive->readConfiguration(node);
  willAnswer("p");
  drive->sendEncoders(cv::Mat_<float>({2, 1}, {0, -7}));
  EXPECT_EQ("P,0,-7", lastCommand());

  willAnswer("q,1200,-35"); // It is no answer to commands of speeds, which keeps no encoder from being read.
  drive->start();
  // Looks at the last two commands, because speeds and questions for the encoders share the line
  // and either may be the latest. The minimum keeps the range valid while fewer have been sent.
  const auto hasSent = [&](const std::string& command) {
    return waitFor([&] {
      const Commands sent = device.commands();
      return std::find(sent.end() - std::min<size_t>(sent.size(), 2), sent.end(), command) != sent.end();
    });
  };
  const auto speed = [](double value) { return unit::Velocity::from_value(value); };
  drive->setWheelSpeed({speed(0.1), speed(-0.1)});
  // One revolution is 2 * pi * 0.02 m = 0.1257 m, so 0.1 m/s are 0.7958 revolutions or 795.8
  // pulses per second, rounded to 796.
  EXPECT_TRUE(hasSent("D,796,-796"));
  EXPECT_TRUE(waitFor([&] { return drive->getEncoders() == std::vector<int>{1200, -35}; }));
  drive->startBrakingNow();
  // The brake has to outlast new speeds: this one must not set the wheels going again.
  drive->setWheelSpeed({speed(0.1), speed(-0.1)});
  EXPECT_TRUE(hasSent("D,0,0"));
}

TEST_F(SerialRobot, standsStillAtASpeedThatIsNone)
{
  struct Drive : dev::kteam::DriveSerial
  {
    using DriveSerial::DriveSerial;
    using DriveSerial::sendMovementCommand;
  };
  Drive drive(line);
  drive.sendMovementCommand(cv::Mat_<float>({2, 1}, {1, 1}));
  // The greeting was "D,0,0" too. Unless another command came in between, the last check would
  // hold even if no stop had been sent.
  EXPECT_NE("D,0,0", lastCommand());
  // The stop has to go out before the exception leaves, so that the robot doesn't keep its former
  // speed.
  EXPECT_THROW(drive.sendMovementCommand(cv::Mat_<float>({2, 1}, {INFINITY, 1})), dev::CommunicationException);
  EXPECT_EQ("D,0,0", lastCommand());
}

TEST_F(SerialRobot, tellsWhyItDoesNotDrive)
{
  const LogRecorder log;
  const auto drive = make<dev::kteam::DriveSerial>("lirka.dev.kteam.DriveSerial"); // without its pulses
  drive->setName("drive");
  drive->start();
  drive->setWheelSpeed({unit::Velocity::from_value(0.05), {}});
  EXPECT_TRUE(waitFor([&] { return !log.warnings().empty(); }));
  EXPECT_EQ(log.warnings().front(),
            "drive stands still at 0.05 m/s, which is less than one pulse per second. Its \"wheel radius\" or \"number "
            "of pulses per revolution\" cannot be right.");
}

TEST_F(SerialRobot, standsStillWhenNobodyDrivesIt)
{
  const LogRecorder log;
  const auto drive = make<dev::kteam::DriveSerial>("lirka.dev.kteam.DriveSerial");
  // Searches backwards past the questions for the encoders. The greeting guarantees that there is
  // a "D" to find.
  const auto lastSpeed = [&] {
    const Commands sent = device.commands();
    return *std::find_if(sent.rbegin(), sent.rend(), [](const std::string& command) { return command[0] == 'D'; });
  };
  // The map runs these in alphabetical order, beginning with "others take over". Each round has to
  // get the drive going again from the state the previous one left, suppressed or disconnected.
  const auto letGo = std::map<std::string, std::function<void()>>{
    {"the architecture stops", [&] { drive->clearUserSideCommand(); }},
    {"others take over", [&] { drive->setSuppressUserSideInteraction(true); }},
    {"the drive is disconnected", [&] { drive->stopCommunication(); }},
    {"the drive is disconnected just after its cable was plugged in again", [&] {
       device.disappear();
       device.appear();
       drive->stopCommunication();
     }}};
  for (const auto& [event, happens] : letGo)
  {
    drive->start();
    drive->setWheelSpeedPulses({unit::Frequency::from_value(100), unit::Frequency::from_value(100)});
    // Without seeing the drive move first, the check below could be met by an old "D,0,0".
    ASSERT_TRUE(waitFor([&] { return lastSpeed() == "D,100,100"; })) << event;
    happens();
    EXPECT_TRUE(waitFor([&] { return lastSpeed() == "D,0,0"; })) << event;
  }
}

TEST(DriveOnASharedLine, knowsHowFastItDrivesWhileOthersAreAnsweredLate)
{
  constexpr double PULSES_PER_SECOND = 5000;

  const LogRecorder log;
  const auto start = std::chrono::steady_clock::now();
  int questionsOfOthers = 0;
  const SerialDevice device([&](const std::string& command) -> std::string {
    // Every third question of the other sensor holds up the line for 20 ms, in which the wheels
    // count 100 pulses. The drive's own question waits behind it, so its measurements come at
    // uneven intervals.
    if (command == "N" && ++questionsOfOthers % 3 == 0)
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
    const int pulses = PULSES_PER_SECOND * time.count();
    return command == "N"   ? "n,1,2,3,4,5,6,7,8\r\n"
           : command == "Q" ? "q," + std::to_string(pulses) + ",0\r\n"
                            : "d\r\n";
  });
  aux::ConfigurationNode node;
  node.put("device path", device.getPath());
  const auto line = boost::make_shared<dev::kteam::SerialChannel>();
  line->readConfiguration(node);
  std::mutex mutex;
  std::vector<double> errors; // of the drive's thread, which ends with the drive
  const auto drive = boost::make_shared<dev::kteam::DriveSerial>(line);
  const auto other =
    aux::Singleton<dev::ComponentFactory>::getInstance()->allocate("lirka.dev.kteam.InfraredSensorSerial");
  other->setChannel(line);

  const auto rates =
    boost::static_pointer_cast<aux::MatData>(drive->getMeasurementData(dev::kteam::Drive::ENCODERS_CHANGE));
  QObject::connect(drive.get(), &dev::Component::updatedUserSideMeasurementSignal, [&] {
    const std::lock_guard lock(mutex);
    // The relative error: 5500 pulses per second, for instance, give 0.1.
    errors.push_back(std::abs(rates->getData().at<float>(0) / PULSES_PER_SECOND - 1));
  });
  drive->start();
  other->start();
  ASSERT_TRUE(waitFor([&] {
    const std::lock_guard lock(mutex);
    return errors.size() >= 40;
  }));
  // Declared last and so released first, before the drive is destroyed, whose thread may be
  // waiting for this mutex.
  const std::lock_guard lock(mutex);
  std::sort(errors.begin(), errors.end());
  // The median lets single measurements be far off, as long as half of them stay within 20 %.
  EXPECT_LT(errors[errors.size() / 2], 0.2);
}

TEST_F(SerialRobot, switchesItsLamps)
{
  const auto lamps = make<dev::kteam::Led>("lirka.dev.kteam.LedSerial");
  willAnswer("l");
  lamps->setState(7, true);
  EXPECT_EQ("L,7,1", lastCommand());
  lamps->setState(0, false);
  EXPECT_EQ("L,0,0", lastCommand());
  // Without a channel the lamps have to report an error instead of dropping the command.
  lamps->setChannel(dev::ChannelPtr());
  EXPECT_THROW(lamps->setState(0, true), dev::SerialCommunicationException);
}

TEST_F(SerialRobot, movesItsArmWithinItsLimits)
{
  const auto arm = make<dev::kteam::khepera::Arm>("lirka.dev.kteam.khepera.ArmSerial");
  willAnswer("t,1,h,220");
  EXPECT_EQ(220u, arm->getArmPosition());
  willAnswer("t,1,h,");
  EXPECT_THROW(arm->getArmPosition(), dev::SerialCommunicationException);
  willAnswer("t,1,e");
  arm->start();
  // The angle goes out in whole degrees between 190 and 249. 3.85 rad are 220.6 degrees and become
  // 220, and 3.8397 rad are 219.999 and become 219, yet 248 degrees must survive the way through a
  // float in radians. -1 and 9 rad end at the limits.
  for (const auto& [angle, command] :
       std::map<float, std::string>{{-1.f, "T,1,E,190"},
                                    {3.85f, "T,1,E,220"},
                                    {3.8397f, "T,1,E,219"},
                                    {static_cast<float>(248 / 180. * CV_PI), "T,1,E,248"},
                                    {9, "T,1,E,249"}})
  {
    arm->setUserSideCommandBuffer(dev::kteam::khepera::Arm::POSITION, cv::Mat(1, 1, CV_32F, angle));
    // The command is captured by a copy of its own, since C++17 lambdas cannot capture structured
    // bindings.
    EXPECT_TRUE(waitFor([&, expected = command] {
      const Commands sent = device.commands();
      return std::find(sent.end() - std::min<size_t>(sent.size(), 2), sent.end(), expected) != sent.end();
    }))
      << angle;
  }
  const size_t before = device.commands().size();
  arm->setUserSideCommandBuffer(dev::kteam::khepera::Arm::POSITION, cv::Mat(1, 1, CV_32F, NAN));
  // More than ten further commands show that the arm's thread goes on after the NaN, which must
  // not be taken for the lower limit and move the arm to 190.
  EXPECT_TRUE(waitFor([&] { return device.commands().size() > before + 10; }));
  const Commands sent = device.commands();
  EXPECT_EQ(std::count(sent.begin() + before, sent.end(), "T,1,E,190"), 0);
}

TEST_F(SerialRobot, opensAndClosesItsGripper)
{
  const auto gripper = make<dev::kteam::khepera::Gripper>("lirka.dev.kteam.khepera.GripperSerial");
  // Each answer is set before the call that reads it, as the device returns the same text whatever
  // it is asked.
  willAnswer("t,1,d");
  gripper->openGripper();
  EXPECT_EQ("T,1,D,0", lastCommand());
  gripper->closeGripper();
  EXPECT_EQ("T,1,D,1", lastCommand());
  willAnswer("t,1,f,812");
  EXPECT_EQ(812u, gripper->getGripperResistivity());
  willAnswer("t,1,g,37");
  EXPECT_EQ(37u, gripper->getGripperOpticalSensor());
  willAnswer("t,1,h,255");
  EXPECT_EQ(255u, gripper->getGripperPosition());
}
