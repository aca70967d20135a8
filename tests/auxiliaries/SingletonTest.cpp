/*
 * Checks both ends of a singleton's life: many threads asking at once must share one instance, and
 * asking during its destruction must throw.
 */
#include "auxiliaries/Singleton.h"

#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
std::atomic<int> created{0};

struct Slow
{
  Slow()
  {
    ++created;
    // Invites other threads to ask while the instance is still under construction.
    std::this_thread::yield();
  }
};

/// Asks for itself while it is destroyed, which only the end of the process shows.
struct Late
{
  ~Late()
  {
    // An exception that left the destructor would end the process before the message could be
    // matched.
    try
    {
      Singleton<Late>::getInstance();
      std::cout << "returned" << std::endl;
    }
    catch (const DeadReferenceException& exception)
    {
      std::cerr << exception.getMessage() << std::endl;
    }
  }
};
}

TEST(Singleton, isCreatedOnceByManyThreads)
{
  std::vector<boost::shared_ptr<Slow>> instances(8);
  std::vector<std::thread> threads;
  for (auto& instance : instances)
    threads.emplace_back([&] { instance = Singleton<Slow>::getInstance(); });
  for (std::thread& thread : threads)
    thread.join();
  for (const auto& instance : instances)
    EXPECT_EQ(instances[0], instance);
  EXPECT_EQ(1, created);
}

TEST(SingletonDeathTest, refusesItselfAfterItsEnd)
{
  // Starts the program anew for the child, which thus inherits no threads or singletons.
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_EXIT(
    {
      Singleton<Late>::getInstance();
      std::exit(0);
    },
    testing::ExitedWithCode(0), "A dead-reference occurred in a singleton.");
}
