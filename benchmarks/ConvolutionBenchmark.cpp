/*
 * Compares convolutions through the engines with direct calls of OpenCV and FFTW on a random image
 * of 256 by 256. Each benchmark prepares its input and kernel and hands compare one call for the
 * engine and one or more direct ones. These run in turn within each iteration, and the best times
 * end up in the counters. The library itself is told the time of the engine alone, which is why
 * sizes switches it to manual timing.
 */
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Convolution.h"
#include "auxiliaries/convolution/FFTW.h"
#include "auxiliaries/kernel/Gauss.h"

#include <benchmark/benchmark.h>
#include <fftw3.h>
#include <opencv2/imgproc.hpp>

using namespace lirka::aux;

// Compares the engines with the libraries beneath them, called directly for the same result. Both take turns, so that
// what else the machine does hits both; the counters hold the best times in microseconds and their ratio.
namespace
{
using Clock = std::chrono::steady_clock;
using Call = std::function<void()>;

double measure(const Call& call)
{
  const auto start = Clock::now();
  call();
  return std::chrono::duration<double>(Clock::now() - start).count();
}

void compare(benchmark::State& state, const Call& engine, const std::vector<Call>& directCalls)
{
  // The times are in seconds, so 1 is a start that a convolution of this size is expected to
  // undercut.
  double best = 1, bestDirect = 1;
  for (auto _ : state)
  {
    const double time = measure(engine);
    state.SetIterationTime(time);
    best = std::min(best, time);
    // With several direct calls the fastest one sets the standard.
    for (const Call& call : directCalls)
      bestDirect = std::min(bestDirect, measure(call));
  }
  state.counters["engine"] = best * 1e6;
  state.counters["direct"] = bestDirect * 1e6;
  // An engine at 120 microseconds beside a direct call at 100 gives 1.2.
  state.counters["ratio"] = best / bestDirect;
}

cv::Mat makeInput()
{
  cv::Mat input(256, 256, CV_32F);
  cv::randu(input, -1, 1);
  return input;
}

boost::shared_ptr<kernel::Gauss> makeKernel(const benchmark::State& state)
{
  // The conversion keeps the fraction: 11 / 5 has to give 2.2 and not 2.
  const double size = static_cast<double>(state.range(0));
  return boost::make_shared<kernel::Gauss>(2, 1, size / 5, 0, 5);
}

void separable(benchmark::State& state)
{
  const auto kernel = makeKernel(state);
  const cv::Mat input = makeInput(), whole = kernel->getKernel();
  conv::Convolution convolution;
  convolution.getKernelList()->append(kernel);
  compare(state, [&] { benchmark::DoNotOptimize(convolution.convolve(input).data); },
          {[&] {
             cv::Mat result;
             // OpenCV takes the filter along the rows first, hence part 1 before part 0. The
             // constant border counts as zeros, -1 keeps the type of the input, and the negative
             // anchor means the centre.
             cv::sepFilter2D(input, result, -1, kernel->getKernelPart(1), kernel->getKernelPart(0), {-1, -1}, 0,
                             cv::BORDER_CONSTANT);
             benchmark::DoNotOptimize(result.data);
           },
           [&] {
             cv::Mat result;
             cv::filter2D(input, result, -1, whole, {-1, -1}, 0, cv::BORDER_CONSTANT);
             benchmark::DoNotOptimize(result.data);
           }});
}

void whole(benchmark::State& state)
{
  // The clone keeps the change of the first row away from the matrix that the kernel object holds.
  const cv::Mat input = makeInput(), kernel = makeKernel(state)->getKernel().clone();
  cv::randu(kernel.row(0), -1, 1); // no longer separable
  const conv::Convolution convolution;
  compare(state, [&] { benchmark::DoNotOptimize(convolution.convolve(input, kernel, {}).data); }, {[&] {
            cv::Mat result;
            cv::filter2D(input, result, -1, kernel, {-1, -1}, 0, cv::BORDER_CONSTANT);
            benchmark::DoNotOptimize(result.data);
          }});
}

void spectral(benchmark::State& state)
{
  const cv::Mat input = makeInput();
  conv::Convolution convolution;
  convolution.setEngine(boost::make_shared<conv::FFTW>());
  convolution.getKernelList()->append(makeKernel(state));
  // Run once beforehand, so that what the first call has to set up stays out of the comparison.
  convolution.convolve(input);

  cv::Mat_<double> matrix(256, 256, 0.5);
  // The transform of real values leaves out the redundant half of the spectrum, so 256 columns
  // become 256 / 2 + 1 = 129.
  cv::Mat_<cv::Vec2d> spectrum(256, 129), kernel(256, 129, cv::Vec2d(0.1, 0.2));
  // A Vec2d is two doubles in a row, just like fftw_complex. Both matrices are continuous, so a
  // single index can run over all their elements.
  auto* const values = reinterpret_cast<fftw_complex*>(spectrum.data);
  auto* const factors = reinterpret_cast<fftw_complex*>(kernel.data);
  // The plans are bound to these arrays, which must stay where they are until the plans are
  // destroyed. FFTW_ESTIMATE plans without overwriting them.
  fftw_plan forward = fftw_plan_dft_r2c_2d(256, 256, matrix.ptr<double>(), values, FFTW_ESTIMATE);
  fftw_plan backward = fftw_plan_dft_c2r_2d(256, 256, values, matrix.ptr<double>(), FFTW_ESTIMATE);
  compare(state, [&] { benchmark::DoNotOptimize(convolution.convolve(input).data); }, {[&] {
            fftw_execute(forward);
            for (size_t i = 0; i < spectrum.total(); ++i)
            {
              // Multiplies in place, so the new real part has to wait until the imaginary part has
              // used the old one. For example, 3 + 4i times 0.1 + 0.2i gives -0.5 + 1i.
              const double real = values[i][0] * factors[i][0] - values[i][1] * factors[i][1];
              values[i][1] = values[i][0] * factors[i][1] + values[i][1] * factors[i][0];
              values[i][0] = real;
            }
            fftw_execute(backward);
          }});
  fftw_destroy_plan(forward);
  fftw_destroy_plan(backward);
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
  for (const int size : {5, 11, 13, 21, 41})
    benchmark->Arg(size);
  // Without manual time the library would ignore what compare reports and count the direct calls
  // too.
  benchmark->UseManualTime()->Unit(benchmark::kMicrosecond);
}

BENCHMARK(separable)->Apply(sizes);
BENCHMARK(whole)->Apply(sizes);
BENCHMARK(spectral)->Apply(sizes);
}

BENCHMARK_MAIN();
