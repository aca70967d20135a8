#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LoopFunctionInThread.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

TEST(ThreadWrapper, runsAFunctionOncePerStart)
{
  std::atomic<int> calls{0};
  CallFunctionInThread thread([&] { ++calls; });
  for (int i = 1; i <= 3; ++i)
  {
    thread.start();
    EXPECT_TRUE(thread.wait());
    EXPECT_FALSE(thread.isRunning());
    EXPECT_EQ(calls, i);
  }
}

TEST(LoopedThread, steps)
{
  std::atomic<int> calls{0};
  LoopFunctionInThread thread([&](lirka::unit::Time) { ++calls; });
  thread.start();
  thread.waitUntilStepped();
  thread.stop();
  EXPECT_GE(calls, 1);
}
