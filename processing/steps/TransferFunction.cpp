/*
 * Passes its input to a function object held by a parameter and outputs what that computes. The
 * step is triggered when another function is chosen and also when a parameter of the chosen
 * function changes. For the latter, followFunction() subscribes to the parameters of each newly
 * chosen function.
 */
#include "auxiliaries/math/TransferFunction.h"
#include "auxiliaries/ObjectParameterTemplate.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Applies a function that the user chooses to every element.
class TransferFunction : public MatrixFunction
{
public:
  TransferFunction() : MatrixFunction({{"input", typecheck::floats()}}, "sigmoided output")
  {
    mFunction->addDeprecatedName("sigmoid");
    triggerOnChangeOf({mFunction});
    onChangeOf({mFunction}, &TransferFunction::followFunction);
    // The default function was never announced as a change, so its parameters are followed from
    // here.
    followFunction();
  }

private:
  cv::Mat calculate(const Matrices& inputs) override { return mFunction->getValue()->compute(inputs[0]); }

  /// What users set in the function itself does not change the parameter that holds it.
  void followFunction()
  {
    const aux::math::TransferFunctionPtr function = mFunction->getValue();
    // A notification that brings no other function ends here, since going on would subscribe to
    // the same parameters a second time.
    if (function == mFollowedFunction)
      return;
    mFollowedFunction = function;
    for (const aux::ParameterPtr& parameter : function->getParameters())
      triggerOnChangeOf({parameter});
  }

  using Function = aux::ObjectParameterTemplate<aux::math::TransferFunction>;
  const boost::intrusive_ptr<Function> mFunction =
    new Function(this, "function", boost::make_shared<aux::math::AbsSigmoid>());
  // The function whose parameters were subscribed to last; null until the constructor calls
  // followFunction().
  aux::math::TransferFunctionPtr mFollowedFunction;
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<TransferFunction>({"lirka.processing.TransferFunction",
                                    "Algebra",
                                    ":/steps/transferFunction.svg",
                                    "Applies a transfer function, or sigmoid, to its input. You may choose from the "
                                    "range of transfer functions implemented in lirka. TODO: explain the sigmoids",
                                    {"lirka.processing.Sigmoid"}});
}
}
