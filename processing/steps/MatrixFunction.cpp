#include "processing/steps/MatrixFunction.h"

#include "auxiliaries/MatData.h"
#include "processing/ExternalData.h"

namespace lirka::proc::steps
{
MatrixFunction::MatrixFunction(const std::vector<MatrixInput>& inputs, const std::string& output)
  : mOutput(declareMatrixOutput(output))
{
  for (const MatrixInput& input : inputs)
  {
    mInputs.push_back(declareInput(input.name));
    mInputs.back()->setCheck(input.check);
  }
}

MatrixFunction::Matrices MatrixFunction::getInputs() const
{
  Matrices matrices;
  for (const ExternalDataPtr& input : mInputs)
  {
    const auto data = boost::dynamic_pointer_cast<const aux::MatData>(input->getData());
    matrices.push_back(data ? data->getData() : cv::Mat());
  }
  return matrices;
}

void MatrixFunction::compute(const Arguments&)
{
  const Matrices inputs = getInputs();
  const bool isComplete =
    std::none_of(inputs.begin(), inputs.end(), [](const cv::Mat& input) { return input.empty(); });
  mOutput->setData(isComplete ? calculate(inputs) : inputs.front().clone());
}

void MatrixFunction::inputConnectionChanged(const std::string&)
{
  {
    const Locker locker(*this, 0);
    mOutput->setData(getInputs().front().clone());
  }
  callComputeWithoutTriggering();
}
}
