#include "programs/processingCL/IdleSteps.h"

#include "auxiliaries/MatData.h"
#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/matrixSnapshot.h"
#include "processing/sources/GroupSource.h"
#include "processing/tcp/TCPStep.h"

#include <algorithm>

namespace lirka::processingCL
{
namespace
{
std::vector<proc::DataSlotPtr> slotsOf(const proc::Step& step, unsigned int role)
{
  if (!step.hasSlotForRole(role))
    return {};
  const auto& slots = step.getOrderedDataSlots(role);
  return {slots.begin(), slots.end()};
}

std::vector<proc::DataSlotPtr> inputsOf(const proc::Step& step) { return slotsOf(step, proc::DataRole::INPUT); }

/// That of its group for which the step stands within it; none for other steps.
proc::ConstExternalDataPtr groupInputOf(const proc::Connectable& source)
{
  const bool isGroupSource = dynamic_cast<const proc::sources::GroupSource*>(&source);
  return isGroupSource ? source.getGroup()->getInputSlot(source.getName()) : nullptr;
}

/// The path of the group's input that nobody has connected, if this one would get everything from there.
std::string findGap(const proc::DataSlot& input)
{
  std::string gap;
  for (const proc::DataConnectionPtr& connection : input.copyOfDataConnections())
  {
    const proc::ConnectablePtr source = connection->getSource()->lockParent();
    const proc::ConstExternalDataPtr outer = source ? groupInputOf(*source) : nullptr;
    if (!outer)
      return "";
    gap = outer->copyOfDataConnections().empty() ? source->getFullPath() : findGap(*outer);
    if (gap.empty())
      return "";
  }
  return gap;
}

/// Whether the step cannot compute until somebody connects the input or that of its group.
bool isMissing(proc::Step& step, const proc::DataSlot& input)
{
  if (input.copyOfDataConnections().empty())
    return input.isMandatory();
  return step.getInputValidity(input.getName()) == proc::DataSlot::VALIDITY_ERROR && !findGap(input).empty();
}
}

IdleSteps::IdleSteps(const proc::Group& group) : mGroup(group) { rememberSourcesOf(group); }

/// Those that are driven by time alone. What they show now may stand for matrices that have not come yet.
void IdleSteps::rememberSourcesOf(const proc::Group& group)
{
  for (const proc::StepPtr& step : group.findAll<proc::Step>())
    if (step->isLooped() && inputsOf(*step).empty())
      for (const proc::DataSlotPtr& output : slotsOf(*step, proc::DataRole::OUTPUT))
        if (const aux::ConstMatDataPtr matrix = proc::snapshotOf(output->getData()))
          mFirstMatrices[output->getData().get()] = matrix->getData();
  for (const proc::GroupPtr& inner : group.findAll<proc::Group>())
    rememberSourcesOf(*inner);
}

std::vector<std::string> IdleSteps::find()
{
  std::vector<std::string> problems;
  describeAll(mGroup, problems);
  mTold.insert(problems.begin(), problems.end());
  return problems;
}

std::vector<std::string> IdleSteps::findLasting()
{
  std::vector<std::string> problems, lasting;
  describeAll(mGroup, problems);
  for (const std::string& problem : problems)
    if (mLast.count(problem) > 0 && mTold.insert(problem).second)
      lasting.push_back(problem);
  mLast = {problems.begin(), problems.end()};
  return lasting;
}

void IdleSteps::describeAll(const proc::Group& group, std::vector<std::string>& problems) const
{
  for (const proc::StepPtr& step : group.findAll<proc::Step>())
    describe(*step, problems);
  for (const proc::GroupPtr& inner : group.findAll<proc::Group>())
    describeAll(*inner, problems);
}

/// Whether matrices come from outside, such as from another program, and may take any shape yet. So may those of steps
/// that lack an input, which are told of themselves. Of what comes from another group nothing is known here.
bool IdleSteps::awaitsMatrices(const proc::DataSlot& input, Visited& visited) const
{
  const auto isOpen = [&](const proc::DataConnectionPtr& connection) {
    const proc::OwnedDataPtr output = connection->getSource();
    const proc::ConnectablePtr source = output->lockParent();
    auto* step = dynamic_cast<proc::Step*>(source.get());
    if (!step)
      return true;
    if (!visited.insert(step).second)
      return false;
    if (const proc::ConstExternalDataPtr outer = groupInputOf(*step))
      return awaitsMatrices(*outer, visited);
    const auto inputs = inputsOf(*step);
    return inputs.empty() ? showsFirstMatrix(output->getData())
                          : std::any_of(inputs.begin(), inputs.end(), [&](const auto& slot) {
                              return isMissing(*step, *slot) || awaitsMatrices(*slot, visited);
                            });
  };
  const auto connections = input.copyOfDataConnections();
  return std::any_of(connections.begin(), connections.end(), isOpen);
}

/// A source that computes puts another matrix there, since the one that is held here stays as it is.
bool IdleSteps::showsFirstMatrix(const aux::DataPtr& data) const
{
  const auto first = mFirstMatrices.find(data.get());
  return first != mFirstMatrices.end() && first->second.data == proc::snapshotOf(data)->getData().data;
}

/// Empty when the input lets its step compute.
std::string IdleSteps::findProblem(proc::Step& step, const proc::DataSlot& input) const
{
  if (input.copyOfDataConnections().empty())
    return input.isMandatory() ? "is not connected." : "";
  if (step.getInputValidity(input.getName()) != proc::DataSlot::VALIDITY_ERROR)
    return "";
  if (const std::string gap = findGap(input); !gap.empty())
    return "gets nothing, since \"" + gap + "\" is not connected.";
  Visited visited;
  if (awaitsMatrices(input, visited))
    return "";
  return "refuses what is connected to it. " + input.getValidityInfo();
}

void IdleSteps::describe(proc::Step& step, std::vector<std::string>& problems) const
{
  const std::string path = step.getFullPath(), fault = step.getStateAnnotation();
  for (const proc::DataSlotPtr& input : inputsOf(step))
    if (const std::string problem = findProblem(step, *input); !problem.empty())
      problems.push_back("The input \"" + path + "." + input->getName() + "\" " + problem);
  const bool isInLog = fault.rfind("An exception occurred", 0) == 0;
  const bool mendsItself = dynamic_cast<const proc::tcp::TCPStep*>(&step); // as soon as the other program is back
  if (step.getState() == proc::Triggerable::STATE_FAULT && !isInLog && !mendsItself)
    problems.push_back("The step \"" + path + "\" does not compute. " + fault);
}
}
