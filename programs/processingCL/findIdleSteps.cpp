/*
 * Walks a group and its inner groups and writes a line for each input or step in the way of
 * computing. Each step is judged by its inputs first, then by its own fault state. An input that
 * refuses its data is reported only after a search upstream through the connections has met no
 * source that may still deliver something else. Nothing is kept between calls.
 */
#include "programs/processingCL/findIdleSteps.h"

#include "processing/DataConnection.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/sources/GroupSource.h"

#include <algorithm>
#include <set>

namespace lirka::processingCL
{
namespace
{
using Visited = std::set<const proc::Connectable*>;

std::vector<proc::DataSlotPtr> inputsOf(const proc::Step& step)
{
  if (!step.hasSlotForRole(proc::DataRole::INPUT))
    return {};
  const auto& inputs = step.getOrderedDataSlots(proc::DataRole::INPUT);
  return {inputs.begin(), inputs.end()};
}

/// Whether matrices come from outside, such as from another program, and may take any shape yet. Of what comes from
/// another group nothing is known here.
bool awaitsMatrices(const proc::DataSlot& input, Visited& visited)
{
  const auto isOpen = [&](const proc::DataConnectionPtr& connection) {
    const proc::ConnectablePtr source = connection->getSource()->lockParent();
    const auto* step = dynamic_cast<const proc::Step*>(source.get());
    if (!step || dynamic_cast<const proc::sources::GroupSource*>(step))
      return true;
    // Ends the search where connections form a loop. A step met a second time adds nothing, since
    // an open one would have ended the search at once.
    if (!visited.insert(step).second)
      return false;
    // With a looped A feeding B and B feeding C, a refused input of C leads through B to A and
    // counts as open.
    const auto inputs = inputsOf(*step);
    return inputs.empty() ? step->isLooped() : std::any_of(inputs.begin(), inputs.end(), [&](const auto& slot) {
      return awaitsMatrices(*slot, visited);
    });
  };
  const auto connections = input.copyOfDataConnections();
  return std::any_of(connections.begin(), connections.end(), isOpen);
}

/// Empty when the input lets its step compute.
std::string findProblem(proc::Step& step, const proc::DataSlot& input)
{
  // Comes first because the search below finds nothing open without connections.
  if (input.copyOfDataConnections().empty())
    return input.isMandatory() ? "is not connected." : "";
  // Fresh for each input, as steps left from another search would count as closed.
  Visited visited;
  if (step.getInputValidity(input.getName()) != proc::DataSlot::VALIDITY_ERROR || awaitsMatrices(input, visited))
    return "";
  return "refuses what is connected to it. " + input.getValidityInfo();
}

void describe(proc::Step& step, std::vector<std::string>& problems)
{
  const std::string path = step.getFullPath(), fault = step.getStateAnnotation();
  for (const proc::DataSlotPtr& input : inputsOf(step))
    if (const std::string problem = findProblem(step, *input); !problem.empty())
      problems.push_back("The input \"" + path + "." + input->getName() + "\" " + problem);
  // True only if the text begins with these words.
  const bool isInLog = fault.rfind("An exception occurred", 0) == 0;
  if (step.getState() == proc::Triggerable::STATE_FAULT && !isInLog)
    problems.push_back("The step \"" + path + "\" does not compute. " + fault);
}
}

std::vector<std::string> findIdleSteps(const proc::Group& group)
{
  std::vector<std::string> problems;
  for (const proc::StepPtr& step : group.findAll<proc::Step>())
    describe(*step, problems);
  for (const proc::GroupPtr& inner : group.findAll<proc::Group>())
    for (const std::string& problem : findIdleSteps(*inner))
      problems.push_back(problem);
  return problems;
}
}
