#pragma once

#include "auxiliaries/ParameterTemplate.h"
#include "processing/experiment/OwnValues.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "processing/experiment/action/Action.h"

namespace lirka::proc::experiment::action
{
/// Sets a parameter of a step until the end of the trial, when it gets back its own value: the one that it had before
/// the experiment, with all increments since then.
class SetParameterValue : public Action
{
public:
  void run() override;
  bool onlyChangesParameters() const override { return true; }
  void preExperiment() override;
  void postExperiment() override;
  void architectureReloaded() override;
  bool checkValidity(Messages& errors, Messages& warnings) const override;

protected:
  const boost::intrusive_ptr<StepPropertyParameter>& getStepParameter() const { return mStepParameter; }

private:
  void keepOwnValue(const aux::ParameterPtr& target);
  OwnValues& getOwnValues();
  void setValue(const aux::ParameterPtr& target, const aux::ParameterPtr& value) const;
  void appendExperimentInfo(const aux::ParameterPtr& target) const;

  OwnValues mOwnValues; // without an experiment
  const boost::intrusive_ptr<StepPropertyParameter> mStepParameter = new StepPropertyParameter(this, "Step Parameter");
  const boost::intrusive_ptr<aux::BoolParameter> mAppendsInfo =
    new aux::BoolParameter(this, "append experiment info (string para only)", false);
};
}
