#pragma once

#include <string>

namespace lirka::aux
{
enum LOG_LEVEL
{
  LEVEL_SYSTEM_INFO = 0,
  LEVEL_MESSAGE = 1,
  LEVEL_WARNING = 2,
  LEVEL_ERROR = 3,
  LEVEL_DEBUG = 4,
  LEVEL_MEMORY_DEBUG = 5
};

/// Receives the messages of the log, from any thread. It must not change the log's list of loggers meanwhile.
class LogInterface
{
public:
  virtual ~LogInterface() = default;
  virtual void message(LOG_LEVEL level, const std::string& message, const std::string& title) = 0;
};
}
