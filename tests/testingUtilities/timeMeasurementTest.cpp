/*
 * Checks the measurement lines printed to standard output by capturing them and comparing the
 * whole text, for given values as well as for timed functions.
 */
#include "testingUtilities/timeMeasurement.h"

#include <gtest/gtest.h>
#include <thread>

using namespace lirka::test;

namespace
{
std::string printedBy(const std::function<void()>& function)
{
  testing::internal::CaptureStdout();
  function();
  return testing::internal::GetCapturedStdout();
}

std::string line(const std::string& name, const std::string& value)
{
  return "<DartMeasurement name=\"" + name + " (seconds)\" type=\"numeric/double\">" + value + "</DartMeasurement>\n";
}
}

TEST(timeMeasurement, isPrintedForDashboards)
{
  // Six significant digits remain: 1234.5678 is cut to 1234.57, and 2000000 turns to 2e+06.
  for (const auto& [seconds, text] :
       {std::pair(0.042, "0.042"), {1234.5678, "1234.57"}, {2000000.0, "2e+06"}, {1.5, "1.5"}})
    EXPECT_EQ(printedBy([value = seconds] { write_measurement("copy", value); }), line("copy", text));
}

TEST(timeMeasurement, takesAllRepetitionsTogether)
{
  int calls = 0;
  const auto fill = [&] {
    ++calls;
    std::this_thread::sleep_for(std::chrono::milliseconds(3));
  };
  // Without repetitions the name gets no prefix, unlike the "10x " below.
  EXPECT_EQ(printedBy([&] { test_time("fill", fill, 0); }), line("fill", "0"));
  EXPECT_EQ(calls, 0);
  const std::string text = printedBy([&] { test_time("fill", fill, 10); });
  EXPECT_EQ(calls, 10);
  const size_t value = text.find('>') + 1;
  const double seconds = std::stod(text.substr(value));
  // The value is the sum, not the mean: 10 calls of at least 3 ms take 0.03 s or more.
  EXPECT_GE(seconds, 0.03);
  EXPECT_LT(seconds, 10);
  // The measured number is put back into the expected line, so that everything around it is
  // compared exactly.
  EXPECT_EQ(text, line("10x fill", text.substr(value, text.find('<', value) - value)));
}

TEST(timeMeasurement, saysNothingWhenTheFunctionFails)
{
  // The empty function throws when called, and the exception leaves test_time() before anything is
  // printed.
  EXPECT_EQ(printedBy([] { EXPECT_THROW(test_time("none", nullptr, 1), std::bad_function_call); }), "");
}
