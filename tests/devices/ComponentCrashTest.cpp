// Alone in its program, since a copy of a process that has used components lacks their threads.
#include "tests/devices/RobotFiles.h"
#include "tests/devices/SerialWheel.h"
#include "tests/waitFor.h"

#include <csignal>
#include <gtest/gtest.h>

using namespace lirka;

#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__) // which find the fault first
TEST(ComponentDeathTest, brakesWhenTheProgramHasSpoiltItsMemory)
{
  const SerialDevice device(&SerialWheel::repeat);
  const auto crash = [&] {
    const auto wheel = boost::make_shared<SerialWheel>(device);
    wheel->start();
    wheel->drive(5);
    if (!waitFor([&] { return wheel->hasSpeed(5); }))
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
  EXPECT_TRUE(waitFor([&] {
    const std::vector<std::string> commands = device.commands();
    return !commands.empty() && std::stof(commands.back()) == 0;
  }));
}
#endif

TEST(ComponentDeathTest, mayCommunicateUntilTheProcessEnds)
{
  const auto end = [] {
    static std::vector<dev::ComponentPtr> components;
    for (int i = 0; i < 50; ++i)
    {
      components.push_back(boost::make_shared<robots::Motor>());
      components.back()->startCommunication(false);
    }
    alarm(20);
    std::exit(0);
  };
  EXPECT_EXIT(end(), ::testing::ExitedWithCode(0), "");
}
