/*
 * Runs short loops and checks which durations each loop mode hands to its steps, and how the
 * thread stops, restarts, reads its configuration and guards its parameters. A subclass of the
 * looped thread stores the durations in the worker thread and requests the end itself after a set
 * number of steps; the tests read the stored values once the loop has ended. Other tests pass a
 * lambda as the step instead. Delays are real sleeps, so expectations on measured time are bounds
 * and not exact values.
 */
#include "auxiliaries/LoopFunctionInThread.h"

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Settings.h"
#include "tests/LogRecorder.h"

#include <boost/date_time/posix_time/posix_time_types.hpp>
#include <boost/property_tree/ptree.hpp>
#include <cmath>
#include <gtest/gtest.h>

using namespace lirka::aux;
using lirka::unit::Time;

namespace
{
Time seconds(double number) { return Time::from_value(number); }

void sleepFor(int milliseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds)); }

/// Notes the times that its steps receive. The first step takes 25 ms.
class Recorder : public LoopedThread
{
public:
  explicit Recorder(unsigned int loopMode, size_t numberOfSteps = 3)
    : LoopedThread(loopMode, seconds(0.01), seconds(0.0200004)),
      mNumberOfSteps(numberOfSteps)
  {}
  // The loop calls the overriding step(), which uses members of this class. Both are gone when the
  // base destructor runs, so the thread has to end here.
  ~Recorder() override { stop(); }

  void step(Time time) override
  {
    times.push_back(time.value());
    if (times.size() == 1)
      sleepFor(25);
    // An exact match requests the end once. With 0 as the number it would never hold, as the size
    // is at least 1 here, and run() would go on waiting.
    if (times.size() == mNumberOfSteps)
      requestStop();
  }
  // Waits for the end before it returns the vector, which the worker fills without a lock. The
  // times are not cleared, so a second run would never meet the stop condition: each run needs a
  // new object.
  const std::vector<double>& run()
  {
    start();
    wait();
    return times;
  }

  std::vector<double> times;

private:
  const size_t mNumberOfSteps;
};

class LoopedThreadTest : public ::testing::Test
{
protected:
  // The settings are a singleton, so a factor left over from one test would reach the next.
  ~LoopedThreadTest() override { settings->setGlobalTimeFactor(1); }

  const boost::shared_ptr<Settings> settings = Singleton<Settings>::getInstance();
  const LogRecorder log;
};

bool isMultiple(double number, double unit)
{
  // The quotient is compared with a tolerance, as 0.001 has no exact binary form. The second
  // condition rejects 0, which would otherwise count as a multiple.
  return std::abs(number / unit - std::round(number / unit)) < 1e-9 && number > 0.5 * unit;
}
}

TEST_F(LoopedThreadTest, keepsItsParametersWhileItsOwnerComputes)
{
  const auto owner = boost::make_shared<Configurable>();
  const auto thread = boost::make_shared<Recorder>(LoopMode::FakeDT);
  owner->addConfigurableChild("grabber", thread);
  owner->lockParameters(LOCK_TYPE_WRITE);
  // If the owner had taken this lock, a plain lockForWrite() would hang the test; trying reports
  // it at once.
  QReadWriteLock* const lock = thread->LoopedThread::getParameter("step size")->getLock();
  EXPECT_TRUE(lock->tryLockForWrite());
  lock->unlock();
  owner->unlockParameters(LOCK_TYPE_WRITE);
}

