#include "dynamics/Dynamics.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/tools.h"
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

std::optional<double> Dynamics::getNumberInput(const std::string& name) const
{
  const aux::ConstMatDataPtr input = getMatrixInput(name);
  if (!input || input->isEmpty())
    return std::nullopt;
  const cv::Mat& matrix = input->getData();
  return aux::math::getMatrixEntry(cv::Mat(1, 1, matrix.depth(), matrix.data), 0);
}

double Dynamics::lengthIn(const aux::DoubleParameter& timeScale, const unit::Time& time)
{
  const double length = time.value() / (0.001 * timeScale.getValue());
  if (timeScale.getValue() <= 0 || !std::isfinite(length))
    LIRKA_THROW(aux::RangeException, "The parameter \"" + timeScale.getName() + "\" is "
                                       + aux::toString(timeScale.getValue()) + " ms, which is too short.");
  return length;
}

void Dynamics::resizeOutputs(std::vector<aux::MatDataPtr>& outputs, size_t count,
                             const boost::function<std::string(size_t)>& nameOf)
{
  std::vector<aux::MatDataPtr> resized = outputs;
  resized.resize(count);
  for (size_t i = outputs.size(); i < count; ++i)
    resized[i] = declareMatrixOutput(nameOf(i), cv::Mat::zeros(1, 1, CV_32F));
  {
    const Locker locker(*this, 0);
    outputs.swap(resized);
  }
  for (size_t i = count; i < resized.size(); ++i)
    removeOutputSlot(nameOf(i));
}
}
