#pragma once

#include "processing/Step.h"

namespace lirka::proc::steps
{
/// Adds all matrices at its input; those with a single entry are added to every element.
class Sum : public Step
{
public:
  Sum();

  /// Writes the sum of all terms into a matrix, which the caller has locked. Lock the inputs only where the caller does
  /// not hold their locks: never inside compute().
  static void sumSlot(const ExternalDataPtr& terms, cv::Mat& sum, bool lockInputs);

private:
  void compute(const Arguments&) override;
  void inputConnectionChanged(const std::string& name) override;
  /// The first term that is no scalar gives the sum its size and type.
  cv::Mat shapingTerm() const;

  aux::MatDataPtr mSum;
  ExternalDataPtr mTerms;
};
}
