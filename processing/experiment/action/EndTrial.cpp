/*
 * Logs how a trial ended and then asks the experiment to stop it, with the reset type and the
 * choice about triggers that the user has set.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/action/Action.h"

namespace lirka::proc::experiment::action
{
/// Ends the trial, as a success or not, and says in which state the architecture begins the next one.
class EndTrial : public Action
{
  void run() override
  {
    // The log entry comes first and does not depend on an experiment; without one, nothing is
    // stopped.
    supervisor()->log(aux::lockedValue(mIsSuccess) ? "Trial success" : "Trial failed", aux::lockedValue(mMessage));
    if (Experiment* experiment = supervisor()->getExperiment())
      experiment->stopTrial(aux::lockedValue(mResetType).id(), aux::lockedValue(mStopsTriggers));
  }

  // With the defaults, run() logs "Trial success" and calls stopTrial with Reset and true.
  const boost::intrusive_ptr<aux::EnumParameter> mResetType =
    new aux::EnumParameter(this, "Reset type", Experiment::ResetType::typePtr(), Experiment::ResetType::Reset);
  const boost::intrusive_ptr<aux::BoolParameter> mIsSuccess = new aux::BoolParameter(this, "Success", true);
  const boost::intrusive_ptr<aux::StringParameter> mMessage = new aux::StringParameter(this, "Message", "");
  const boost::intrusive_ptr<aux::BoolParameter> mStopsTriggers = new aux::BoolParameter(this, "stop triggers", true);
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  registerPart<Action, EndTrial>({"lirka.proc.experiment.action.StopAllTriggers"});
}
}
