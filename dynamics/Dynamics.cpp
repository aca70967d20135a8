/*
 * Drives steps that advance with time: compute() takes the length of the time step from its
 * arguments, records it as a measurement and hands it to eulerStep(). Two helpers refuse time
 * scales and loaded sizes that do not suit.
 */
#include "dynamics/Dynamics.h"

#include "auxiliaries/stringFunctions.h"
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

double Dynamics::lengthIn(const aux::DoubleParameter& timeScale, const unit::Time& time)
{
  // The scale is in milliseconds: 0.01 s with a scale of 50 ms gives 0.2. Dividing before the
  // check does no harm, as a scale of 0 yields infinity or NaN, which is then refused.
  const double length = time.value() / (0.001 * timeScale.getValue());
  if (timeScale.getValue() <= 0 || !std::isfinite(length))
    LIRKA_THROW(aux::RangeException, "The parameter \"" + timeScale.getName() + "\" is "
                                       + aux::toString(timeScale.getValue()) + " ms, which is too short.");
  return length;
}

void Dynamics::expectToFit(bool fits, const std::string& action)
{
  if (!fits)
    LIRKA_THROW(aux::RangeException,
                "What was loaded has been learned with other sizes than the step has now. The action \"" + action
                  + "\" lets it learn anew.");
}
}
