/*
 * Overwrites a parameter of a step and later gives it back its own value. preExperiment() keeps
 * that value before anything is changed, run() writes the chosen copy into the target, and
 * postExperiment() looks the kept value up and restores it where the target differs. Kept values
 * lie in the store of the experiment, or in the action's own when it has none. Keeping and finding
 * both go through getOwnValues(), so that they use the same store.
 */
#include "processing/experiment/action/SetParameterValue.h"

#include "auxiliaries/VectorParameter.h"
#include "processing/experiment/Experiment.h"

#include <iostream>

namespace lirka::proc::experiment::action
{
void SetParameterValue::preExperiment()
{
  if (!mStepParameter->isParameterSelected())
    return;
  const aux::ParameterPtr target = mStepParameter->getParameter();
  // Having no selection is allowed, but a selected parameter that cannot be found stops the
  // preparation with an exception.
  if (!target)
    LIRKA_THROW(aux::NotFoundException,
                "Could not find parameter \"" + mStepParameter->getParameterPath() + "\" for set action.");
  keepOwnValue(target);
}

void SetParameterValue::architectureReloaded()
{
  // Looks the target up again, as the reload may have brought other objects. Unlike in
  // preExperiment(), a missing one is passed over.
  if (const aux::ParameterPtr target = mStepParameter->getParameter())
    keepOwnValue(target);
}

void SetParameterValue::keepOwnValue(const aux::ParameterPtr& target)
{
  const ExperimentPtr experiment = getExperiment();
  getOwnValues().keep(target, experiment ? experiment->getGroup() : GroupPtr());
}

OwnValues& SetParameterValue::getOwnValues()
{
  const ExperimentPtr experiment = getExperiment();
  return experiment ? experiment->getOwnValues() : mOwnValues;
}

void SetParameterValue::run()
{
  if (!mStepParameter->isParameterSelected())
    return;
  const aux::ParameterPtr target = mStepParameter->getParameter();
  const aux::ParameterPtr value = mStepParameter->getParameterCopy();
  if (!target || !value)
    return mStepParameter->warnOfMissingValue();
  // The function refers to local variables of run(), so it must be called before run() returns.
  const auto set = [&] { setValue(target, value); };
  const ExperimentPtr experiment = getExperiment();
  experiment ? experiment->changeForTrial(target, set) : set();
  // Compared after writing, because the target may have limited the number: 12 written to a
  // parameter that ends at 10 would leave 10, which is then reported.
  if (target->asNumber() != value->asNumber())
    mStepParameter->warnOfLimit(target->asNumber().value());
}

namespace
{
/// A list may have become longer with the dimensions of its step since users chose the value for it: its further
/// entries stay. Returns false for parameters of other kinds.
template<class T> bool setEntries(const aux::ParameterPtr& target, const aux::ParameterPtr& chosen)
{
  using List = aux::VectorParameter<T>;
  const auto list = boost::dynamic_pointer_cast<List>(target), first = boost::dynamic_pointer_cast<List>(chosen);
  if (!list || !first)
    return false;
  std::vector<T> entries = aux::lockedValue(first);
  const std::vector<T> present = aux::lockedValue(list);
  // With {1, 2} chosen and {5, 6, 7} present the result is {1, 2, 7}. A chosen list that is as
  // long or longer is set as it is.
  if (entries.size() < present.size())
    entries.insert(entries.end(), present.begin() + entries.size(), present.end());
  list->setValue(entries);
  return true;
}
}

void SetParameterValue::setValue(const aux::ParameterPtr& target, const aux::ParameterPtr& value) const
{
  // Each attempt changes nothing unless both parameters are lists of its type, so the plain copy
  // is left for all other kinds.
  if (!setEntries<double>(target, value) && !setEntries<unsigned int>(target, value))
    target->copyValueFrom(value);
  // Has to follow the writing, which puts the chosen text back first; otherwise the info of one
  // run would be added behind that of the last.
  if (aux::lockedValue(mAppendsInfo))
    appendExperimentInfo(target);
}

void SetParameterValue::appendExperimentInfo(const aux::ParameterPtr& target) const
{
  const ExperimentPtr experiment = getExperiment();
  const auto text = boost::dynamic_pointer_cast<aux::StringParameter>(target);
  if (!experiment)
    std::cout << "lirka::proc::experiment::action::SetParameterValue::run. ParameterName is: " << target->getName()
              << " My Experiment is not set :(" << std::endl;
  else if (text)
    text->setValue(aux::lockedValue(text) + experiment->getExperimentInfo(), true);
}

void SetParameterValue::postExperiment()
{
  if (!mStepParameter->isParameterSelected())
    return;
  const aux::ParameterPtr target = mStepParameter->getParameter();
  const aux::ParameterPtr own = target ? getOwnValues().find(target) : aux::ParameterPtr();
  // Covers both a target that is gone and one whose value was not kept.
  if (!own)
    return mStepParameter->warnOfMissingValue();
  // Fields begin anew when they are told of their size, and with hundreds of actions each would tell all others.
  if (!isLike(target, own))
    giveBack(target, own);
}

bool SetParameterValue::checkValidity(Messages& errors, Messages&) const
{
  std::string error;
  const bool isValid = mStepParameter->checkValidity(error);
  if (!isValid)
    errors.push_back("Cannot set parameter value: " + error);
  return isValid;
}

namespace
{
[[maybe_unused]] const bool isRegistered =
  registerPart<Action, SetParameterValue>({"lirka.proc.experiment.action.SetParameter"});
}
}
