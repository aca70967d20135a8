/*
 * Makes random edits to a group architecture while its triggers run, then checks that it still
 * computes and that stopping it leaves no step started and no output or buffer locked. The fixture
 * fills a root group and one nested group with random steps and connections, starts the triggers
 * and waits for a first computation. The test then alternates one random edit with a round of Qt
 * event processing until its time is up. The edits draw from one generator whose seed is printed.
 * A separate death test exits the process while a looped trigger is still running.
 */
#include "auxiliaries/LoopMode.h"
#include "processing/DataConnection.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/LoopedTrigger.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"
#include "processing/typecheck/typecheck.h"
#include "tests/processing/groups.h"

#include <QCoreApplication>
#include <random>
#include <thread>

using namespace lirka;
using namespace lirka::proc;

namespace
{
#ifdef __SANITIZE_THREAD__
// ThreadSanitizer slows execution a lot, so the edits get ten times as long to meet the
// computations.
constexpr std::chrono::milliseconds DURATION(5000);
#else
constexpr std::chrono::milliseconds DURATION(500);
#endif

/// Changes the size of its output in nearly every cycle.
class Pulse : public Step
{
public:
  Pulse() : Step(true), mOutput(declareMatrixOutput("out", cv::Mat::ones(1, 1, CV_32F))) {}
  // Atomic because the test reads it while another thread may be computing.
  std::atomic<int> numberOfRuns{0};

private:
  void compute(const Arguments&) override
  {
    // Starting from 1, the sizes run 2, 3, 4, 5, 1 and around again (5 % 5 + 1 = 1), so two
    // successive outputs differ in shape.
    mSize = mSize % 5 + 1;
    ++numberOfRuns;
    mOutput->setData(cv::Mat::ones(mSize, mSize, CV_32F));
  }

  aux::MatDataPtr mOutput;
  int mSize = 1;
};

/// Copies its input, and finds out whether both belong together.
class Copy : public Step
{
public:
  Copy() : mOutput(declareMatrixOutput("out", cv::Mat::ones(1, 1, CV_32F)))
  {
    declareInput("in")->setCheck(typecheck::IsMatrix());
  }
  std::atomic<int> numberOfRuns{0};

private:
  void compute(const Arguments&) override
  {
    // A copied cv::Mat shares its pixels with the original. The clone gives the output a buffer of
    // its own, independent of the step that feeds the input.
    mOutput->setData(getMatrixInput("in")->getData().clone());
    ++numberOfRuns;
  }

  aux::MatDataPtr mOutput;
};

// The initialiser registers both classes before the tests run. The constant itself is not read,
// and Copy is registered only if registering Pulse returned true.
[[maybe_unused]] const bool declared =
  declareElement<Pulse>({"test.Pulse", "", "", ""}) && declareElement<Copy>({"test.Copy", "", "", ""});

template<class Condition> bool waitFor(const Condition& condition)
{
  // The deadline turns an architecture that has stopped computing into a failed expectation
  // instead of an endless loop.
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
  while (!condition() && std::chrono::steady_clock::now() < end)
    std::this_thread::yield();
  // Asks once more, so that a condition met just at the deadline still counts. Conditions are
  // evaluated repeatedly and must not have side effects.
  return condition();
}

/// Does to a running architecture what a user in the editor can do, in any order.
class Rewiring : public ::testing::TestWithParam<unsigned int>
{
protected:
  void SetUp() override
  {
    root->setLoopMode(GetParam());
    root->setDefaultCPUStep(unit::Time::from_value(0.001));
    // One Pulse is added by hand, because the random additions might not include any and the wait
    // below needs a step whose runs it can count.
    const auto first = boost::make_shared<Pulse>();
    root->add(first, newName());
    for (int i = 0; i < 15; ++i)
      addSome();
    for (int i = 0; i < 15; ++i)
      connectSome();
    root->startTriggers(true);
    waitFor([&] { return first->numberOfRuns > 0; });
  }
  // Random edits may have left either mode behind, so the mode is set here whatever the test
  // parameter was.
  void TearDown() override { root->setLoopMode(aux::LoopMode::FakeDT); }

  // The distribution includes both bounds, so random(2) gives 0 or 1. The number must be at least
  // 1, since 0 - 1 wraps around to the largest size_t.
  size_t random(size_t number) { return std::uniform_int_distribution<size_t>(0, number - 1)(generator); }
  // Without candidates this returns a default value, which is null for pointers. Callers test for
  // that instead of checking the list first.
  template<class T> T oneOf(const std::vector<T>& candidates)
  {
    return candidates.empty() ? T() : candidates[random(candidates.size())];
  }
  // The counter only grows, so additions and renamings do not reuse a name.
  std::string newName() { return "element " + std::to_string(++count); }

