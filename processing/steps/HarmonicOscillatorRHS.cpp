/*
 * Calculates how the state of a bank of independent damped oscillators changes, one column per
 * oscillator, without integrating it. Stiffness and damping come from optional inputs or, without
 * them, from parameters that hold for the whole bank. Critical damping, when forced, takes
 * precedence over both sources of damping.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/OscillatorBank.h"

namespace lirka::proc::steps
{
/// Damped harmonic oscillators. The rows of the state are their positions and velocities.
class HarmonicOscillatorRHS : public OscillatorBank
{
public:
  // The order matters: calculateChange() and lockUnusedParameters() find the inputs by index, with
  // the shift at 1, the stiffness at 3 and the damping at 4.
  HarmonicOscillatorRHS()
    : OscillatorBank({{STATE},
                      {"shift (optional)", typecheck::IsMatrix(), OPTIONAL},
                      {INITIAL_STATE, typecheck::IsMatrix(), OPTIONAL},
                      {"stiffnesss (bank) (optional)", typecheck::IsMatrix(), OPTIONAL},
                      {"damping (bank) (optional)", typecheck::IsMatrix(), OPTIONAL}})
  {
    startWithZero();
    followParameters({mStiffness, mDamping, mIsCriticallyDamped});
  }

private:
  cv::Mat calculateChange(const cv::Mat_<float>& state, const Matrices& inputs) const override
  {
    // The second argument stands in for an input that is not there: rest position 0, and the
    // parameters' values for stiffness and damping.
    const Property restPosition(inputs[1], 0), stiffness(inputs[3], mStiffness->getValue()),
      damping(inputs[4], mDamping->getValue());
    const bool isCriticallyDamped = mIsCriticallyDamped->getValue();
    cv::Mat_<float> change(2, state.cols);
    for (int i = 0; i < state.cols; ++i)
    {
      // For unit mass this is the least friction that prevents overshooting. It follows the
      // stiffness of the single oscillator, so a stiffness of 4 gives 2 * 2 = 4.
      const float friction = isCriticallyDamped ? 2 * std::sqrt(stiffness[i]) : damping[i];
      change(0, i) = state(1, i);
      // Friction opposes the velocity and the spring pulls towards the rest position. At position
      // 1 and velocity 0.5, with rest position 0 and stiffness and friction 4, the acceleration is
      // -4 * 0.5 - 1 * 4 = -6.
      change(1, i) = -friction * state(1, i) - (state(0, i) - restPosition[i]) * stiffness[i];
    }
    return std::move(change);
  }

  void lockUnusedParameters(const Matrices& inputs) override
  {
    // A parameter is held constant while an input or the critical damping overrides it, as
    // changing it would have no effect.
    mStiffness->setConstant(!inputs[3].empty());
    mDamping->setConstant(mIsCriticallyDamped->getValue() || !inputs[4].empty());
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mStiffness = new aux::DoubleParameter(this, "bank stiffness", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mDamping = new aux::DoubleParameter(this, "bank damping", 1);
  const boost::intrusive_ptr<aux::BoolParameter> mIsCriticallyDamped =
    new aux::BoolParameter(this, "force critically damped", false);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<HarmonicOscillatorRHS>(
  {"lirka.processing.steps.HarmonicOscillatorRHS", "Numerics", ":/steps/harmonic_oscillator_rhs.svg",
   "Implements the right-hand-side of a damped harmonic oscillator equation Can also be used as a bank of n "
   "oscillators. The state of the bank is a (2xn) matrix, where the columns n are the size of the bank.\n"
   "You can set the values for damping and stiffness via parameters. In that case that single value will apply to "
   "all oscillators of the bank. Alternatively, you can provide an n-dimensional vector (nx1 matrix) of values of "
   "damping or stiffness, one value for each oscillator in the bank, respectively. Do this via the optional inputs. "
   "This will override the aforementioned global settings for the banks damping and stiffness.\n"
   "There is a parameter that forces the system to be critically damped and will override all other values for "
   "damping.\n"
   "Note: Use the NumericIntegration step to integrate the output ('state change')and connect the new state back in "
   "as the input ('state').\n"
   "Note: Is intentionally not a looped step since it only implements the RHS of the differential equation - but "
   "keep in mind that NumericIntegration is looped."});
}
}
