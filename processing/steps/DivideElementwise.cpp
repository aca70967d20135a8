/*
 * Leaves the handling of inputs and output to MatrixFunction and contributes the quotient of two
 * float matrices.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Divides one matrix by another, element by element.
class DivideElementwise : public MatrixFunction
{
public:
  DivideElementwise()
    : MatrixFunction({{"dividend", typecheck::floats()}, {"divisor", typecheck::floats()}}, "result", SHOWS_FIRST_INPUT)
  {
    tellOfMisfits("Both must have as many rows and columns. \"ScalarDivision\" divides by a single number.");
  }

private:
  // For matrices the library's slash works element by element, unlike its asterisk, which is the
  // matrix product. Dividing (1, 6) by (4, 3) gives (0.25, 2).
  cv::Mat calculate(const Matrices& inputs) override { return inputs[0] / inputs[1]; }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<DivideElementwise>({"lirka.processing.DivideElementwise", "Algebra", ":/steps/divide_elementwise.svg",
                                     "Divide two matrices element-wise."});
}
}
