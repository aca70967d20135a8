#include "processing/experiment/action/SetParameterValue.h"

#include "processing/Group.h"
#include "processing/experiment/Experiment.h"
#include "processing/keepParameterLinks.h"

#include <QThread>
#include <iostream>

namespace lirka::proc::experiment::action
{
void SetParameterValue::preExperiment()
{
  mOwnValue.reset();
  mIsRaised = false;
  if (!mStepParameter->isParameterSelected())
    return;
  const aux::ParameterPtr target = mStepParameter->getParameter();
  if (!target)
    LIRKA_THROW(aux::NotFoundException,
                "Could not find parameter \"" + mStepParameter->getParameterPath() + "\" for set action.");
  mOwnValue = StepPropertyParameter::makeCopyOf(target);
  mWasChanged = target->isChanged();
  copyValuesOfLinked(target);
}

void SetParameterValue::copyValuesOfLinked(const aux::ParameterPtr& target)
{
  const GroupPtr group = getExperiment() ? getExperiment()->getGroup() : GroupPtr();
  if (!group || group->thread() != QThread::currentThread()) // A repeated experiment keeps those of its start.
    return;
  mOwnValuesOfLinked.clear();
  for (const aux::ParameterPtr& linked : findLinkedParameters(group, target))
    if (const aux::ParameterPtr own = linked == target ? nullptr : StepPropertyParameter::makeCopyOf(linked))
      mOwnValuesOfLinked.emplace_back(linked, own);
}

void SetParameterValue::keepOwnValueInFiles(const aux::ParameterPtr& target)
{
  if (!mOwnValue || !mLastingValues.empty())
    return;
  mLastingValues.push_back(std::make_unique<aux::LastingValue>(target, mOwnValue));
  for (const auto& [linked, own] : mOwnValuesOfLinked)
    mLastingValues.push_back(std::make_unique<aux::LastingValue>(linked, own));
}

void SetParameterValue::raiseOwnValue(const aux::ParameterPtr& target, double amount,
                                      const aux::math::Limits<double>& limits)
{
  if (!mOwnValue)
    return;
  const auto linked = std::find_if(mOwnValuesOfLinked.begin(), mOwnValuesOfLinked.end(),
                                   [&](const auto& entry) { return entry.first == target; });
  if (linked == mOwnValuesOfLinked.end() && mStepParameter->getParameter() != target)
    return;
  const double former = *(linked == mOwnValuesOfLinked.end() ? mOwnValue : linked->second)->asNumber();
  replaceOwnValue(former, std::clamp(former + amount, limits.lower, limits.upper));
  mIsRaised = true;
}

/// Linked parameters share it, unless their link is an equation.
void SetParameterValue::replaceOwnValue(double former, double value)
{
  for (const auto& [linked, own] : mOwnValuesOfLinked)
    if (own->asNumber() == former)
      own->setNumber(value);
  if (mOwnValue->asNumber() == former)
    mOwnValue->setNumber(value);
}

void SetParameterValue::architectureReloaded()
{
  const aux::ParameterPtr target = mIsRaised ? mStepParameter->getParameter() : aux::ParameterPtr();
  if (!target || target->asNumber() == mOwnValue->asNumber()) // as for a parameter of a group, which is not reloaded
    return;
  replaceOwnValue(*mOwnValue->asNumber(), *target->asNumber());
  mIsRaised = false;
}

void SetParameterValue::run()
{
  if (!mStepParameter->isParameterSelected())
    return;
  const aux::ParameterPtr target = mStepParameter->getParameter();
  const aux::ParameterPtr value = mStepParameter->getParameterCopy();
  if (!target || !value)
    return mStepParameter->warnOfMissingValue();
  if (const ExperimentPtr experiment = getExperiment())
    experiment->awaitLinksOf(target);
  keepOwnValueInFiles(target);
  target->copyValueFrom(value);
  if (target->asNumber() != value->asNumber())
    mStepParameter->warnOfLimit(target->asNumber().value());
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
  const auto endedAfterwards = std::exchange(mLastingValues, {});
  if (!mStepParameter->isParameterSelected())
    return;
  const aux::ParameterPtr target = mStepParameter->getParameter();
  if (!target || !mOwnValue || !target->canCopyFrom(mOwnValue))
    return mStepParameter->warnOfMissingValue();
  const aux::LastingValue unchanged(target, mOwnValue); // also when the action has not run in this trial
  // Unchecked, since parameters may begin with what nobody can enter.
  aux::ConfigurationNode own;
  mOwnValue->writeToNode(own);
  target->readFromNode(own.empty() ? own : own.front().second);
  target->emitChangedSignal();
  target->setChangedFlag(mWasChanged || mIsRaised);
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
