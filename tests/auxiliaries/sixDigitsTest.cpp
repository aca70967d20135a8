/*
 * Compares writeSixDigits with the "%g" format of printf, on random bit patterns, on values next
 * to rounding limits and on chosen special cases.
 */
#include "auxiliaries/sixDigits.h"

#include <cmath>
#include <cstring>
#include <gtest/gtest.h>
#include <random>

namespace
{
void compareWithPrintf(double value)
{
  char expected[32];
  char text[16];
  std::snprintf(expected, sizeof expected, "%g", value);
  ASSERT_EQ(expected, std::string(text, lirka::aux::writeSixDigits(text, value))) << std::hexfloat << value;
}
}

TEST(writeSixDigits, writesWhatPrintfWrites)
{
  std::mt19937_64 random(1);
  // The fatal assertion leaves only the helper, so the loop itself must check for failure to stop
  // at the first mismatch.
  for (int i = 0; i < 200000 && !HasFatalFailure(); ++i)
  {
    const uint64_t bits = random();
    double any;
    std::memcpy(&any, &bits, sizeof any);
    compareWithPrintf(any);
    // Middles between two results and their neighbours, where rounding is hardest.
    const double middle =
      static_cast<double>(bits % 2000000) / 2 * std::pow(10, static_cast<int>(bits >> 40) % 40 - 20);
    // For instance, 123456.5 lies halfway between the six-digit results 123456 and 123457, and its
    // neighbours must round to different sides.
    for (const double value : {middle, std::nextafter(middle, INFINITY), std::nextafter(-middle, INFINITY)})
      compareWithPrintf(value);
  }
  for (const double value : {0.0, -0.0, 1e-5, 0.0001, 999999.5, 1e6, -1.23456e-300, HUGE_VAL, -HUGE_VAL})
    compareWithPrintf(value);
}
