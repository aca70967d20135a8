/*
 * Compares each input with the last result and puts out the larger value of each element. The
 * result is thus the only memory, and it has to fit the input in size and type, which restart()
 * sees to with zeros made like the input.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/TemporalFunction.h"

namespace lirka::proc::steps
{
/// Shows the highest value that each element has reached since the step was reset, and never less than 0.
class OverTime : public TemporalFunction
{
public:
  OverTime() : TemporalFunction({{"input"}}, "output", false)
  {
    copyAnnotations();
    continueWithOtherInputs();
  }

private:
  // The inputs -2, 3 and 1 give 0, 3 and 3 after a restart.
  cv::Mat calculate(const Matrices& inputs) override { return cv::max(inputs[0], getLastResult()); }
  cv::Mat restart(const Matrices& inputs) override { return zerosLike(inputs[0]); }
  void inputConnectionChanged(const std::string& name) override
  {
    TemporalFunction::inputConnectionChanged(name);
    callComputeWithoutTriggering();
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<OverTime>(
  {"lirka.processing.steps.OverTime", "Programming", ":/steps/over_time.svg",
   "Find the maximum of the input over time. Useful for debugging purposes. TODO: min, mean, etc."});
}
}
