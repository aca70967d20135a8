// Steps read their parameters for every value that they compute, so reading one should cost nanoseconds.
#include "auxiliaries/Configurable.h"
#include "auxiliaries/NumericParameter.h"

#include <benchmark/benchmark.h>
#include <boost/make_shared.hpp>
#include <chrono>

using namespace lirka::aux;

namespace
{
// Declared before gain, which is built from its raw pointer: objects at namespace scope in one
// file are initialized from top to bottom.
const auto owner = boost::make_shared<Configurable>();
const boost::intrusive_ptr<DoubleParameter> gain(new DoubleParameter(owner.get(), "gain", 0.1));

void readValue(benchmark::State& state)
{
  for (auto _ : state)
    benchmark::DoNotOptimize(gain->getValue());
}

void readValueUnderItsLock(benchmark::State& state)
{
  for (auto _ : state)
  {
    // The locker is made and destroyed in each pass, so the time holds one acquire and one release
    // besides the read. The difference to readValue is the price of the lock.
    const Parameter::ReadLocker locker(gain.get());
    benchmark::DoNotOptimize(gain->getValue());
  }
}

void lockAllParametersOfAStep(benchmark::State& state)
{
  const auto step = boost::make_shared<Configurable>();
  for (int i = 0; i < 10; ++i)
    new DoubleParameter(step.get(), "gain " + std::to_string(i), 0.1);
  for (auto _ : state)
  {
    step->lockParameters(LOCK_TYPE_READ);
    step->unlockParameters(LOCK_TYPE_READ);
  }
}

/// As while somebody edits another part of the architecture.
void lockAllWhileAnotherStepChanges(benchmark::State& state)
{
  const auto step = boost::make_shared<Configurable>();
  for (int i = 0; i < 10; ++i)
    new DoubleParameter(step.get(), "gain " + std::to_string(i), 0.1);
  const boost::intrusive_ptr<DoubleParameter> moving(new DoubleParameter(nullptr, "moving", 0.1));
  for (auto _ : state)
  {
    // Comes before the clock is read, so that changing the owner stays out of the measured time.
    moving->setOwner(owner.get());
    const auto start = std::chrono::steady_clock::now();
    step->lockParameters(LOCK_TYPE_READ);
    step->unlockParameters(LOCK_TYPE_READ);
    // SetIterationTime expects seconds, which duration<double> delivers as a fraction.
    state.SetIterationTime(std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
  }
  moving->unsetOwner(); // The next run brings its own.
}

void setValue(benchmark::State& state)
{
  double value = 0;
  // The value grows by one per pass (1, 2, 3 ...), so a call does not repeat the value that the
  // one before it stored.
  for (auto _ : state)
    gain->setValue(value += 1, true);
}
}

BENCHMARK(readValue);
BENCHMARK(readValueUnderItsLock);
BENCHMARK(lockAllParametersOfAStep);
// Manual time makes the library use what SetIterationTime reports; otherwise setOwner would count
// too.
BENCHMARK(lockAllWhileAnotherStepChanges)->UseManualTime();
BENCHMARK(setValue);
BENCHMARK_MAIN();
