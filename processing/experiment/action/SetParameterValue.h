#pragma once

#include "auxiliaries/ParameterTemplate.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "processing/experiment/action/Action.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::experiment::action
{
/// Sets a parameter of a step until the end of the trial, when it gets back the value that it had before the
/// experiment.
class SetParameterValue : public Action
{
public:
  void run() override;
  void preExperiment() override;
  void postExperiment() override;
  bool checkValidity(Messages& errors, Messages& warnings) const override;

protected:
  const boost::intrusive_ptr<StepPropertyParameter>& getStepParameter() const { return mStepParameter; }

private:
  void appendExperimentInfo(const aux::ParameterPtr& target) const;

  aux::ConfigurationNode mSavedValue; // under the parameter's name
  const boost::intrusive_ptr<StepPropertyParameter> mStepParameter = new StepPropertyParameter(this, "Step Parameter");
  const boost::intrusive_ptr<aux::BoolParameter> mAppendsInfo =
    new aux::BoolParameter(this, "append experiment info (string para only)", false);
};
}
