#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/Step.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
enum InputKind
{
  MANDATORY,
  OPTIONAL,  // an empty matrix while there is none
  COLLECTION // any number of matrices in place of one; comes last
};

struct MatrixInput
{
  const char* name;
  DataSlot::Check check = typecheck::IsMatrix(); // {} for none
  InputKind kind = MANDATORY;
};

/// Base of steps whose output follows from the matrices at their inputs. It computes as soon as an input is connected
/// or gets another shape, looks nothing up by name while it computes, and announces the output when its shape changes.
class MatrixFunction : public Step
{
protected:
  using Matrices = std::vector<cv::Mat>;

  /// What the output shows while nothing can be calculated, since an input is missing or does not fit.
  enum WhileIncomplete
  {
    KEEPS_OUTPUT,
    CLEARS_OUTPUT,
    SHOWS_FIRST_INPUT // and nothing without that one
  };

  explicit MatrixFunction(const std::vector<MatrixInput>& inputs = {{"input"}}, const std::string& output = "output",
                          WhileIncomplete whileIncomplete = KEEPS_OUTPUT, bool isLooped = false);

  // For constructors
  /// The output bears the names of dimensions, ranges and so on of the first input.
  void copyAnnotations() { mCopiesAnnotations = true; }
  /// The output is a single 0 until it is calculated.
  void startWithZero();
  /// Refuses inputs of different sizes. A row may stand beside a column.
  void compareSizesOf(const std::vector<std::string>& inputs);
  /// A sentence on what the inputs must be like, for users whose matrices the library cannot calculate with.
  void tellOfMisfits(const std::string& requirement) { mRequirement = requirement; }
  /// A number at this optional input takes the place of a parameter, also while the other inputs are missing. Users
  /// cannot change the parameter meanwhile. Ask for it by numberOr().
  void letInputReplace(size_t input, aux::DoubleParameter& parameter) { mReplaced.emplace_back(input, &parameter); }
  /// The output holds this wherever it would hold an empty matrix.
  void showWithoutInput(const cv::Mat& result) { mWithoutInput = result; }

  /// For calculate(): what the output has shown so far. Return it to leave that as it is.
  const cv::Mat& getLastResult() const;
  void setResult(const cv::Mat& result);
  Matrices getMatrices() const;
  const ExternalDataPtr& getFirstInput() const { return mInputs.front(); }
  /// Lets parameters, output and other inputs follow an input that has changed.
  void followInput(const std::string& name);
  void inputConnectionChanged(const std::string& name) override;
  void compute(const Arguments&) override;

private:
  /// Gets a matrix for each input, in their order, and none of the mandatory ones empty. The step is locked as told for
  /// compute(). An empty first input gives an empty output, another empty one changes nothing.
  virtual cv::Mat calculate(const Matrices& inputs) = 0;
  /// Called without any lock before the step computes with another first input or one of another shape, for parameters
  /// that follow it. Look at its type and sizes only.
  virtual void adaptTo(const cv::Mat& /*firstInput*/) {}

  cv::Mat calculateContained(const Matrices& inputs);
  std::string describeMisfit(const Matrices& inputs, const std::string& fault) const;
  bool isComplete(const Matrices& inputs) const;
  void showIncomplete(bool isFirst);

  std::vector<ExternalDataPtr> mInputs;
  const aux::MatDataPtr mOutput;
  const WhileIncomplete mWhileIncomplete;
  cv::Mat mWithoutInput;
  std::string mRequirement;
  bool mCopiesAnnotations = false;
  std::vector<std::string> mComparedInputs;
  std::vector<std::pair<size_t, aux::DoubleParameter*>> mReplaced; // each by the input at this place
};
}
