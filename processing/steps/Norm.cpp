#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Shows the length of a vector, or the same of any matrix.
class Norm : public MatrixFunction
{
public:
  Norm() { startWithZero(); }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    return cv::Mat(1, 1, CV_32F, cv::Scalar(cv::norm(inputs[0], cv::NORM_L2)));
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Norm>(
  {"lirka.processing.Norm", "Algebra", ":/steps/norm.svg", "Calculates the norm of an input vector."});
}
}
