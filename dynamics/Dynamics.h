#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/Step.h"

#include <cmath>

namespace lirka::dyn
{
/// Base of every step that integrates a differential equation: a looped trigger hands it step times, and each becomes
/// one Euler step.
class Dynamics : public proc::Step
{
public:
  Dynamics();

protected:
  /// Advances the equation. The time is in seconds and may be zero or negative; the step's data is locked as told for
  /// proc::Step::compute().
  virtual void eulerStep(const unit::Time& time) = 0;

  /// How many time scales, which are in milliseconds, pass in a time. Stored ones may lie outside a parameter's limits:
  /// throws aux::RangeException for one that is too short to divide by.
  static double lengthIn(const aux::DoubleParameter& timeScale, const unit::Time& time);
  /// A value after a change. One not-a-number in a state would stay for good and spread: the value remains as it was,
  /// and one that is none itself, as from a file, begins anew at 0.
  template<class Number> static float changedBy(float value, Number change)
  {
    const auto changed = static_cast<float>(value + change);
    const float former = std::isfinite(value) ? value : 0;
    return std::isfinite(changed) ? changed : former;
  }

  /// What a file brings may have been learned with other sizes. Unless it fits, throws aux::RangeException, which names
  /// the action that starts anew.
  static void expectToFit(bool fits, const std::string& action);

private:
  void compute(const proc::Arguments& arguments) override;

  const unsigned int mTimeStepMeasurement;
};
}
