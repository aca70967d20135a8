#include "devices/readPart.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/UnreadKeys.h"

namespace lirka::dev
{
void readPart(aux::Configurable& part, const std::string& name, const aux::ConfigurationNode& parameters,
              const std::set<std::string>& keysOfOthers)
{
  const aux::UnreadKeys unread;
  part.readConfiguration(parameters);
  for (const std::string& text : unread.describe(part, name, keysOfOthers))
    aux::Singleton<aux::Log>::getInstance()->warning(text, "lirka::dev::readPart()");
}
}