  GroupPtr someGroup() { return oneOf(std::vector<GroupPtr>{root, inner}); }
  // Leaves out the sources and sinks that act as connectors of a group, so that edits meant for
  // steps do not hit them. Null if nothing else is found.
  StepPtr someStep()
  {
    std::vector<StepPtr> steps = someGroup()->findAll<Step>();
    steps.erase(std::remove_if(steps.begin(), steps.end(), isConnector), steps.end());
    return oneOf(steps);
  }
  static bool isConnector(const StepPtr& step)
  {
    return dynamic_cast<sources::GroupSource*>(step.get()) || dynamic_cast<sinks::GroupSink*>(step.get());
  }
  DataSlotPtr someSlot(unsigned int role)
  {
    const StepPtr step = someStep();
    return step && step->hasSlotForRole(role) ? oneOf(step->getOrderedDataSlots(role)) : nullptr;
  }

  void addSome()
  {
    // Half of the additions hand over a finished object, the other half let the group create one
    // by its class name. Each of the four kinds thus comes up in a quarter of the cases.
    if (random(2))
    {
      const StepPtr step = random(2) ? StepPtr(boost::make_shared<Pulse>()) : boost::make_shared<Copy>();
      return someGroup()->add(step, newName());
    }
    const GroupPtr group = someGroup();
    const std::string name = newName();
    group->create(random(2) ? "lirka.dynamics.NeuralField" : "lirka.processing.steps.Sum", name);
  }
  void removeSome()
  {
    if (const StepPtr step = someStep())
      step->getGroup()->remove(step);
    // Replaces what was removed, so that many edits do not empty the architecture.
    addSome();
  }
  void connectSome()
  {
    const auto source = boost::dynamic_pointer_cast<OwnedData>(someSlot(DataRole::OUTPUT));
    const auto target = boost::dynamic_pointer_cast<ExternalData>(someSlot(DataRole::INPUT));
    // Rejects connections of a step with itself and limits the fan-in: a collection with two
    // connections accepts a third and then no more, any other input accepts one.
    if (source && target && source->getParentPtr() != target->getParentPtr()
        && target->getDataConnections().size() < (target->isCollection() ? 3 : 1))
      Group::connectAcrossGroups(source, target);
  }
  void disconnectSome()
  {
    const GroupPtr group = someGroup();
    if (const DataConnectionPtr connection = oneOf(group->getDataConnections()))
      group->disconnectSlots({connection});
  }
  void renameSome()
  {
    const StepPtr step = someStep();
    // random(5) is nonzero in four of five cases and then picks the step. Otherwise the nested
    // group is renamed, which changes the paths of everything inside it.
    if (const ElementPtr element = random(5) ? ElementPtr(step) : inner)
      element->setName(newName());
  }
  void renameConnector()
  {
    // Copied because the renaming below changes the connectors, and because the keys of a map are
    // const while oneOf() wants plain pairs.
    std::vector<std::pair<std::string, bool>> connectors(inner->getConnectorMap().begin(),
                                                         inner->getConnectorMap().end());
    // Without connectors the pair is default-constructed, so an empty name means that there is
    // nothing to rename.
    const auto [name, isInput] = oneOf(connectors);
    if (!name.empty())
      inner->renameConnector(name, newName(), isInput);
  }
  void resizeSome()
  {
    if (const StepPtr step = someStep())
      for (const aux::ParameterPtr& parameter : step->getParameters())
        if (const auto sizes = boost::dynamic_pointer_cast<aux::UIntVectorParameter>(parameter))
          if (sizes->getName() == "sizes")
            sizes->setValue(random(2), 1 + random(5), true);
  }
  void resetSome()
  {
    if (const StepPtr step = someStep())
      step->callReset();
  }
  void moveSome()
  {
    if (const StepPtr step = someStep())
      (step->getGroup() == root ? inner : root)->add(std::list<ElementPtr>{step});
  }
  void restart()
  {
    root->stopTriggers(true);
    root->startTriggers(true);
  }
  void resetAll() { root->reset(); }
  void changeLoopMode()
  {
    using aux::LoopMode;
    someGroup()->setLoopMode(random(2) ? LoopMode::RealDT : LoopMode::FakeDT);
  }
  // Asks for the group before the step leaves it. The shared pointer keeps the same object alive
  // until it is added again.
  void undoRemoval()
  {
    const StepPtr step = someStep();
    if (!step)
      return;
    const GroupPtr group = step->getGroup();
    group->remove(step);
    group->add(step);
  }
  // The results are discarded. What matters is that everything is read for writing while other
  // threads may compute.
  void save()
  {
    aux::ConfigurationNode node, data;
    root->writeConfiguration(node);
    root->writeData(data);
  }

