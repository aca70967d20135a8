/*
 * Computes the vector product of two inputs. calculate() checks only the first input itself, as
 * cv::Mat::cross() insists that both have the same size and type.
 */
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/math/matrixTypes.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Multiplies two vectors into one that is at right angles to both.
class CrossProduct : public MatrixFunction
{
public:
  CrossProduct() : MatrixFunction({{"input"}, {"input 2", {}}})
  {
    tellOfMisfits("Both must be columns, or both rows, of three floats of the same type.");
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // Otherwise, the library returns memory that it has never written.
    const bool isVector = inputs[0].channels() == 1 || inputs[0].total() == 1;
    // Three numbers may be three elements of one channel or one element of three channels. A
    // column of three elements with several channels each is neither.
    if (!isVector || (inputs[0].depth() != CV_32F && inputs[0].depth() != CV_64F))
      LIRKA_THROW(aux::UnhandledTypeException, "The cross product takes vectors of the type CV_32F or CV_64F, not of \""
                                                 + aux::math::matrixTypeToString(inputs[0]) + "\".");
    // The order of the inputs matters: (1, 0, 0) and (0, 1, 0) give (0, 0, 1), and swapping them
    // turns the sign.
    return inputs[0].cross(inputs[1]);
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<CrossProduct>({"lirka.processing.steps.CrossProduct", "Algebra", ":/steps/cross_product.svg",
                                "Implements a cross product (vector product) between two vectors."});
}
}
