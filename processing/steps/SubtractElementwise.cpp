/*
 * Computes minuend minus subtrahend, where a single number on either side is applied to each
 * element of the other matrix.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Subtracts one matrix from another, element by element. Either may be a single number.
class SubtractElementwise : public MatrixFunction
{
public:
  SubtractElementwise()
    : MatrixFunction({{"minuend", typecheck::floats()}, {"subtrahend", typecheck::floats()}}, "result",
                     SHOWS_FIRST_INPUT)
  {
    tellOfMisfits("Both must have as many rows and columns, or one of them a single element.");
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat &minuend = inputs[0], &subtrahend = inputs[1];
    // A minuend of 5 and a subtrahend of (1, 2) give (4, 3). If both are single numbers, this
    // branch takes them and the result has the shape of the subtrahend.
    if (minuend.total() == 1)
      return cv::Mat(minuend.at<float>(0) - subtrahend);
    if (subtrahend.total() == 1)
      return cv::Mat(minuend - subtrahend.at<float>(0));
    // No single number is left here, so the sizes have to agree.
    return cv::Mat(minuend - subtrahend);
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<SubtractElementwise>(
  {"lirka.processing.SubtractElementwise", "Algebra", ":/steps/a_minus_b.svg",
   "Subtract two matrices element-wise. Can also handle scalar inputs, i.e. that any input is a scalar."});
}
}
