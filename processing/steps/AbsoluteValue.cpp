/*
 * Replaces each element of a matrix by its absolute value, so that -3 becomes 3.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Takes the sign from every element.
class AbsoluteValue : public MatrixFunction
{
public:
  AbsoluteValue() : MatrixFunction({{"input", typecheck::DerivedFrom<aux::MatData>()}}, "absolute value")
  {
    copyAnnotations();
  }

private:
  // cv::abs gives an expression that is evaluated into a new matrix on return, so the input keeps
  // its signs.
  cv::Mat calculate(const Matrices& inputs) override { return cv::abs(inputs[0]); }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<AbsoluteValue>({"lirka.processing.AbsoluteValue", "Algebra", ":/steps/absolute_value.svg",
                                 "Calculates the absolute value of its input, element-wise."});
}
}
