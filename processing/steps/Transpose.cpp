/*
 * Outputs the transpose of a matrix of at most two dimensions, the limit of cv::Mat::t(): 2 rows
 * by 3 columns become 3 by 2, and entry (0, 2) moves to (2, 0).
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Exchanges rows and columns.
class Transpose : public MatrixFunction
{
public:
  Transpose()
    : MatrixFunction({{"matrix", typecheck::Matrix().addAcceptedDimensionalityRange(0, 2)}}, "transposed",
                     CLEARS_OUTPUT)
  {}

private:
  cv::Mat calculate(const Matrices& inputs) override { return inputs[0].t(); }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Transpose>(
  {"lirka.processing.Transpose", "Algebra", ":/steps/matrix_transpose.svg", "Transposes matrices."});
}
}
