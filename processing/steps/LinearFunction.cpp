/*
 * Applies a slope and a shift to all elements of a matrix in a single scaling. The shift comes
 * from the optional second input if there is a number, otherwise from the parameter.
 */
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// slope (x + shift) for every element x.
class LinearFunction : public MatrixFunction
{
public:
  LinearFunction()
    : MatrixFunction({{"input", typecheck::floats()},
                      {"horizontal shift (optional)", typecheck::floats().addAcceptedDimensionality(0), OPTIONAL}},
                     "result")
  {
    startWithZero();
    // The 1 is the place of the shift in the list of inputs above, the same as in inputs[1] below.
    // Both must change if the list does.
    letInputReplace(1, *mShift);
    triggerOnChangeOf({mSlope, mShift});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const double slope = mSlope->getValue();
    // Multiplied out as slope * x + slope * shift, so the shift has to be scaled, too. With slope
    // -2, shift -3 and x = 5 this is -10 + 6 = -4, the same as -2 * (5 - 3).
    return scaleAndShift(inputs[0], slope, slope * numberOr(inputs[1], *mShift));
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mSlope = new aux::DoubleParameter(this, "slope", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mShift = new aux::DoubleParameter(this, "horizontal shift", 0);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<LinearFunction>(
  {"lirka.processing.steps.LinearFunction", "Algebra", ":/steps/linear_dynamics.svg",
   "Implements a linear function f(x)= slope * (x + horizontal shift). The 'horizontal shift' can be provided via the "
   "GUI parameter 'horizontal shift' or optionally via the according input (which then overrides the GUI parameter). "
   "Note that the 'horizontal shift' gets added to the input and then both get multiplied by the factor 'slope', so if "
   "you want to set an attractor, the slope has to be negative and the 'horizontal shift' the negative of the desired "
   "attractor."});
}
}
