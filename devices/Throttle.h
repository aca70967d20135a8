#pragma once

#include <mutex>
#include <string>

namespace lirka::dev
{
/// Says which of many equal reports to log, so that a lasting fault does not flood the log: the one with the first
/// number, and one each time that many more have come.
class Throttle
{
public:
  Throttle(unsigned int first, unsigned int pause) : mFirst(first), mPause(pause) {}

  /// Counts one more; true when it is to be logged. The text then gets the number of repetitions.
  bool isDue(std::string& text)
  {
    const std::lock_guard<std::mutex> guard(mMutex);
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
  std::mutex mMutex;
  unsigned int mCount = 0;
};
}
