/*
 * Checks that an object whose reference count is shared by several threads is deleted exactly
 * once, after the last pointer is gone.
 */
#include "auxiliaries/IntrusivePtrBase.h"

#include <boost/smart_ptr/intrusive_ptr.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
struct Counted : IntrusivePtrBase
{
  ~Counted() override { ++deleted; }
  static inline std::atomic<int> deleted{0};
};
}

TEST(IntrusivePtrBase, dieOnceWithTheLastPointerOfAllThreads)
{
  boost::intrusive_ptr<Counted> pointer(new Counted());
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([pointer] {
      for (int k = 0; k < 10000; ++k)
        boost::intrusive_ptr<Counted>(pointer).swap(*std::make_unique<boost::intrusive_ptr<Counted>>(pointer));
    });
  // The workers hold copies of their own, so the last release may fall to any of the threads.
  pointer.reset();
  for (std::thread& thread : threads)
    thread.join();
  threads.clear();
  EXPECT_EQ(1, Counted::deleted);
}
