/*
 * Runs a function repeatedly against a steady clock and prints the total time as one tagged line
 * on the standard output.
 */
#include "testingUtilities/timeMeasurement.h"

#include <chrono>
#include <iostream>
#include <sstream>

namespace lirka::test
{
void test_time(std::string name, std::function<void()> function, unsigned int repetitions)
{
  // Three repetitions of "sort" appear as "3x sort"; 0 or 1 leave the name alone.
  if (repetitions > 1)
    name = std::to_string(repetitions) + "x " + name;
  const auto begin = std::chrono::steady_clock::now();
  for (unsigned int i = 0; i < repetitions; ++i)
    function();
  const auto duration = std::chrono::steady_clock::now() - begin;
  // The cast cuts off fractions of a millisecond before the division: 1234.9 ms become 1.234.
  write_measurement(name, std::chrono::duration_cast<std::chrono::milliseconds>(duration).count() / 1000.0);
}

void write_measurement(const std::string& name, double seconds)
{
  std::ostringstream line; // Whatever format somebody gave the standard output does not reach the number.
  line << "<DartMeasurement name=\"" << name << " (seconds)\" type=\"numeric/double\">" << seconds
       << "</DartMeasurement>";
  std::cout << line.str() << std::endl;
}
}
