/*
 * Measures neural fields in three ways: the time of one Euler step beside that of similar library
 * calls, the pace of a hundred fields in real time, and the memory that many steps leave behind.
 * Fields are created by class name and given their shape through parameters. The first comparison
 * drives a field directly with made-up times, while the other two put fields into a group and use
 * its triggers.
 */
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/convolution/Convolution.h"
#include "auxiliaries/kernel/Gauss.h"
#include "auxiliaries/math/TransferFunction.h"
#include "processing/Arguments.h"
#include "processing/ElementDeclaration.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/Step.h"

#include <QApplication>
#include <benchmark/benchmark.h>
#include <fstream>
#include <opencv2/core.hpp>
#include <thread>

using namespace lirka;

// The Euler step of a neural field beside the library calls that it consists of.
namespace
{
// The first argument is the number of dimensions and the second the size of each, so {3, 50} means
// 50 by 50 by 50.
std::vector<int> shapeOf(const benchmark::State& state)
{
  return std::vector<int>(static_cast<size_t>(state.range(0)), static_cast<int>(state.range(1)));
}

proc::StepPtr createField(const std::vector<int>& shape)
{
  const auto field = boost::dynamic_pointer_cast<proc::Step>(
    aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.dynamics.NeuralField"));
  field->postConstructor();
  // The dimensionality comes first, since the sizes have one entry for each dimension.
  field->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(static_cast<unsigned int>(shape.size()));
  field->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({shape.begin(), shape.end()});
  return field;
}

void eulerStep(benchmark::State& state)
{
  const proc::StepPtr field = createField(shapeOf(state));
  double now = 0;
  for (auto _ : state)
  {
    // Simulated time moves on by the 20 ms that each step is told to cover, however long the
    // computation takes.
    now += 0.02;
    field->onTrigger(boost::make_shared<proc::StepTime>(unit::Time::from_value(0.02), unit::Time::from_value(now)),
                     proc::TriggerPtr());
  }
}

void libraryCalls(benchmark::State& state)
{
  const std::vector<int> shape = shapeOf(state);
  cv::Mat u(shape, CV_32F, cv::Scalar(-5)), du(shape, CV_32F), noise(shape, CV_32F),
    input(shape, CV_32F, cv::Scalar(0));
  const auto convolution = boost::make_shared<aux::conv::Convolution>();
  // Above two dimensions another engine than the default takes over.
  if (shape.size() > 2)
    convolution->setEngine(aux::ObjectTypes<aux::conv::Engine>::create("lirka.aux.conv.FFTW"));
  const auto kernel = boost::make_shared<aux::kernel::Gauss>(static_cast<unsigned int>(shape.size()));
  kernel->postConstructor();
  convolution->getKernelList()->append(kernel);
  const aux::math::AbsSigmoid sigmoid;
  for (auto _ : state)
  {
    const cv::Mat output = sigmoid.compute(u);
    const cv::Mat lateral = convolution->convolve(output);
    // Resting level and global inhibition minus the present state. Where u is -5 and the output
    // sums up to 100, this gives -5 - 1 + 5 = -1. Without lateral input and noise, the factor 0.2
    // below then moves u to -5.2.
    cv::subtract(cv::Scalar(-5 - 0.01 * cv::sum(output)[0]), u, du);
    cv::add(du, lateral, du);
    cv::add(du, input, du);
    cv::randn(noise, 0, 1);
    // Scales the change and adds the noise in a single call, before the result goes into u.
    cv::addWeighted(du, 0.2, noise, 0.0045, 0, du);
    cv::add(u, du, u);
  }
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
  benchmark->Args({1, 100})->Args({1, 5000})->Args({2, 50})->Args({2, 200})->Args({3, 50})->Unit(
    benchmark::kMicrosecond);
}
BENCHMARK(libraryCalls)->Apply(sizes);
BENCHMARK(eulerStep)->Apply(sizes);

proc::GroupPtr createFields(int number, unsigned int loopMode)
{
  const auto group = boost::make_shared<proc::Group>();
  group->postConstructor();
  group->setLoopMode(loopMode);
  for (int i = 0; i < number; ++i)
    group->add(createField({50, 50}), "field " + std::to_string(i));
  return group;
}

/// A hundred fields on one trigger of 20 ms: how many of its steps were due but did not happen?
void hundredFieldsInRealTime(benchmark::State& state)
{
  const proc::GroupPtr group = createFields(100, aux::LoopMode::RealDT);
  const auto field = group->getElementAs<proc::Step>(proc::GroupPath("field 0"));
  // In these 3 s a trigger of 20 ms has about 150 steps due.
  for (auto _ : state)
  {
    group->startTriggers(true);
    std::this_thread::sleep_for(std::chrono::seconds(3));
    group->stopTriggers(true);
  }
  state.counters["ms from step to step"] = field->getRoundTimeAverage().value() * 1000;
  state.counters["steps missed"] = field->getNumberOfStepsMissed();
}
BENCHMARK(hundredFieldsInRealTime)->Iterations(1)->Unit(benchmark::kSecond);

double memoryInUse()
{
  // The file counts in pages, with the resident ones second, so the total is read just to get past
  // it. The factor 4 makes KiB out of pages of 4 KiB.
  std::ifstream statistics("/proc/self/statm");
  double total = 0, resident = 0;
  statistics >> total >> resident;
  return resident * 4;
}

void memoryOverManySteps(benchmark::State& state)
{
  const proc::GroupPtr group = createFields(1, aux::LoopMode::FakeDT);
  // Memory that is taken once during the first steps should not pass for growth, so a thousand
  // steps go before the first reading.
  for (int i = 0; i < 1000; ++i)
    group->stepTriggers();
  const double before = memoryInUse();
  for (auto _ : state)
    group->stepTriggers();
  state.counters["KiB more"] = memoryInUse() - before;
}
// A fixed number of steps makes the growth comparable from run to run.
BENCHMARK(memoryOverManySteps)->Iterations(100000)->Unit(benchmark::kMicrosecond);
}

int main(int argc, char** argv)
{
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
