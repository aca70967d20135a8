/*
 * Adds one adjustable number to all elements of the input, and computes again when that number
 * changes.
 */
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Adds a number that the user sets to every element.
class AddConstant : public MatrixFunction
{
public:
  AddConstant() : MatrixFunction({{"input"}}, "output", CLEARS_OUTPUT) { triggerOnChangeOf({mConstant}); }

private:
  // The factor of 1 leaves the scale alone: with a constant of 2, an element of 3 becomes 5.
  cv::Mat calculate(const Matrices& inputs) override { return scaleAndShift(inputs[0], 1, mConstant->getValue()); }

  const boost::intrusive_ptr<aux::DoubleParameter> mConstant = new aux::DoubleParameter(this, "constant", 0);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<AddConstant>(
  {"lirka.processing.steps.AddConstant", "Algebra", ":/steps/add_constant.svg", "Add a constant element-wise."});
}
}
