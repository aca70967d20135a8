/*
 * Exercises the life of thread objects: starting, stopping, restarting, failing and being
 * destroyed, also from inside their own thread. The tests steer the threads through atomics and
 * busy waiting: a step reports that it is inside, then blocks until the test or a signal slot lets
 * it go on, which pins down moments that would otherwise be left to chance. Warnings and errors
 * are read back from a LogRecorder, which the tests that use it create before the thread.
 */
#include "auxiliaries/ThreadWrapper.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/CallFunctionInThreadALot.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LoopFunctionInThread.h"
#include "tests/LogRecorder.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
const std::string ALREADY_STARTED = "Thread has already been started. Ignoring.";

// There is no timeout, so a condition that never comes true hangs the test instead of failing it.
// Conditions read atomics or thread state that another thread changes.
template<class Condition> void waitUntil(const Condition& condition)
{
  while (!condition())
    std::this_thread::yield();
}

/// A thread that works until it is asked to stop.
struct Loop : LoopFunctionInThread
{
  // The function given to the base class uses steps, which is initialised only after the base, so
  // it must not run before construction has ended. The counter rises after the step returns and
  // therefore counts completed steps.
  explicit Loop(std::function<void()> step = [] {})
    : LoopFunctionInThread([this, step = std::move(step)](lirka::unit::Time) {
        step();
        ++steps;
      })
  {
    setStepSize(lirka::unit::Time::from_value(0.001));
  }
  // Stops here, before steps is destroyed, because the thread's function still increments it.
  ~Loop() override { stop(); }

  std::atomic<int> steps{0};
};
}

TEST(ThreadWrapper, runsAFunctionOncePerStart)
{
  std::atomic<int> calls{0};
  CallFunctionInThread thread([&] { ++calls; });
  // Without a run there is nothing to wait for, which wait() reports as false.
  EXPECT_FALSE(thread.wait());
  for (int i = 1; i <= 3; ++i)
  {
    thread.start();
    EXPECT_TRUE(thread.wait());
    EXPECT_FALSE(thread.isRunning());
    EXPECT_EQ(calls, i);
  }
}

TEST(ThreadWrapper, announcesStartStopAndEnd)
{
  // The vector of events has no lock. That works because the step is held until the second stop
  // slot sets isStopAnnounced, and slots run in the order of connection. So "stop" is recorded by
  // the test's thread before the loop can end and record "quit" from inside.
  std::atomic<bool> isInside{false}, isStopAnnounced{false};
  Loop thread([&] {
    isInside = true;
    waitUntil([&] { return isStopAnnounced.load(); });
  });
  std::vector<std::string> events;
  const auto enter = [&](const std::string& event) {
    return [&events, &thread, event] {
      events.push_back(event + (thread.isCurrentThread() ? " inside" : "") + (thread.isRunning() ? " running" : ""));
    };
  };
  thread.connectToStartSignal(enter("start"));
  thread.connectToStopSignal(enter("stop"));
  thread.connectToStopSignal([&] { isStopAnnounced = true; });
  thread.connectToQuitSignal(enter("quit"));
  // A connection to a functor without a context object runs in the emitting thread, hence the
  // expected "finished inside".
  QObject::connect(&thread, &ThreadWrapper::finishedThread, enter("finished"));

  // Stopping a thread that was never started sets the request but emits nothing. The next start
  // clears the request again.
  thread.stop();
  EXPECT_TRUE(thread.stopRequested());
  EXPECT_TRUE(events.empty());
  thread.start();
  EXPECT_FALSE(thread.stopRequested());
  waitUntil([&] { return isInside.load(); });
  thread.stop();
  EXPECT_EQ(events, (std::vector<std::string>{"start", "stop running", "quit inside", "finished inside"}));
}

