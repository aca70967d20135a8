/*
 * Checks how a stepper drives looped triggers: together, on a thread for each, slowed down or in
 * batch mode, and with recordings that fit their times. Small step classes note, show or delay
 * their computations, and the fixture spreads two of them over two triggers. Most tests go through
 * runFor(), which waits for the counter of the second step; the last one starts the triggers
 * itself. The clock and the recorder are singletons, so settings outlive a test unless they are
 * taken back.
 */
#include "processing/TriggerStepper.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/Recorder.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "tests/processing/RobotSet.h"

#include <fstream>
#include <set>
#include <unistd.h>

using namespace lirka;
using namespace lirka::proc;

namespace
{
/// Notes the moments for which it computes.
class Diary : public Step
{
public:
  Diary() : Step(true) {}

  // Written by the thread of the trigger without a lock, so tests read it only after runFor() has
  // returned. The counters are atomic because runFor() polls one while the stepper runs.
  std::vector<double> stamps;
  std::atomic<size_t> count{0};
  std::atomic<int> starts{0};
  std::atomic<int> stops{0};
  std::set<pid_t> threads;

private:
  void compute(const Arguments& arguments) override
  {
    const auto& time = dynamic_cast<const StepTime&>(arguments);
    // The step size that SetUp() gives to the clock.
    EXPECT_DOUBLE_EQ(0.01, time.getStepTime().value());
    stamps.push_back(time.getGlobalTimeStamp().value());
    threads.insert(gettid());
    // Comes last, so that whoever sees the new count knows that the stamp is stored.
    ++count;
  }
  void onStart() override { ++starts; }
  void onStop() override { ++stops; }
};

/// Takes a while to show the moment for which it computes.
class Watch : public Step
{
public:
  Watch() : Step(true) {}

private:
  void compute(const Arguments& arguments) override
  {
    // Widens the time in which the output still shows the former cycle, so that a recording made
    // too early is noticed.
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    mOutput->getData().at<float>(0) = dynamic_cast<const StepTime&>(arguments).getGlobalTimeStamp().value();
  }
  const aux::MatDataPtr mOutput = declareMatrixOutput("time", cv::Mat::zeros(1, 1, CV_32F));
};

/// Holds up whichever thread comes first to the cycle at 0.01 s.
class Straggler : public Step
{
public:
  explicit Straggler(std::atomic<bool>& hasHeldUp) : Step(true), mHasHeldUp(hasHeldUp) {}

private:
  void compute(const Arguments& arguments) override
  {
    const double moment = dynamic_cast<const StepTime&>(arguments).getGlobalTimeStamp().value();
    // The limit lies halfway between the cycles at 0 and 0.01 s, so rounding does not matter. The
    // exchange returns the former value: of two threads that arrive together, just one finds false
    // and sleeps.
    if (moment > 0.005 && !mHasHeldUp.exchange(true))
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
  }
  std::atomic<bool>& mHasHeldUp;
};

class Stepping : public ::testing::Test
{
protected:
  void SetUp() override
  {
    root->postConstructor();
    clock->setSimulationStepSize(unit::Time::from_value(0.01));
    root->create("lirka.processing.LoopedTrigger", "other");
    root->add(first, "first");
    root->add(second, "second");
    root->connectTrigger(root->getElementAs<LoopedTrigger>("other"), second);
    // Comes last, because the list has to contain the trigger "other" created above.
    stepper.setTriggers(root->listLoopedTriggers(false));
  }
  // The clock lives on after the fixture and would carry the batch mode into the next test.
  void TearDown() override { clock->setBatchMode(false); }

  // Runs for at least this many cycles of the second step; more may pass before stop() takes
  // effect.
  void runFor(size_t steps)
  {
    const size_t end = second->count + steps;
    stepper.run();
    // Running twice must count as once: letsAllTriggersMoveTogether calls runFor() twice, hence
    // run() four times, and expects two starts.
    stepper.run();
    while (second->count < end)
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    stepper.stop();
  }

  const boost::shared_ptr<aux::GlobalClock> clock = aux::Singleton<aux::GlobalClock>::getInstance();
  const GroupPtr root = boost::make_shared<Group>();
  const boost::shared_ptr<Diary> first = boost::make_shared<Diary>();
  const boost::shared_ptr<Diary> second = boost::make_shared<Diary>();
  TriggerStepper stepper;
};
}

TEST_F(Stepping, letsAllTriggersMoveTogether)
{
  clock->setBatchMode(true);
  const double begin = clock->getTime().value();
  runFor(10);
  EXPECT_FALSE(stepper.isRunning());
  EXPECT_FALSE(clock->isRunning());
  runFor(10);
  // Equal lists also mean that stopping leaves neither trigger a cycle ahead.
  EXPECT_EQ(first->stamps, second->stamps);
  EXPECT_EQ(2, second->starts);
  EXPECT_EQ(2, second->stops);
  // The second run goes on where the first one ended, without a gap or a repeated moment: entry 0
  // is begin + 0.01, entry 10 is begin + 0.11.
  for (size_t i = 0; i < second->stamps.size(); ++i)
    EXPECT_NEAR(begin + 0.01 * (i + 1), second->stamps[i], 1e-9);
}

