#pragma once

#include "processing/Step.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
struct MatrixInput
{
  const char* name;
  DataSlot::Check check = typecheck::IsMatrix();
};

/// Base of steps whose output follows from the matrices at their inputs, all of them mandatory. As long as one is
/// missing the output shows the first.
class MatrixFunction : public Step
{
protected:
  using Matrices = std::vector<cv::Mat>;

  explicit MatrixFunction(const std::vector<MatrixInput>& inputs = {{"input"}}, const std::string& output = "output");

private:
  /// Takes a matrix for each input, none of them empty. The result has memory of its own.
  virtual cv::Mat calculate(const Matrices& inputs) const = 0;

  Matrices getInputs() const;
  void compute(const Arguments&) override;
  void inputConnectionChanged(const std::string&) override;

  std::vector<ExternalDataPtr> mInputs;
  const aux::MatDataPtr mOutput;
};
}
