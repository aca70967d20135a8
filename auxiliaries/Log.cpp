/*
 * Passes each message along a list of filter and logger pairs, in list order, and falls back to
 * the console if nobody took it. Changes to the list take the write lock, and delivery holds the
 * read lock throughout, so a change waits until running deliveries are done.
 */
#include "auxiliaries/Log.h"

#include "auxiliaries/ConsoleLog.h"

namespace lirka::aux
{
template class Singleton<Log>;

namespace
{
// Made when the library is loaded, and so destroyed after everything in a program that may still report something.
[[maybe_unused]] const bool isMade = Singleton<Log>::getInstance() != nullptr;
}

// The console logger is not in the list, so clearLoggers() cannot remove it.
Log::Log() : mDefaultLogger(new ConsoleLog()) {}

void Log::addLogger(LoggerPtr logger, FilterPtr filter)
{
  const QWriteLocker locker(&mLock);
  mLoggers.emplace_back(filter, logger);
}

// A filter that removes messages affects only the loggers behind it, so the place in the list
// matters.
void Log::addLoggerAtFront(LoggerPtr logger, FilterPtr filter)
{
  const QWriteLocker locker(&mLock);
  mLoggers.emplace_front(filter, logger);
}

void Log::removeLogger(LoggerPtr logger)
{
  const QWriteLocker locker(&mLock);
  // Drops every entry of this logger, whatever its filter; an unknown logger changes nothing.
  mLoggers.remove_if([&](const auto& entry) { return entry.second == logger; });
}

void Log::clearLoggers()
{
  const QWriteLocker locker(&mLock);
  mLoggers.clear();
}

void Log::log(LOG_LEVEL level, const std::string& message, const std::string& source, const std::string& title)
{
  const QReadLocker locker(&mLock);
  bool delivered = false;
  for (const auto& [filter, logger] : mLoggers)
  {
    if (!filter->acceptsMessage(level, message, source, title))
      continue;
    logger->message(level, message, title);
    if (filter->removesMessages())
      return;
    delivered = true;
  }
  // With a single logger that accepts errors only, a warning ends up here.
  if (!delivered)
    mDefaultLogger->message(level, message, title);
}

void Log::systemInfo(const std::string& message, const std::string& source, const std::string& title)
{
  log(LEVEL_SYSTEM_INFO, message, source, title);
}

void Log::message(const std::string& message, const std::string& source, const std::string& title)
{
  log(LEVEL_MESSAGE, message, source, title);
}

void Log::warning(const std::string& message, const std::string& source, const std::string& title)
{
  log(LEVEL_WARNING, message, source, title);
}

void Log::error(const std::string& message, const std::string& source, const std::string& title)
{
  log(LEVEL_ERROR, message, source, title);
}
}
