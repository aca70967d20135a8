#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/condition/Condition.h"

namespace lirka::proc::experiment::condition
{
/// A time since the start of the trial.
class AtTime : public Condition
{
  bool check() const override
  {
    const Experiment* experiment = supervisor()->getExperiment();
    const bool hasTurn = experiment && experiment->trialIsRunning();
    return (hasTurn ? experiment->getTimeOfTurn() : aux::globalClock()->getTime()) >= aux::lockedValue(mTime);
  }

  using Limits = aux::NumericLimits<unit::Time>;
  const boost::intrusive_ptr<aux::TimeParameter> mTime =
    new aux::TimeParameter(this, "Time", unit::Time::from_value(0), Limits::lowest(), Limits::highest(), 1);
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerPart<Condition, AtTime>();
}
}
