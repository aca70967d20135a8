/*
 * Checks the order of work on an abandonable thread, how results come back through futures, and
 * what happens to running work when the thread object goes away. The lifetime of shared pointers
 * captured by the work shows when it has ended.
 */
#include "auxiliaries/AbandonableThread.h"

#include "tests/waitFor.h"

#include <gtest/gtest.h>

using namespace lirka;
using namespace std::chrono_literals;

TEST(AbandonableThread, worksInOrderAndPassesOnResultsAndExceptions)
{
  aux::AbandonableThread thread;
  std::string log;
  auto first = thread.begin([&] { log += "first "; });
  // The exception reaches only the future of this piece; the third one still runs.
  auto second = thread.begin([&]() -> int { throw std::runtime_error("second"); });
  auto third = thread.begin([&] { return log + "third"; });
  EXPECT_EQ(third.get(), "first third");
  EXPECT_THROW(second.get(), std::runtime_error);
}

TEST(AbandonableThread, repeatsWorkBetweenOtherPiecesUntilItIsAbandoned)
{
  const auto rounds = std::make_shared<std::atomic<int>>(0);
  {
    aux::AbandonableThread thread;
    // Returns true each time, so the work does not end of its own accord.
    thread.repeat([rounds] { return ++*rounds > 0; });
    const int before = thread.begin([rounds] { return rounds->load(); }).get();
    EXPECT_TRUE(waitFor([&] { return *rounds > before; }));
  }
  // The lambdas hold copies of the pointer, so a count of 1 means that the thread has let go of
  // them.
  EXPECT_TRUE(waitFor([&] { return rounds.use_count() == 1; }));
}

TEST(AbandonableThread, endsByItselfWhenItStallsLongerThanAnybodyWaits)
{
  std::promise<void> answer;
  std::weak_ptr<int> device;
  {
    aux::AbandonableThread thread;
    const auto owned = std::make_shared<int>(1);
    device = owned;
    thread.begin([owned, wait = answer.get_future().share()] { wait.wait(); });
  }
  // The local pointer is gone, so only the stalled piece still holds the device.
  EXPECT_FALSE(device.expired());
  answer.set_value();
  EXPECT_TRUE(waitFor([&] { return device.expired(); }));
}
