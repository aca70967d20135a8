/*
 * Hands the matrix to pseudoInverseOf() and puts out the result, without keeping anything between
 * computations. For a square matrix that can be inverted, the pseudoinverse is the ordinary
 * inverse.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Finds the matrix that comes closest to the inverse of any matrix.
class PseudoInverse : public MatrixFunction
{
public:
  PseudoInverse()
    : MatrixFunction({{"matrix", typecheck::Matrix().addAcceptedDimensionalityRange(0, 2)}}, "inverted", CLEARS_OUTPUT)
  {
    tellOfMisfits("The matrix must hold floats, in a single channel.");
  }

private:
  // The sides change places: 2 rows and 3 columns give 3 rows and 2 columns.
  cv::Mat calculate(const Matrices& inputs) override { return pseudoInverseOf(inputs[0]); }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<PseudoInverse>({"lirka.processing.PseudoInverse", "Algebra", ":/steps/matrix_pseudoinverse.svg",
                                 "Inverts matrices via the Moore-Penrose pseudoinverse. TODO: add damping term."});
}
}
