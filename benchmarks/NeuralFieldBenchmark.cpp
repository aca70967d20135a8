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
#include <opencv2/core.hpp>

using namespace lirka;

// The Euler step of a neural field beside the library calls that it consists of.
namespace
{
std::vector<int> shapeOf(const benchmark::State& state)
{
  return std::vector<int>(static_cast<size_t>(state.range(0)), static_cast<int>(state.range(1)));
}

proc::StepPtr createField(const std::vector<int>& shape)
{
  const auto field = boost::dynamic_pointer_cast<proc::Step>(
    aux::Singleton<proc::ElementFactory>::getInstance()->allocate("lirka.dynamics.NeuralField"));
  field->postConstructor();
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
    cv::subtract(cv::Scalar(-5 - 0.01 * cv::sum(output)[0]), u, du);
    cv::add(du, lateral, du);
    cv::add(du, input, du);
    cv::randn(noise, 0, 1);
    cv::addWeighted(du, 0.2, noise, 0.0045, 0, du);
    cv::add(u, du, u);
  }
}

void sizes(benchmark::internal::Benchmark* benchmark)
{
  benchmark->Args({2, 50})->Args({2, 200})->Args({3, 50})->Unit(benchmark::kMicrosecond);
}
BENCHMARK(libraryCalls)->Apply(sizes);
BENCHMARK(eulerStep)->Apply(sizes);
}

int main(int argc, char** argv)
{
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
