// Alone in its program, since a copy of a process that has used components lacks their threads.
#include "processing/crashHandling.h"

#include "auxiliaries/AbandonableThread.h"
#include "auxiliaries/CallFunctionInThread.h"
#include "devices/sensors/visual/RecordingFormat.h"
#include "devices/sensors/visual/VideoWriter.h"
#include "tests/devices/SerialWheel.h"
#include "tests/waitFor.h"

#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka;

// The thread sanitizer ends copies of a process that start threads. Under that for addresses, the memory stays locked
// in a copy if another thread was using it.
#if !defined(__SANITIZE_THREAD__) && !defined(__SANITIZE_ADDRESS__)
namespace
{
/// Ends the process while its wheel turns and nobody reads any more what it writes.
void driveUntil(const std::function<void(SerialWheel&)>& end, const SerialDevice& device)
{
  const auto wheel = boost::make_shared<SerialWheel>(device);
  wheel->start();
  wheel->drive(5);
  if (!waitFor([&] { return wheel->hasSpeed(5); }))
    _exit(2);
  proc::handleCrashes();
  int pipeEnds[2];
  if (pipe(pipeEnds) != 0 || dup2(pipeEnds[1], STDOUT_FILENO) < 0 || close(pipeEnds[0]) != 0)
    _exit(3);
  end(*wheel);
  _exit(4);
}

bool isBraked(const SerialDevice& device)
{
  return waitFor([&] {
    const std::vector<std::string> commands = device.commands();
    return !commands.empty() && std::stof(commands.back()) == 0;
  });
}
}

TEST(crashHandlingDeathTest, brakesRobotsWhenTheProcessIsAskedToEnd)
{
  for (const int signal : {SIGHUP, SIGINT, SIGQUIT, SIGTERM})
  {
    const SerialDevice device(&SerialWheel::repeat);
    const auto end = [signal](SerialWheel&) { raise(signal); };
    EXPECT_EXIT(driveUntil(end, device), ::testing::KilledBySignal(signal), "");
    EXPECT_TRUE(isBraked(device)) << signal;
  }
}

namespace
{
/// Longer than any stack, which the compiler does not know.
int recurse(const volatile int& step) { return step == 0 ? 0 : recurse(step) + step; }
}

TEST(crashHandlingDeathTest, brakesRobotsHoweverItsThreadsCrash)
{
  const auto crash = [] { raise(SIGSEGV); };
  const auto overflow = [] {
    const volatile int step = 1;
    recurse(step);
  };
  const std::vector<std::function<void(SerialWheel&)>> ends = {
    [&](SerialWheel& wheel) {
      const auto hold = wheel.holdCommands(); // as a step that drives it
      crash();
    },
    [&](SerialWheel&) {
      std::thread(crash).detach();
      std::thread(crash).join();
    },
    [&](SerialWheel&) { aux::AbandonableThread().begin(overflow).wait(); },
    [&](SerialWheel&) {
      aux::CallFunctionInThread thread(overflow);
      thread.start();
      thread.wait();
    },
    [&](SerialWheel& wheel) {
      static SerialWheel* driven;
      driven = &wheel;
      proc::rescueWorkBy([] { // while an experiment begins its next trial
        driven->clearAll();
        driven->drive(5);
        driven->waitForWholeStep();
      });
      std::thread(crash).join();
    },
  };
  for (size_t i = 0; i < ends.size(); ++i)
  {
    const SerialDevice device(&SerialWheel::repeat);
    EXPECT_EXIT(driveUntil(ends[i], device), ::testing::KilledBySignal(SIGSEGV), "");
    EXPECT_TRUE(isBraked(device)) << i;
  }
}

namespace
{
void breakMemory()
{
  constexpr size_t SIZE = 5000;
  auto* const block = new char[SIZE];
  auto* const next = new char[SIZE];
  std::fill(block, next, 'x');
  delete[] block; // The memory stays locked for this thread when it ends the process here.
  delete[] next;
}

void callNothing()
{
  void (*volatile function)() = nullptr;
  function();
}
}

TEST(crashHandlingDeathTest, tellsWhoBrokeTheMemoryOrCalledNothing)
{
  const auto fail = [](void (*fault)()) {
    proc::handleCrashes();
    qputenv("HOME", "/dev/null"); // so that the report goes to the console
    fault();
  };
  EXPECT_EXIT(fail(&breakMemory), ::testing::KilledBySignal(SIGABRT), "breakMemory");
  EXPECT_EXIT(fail(&callNothing), ::testing::KilledBySignal(SIGSEGV), "\\[0\\] .*callNothing");
}
#endif

TEST(crashHandlingDeathTest, outlivesTheTerminalWhenItWasStartedSo)
{
  const auto outlive = [] {
    std::signal(SIGHUP, SIG_IGN);
    proc::handleCrashes();
    raise(SIGHUP);
    _exit(0);
  };
  EXPECT_EXIT(outlive(), ::testing::ExitedWithCode(0), "");
}

TEST(crashHandlingDeathTest, finishesVideosHoweverTheProcessEnds)
{
  using namespace dev::sensors::visual;
  const QTemporaryDir folder;
  const std::string file = folder.filePath("video.avi").toStdString();
  const auto record = [&](int signal) {
    VideoWriter writer;
    writer.open(file, RecordingFormat::RECORD_MJPG, 25, {64, 48}, true);
    for (int i = 0; i < 5; ++i)
      writer.write(cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(100)));
    proc::handleCrashes();
    qputenv("HOME", "/dev/null"); // where no report can be written, as on a full disk
    raise(signal);
  };
  for (const auto& [signal, report] : {std::pair(SIGHUP, ""), std::pair(SIGSEGV, "Backtrace contains")})
  {
    EXPECT_EXIT(record(signal), ::testing::KilledBySignal(signal), report);
    EXPECT_EQ(openVideo(file).get(cv::CAP_PROP_FRAME_COUNT), 5) << signal;
  }
}
