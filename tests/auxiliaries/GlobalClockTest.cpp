/*
 * Checks the clock shared by the whole program in its different loop modes, together with its
 * count of steps and the smallest time constant of the fields. The clock is a singleton, so its
 * state outlives a test: the fixture puts it back to a stopped clock at 0 in the mode that the
 * first case expects. Connections made to it have to end with the test that made them.
 */
#include "auxiliaries/GlobalClock.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/Settings.h"
#include "auxiliaries/Timer.h"

#include <boost/smart_ptr/make_shared.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;
using lirka::unit::Time;

namespace
{
class GlobalClockTest : public ::testing::Test
{
protected:
  ~GlobalClockTest() override { enter(LoopMode::FakeDT); }

  /// Stopped and at 0 in the given mode.
  void enter(unsigned int loopMode)
  {
    // Called twice on purpose. The first call may merely switch the mode and let the time go on,
    // while setting the mode that is already active stops the clock and returns it to 0.
    clock->setLoopMode(loopMode);
    clock->setLoopMode(loopMode);
  }
  double time() const { return clock->getTime().value(); }
  // Gives up the processor while waiting. It returns only if the clock advances by itself, so it
  // needs a running clock that follows the wall clock.
  void waitUntilLaterThan(double seconds) const
  {
    while (time() <= seconds)
      std::this_thread::yield();
  }

  const boost::shared_ptr<GlobalClock> clock = Singleton<GlobalClock>::getInstance();
};
}

TEST_F(GlobalClockTest, movesOnlyByAddedTimeUnlessItFollowsTheWallClock)
{
  EXPECT_EQ(clock->getLoopMode(), LoopMode::FakeDT);
  clock->start();
  // 50 * 0.02 = 1, and the exact comparison leaves no room for rounding errors that add up. The
  // pause must not add to it, and added time counts even after stop: 1 + 0.5 = 1.5.
  for (int i = 0; i < 50; ++i)
    clock->addTime(Time::from_value(0.02));
  std::this_thread::sleep_for(std::chrono::milliseconds(3));
  EXPECT_EQ(time(), 1);
  clock->stop();
  clock->addTime(Time::from_value(0.5));
  EXPECT_EQ(time(), 1.5);
}

TEST_F(GlobalClockTest, followsTheWallClockWhileItRuns)
{
  enter(LoopMode::RealDT);
  // Started before the clock, so its elapsed time is an upper bound for what the clock may show.
  const Timer timer;
  clock->start();
  waitUntilLaterThan(0.005);
  // Starting a clock that already runs must not set it back to 0.
  clock->start();
  EXPECT_GT(time(), 0.005);
  clock->stop();
  const double stopped = time();
  EXPECT_LE(stopped, timer.elapsed().value() + 1e-9); // Both can be the same millisecond, rounded differently.
  std::this_thread::sleep_for(std::chrono::milliseconds(3));
  EXPECT_EQ(time(), stopped);
  clock->start();
  EXPECT_GE(time(), stopped);
  waitUntilLaterThan(stopped);
  // Returns the time to 0 but leaves the clock running, so it gets past 0 again without another
  // start.
  clock->reset();
  EXPECT_TRUE(clock->isRunning());
  waitUntilLaterThan(0);
}

TEST_F(GlobalClockTest, goesOnInAnotherLoopModeButStopsWhenItsOwnIsSetAgain)
{
  std::vector<unsigned int> announced;
  // Disconnects at the end of the test body. Without this the clock would still call the lambda
  // when the fixture changes the mode afterwards, and write to a vector that is gone.
  const boost::signals2::scoped_connection connection =
    clock->connectToLoopModeChangedSignal([&](unsigned int mode) { announced.push_back(mode); });
  clock->addTime(Time::from_value(1));
  clock->start();
  clock->setLoopMode(LoopMode::RealDT);
  // Starts from the added 1, so passing 1.002 shows that the new mode goes on from there by the
  // wall clock.
  waitUntilLaterThan(1.002);
  const double before = time();
  clock->setLoopMode(LoopMode::Fixed);
  EXPECT_TRUE(clock->isRunning());
  EXPECT_GE(time(), before);
  // The same mode again stops the clock at 0, and is announced like a real change, hence Fixed
  // appears twice below.
  clock->setLoopMode(LoopMode::Fixed);
  EXPECT_FALSE(clock->isRunning());
  EXPECT_EQ(time(), 0);
  EXPECT_EQ(announced, (std::vector<unsigned int>{LoopMode::RealDT, LoopMode::Fixed, LoopMode::Fixed}));
}

TEST_F(GlobalClockTest, countsTheMostStepsOfARun)
{
  // The clock does not run yet, so these steps are not counted.
  clock->updateTakenSteps(5);
  EXPECT_EQ(clock->getNumOfTakenSteps(), 0u);
  const std::function<void()> resets[] = {[&] { clock->reset(); }, [&] { clock->stop(); },
                                          [] { Singleton<Settings>::getInstance()->setGlobalTimeFactor(1); }};
  for (const auto& reset : resets)
  {
    clock->start();
    clock->updateTakenSteps(5);
    // The count keeps the maximum: 3 after 5 leaves 5 and does not make 8.
    clock->updateTakenSteps(3);
    EXPECT_EQ(clock->getNumOfTakenSteps(), 5u);
    reset();
    EXPECT_EQ(clock->getNumOfTakenSteps(), 0u);
  }
}

TEST_F(GlobalClockTest, knowsTheSmallestTimeConstantOfPresentFields)
{
  int announced = 0;
  const boost::signals2::scoped_connection connection = clock->connectToCurMinTauChangedSignal([&] { ++announced; });
  // The value while no field is known, which returns once both are gone.
  EXPECT_EQ(clock->getCurrentMinTau(), 100);
  auto slow = boost::make_shared<Configurable>(), fast = boost::make_shared<Configurable>();
  clock->updateFieldTauMap(slow, 10);
  clock->updateFieldTauMap(fast, 5);
  EXPECT_EQ(clock->getCurrentMinTau(), 5);
  // Replaces the 5 of this field, so the 10 of the other one becomes the smallest.
  clock->updateFieldTauMap(fast, 20);
  EXPECT_EQ(clock->getCurrentMinTau(), 10);
  // The clock does not keep fields alive. One that is gone drops out at the next update.
  slow.reset();
  clock->updateCurrentMinTau();
  EXPECT_EQ(clock->getCurrentMinTau(), 20);
  fast.reset();
  clock->updateCurrentMinTau();
  EXPECT_EQ(clock->getCurrentMinTau(), 100);
  // The minimum goes from 100 to 10, 5, 10, 20 and back to 100, which makes five changes.
  EXPECT_EQ(announced, 5);
}
