/*
 * Checks stack traces of the current function and of a signal context, their text form, and the
 * file for crash reports. Expectations allow for missing debug information where file and line are
 * concerned.
 */
#include "auxiliaries/StackTrace.h"

#include <csignal>
#include <fstream>
#include <gtest/gtest.h>
#include <regex>
#include <unistd.h>

using namespace lirka::aux;

namespace
{
std::string textOf(const StackTrace& trace) { return (std::ostringstream() << trace).str(); }

void reportFault(int, siginfo_t*, void* context)
{
  // If making the trace hangs inside the handler, the alarm ends the process after a minute.
  alarm(60);
  std::cerr << StackTrace(static_cast<const ucontext_t*>(context)) << std::flush;
  // Leaves without running exit handlers, which could fail after a fault. The code 3 shows that
  // this handler was reached.
  _exit(3);
}

// Local names are known to the debug information only.
[[gnu::noinline, gnu::no_sanitize("undefined")]] void fail(volatile int* nowhere) { *nowhere = 1; }

// Returns the size of the deepest trace plus the depth. Adding 1 after the call also keeps it from
// being a tail call, which could drop frames.
[[gnu::noinline]] size_t recurse(int depth) { return depth == 0 ? StackTrace().size() : recurse(depth - 1) + 1; }
}

TEST(StackTrace, namesFunctionsAndLines)
{
  const StackTrace trace;
  // Has to stay directly below the trace, whose line it computes.
  const int line = __LINE__ - 1;
  ASSERT_LT(2u, trace.size());
  EXPECT_EQ("lirka::aux::StackTrace::StackTrace()", trace.at(0).symbol());
  EXPECT_NE(std::string::npos, trace.at(1).symbol().find("namesFunctionsAndLines")) << trace;
  const std::string place = __FILE__ ": Line " + std::to_string(line);
  EXPECT_TRUE(trace.at(1).file().empty() || std::regex_search(trace.at(1).file(), std::regex(place + "$"))) << trace;
  EXPECT_THROW(trace.at(trace.size()), std::out_of_range);

  const std::string head = "\nBacktrace contains " + std::to_string(trace.size()) + " items:\n  [0] ";
  EXPECT_NE(std::string::npos, textOf(trace).find(head));
}

// At depth 1000 there are 1001 frames of the function itself, so the sum is at least 2001; a trace
// cut at 100 frames would give 1100.
TEST(StackTrace, hasNoLimit) { EXPECT_LT(2000u, recurse(1000)); }

TEST(StackTraceDeathTest, ofAFaultBeginsWhereItHappened)
{
  testing::FLAGS_gtest_death_test_style = "threadsafe";
  EXPECT_EXIT(
    {
      struct sigaction action = {};
      action.sa_sigaction = reportFault;
      action.sa_flags = SA_SIGINFO;
      sigaction(SIGSEGV, &action, nullptr);
      fail(nullptr);
    },
    testing::ExitedWithCode(3), "items:\n  \\[0\\] .*fail\\(int volatile\\*\\)");
}

TEST(StackEntry, printsWhatItKnows)
{
  StackEntry entry;
  entry.setAddress("0x12");
  entry.setSymbolOffset("5");
  // The offset means nothing without a symbol and is left out.
  EXPECT_EQ(": 0x12", (std::ostringstream() << entry).str());
  entry.setFile("a.cpp: Line 3");
  entry.setSymbol("f()");
  EXPECT_EQ("a.cpp: Line 3 (f() + 5): 0x12", (std::ostringstream() << entry).str());
}

TEST(CrashFile, isNamedAfterTheTime)
{
  std::ofstream stream;
  std::string name;
  openCrashFile(stream, name);
  stream << "x" << std::endl;
  const std::regex expected(std::string(getenv("HOME")) + "/\\.lirka/crashes/lirka\\.\\d{8}T\\d{6}\\.stacktrace");
  EXPECT_TRUE(std::regex_match(name, expected)) << name;
  // The stream is still open, but endl has flushed the text to the file.
  EXPECT_EQ('x', std::ifstream(name).get());
}
