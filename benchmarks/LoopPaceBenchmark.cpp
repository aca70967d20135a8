// How many steps a second a loop of empty steps makes at 1 ms, and how much of a core it takes. Needs an idle machine.
// The bare sleep, which skips missed moments as well, shows what the machine itself can do and what it takes for that:
// virtual and busy ones wake threads late, and virtual ones need many times more for it.
#include "auxiliaries/LoopedThread.h"

#include <QCoreApplication>
#include <benchmark/benchmark.h>
#include <ctime>

using namespace lirka::aux;

namespace
{
constexpr std::chrono::seconds LENGTH(5);
constexpr std::chrono::milliseconds STEP_SIZE(1);

class IdleLoop : public LoopedThread
{
public:
  explicit IdleLoop(unsigned int loopMode)
    : LoopedThread(loopMode, lirka::unit::Time::from_value(0.001), lirka::unit::Time::from_value(0.001))
  {}
  ~IdleLoop() override { stop(); }
  void step(lirka::unit::Time) override { ++steps; }

  std::atomic<int> steps{0};
};

double processorSeconds()
{
  timespec time;
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return time.tv_sec + time.tv_nsec * 1e-9;
}

template<class Function> void measure(benchmark::State& state, const std::atomic<int>& steps, const Function& wait)
{
  for (auto _ : state)
  {
    const int stepsBefore = steps;
    const double processorBefore = processorSeconds();
    const auto begin = std::chrono::steady_clock::now();
    wait();
    const double length = std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
    state.counters["steps/s"] = (steps - stepsBefore) / length;
    state.counters["core_%"] = 100 * (processorSeconds() - processorBefore) / length;
  }
}

void bareSleep(benchmark::State& state)
{
  std::atomic<int> steps{0};
  measure(state, steps, [&] {
    const auto begin = std::chrono::steady_clock::now();
    for (auto moment = begin; moment < begin + LENGTH; ++steps)
    {
      std::this_thread::sleep_until(moment);
      moment += STEP_SIZE * (1 + (std::chrono::steady_clock::now() - moment) / STEP_SIZE);
    }
  });
}

void idleLoop(benchmark::State& state, unsigned int loopMode)
{
  IdleLoop loop(loopMode);
  loop.start();
  measure(state, loop.steps, [] { std::this_thread::sleep_for(LENGTH); });
  state.counters["missed"] = loop.getNumberOfStepsMissed();
}
}

BENCHMARK(bareSleep)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(idleLoop, fixed, LoopMode::Fixed)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(idleLoop, fixedAdaptive, LoopMode::FixedAdaptive)->Iterations(1)->Unit(benchmark::kSecond);
BENCHMARK_CAPTURE(idleLoop, realDeltaT, LoopMode::RealDT)->Iterations(1)->Unit(benchmark::kSecond);

int main(int argc, char** argv)
{
  const QCoreApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