TEST(ThreadWrapper, stopAndStartWaitForEverythingThatEndsARun)
{
  // The quit slot takes 20 ms, and isRunning() may already be false meanwhile. The first round
  // checks that stop() waits for the slot, the second that start() does: its start slot would see
  // unfinished at 1 if the new run began too early.
  Loop thread;
  std::atomic<int> unfinished{0};
  std::atomic<bool> isOverlapping{false};
  thread.connectToStartSignal([&] { isOverlapping = isOverlapping || unfinished > 0; });
  thread.connectToQuitSignal([&] {
    ++unfinished;
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    --unfinished;
  });
  for (const bool stopBeforeStart : {true, false})
  {
    thread.start();
    thread.requestStop();
    waitUntil([&] { return !thread.isRunning(); });
    if (stopBeforeStart)
    {
      thread.stop();
      EXPECT_EQ(unfinished, 0);
    }
    // The earlier run has ended, so a higher count can only come from the new one.
    const int steps = thread.steps;
    thread.start();
    waitUntil([&] { return thread.steps > steps; });
    thread.stop();
  }
  EXPECT_FALSE(isOverlapping);
}

TEST(ThreadWrapper, goesOnWhenStartedBeforeItNoticedAStopRequest)
{
  const LogRecorder log;
  Loop thread;
  thread.start();
  // Often enough to hit each moment of a run's end.
  for (int i = 0; i < 2000; ++i)
  {
    // The start meets either a loop that is still running, which logs a warning and goes on, or
    // one that has ended, which begins anew. In both cases no stop request may remain.
    thread.requestStop();
    thread.start();
    ASSERT_FALSE(thread.stopRequested());
  }
  const int steps = thread.steps;
  waitUntil([&] { return thread.steps > steps; });
  EXPECT_TRUE(thread.isRunning());
  // At least one of the 2000 starts must have come while the loop was still running.
  ASSERT_FALSE(log.warnings().empty());
  EXPECT_EQ(log.warnings().front(), ALREADY_STARTED);
}

TEST(ThreadWrapper, canBeStoppedAndStartedFromInsideWhileOthersStopIt)
{
  const LogRecorder log;
  // The step needs the loop it belongs to, which does not exist yet when the lambda is written, so
  // the pointer is filled in before the start.
  Loop* self = nullptr;
  std::atomic<bool> isInside{false}, isStopping{false}, isDone{false};
  Loop thread([&] {
    isInside = true;
    // Waiting for both the signal and the request makes the inner calls fall into the outer
    // stop(). Each of them logs one warning, and the inner start() must not cancel the stop that
    // the test's thread asked for.
    waitUntil([&] { return isStopping && self->stopRequested(); });
    self->stop();
    self->start();
    isDone = true;
  });
  self = &thread;
  thread.connectToStopSignal([&] { isStopping = true; });
  thread.start();
  waitUntil([&] { return isInside.load(); });
  thread.stop();
  EXPECT_TRUE(isDone);
  EXPECT_FALSE(thread.isRunning());
  EXPECT_EQ(log.warnings().size(), 2u);
}

TEST(ThreadWrapper, restartsFromItsOwnStep)
{
  const LogRecorder log;
  Loop* self = nullptr;
  Loop thread([&] {
    self->stop();
    self->start();
  });
  self = &thread;
  thread.start();
  // Going beyond a single step proves that start() withdrew the request that stop() had made from
  // within the same step.
  waitUntil([&] { return thread.steps > 2; });
  EXPECT_NE(log.warnings().at(0).find("prefer calling requestStop()"), std::string::npos);
  EXPECT_EQ(log.warnings().at(1), ALREADY_STARTED);
}

TEST(ThreadWrapper, endsWithAnErrorWhenAnExceptionLeavesIt)
{
  const LogRecorder log;
  Loop loop([] { LIRKA_THROW(InvalidValueException, "no such value"); });
  CallFunctionInThread call([] { throw 7; });
  CallFunctionInThreadALot calls([] { throw std::runtime_error("cannot draw"); });
  // Each entry pairs a thread with the text its log entry must contain. The thrown int carries no
  // message, so a general text stands in for it.
  const std::pair<ThreadWrapper*, std::string> threads[] = {
    {&loop, "no such value"}, {&call, "unknown exception"}, {&calls, "cannot draw"}};
  size_t errors = 0;
  for (const auto& [thread, expected] : threads)
  {
    thread->start();
    if (thread == &calls)
      calls.execute();
    EXPECT_TRUE(thread->wait());
    EXPECT_FALSE(thread->isRunning());
    // Must be an ASSERT, because the next line calls back(), which is undefined for an empty list.
    ASSERT_EQ(log.errors().size(), ++errors);
    EXPECT_NE(log.errors().back().find(expected), std::string::npos) << log.errors().back();
  }
  EXPECT_FALSE(calls.isExecuting());
}

