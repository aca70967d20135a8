/*
 * Benchmarks one computation of each step class that the element factory lists, next to a plain
 * matrix copy for comparison. The classes are known only at run time, so main registers a
 * benchmark for each after asking the factory. FedStep makes a step ready by configuring it,
 * setting its sizes and trying matrices on its inputs, and then triggers it with advancing time. A
 * step that reports a problem after its first computation is skipped with that message.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/Arguments.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclaration.h"
#include "processing/Step.h"

#include <QApplication>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <boost/property_tree/json_parser.hpp>
#include <opencv2/core.hpp>

using namespace lirka;

// One computation of every step in the registry, on matrices of 200 x 200 floats where it takes such.
namespace
{
/// What an architecture file would say of steps that compute nothing without it.
const std::map<std::string, std::string> SETTINGS = {
  {"lirka.processing.Projection", R"({ "dimension mapping": { "0": "4294967295", "1": "0" } })"},
};

cv::Mat createMatrix(const std::vector<int>& sizes, int type = CV_32F)
{
  cv::Mat matrix(sizes, type);
  cv::randu(matrix, 0, 1);
  return matrix;
}

void copy(benchmark::State& state)
{
  const cv::Mat matrix = createMatrix({200, 200});
  cv::Mat target;
  for (auto _ : state)
    matrix.copyTo(target);
}

class FedStep
{
public:
  explicit FedStep(const std::string& classId)
    : mStep(
      boost::dynamic_pointer_cast<proc::Step>(aux::Singleton<proc::ElementFactory>::getInstance()->allocate(classId)))
  {
    mStep->postConstructor();
    // Applies to the few classes listed in SETTINGS; others keep the values they have after
    // postConstructor().
    if (const auto settings = SETTINGS.find(classId); settings != SETTINGS.end())
    {
      std::istringstream text(settings->second);
      aux::ConfigurationNode node;
      read_json(text, node);
      mStep->readConfiguration(node);
    }
    // Changes just "sizes" parameters that hold two entries, so steps with another number of
    // dimensions keep their own. This precedes the feeding, so inputs are judged with the new
    // sizes in place.
    for (const aux::ParameterPtr& parameter : mStep->getParameters())
      if (auto* sizes = dynamic_cast<aux::UIntVectorParameter*>(parameter.get());
          sizes && parameter->getName() == "sizes" && sizes->size() == 2)
        sizes->setValue({200, 200});
    if (mStep->hasSlotForRole(proc::DataRole::INPUT))
      for (const proc::DataSlotPtr& slot : mStep->getOrderedDataSlots(proc::DataRole::INPUT))
        feed(slot->getName());
  }

  void compute()
  {
    // Time advances by the same 0.02 that is passed as the step's duration: 0.02, 0.04, 0.06 ...
    mTime += 0.02;
    mStep->onTrigger(boost::make_shared<proc::StepTime>(unit::Time::from_value(0.02), unit::Time::from_value(mTime)),
                     proc::TriggerPtr());
  }

  /// Empty when the step computes.
  std::string findProblem() const
  {
    return mStep->getState() == proc::Triggerable::STATE_CLEAR ? "" : mStep->getStateAnnotation();
  }

private:
  /// With the first matrix that the input accepts.
  void feed(const std::string& input)
  {
    // The order is the preference: a square float matrix first, then other shapes, and 8-bit
    // images last. If none is accepted, the input stays without data.
    for (const cv::Mat& matrix :
         {createMatrix({200, 200}), createMatrix({200, 20, 10}), createMatrix({200, 1}), createMatrix({2, 1}),
          createMatrix({1, 1}), createMatrix({200, 200}, CV_8UC3), createMatrix({200, 200}, CV_8U)})
    {
      mInputs.push_back(boost::make_shared<aux::MatData>(matrix));
      mStep->setInput(input, mInputs.back());
      if (mStep->getInputValidity(input) != proc::DataSlot::VALIDITY_ERROR)
        return;
      // A rejected matrix is taken off again before the next one is tried.
      mStep->freeInput(input, mInputs.back());
    }
  }

  std::vector<aux::MatDataPtr> mInputs; // The step refers to them weakly.
  proc::StepPtr mStep;
  double mTime = 0;
};

void compute(benchmark::State& state, const std::string& classId)
{
  FedStep step(classId);
  // Computes once outside the timing, which shows whether the step works and keeps one-time
  // preparations out of the result.
  step.compute();
  if (const std::string problem = step.findProblem(); !problem.empty())
    return state.SkipWithError(problem.c_str());
  for (auto _ : state)
    step.compute();
}
}

int main(int argc, char** argv)
{
  // Qt chooses its platform when the application is constructed, so this has to come first. No
  // display is needed then.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  const QTemporaryDir folder; // Some steps write files.
  // Relative paths now lead into the temporary folder, which vanishes with its contents when main
  // ends.
  QDir::setCurrent(folder.path());
  benchmark::Initialize(&argc, argv);
  benchmark::RegisterBenchmark("copy", &copy)->Unit(benchmark::kMicrosecond);
  const auto factory = aux::Singleton<proc::ElementFactory>::getInstance();
  for (const std::string& classId : factory->listTypes())
    if (boost::dynamic_pointer_cast<proc::Step>(factory->allocate(classId)))
      benchmark::RegisterBenchmark(classId.c_str(), &compute, classId)->Unit(benchmark::kMicrosecond);
  benchmark::RunSpecifiedBenchmarks();
}
