/*
 * Puts together the texts of the two exceptions that report several problems at once, one line for
 * each problem below a fixed heading.
 */
#include "processing/exceptions.h"

#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/Triggerable.h"

namespace lirka::proc
{
ArchitectureLoadingException::ArchitectureLoadingException(const std::vector<std::string>& messages)
  : mMessages(messages)
{
  // Messages "a" and "b" give three lines: this heading, "a" and "b". An empty list leaves just
  // the heading.
  std::vector<std::string> lines = {"One or more exceptions occurred while loading the architecture. They are:"};
  lines.insert(lines.end(), messages.begin(), messages.end());
  setMessage(aux::join(lines, "\n"));
}

TriggerCycleException::TriggerCycleException(const std::vector<std::set<TriggerablePtr>>& cycles)
{
  std::string message = "One or more cycles in the trigger connections were detected. They are:";
  for (const auto& cycle : cycles)
  {
    std::vector<std::string> names;
    for (const TriggerablePtr& member : cycle)
    {
      // The sets hold triggerables, which need not have a name. A member that is no
      // NamedConfigurable, or whose name is empty, still takes its place as "(unnamed)".
      const auto* named = dynamic_cast<const aux::NamedConfigurable*>(member.get());
      names.push_back(named && !named->getName().empty() ? named->getName() : "(unnamed)");
    }
    message += "\n" + aux::join(names, " -> ");
  }
  setMessage(message);
}
}
