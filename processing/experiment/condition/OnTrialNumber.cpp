/*
 * Holds as a trial begins if its number equals the chosen one, and stays false for the rest of
 * that trial. Without an experiment it does not hold at all.
 */
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/condition/Condition.h"

namespace lirka::proc::experiment::condition
{
/// The start of one trial; 0 is the first.
class OnTrialNumber : public Condition
{
public:
  bool initialCheck() const override
  {
    const Experiment* experiment = supervisor()->getExperiment();
    return experiment && experiment->getCurrentTrial() == aux::lockedValue(mNumber);
  }

  bool canHoldDuringTrial() const override { return false; }

  bool checkValidity(Messages&, Messages& warnings) const override
  {
    const Experiment* experiment = supervisor()->getExperiment();
    // With 5 trials the numbers 0 to 4 can occur, so 5 already gets the warning. The condition
    // still counts as valid.
    if (experiment && aux::lockedValue(mNumber) >= experiment->getTrialCount())
      warnings.push_back("OnTrialNumber condition will never fire: selected trial exceeds maximum number of trials.");
    return true;
  }

private:
  // As counting starts at 0, the default of 1 means the second trial.
  const boost::intrusive_ptr<aux::UIntParameter> mNumber = new aux::UIntParameter(this, "on trial", 1);
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  registerPart<Condition, OnTrialNumber>({"lirka.proc.experiment.condition.OnTrial"});
}
}
