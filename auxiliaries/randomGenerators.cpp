/*
 * Draws a 64-bit number from one generator that the threads share behind a mutex, then gives it
 * whole to the calling thread's OpenCV generator and its upper half to std::srand.
 */
#include "auxiliaries/randomGenerators.h"

#include <chrono>
#include <cstdlib>
#include <mutex>
#include <opencv2/core.hpp>
#include <random>

namespace lirka::aux
{
namespace
{
uint64_t nextSeed()
{
  static std::mutex mutex;
  static std::mt19937_64 seeds(std::chrono::system_clock::now().time_since_epoch().count());
  const std::lock_guard<std::mutex> locker(mutex);
  return seeds();
}
}

void seedRandomGenerators()
{
  const uint64_t seed = nextSeed() | 1; // From the state 0 OpenCV's generator draws nothing but zeros.
  std::srand(static_cast<unsigned int>(seed >> 32));
  cv::theRNG().state = seed;
}
}
