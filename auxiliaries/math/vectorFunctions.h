#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <limits>

/// The C library's functions, declared such that loops use their versions for whole vectors of numbers.
extern "C"
{
#ifdef __x86_64__
#define LIRKA_VECTOR_VERSIONS __attribute__((simd("notinbranch"), const))
#else
#define LIRKA_VECTOR_VERSIONS
#endif
  LIRKA_VECTOR_VERSIONS double lirkaVectorExp(double) noexcept __asm__("exp");
  LIRKA_VECTOR_VERSIONS double lirkaVectorLog(double) noexcept __asm__("log");
#undef LIRKA_VECTOR_VERSIONS
}

/// Functions for loops over matrices, free of branches and tables so that the compiler can compute many at once.
/// For floats the result is within 3 units in the last place of the double one, mostly 1, whatever the argument.
namespace lirka::aux::math
{
template<class To, class From> To withBitsOf(From value)
{
  static_assert(sizeof(To) == sizeof(From));
  To result;
  std::memcpy(&result, &value, sizeof(result));
  return result;
}

/// 1 / (1 + exp(-beta (x - threshold)))
class Logistic
{
public:
  Logistic(double beta, double threshold) : mBeta(beta), mThreshold(threshold) {}

  double operator()(double x) const { return 1 / (1 + lirkaVectorExp(-mBeta * (x - mThreshold))); }

  float operator()(float x) const
  {
    // A steep function multiplies the error of its argument: this, and only this, needs double precision.
    const double exponent = std::clamp(mScale * (x - mThreshold), mLowest, mHighest);
    const double rounded = exponent + 0x1.8p52; // ends in the bits of the nearest whole number
    const auto rest = static_cast<float>(exponent - (rounded - 0x1.8p52));
    // 2^rest = (center + rest) / (center - rest) with an even function as center. All is scaled by 2^-32, since
    // 2^exponent can exceed the floats where the result is still above 0.
    const float square = rest * rest;
    const float center = 2.88539010f + square * (0.115523953f - square * 0.000920453771f);
    const auto power = withBitsOf<float>((static_cast<uint32_t>(withBitsOf<uint64_t>(rounded)) + 127 - 32) << 23);
    const float denominator = 0x1p-32f * (center - rest);
    return denominator / (denominator + power * (center + rest));
  }

private:
  double mBeta;
  double mThreshold;
  double mScale =
    std::clamp(-mBeta * M_LOG2E, std::numeric_limits<double>::lowest(), std::numeric_limits<double>::max());
  // The result is 1 below and 0 above. As constants they would make the compiler split the loop's code.
  double mLowest = -90;
  double mHighest = 160;
};

inline double naturalLogarithm(double x) { return lirkaVectorLog(x); }

inline float naturalLogarithm(float x)
{
  // x = 2^exponent (1 + rest) with 1 + rest from sqrt(0.5) to sqrt(2)
  constexpr uint32_t sqrtOfHalf = 0x3f3504f3;
  const bool isDenormal = x < std::numeric_limits<float>::min();
  const uint32_t bits = withBitsOf<uint32_t>(isDenormal ? 0x1p23f * x : x) - sqrtOfHalf;
  const auto exponent = static_cast<float>((static_cast<int32_t>(bits) >> 23) - (isDenormal ? 23 : 0));
  const float rest = withBitsOf<float>((bits & 0x7fffff) + sqrtOfHalf) - 1;
  // log(1 + rest) = 2 artanh(s), as a small correction of the rest, which is exact
  const float s = rest / (2 + rest);
  const float square = s * s;
  const float series = square * (0.666667764f + square * (0.399775370f + square * 0.298718625f));
  const float result = exponent * static_cast<float>(M_LN2) + (rest - s * (rest - series));
  constexpr float infinity = std::numeric_limits<float>::infinity();
  if (x > 0)
    return x < infinity ? result : x;
  return x == 0 ? -infinity : std::numeric_limits<float>::quiet_NaN();
}
}
