/*
 * Runs a function that changes a parameter, through the experiment if links have to follow it, or
 * directly if there are no links or no experiment is set.
 */
#include "processing/experiment/action/Action.h"

#include "processing/experiment/Experiment.h"

template class lirka::aux::FactoryManager<lirka::proc::experiment::action::ActionPtr>;

namespace lirka::proc::experiment::action
{
void Action::change(const aux::ParameterPtr& parameter, const std::function<void()>& function) const
{
  const ExperimentPtr experiment = getExperiment();
  if (experiment && parameter->isLinked())
    experiment->callWhereLinksFollow(function);
  else
    function();
}
}
