#pragma once

#include <chrono>
#include <mutex>
#include <string>
#include <utility>

namespace lirka::dev
{
/// Says which of many equal reports to log, so that a lasting fault does not flood the log: the one with the first
/// number, and one each time that many more have come. After a long silence the count begins anew.
class Throttle
{
public:
  using Clock = std::chrono::steady_clock;

  Throttle(unsigned int first, unsigned int pause, Clock::duration silence = Clock::duration::max())
    : mFirst(first),
      mPause(pause),
      mSilence(silence)
  {}

  /// Counts one more; true when it is to be logged. The text then gets the number of repetitions.
  bool isDue(std::string& text)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    const Clock::time_point now = Clock::now();
    if (now - std::exchange(mLast, now) > mSilence)
      mCount = 0;
    ++mCount;
    if (mCount != mFirst && mCount <= mPause)
      return false;
    if (mCount > mPause)
    {
      text += " (repeated " + std::to_string(mCount) + " times)";
      mCount = mFirst;
    }
    return true;
  }

  void reset()
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    mCount = 0;
  }

private:
  const unsigned int mFirst;
  const unsigned int mPause;
  const Clock::duration mSilence;
  std::mutex mMutex;
  unsigned int mCount = 0;
  Clock::time_point mLast;
};
}
