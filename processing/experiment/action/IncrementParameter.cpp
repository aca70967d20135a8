#include "auxiliaries/NumericParameter.h"
#include "processing/experiment/ActionSequence.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/action/SetParameterValue.h"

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
    if (const ExperimentPtr experiment = getExperiment())
      experiment->awaitLinksOf(target);
    if (!add<double>(target, amount) && !add<unsigned int>(target, amount)) // Users can type any name.
      mStepParameter->warnThatItStays("only single numbers can be incremented");
  }

  template<class Number> bool add(const aux::ParameterPtr& target, const aux::ParameterPtr& amount) const
  {
    const auto sum = boost::dynamic_pointer_cast<aux::NumericParameter<Number>>(target);
    const auto summand = boost::dynamic_pointer_cast<aux::NumericParameter<Number>>(amount);
    if (!sum || !summand)
      return false;
    const Number former = aux::lockedValue(sum), wanted = former + aux::lockedValue(summand);
    raiseOwnValue(target, static_cast<double>(wanted) - former,
                  {double(sum->getLowerLimit()), double(sum->getUpperLimit())});
    sum->setValue(wanted, true);
    if (aux::lockedValue(sum) != wanted) // Users would take the trials for those of a longer series.
      mStepParameter->warnOfLimit(aux::lockedValue(sum));
    return true;
  }

  /// Others may set the parameter for a part of each trial, and give it back its former value.
  void raiseOwnValue(const aux::ParameterPtr& target, double amount, const aux::math::Limits<double>& limits) const
  {
    if (const ExperimentPtr experiment = getExperiment())
      for (const ActionSequencePtr& sequence : experiment->getActionSequences())
        for (const ActionPtr& action : sequence->getActions())
          if (const auto setter = boost::dynamic_pointer_cast<SetParameterValue>(action))
            setter->raiseOwnValue(target, amount, limits);
  }

  const boost::intrusive_ptr<StepPropertyParameter> mStepParameter = new StepPropertyParameter(this, "StepParameter");
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  registerPart<Action, IncrementParameter>({"lirka.proc.experiment.action.ParameterAdd"});
}
}
