#include "dynamics/Dynamics.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/tools.h"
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

std::optional<double> Dynamics::getNumberInput(const std::string& name) const
{
  const aux::ConstMatDataPtr input = getMatrixInput(name);
  if (!input || input->isEmpty())
    return std::nullopt;
  const cv::Mat& matrix = input->getData();
  return aux::math::getMatrixEntry(cv::Mat(1, 1, matrix.depth(), matrix.data), 0);
}
}
