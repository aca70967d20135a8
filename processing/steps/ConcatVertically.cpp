#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Puts the rows of one matrix under those of another.
class ConcatVertically : public MatrixFunction
{
public:
  ConcatVertically() : MatrixFunction({{"input above"}, {"input below"}}, "output", CLEARS_OUTPUT)
  {
    tellOfMisfits("Both must be planes, columns or rows of the same type and width.");
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // A step that feeds itself grows in each cycle.
    if (inputs[0].dims == 2 && inputs[1].dims == 2)
      aux::math::checkTotalSize(
        {static_cast<unsigned int>(inputs[0].rows + inputs[1].rows), static_cast<unsigned int>(inputs[0].cols)});
    cv::Mat joined;
    cv::vconcat(inputs, joined);
    return joined;
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<ConcatVertically>({"lirka.processing.steps.ConcatVertically", "Arrays",
                                    ":/steps/concat_vertically.svg", "Concatenate two matrices vertically."});
}
}
