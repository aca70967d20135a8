/*
 * Manages a variable number of inputs whose matrices must agree in size and type. The inputs share
 * one check that compares them with one another, so a change at one can alter the verdict on the
 * others. The counter mChange marks when remembered comparisons are out of date.
 */
#include "processing/steps/GatheringStep.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ExternalData.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::steps
{
GatheringStep::GatheringStep(const std::string& parameter, const std::string& prefix, const typecheck::Matrix& check)
  : mNumber(new aux::UIntParameter(this, parameter, 1, 1, 255)),
    mPrefix(prefix),
    mCheck(check)
{
  declareSizing({mNumber});
  resize();
  onChangeOf({mNumber}, [this] {
    if (aux::lockedValue(mNumber) == mInputs.size())
      return;
    resize();
    recompute();
  });
}

void GatheringStep::resize()
{
  const auto nameOf = [this](size_t i) { return mPrefix + std::to_string(i); };
  resizeInputs(mInputs, aux::lockedValue(mNumber), nameOf, mCheck);
  // Built after the inputs are resized, because the check refers to the inputs present at that
  // moment.
  const DataSlot::Check check = createCheck();
  for (const ExternalDataPtr& input : mInputs)
    input->setCheck(check);
  judgeAnew(mInputs);
}

DataSlot::Check GatheringStep::createCheck() const
{
  typecheck::SameSize sameSize;
  typecheck::SameType sameType;
  for (const ExternalDataPtr& input : mInputs)
  {
    sameSize.addSlot(input);
    sameType.addSlot(input);
  }
  // Both comparisons keep their result until the counter moves, so inputs sharing the check need
  // not repeat them.
  sameSize.rememberUntil(mChange);
  sameType.rememberUntil(mChange);
  return typecheck::And({sameSize, mCheck, sameType});
}

std::vector<ExternalDataPtr> GatheringStep::copyOfInputs()
{
  std::vector<ExternalDataPtr> inputs;
  changeData([&] { inputs = mInputs; });
  return inputs;
}

void GatheringStep::inputConnectionChanged(const std::string&)
{
  judgeAnew(copyOfInputs());
  callComputeWithoutTriggering();
}

void GatheringStep::judgeAnew(const std::vector<ExternalDataPtr>& inputs)
{
  // The counter moves first. Otherwise an input judged again could still get the remembered
  // verdict.
  ++*mChange;
  for (const ExternalDataPtr& input : inputs)
    input->setValidity(DataSlot::VALIDITY_UNKNOWN);
}

std::vector<aux::ConstMatDataPtr> GatheringStep::getMatrices() const
{
  std::vector<aux::ConstMatDataPtr> matrices;
  matrices.reserve(mInputs.size());
  // Missing matrices stay as null entries, so an index here is also the index of the input.
  for (const ExternalDataPtr& input : mInputs)
    matrices.push_back(boost::dynamic_pointer_cast<const aux::MatData>(input->getData()));
  return matrices;
}
}
