/*
 * Connects, renames, resets and removes steps of an architecture whose looped triggers keep
 * running, and then checks that it still computes without a fault. Two Pulse steps, each with its
 * own trigger, feed Copy steps in the root and in a nested group. The test thread goes through the
 * same cycle of edits 100 times and afterwards uses the run counter of the last Copy as a sign of
 * life. A death test covers leaving the process while a trigger is still running.
 */
#include "auxiliaries/LoopMode.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/OwnedData.h"
#include "processing/typecheck/typecheck.h"
#include "tests/processing/StepTester.h"

#include <thread>

using namespace lirka;
using namespace lirka::proc;

namespace
{
/// Changes the size of its output in nearly every cycle.
class Pulse : public Step
{
public:
  Pulse() : Step(true), mOutput(declareMatrixOutput("out", cv::Mat::ones(1, 1, CV_32F))) {}

private:
  void compute(const Arguments&) override
  {
    // Gives 2, 3, 4, 5, 1 and so on, so that consumers get another shape with each computation.
    mSize = mSize % 5 + 1;
    mOutput->setData(cv::Mat::ones(mSize, mSize, CV_32F));
    announceIfChanged("out");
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
    // Cloned so that input and output do not share one pixel buffer.
    mOutput->setData(getMatrixInput("in")->getData().clone());
    announceIfChanged("out");
    // Counted last, so whoever sees the new number knows that the output was written before.
    ++numberOfRuns;
  }

  aux::MatDataPtr mOutput;
};

// Has no time limit: if the condition is not met, the test hangs instead of failing.
template<class Condition> void waitFor(const Condition& condition)
{
  while (!condition())
    std::this_thread::yield();
}

/// Destroyed after the recorder, the clock, the settings and the log.
GroupPtr keptUntilTheProcessEnds;
}

TEST(RunningArchitecture, computesOnWhileItIsRebuilt)
{
  const GroupPtr root = boost::make_shared<Group>();
  root->setLoopMode(aux::LoopMode::RealDT);
  root->setDefaultCPUStep(unit::Time::from_value(0.0002));
  const GroupPtr inner = boost::make_shared<Group>();
  root->add(inner, "inner");
  const auto first = boost::make_shared<Copy>(), last = boost::make_shared<Copy>(), nested = boost::make_shared<Copy>();
  // Separate triggers let the two sources compute independently of each other, so that edits on
  // one path coincide with computations on the other.
  for (const char* name : {"pulse", "other pulse"})
  {
    root->add(boost::make_shared<Pulse>(), name);
    const auto trigger = boost::make_shared<LoopedTrigger>();
    root->add(trigger, std::string(name) + " trigger");
    root->connectTrigger(trigger, root->getElementAs<Triggerable>(name));
  }
  root->add(first, "first");
  root->add(last, "last");
  inner->add(nested, "nested");
  root->connectSlots("pulse.out", "first.in");
  root->startTriggers(true);

  // Each round takes back its own edits, so all rounds start with the same connections and names.
  for (int i = 0; i < 100; ++i)
  {
    root->connectSlots("first.out", "last.in");
    Group::connectAcrossGroups(root->getElementAs<Step>("other pulse")->getOutputSlot("out"),
                               nested->getInputSlot("in"));
    // Removed below while its input is still connected, so the removal has to deal with that
    // connection as well.
    const auto extra = boost::make_shared<Copy>();
    root->add(extra, "extra");
    Group::connectAcrossGroups(nested->getOutputSlot("out"), extra->getInputSlot("in"));
    last->setName("renamed");
    last->callReset();
    last->setName("last");
    root->disconnectSlots("first.out", "last.in");
    root->remove(extra);
    Group::disconnectAcrossGroups(root->getElementAs<Step>("other pulse")->getOutputSlot("out"),
                                  nested->getInputSlot("in"));
  }
  // The rounds end with this connection cut, so it is restored before the last step is expected to
  // run.
  root->connectSlots("first.out", "last.in");
  const int runs = last->numberOfRuns;
  waitFor([&] { return last->numberOfRuns > runs + 10; });
  root->stopTriggers(true);
  // After stopping, the state must be clear. The annotation is printed because it would tell the
  // reason for any other state.
  EXPECT_EQ(Triggerable::STATE_CLEAR, first->getState()) << first->getStateAnnotation();
  root->setLoopMode(aux::LoopMode::FakeDT);
}

TEST(RunningArchitectureDeathTest, mayRunUntilTheProcessEnds)
{
  testing::FLAGS_gtest_death_test_style = "threadsafe";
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
