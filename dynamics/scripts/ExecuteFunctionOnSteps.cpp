/*
 * Turns the chosen function into the name of an action and calls it on each step of the matching
 * class, first in the script's group and then in the groups nested in it.
 */
#include "dynamics/scripts/ExecuteFunctionOnSteps.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/lockedValue.h"
#include "dynamics/fields/Preshape.h"
#include "dynamics/steps/HebbianConnection.h"
#include "processing/Group.h"

#include <iostream>

namespace lirka::dyn::scripts
{
void ExecuteFunctionOnSteps::FunctionName::construct(aux::EnumBase& table)
{
  table.def(aux::Enum(PRESHAPE_RESET_MEMORY, "Preshape->resetMemory()"));
  table.def(aux::Enum(HEBBIAN_CONNECTION_RESET_WEIGHTS, "HebbianConnection->resetWeights()"));
}

ExecuteFunctionOnSteps::ExecuteFunctionOnSteps()
  : mFunctionName(
    new aux::EnumParameter(this, "FunctionName", FunctionName::typePtr(), FunctionName::PRESHAPE_RESET_MEMORY))
{}

namespace
{
// The action is looked up by its text, which has to match the name that the step registered, as
// Preshape does with "reset memory".
template<class S> void callOnAll(const proc::GroupPtr& group, const std::string& action)
{
  // A script that belongs to no group does nothing.
  if (!group)
    return;
  for (const auto& step : group->findAll<S>())
    step->callAction(action);
  for (const auto& nested : group->findAll<proc::Group>())
    callOnAll<S>(nested, action);
}
}

void ExecuteFunctionOnSteps::run()
{
  // The choice is read once under its lock, which is released before any action runs.
  const unsigned int function = aux::lockedValue(mFunctionName);
  // The actions lock the steps as each needs it.
  if (function == FunctionName::PRESHAPE_RESET_MEMORY)
    callOnAll<Preshape>(getGroup(), "reset memory");
  else if (function == FunctionName::HEBBIAN_CONNECTION_RESET_WEIGHTS)
    callOnAll<steps::HebbianConnection>(getGroup(), "reset Weights");
  else
    std::cout << "Function was not specified!" << std::endl;
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareScript<ExecuteFunctionOnSteps>();
}
}
