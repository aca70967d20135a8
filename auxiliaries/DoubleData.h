#pragma once

#include "auxiliaries/MatData.h"

namespace lirka::aux
{
/// A single number, held as a 1x1 matrix of the type CV_64F so that all steps for matrices take it.
class DoubleData : public MatData
{
public:
  explicit DoubleData(double value = 0.0) { setData(value); }
  /// Shares the matrix with the other object.
  DoubleData(const DoubleData& other) : MatData(other.mData) {}

  using MatData::setData;
  void setData(double value);
};
}
