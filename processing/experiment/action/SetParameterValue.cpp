#include "processing/experiment/action/SetParameterValue.h"

#include "auxiliaries/VectorParameter.h"
#include "processing/experiment/Experiment.h"

#include <iostream>

namespace lirka::proc::experiment::action
{
namespace
{
/// A list may have become longer since users chose the value for it: its further entries stay.
template<class T> bool copyList(const aux::ParameterPtr& value, const aux::ParameterPtr& target)
{
  const auto from = boost::dynamic_pointer_cast<aux::VectorParameter<T>>(value);
  const auto to = boost::dynamic_pointer_cast<aux::VectorParameter<T>>(target);
  if (!from || !to)
    return false;
  std::vector<T> entries = aux::lockedValue(from);
  const std::vector<T> present = aux::lockedValue(to);
  if (entries.size() < present.size())
    entries.insert(entries.end(), present.begin() + entries.size(), present.end());
  to->setValue(entries);
  return true;
}
}

void SetParameterValue::preExperiment()
{
  if (!mStepParameter->isParameterSelected())
    return;
  const aux::ParameterPtr target = mStepParameter->getParameter();
  if (!target)
    LIRKA_THROW(aux::NotFoundException,
                "Could not find parameter \"" + mStepParameter->getParameterPath() + "\" for set action.");
  keepOwnValue(target);
}

void SetParameterValue::architectureReloaded()
{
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
  change(target, [&] {
    if (!copyList<double>(value, target) && !copyList<unsigned int>(value, target))
      target->copyValueFrom(value);
    if (aux::lockedValue(mAppendsInfo))
      appendExperimentInfo(target);
  });
  if (target->asNumber() != value->asNumber())
    mStepParameter->warnOfLimit(target->asNumber().value());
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
  if (!own)
    return mStepParameter->warnOfMissingValue();
  change(target, [&] { giveBack(target, own); });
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