TEST(ThreadWrapper, staysStoppedWhenAStartSlotThrows)
{
  Loop thread;
  boost::signals2::scoped_connection slot =
    thread.connectToStartSignal([] { LIRKA_THROW(RecorderException, "no folder"); });
  // An exception from a start slot reaches the caller of start(), and the failed start must leave
  // the parameter changeable and the thread ready for another attempt.
  EXPECT_THROW(thread.start(), RecorderException);
  EXPECT_FALSE(thread.isRunning());
  EXPECT_FALSE(thread.getParameter("loop mode")->isConstant());
  slot.disconnect();
  thread.start();
  EXPECT_TRUE(thread.isRunning());
}

TEST(ThreadWrapper, endsThoughTheSlotsOfItsSignalsThrow)
{
  const LogRecorder log;
  std::atomic<bool> isInside{false}, isStopAnnounced{false}, hasQuit{false};
  Loop thread([&] {
    isInside = true;
    waitUntil([&] { return isStopAnnounced.load(); });
  });
  thread.connectToStopSignal([&] {
    // The flag is set before the throw, otherwise the step would wait forever. Both exceptions are
    // logged, one for each signal, and neither keeps the thread from ending.
    isStopAnnounced = true;
    throw std::runtime_error("disk full");
  });
  thread.connectToQuitSignal([&] {
    hasQuit = true;
    throw std::runtime_error("disk full");
  });
  thread.start();
  waitUntil([&] { return isInside.load(); });
  thread.stop();
  EXPECT_TRUE(hasQuit);
  EXPECT_EQ(log.errors().size(), 2u);
}

TEST(ThreadWrapper, mayBeDestroyedByItsOwnThread)
{
  const LogRecorder log;
  boost::shared_ptr<ThreadWrapper> thread;
  std::atomic<int> destroyed{0};
  // The captured string is too long for typical small-string storage and thus lives on the heap.
  // Comparing it after the reset checks that the running function outlives the thread object it
  // came from; only an intact string raises the counter.
  const std::function<void()> destroy = [&, own = std::string(100, 'x')] {
    thread.reset();
    destroyed += own == std::string(100, 'x');
  };
  const std::function<ThreadWrapper*()> makers[] = {
    [&] { return new CallFunctionInThread(destroy); },
    [&] { return new LoopFunctionInThread([destroy](lirka::unit::Time) { destroy(); }); }};
  int expected = 0;
  for (const auto& make : makers)
  {
    thread.reset(make());
    thread->start();
    ++expected;
    // The reset must be over before the next round assigns to the same pointer.
    waitUntil([&] { return destroyed == expected; });
  }
}

TEST(CallFunctionInThreadALot, callsOneAfterTheOtherUntilItIsStopped)
{
  const LogRecorder log;
  // The two counters form a gate: call number n returns only once allowed has reached n.
  std::atomic<int> begun{0}, allowed{0};
  CallFunctionInThreadALot thread([&] {
    ++begun;
    waitUntil([&] { return allowed >= begun; });
  });
  thread.execute();
  EXPECT_FALSE(thread.isExecuting());
  EXPECT_EQ(log.warnings().size(), 1u);

  thread.start();
  EXPECT_FALSE(thread.isExecuting());
  thread.execute();
  // The first call is still held, so this one is logged with a warning but kept, and begun later
  // reaches 2.
  thread.execute();
  EXPECT_EQ(log.warnings().size(), 2u);
  allowed = 1;
  waitUntil([&] { return begun == 2; });
  EXPECT_TRUE(thread.isExecuting());
  allowed = 2;
  waitUntil([&] { return !thread.isExecuting(); });

  thread.execute();
  thread.execute();
  waitUntil([&] { return begun == 3; });
  thread.requestStop();
  // Opens the gate for a fourth call too, so that a queued call that wrongly ran would show up as
  // begun being 4 instead of blocking. The stop discards it, and the restart does not bring it
  // back.
  allowed = 4;
  thread.stop();
  EXPECT_EQ(begun, 3);
  EXPECT_FALSE(thread.isExecuting());
  thread.start();
  EXPECT_FALSE(thread.isExecuting());
}
