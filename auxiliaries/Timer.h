#pragma once

#include "units/Units.h"

#include <chrono>

namespace lirka::aux
{
/// A stopwatch. It runs on when somebody sets the system's clock.
class Timer
{
public:
  void reset() { mStart = Clock::now(); }

  /// In whole microseconds.
  unit::Time elapsed() const
  {
    const auto elapsed = std::chrono::duration_cast<std::chrono::microseconds>(Clock::now() - mStart);
    return unit::Time::from_value(elapsed.count() * 1e-6);
  }

private:
  using Clock = std::chrono::steady_clock;

  Clock::time_point mStart = Clock::now();
};
}
