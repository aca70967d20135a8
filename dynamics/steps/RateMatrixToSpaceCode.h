#pragma once

#include "processing/IntervalLimits.h"
#include "processing/Step.h"

namespace lirka::dyn
{
/// Spreads the entries of a vector or matrix along one more dimension: each marks the bin that its value falls into,
/// with 1 or with the entry at the same place of the input "values". Entries outside the limits mark none.
class RateMatrixToSpaceCode : public proc::Step
{
public:
  RateMatrixToSpaceCode();

private:
  void compute(const proc::Arguments&) override;
  /// An index below the number of bins, or -1.
  int findBin(double rate, unsigned int bins) const;
  void inputConnectionChanged(const std::string& name) override;

  const aux::MatDataPtr mOutput;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::UIntParameter> mNumberOfBins;
  const proc::IntervalLimits mLimits;
};
}
