#pragma once

#include <atomic>
#include <chrono>
#include <thread>

namespace lirka::aux
{
/// The time by which the process moves on. Where it is watched, it stands still while the whole process does, as after
/// Ctrl-Z or in a debugger: whatever follows real time would make up for the pause in one step.
class PausableClock
{
public:
  using duration = std::chrono::steady_clock::duration;
  using time_point = std::chrono::steady_clock::time_point;

  static time_point now()
  {
    for (;;)
    {
      duration pauses = mPauses;
      const duration time = std::chrono::steady_clock::now().time_since_epoch() - pauses;
      const duration silence = time - mLastTime.load();
      if (silence < mLongestSilence.load())
      {
        mLastTime = time;
        return time_point(time);
      }
      mPauses.compare_exchange_strong(pauses, pauses + silence); // unless another thread has just done it
    }
  }

  /// From now on somebody asks for the time again and again. When nobody does, no thread runs.
  static void watch()
  {
    now();
    if (mLongestSilence.exchange(std::chrono::seconds(1)) == duration::max())
      std::thread([] {
        for (;; std::this_thread::sleep_for(std::chrono::milliseconds(100)))
          now();
      }).detach();
  }

private:
  static inline std::atomic<duration> mPauses{duration::zero()};
  static inline std::atomic<duration> mLastTime{duration::zero()};
  static inline std::atomic<duration> mLongestSilence{duration::max()};
};
}
