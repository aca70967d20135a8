#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

namespace lirka::proc
{
/// Tells when the next frame of a video is due, in the time of the architecture. There is at most one in each step, so
/// videos fall behind while steps are longer than a frame. All times are in seconds.
class FramePace
{
public:
  bool isDue(double stepTime, double framePeriod)
  {
    mTimeSinceLastFrame += stepTime;
    if (!(mTimeSinceLastFrame > framePeriod)) // also while the period is not a number
      return false;
    mTimeSinceLastFrame -= framePeriod;
    return true;
  }

  /// Says once what to do when steps are too long, and otherwise nothing. A single long one does not count.
  std::string noticeLag(double stepTime, double framePeriod)
  {
    constexpr double NOTICEABLE = 0.5;
    const bool isBehind = stepTime > framePeriod && mTimeSinceLastFrame - framePeriod > NOTICEABLE;
    if (!isBehind || std::exchange(mIsLagKnown, true))
      return "";
    return "There is at most one frame in each step, and " + std::to_string(std::lround(1 / framePeriod))
           + " frames a second need a step size of at most " + std::to_string(static_cast<int>(1000 * framePeriod))
           + " ms.";
  }

  /// Else a video of another speed, or a new one, would hurry until it has made up for the lag.
  void forgetLag(double framePeriod)
  {
    mTimeSinceLastFrame = std::min(mTimeSinceLastFrame, framePeriod);
    mIsLagKnown = false;
  }

private:
  double mTimeSinceLastFrame = 0;
  bool mIsLagKnown = false;
};
}
