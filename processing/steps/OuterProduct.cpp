#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Multiplies each element of one vector by each of another.
class OuterProduct : public MatrixFunction
{
public:
  OuterProduct() : MatrixFunction({{"input"}, {"input 2", {}}})
  {
    tellOfMisfits("Both must be columns of floats of the same type.");
  }

private:
  cv::Mat calculate(const Matrices& inputs) override { return inputs[0] * inputs[1].t(); }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<OuterProduct>({"lirka.processing.steps.OuterProduct", "Algebra", ":/steps/outer_product.svg",
                                "Implements an outer product between two vectors."});
}
}
