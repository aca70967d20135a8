#pragma once

#include <chrono>
#include <functional>
#include <thread>

/// Returns whether the condition came true in time.
inline bool waitFor(const std::function<bool()>& condition)
{
  const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
  while (!condition() && std::chrono::steady_clock::now() < end)
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  return condition();
}
