#pragma once

#include "auxiliaries/LogInterface.h"

namespace lirka::aux
{
/// Writes errors to the standard error stream and everything else to standard output.
class ConsoleLog : public LogInterface
{
public:
  void message(LOG_LEVEL level, const std::string& message, const std::string& title) override;
};

class NullLogger : public LogInterface
{
public:
  void message(LOG_LEVEL, const std::string&, const std::string&) override {}
};
}
