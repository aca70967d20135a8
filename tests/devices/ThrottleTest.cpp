/*
 * Checks which reports isDue() lets through and how it adds a repeat count to their text.
 */
#include "devices/Throttle.h"

#include <gtest/gtest.h>
#include <thread>

using namespace lirka;
using namespace std::chrono_literals;

TEST(Throttle, letsFewOfManyReportsThrough)
{
  dev::Throttle throttle(2, 4);
  std::string log;
  for (int report = 1; report < 10; ++report)
    if (std::string text = std::to_string(report); throttle.isDue(text))
      log += text + ";";
  EXPECT_EQ(log, "2;5 (repeated 5 times);8 (repeated 5 times);");
}

TEST(Throttle, beginsAnewAfterASilence)
{
  dev::Throttle throttle(1, 1000, 1ms);
  std::string text;
  EXPECT_TRUE(throttle.isDue(text));
  // The pause outlasts the 1 ms given above, so the same text is due again.
  std::this_thread::sleep_for(5ms);
  EXPECT_TRUE(throttle.isDue(text));
}
