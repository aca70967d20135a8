/*
 * Adds a chosen amount to a number of a step in a way that outlasts the trial. run() fetches the
 * step's parameter and the copy that holds the amount, and passes the addition to
 * OwnValues::changeForGood if there is an experiment. add() then raises both the present value and
 * the one kept apart from the trial.
 */
#include "auxiliaries/NumericParameter.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/OwnValues.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "processing/experiment/action/Action.h"

namespace lirka::proc::experiment::action
{
/// Adds an amount to a parameter of a step, for good: after each run it is larger by that amount.
class IncrementParameter : public Action
{
public:
  IncrementParameter()
  {
    mStepParameter->allowType("lirka.aux.DoubleParameter");
    mStepParameter->allowType("lirka.aux.UIntParameter");
  }

  bool onlyChangesParameters() const override { return true; }

  bool checkValidity(Messages& errors, Messages&) const override
  {
    std::string error;
    const bool isValid = mStepParameter->checkValidity(error);
    if (!isValid)
      errors.push_back("Cannot increment parameter: " + error);
    return isValid;
  }

private:
  void run() override
  {
    if (!mStepParameter->isParameterSelected())
      return;
    const aux::ParameterPtr target = mStepParameter->getParameter();
    const aux::ParameterPtr amount = mStepParameter->getParameterCopy();
    if (!target || !amount)
      return mStepParameter->warnOfMissingValue();
    const auto increment = [&] {
      // Each call returns false unless amount and target are both of its kind, so at most one of
      // them adds.
      if (!add<double>(amount, target) && !add<unsigned int>(amount, target)) // Users can type any name.
        mStepParameter->warnThatItStays("only single numbers can be incremented");
    };
    const ExperimentPtr experiment = getExperiment();
    experiment ? experiment->getOwnValues().changeForGood(increment) : increment();
  }

  template<class Number> bool add(const aux::ParameterPtr& amount, const aux::ParameterPtr& target) const
  {
    using Parameter = aux::NumericParameter<Number>;
    const auto summand = boost::dynamic_pointer_cast<Parameter>(amount);
    if (!summand || !boost::dynamic_pointer_cast<Parameter>(target))
      return false;
    const ExperimentPtr experiment = getExperiment();
    const aux::ParameterPtr own = experiment ? experiment->getOwnValues().find(target) : aux::ParameterPtr();
    std::optional<Number> limit;
    // The two values may differ and are raised separately: with an amount of 1, a trial value of 5
    // becomes 6 and an own value of 2 becomes 3. A parameter that is not kept has a null own
    // value, which the cast below passes over.
    for (const aux::ParameterPtr& parameter : {target, own})
      if (const auto sum = boost::dynamic_pointer_cast<Parameter>(parameter))
      {
        const Number former = aux::lockedValue(sum), wanted = former + aux::lockedValue(summand);
        sum->setValue(wanted, true);
        // If 9 is to grow by 3 but the parameter stops at 10, the value read back differs from the
        // wanted 12, and 10 is reported as the limit.
        if (aux::lockedValue(sum) != wanted)
          limit = aux::lockedValue(sum);
        // A value that already stands at its limit does not mark the architecture as changed.
        if (experiment && aux::lockedValue(sum) != former)
          experiment->setArchitectureChanged();
      }
    // One warning serves both values; if both were stopped, it names the limit of the own value,
    // which comes second.
    if (limit) // Users would take the trials for those of a longer series.
      mStepParameter->warnOfLimit(*limit);
    return true;
  }

  const boost::intrusive_ptr<StepPropertyParameter> mStepParameter = new StepPropertyParameter(this, "StepParameter");
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  registerPart<Action, IncrementParameter>({"lirka.proc.experiment.action.ParameterAdd"});
}
}
