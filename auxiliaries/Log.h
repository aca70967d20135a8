#pragma once

#include "auxiliaries/LogFilter.h"
#include "auxiliaries/LogInterface.h"
#include "auxiliaries/Singleton.h"

#include <QReadWriteLock>
#include <list>
#include <string>
#include <utility>

namespace lirka::aux
{
/// The process-wide log: hands each message to every logger whose filter accepts it, else to the console.
/// Reached through Singleton<Log>::getInstance(), from any thread.
class Log
{
public:
  using LoggerPtr = boost::shared_ptr<LogInterface>;
  using FilterPtr = boost::shared_ptr<LogFilter>;

  void addLogger(LoggerPtr logger, FilterPtr filter);
  void addLoggerAtFront(LoggerPtr logger, FilterPtr filter);
  void removeLogger(LoggerPtr logger);
  void clearLoggers();

  /// The source names the reporting operation and is seen by filters only; the title names the object concerned.
  void log(LOG_LEVEL level, const std::string& message, const std::string& source, const std::string& title = "");
  void systemInfo(const std::string& message, const std::string& source, const std::string& title = "");
  void message(const std::string& message, const std::string& source, const std::string& title = "");
  void warning(const std::string& message, const std::string& source, const std::string& title = "");
  void error(const std::string& message, const std::string& source, const std::string& title = "");

  /// Debug messages and notes on the life of objects are switched off: these deliver nothing.
  void debugMessage(const std::string&, const std::string&, const std::string& = "") {}
  void debugLog(LOG_LEVEL, const std::string&, const std::string&, const std::string& = "") {}
  template<class T> static void allocating(const T*) {}
  template<class T> static void freeing(const T*) {}

  void setThrowOnDebugMessage(bool doThrow) { mThrowOnDebugMessage = doThrow; }
  bool getThrowOnDebugMessage() const { return mThrowOnDebugMessage; }
  void setDontCatchExceptions(bool dontCatch) { mDontCatchExceptions = dontCatch; }
  bool getDontCatchExceptions() const { return mDontCatchExceptions; }

private:
  friend class Singleton<Log>;
  Log();

  // Recursive, since a logger may log.
  QReadWriteLock mLock{QReadWriteLock::Recursive};
  std::list<std::pair<FilterPtr, LoggerPtr>> mLoggers;
  LoggerPtr mDefaultLogger;
  std::atomic<bool> mThrowOnDebugMessage{false};
  std::atomic<bool> mDontCatchExceptions{false};
};

extern template class Singleton<Log>;
}
