/*
 * Lets LoopedTrigger threads drive steps in real time (RealDT) and in simulated time (FakeDT), and
 * checks which steps run, how much time they are given and when they stop. Clockwork records steps
 * and seconds on the driving thread while the test polls them through waitFor. A step in a group
 * can be driven by the group's "default thread", and connectTrigger assigns it to another trigger.
 * Tests that switch to real time return to FakeDT at their end, after the triggers have been
 * stopped.
 */
#include "processing/LoopedTrigger.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/exceptions.h"
#include "tests/processing/StepTester.h"

#include <QThread>
#include <future>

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

  // Atomic, because the threads of triggers write these while the test reads them, and the test
  // sets the flag while a step computes.
  std::atomic<int> steps{0};
  std::atomic<double> seconds{0};
  std::atomic<bool> isHanging{false};

private:
  void compute(const Arguments& arguments) override
  {
    // Blocks the driving thread inside a computation until the test clears the flag.
    while (isHanging)
      QThread::msleep(1);
    // Only arguments that carry a step time count, so a computation for another reason changes
    // neither sum.
    if (const auto* time = dynamic_cast<const StepTime*>(&arguments))
    {
      seconds = seconds + time->getStepTime().value();
      ++steps;
    }
  }
};
using ClockworkPtr = boost::shared_ptr<Clockwork>;

// Polls about once a millisecond and asks once more at the end. A condition that must stay false
// therefore costs the whole limit, which is why such checks pass a small one.
template<class Condition> bool waitFor(Condition condition, int milliseconds = 10000)
{
  for (int i = 0; i < milliseconds && !condition(); ++i)
    QThread::msleep(1);
  return condition();
}

// Runs its tests once per loop mode, with the mode as parameter. Real steps are set to 1 ms and
// simulated ones to 10 ms.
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
    // Stops the threads before the mode changes, also when a failed assertion has left a test
    // early with its triggers running.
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
  // Waits 50 ms for a further step, which must not come once the triggers are stopped.
  EXPECT_FALSE(waitFor([&] { return first->steps != steps; }, 50));
  EXPECT_NE(Triggerable::STATE_FAULT, first->getState()) << first->getStateAnnotation();
}

TEST_P(Running, survivesQuickStartsAndStops)
{
  const ClockworkPtr step = add("step");
  for (int i = 0; i < 20; ++i)
  {
    // The second start meets triggers that are starting or running already. Even rounds then pass
    // true to the stop and odd ones false, so that the next start may also meet a stop under way.
    root->startTriggers(false);
    root->startTriggers(false);
    root->stopTriggers(i % 2 == 0);
  }
  // The last round passed false, so this call with true has to come before the final state can be
  // checked.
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
    // The count is captured when the lambda is made, so each round waits for a step newer than the
    // last reconnection. The removal thus hits a thread that is at work, at a moment that differs
    // from round to round.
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
  // No waiting is needed: stepTriggers has done its step when it returns. Seven steps of 0.01 s
  // make 0.07 s.
  EXPECT_EQ(7, step->steps);
  EXPECT_NEAR(0.07, step->seconds, 1e-9);
  // The totals go on from the seven steps above: one step after each reset of the clock gives 8
  // and then 9. A step left out because its simulated time had occurred before would make the
  // count fall behind.
  for (int steps : {8, 9}) // The second trial begins at the time at which the first one has ended.
  {
    aux::globalClock()->reset(); // as each trial of an experiment does, perhaps without a reset of the steps
    root->stepTriggers();
    EXPECT_EQ(steps, step->steps);
  }
}

