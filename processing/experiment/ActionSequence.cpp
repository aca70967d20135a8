/*
 * Carries out a list of actions when a condition holds. Both prepareTrial() and run() ask the
 * condition and hand the answer to runActionsIf(), which keeps the order of the actions but
 * gathers neighbours that only change parameters. Such a batch goes through the experiment, which
 * runs it in the thread of its group. The experiment is held weakly, as it owns the sequences
 * itself.
 */
#include "processing/experiment/ActionSequence.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/Recorder.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/action/Action.h"
#include "processing/experiment/condition/Condition.h"
#include "processing/experiment/registerPart.h"

#include <iostream>

namespace lirka::proc::experiment
{
// There is a condition from the start, because prepareTrial(), run() and checkValidity() rely on
// having one.
ActionSequence::ActionSequence()
  : mActions(new aux::ObjectListParameterTemplate<action::Action>(this, "ActionSet", {})),
    mCondition(new aux::ObjectParameterTemplate<condition::Condition>(
      this, "Condition", aux::ObjectTypes<condition::Condition>::create("lirka.proc.experiment.condition.OnEachTrial")))
{}

ActionSequence::ActionSequence(const ExperimentPtr& experiment) : ActionSequence()
{
  setExperiment(experiment);
  if (experiment)
    std::cout << "Constructing the Action Sequence with experiment : " << experiment->copyOfName() << std::endl;
}

ActionSequence::~ActionSequence() = default;

void ActionSequence::addAction(const action::ActionPtr& action)
{
  if (const ExperimentPtr experiment = mExperiment.lock())
    std::cout << " lirka::proc::experiment::ActionSequence::addAction. An exeperiment is there"
              << experiment->copyOfName() << std::endl;
  else
    std::cout << " lirka::proc::experiment::ActionSequence::addAction. No Experiment set >(" << std::endl;
  mActions->pushBack(action);
}

std::vector<action::ActionPtr> ActionSequence::getActions() const { return mActions->getValue(); }
void ActionSequence::setCondition(const condition::ConditionPtr& condition) { mCondition->setValue(condition); }
condition::ConditionPtr ActionSequence::getCondition() const { return mCondition->getValue(); }

void ActionSequence::preExperiment()
{
  for (const action::ActionPtr& action : getActions())
  {
    // The action has to know its experiment before its own preExperiment() runs. The pointer is
    // passed on here, at each start, and not when the action is added.
    if (const ExperimentPtr experiment = mExperiment.lock())
      action->setExperiment(experiment);
    else
      std::cout << "ActionSequence::preExperiment ! I want to set an Experiment, but I do not have one >()"
                << std::endl;
    action->preExperiment();
  }
}

void ActionSequence::prepareTrial()
{
  const condition::ConditionPtr condition = getCondition();
  // Reset comes before the check, or what the condition remembers of the last trial could decide
  // this one.
  condition->reset();
  runActionsIf(condition->initialCheck());
}

bool ActionSequence::run() { return runActionsIf(getCondition()->runCheck(true)); }

bool ActionSequence::runActionsIf(bool holds)
{
  if (!holds)
    return false;
  aux::Singleton<aux::Recorder>::getInstance()->recordNow(); // or recordings would not show why they follow
  // Collects parameter changes until another action comes. With changes P1, P2, P3 and another
  // action A in the order P1, P2, A, P3, it runs P1 and P2 together, then A, then P3.
  std::vector<action::ActionPtr> changes;
  for (const action::ActionPtr& action : getActions())
    if (action->onlyChangesParameters())
      changes.push_back(action);
    else
    {
      // The changes collected so far must take effect before this action runs. The exchange also
      // empties the list, so that none is carried out twice.
      changeParameters(std::exchange(changes, {}));
      action->run();
    }
  // Those after the last other action are still waiting.
  changeParameters(changes);
  return true;
}

void ActionSequence::changeParameters(const std::vector<action::ActionPtr>& changes) const
{
  // Capturing by reference is enough: callWhereLinksFollow() returns after the call is done, or
  // throws once it has made sure that the call will not come any more.
  const auto runAll = [&] {
    for (const action::ActionPtr& change : changes)
      change->run();
  };
  const ExperimentPtr experiment = mExperiment.lock();
  // Going through the experiment can mean waiting for another thread, which an empty batch avoids.
  // Without an experiment, the changes are made right here.
  experiment && !changes.empty() ? experiment->callWhereLinksFollow(runAll) : runAll();
}

void ActionSequence::postExperiment()
{
  aux::FirstFailure failure; // The others still have values to restore.
  for (const action::ActionPtr& action : getActions())
    failure.attempt([&] { action->postExperiment(); });
  // Only after the loop, so that a failing action does not keep those behind it from their turn.
  failure.rethrow();
}

namespace
{
/// Of fifty sequences alike, the message alone would not tell which one to mend.
void appendFrom(const std::string& sequence, const Messages& messages, Messages& all)
{
  // The message "No path." of the sequence "Reward" becomes "\"Reward\": No path."
  for (const std::string& message : messages)
    all.push_back("\"" + sequence + "\": " + message);
}
}

bool ActionSequence::checkValidity(Messages& errors, Messages& warnings) const
{
  // The lists passed in may already hold messages of other sequences, which must not get this
  // one's name.
  Messages ownErrors, ownWarnings;
  bool isValid = getCondition()->checkValidity(ownErrors, ownWarnings);
  // The check stands before isValid in the condition, so that it also runs after an earlier
  // failure and users see all messages at once.
  for (const action::ActionPtr& action : getActions())
    isValid = action->checkValidity(ownErrors, ownWarnings) && isValid;
  appendFrom(copyOfName(), ownErrors, errors);
  appendFrom(copyOfName(), ownWarnings, warnings);
  return isValid;
}

namespace
{
// Only the initialisation matters: it registers the class when the program starts, and nothing
// reads the value.
[[maybe_unused]] const bool isRegistered = registerPart<ActionSequence, ActionSequence>();
}
}
