#include "processing/LoopedTrigger.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "tests/processing/StepTester.h"

#include <QThread>

using namespace lirka;
using namespace lirka::proc;

namespace
{
/// Adds up the time that it is given.
class Clockwork : public Step
{
public:
  Clockwork() : Step(true)
  {
    declareInputCollection("in");
    declareMatrixOutput("out", cv::Mat::zeros(1, 1, CV_32F));
  }

  std::atomic<int> steps{0};
  std::atomic<double> seconds{0};

private:
  void compute(const Arguments& arguments) override
  {
    if (const auto* time = dynamic_cast<const StepTime*>(&arguments))
    {
      seconds = seconds + time->getStepTime().value();
      ++steps;
    }
  }
};
using ClockworkPtr = boost::shared_ptr<Clockwork>;

template<class Condition> bool waitFor(Condition condition, int milliseconds = 10000)
{
  for (int i = 0; i < milliseconds && !condition(); ++i)
    QThread::msleep(1);
  return condition();
}

class Running : public ::testing::TestWithParam<unsigned int>
{
protected:
  void SetUp() override
  {
    root->postConstructor();
    root->setLoopMode(GetParam());
    root->setDefaultCPUStep(unit::Time::from_value(0.001));
    root->setSimulationTimeStep(unit::Time::from_value(0.01));
  }
  void TearDown() override
  {
    root->stopTriggers(true);
    root->setLoopMode(aux::LoopMode::FakeDT);
  }

  ClockworkPtr add(const std::string& name)
  {
    const auto step = boost::make_shared<Clockwork>();
    root->add(step, name);
    return step;
  }

  const GroupPtr root = boost::make_shared<Group>();
};
}

TEST_P(Running, drivesLoopedStepsUntilItIsStopped)
{
  const ClockworkPtr first = add("first");
  root->startTriggers(true);
  EXPECT_TRUE(waitFor([&] { return first->steps > 5; }));
  EXPECT_TRUE(first->isStarted());

  // Added and connected while everything runs.
  const ClockworkPtr second = add("second");
  root->connectSlots("first.out", "second.in");
  EXPECT_TRUE(waitFor([&] { return second->steps > 5; }));
  EXPECT_TRUE(second->isStarted());

  root->stopTriggers(true);
  EXPECT_FALSE(root->isAnyTriggerRunning());
  EXPECT_FALSE(first->isStarted());
  const int steps = first->steps;
  EXPECT_FALSE(waitFor([&] { return first->steps != steps; }, 50));
  EXPECT_NE(Triggerable::STATE_FAULT, first->getState()) << first->getStateAnnotation();
}

TEST_P(Running, survivesQuickStartsAndStops)
{
  const ClockworkPtr step = add("step");
  for (int i = 0; i < 20; ++i)
  {
    root->startTriggers(false);
    root->startTriggers(false);
    root->stopTriggers(i % 2 == 0);
  }
  root->stopTriggers(true);
  EXPECT_FALSE(root->isAnyTriggerRunning());
  EXPECT_FALSE(step->isStarted());
}

TEST_P(Running, outlivesTheRemovalOfAStepThatComputes)
{
  const ClockworkPtr first = add("first");
  const ClockworkPtr second = add("second");
  root->connectSlots("first.out", "second.in");
  root->startTriggers(true);
  for (int i = 0; i < 10; ++i)
  {
    ASSERT_TRUE(waitFor([&, steps = int(first->steps)] { return first->steps > steps; }));
    root->remove(second);
    EXPECT_FALSE(second->isStarted());
    root->add(second, "second");
    root->connectSlots("first.out", "second.in");
  }
}

INSTANTIATE_TEST_SUITE_P(InLoopMode, Running, ::testing::Values(aux::LoopMode::RealDT, aux::LoopMode::FakeDT));

TEST(LoopedTrigger, hasItsStepsDoneInSimulatedTime)
{
  const auto root = boost::make_shared<Group>();
  root->postConstructor();
  root->setLoopMode(aux::LoopMode::FakeDT);
  root->setSimulationTimeStep(unit::Time::from_value(0.01));
  const auto step = boost::make_shared<Clockwork>();
  root->add(step, "step");
  for (int i = 0; i < 7; ++i)
    root->stepTriggers();
  EXPECT_EQ(7, step->steps);
  EXPECT_NEAR(0.07, step->seconds, 1e-9);
}
