#include "auxiliaries/CycleGate.h"

namespace lirka::aux
{
void CycleGate::setGuarded(bool isGuarded)
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mIsGuarded = isGuarded;
  mChanged.notify_all();
}

bool CycleGate::awaitArrival(std::chrono::milliseconds patience)
{
  std::unique_lock<std::mutex> lock(mMutex);
  return mChanged.wait_for(lock, patience, [this] { return mHasArrived; });
}

void CycleGate::open()
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mHasArrived = false;
  mChanged.notify_all();
}

void CycleGate::pass(const std::atomic<bool>& stopRequested)
{
  std::unique_lock<std::mutex> lock(mMutex);
  mHasArrived = mIsGuarded;
  mChanged.notify_all();
  while (mIsGuarded && mHasArrived && !stopRequested)
    mChanged.wait_for(lock, std::chrono::milliseconds(1));
  mHasArrived = false;
}
}
