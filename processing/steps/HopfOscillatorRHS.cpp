/*
 * Computes the rate of change of a bank of oscillators, one for each column of the state, with u
 * in the first row and v in the second. calculateChange() takes omega, alpha and gamma from the
 * optional inputs or else from the parameters, and treats each column on its own.
 * lockUnusedParameters() freezes the parameters whose inputs hold values, while initialChange()
 * and reset() settle where the output starts.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/OscillatorBank.h"

namespace lirka::proc::steps
{
/// Oscillators that end on a circle (the normal form of the Hopf bifurcation), which may be shifted along the first row
/// of the state.
class HopfOscillatorRHS : public OscillatorBank
{
public:
  HopfOscillatorRHS()
    : OscillatorBank({{STATE},
                      {INITIAL_STATE, typecheck::IsMatrix(), OPTIONAL},
                      {"omegas (bank) (optional)", typecheck::IsMatrix(), OPTIONAL},
                      {"alphas (bank) (optional)", typecheck::IsMatrix(), OPTIONAL},
                      {"gammas (bank) (optional)", typecheck::IsMatrix(), OPTIONAL}})
  {
    // One oscillator without any change, so that the output has its two rows before anything is
    // calculated.
    setResult(cv::Mat::zeros(2, 1, CV_32F));
    followParameters({mOmega, mAlpha, mGamma});
  }

private:
  // The state needs two rows. Its number of columns is the size of the bank, and omega, alpha and
  // gamma are read at the index of the column.
  cv::Mat calculateChange(const cv::Mat_<float>& state, const Matrices& inputs) const override
  {
    const Property omega(inputs[2], mOmega->getValue()), alpha(inputs[3], mAlpha->getValue()),
      gamma(inputs[4], mGamma->getValue());
    cv::Mat_<float> change(2, state.cols);
    for (int i = 0; i < state.cols; ++i)
    {
      // The equation works around the shifted centre. With alpha 4, gamma 1 and a shift of -1 the
      // radius is 2 and u is the state minus 2, so the circle lies around (2, 0) and passes
      // through (0, 0).
      const auto u = static_cast<float>(state(0, i) + shiftOf(alpha[i] / gamma[i]));
      const float v = state(1, i);
      // Grows with the squared radius until it cancels alpha. With alpha 4 and gamma 1 it is 1 at
      // radius 1, where growth wins, and 4 at radius 2, where only the turning by omega is left.
      const float pull = gamma[i] * (u * u + v * v);
      change(0, i) = alpha[i] * u - omega[i] * v - pull * u;
      change(1, i) = alpha[i] * v + omega[i] * u - pull * v;
    }
    return std::move(change);
  }

  /// There is no circle unless its squared radius is positive.
  double shiftOf(float squaredRadius) const
  {
    // Alpha -1 with gamma 1 gives -1, and alpha 1 with gamma 0 gives infinity; neither has a
    // usable root, so nothing is shifted. NaN from 0 / 0 already fails the first comparison.
    return squaredRadius > 0 && std::isfinite(squaredRadius) ? mShift->getValue() * std::sqrt(squaredRadius) : 0;
  }

  void lockUnusedParameters(const Matrices& inputs) override
  {
    // Set in both directions, so that a parameter can be changed again once its input is empty.
    mOmega->setConstant(!inputs[2].empty());
    mAlpha->setConstant(!inputs[3].empty());
    mGamma->setConstant(!inputs[4].empty());
  }

  cv::Mat initialChange(const Matrices& inputs) const override
  {
    // The clone has elements of its own, so later writes to it do not reach the matrix at the
    // input.
    return inputs[1].empty() ? OscillatorBank::initialChange(inputs) : inputs[1].clone();
  }

  void reset() override
  {
    if (mStartsAnewOnReset->getValue())
      OscillatorBank::reset();
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mOmega = new aux::DoubleParameter(this, "bank omega", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mAlpha = new aux::DoubleParameter(this, "bank alpha", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mGamma = new aux::DoubleParameter(this, "bank gamma", 1);
  const boost::intrusive_ptr<aux::BoolParameter> mStartsAnewOnReset =
    new aux::BoolParameter(this, "initialize on reset", true);
  const boost::intrusive_ptr<aux::DoubleParameter> mShift =
    new aux::DoubleParameter(this, "shift u by radius fraction", 0);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<HopfOscillatorRHS>(
  {"lirka.processing.steps.HopfOscillatorRHS", "Numerics", ":/steps/hopf_osci.svg",
   "Implements the right-hand-side of the Hopf oscillator equation (the normal form of the Hopf bifurcation).The "
   "oscillator variable is a two dimensional vector, and is called (u,v) by convention. Can also be used as a bank "
   "of n oscillators. The state of the bank is a (2xn) matrix, where the columns n are the size of the bank.\n"
   "You can set the values for alpha, gamma and omega via parameters. In that case that single value will apply to "
   "all oscillators of the bank. Alternatively, you can provide an n-dimensional vector (nx1 matrix) of values of "
   "alpha, gamma or omega, one value for each oscillator in the bank, respectively. Do this via the optional "
   "inputs. This will override the aforementioned global settings for the banks alpha, gamma, omega.\n"
   "You can shift u by fractions of the limit cycle radius (e.g. -1 to shift the limit cycle so that it passes "
   "through (0,0)) with the corresponding Parameter.\n"
   "Note: Use the NumericIntegration step to integrate the output ('state change')and connect the new state back in "
   "as the input ('state').\n"
   "Note: Is intentionally not a looped step since it only implements the RHS of the differential equation - but "
   "keep in mind that NumericIntegration is looped."});
}
}