// Gives three steps a trigger each but starts only two of these, so simulated time must advance
// without waiting for the idle one.
TEST(LoopedTrigger, letsSimulatedTimePassAlsoWithoutAllOthers)
{
  const auto root = boost::make_shared<Group>();
  root->postConstructor();
  root->setLoopMode(aux::LoopMode::FakeDT);
  root->setSimulationTimeStep(unit::Time::from_value(0.01));
  std::vector<ClockworkPtr> steps;
  for (const char* name : {"first", "second", "idle"})
  {
    root->create("lirka.processing.LoopedTrigger", name);
    steps.push_back(boost::make_shared<Clockwork>());
    root->add(steps.back(), std::string(name) + " step");
    root->connectTrigger(root->getElementAs<LoopedTrigger>(name), steps.back());
  }
  const double begin = aux::globalClock()->getTime().value();
  for (const char* name : {"first", "second"})
    root->getElementAs<LoopedTrigger>(name)->start();
  EXPECT_TRUE(waitFor([&] { return steps[0]->steps > 10 && steps[1]->steps > 10; }));
  root->stopTriggers(true);
  EXPECT_EQ(0, steps[2]->steps);
  const double passed = aux::globalClock()->getTime().value() - begin;
  // Allows for one simulated step of 0.01 s and a little rounding.
  EXPECT_GE(passed + 0.011, std::max(steps[0]->seconds, steps[1]->seconds)) << "but for the moment of the start";
  // Both triggers share one passage of time. If each has made 11 steps of 0.01 s, about 0.11 s
  // have passed and not the sum of 0.22 s.
  EXPECT_LT(passed, steps[0]->seconds + steps[1]->seconds);

  root->getElementAs<LoopedTrigger>("first")->start();
  // Only the first trigger runs at this point. It has to resume after the reset, while the idle
  // one must not be started by it.
  root->reset(); // lets those go on that ran
  EXPECT_TRUE(waitFor([&, before = int(steps[0]->steps)] { return steps[0]->steps > before + 10; }));
  EXPECT_EQ(0, steps[2]->steps);
  root->stopTriggers(true);
}

TEST(LoopedTrigger, handsOutTheTimeThatPasses)
{
  const auto root = boost::make_shared<Group>();
  root->postConstructor();
  root->setLoopMode(aux::LoopMode::RealDT);
  root->setDefaultCPUStep(unit::Time::from_value(0.001));
  const auto step = boost::make_shared<Clockwork>();
  root->add(step, "step");
  const LoopedTriggerPtr trigger = step->getLoopedTrigger();
  // The beginning is captured here, before the trigger starts, so the measured time is an upper
  // bound for what the step may receive.
  const auto seconds = [begin = std::chrono::steady_clock::now()] {
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
  };
  trigger->start();
  ASSERT_TRUE(waitFor([&] { return step->steps > 60; }));
  // Taken before the stop. The step must have been given more than half of the time up to here,
  // which leaves room for a slow start.
  const double least = seconds() / 2;
  trigger->stop();
  EXPECT_LT(least, step->seconds);
  EXPECT_GT(seconds(), step->seconds);
  EXPECT_EQ(50u, trigger->getStatistics()->size());
  // The statistics hold 50 entries although more than 60 steps were made, so 50 times their
  // average must stay below the total.
  EXPECT_LT(50 * trigger->getStatistics()->getAverage().value(), step->seconds);
  root->setLoopMode(aux::LoopMode::FakeDT);
}

// Compares how often the step is triggered with how often it computes with a step time. Equal
// counts mean that no trigger was lost, even at steps of 1 ms.
TEST(LoopedTrigger, losesNoneOfTheShortestStepsInRealTime)
{
  struct Counter : Clockwork
  {
    void onTrigger(ArgumentsPtr arguments, TriggerPtr trigger) override
    {
      Clockwork::onTrigger(arguments, trigger);
      ++calls;
    }
    // Shifts the beginning of the steps against the clock by 0, 100 and so on up to 900
    // microseconds in ten runs. The delay changes only between a stop and the next start, so it
    // needs no atomic.
    void onStart() override { QThread::usleep(delay); }
    std::atomic<int> calls{0};
    unsigned int delay = 0;
  };
  const auto root = boost::make_shared<Group>();
  root->setLoopMode(aux::LoopMode::RealDT);
  const auto step = boost::make_shared<Counter>();
  root->add(step, "step");
  step->getLoopedTrigger()->setStepSize(unit::Time::from_value(0.001));
  // In some of these runs the steps come just as the clock counts another millisecond.
  for (; step->delay < 1000; step->delay += 100)
  {
    root->startTriggers(true);
    EXPECT_TRUE(waitFor([&, before = int(step->calls)] { return step->calls > before + 100; }));
    root->stopTriggers(true);
  }
  EXPECT_EQ(step->calls, step->steps);
  root->setLoopMode(aux::LoopMode::FakeDT);
}

