/*
 * Puts a logger into the global log for the lifetime of the recorder and keeps level and text of
 * what it receives. Writing and reading lock the same mutex, so other threads may log while a test
 * asks.
 */
#pragma once

#include "auxiliaries/Log.h"

#include <mutex>
#include <vector>

/// Takes all log messages while it exists, so that tests can ask for them and the console stays quiet.
class LogRecorder
{
public:
  LogRecorder()
  {
    const boost::shared_ptr<lirka::aux::LogFilter> all(new lirka::aux::logFilter::All);
    // Keeps the messages from the loggers behind this one, hence its place at the front.
    all->setRemovesMessages(true);
    lirka::aux::Singleton<lirka::aux::Log>::getInstance()->addLoggerAtFront(mLogger, all);
  }
  ~LogRecorder() { lirka::aux::Singleton<lirka::aux::Log>::getInstance()->removeLogger(mLogger); }
  // A copy would share mLogger, and its destructor would remove the logger while the original
  // still records.
  LogRecorder(const LogRecorder&) = delete;

  /// The messages of a level, in their order.
  std::vector<std::string> texts(lirka::aux::LOG_LEVEL level) const
  {
    // The texts are copied under the lock, so the result stays as it is when more messages arrive.
    const std::lock_guard<std::mutex> guard(mLogger->mutex);
    std::vector<std::string> result;
    for (const auto& [itsLevel, text] : mLogger->messages)
      if (itsLevel == level)
        result.push_back(text);
    return result;
  }
  std::vector<std::string> warnings() const { return texts(lirka::aux::LEVEL_WARNING); }
  std::vector<std::string> errors() const { return texts(lirka::aux::LEVEL_ERROR); }

private:
  struct Logger : lirka::aux::LogInterface
  {
    void message(lirka::aux::LOG_LEVEL level, const std::string& text, const std::string&) override
    {
      const std::lock_guard<std::mutex> guard(mutex);
      messages.emplace_back(level, text);
    }
    std::mutex mutex;
    std::vector<std::pair<lirka::aux::LOG_LEVEL, std::string>> messages;
  };

  boost::shared_ptr<Logger> mLogger{new Logger};
};
