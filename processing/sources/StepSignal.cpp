#include "processing/ElementDeclarationTemplate.h"
#include "processing/sources/BaseSignal.h"

namespace lirka::proc::sources
{
/// A square wave: 1 in the first half of each period, 0 in the second.
class StepSignal : public BaseSignal
{
  double calculateSignal(double time, double period) const override
  {
    constexpr double ROUNDING = 1e-9; // Simulated times that meet an edge may lie a little before it.
    const double cycles = (time + ROUNDING) / period;
    return cycles - std::floor(cycles) < 0.5 ? 1 : 0;
  }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<StepSignal>({"lirka.processing.sources.StepSignal", "Sources", ":/steps/step_signal.svg",
                              "Generates a step signal in time. The Global clock serves as timing signal."});
}
}
