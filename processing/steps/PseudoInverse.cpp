#include "auxiliaries/Exceptions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

#include <cfloat>

namespace lirka::proc::steps
{
namespace
{
cv::Mat pseudoInverseOf(const cv::Mat& matrix)
{
  const cv::SVD parts(matrix);
  const cv::Mat_<double> values(parts.w);
  // The library's own pseudoinverse takes rounding errors for values, and so blows up where there is no inverse.
  const double precision = matrix.depth() == CV_32F ? FLT_EPSILON : DBL_EPSILON;
  const double leastValue = std::max(matrix.rows, matrix.cols) * precision * values(0);
  for (int i = 0; i < values.rows; ++i)
    parts.vt.row(i) *= values(i) > leastValue ? 1 / values(i) : 0;
  cv::Mat inverse;
  cv::gemm(parts.vt, parts.u, 1, cv::noArray(), 0, inverse, cv::GEMM_1_T | cv::GEMM_2_T);
  return inverse;
}
}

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
    return pseudoInverseOf(inputs[0]);
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<PseudoInverse>({"lirka.processing.PseudoInverse", "Algebra", ":/steps/matrix_pseudoinverse.svg",
                                 "Inverts matrices via the Moore-Penrose pseudoinverse. TODO: add damping term."});
}
}
