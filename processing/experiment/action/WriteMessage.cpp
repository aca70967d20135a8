/*
 * Sends its text to the supervisor's log as a "message" at each run, and nothing when the text is
 * empty.
 */
#include "auxiliaries/ParameterTemplate.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/action/Action.h"

namespace lirka::proc::experiment::action
{
/// Writes a line into the experiment's log.
class WriteMessage : public Action
{
  void run() override
  {
    // Copied once, so that the test and the log see the same text.
    const std::string message = aux::lockedValue(mMessage);
    if (!message.empty())
      supervisor()->log("message", message);
  }

  const boost::intrusive_ptr<aux::StringParameter> mMessage = new aux::StringParameter(this, "Message", "");
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerPart<Action, WriteMessage>();
}
}
