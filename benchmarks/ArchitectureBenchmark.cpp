#include "auxiliaries/MatData.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/Trigger.h"

#include <QApplication>
#include <benchmark/benchmark.h>
#include <boost/property_tree/ptree.hpp>
#include <malloc.h>
#include <unistd.h>

using namespace lirka;
using namespace lirka::proc;

// What the framework costs around the computations of the steps.
namespace
{
/// So cheap that what the framework does for a step costs nearly all the time.
class Copy : public Step
{
public:
  Copy() : mOutput(declareMatrixOutput("out", cv::Mat::zeros(1, 1, CV_32F))) { declareInputCollection("in"); }

private:
  void inputConnectionChanged(const std::string&) override { mInput = getMatrixInput("in"); }
  void compute(const Arguments&) override
  {
    if (mInput)
      mOutput->getData().at<float>(0) = mInput->getData().at<float>(0);
  }

  const aux::MatDataPtr mOutput;
  aux::ConstMatDataPtr mInput;
};

void uncontendedReadLock(benchmark::State& state)
{
  QReadWriteLock lock;
  for (auto _ : state)
  {
    lock.lockForRead();
    lock.unlock();
  }
}
BENCHMARK(uncontendedReadLock);

GroupPtr createGroup()
{
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  return group;
}

std::string nameOf(int number) { return "step " + std::to_string(number); }

void connect(const GroupPtr& group, int from, int to)
{
  Group::connectAcrossGroups(group->getElementAs<Step>(GroupPath(nameOf(from)))->getOutputSlot("out"),
                             group->getElementAs<Step>(GroupPath(nameOf(to)))->getInputSlot("in"));
}

/// Each step feeds the next one and, in a lattice, the one after it as well.
GroupPtr createSteps(int number, bool isLattice)
{
  const GroupPtr group = createGroup();
  group->setHoldTriggerChainUpdates(true);
  for (int i = 0; i < number; ++i)
    group->add(boost::make_shared<Copy>(), nameOf(i));
  for (int i = 0; i + 1 < number; ++i)
    connect(group, i, i + 1);
  for (int i = 0; isLattice && i + 2 < number; ++i)
    connect(group, i, i + 2);
  group->setHoldTriggerChainUpdates(false);
  std::set<Trigger*> visited;
  group->updateTriggerChains(visited);
  return group;
}

void triggerSteps(benchmark::State& state, bool isLattice)
{
  const GroupPtr group = createSteps(static_cast<int>(state.range(0)), isLattice);
  const TriggerPtr trigger = group->getElementAs<Step>(GroupPath(nameOf(0)))->getFinishedTrigger();
  for (auto _ : state)
    trigger->trigger(ArgumentsPtr());
  state.counters["time per step"] = benchmark::Counter(
    static_cast<double>(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void triggerChain(benchmark::State& state) { triggerSteps(state, false); }
void triggerLattice(benchmark::State& state) { triggerSteps(state, true); }
BENCHMARK(triggerChain)->Arg(1)->Arg(10)->Arg(100)->Arg(1000);
BENCHMARK(triggerLattice)->Arg(10)->Arg(100)->Arg(1000);

aux::ConfigurationNode createFile(int number)
{
  const GroupPtr group = createGroup();
  group->setHoldTriggerChainUpdates(true);
  for (int i = 0; i < number; ++i)
    group->create("lirka.processing.steps.Sum", nameOf(i));
  for (int i = 0; i + 1 < number; ++i)
    group->connectSlots(nameOf(i) + ".sum", nameOf(i + 1) + ".terms");
  aux::ConfigurationNode node;
  group->writeConfiguration(node);
  return node;
}

/// Leaves new memory and cold caches, as they are for somebody who opens or saves an architecture now and then.
void forget(benchmark::State& state)
{
  state.PauseTiming();
  malloc_trim(0);
  static std::vector<char> others(1 << 28);
  std::fill(others.begin(), others.end(), static_cast<char>(others.front() + 1));
  state.ResumeTiming();
}

void loadAndClose(benchmark::State& state)
{
  const aux::ConfigurationNode node = createFile(static_cast<int>(state.range(0)));
  for (auto _ : state)
  {
    forget(state);
    createGroup()->readConfiguration(node);
  }
  state.SetComplexityN(state.range(0));
}

void save(benchmark::State& state)
{
  const GroupPtr group = createGroup();
  group->readConfiguration(createFile(static_cast<int>(state.range(0))));
  for (auto _ : state)
  {
    forget(state);
    aux::ConfigurationNode node;
    group->writeConfiguration(node);
  }
  state.SetComplexityN(state.range(0));
}

BENCHMARK(loadAndClose)->RangeMultiplier(10)->Range(100, 10000)->Unit(benchmark::kMillisecond)->Complexity();
BENCHMARK(save)->RangeMultiplier(10)->Range(100, 10000)->Unit(benchmark::kMillisecond)->Complexity();
}

int main(int argc, char** argv)
{
  // With large memory pages, as ./run gives them to the runner; the C library looks for this as a process begins.
  if (!qEnvironmentVariableIsSet("GLIBC_TUNABLES"))
  {
    qputenv("GLIBC_TUNABLES", "glibc.malloc.hugetlb=1");
    execv("/proc/self/exe", argv);
  }
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
