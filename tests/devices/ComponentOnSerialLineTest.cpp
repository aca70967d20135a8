// A component and a device that fails in the ways in which devices do.
#include "devices/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/devices/SerialWheel.h"
#include "tests/waitFor.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace std::chrono_literals;

TEST(ComponentOnSerialLine, goesOnWhateverItsDeviceAnswers)
{
  const LogRecorder log;
  const std::function<std::string(const std::string&)> answers[]{
    &SerialWheel::repeat,
    [](const std::string&) { return ""; },
    [](const std::string& command) { return command.substr(0, 2); },
    [](const std::string& command) { return SerialWheel::repeat(command) + SerialWheel::repeat("7"); },
    [](const std::string&) { return "unknown command\r\n"; },
    [](const std::string& command) {
      std::this_thread::sleep_for(30ms); // more than the time out
      return SerialWheel::repeat(command);
    }};
  // Selects the current answer; it is atomic because the device's answers are computed while this
  // test changes it. Index 0 is the correct answer, 1 to 5 are the faults.
  std::atomic<int> kind{0};
  SerialDevice faulty([&](const std::string& command) { return answers[kind](command); });
  const SerialDevice faultless(&SerialWheel::repeat);
  const auto wheel = boost::make_shared<SerialWheel>(faulty), other = boost::make_shared<SerialWheel>(faultless);
  wheel->start();
  other->start();
  wheel->drive(10);
  for (int fault = 1; fault < 6; ++fault)
  {
    const size_t before = faulty.commands().size();
    kind = fault;
    // Waits for several further commands, so that the fault has really been met before it is taken
    // away.
    ASSERT_TRUE(waitFor([&] { return faulty.commands().size() > before + 3; }));
    kind = 0;
    // Each round asks for a new speed, so the one reached in the round before cannot satisfy the
    // check.
    wheel->drive(fault);
    ASSERT_TRUE(waitFor([&] { return wheel->hasSpeed(fault); })) << fault;
    // A belated or surplus answer left on the line could still be taken for the reply to a later
    // command, so the speed must hold for some more cycles.
    for (int step = 0; step < 5; ++step)
    {
      wheel->waitUntilCommunicated();
      EXPECT_TRUE(wheel->hasSpeed(fault));
    }
  }
  const std::vector<std::string> reports = log.errors();
  // Several commands in a row remain unanswered, yet the time out may be reported only once.
  EXPECT_EQ(1, std::count(reports.begin(), reports.end(),
                          "Communication with wheel failed: Timeout expired on receiving data on the serial channel."));
  faulty.disappear();
  EXPECT_TRUE(waitFor([&] {
    const std::vector<std::string> errors = wheel->getLastCommandCommunicationErrors();
    return !errors.empty() && errors.back().find("Error during writing") != std::string::npos;
  }));
  // The loss of one device must not hold up the component on the other line.
  other->drive(3);
  EXPECT_TRUE(waitFor([&] { return other->hasSpeed(3); }));
  EXPECT_TRUE(waitFor([&] { return !wheel->isAnswering(); }));
  EXPECT_TRUE(other->isAnswering());
  // This speed is requested while the device is away and must take effect after its return.
  wheel->drive(8);
  faulty.appear();
  EXPECT_TRUE(waitFor([&] { return wheel->hasSpeed(8); }));
  EXPECT_TRUE(wheel->isAnswering());
  // The call is static and reaches the running components without being given them, so the other
  // wheel stops too.
  dev::Component::startBrakingAllComponentsNow();
  EXPECT_TRUE(waitFor([&] { return other->hasSpeed(0); }));
}

TEST(ComponentOnSerialLine, forgetsWhatItWasToldBeforeItsDeviceWasAway)
{
  const LogRecorder log;
  SerialDevice device(&SerialWheel::repeat);
  const auto wheel = boost::make_shared<SerialWheel>(device);
  wheel->start();
  wheel->drive(10);
  EXPECT_TRUE(waitFor([&] { return wheel->hasSpeed(10); }));
  device.disappear();
  EXPECT_TRUE(waitFor([&] { return !wheel->isDriven(); }));
  // Taken while the device is away, this count is the index of the first command it receives after
  // its return.
  const size_t before = device.commands().size();
  device.appear();
  EXPECT_TRUE(waitFor([&] {
    // Repeated in each attempt, because a request made before the connection is restored may be
    // dropped.
    wheel->drive(3); // as an architecture that runs on
    return wheel->hasSpeed(3);
  }));
  const std::vector<std::string> commands = device.commands();
  // The first command must already be the new speed 3; a 10 here would mean that the wheel had
  // started again on an outdated request.
  EXPECT_EQ(commands.at(before), std::to_string(3.f));
}

TEST(ComponentOnSerialLine, doesNotPretendToBeConnectedWithoutALine)
{
  const LogRecorder log;
  SerialDevice device(&SerialWheel::repeat);
  const auto wheel = boost::make_shared<SerialWheel>(device);
  // The line vanishes before communication starts, so the start itself must throw and leave the
  // component not communicating.
  device.disappear();
  EXPECT_THROW(wheel->startCommunication(false), dev::CommunicationException);
  EXPECT_FALSE(wheel->isCommunicating());
  EXPECT_FALSE(wheel->getChannel()->getParameter("device path")->isConstant()); // Users may have to correct it.
}
