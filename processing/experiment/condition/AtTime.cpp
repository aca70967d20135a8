/*
 * Holds once the running trial has reached the chosen time, and goes on holding while the time is
 * not behind it. Outside a running trial, the global clock is compared instead. The validity check
 * warns when that time cannot come because the clock stands still.
 */
#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "processing/Group.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/condition/Condition.h"

namespace lirka::proc::experiment::condition
{
/// A time since the start of the trial.
class AtTime : public Condition
{
public:
  bool checkValidity(Messages&, Messages& warnings) const override
  {
    // A time of 0 or less does not need the clock to advance, so it gets no warning.
    if (isTimeAtRest() && aux::lockedValue(mTime).value() > 0)
      warnings.push_back("AtTime condition will never fire: simulated time stands still while no thread runs the "
                         "architecture. Use \"Thread control...\" to add one.");
    return true;
  }

private:
  /// Architectures of nothing but pictures and what computes from them have no thread until users add one.
  static bool isTimeAtRest()
  {
    const Experiment* experiment = supervisor()->getExperiment();
    return experiment && experiment->getGroup() && experiment->getGroup()->listLoopedTriggers(false).empty()
           && aux::globalClock()->getLoopMode() == aux::LoopMode::FakeDT;
  }

  bool check() const override
  {
    const Experiment* experiment = supervisor()->getExperiment();
    const bool hasTurn = experiment && experiment->trialIsRunning();
    // Time moves in steps and may skip the exact value: with checks at 0.9 s and 1.1 s, a time of
    // 1 s first holds at 1.1 s.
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
