#pragma once

#include "auxiliaries/LastingValue.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/math/Limits.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "processing/experiment/action/Action.h"

#include <memory>

namespace lirka::proc::experiment::action
{
/// Sets a parameter of a step until the end of the trial, when it gets back the value that it had before the
/// experiment, with all increments since then.
class SetParameterValue : public Action
{
public:
  void run() override;
  void preExperiment() override;
  void postExperiment() override;
  void architectureReloaded() override;
  bool checkValidity(Messages& errors, Messages& warnings) const override;

  /// For increments, which last: what the parameter gets back grows as well, if it is that of this action.
  void raiseOwnValue(const aux::ParameterPtr& target, double amount, const aux::math::Limits<double>& limits);

protected:
  const boost::intrusive_ptr<StepPropertyParameter>& getStepParameter() const { return mStepParameter; }
  /// Call it before the parameter changes: a file that is written during the trial must not hold the trial's value.
  void keepOwnValueInFiles(const aux::ParameterPtr& target);

private:
  void appendExperimentInfo(const aux::ParameterPtr& target) const;
  void copyValuesOfLinked(const aux::ParameterPtr& target);
  void replaceOwnValue(double former, double value);

  aux::ParameterPtr mOwnValue;
  std::vector<std::pair<aux::ParameterPtr, aux::ParameterPtr>> mOwnValuesOfLinked; // with these
  bool mWasChanged = false;                                                        // before the experiment
  bool mIsRaised = false;                                                          // the own value, since then
  std::vector<std::unique_ptr<aux::LastingValue>> mLastingValues;                  // while the parameters have others
  const boost::intrusive_ptr<StepPropertyParameter> mStepParameter = new StepPropertyParameter(this, "Step Parameter");
  const boost::intrusive_ptr<aux::BoolParameter> mAppendsInfo =
    new aux::BoolParameter(this, "append experiment info (string para only)", false);
};
}
