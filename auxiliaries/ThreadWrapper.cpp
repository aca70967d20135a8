/*
 * Starts, stops and joins a thread whose wrapper may be destroyed by the very work it runs. A
 * start waits for the former run to be gone and launches a thread that repeats the worker's work
 * until a stop request is confirmed, and then announces the end. mStartStopMutex puts starts and
 * stops in a row and may be held during a long wait; mStateMutex guards changes of the run's state
 * and is held only briefly. The worker's thread needs the latter to end, so nobody may hold it
 * while waiting for that thread.
 */
#include "auxiliaries/ThreadWrapper.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/SignalStack.h"
#include "auxiliaries/detail/ThreadWorker.h"
#include "auxiliaries/lockedValue.h"

#include <algorithm>
#include <boost/smart_ptr/make_shared.hpp>
#include <iostream>

namespace lirka::aux
{
namespace
{
void warn(const std::string& message, const std::string& source)
{
  Singleton<Log>::getInstance()->warning(message, source);
}

std::string nameOf(ThreadWrapper& wrapper)
{
  if (!dynamic_cast<NamedConfigurable*>(&wrapper))
    return "";
  return lockedValue(wrapper.getParameterAs<StringParameter>("name"));
}

void report(const QPointer<ThreadWrapper>& wrapper, const std::string& message)
try
{
  Singleton<Log>::getInstance()->error(message, "lirka::aux::ThreadWrapper::run()", wrapper ? nameOf(*wrapper) : "");
}
catch (const std::exception&)
{
  std::cerr << message << "\n"; // The log is gone already when the process ends.
}

/// Nothing may leave a thread, or the whole process ends.
template<class Function>
bool callAndReport(const QPointer<ThreadWrapper>& wrapper, const char* complaint, const Function& function)
{
  try
  {
    function();
    return true;
  }
  catch (const std::exception& exception)
  {
    report(wrapper, std::string(complaint) + exception.what());
  }
  catch (...)
  {
    report(wrapper, std::string(complaint) + "unknown exception");
  }
  return false;
}

constexpr char WORK_HAS_FAILED[] = "A thread has ended because of an exception: ";
constexpr char SLOT_HAS_FAILED[] = "An exception was thrown when a thread's end was announced: ";
}

// Shared by the wrapper and the thread's own function, so that end() still has a valid object when
// the wrapper has been destroyed during the run.
struct ThreadWrapper::Run
{
  void end()
  {
    const std::lock_guard<std::mutex> locker(mutex);
    hasEnded = true;
    hasEndedCondition.notify_all();
  }

  /// Returns false when the time has run out.
  bool waitForEnd(std::chrono::milliseconds timeout)
  {
    std::unique_lock<std::mutex> locker(mutex);
    // The condition is checked before sleeping, so an end that came earlier is not missed.
    if (!hasEndedCondition.wait_for(locker, timeout, [this] { return hasEnded; }))
      return false;
    // The first waiter joins; those after it find nothing left to join and return true as well.
    if (thread.joinable())
      thread.join(); // While others wait for the mutex: nobody returns before the thread is really gone.
    return true;
  }

