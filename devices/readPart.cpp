/*
 * Reads configuration into parts of a robot and logs a warning for each key that nobody knows,
 * without stopping.
 */
#include "devices/readPart.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/UnreadKeys.h"

namespace lirka::dev
{
namespace
{
void warn(const std::string& text) { aux::Singleton<aux::Log>::getInstance()->warning(text, "lirka::dev::readPart()"); }
}

void readPart(aux::Configurable& part, const std::string& name, const aux::ConfigurationNode& parameters,
              const std::set<std::string>& keysOfOthers)
{
  // Has to exist before the part reads its parameters, as it is asked afterwards what was left
  // unread.
  const aux::UnreadKeys unread;
  part.readConfiguration(parameters);
  for (const std::string& text : unread.describe(part, name, keysOfOthers))
    warn(text);
}

void warnOfUnknownKeys(const aux::ConfigurationNode& node, const std::string& owner, const std::set<std::string>& known)
{
  // Only the keys directly in this node are compared, not those nested deeper.
  for (const auto& entry : node)
    if (!known.count(entry.first))
      warn(owner + " does not know \"" + entry.first + "\". It is ignored.");
}
}
