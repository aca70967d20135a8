/*
 * Takes the natural logarithm of each element and divides it by that of the base. The base comes
 * from the optional second input if there is a number, otherwise from the parameter.
 */
#include "auxiliaries/math/TransferFunction.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// The logarithm of every element, to any base.
class Logarithm : public MatrixFunction
{
public:
  Logarithm()
    : MatrixFunction(
      {{"input", typecheck::floats()}, {"base (optional)", typecheck::floats().addAcceptedDimensionality(0), OPTIONAL}},
      "result")
  {
    startWithZero();
    letInputReplace(1, *mBase);
    triggerOnChangeOf({mBase});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    cv::Mat logarithms = mNaturalLogarithm.compute(inputs[0]);
    // With base 10, 1000 gives 6.908 / 2.303 = 3. A base between 0 and 1 turns the sign: 8 to base
    // 0.5 gives -3.
    logarithms /= std::log(numberOr(inputs[1], *mBase));
    return logarithms;
  }

  // The default has the logarithm 1, so the division leaves natural logarithms as they are.
  const boost::intrusive_ptr<aux::DoubleParameter> mBase = new aux::DoubleParameter(this, "base", M_E);
  const aux::math::Logarithm mNaturalLogarithm; // also for 0 and less, where the library's has no defined result
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Logarithm>(
  {"lirka.processing.steps.Logarithm", "Algebra", ":/steps/logarithm.svg",
   "Implements a logarithm function f(x)= log_base(x). The 'base' can be provided via the GUI parameter 'base' or "
   "optionally via the according input (which then overrides the GUI parameter). "});
}
}
