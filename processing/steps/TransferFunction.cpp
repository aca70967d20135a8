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
    computeOnChangeOf({mFunction});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override { return mFunction->getValue()->compute(inputs[0]); }

  using Function = aux::ObjectParameterTemplate<aux::math::TransferFunction>;
  const boost::intrusive_ptr<Function> mFunction =
    new Function(this, "function", boost::make_shared<aux::math::AbsSigmoid>());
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