TEST_F(LoopedThreadTest, handsEachModesTimeToTheSteps)
{
  settings->setGlobalTimeFactor(2);
  // Bounds in seconds for the second step, which follows the 25 ms of the first. The time factor
  // doubles them to 0.05 for RealTime, while RealDT leaves them at 0.025. Fixed counts whole steps
  // of 0.01, so 25 ms become three steps and 3 * 0.01 * 2 = 0.06. FakeDT gives 0.01 * 2 however
  // late the step is.
  const struct
  {
    unsigned int mode;
    double shortestAfterLateStep, longestAfterLateStep;
    bool countsSteps;
  } cases[] = {{LoopMode::RealTime, 0.05, 10, false},     {LoopMode::Fixed, 0.06, 10, true},
               {LoopMode::FixedAdaptive, 0.03, 10, true}, {LoopMode::Simulated, 0.002, 0.002, false},
               {LoopMode::RealDT, 0.025, 10, true},       {LoopMode::FakeDT, 0.02, 0.02, true}};
  for (const auto& row : cases)
  {
    SCOPED_TRACE(row.mode);
    Recorder thread(row.mode);
    const std::vector<double> times = thread.run();
    ASSERT_EQ(times.size(), 3u);
    EXPECT_GE(times[1], row.shortestAfterLateStep);
    EXPECT_LE(times[1], row.longestAfterLateStep);
    EXPECT_GE(thread.getNumberOfStepsMissed(), row.countsSteps ? 1 : 0);
    EXPECT_EQ(std::isnan(thread.getAverageStepsTaken()), !row.countsSteps);
  }
}

TEST_F(LoopedThreadTest, countsEveryStepSizeOnceInFixedSteps)
{
  Recorder thread(LoopMode::Fixed, 50);
  thread.setStepSize(seconds(0.001));
  const auto begin = std::chrono::steady_clock::now();
  double sum = 0;
  for (const double time : thread.run())
  {
    EXPECT_TRUE(isMultiple(time, 0.001)) << time;
    sum += time;
  }
  const std::chrono::duration<double> passed = std::chrono::steady_clock::now() - begin;
  // The second step makes up for the 25 ms of the first, and 48 steps of at least 0.001 follow,
  // which gives 0.073. The sum may not exceed the real time either, or a step size was counted
  // twice.
  EXPECT_GE(sum, 0.025 + 48 * 0.001);
  EXPECT_LE(sum, passed.count());
  EXPECT_NEAR(thread.getAverageStepsTaken() * 50, sum / 0.001, 1e-6);
}

TEST_F(LoopedThreadTest, tellsInUniversalTimeWhatTheLastStepCovered)
{
  Recorder thread(LoopMode::Fixed);
  EXPECT_EQ(thread.getNumberOfStepsMissed(), -2);
  EXPECT_EQ(thread.getAverageStepsTaken(), 0);
  EXPECT_THROW(thread.getLastTimeStepEnd(), FailedAssertionException);
  EXPECT_THROW(thread.waitUntilStepped(), FailedAssertionException);

  const auto begin = boost::posix_time::microsec_clock::universal_time();
  thread.run();
  const auto end = boost::posix_time::microsec_clock::universal_time();
  EXPECT_GT(thread.getLastTimeStepStart(), begin);
  EXPECT_LE(thread.getLastTimeStepEnd(), end);
  EXPECT_NEAR(thread.getLastTimeStepDuration().total_microseconds() * 1e-6, thread.times.back(), 1e-6);
}

TEST_F(LoopedThreadTest, endsAtOnceDuringALongPause)
{
  LoopFunctionInThread thread([](Time) { FAIL() << "The first step is due in an hour."; });
  thread.setStepSize(seconds(3600));
  thread.start();
  std::thread stopper([&] {
    sleepFor(5);
    thread.requestStop();
  });
  // Has to return although no step was made; otherwise the test would block for the hour.
  thread.waitUntilStepped();
  EXPECT_FALSE(thread.isRunning());
  stopper.join();
}

TEST_F(LoopedThreadTest, waitsForAStepOfThePresentRun)
{
  std::atomic<int> steps{0};
  LoopFunctionInThread thread([&](Time) { ++steps; });
  for (int run = 0; run < 5; ++run)
  {
    steps = 0;
    thread.start();
    thread.waitUntilStepped();
    // A wait that took a step of the run before for its own could return while the counter is
    // still 0.
    EXPECT_GE(steps, 1);
    thread.stop();
  }
}

