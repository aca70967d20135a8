#pragma once

#include "processing/IntervalLimits.h"
#include "processing/Step.h"

namespace lirka::dyn
{
/// Reduces the third dimension of a space code to the value that its most active bin stands for. The bins are spaced
/// evenly from the lower to the upper limit.
class SpaceCodeToRateMatrix : public proc::Step
{
public:
  SpaceCodeToRateMatrix();

private:
  void compute(const proc::Arguments&) override;
  void inputConnectionChanged(const std::string&) override;

  const aux::MatDataPtr mOutput;
  const aux::MatDataPtr mWeights;
  const proc::IntervalLimits mLimits;
};
}