  void changeSomething()
  {
    using Change = void (Rewiring::*)();
    // Connecting is listed twice, so it gets 2 of 14 draws, which makes up for edits that take
    // connections away.
    const std::vector<Change> changes = {&Rewiring::connectSome, &Rewiring::connectSome,     &Rewiring::disconnectSome,
                                         &Rewiring::removeSome,  &Rewiring::renameConnector, &Rewiring::renameSome,
                                         &Rewiring::resizeSome,  &Rewiring::resetSome,       &Rewiring::moveSome,
                                         &Rewiring::undoRemoval, &Rewiring::restart,         &Rewiring::resetAll,
                                         &Rewiring::save,        &Rewiring::changeLoopMode};
    (this->*oneOf(changes))();
  }

  /// Whatever was started is stopped, and whatever was locked is free.
  static void expectRest(const Step& step)
  {
    EXPECT_FALSE(step.isStarted()) << step.getFullPath();
    for (const unsigned int role : {DataRole::OUTPUT, DataRole::BUFFER})
      if (step.hasSlotForRole(role))
        for (const DataSlotPtr& slot : step.getOrderedDataSlots(role))
        {
          // Must be an assertion: it leaves the function on failure, whereas going on would unlock
          // a lock that was not obtained.
          ASSERT_TRUE(slot->getData()->getLock().tryLockForWrite()) << slot->getDataPath().toString();
          slot->getData()->unlock();
        }
  }

  // Members are initialised in this order: the nested group needs the root, and the generator
  // needs the seed.
  const GroupPtr root = test::createGroup();
  const GroupPtr inner = test::addGroup(root, "inner");
  const unsigned int seed = std::random_device()();
  std::mt19937 generator{seed};
  int count = 0;
};

/// Destroyed after the recorder, the clock, the settings and the log.
GroupPtr keptUntilTheProcessEnds;
}

TEST_P(Rewiring, leavesArchitecturesRunning)
{
  std::cout << "The edits follow from the seed " << seed << "." << std::endl;
  const auto end = std::chrono::steady_clock::now() + DURATION;
  while (std::chrono::steady_clock::now() < end)
  {
    changeSomething();
    // No Qt event loop runs during the test, so events queued for this thread are handled here.
    QCoreApplication::processEvents();
  }
  // A new pair is needed, because the edits may have removed or disconnected any of the random
  // steps. It spans both groups, so the data has to cross the border between them.
  const auto pulse = boost::make_shared<Pulse>();
  const auto copy = boost::make_shared<Copy>();
  root->add(pulse, "pulse");
  inner->add(copy, "copy");
  Group::connectAcrossGroups(pulse->getOutputSlot("out"), copy->getInputSlot("in"));
  const int runs = copy->numberOfRuns;
  EXPECT_TRUE(waitFor([&] { return copy->numberOfRuns > runs + 10; })) << "the architecture no longer computes";
  root->stopTriggers(true);
  for (const GroupPtr& group : {root, inner})
    for (const StepPtr& step : group->findAll<Step>())
      expectRest(*step);
}

INSTANTIATE_TEST_SUITE_P(InLoopMode, Rewiring, ::testing::Values(aux::LoopMode::RealDT, aux::LoopMode::FakeDT));

TEST(RunningArchitectureDeathTest, mayRunUntilTheProcessEnds)
{
  // This style starts the test program anew for the child instead of only forking it, which
  // matters when threads may already exist.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  // The child leaves through std::exit() without stopping its triggers, so the global group is
  // destroyed during static destruction. Exit code 0 shows that this neither crashed nor was
  // aborted.
  EXPECT_EXIT(
    {
      const GroupPtr& root = keptUntilTheProcessEnds = boost::make_shared<Group>();
      root->add(boost::make_shared<Pulse>(), "pulse");
      root->add(boost::make_shared<Copy>(), "copy");
      root->add(boost::make_shared<LoopedTrigger>(), "trigger");
      root->connectSlots("pulse.out", "copy.in");
      root->connectTrigger(root->getElementAs<Trigger>("trigger"), root->getElementAs<Triggerable>("pulse"));
      root->startTriggers(true);
      waitFor([&] { return root->getElementAs<Copy>("copy")->numberOfRuns > 2; });
      std::exit(0);
    },
    testing::ExitedWithCode(0), "");
}