TEST_F(LoopedThreadTest, survivesWhatItsFileSays)
{
  const auto run = [](const std::string& mode, const std::string& stepSize) {
    const boost::shared_ptr<Recorder> thread(new Recorder(LoopMode::RealDT));
    ConfigurationNode node;
    thread->writeConfiguration(node);
    node.find("loop mode")->second.data() = mode;
    node.find("step size")->second.data() = stepSize;
    thread->readConfiguration(node);
    return thread->run().size();
  };
  const std::string warning = "Step size is zero in lirka::aux::LoopMode::Fixed, defaulting to one millisecond.";
  for (const char* mode : {"Fixed", "FixedAdaptive", "real deltaT", "fake deltaT"})
  {
    // Index of the next warning, so that at() throws if reading adds none.
    const size_t warnings = log.warnings().size();
    EXPECT_EQ(run(mode, "0 s"), 3u) << mode;
    EXPECT_EQ(log.warnings().at(warnings), warning);
  }
  EXPECT_EQ(run("Simulated", "-1 s"), 3u);
  EXPECT_EQ(run("realtime", "0.01 s"), 3u) << "a misspelt mode gives the default";
  EXPECT_TRUE(log.errors().empty());
}

TEST_F(LoopedThreadTest, keepsParametersConstantWhileItRuns)
{
  const std::vector<std::string> all = {"step size", "idle time", "simulated time", "loop mode",
                                        "use default CPU step"};
  const auto constants = [&](LoopedThread& thread) {
    std::vector<std::string> names;
    for (const std::string& name : all)
      if (thread.getParameter(name)->isConstant())
        names.push_back(name);
    return names;
  };
  const std::vector<std::string> kept = {"step size", "idle time", "simulated time"};
  for (const unsigned int mode : {LoopMode::RealDT, LoopMode::FakeDT})
  {
    Recorder thread(mode);
    EXPECT_TRUE(constants(thread).empty());
    thread.connectToStartSignal([&] { EXPECT_EQ(constants(thread), all); });
    thread.run();
    // After the run the loop mode is free again, but the three time settings stay constant, and
    // for FakeDT the CPU step setting as well.
    std::vector<std::string> expected = kept;
    if (mode == LoopMode::FakeDT)
      expected.push_back("use default CPU step");
    EXPECT_EQ(constants(thread), expected);
  }
}

TEST_F(LoopedThreadTest, makesSingleStepsOnlyWhileItDoesNotRun)
{
  std::vector<double> times;
  std::atomic<bool> mayEnd{false};
  LoopFunctionInThread thread([&](Time time) {
    times.push_back(time.value());
    // Single steps return at once, as the loop is not running. In a run the step spins until
    // mayEnd is set, so the run cannot end before singleStep() is called.
    while (thread.isRunningNolocking() && !mayEnd)
      std::this_thread::yield();
  });
  thread.setStepSize(seconds(0.0005)); // is set to its lower limit
  thread.singleStep();
  thread.getParameterAs<EnumParameter>("loop mode")->setValue(LoopMode::Simulated);
  thread.setSimulatedTime(seconds(0.007));
  thread.singleStep();
  EXPECT_EQ(times, (std::vector<double>{0.001, 0.007}));

  thread.start();
  thread.singleStep();
  EXPECT_EQ(log.warnings(), std::vector<std::string>{"LoopedThread is already running, singleStep has no effect"});
  mayEnd = true;
}

TEST_F(LoopedThreadTest, reportsALoopThatCouldNotKeepItsPaceButNoSingleLateStep)
{
  for (const double stepSize : {0.01, 0.02})
  {
    const LogRecorder log;
    Recorder thread(LoopMode::Fixed);
    thread.setStepSize(seconds(stepSize));
    thread.run();
    const auto warnings = log.warnings();
    // A first step of 25 ms passes the end of two steps of 10 ms but only of one of 20 ms, and a
    // single miss gives no warning.
    EXPECT_EQ(warnings.size(), thread.getNumberOfStepsMissed() > 1 ? 1u : 0u) << stepSize;
    for (const std::string& warning : warnings)
      EXPECT_EQ(warning.find("The system was not fast enough to stay to scheduled thread timing. "), 0u);
  }
}
