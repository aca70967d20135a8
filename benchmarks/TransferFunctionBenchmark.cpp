#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/math/TransferFunction.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;

// Compares transfer functions with a plain copy, which is one pass over the memory of a matrix and its result.
namespace
{
cv::Mat makeInput(const benchmark::State& state)
{
  cv::Mat input(static_cast<int>(state.range(0)), static_cast<int>(state.range(0)), CV_32F);
  cv::randu(input, 0.01, 1);
  return input;
}

void copy(benchmark::State& state)
{
  const cv::Mat input = makeInput(state);
  for (auto _ : state)
    benchmark::DoNotOptimize(input.clone().data);
}

void compute(benchmark::State& state, const std::string& name)
{
  const auto function = Singleton<FactoryManager<math::TransferFunctionPtr>>::getInstance()->allocate(name);
  const cv::Mat input = makeInput(state);
  for (auto _ : state)
    benchmark::DoNotOptimize(function->compute(input).data);
}
}

int main(int argc, char** argv)
{
  // Large results reuse their memory, since the time that the system takes for new pages would hide all else.
  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, -1);
  const auto withSizes = [](benchmark::internal::Benchmark* benchmark) { benchmark->Arg(256)->Arg(4096); };
  withSizes(benchmark::RegisterBenchmark("copy", copy));
  for (const std::string& name : Singleton<FactoryManager<math::TransferFunctionPtr>>::getInstance()->listTypes())
    withSizes(benchmark::RegisterBenchmark(name.c_str(), compute, name));
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
