#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Base of steps that tell how the state of oscillators changes, for an integration that feeds the state back. Each
/// column of the state is one oscillator.
class OscillatorBank : public MatrixFunction
{
protected:
  static constexpr const char* STATE = "state";
  static constexpr const char* INITIAL_STATE = "initial state (optional)";

  /// A property of the oscillators: an input may hold a value for each, or else they share one.
  class Property
  {
  public:
    Property(const cv::Mat& values, double shared) : mValues(asFloats(values)), mShared(static_cast<float>(shared)) {}
    float operator[](int oscillator) const { return mValues.empty() ? mShared : mValues.at<float>(oscillator); }

  private:
    const cv::Mat mValues;
    const float mShared;
  };

  /// The state comes first. All inputs but this and the initial one have a value for each oscillator.
  explicit OscillatorBank(const std::vector<MatrixInput>& inputs);

  /// Shown until the step computes.
  virtual cv::Mat initialChange(const Matrices& inputs) const;
  void reset() override { showInitialChange(); }
  void followParameters(ParameterList parameters) { onChangeOf(parameters, &OscillatorBank::updateUnusedParameters); }

private:
  virtual cv::Mat calculateChange(const cv::Mat_<float>& state, const Matrices& inputs) const = 0;
  /// Keeps users from changing parameters in whose place others count.
  virtual void lockUnusedParameters(const Matrices& inputs) = 0;

  cv::Mat calculate(const Matrices& inputs) override;
  void inputConnectionChanged(const std::string& name) override;
  void onStart() override { mBankSize->setConstant(true); }
  void onStop() override { mBankSize->setConstant(false); }
  void showInitialChange() { setResult(initialChange(getMatrices())); }
  void updateUnusedParameters();
  void adaptToBankSize();
  bool fits(const cv::Mat& matrix, size_t input) const;

  const boost::intrusive_ptr<aux::UIntParameter> mBankSize = new aux::UIntParameter(this, "bank size", 1, 1, 1000);
  std::vector<bool> mAreStates; // by input
};
}
