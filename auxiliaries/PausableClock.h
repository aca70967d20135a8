#pragma once

#include <atomic>
#include <chrono>

namespace lirka::aux
{
/// The time by which the process moves on. It stands still while Ctrl-Z pauses the process: whatever follows real time
/// would make up for the whole pause in one step. Handlers of signals may pause it.
class PausableClock
{
public:
  using duration = std::chrono::steady_clock::duration;
  using time_point = std::chrono::steady_clock::time_point;

  static time_point now()
  {
    for (;;)
    {
      const duration pauses = mPauses, real = realTime();
      if (pauses == mPauses.load()) // else it was paused or goes on since then
        return time_point(pauses < duration::zero() ? -pauses : real - pauses);
    }
  }
  static void pause() { mPauses = -now().time_since_epoch(); }
  static void goOn() { mPauses = realTime() + mPauses.load(); }

private:
  static duration realTime() { return std::chrono::steady_clock::now().time_since_epoch(); }

  /// How long they have taken altogether; during one, minus the time at which the clock stands.
  static inline std::atomic<duration> mPauses{duration::zero()};
};
}
