/*
 * Blends input 1 by the weight w with input 2 by 1 - w, or in binary mode copies input 1 for a
 * weight other than zero and input 2 for zero. As soon as a matrix is connected, the output takes
 * on its shape, filled with zeros, before the base class deals with the change.
 */
#include "auxiliaries/ParameterTemplate.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Mixes two matrices by a weight, or chooses one of them.
class Switch : public MatrixFunction
{
public:
  Switch() : MatrixFunction({{"input 1"}, {"input 2"}, {"factor", typecheck::number()}}, "mixture")
  {
    compareSizesOf({"input 1", "input 2"});
    tellOfMisfits("Inputs 1 and 2 must have the same type.");
    triggerOnChangeOf({mIsBinary});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const double weight = *firstNumberIn(inputs[2]);
    const cv::Mat second = inputs[1].size == inputs[0].size ? inputs[1] : inputs[1].t(); // a row beside a column
    // Matrices of different types skip this shortcut, so addWeighted() rejects them in binary mode
    // too, whatever the weight.
    if (mIsBinary->getValue() && second.type() == inputs[0].type())
      return (weight != 0 ? inputs[0] : second).clone(); // without a trace of the other, which may be not-a-number
    cv::Mat mixture;
    // A weight of 0.25 on the elements 8 and 4 gives 2 + 3 = 5. The weight is not limited to the
    // range from 0 to 1: with 2 the result is 16 - 4 = 12.
    cv::addWeighted(inputs[0], weight, second, 1 - weight, 0, mixture);
    return mixture;
  }

  /// Steps behind learn the shape before anything is mixed.
  void inputConnectionChanged(const std::string& name) override
  {
    // The factor has no say in the shape.
    if (name != "factor" && getMatrixInput(name))
      changeData([this] {
        const Matrices inputs = getMatrices();
        const cv::Mat& model = inputs[0].empty() ? inputs[1] : inputs[0];
        // An output that already has this shape keeps its values instead of dropping to zero.
        if (!haveSameShape(model, getLastResult()))
          setResult(zerosLike(model));
      });
    MatrixFunction::inputConnectionChanged(name);
  }

  const boost::intrusive_ptr<aux::BoolParameter> mIsBinary = new aux::BoolParameter(this, "make binary", false);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Switch>(
  {"lirka.processing.steps.Switch", "Programming", ":/steps/switch.svg",
   "Implements a 'soft' if statement. Calculates a mixture of its first two inputs based on a third one.<br />This "
   "step has the inputs 'input 1', 'input 2' and 'factor'. The output, 'mixture' is calculated as (factor) * (input "
   "1) + (1 - factor) * (input 2). Thus, 'input one' and'input two' must be matrices, while factor must be a "
   "scalar.\n"
   "If the parameter 'make binary' is set 'factor' will be interpreted as a boolean, i.e. all non-zero values will "
   "be interpreted as TRUE, making the switch effectively 'hard' or rather 'binary'."});
}
}
