/*
 * Measures what groups of steps cost when they are triggered, reset, edited, nested, started,
 * loaded and saved. The benchmarks build their groups before the timed loop, mostly out of Copy
 * steps, and find the steps again by the names that nameOf makes. Where a loop changes the
 * structure, it undoes the change within the same iteration, so that the next one meets the same
 * group and the number of iterations does not matter. Benchmarks that set a complexity number run
 * at several sizes to show how the time grows. The main function settles the environment and
 * creates the Qt application before anything runs.
 */
#include "auxiliaries/MatData.h"
#include "processing/DataConnection.h"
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
  // The output is one float from the start, which at<float>(0) in compute relies on.
  Copy() : mOutput(declareMatrixOutput("out", cv::Mat::zeros(1, 1, CV_32F))) { declareInputCollection("in"); }

private:
  // Keeps the input at hand whenever a connection changes, so that compute need not look it up by
  // name.
  void inputConnectionChanged(const std::string&) override { mInput = getMatrixInput("in"); }
  void compute(const Arguments&) override
  {
    // Without a connection, as in the first step of a chain, the output keeps its value, which is
    // zero at first.
    if (mInput)
      mOutput->getData().at<float>(0) = mInput->getData().at<float>(0);
  }

  const aux::MatDataPtr mOutput;
  aux::ConstMatDataPtr mInput;
};

// A yardstick for the other times: one thread takes and releases a lock that nobody else wants.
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

// Calls postConstructor before anybody gets the group, which make_shared alone would not do.
GroupPtr createGroup()
{
  const auto group = boost::make_shared<Group>();
  group->postConstructor();
  return group;
}

std::string nameOf(int number) { return "step " + std::to_string(number); }

// Both steps must already be in the group under their numbered names.
void connect(const GroupPtr& group, int from, int to)
{
  Group::connectAcrossGroups(group->getElementAs<Step>(GroupPath(nameOf(from)))->getOutputSlot("out"),
                             group->getElementAs<Step>(GroupPath(nameOf(to)))->getInputSlot("in"));
}

/// Each step feeds the next one and, in a lattice, the one after it as well.
GroupPtr createSteps(int number, bool isLattice)
{
  // Updates of the trigger chains are held back while steps and connections are added, and one
  // update at the end makes up for them.
  const GroupPtr group = createGroup();
  group->setHoldTriggerChainUpdates(true);
  for (int i = 0; i < number; ++i)
    group->add(boost::make_shared<Copy>(), nameOf(i));
  // Four steps get the connections 0-1, 1-2 and 2-3, and a single step gets none.
  for (int i = 0; i + 1 < number; ++i)
    connect(group, i, i + 1);
  // In a lattice of four steps this adds 0-2 and 1-3. Three paths then lead from step 0 to step 3,
  // and their number grows much faster than that of the steps, so work done per path instead of
  // per step would show in the times.
  for (int i = 0; isLattice && i + 2 < number; ++i)
    connect(group, i, i + 2);
  // The hold has to end before the update, which is meant to take effect at once.
  group->setHoldTriggerChainUpdates(false);
  std::set<Trigger*> visited;
  group->updateTriggerChains(visited);
  return group;
}