// Two threads reach the same step, one every 2 ms and one every 5 ms. If each handed out all the
// time that passes, the step would add up about twice the real time.
TEST(LoopedTrigger, handsOutTheTimeOnceToStepsInsideGroups)
{
  const auto root = boost::make_shared<Group>();
  root->postConstructor();
  root->setLoopMode(aux::LoopMode::RealDT);
  root->setDefaultCPUStep(unit::Time::from_value(0.002));
  const auto inner = boost::make_shared<Group>();
  inner->postConstructor();
  root->add(inner, "inner");
  const auto step = boost::make_shared<Clockwork>();
  inner->add(step, "step"); // which the thread of the root drives through the group
  const auto thread = boost::make_shared<LoopedTrigger>();
  // The trigger has to leave the default before a step size of its own takes effect.
  thread->setUseDefaultCPUStepSize(false);
  thread->setStepSize(unit::Time::from_value(0.005));
  inner->add(thread, "thread");
  inner->connectTrigger(thread, step);
  const auto begin = std::chrono::steady_clock::now();
  root->startTriggers(true);
  EXPECT_TRUE(waitFor([&] { return step->steps > 40; }));
  root->stopTriggers(true);
  EXPECT_GT(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count(), step->seconds);
  root->setLoopMode(aux::LoopMode::FakeDT);
}

TEST(LoopedTrigger, goesOnInsideAGroupWhenTheThreadsAroundItAreStopped)
{
  const auto root = boost::make_shared<Group>(), inner = boost::make_shared<Group>();
  root->setLoopMode(aux::LoopMode::RealDT);
  root->add(inner, "inner");
  const auto step = boost::make_shared<Clockwork>();
  inner->add(step, "step");
  const auto thread = boost::make_shared<LoopedTrigger>();
  inner->add(thread, "thread");
  inner->connectTrigger(thread, step);
  int stops = 0;
  QObject::connect(root.get(), &Group::allTriggersStopped, [&] { ++stops; });
  root->startTriggers(true);
  // Stops just one of the two triggers. The count below is captured after this, so the further
  // steps must come from the thread in the inner group.
  root->getElementAs<LoopedTrigger>("default thread")->stop();
  EXPECT_TRUE(waitFor([&, before = int(step->steps)] { return step->steps > before + 3; }, 2000));
  EXPECT_TRUE(root->isAnyTriggerRunning());
  EXPECT_EQ(0, stops);
  thread->stop();
  // The signal is due once, when the last running trigger has stopped, and not when the first one
  // has.
  EXPECT_EQ(1, stops);
  EXPECT_FALSE(aux::globalClock()->isRunning());
  root->setLoopMode(aux::LoopMode::FakeDT);
}

TEST(LoopedTrigger, isStoppedWhileTheStepOfAnotherHangs)
{
  const auto root = boost::make_shared<Group>();
  root->setLoopMode(aux::LoopMode::RealDT);
  const auto hanging = boost::make_shared<Clockwork>(), other = boost::make_shared<Clockwork>();
  const auto thread = boost::make_shared<LoopedTrigger>();
  root->add(hanging, "hanging");
  root->add(other, "other");
  root->add(thread, "thread behind that one");
  root->connectTrigger(thread, other);
  hanging->isHanging = true;
  root->startTriggers(true);
  EXPECT_TRUE(waitFor([&] { return other->steps > 3; }));
  // The stop may have to wait for the hanging step, so the test watches meanwhile whether the
  // other step is stopped without that delay.
  const std::future<void> stop = std::async([&] { root->stopTriggers(true); });
  EXPECT_TRUE(waitFor([&] { return !other->isStarted(); }, 2000)) << "A robot would go on.";
  // Has to come before the wait, as the computation loops until the flag is cleared.
  hanging->isHanging = false;
  stop.wait();
  root->setLoopMode(aux::LoopMode::FakeDT);
}

TEST(LoopedTrigger, drivesNothingOutsideItsGroupWhichFilesCouldNotName)
{
  const auto root = boost::make_shared<Group>();
  const auto inner = boost::make_shared<Group>();
  root->add(inner, "inner");
  const auto inside = boost::make_shared<Clockwork>(), outside = boost::make_shared<Clockwork>();
  const auto trigger = boost::make_shared<LoopedTrigger>(), outerTrigger = boost::make_shared<LoopedTrigger>();
  root->add(outside, "outside");
  root->add(outerTrigger, "trigger");
  inner->add(inside, "inside");
  inner->add(trigger, "trigger");
  // A group refuses to connect its trigger to a step outside of it, and the step keeps the trigger
  // that it had. The reverse is allowed: the outer group may drive a step further inside.
  EXPECT_THROW(inner->connectTrigger(trigger, outside), InvalidTriggerConnectionException);
  EXPECT_EQ("default thread", outside->getLoopedTrigger()->getName());
  root->connectTrigger(outerTrigger, inside);
  EXPECT_EQ(outerTrigger, inside->getLoopedTrigger());
}

