#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/TemporalFunction.h"

namespace lirka::proc::steps
{
/// Shows its input itself, at the rate of its own trigger: steps behind compute on that one's thread.
class NoopLooped : public TemporalFunction
{
private:
  cv::Mat calculate(const Matrices& inputs) override { return inputs[0]; }
  cv::Mat restart(const Matrices& inputs) override { return inputs[0]; }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<NoopLooped>({"lirka.processing.steps.NoopLooped", "Programming", ":/steps/noop.svg",
                              "Decouples your input to a different trigger (thread)."});
}
}
