#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Adds up the products of the elements that two matrices have at the same places.
class InnerProduct : public MatrixFunction
{
public:
  InnerProduct() : MatrixFunction({{"input"}, {"input 2", {}}})
  {
    startWithZero();
    tellOfMisfits("Both must have the same type and as many rows and columns.");
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    return cv::Mat(1, 1, CV_32F, cv::Scalar(inputs[0].dot(inputs[1])));
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<InnerProduct>({"lirka.processing.steps.InnerProduct", "Algebra", ":/steps/inner_product.svg",
                                "Implements a Dot (inner) product between two vectors."});
}
}
