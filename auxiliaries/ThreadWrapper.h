#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/LazySignal.h"
#include "units/Units.h"

#include <QObject>
#include <QPointer>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <future>
#include <limits>
#include <mutex>
#include <thread>

namespace lirka::aux
{
namespace detail
{
class ThreadWorker;
}

/// Runs a worker in a thread of its own, as often as it is started. Every operation may be called from any thread.
///
/// Stopping is a request, which the worker notices between its steps. The slots of the start signal run in the starting
/// thread before the new one exists, those of the stop signal in the stopping thread, those of the quit signal in the
/// thread that ends; during the first two nobody else can start or stop, so they must not do it either.
///
/// The worker calls operations of derived classes: the destructor of each concrete class calls stop() first.
class ThreadWrapper : public QObject, public virtual Configurable
{
  Q_OBJECT

public:
  static constexpr unsigned int NO_TIMEOUT = std::numeric_limits<unsigned int>::max();

  ThreadWrapper();
  ~ThreadWrapper() override;

  /// On a running thread it only takes back a stop request. Waits until the thread's last run has ended.
  /// Throws ThreadingErrorException when the quit signal's slots call it, and whatever the start signal's slots throw.
  void start();
  /// Returns when the thread has ended, or after the given milliseconds. In the wrapped thread it waits for nothing.
  void stop(unsigned int timeout = NO_TIMEOUT);
  /// Lets the thread end after its present step, and waits for nothing.
  void requestStop();
  bool stopRequested() const { return mStopRequested; }
  /// False as soon as the worker has returned, though the slots of the quit signal may still run.
  bool isRunning() const { return !mIsDestructing && mIsRunning; }
  bool isRunningNolocking() const { return mIsRunning; }
  /// Whether the caller is the wrapped thread.
  bool isCurrentThread() const { return mThreadId.load() == std::this_thread::get_id(); }
  /// Waits until the thread has ended; whole milliseconds count. False when it has not, or was never started.
  bool wait();
  bool wait(const unit::Time& timeout);

  /// With false every start makes a new worker instead of reusing the first one.
  void setReallocateOnStart(bool reuse) { mReallocateOnStart = reuse; }
  bool getReallocateOnStart() const { return mReallocateOnStart; }

  /// For the wrapped thread: sleeps until the moment has come, a stop is requested or somebody calls wake().
  void pauseUntil(std::chrono::steady_clock::time_point moment);

  Connection connectToStartSignal(const Callback<>& slot) { return mStartSignal.connect(slot); }
  Connection connectToStopSignal(const Callback<>& slot) { return mStopSignal.connect(slot); }
  Connection connectToQuitSignal(const Callback<>& slot) { return mQuitSignal.connect(slot); }

Q_SIGNALS:
  /// Follows the quit signal, in the thread that ends.
  void finishedThread();

protected:
  /// Ends the thread's present pause, or else its next one.
  void wake();

private:
  virtual boost::shared_ptr<detail::ThreadWorker> resetWorker() = 0;
  /// Takes back what slots of the start signal have done, after another one has thrown.
  virtual void startHasFailed() {}

  /// One run of the thread, and those who wait for its end.
  struct Run;

  static void work(const QPointer<ThreadWrapper>& wrapper, detail::ThreadWorker& worker);
  void startBefore(const std::shared_future<void>& end);
  bool lockForStartOrStop(std::unique_lock<std::mutex>& lock) const;
  bool takeBackStopRequest();
  void beginRun(const std::shared_future<void>& endOfStart);
  void launch(const std::shared_future<void>& endOfStart);
  bool endRun();
  /// Null when no thread was started yet.
  boost::shared_ptr<Run> lastRun();

  std::atomic<bool> mIsDestructing{false};
  std::atomic<bool> mReallocateOnStart{true};
  std::atomic<bool> mStopRequested{false};
  std::atomic<bool> mIsRunning{false};
  std::atomic<std::thread::id> mThreadId{std::thread::id()};

  mutable std::mutex mStartStopMutex;
  boost::shared_ptr<detail::ThreadWorker> mpWorker;

  // Guards the last run's pointer, and each change of the flags that somebody may be waiting for.
  std::mutex mStateMutex;
  std::condition_variable mWakeUp;
  bool mIsAwoken = false;
  boost::shared_ptr<Run> mLastRun;

  LazySignal<void()> mStartSignal;
  LazySignal<void()> mStopSignal;
  LazySignal<void()> mQuitSignal;
};
}
