#include "auxiliaries/AbandonableThread.h"

#include "auxiliaries/SignalStack.h"

#include <condition_variable>
#include <deque>
#include <mutex>

namespace lirka::aux
{
struct AbandonableThread::Queue
{
  void run()
  {
    const SignalStack signalStack;
    while (const std::function<void()> work = next())
      work();
    end.set_value();
  }

  /// Nothing once all is done and no more can come.
  std::function<void()> next()
  {
    std::unique_lock<std::mutex> locker(mutex);
    hasChanged.wait(locker, [this] { return isAbandoned || !pieces.empty(); });
    if (pieces.empty())
      return {};
    std::function<void()> first = std::move(pieces.front());
    pieces.pop_front();
    return first;
  }

  void repeat(const std::function<bool()>& work)
  {
    if (!work())
      return;
    change([&] {
      if (!isAbandoned)
        pieces.push_back([this, work] { repeat(work); });
    });
  }

  template<class Change> void change(const Change& change)
  {
    const std::lock_guard<std::mutex> locker(mutex);
    change();
    hasChanged.notify_one();
  }

  std::mutex mutex;
  std::condition_variable hasChanged;
  std::deque<std::function<void()>> pieces;
  bool isAbandoned = false;
  std::promise<void> end;
};

AbandonableThread::AbandonableThread() : mQueue(std::make_shared<Queue>()), mThread([queue = mQueue] { queue->run(); })
{}

AbandonableThread::~AbandonableThread()
{
  const std::future<void> end = mQueue->end.get_future();
  mQueue->change([this] { mQueue->isAbandoned = true; });
  // Devices and files should be closed properly, above all when the program ends.
  if (end.wait_for(std::chrono::milliseconds(200)) == std::future_status::ready)
    mThread.join();
  else
    mThread.detach();
}

void AbandonableThread::repeat(std::function<bool()> work)
{
  append([queue = mQueue.get(), work = std::move(work)] { queue->repeat(work); });
}

void AbandonableThread::append(std::function<void()> work)
{
  mQueue->change([&] { mQueue->pieces.push_back(std::move(work)); });
}
}
