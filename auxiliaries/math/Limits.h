#pragma once

namespace lirka::aux::math
{
/// A lower and an upper bound. Nothing keeps them in order.
template<class T> struct Limits
{
  Limits() = default;
  Limits(const T& lowerBound, const T& upperBound) : lower(lowerBound), upper(upperBound) {}

  bool operator==(const Limits& other) const { return lower == other.lower && upper == other.upper; }

  T lower{};
  T upper{};
};
}
