/*
 * Joins two conditions, which users choose as parameters, into one that holds when both do in the
 * same check. Only check() is overridden, so it does not hold as a trial begins.
 */
#include "auxiliaries/ObjectParameterTemplate.h"
#include "processing/experiment/condition/Condition.h"

namespace lirka::proc::experiment::condition
{
namespace
{
using ConditionParameter = aux::ObjectParameterTemplate<Condition>;

boost::intrusive_ptr<ConditionParameter> conditionParameter(Condition* owner, const char* name, const char* type)
{
  return new ConditionParameter(
    owner, name, aux::ObjectTypes<Condition>::create("lirka.proc.experiment.condition." + std::string(type)));
}
}

/// Two conditions that hold at the same time.
class And : public Condition
{
public:
  bool checkValidity(Messages& errors, Messages& warnings) const override
  {
    if (!mFirst->getValue()->canHoldDuringTrial() || !mSecond->getValue()->canHoldDuringTrial())
      warnings.push_back("And condition will never fire: OnEachTrial and OnTrialNumber only hold as a trial begins.");
    const bool isFirstValid = mFirst->getValue()->checkValidity(errors, warnings);
    // The second is asked first in this line, so that its messages are added even when the first
    // one is invalid.
    return mSecond->getValue()->checkValidity(errors, warnings) && isFirstValid;
  }

private:
  // Asked without the flag for once only: if the first held at 1 s and the second from 2 s, the
  // first would otherwise already be used up.
  bool check() const override { return mFirst->getValue()->runCheck(false) && mSecond->getValue()->runCheck(false); }

  const boost::intrusive_ptr<ConditionParameter> mFirst = conditionParameter(this, "Condition 1", "OnMatrixValue");
  const boost::intrusive_ptr<ConditionParameter> mSecond = conditionParameter(this, "Condition 2", "AtTime");
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerPart<Condition, And>();
}
}