void triggerSteps(benchmark::State& state, bool isLattice)
{
  // The group must outlive the loop, as it holds the steps that the trigger reaches.
  const GroupPtr group = createSteps(static_cast<int>(state.range(0)), isLattice);
  // Starts from the finished trigger of the first step, from which the connections lead to the
  // others. Copy ignores its arguments, so a null pointer will do for them.
  const TriggerPtr trigger = group->getElementAs<Step>(GroupPath(nameOf(0)))->getFinishedTrigger();
  for (auto _ : state)
    trigger->trigger(ArgumentsPtr());
  // The flags turn the number of steps into time divided by iterations and steps: 1000 iterations
  // over 100 steps in 0.05 s give 0.5 microseconds per step.
  state.counters["time per step"] = benchmark::Counter(
    static_cast<double>(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void triggerChain(benchmark::State& state) { triggerSteps(state, false); }
void triggerLattice(benchmark::State& state) { triggerSteps(state, true); }
BENCHMARK(triggerChain)->Arg(1)->Arg(10)->Arg(100)->Arg(1000);
BENCHMARK(triggerLattice)->Arg(10)->Arg(100)->Arg(1000);

void resetChain(benchmark::State& state)
{
  const GroupPtr group = createSteps(static_cast<int>(state.range(0)), false);
  for (auto _ : state)
    group->reset();
  // Tells the library the N against which Complexity() fits the growth of the time.
  state.SetComplexityN(state.range(0));
}
BENCHMARK(resetChain)->RangeMultiplier(10)->Range(10, 1000)->Complexity();

/// What users do to a few steps, which must not take longer among many.
void edit(benchmark::State& state, const std::function<void(const GroupPtr&)>& change)
{
  // Each change works on this one group over and over, so it must leave behind what it found. It
  // may use the empty group "part" and the unconnected step "new" besides the numbered steps.
  const GroupPtr group = createSteps(static_cast<int>(state.range(0)), true);
  group->add(createGroup(), "part");
  group->add(boost::make_shared<Copy>(), "new");
  for (auto _ : state)
    change(group);
}

void addAndRemove(benchmark::State& state)
{
  // The removal frees the name "other", so the next iteration gets it again. The search for a free
  // name is part of the measured time.
  edit(state, [](const GroupPtr& group) {
    group->add(boost::make_shared<Copy>(), group->getUniqueIdentifier("other"));
    group->remove(group->getElement("other"));
  });
}

void connectAndDisconnect(benchmark::State& state)
{
  // The last step feeds nobody yet, so its output has just this one connection while it lasts.
  const std::string last = nameOf(static_cast<int>(state.range(0)) - 1) + ".out";
  edit(state, [&](const GroupPtr& group) {
    group->connectSlots(last, "new.in");
    group->disconnectSlots(last, "new.in");
  });
}

void rename(benchmark::State& state)
{
  // The second lookup uses the new name, so the group must have taken note of the first change by
  // then.
  edit(state, [](const GroupPtr& group) {
    group->getElement("new")->setName("renamed");
    group->getElement("renamed")->setName("new");
  });
}

void groupAndUngroup(benchmark::State& state)
{
  edit(state, [&](const GroupPtr& group) {
    std::list<ElementPtr> steps;
    // Collects the last ten steps, 49 down to 40 out of 50. In the lattice three connections then
    // cross the border of "part": 38-40, 39-40 and 39-41.
    for (int i = 1; i <= 10; ++i)
      steps.push_back(group->getElement(nameOf(static_cast<int>(state.range(0)) - i)));
    group->getElementAs<Group>("part")->add(steps);
    group->add(steps);
  });
}

// The same edit among 50 and among 5000 steps: similar times mean that the size of the group does
// not matter.
BENCHMARK(addAndRemove)->Arg(50)->Arg(5000);
BENCHMARK(connectAndDisconnect)->Arg(50)->Arg(5000);
BENCHMARK(rename)->Arg(50)->Arg(5000);
BENCHMARK(groupAndUngroup)->Arg(50)->Arg(5000);

/// Moves every second step of a lattice into a group and back, so that all connections cross its border.
void groupHalf(benchmark::State& state)
{
  const int number = static_cast<int>(state.range(0));
  edit(state, [&](const GroupPtr& group) {
    std::list<ElementPtr> steps;
    // Takes the steps with even numbers, so the neighbours i and i + 1 end up on different sides
    // of the border.
    for (int i = 0; i < number; i += 2)
      steps.push_back(group->getElement(nameOf(i)));
    group->getElementAs<Group>("part")->add(steps);
    group->add(steps);
  });
  state.SetComplexityN(state.range(0));
}
// Range gives its bounds and the powers of the multiplier between them, here 100, 128, 256, 512,
// 1024 and 1600.
BENCHMARK(groupHalf)->RangeMultiplier(2)->Range(100, 1600)->Unit(benchmark::kMillisecond)->Complexity();

/// Connects a step outside nested groups with one inside, and cuts them again.
void connectAcrossGroups(benchmark::State& state, bool isInward)
{
  const GroupPtr root = createGroup();
  GroupPtr group = root;
  // Each group goes into the one before, so that a range of 5 puts five borders between the two
  // steps.
  for (int i = 0; i < state.range(0); ++i)
  {
    const GroupPtr inner = createGroup();
    group->add(inner, "group " + std::to_string(i));
    group = inner;
  }
  const auto outside = boost::make_shared<Copy>(), inside = boost::make_shared<Copy>();
  root->add(outside, "outside");
  group->add(inside, "inside");
  const OwnedDataPtr output = (isInward ? outside : inside)->getOutputSlot("out");
  const ExternalDataPtr input = (isInward ? inside : outside)->getInputSlot("in");
  for (auto _ : state)
  {
    // The slots were looked up before the loop, so the time is that of connecting and
    // disconnecting alone.
    Group::connectAcrossGroups(output, input);
    Group::disconnectAcrossGroups(output, input);
    state.PauseTiming();
    // Walks from the innermost group outwards and stops before the root. It clears away unused
    // connectors while the clock stands still, so that the next iteration has to make its way
    // through bare groups again.
    for (GroupPtr each = group; each != root; each = each->getGroup())
      each->pruneUnusedConnectors();
    state.ResumeTiming();
  }
  state.SetComplexityN(state.range(0));
}
void connectIntoGroups(benchmark::State& state) { connectAcrossGroups(state, true); }
void connectOutOfGroups(benchmark::State& state) { connectAcrossGroups(state, false); }
BENCHMARK(connectIntoGroups)->RangeMultiplier(2)->Range(5, 80)->Complexity();
BENCHMARK(connectOutOfGroups)->RangeMultiplier(2)->Range(5, 80)->Complexity();

/// Hands a matrix into nested groups and takes it back.
void handIntoGroups(benchmark::State& state)
{
  const GroupPtr root = createGroup();
  root->add(boost::make_shared<Copy>(), "source");
  GroupPtr group = root;
  for (int i = 0; i < state.range(0); ++i)
  {
    const GroupPtr inner = createGroup();
    inner->addConnector("in", true);
    group->add(inner, "group");
    // The outermost group is left open, as the root has no connector "in". That is the gap which
    // the timed connection closes.
    if (i > 0)
      group->connectSlots("in.output", "group.in");
    group = inner;
  }
  group->add(boost::make_shared<Copy>(), "inside");
  group->connectSlots("in.output", "inside.in");
  const OwnedDataPtr output = root->getElementAs<Step>("source")->getOutputSlot("out");
  const ExternalDataPtr input = root->getElementAs<Group>("group")->getInputSlot("in");
  // The temporary connection ends with its statement, so one iteration both makes and cuts it.
  for (auto _ : state)
    DataConnection(output, input);
  state.SetComplexityN(state.range(0));
}
BENCHMARK(handIntoGroups)->RangeMultiplier(2)->Range(4, 128)->Complexity();

/// Connects one more term to a sum of many.
void addTerm(benchmark::State& state)
{
  const GroupPtr group = createGroup();
  group->create("lirka.processing.steps.Sum", "sum");
  // Creates one step more than the next loop connects: for 50 terms, steps 0 to 49 feed the sum
  // and step 50 is left for the timed connection.
  for (int i = 0; i <= state.range(0); ++i)
    group->add(boost::make_shared<Copy>(), nameOf(i));
  for (int i = 0; i < state.range(0); ++i)
    group->connectSlots(nameOf(i) + ".out", "sum.terms");
  const OwnedDataPtr output = group->getElementAs<Step>(GroupPath(nameOf(state.range(0))))->getOutputSlot("out");
  const ExternalDataPtr terms = group->getElementAs<Step>("sum")->getInputSlot("terms");
  for (auto _ : state)
    DataConnection(output, terms);
  state.SetComplexityN(state.range(0));
}
BENCHMARK(addTerm)->RangeMultiplier(2)->Range(50, 800)->Complexity();

/// Connects the last input of a step that compares many with each other.
void gatherNumber(benchmark::State& state)
{
  const GroupPtr group = createGroup();
  group->create("lirka.processing.ScalarsToVector", "vector");
  const StepPtr vector = group->getElementAs<Step>("vector");
  // The number must be set before the connections, which need an input for each entry.
  vector->getParameterAs<aux::UIntParameter>("number of vector entries")->setValue(state.range(0));
  for (int i = 0; i < state.range(0); ++i)
    group->add(boost::make_shared<Copy>(), nameOf(i));
  // Leaves the last input open for the timed loop: with 16 entries, scalars 0 to 14 are connected
  // here and scalar 15 there.
  for (int i = 0; i + 1 < state.range(0); ++i)
    group->connectSlots(nameOf(i) + ".out", "vector.scalar " + std::to_string(i));
  const int last = static_cast<int>(state.range(0)) - 1;
  const OwnedDataPtr output = group->getElementAs<Step>(GroupPath(nameOf(last)))->getOutputSlot("out");
  const ExternalDataPtr input = vector->getInputSlot("scalar " + std::to_string(last));
  for (auto _ : state)
    DataConnection(output, input);
  state.SetComplexityN(state.range(0));
}
BENCHMARK(gatherNumber)->RangeMultiplier(2)->Range(16, 128)->Arg(255)->Complexity();

/// Starts and stops many steps that all feed one.
void startFeeders(benchmark::State& state)
{
  const GroupPtr group = createGroup();
  // Despite its name this is a Copy, whose input collection takes the connections of all the
  // feeders.
  group->add(boost::make_shared<Copy>(), "sum");
  for (int i = 0; i < state.range(0); ++i)
  {
    group->add(boost::make_shared<Copy>(), nameOf(i));
    group->connectSlots(nameOf(i) + ".out", "sum.in");
  }
  for (auto _ : state)
  {
    group->callOnStart();
    group->callOnStop();
  }
  state.SetComplexityN(state.range(0));
}
BENCHMARK(startFeeders)->RangeMultiplier(2)->Range(50, 800)->Complexity();

// Uses steps that can be created by their class name, as reading the result has to do so again.
// The architecture stays in memory, so no disk has a part in the times.
aux::ConfigurationNode createFile(int number)
{
  const GroupPtr group = createGroup();
  // The hold is not lifted, since the group is just written out and dropped without being
  // triggered.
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
  // Gives free heap memory back to the system, so that the timed code has to ask for it anew.
  malloc_trim(0);
  static std::vector<char> others(1 << 28);
  // Writes 256 MiB, with another value each time, to push what the benchmark uses out of the
  // caches.
  std::fill(others.begin(), others.end(), static_cast<char>(others.front() + 1));
  state.ResumeTiming();
}

void loadAndClose(benchmark::State& state)
{
  const aux::ConfigurationNode node = createFile(static_cast<int>(state.range(0)));
  for (auto _ : state)
  {
    forget(state);
    // The temporary group is destroyed at the end of the statement, which puts the closing into
    // the measured time.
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
    // The variable has to be there when the process begins, so the program replaces itself with a
    // new run of the same arguments. That run finds the variable set and skips this block. If
    // execv fails, it returns and the benchmarks run without large pages.
    qputenv("GLIBC_TUNABLES", "glibc.malloc.hugetlb=1");
    execv("/proc/self/exe", argv);
  }
  // Must come before the application is constructed, which chooses its platform then. No display
  // is needed this way.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  benchmark::Initialize(&argc, argv);
  benchmark::RunSpecifiedBenchmarks();
}
