#include "dynamics/Dynamics.h"

#include "processing/exceptions.h"

namespace lirka::dyn
{
Dynamics::Dynamics() : Step(true), mTimeStepMeasurement(registerTimeMeasurement("time step")) {}

void Dynamics::compute(const proc::Arguments& arguments)
{
  const auto* stepTime = dynamic_cast<const proc::StepTime*>(&arguments);
  if (!stepTime)
    LIRKA_THROW(proc::InvalidArgumentsException, "Bad arguments passed to dynamics. Expected StepTime.");
  setTimeMeasurement(mTimeStepMeasurement, stepTime->getStepTime());
  eulerStep(stepTime->getStepTime());
}
}
