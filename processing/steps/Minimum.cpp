#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/ElementwiseExtremum.h"

namespace lirka::proc::steps
{
/// Shows the smallest of the numbers that its inputs have at each place.
class Minimum : public ElementwiseExtremum
{
public:
  Minimum() : ElementwiseExtremum("minimum", &cv::min) {}
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Minimum>({"lirka.processing.steps.Minimum", "Algebra", ":/steps/minimum.svg",
                           "Calculates the minimum element-wise over all inputs. All tensors inputs must have the same "
                           "size. Note: This does not give you the minimum entry of a tensor."});
}
}
