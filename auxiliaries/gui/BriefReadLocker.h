#pragma once

#include <QReadWriteLock>

namespace lirka::aux::gui
{
/// For timers of plots: holds a lock for reading until the end of the scope, but gives up soon when a step computes for
/// long, since the whole window would wait with it. Ask whether it holds the lock.
class BriefReadLocker
{
public:
  explicit BriefReadLocker(QReadWriteLock& lock) : mLock(lock), mIsHeld(lock.tryLockForRead(PATIENCE)) {}
  BriefReadLocker(const BriefReadLocker&) = delete;
  BriefReadLocker& operator=(const BriefReadLocker&) = delete;
  ~BriefReadLocker()
  {
    if (mIsHeld)
      mLock.unlock();
  }

  explicit operator bool() const { return mIsHeld; }

private:
  static constexpr int PATIENCE = 5; // milliseconds

  QReadWriteLock& mLock;
  const bool mIsHeld;
};
}
