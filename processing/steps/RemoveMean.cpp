/*
 * Shifts a matrix by the negative of its mean while leaving the scale at 1, so that 1, 2 and 6,
 * whose mean is 3, become -2, -1 and 3.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Subtracts the mean of all elements from each of them.
class RemoveMean : public MatrixFunction
{
public:
  RemoveMean() : MatrixFunction({{"matrix"}}, "mean-free matrix") {}

private:
  cv::Mat calculate(const Matrices& inputs) override { return scaleAndShift(inputs[0], 1, -cv::mean(inputs[0])[0]); }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<RemoveMean>(
  {"lirka.processing.RemoveMean", "Algebra", ":/steps/remove_mean.svg",
   "Returns a mean-free version of its input tensor. TODO: add option to also remove variance."});
}
}
