#pragma once

#include "auxiliaries/gui/Glimpse.h"

#include <QReadWriteLock>
#include <functional>
#include <future>

namespace lirka::aux::gui
{
namespace detail
{
/// For functions that mostly wait.
void runInBackground(const std::function<void()>& function);
}

/// What a matrix holds, for timers of plots: steps keep their data locked while they compute, and the whole window
/// would wait with a timer that waits for them.
template<class Value> class LatestValue
{
public:
  /// Called while the data is locked, on any thread.
  using Read = Value (*)(const MatData&);

  /// Waits for the data once, since there is no former value yet.
  LatestValue(ConstMatDataPtr data, Read read)
    : mData(std::move(data)),
      mRead(read),
      mValue(readPatiently(Glimpse::of(*mData), read))
  {}

  const ConstMatDataPtr& getData() const { return mData; }
  /// The former value while a step computes. The next one is fetched when the step is done.
  const Value& get()
  {
    if (mFetched.valid() && mFetched.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
      return mValue;
    if (mFetched.valid())
      mValue = mFetched.get();
    if (!mData->getLock().tryLockForRead())
      fetch();
    else
    {
      const std::unique_ptr<QReadWriteLock, Unlock> lock(&mData->getLock());
      mValue = mRead(*mData);
    }
    return mValue;
  }

private:
  struct Unlock
  {
    void operator()(QReadWriteLock* lock) const { lock->unlock(); }
  };

  static Value readPatiently(const MatData& data, Read read)
  {
    const QReadLocker lock(&data.getLock());
    return read(data);
  }
  void fetch()
  {
    const auto task = std::make_shared<std::packaged_task<Value()>>(
      [data = mData, read = mRead] { return readPatiently(*data, read); });
    mFetched = task->get_future();
    detail::runInBackground([task] { (*task)(); });
  }

  ConstMatDataPtr mData;
  Read mRead;
  Value mValue;
  std::future<Value> mFetched;
};
}