TEST_F(Stepping, keepsOneThreadForEachTrigger) // Each new one would cost memory for good.
{
  clock->setBatchMode(true);
  runFor(10);
  EXPECT_EQ(1, first->threads.size());
  EXPECT_EQ(1, second->threads.size());
  EXPECT_NE(first->threads, second->threads);
}

TEST_F(Stepping, takesItsTimeOutsideBatchModeAndWhileRobotsObey)
{
  const test::RobotSet robot{{"base", test::VEHICLE}};
  for (const bool hasRobot : {false, true})
  {
    if (hasRobot)
    {
      const auto base = robot.start("base");
      base->waitForWholeStep(); // The first one asks for new commands.
      base->exchangeCommander(this);
    }
    // The first round is slow for want of the batch mode; the second has that mode on, but a robot
    // under command.
    clock->setBatchMode(hasRobot);
    const auto begin = std::chrono::steady_clock::now();
    runFor(5);
    EXPECT_GE(std::chrono::steady_clock::now() - begin, std::chrono::milliseconds(80)) << hasRobot;
  }
}

TEST_F(Stepping, isAsSlowAsUsersWantToWatchIt)
{
  const auto secondsOf = [&](int steps, double shortestStep) {
    clock->setMinimumComputationTime(unit::Time::from_value(shortestStep));
    const auto begin = std::chrono::steady_clock::now();
    runFor(steps);
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count();
  };
  // Between three cycles lie two full pauses, 2 * 0.1 s = 0.2 s; the third need not be waited out.
  EXPECT_GE(secondsOf(3, 0.1), 0.2);
  EXPECT_LT(secondsOf(1, 5), 2) << "It stops without waiting for the rest of the step.";
  // Four pauses in 0.08 s make at least 20 ms each, although the minimum asked for is a
  // nanosecond.
  EXPECT_GE(secondsOf(5, 1e-9), 0.08) << "Only the batch mode is faster than usual.";
  clock->setMinimumComputationTime(unit::Time::from_value(0));
}

TEST_F(Stepping, letsRecordingsShowWhatBelongsToTheirTimes)
{
  const auto watch = boost::make_shared<Watch>();
  root->add(boost::make_shared<Watch>(), "one before it");
  root->add(watch, "watch");
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  // Not a multiple of the step of 0.01 s, so that the recording interval and the cycles drift
  // against each other.
  recorder->registerData(watch->getOutput("time"), unit::Time::from_value(0.031), "watch");
  recorder->start();
  for (const bool isBatch : {false, true})
  {
    clock->setBatchMode(isBatch);
    runFor(50);
  }
  recorder->stop();
  recorder->clear();
  std::ifstream file(recorder->getOutputDirectory() + "/watch.csv");
  std::string header;
  std::getline(file, header);
  int right = 0, wrong = 0;
  char unit, comma;
  // A row such as "0.04 s,0.04" is read as time, unit, comma and value, and counts as right. With
  // the value of the cycle before, 0.03, it would be off by 0.01 and count as wrong. The loop ends
  // at the first row that cannot be read.
  for (double time = 0, shown = 0; file >> time >> unit >> comma >> shown;)
    ++(std::abs(time - shown) < 0.001 ? right : wrong);
  // Keeps an empty recording from passing.
  EXPECT_GT(right, 10);
  EXPECT_EQ(0, wrong);
}

TEST_F(Stepping, isRecordedOnceForEachCycleAlsoWhereUsersStartThreadsOneByOne)
{
  std::atomic<bool> hasHeldUp{false};
  const auto straggler = boost::make_shared<Straggler>(hasHeldUp);
  root->add(boost::make_shared<Straggler>(hasHeldUp), "straggler");
  root->add(straggler, "straggler of the other thread");
  root->connectTrigger(root->getElementAs<LoopedTrigger>("other"), straggler);
  const auto data = boost::make_shared<aux::MatData>(cv::Mat::zeros(1, 1, CV_32F));
  const auto recorder = aux::Singleton<aux::Recorder>::getInstance();
  recorder->registerData(data, unit::Time::from_value(0.02), "data");
  recorder->start();
  // Time has to begin at 0 for the rows expected below.
  clock->reset();
  for (const LoopedTriggerPtr& trigger : root->listLoopedTriggers(false))
    trigger->start();
  while (clock->getTime() < unit::Time::from_value(0.05))
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  root->stopTriggers(true);
  recorder->stop();
  recorder->clear();
  std::ifstream file(recorder->getOutputDirectory() + "/data.csv");
  std::vector<std::string> rows;
  for (std::string row; std::getline(file, row);)
    rows.push_back(row);
  // Stops the test here if there are too few rows, since the iterators below reach up to the
  // fourth.
  ASSERT_GT(rows.size(), 4);
  // The first row is the header and is skipped. If both threads recorded the cycle in which one is
  // held up, "0.01 s" would appear twice.
  EXPECT_EQ((std::vector<std::string>{"0.01 s,0", "0.02 s,0", "0.03 s,0"}),
            std::vector<std::string>(rows.begin() + 1, rows.begin() + 4));
}
