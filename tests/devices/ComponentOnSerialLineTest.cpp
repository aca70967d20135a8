// A component and a device that fails in the ways in which devices do.
#include "devices/Component.h"
#include "devices/SerialChannel.h"
#include "tests/LogRecorder.h"
#include "tests/devices/SerialDevice.h"

#include <boost/property_tree/ptree.hpp>
#include <csignal>
#include <gtest/gtest.h>

using namespace lirka;
using namespace std::chrono_literals;

namespace
{
constexpr dev::Component::Type SPEED = 1;

bool waitFor(const std::function<bool()>& condition)
{
  const auto end = std::chrono::steady_clock::now() + 20s;
  while (!condition() && std::chrono::steady_clock::now() < end)
    std::this_thread::sleep_for(1ms);
  return condition();
}

dev::ChannelPtr makeLine(const SerialDevice& device)
{
  const auto line = boost::make_shared<dev::SerialChannel>();
  aux::ConfigurationNode node;
  node.put("device path", device.getPath());
  node.put("time out", "0.02 s");
  line->readConfiguration(node);
  return line;
}

/// Sends its speed as a text, which the device repeats.
class Wheel : public dev::Component
{
public:
  explicit Wheel(const SerialDevice& device) : Component(makeLine(device))
  {
    installCommandAndMeasurementType(SPEED, "speed");
    setCommandAndMeasurementDimensionality(SPEED, 1);
    registerCommandHook(SPEED, [this](const cv::Mat& speed) {
      mAnswer = std::stof(boost::static_pointer_cast<dev::SerialChannel>(getChannel())
                            ->writeAndReadLocked(std::to_string(speed.at<float>(0))));
    });
    registerMeasurementHook(SPEED, [this] { return cv::Mat(1, 1, CV_32F, mAnswer); });
    setStepSize(unit::Time::from_value(0.001));
    setName("wheel");
  }
  ~Wheel() override { prepareComponentDestructAbsolutelyRequired(); }

  void drive(float speed) { setUserSideCommandBuffer(SPEED, cv::Mat(1, 1, CV_32F, speed)); }
  float measured() const { return getUserSideMeasurementBufferIndex(SPEED, 0); }

private:
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override
  {
    startController(SPEED, [] { return cv::Mat(cv::Mat::zeros(1, 1, CV_32F)); });
    return true;
  }

  float mAnswer = 0;
};

std::string repeat(const std::string& command) { return command + "\r\n"; }
}

TEST(ComponentOnSerialLine, goesOnWhateverItsDeviceAnswers)
{
  const LogRecorder log;
  const std::function<std::string(const std::string&)> answers[]{
    &repeat,
    [](const std::string&) { return ""; },
    [](const std::string& command) { return command.substr(0, 2); },
    [](const std::string& command) { return repeat(command) + repeat("7"); },
    [](const std::string&) { return "unknown command\r\n"; },
    [](const std::string& command) {
      std::this_thread::sleep_for(30ms); // more than the time out
      return repeat(command);
    }};
  std::atomic<int> kind{0};
  SerialDevice faulty([&](const std::string& command) { return answers[kind](command); });
  const SerialDevice faultless(&repeat);
  const auto wheel = boost::make_shared<Wheel>(faulty), other = boost::make_shared<Wheel>(faultless);
  wheel->start();
  other->start();
  wheel->drive(10);
  for (int fault = 1; fault < 6; ++fault)
  {
    const size_t before = faulty.commands().size();
    kind = fault;
    ASSERT_TRUE(waitFor([&] { return faulty.commands().size() > before + 3; }));
    kind = 0;
    wheel->drive(fault);
    ASSERT_TRUE(waitFor([&] { return wheel->measured() == fault; })) << fault;
    for (int step = 0; step < 5; ++step)
    {
      wheel->waitUntilCommunicated();
      EXPECT_EQ(wheel->measured(), fault);
    }
  }
  faulty.disappear();
  EXPECT_TRUE(waitFor([&] {
    const std::vector<std::string> errors = wheel->getLastCommandCommunicationErrors();
    return !errors.empty() && errors.back().find("Error during writing") != std::string::npos;
  }));
  other->drive(3);
  EXPECT_TRUE(waitFor([&] { return other->measured() == 3; }));
  dev::Component::startBrakingAllComponentsNow();
  EXPECT_TRUE(waitFor([&] { return other->measured() == 0; }));
}

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // which find the fault first
TEST(ComponentDeathTest, brakesWhenTheProgramHasSpoiltItsMemory)
{
  const SerialDevice device(&repeat);
  const auto crash = [&] {
    const auto wheel = boost::make_shared<Wheel>(device);
    wheel->start();
    wheel->drive(5);
    if (!waitFor([&] { return wheel->measured() == 5; }))
      _exit(2);
    std::signal(SIGABRT, [](int) {
      dev::Component::handleCrash();
      _exit(0);
    });
    alarm(10);
    flockfile(stdout);
    const volatile size_t size = 2000; // unknown to the compiler, which would refuse what follows
    auto* const spoilt = static_cast<char*>(malloc(size));
    memset(spoilt, 1, size + 1000);
    for (int i = 0; i < 1000 && malloc(100000); ++i) // ends the process while it holds the lock of the memory
      ;
    _exit(3);
  };
  EXPECT_EXIT(crash(), ::testing::ExitedWithCode(0), "");
  ASSERT_FALSE(device.commands().empty());
  EXPECT_EQ(std::stof(device.commands().back()), 0);
}
#endif
