#pragma once

#include "auxiliaries/NumericParameter.h"

namespace lirka::proc
{
class Step;

/// The limits of the interval that a step's space code stands for: two parameters of the step, which computes whenever
/// they change. Equal ones would leave no interval, so the upper one is raised then.
class IntervalLimits
{
public:
  /// For a member of the step.
  explicit IntervalLimits(Step* step);
  IntervalLimits(const IntervalLimits&) = delete;

  double lower() const { return mLower->getValue(); }
  double upper() const { return mUpper->getValue(); }

private:
  void limitChanged(Step& step) const;

  const boost::intrusive_ptr<aux::DoubleParameter> mLower;
  const boost::intrusive_ptr<aux::DoubleParameter> mUpper;
};
}
