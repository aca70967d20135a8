#include "auxiliaries/Exceptions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Finds the matrix that comes closest to the inverse of any matrix.
class PseudoInverse : public MatrixFunction
{
public:
  PseudoInverse()
    : MatrixFunction({{"matrix", typecheck::Matrix().addAcceptedDimensionalityRange(0, 2)}}, "inverted", CLEARS_OUTPUT)
  {}

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    if (!cv::checkRange(inputs[0])) // With such elements the library may end the program.
      LIRKA_THROW(aux::ValidationFailedException, "A matrix with infinite elements or not-a-numbers has no inverse.");
    return inputs[0].inv(cv::DECOMP_SVD);
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<PseudoInverse>({"lirka.processing.PseudoInverse", "Algebra", ":/steps/matrix_pseudoinverse.svg",
                                 "Inverts matrices via the Moore-Penrose pseudoinverse. TODO: add damping term."});
}
}
