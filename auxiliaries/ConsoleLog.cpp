#include "auxiliaries/ConsoleLog.h"

#include <iostream>

namespace lirka::aux
{
namespace
{
const char* prefixOf(LOG_LEVEL level)
{
  switch (level)
  {
  case LEVEL_SYSTEM_INFO: return "system info> ";
  case LEVEL_MESSAGE: return "message> ";
  case LEVEL_WARNING: return "warning> ";
  case LEVEL_ERROR: return "error> ";
  case LEVEL_DEBUG: return "debug> ";
  case LEVEL_MEMORY_DEBUG: return "memdebug> ";
  }
  return "?> ";
}
}

void ConsoleLog::message(LOG_LEVEL level, const std::string& message, const std::string& title)
{
  std::ostream& stream = level == LEVEL_ERROR ? std::cerr : std::cout;
  if (!stream)
    stream.clear(); // What went wrong, such as a full disk, may be over.
  // One piece, so that lines of different threads rarely mix.
  stream << prefixOf(level) + (title.empty() ? "" : "[" + title + "] ") + message + "\n" << std::flush;
}
}
