/*
 * Lets an experiment call an operation of a step, both of which are chosen through parameters;
 * checkValidity reports the first of the two that is not set up.
 */
#include "processing/experiment/ActionParameter.h"
#include "processing/experiment/ConnectableParameter.h"
#include "processing/experiment/action/Action.h"

namespace lirka::proc::experiment::action
{
/// Calls one of the operations that a step offers to its users.
class CallElementAction : public Action
{
public:
  bool checkValidity(Messages& errors, Messages&) const override
  {
    std::string error;
    if (!mConnectable->checkValidity(error))
      errors.push_back("No connectable set: " + error);
    else if (!mAction->checkValidity(error))
      errors.push_back("Action not set: " + error);
    else
      return true;
    return false;
  }

private:
  void run() override
  {
    std::string error;
    // Checked anew, since the step may have changed since the experiment was checked. An invalid
    // action is skipped without a message.
    if (mAction->checkValidity(error))
      mAction->callAction();
  }

  // Has to be declared before mAction, whose initialiser uses it.
  const boost::intrusive_ptr<ConnectableParameter> mConnectable = new ConnectableParameter(this, "connectable");
  const boost::intrusive_ptr<ActionParameter> mAction = new ActionParameter(this, "action", mConnectable);
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerPart<Action, CallElementAction>();
}
}
