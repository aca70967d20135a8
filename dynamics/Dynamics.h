#pragma once

#include "processing/Step.h"

#include <optional>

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

  /// The first number at an input, of whatever type; nothing while there is none. For eulerStep().
  std::optional<double> getNumberInput(const std::string& name) const;

private:
  void compute(const proc::Arguments& arguments) override;

  const unsigned int mTimeStepMeasurement;
};
}