TEST(LoopedTrigger, startsAndStopsOnceWhoeverIsConnectedWhileItStarts)
{
  const auto root = boost::make_shared<Group>();
  root->postConstructor();
  const auto first = boost::make_shared<Clockwork>();
  const auto late = boost::make_shared<Clockwork>();
  root->add(first, "first");
  const LoopedTriggerPtr trigger = first->getLoopedTrigger();
  // Adds a step in the middle of the start, when the trigger may already have gone through its
  // steps.
  QObject::connect(trigger.get(), &LoopedTrigger::triggerStarting, [&] { root->add(late, "late"); });
  // Start and quit are called directly, so the test runs on its own thread and the states can be
  // checked at once.
  trigger->prepareStart();
  EXPECT_TRUE(late->isStarted());
  trigger->processQuit();
  EXPECT_FALSE(late->isStarted());
}

TEST(LoopedTrigger, keepsAStepSizeOfItsOwn)
{
  const auto clock = aux::Singleton<aux::GlobalClock>::getInstance();
  clock->setLoopMode(aux::LoopMode::RealDT);
  const auto trigger = boost::make_shared<LoopedTrigger>(unit::Time::from_value(0.05));
  // The parameter is constant, and thus locked for users, while the trigger runs or follows the
  // default step size.
  const auto isEditable = [&] { return !trigger->LoopedThread::getParameter("step size")->isConstant(); };
  trigger->setUseDefaultCPUStepSize(false);
  trigger->setStepSize(unit::Time::from_value(0.007));
  trigger->start();
  EXPECT_FALSE(isEditable());
  trigger->stop();
  EXPECT_TRUE(isEditable());
  const auto copy = boost::make_shared<LoopedTrigger>(); // as files and undone deletions make it
  copy->copyFrom(trigger);
  EXPECT_DOUBLE_EQ(0.007, copy->getStepSize().value());
  EXPECT_FALSE(copy->LoopedThread::getParameter("step size")->isConstant());
  trigger->setUseDefaultCPUStepSize(true);
  EXPECT_FALSE(isEditable());
  EXPECT_DOUBLE_EQ(clock->getDefaultCPUStepSize().value(), trigger->getStepSize().value());
  trigger->setUseDefaultCPUStepSize(false);
  // The trigger's own 0.007 s outlasts the time in which the clock's default was in force.
  EXPECT_DOUBLE_EQ(0.007, trigger->getStepSize().value());
  clock->setLoopMode(aux::LoopMode::FakeDT);
}

TEST(LoopedTrigger, letsUsersKeepItFromStartingWithAllWhereThatIsPossible)
{
  const GroupPtr root = boost::make_shared<Group>();
  root->create("lirka.processing.LoopedTrigger", "thread");
  const auto thread = root->getElementAs<LoopedTrigger>("thread");
  const auto startsWithAll = thread->LoopedThread::getParameterAs<aux::BoolParameter>("start with all");
  startsWithAll->setValue(false);
  for (const unsigned int mode : {aux::LoopMode::RealDT, aux::LoopMode::FakeDT})
  {
    root->setLoopMode(mode);
    root->startTriggers(true);
    // Starting gets up to 10 s in simulated time, where it is expected, but only 50 ms in real
    // time, where it should not happen.
    const bool hasStarted = waitFor([&] { return thread->isActive(); }, mode == aux::LoopMode::FakeDT ? 10000 : 50);
    // The refusal holds only where the parameter can be edited; where it is constant, the trigger
    // starts in spite of the value false.
    EXPECT_EQ(hasStarted, startsWithAll->isConstant()) << mode;
    root->stopTriggers(true);
  }
}

TEST(LoopedTrigger, beginsWithTheStepSizesThatItFollows)
{
  const auto clock = aux::globalClock();
  // The clock is shared by the whole program, so its step sizes are kept here and put back at the
  // end.
  const unit::Time before = clock->getDefaultCPUStepSize();
  const unit::Time simulatedBefore = clock->getSimulationStepSize();
  clock->setDefaultCPUStepSize(unit::Time::from_value(0.005));
  clock->setSimulationStepSize(unit::Time::from_value(0.01));
  const auto root = boost::make_shared<Group>();
  root->create("lirka.processing.LoopedTrigger", "added later");
  EXPECT_DOUBLE_EQ(0.005, root->getElementAs<LoopedTrigger>("added later")->getStepSize().value());
  EXPECT_DOUBLE_EQ(0.01, root->getElementAs<LoopedTrigger>("added later")->getFakeStepSize().value());
  clock->setDefaultCPUStepSize(before);
  clock->setSimulationStepSize(simulatedBefore);
}
