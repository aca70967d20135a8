/*
 * Forwards whatever matrix arrives at its single input, in the normal computation as well as on a
 * reset.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Shows its input itself, not a copy.
class Noop : public MatrixFunction
{
public:
  Noop() : MatrixFunction({{"input"}}, "output", CLEARS_OUTPUT) {}

private:
  cv::Mat calculate(const Matrices& inputs) override { return inputs[0]; }
  // A reset shows the current input again, so the output still matches it afterwards.
  void reset() override { setResult(getMatrices().front()); }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Noop>({"lirka.processing.steps.Noop", "Programming", ":/steps/noop.svg",
                        "A step that does nothing, literally. Helps to organize your architecture."});
}
}
