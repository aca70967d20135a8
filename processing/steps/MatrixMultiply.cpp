/*
 * Computes the plain matrix product through cv::gemm, with the factor 1 and no matrix to add. The
 * constructor gives both operand slots the same check for one or two dimensions and makes the
 * transposition parameter a trigger. calculate() reads that parameter anew on each run.
 */
#include "auxiliaries/ParameterTemplate.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Multiplies two matrices, the first one transposed if the user wants that.
class MatrixMultiply : public MatrixFunction
{
public:
  MatrixMultiply() : MatrixFunction({{"operand1", operand()}, {"operand2", operand()}}, "matrixProduct")
  {
    startWithZero();
    tellOfMisfits(
      "Both must hold floats of the same type, and the first one, transposed if so set, as many columns as the second "
      "one has rows.");
    triggerOnChangeOf({mTransposesFirst});
  }

private:
  static typecheck::Matrix operand() { return typecheck::Matrix().addAcceptedDimensionalityRange(1, 2); }

  cv::Mat calculate(const Matrices& inputs) override
  {
    cv::Mat product;
    // GEMM_1_T makes the product use the first operand as if transposed. Operands of 3x2 and 3x4
    // fit only with it, and give 2x4.
    cv::gemm(inputs[0], inputs[1], 1, cv::noArray(), 0, product, mTransposesFirst->getValue() ? cv::GEMM_1_T : 0);
    return product;
  }

  const boost::intrusive_ptr<aux::BoolParameter> mTransposesFirst =
    new aux::BoolParameter(this, "transposeOperand1", false);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<MatrixMultiply>({"lirka.processing.MatrixMultiply", "Algebra", ":/steps/matrix_multiply.svg",
                                  "Multiplies two matrices (matrix multiplication)."});
}
}
