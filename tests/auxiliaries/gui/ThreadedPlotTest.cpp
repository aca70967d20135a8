/*
 * Watches when and how often ThreadedPlot converts and draws, by means of a plot whose conversion
 * takes 100 ms and may be told to fail. The subclass counts timer ticks, conversions and updates,
 * and the tests run the event loop until these counters have grown enough. The counters that
 * doConversion touches are atomic, because the tests read them while it may be running.
 */
#include "auxiliaries/gui/ThreadedPlot.h"

#include "tests/LogRecorder.h"
#include "tests/waitWithEvents.h"

#include <gtest/gtest.h>

using namespace lirka::aux::gui;

namespace
{
class SlowPlot : public ThreadedPlot
{
public:
  SlowPlot() { start(); }
  // The thread must end here: once this destructor is through, the counters and the overridden
  // doConversion are gone.
  ~SlowPlot() override
  {
    stop();
    wait();
  }
  void plot(lirka::aux::ConstDataPtr, const std::string&) override {}

  // Waits for two more ticks, so that at least one full interval lies between the call and its
  // return.
  bool waitForTick()
  {
    const int before = ticks;
    return waitWithEvents([&] { return ticks > before + 1; });
  }

  std::atomic<int> conversions{0}, running{0}, mostRunning{0};
  std::atomic<bool> isFailing{false};
  int ticks = 0, updates = 0;

protected:
  void timerEvent(QTimerEvent* event) override
  {
    ThreadedPlot::timerEvent(event);
    ++ticks;
  }

private:
  bool doConversion() override
  {
    // A second conversion that began during the sleep would raise running, and with it
    // mostRunning, to 2.
    mostRunning = std::max<int>(mostRunning, ++running);
    std::this_thread::sleep_for(std::chrono::milliseconds(100));
    --running;
    ++conversions;
    if (isFailing)
      throw std::runtime_error("No memory.");
    return true;
  }
  void updatePlot() override { ++updates; }
};
}

TEST(ThreadedPlotTest, worksOnlyWhileItIsSeen)
{
  SlowPlot plot;
  ASSERT_TRUE(plot.waitForTick());
  EXPECT_EQ(0, plot.conversions);
  plot.show();
  EXPECT_TRUE(waitWithEvents([&] { return plot.waitForTick() && plot.updates > 2; }));
  EXPECT_EQ(1, plot.mostRunning);
}

TEST(ThreadedPlotTest, goesOnAfterFailures)
{
  const LogRecorder log;
  SlowPlot plot;
  plot.isFailing = true;
  plot.show();
  EXPECT_TRUE(waitWithEvents([&] { return plot.waitForTick() && plot.conversions > 2; }));
  // The conversion has failed at least three times by now, yet the same message is logged only
  // once.
  EXPECT_EQ(std::vector<std::string>{"No memory."}, log.errors());
  EXPECT_EQ(0, plot.updates);
  plot.isFailing = false;
  EXPECT_TRUE(waitWithEvents([&] { return plot.waitForTick() && plot.updates > 0; }));
}
