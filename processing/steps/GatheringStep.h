#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/Step.h"

namespace lirka::proc
{
namespace typecheck
{
class Matrix;
}
namespace steps
{
/// Base of steps that put together what arrives at many inputs, of which each may be missing. A parameter says how many
/// there are. Matrices of different types or sizes are refused.
class GatheringStep : public Step
{
protected:
  /// Inputs are called by the prefix and their index.
  GatheringStep(const std::string& parameter, const std::string& prefix, const typecheck::Matrix& check);

  /// For compute(). Null where there is no matrix.
  std::vector<aux::ConstMatDataPtr> getMatrices() const;

private:
  void inputConnectionChanged(const std::string& name) override;
  void resize();
  std::vector<ExternalDataPtr> copyOfInputs();
  /// Each is compared with all others.
  void judgeAnew(const std::vector<ExternalDataPtr>& inputs);
  DataSlot::Check createCheck() const;

  const boost::intrusive_ptr<aux::UIntParameter> mNumber;
  const std::string mPrefix;
  const DataSlot::Check mCheck;
  const boost::shared_ptr<std::atomic<unsigned int>> mChange = boost::make_shared<std::atomic<unsigned int>>(0);
  std::vector<ExternalDataPtr> mInputs;
};
}
}
