/*
 * Computes amplitude * sin(input + shift), or the cosine instead, as a matrix of one float. The
 * shift is taken from the second input or, where that gives no number, from the parameter;
 * letInputReplace() ties the two together in the constructor.
 */
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// The sine of one number, or its cosine.
class Sinus : public MatrixFunction
{
public:
  Sinus()
    : MatrixFunction({{"input", typecheck::floats().addAcceptedDimensionality(0)},
                      {"phase shift (optional)", typecheck::floats().addAcceptedDimensionality(0), OPTIONAL}},
                     "result")
  {
    startWithZero();
    letInputReplace(1, *mPhaseShift);
    triggerOnChangeOf({mAmplitude, mPhaseShift, mMakesCosine});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // The sum is in radians. An input of 0 with a shift of pi/2 and an amplitude of 2 gives 2 as a
    // sine and about 0 as a cosine. The first input is not optional, so its number is taken
    // without a fallback.
    const double phase = *firstNumberIn(inputs[0]) + numberOr(inputs[1], *mPhaseShift);
    const double wave = mMakesCosine->getValue() ? std::cos(phase) : std::sin(phase);
    // The wave is computed in double and becomes a float only here.
    return cv::Mat(1, 1, CV_32F, cv::Scalar(mAmplitude->getValue() * wave));
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mAmplitude = new aux::DoubleParameter(this, "amplitude", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mPhaseShift = new aux::DoubleParameter(this, "phase shift", 0);
  const boost::intrusive_ptr<aux::BoolParameter> mMakesCosine = new aux::BoolParameter(this, "make cos", false);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Sinus>(
  {"lirka.processing.steps.Sinus", "Algebra", ":/steps/sinus_dynamics.svg",
   "Implements the sine function f(x)= amplitude * sin( x + shift ). The Phase shift can either be set via the GUI "
   "parameter 'phase shift' or optionally via the according input (which then overrides the GUI parameter).\nYou can "
   "switch the sine to a cosine by a GUI parameter.\nNote that if you want to use the Sinus step to set an attractor "
   "you will need to give the negative of your desired attractor value as the 'phase shift'. TODO: sin is only for one "
   "scalar, make element-wise for whole tensor."});
}
}