  std::thread thread;
  std::mutex mutex;
  std::condition_variable hasEndedCondition;
  bool hasEnded = false;
};

ThreadWrapper::ThreadWrapper()
{
  lockApart(); // A step that computes may wait for its own thread, which sets parameters.
}

ThreadWrapper::~ThreadWrapper()
{
  // Set before the mutex is taken: a start() or stop() that gets the mutex first or later sees it
  // and returns instead of beginning another run.
  mIsDestructing = true;
  requestStop();
  if (!isCurrentThread())
  {
    const std::lock_guard<std::mutex> untilStartOrStopIsDone(mStartStopMutex);
    wait();
    return;
  }
  warn("Destroying ThreadWrapper from thread it is representing. This may lead to obscure errors.",
       "lirka::aux::ThreadWrapper::~ThreadWrapper()");
  // A thread cannot join itself, and destroying a std::thread that is still joinable would
  // terminate the process.
  mLastRun->thread.detach();
}

void ThreadWrapper::start()
{
  // The worker may destroy this object, so it begins when nothing here uses the object any more.
  std::promise<void> end;
  // The new thread waits for this future, which becomes ready only after startBefore() has
  // returned and released the mutex. From then on only the local promise is touched.
  startBefore(end.get_future().share());
  end.set_value();
}

void ThreadWrapper::startBefore(const std::shared_future<void>& end)
{
  std::unique_lock<std::mutex> locker(mStartStopMutex, std::defer_lock);
  if (!lockForStartOrStop(locker))
    return warn("The thread cannot start itself while another thread starts or stops it. Ignoring.",
                "lirka::aux::ThreadWrapper::start()");
  if (mIsDestructing)
    return;
  // If the worker has not yet confirmed an earlier stop request, withdrawing it is enough:
  // endRun() then returns false and the same run goes on.
  if (takeBackStopRequest())
    return warn("Thread has already been started. Ignoring.", "lirka::aux::ThreadWrapper::start()");
  // Reached when a slot that announces the end of a run calls start() in that run's thread, which
  // would wait for itself below.
  if (isCurrentThread())
    LIRKA_THROW(ThreadingErrorException, "Re-starting a not cleanly finished thread. Continuing.");
  // The former run may still be announcing its end. Its last act on the wrapper is to clear
  // mThreadId, which must not happen to the id of the new run.
  wait();
  beginRun(end);
}

void ThreadWrapper::beginRun(const std::shared_future<void>& endOfStart)
{
  if (!mpWorker || !mReallocateOnStart)
    mpWorker = resetWorker();
  try
  {
    // Comes before the launch, so an exception from a slot leaves no thread behind.
    mStartSignal();
    launch(endOfStart);
  }
  catch (...)
  {
    startHasFailed();
    throw;
  }
}

void ThreadWrapper::stop(unsigned int timeout)
{
  // Comes before the lock, so that the present work can end while another thread holds the mutex,
  // and the request stands even if the lock is refused.
  requestStop();
  std::unique_lock<std::mutex> locker(mStartStopMutex, std::defer_lock);
  if (!lockForStartOrStop(locker))
    return warn("Another thread is starting or stopping this thread, which ends after its current step.",
                "lirka::aux::ThreadWrapper::stop(unsigned int, bool)");
  if (mIsDestructing)
    return;
  requestStop(); // Again, for a start that has been under way.
  if (mIsRunning)
    callAndReport(this, SLOT_HAS_FAILED, [&] { mStopSignal(); });
  // The timeout is in milliseconds, and 1500 becomes 1.5 seconds. Whether the thread ended in time
  // is not passed on to the caller.
  if (!isCurrentThread())
    timeout == NO_TIMEOUT ? wait() : wait(unit::Time::from_value(timeout / 1000.0));
  else if (mIsRunning)
    warn("Trying to stop() the currently running thread will not work as expected, prefer calling requestStop() to "
         "quit thread after current execution yields (current LoopedThread::step() finishes).",
         "lirka::aux::ThreadWrapper::stop(unsigned int, bool)");
}

/// Another thread may hold the mutex while it waits for the wrapped one, which therefore must not wait for the mutex.
bool ThreadWrapper::lockForStartOrStop(std::unique_lock<std::mutex>& lock) const
{
  if (isCurrentThread())
    return lock.try_lock();
  lock.lock();
  return true;
}

void ThreadWrapper::requestStop()
{
  const std::lock_guard<std::mutex> locker(mStateMutex);
  mStopRequested = true;
  mWakeUp.notify_all();
}

/// Returns whether the thread runs, and thus goes on.
bool ThreadWrapper::takeBackStopRequest()
{
  const std::lock_guard<std::mutex> locker(mStateMutex);
  // Both steps share one lock with endRun(): either the run has ended before, or it sees no
  // request any more and continues.
  mStopRequested = false;
  return mIsRunning;
}

/// Returns false when the request that ended the worker's work has been taken back meanwhile.
bool ThreadWrapper::endRun()
{
  const std::lock_guard<std::mutex> locker(mStateMutex);
  if (mStopRequested)
    mIsRunning = false;
  return !mIsRunning;
}

void ThreadWrapper::launch(const std::shared_future<void>& endOfStart)
{
  const auto run = boost::make_shared<Run>();
  // The thread holds its own reference to the run, and a QPointer that becomes null when the
  // wrapper is destroyed. Since it first waits for the end of the start, mLastRun and mIsRunning
  // are set below before any work begins.
  run->thread = std::thread([self = QPointer<ThreadWrapper>(this), worker = mpWorker, endOfStart, run] {
    const SignalStack signalStack;
    endOfStart.wait();
    work(self, *worker);
    run->end();
  });
  const std::lock_guard<std::mutex> locker(mStateMutex);
  mLastRun = run;
  mIsRunning = true;
}

void ThreadWrapper::work(const QPointer<ThreadWrapper>& wrapper, detail::ThreadWorker& worker)
{
  wrapper->mThreadId = std::this_thread::get_id();
  do
  {
    // Work that returns without a stop request is called again. After an exception the thread
    // makes the request itself, so the run ends unless start() withdraws it in between.
    if (!callAndReport(wrapper, WORK_HAS_FAILED, [&] { worker.work(); }) && wrapper)
      wrapper->requestStop();
  } while (wrapper && !wrapper->endRun());
  // Each of these calls, too, may destroy the wrapper.
  if (wrapper)
    callAndReport(wrapper, SLOT_HAS_FAILED, [&] { wrapper->mQuitSignal(); });
  if (wrapper)
    callAndReport(wrapper, SLOT_HAS_FAILED, [&] { Q_EMIT wrapper->finishedThread(); });
  if (wrapper)
    wrapper->mThreadId = std::thread::id();
}

bool ThreadWrapper::wait() { return wait(unit::Time::from_value(std::numeric_limits<double>::max())); }

bool ThreadWrapper::wait(const unit::Time& timeout)
{
  constexpr double CENTURY = 3.2e12;
  // The greatest double times 1000 is infinite and would not fit into the integer. The limit of
  // 3.2e12 milliseconds, about 101 years, is 3.2e18 nanoseconds and still fits a 64-bit clock.
  // Negative times become 0 and only ask whether the run has ended.
  const std::chrono::milliseconds limit(static_cast<int64_t>(std::clamp(timeout.value() * 1000, 0.0, CENTURY)));
  // The copy keeps the run alive during the wait, which happens without mStateMutex. The result is
  // false if there has been no run or if the wrapped thread itself asks.
  const boost::shared_ptr<Run> run = lastRun();
  return run && !isCurrentThread() && run->waitForEnd(limit);
}

boost::shared_ptr<ThreadWrapper::Run> ThreadWrapper::lastRun()
{
  const std::lock_guard<std::mutex> locker(mStateMutex);
  return mLastRun;
}

void ThreadWrapper::pauseUntil(std::chrono::steady_clock::time_point moment)
{
  std::unique_lock<std::mutex> locker(mStateMutex);
  // A wake() or stop request that came before the pause ends it at once. The wake-up is used up by
  // one pause, while a stop request also cuts short the following ones.
  mWakeUp.wait_until(locker, moment, [this] { return mStopRequested || mIsAwoken; });
  mIsAwoken = false;
}

void ThreadWrapper::wake()
{
  const std::lock_guard<std::mutex> locker(mStateMutex);
  // Remembered until the next pause, so several calls before it count as one.
  mIsAwoken = true;
  mWakeUp.notify_all();
}
}

#include "moc_ThreadWrapper.cpp"
