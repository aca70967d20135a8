#pragma once

#include "units/Units.h"

#include <opencv2/core.hpp>

namespace lirka::unit
{
/// A matrix of numbers together with the unit in which they are given.
template<class Quantity> class UnitMatrix
{
public:
  UnitMatrix() : mUnit(Quantity::from_value(1)) {}
  UnitMatrix(const cv::Mat& numbers, const Quantity& unit) : mNumbers(numbers), mUnit(unit) {}

  const cv::Mat& getNumbers() const { return mNumbers; }
  const Quantity& getUnit() const { return mUnit; }

private:
  cv::Mat mNumbers;
  Quantity mUnit;
};

using LengthMatrix = UnitMatrix<Length>;
}
