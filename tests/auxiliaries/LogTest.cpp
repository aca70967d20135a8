/*
 * Tests how a log passes messages to its loggers, and writes to the console what none of them
 * takes. Each logger comes with a filter that chooses its messages and can also remove them, so
 * that later loggers do not get them. The log is a singleton and outlives a test, so the fixture
 * clears its loggers at the end of each one.
 */
#include "auxiliaries/Log.h"

#include "auxiliaries/ConsoleLog.h"

#include <boost/smart_ptr/make_shared.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class Recorder : public LogInterface
{
public:
  void message(LOG_LEVEL level, const std::string& message, const std::string& title) override
  {
    // Stored before the nested call, so the outer message comes first in the record.
    lines.push_back(std::to_string(level) + title + ":" + message);
    // The inner message has another text, which ends the recursion after one step.
    if (message == "log again")
      Singleton<Log>::getInstance()->warning("from the logger", "");
  }
  std::vector<std::string> lines;
};

class LogTest : public ::testing::Test
{
protected:
  ~LogTest() override { log->clearLoggers(); }

  /// What the action writes to the console: standard output, "|", standard error.
  static std::string console(const std::function<void()>& action)
  {
    testing::internal::CaptureStdout();
    testing::internal::CaptureStderr();
    action();
    const std::string output = testing::internal::GetCapturedStdout();
    return output + "|" + testing::internal::GetCapturedStderr();
  }

  boost::shared_ptr<Log> log = Singleton<Log>::getInstance();
  boost::shared_ptr<Recorder> first = boost::make_shared<Recorder>(), second = boost::make_shared<Recorder>();
  boost::shared_ptr<LogFilter> all = boost::make_shared<logFilter::All>();
  boost::shared_ptr<LogFilter> warnings = boost::make_shared<logFilter::Type>(LEVEL_WARNING);
};
}

TEST_F(LogTest, writesToTheConsoleWhatNobodyTakes)
{
  // Errors alone go to standard error, after the bar. The last level has no name and is shown as
  // "?".
  const std::vector<std::pair<int, std::string>> cases = {{0, "system info> [Field] x\n|"},
                                                          {1, "message> [Field] x\n|"},
                                                          {2, "warning> [Field] x\n|"},
                                                          {3, "|error> [Field] x\n"},
                                                          {4, "debug> [Field] x\n|"},
                                                          {5, "memdebug> [Field] x\n|"},
                                                          {7, "?> [Field] x\n|"}};
  // The level is copied under its own name, because a C++17 lambda cannot capture a structured
  // binding directly.
  for (const auto& [level, expected] : cases)
    EXPECT_EQ(expected, console([&, level = level] { log->log(static_cast<LOG_LEVEL>(level), "x", "", "Field"); }));
  EXPECT_EQ("|error> x\n", console([&] { log->error("x", ""); }));
  // A debug message sent this way writes nothing, although log() with level 4 does.
  EXPECT_EQ("|", console([&] { log->debugMessage("x", ""); }));
  // A stream in this state drops its output until the state is cleared, and the message must
  // appear all the same.
  std::cout.setstate(std::ios::badbit); // as after a full disk
  EXPECT_EQ("message> x\n|", console([&] { log->message("x", ""); }));

  log->addLogger(first, warnings);
  // The warning goes to the logger alone. The message does not pass the filter and falls back to
  // the console.
  EXPECT_EQ("message> x\n|", console([&] {
              log->message("x", "");
              log->warning("x", "");
            }));
  EXPECT_EQ(std::vector<std::string>{"2:x"}, first->lines);
}

TEST_F(LogTest, asksTheLoggersInOrderUntilAFilterRemovesTheMessage)
{
  log->addLogger(second, all);
  // Added later but asked first.
  log->addLoggerAtFront(first, warnings);
  log->warning("a", "");
  // From here on a warning ends at the first logger, so "b" does not reach the second. "c" is no
  // warning and still does.
  warnings->setRemovesMessages(true);
  log->warning("b", "");
  log->message("c", "");
  EXPECT_EQ((std::vector<std::string>{"2:a", "2:b"}), first->lines);
  EXPECT_EQ((std::vector<std::string>{"2:a", "1:c"}), second->lines);

  // The logger is now registered twice, and one removal must drop both entries. "d" then finds no
  // taker, since the remaining filter wants warnings only.
  log->addLogger(second, all);
  log->removeLogger(second);
  EXPECT_EQ("message> d\n|", console([&] { log->message("d", ""); }));
}

TEST_F(LogTest, aLoggerMayLog)
{
  log->addLogger(first, all);
  log->message("log again", "");
  EXPECT_EQ((std::vector<std::string>{"1:log again", "2:from the logger"}), first->lines);
}
