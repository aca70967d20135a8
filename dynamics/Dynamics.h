#pragma once

#include "processing/Step.h"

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

private:
  void compute(const proc::Arguments& arguments) override;

  const unsigned int mTimeStepMeasurement;
};
}
