/*
 * Holds through initialCheck() alone, whichever trial begins; the inherited check() stays false,
 * so nothing fires later in the trial.
 */
#include "processing/experiment/condition/Condition.h"

namespace lirka::proc::experiment::condition
{
/// The start of every trial.
class OnEachTrial : public Condition
{
public:
  bool initialCheck() const override { return true; }
  bool canHoldDuringTrial() const override { return false; }
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  registerPart<Condition, OnEachTrial>({"lirka.proc.experiment.condition.OnInit"});
}
}
