#pragma once

#include <functional>
#include <string>

namespace lirka::test
{
/// Reports how long all repetitions take together, in whole milliseconds.
void test_time(std::string name, std::function<void()> function, unsigned int repetitions);
/// Prints a duration in the form in which dashboards find it among a test's output. The name is written as it is.
void write_measurement(const std::string& name, double seconds);
}
