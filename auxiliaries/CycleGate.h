#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>

namespace lirka::aux
{
/// Lets a simulation wait after each cycle until its guard has looked at the results. Without a guard it never waits.
class CycleGate
{
public:
  // For the guard
  void setGuarded(bool isGuarded);
  /// False when no simulation has come within this time.
  bool awaitArrival(std::chrono::milliseconds patience);
  void open();

  // For the simulation. It is not told when the flag changes, but soon sees it.
  void pass(const std::atomic<bool>& stopRequested);

private:
  std::mutex mMutex;
  std::condition_variable mChanged;
  bool mIsGuarded = false;
  bool mHasArrived = false;
};
}
