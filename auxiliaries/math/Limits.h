#pragma once

namespace lirka::aux::math
{
/// A lower and an upper bound. Nothing keeps them in order.
template<class T> struct Limits
{
  Limits() = default;
  Limits(const T& lowerBound, const T& upperBound) : lower(lowerBound), upper(upperBound) {}

  T lower{};
  T upper{};
};
}
