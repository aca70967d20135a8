// How often the loop of a component at 1 ms makes a step more than 1 ms late, and how soon a command reaches the
// device: the first step that begins afterwards must send it. Needs an idle machine.
#include "devices/Component.h"

#include <QCoreApplication>
#include <atomic>
#include <benchmark/benchmark.h>
#include <thread>

using namespace lirka;
using namespace std::chrono_literals;

namespace
{
using Clock = std::chrono::steady_clock;
constexpr dev::Component::Type SPEED = 1;
constexpr auto STEP_SIZE = 1ms;
constexpr int COMMANDS = 1000;

// Counts the steps of its loop in the command hook and notes which one first brought a new speed.
// The loop writes the atomic members and the benchmark reads them.
class Motor : public dev::Component
{
public:
  Motor()
  {
    installCommandAndMeasurementType(SPEED, "speed");
    setCommandAndMeasurementDimensionality(SPEED, 6);
    registerCommandHook(SPEED, [this](const cv::Mat& command) { take(command.at<float>(0)); });
    registerMeasurementHook(SPEED, [] { return cv::Mat(cv::Mat::ones(6, 1, CV_32F)); });
    setStepSize(unit::Time::from_value(std::chrono::duration<double>(STEP_SIZE).count()));
  }
  // The hooks use members of this class, so the component has to be prepared while they still
  // exist.
  ~Motor() override { prepareComponentDestructAbsolutelyRequired(); }

  // The six entries are equal, so the hook need look at the first one only.
  void drive(float speed) { setUserSideCommandBuffer(SPEED, cv::Mat(6, 1, CV_32F, speed)); }

  std::atomic<int> steps{0};
  std::atomic<int> lateSteps{0};
  std::atomic<int> firstStepWithSpeed{0};
  std::atomic<float> speed{0};

private:
  void take(float newSpeed)
  {
    const Clock::time_point now = Clock::now();
    // The first step has no predecessor to compare with. After that a gap of 2.3 ms counts as late
    // and one of 1.8 ms does not.
    lateSteps += steps > 0 && now - mLastStep > 2 * STEP_SIZE;
    mLastStep = now;
    ++steps;
    // Has to be stored before the speed: the benchmark waits for the speed and then reads this
    // number.
    if (speed != newSpeed)
      firstStepWithSpeed = steps.load();
    speed = newSpeed;
  }
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override { return false; }

  Clock::time_point mLastStep;
};

void commands(benchmark::State& state)
{
  const auto motor = boost::make_shared<Motor>();
  // The speed starts at 0, so without another value first, command 0 would seem to have arrived at
  // once.
  motor->drive(-1);
  motor->start();
  int overtaken = 0;
  Clock::duration longest{}, sum{};
  for (auto _ : state)
    for (int command = 0; command < COMMANDS; ++command)
    {
      // The extra 0 to 999 microseconds spread the commands over the whole length of a step.
      std::this_thread::sleep_for(STEP_SIZE * 4 + 1us * (command % 1000));
      const Clock::time_point begin = Clock::now();
      motor->drive(command);
      const int stepsBefore = motor->steps;
      while (motor->speed != command)
        std::this_thread::yield();
      const Clock::duration duration = Clock::now() - begin;
      overtaken += motor->firstStepWithSpeed > stepsBefore + 2; // One may have been under way.
      longest = std::max(longest, duration);
      sum += duration;
    }
  state.counters["late_%"] = 100. * motor->lateSteps / motor->steps;
  state.counters["mean_ms"] = std::chrono::duration<double, std::milli>(sum).count() / COMMANDS;
  state.counters["longest_ms"] = std::chrono::duration<double, std::milli>(longest).count();
  state.counters["overtaken"] = overtaken;
}
}

// One iteration sends all the commands, and the mean is divided by their number alone.
BENCHMARK(commands)->Iterations(1)->Unit(benchmark::kSecond);

int main(int argc, char** argv)
{
  const QCoreApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
