#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/ElementwiseExtremum.h"

namespace lirka::proc::steps
{
/// Shows the largest of the numbers that its inputs have at each place.
class Maximum : public ElementwiseExtremum
{
public:
  Maximum() : ElementwiseExtremum("maximum", &cv::max) {}
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Maximum>({"lirka.processing.steps.Maximum", "Algebra", ":/steps/maximum.svg",
                           "Calculates the maximum element-wise over all inputs. All tensors inputs must have the same "
                           "size. Note: This does NOT give you the maximum entry of a tensor."});
}
}
