/*
 * Checks that a signal reaches just those who are connected when it is fired, and that no
 * connection is lost when several threads make the first ones together.
 */
#include "auxiliaries/LazySignal.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

using namespace lirka::aux;

TEST(LazySignalTest, deliversToWhoeverIsConnected)
{
  LazySignal<void(int, const std::string&)> signal;
  signal(1, "unheard");
  std::string heard;
  const auto listen = [&](int number, const std::string& text) { heard += std::to_string(number) + text; };
  boost::signals2::scoped_connection connection = signal.connect(listen);
  signal(2, "heard");
  connection.disconnect();
  signal(3, "unheard");
  EXPECT_EQ(heard, "2heard");
}

TEST(LazySignalTest, losesNoConnectionWhenThreadsMakeTheFirstOneTogether)
{
  constexpr int THREADS = 4;
  for (int round = 0; round < 200; ++round)
  {
    LazySignal<void()> signal;
    std::atomic<int> waiting{THREADS};
    std::atomic<int> calls{0};
    std::vector<std::thread> threads;
    for (int i = 0; i < THREADS; ++i)
      threads.emplace_back([&] {
        // Each thread counts itself off and fires until all have arrived, so the connections fall
        // close together.
        for (--waiting; waiting > 0;)
          signal();
        signal.connect([&] { ++calls; });
      });
    for (std::thread& thread : threads)
      thread.join();
    // Drops the calls made while others were still firing, so one emission is counted alone.
    calls = 0;
    signal();
    ASSERT_EQ(calls, THREADS);
  }
}
