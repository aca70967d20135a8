/*
 * Passes one matrix through calculate() of the derived class. Until the first computation, the
 * output holds a copy of the input's values as a placeholder.
 */
#include "processing/steps/ElementwiseStep.h"

#include "auxiliaries/MatData.h"
#include "processing/ExternalData.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::steps
{
ElementwiseStep::ElementwiseStep(const std::string& input, const std::string& output)
  : mInputName(input),
    mOutputName(output),
    mOutput(declareMatrixOutput(output))
{
  declareInput(input)->setCheck(typecheck::IsMatrix());
}

void ElementwiseStep::compute(const Arguments&)
{
  // An empty input empties the output too, so derived classes need no case for it.
  const cv::Mat& input = getMatrixInput(mInputName)->getData();
  mOutput->setData(input.empty() ? cv::Mat() : calculate(input));
  announceIfChanged(mOutputName);
}

void ElementwiseStep::inputConnectionChanged(const std::string&)
{
  {
    // The inner braces end the read lock before the change is announced.
    const ReadLocker locker(*this);
    const aux::ConstMatDataPtr input = getMatrixInput(mInputName);
    mOutput->setData(input ? input->getData().clone() : cv::Mat());
    if (input)
      mOutput->copyAnnotationsFrom(input);
  }
  announceIfChanged(mOutputName);
}
}
