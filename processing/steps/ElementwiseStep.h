#pragma once

#include "processing/Step.h"

namespace lirka::proc::steps
{
/// Base of steps that calculate each element of their output from the same element of their one input. As soon as an
/// input is connected the output has its size, type and annotations.
class ElementwiseStep : public Step
{
protected:
  explicit ElementwiseStep(const std::string& input = "input", const std::string& output = "output");

private:
  /// Never called with an empty matrix. The result has memory of its own.
  virtual cv::Mat calculate(const cv::Mat& matrix) const = 0;

  void compute(const Arguments&) override;
  void inputConnectionChanged(const std::string&) override;

  const std::string mInputName;
  const std::string mOutputName;
  const aux::MatDataPtr mOutput;
};
}
