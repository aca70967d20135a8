// Under the tsan preset these show that the sanitizer knows Qt's locks and threads: the test program fails when it
// reports anything.
#include "tests/waitWithEvents.h"

#include <QMutex>
#include <QReadWriteLock>
#include <QThread>
#include <QWaitCondition>
#include <functional>
#include <gtest/gtest.h>

namespace
{
class Thread : public QThread
{
public:
  explicit Thread(const std::function<void()>& work) : mWork(work) {}
  // Waits here, since mWork is destroyed right after this body, while run() might still be calling
  // it.
  ~Thread() override { wait(); }

private:
  void run() override { mWork(); }
  std::function<void()> mWork;
};

void countTogether(const std::function<void(int&)>& count)
{
  int counter = 0;
  const auto countOften = [&] {
    for (int i = 0; i < 1000; ++i)
      count(counter);
  };
  {
    // Leaving the block waits for both threads, so the counter is read only after 2 x 1000
    // increments.
    Thread first(countOften), second(countOften);
    first.start();
    second.start();
  }
  EXPECT_EQ(2000, counter);
}
}

TEST(QtLocks, keepTheSanitizerQuietAboutSoundCode)
{
  QReadWriteLock lock;
  countTogether([&](int& counter) {
    const QWriteLocker locker(&lock);
    ++counter;
  });
  QMutex mutex;
  countTogether([&](int& counter) {
    const QMutexLocker locker(&mutex);
    ++counter;
  });

  QWaitCondition isReady;
  int result = 0;
  Thread worker([&] {
    const QMutexLocker locker(&mutex);
    result = 5;
    isReady.wakeAll();
  });
  const QMutexLocker locker(&mutex);
  worker.start();
  // This thread has held the mutex since before the start, so the worker can set the result only
  // once wait() has let go of it. The loop also covers a wake-up without cause.
  while (result == 0)
    isReady.wait(&mutex);
}

TEST(QtLocks, keepTheSanitizerQuietAboutQueuedCalls)
{
  QObject receiver;
  int received = 0;
  Thread worker([&] {
    // The receiver lives in the main thread, so these calls queue up until waitWithEvents() runs
    // them there: 100 calls with 100 characters each make 10000.
    for (int i = 0; i < 100; ++i)
      QMetaObject::invokeMethod(&receiver, [&received, text = std::string(100, 'x')] { received += text.size(); });
  });
  worker.start();
  ASSERT_TRUE(waitWithEvents([&] { return received == 10000; }));
}

#ifdef __SANITIZE_THREAD__
TEST(QtLocksDeathTest, letTheSanitizerReportFaults)
{
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  const auto crossTwoLocks = [] {
    QReadWriteLock a, b;
    // A single thread takes a before b, then b before a. It never blocks, but the orders cross.
    for (auto [first, second] : {std::pair(&a, &b), std::pair(&b, &a)})
    {
      const QWriteLocker outer(first), inner(second);
    }
    std::exit(0);
  };
  const auto readWhileWriting = [] {
    QReadWriteLock lock;
    countTogether([&](int& counter) {
      const QReadLocker locker(&lock); // A read lock guards no writing.
      ++counter;
    });
    std::exit(0);
  };
  // Both functions ask to exit with 0; 66 is the code the sanitizer puts in its place after a
  // report.
  EXPECT_EXIT(crossTwoLocks(), testing::ExitedWithCode(66), "lock-order-inversion");
  EXPECT_EXIT(readWhileWriting(), testing::ExitedWithCode(66), "data race");
}
#endif
