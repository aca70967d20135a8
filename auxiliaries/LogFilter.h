#pragma once

#include "auxiliaries/LogInterface.h"

namespace lirka::aux
{
/// Decides which messages a logger receives. A filter that removes messages keeps them from all later loggers.
class LogFilter
{
public:
  virtual ~LogFilter() = default;
  virtual bool acceptsMessage(LOG_LEVEL level, const std::string& message, const std::string& source,
                              const std::string& title) const = 0;

  void setRemovesMessages(bool removes) { mRemovesMessages = removes; }
  bool removesMessages() const { return mRemovesMessages; }

private:
  bool mRemovesMessages = false;
};

namespace logFilter
{
class All : public LogFilter
{
public:
  bool acceptsMessage(LOG_LEVEL, const std::string&, const std::string&, const std::string&) const override
  {
    return true;
  }
};

/// Accepts the messages of one level.
class Type : public LogFilter
{
public:
  explicit Type(LOG_LEVEL level) : mLevel(level) {}
  bool acceptsMessage(LOG_LEVEL level, const std::string&, const std::string&, const std::string&) const override
  {
    return level == mLevel;
  }

private:
  LOG_LEVEL mLevel;
};
}
}
