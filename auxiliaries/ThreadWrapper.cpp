#include "auxiliaries/ThreadWrapper.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/detail/ThreadWorker.h"

#include <QThread>
#include <algorithm>
#include <climits>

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
  const auto name = wrapper.getParameterAs<StringParameter>("name");
  const QReadLocker locker(name->getLock());
  return name->getValue();
}

void report(const QPointer<ThreadWrapper>& wrapper, const char* reason)
{
  Singleton<Log>::getInstance()->error(std::string("A thread has ended because of an exception: ") + reason,
                                       "lirka::aux::ThreadWrapper::run()", wrapper ? nameOf(*wrapper) : "");
}

/// Nothing may leave a thread, or the whole process ends.
template<class Function> bool callAndReport(const QPointer<ThreadWrapper>& wrapper, const Function& function)
{
  try
  {
    function();
    return true;
  }
  catch (const std::exception& exception)
  {
    report(wrapper, exception.what());
  }
  catch (...)
  {
    report(wrapper, "unknown exception");
  }
  return false;
}
}

ThreadWrapper::ThreadWrapper() = default;

ThreadWrapper::~ThreadWrapper()
{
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
  // The thread's object has to outlive the thread, which is just running this.
  std::thread([thread = std::move(mpThread)] { thread->wait(); }).detach();
}

void ThreadWrapper::start()
{
  std::unique_lock<std::mutex> locker(mStartStopMutex, std::defer_lock);
  if (!lockForStartOrStop(locker))
    return warn("The thread cannot start itself while another thread starts or stops it. Ignoring.",
                "lirka::aux::ThreadWrapper::start()");
  if (mIsDestructing)
    return;
  if (takeBackStopRequest())
    return warn("Thread has already been started. Ignoring.", "lirka::aux::ThreadWrapper::start()");
  if (isCurrentThread())
    LIRKA_THROW(ThreadingErrorException, "Re-starting a not cleanly finished thread. Continuing.");
  wait();
  if (!mpWorker || !mReallocateOnStart)
    mpWorker = resetWorker();
  mStartSignal();
  launch();
}

void ThreadWrapper::stop(unsigned int timeout)
{
  requestStop();
  std::unique_lock<std::mutex> locker(mStartStopMutex, std::defer_lock);
  if (!lockForStartOrStop(locker))
    return warn("Another thread is starting or stopping this thread, which ends after its current step.",
                "lirka::aux::ThreadWrapper::stop(unsigned int, bool)");
  if (mIsDestructing)
    return;
  requestStop(); // Again, for a start that has been under way.
  if (mIsRunning)
    mStopSignal();
  if (!isCurrentThread())
    waitForThread(timeout == NO_TIMEOUT ? ULONG_MAX : timeout);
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

void ThreadWrapper::launch()
{
  const QPointer<ThreadWrapper> self(this);
  const boost::shared_ptr<QThread> thread(QThread::create([self, worker = mpWorker] { run(self, *worker); }));
  {
    const std::lock_guard<std::mutex> locker(mStateMutex);
    mpThread = thread;
    mIsRunning = true;
  }
  thread->start();
  if (thread->isRunning() || thread->isFinished())
    return;
  mIsRunning = false;
  LIRKA_THROW(ThreadingErrorException, "The system could not create another thread.");
}

void ThreadWrapper::run(const QPointer<ThreadWrapper>& wrapper, detail::ThreadWorker& worker)
{
  wrapper->mThreadId = std::this_thread::get_id();
  do
  {
    if (!callAndReport(wrapper, [&] { worker.work(); }) && wrapper)
      wrapper->requestStop();
  } while (wrapper && !wrapper->endRun());
  // Each of these calls, too, may destroy the wrapper.
  if (wrapper)
    callAndReport(wrapper, [&] { wrapper->mQuitSignal(); });
  if (wrapper)
    callAndReport(wrapper, [&] { Q_EMIT wrapper->finishedThread(); });
  if (wrapper)
    wrapper->mThreadId = std::thread::id();
}

bool ThreadWrapper::wait() { return waitForThread(ULONG_MAX); }

bool ThreadWrapper::wait(const unit::Time& timeout)
{
  return waitForThread(static_cast<unsigned long>(std::clamp(timeout.value() * 1000, 0.0, 1e12)));
}

bool ThreadWrapper::waitForThread(unsigned long milliseconds)
{
  boost::shared_ptr<QThread> thread;
  {
    const std::lock_guard<std::mutex> locker(mStateMutex);
    thread = mpThread;
  }
  return thread && thread->wait(milliseconds);
}

void ThreadWrapper::pauseUntil(std::chrono::steady_clock::time_point moment)
{
  std::unique_lock<std::mutex> locker(mStateMutex);
  mWakeUp.wait_until(locker, moment, [this] { return mStopRequested || mIsAwoken; });
  mIsAwoken = false;
}

void ThreadWrapper::wake()
{
  const std::lock_guard<std::mutex> locker(mStateMutex);
  mIsAwoken = true;
  mWakeUp.notify_all();
}

boost::signals2::connection ThreadWrapper::connectToStartSignal(const boost::function<void()>& slot)
{
  return mStartSignal.connect(slot);
}

boost::signals2::connection ThreadWrapper::connectToStopSignal(const boost::function<void()>& slot)
{
  return mStopSignal.connect(slot);
}

boost::signals2::connection ThreadWrapper::connectToQuitSignal(const boost::function<void()>& slot)
{
  return mQuitSignal.connect(slot);
}
}

#include "moc_ThreadWrapper.cpp"
