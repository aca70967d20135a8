/*
 * Checks how quantities with units are turned into text and back. Texts go through parseQuantity
 * directly, while values are written by a parameter into a configuration node and read from there
 * as a string. The round trips demand exact equality, so the written text must carry enough digits
 * to restore each double.
 */
#include "auxiliaries/UnitParameterTemplate.h"

#include "auxiliaries/Exceptions.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace lirka;

namespace
{
// Calling from_value through the current value spares the template from naming the quantity type
// of P. The "1" merely supplies some default.
template<class P> std::string written(double value)
{
  const boost::intrusive_ptr<P> parameter(new P(nullptr, "step size", P::parseQuantity("1")));
  parameter->setValue(parameter->getValue().from_value(value));
  ConfigurationNode root;
  parameter->writeToNode(root);
  return root.get<std::string>("step size");
}

// Catches only the given type; another exception leaves the helper and fails the calling test. The
// message is compared in full.
template<class Exception> void expectRefusal(const std::string& text, const std::string& message)
{
  try
  {
    TimeParameter::parseQuantity(text);
    FAIL() << "read \"" << text << "\"";
  }
  catch (const Exception& error)
  {
    EXPECT_EQ(message, error.getMessage());
  }
}
}

TEST(UnitParameter, readsTimesInEveryUnit)
{
  // A number without a unit counts as milliseconds, so "20" gives 0.02 s. Blanks around number and
  // unit are optional, and reading stops at a second decimal point: "1.2.3 s" gives 1.2.
  const std::pair<const char*, double> readings[] = {
    {"0.5 s", 0.5},    {"0.5s", 0.5},    {" 0.5 \t s ", 0.5}, {"500 ms", 0.5},      {"2 min", 120},
    {"1 hours", 3600}, {"20", 0.02},     {"-20", -0.02},      {"1.5e2 ms", 0.15},   {"5 s^2", 5},
    {"1e+06 s", 1e6},  {"1.2.3 s", 1.2}, {"inf s", INFINITY}, {"-inf s", -INFINITY}};
  for (const auto& [text, seconds] : readings)
    EXPECT_DOUBLE_EQ(seconds, TimeParameter::parseQuantity(text).value()) << text;
}

TEST(UnitParameter, tellsWhatItCannotRead)
{
  // A leading plus sign is refused, although one inside an exponent, as in "1e+06 s", is read.
  for (const std::string text : {"", " ", "s", "ms 5", "+5 s"})
    expectRefusal<InvalidValueException>(text, "Could not extract unit or value from string \"" + text + "\".");
  expectRefusal<ConversionFailedException>("e S", "Could not convert the string \"e\" to the requested type.");
  // The two blanks inside the suffix appear as one in the message.
  expectRefusal<UnknownUnitSuffixException>("5 m  s", "Could not find unit for suffix \"m s\".");
  expectRefusal<UnknownUnitSuffixException>("5 S", "Could not find unit for suffix \"S\".");
  expectRefusal<FailedAssertionException>("5 s^2^3", "Assertion failed: split.size() <= 2");
  // An alias must be new, and the unit it stands for must already be known.
  EXPECT_THROW(TimeParameter::addUnitAlias("second", "seconds"), DuplicateNameException);
  EXPECT_THROW(TimeParameter::addUnitAlias("day", "days"), UnknownNameException);
}

TEST(UnitParameter, writesTextsThatItReads)
{
  EXPECT_EQ("0.02 s", written<TimeParameter>(0.02));
  EXPECT_EQ("1e+06 s", written<TimeParameter>(1e6));
  EXPECT_EQ("2 m s^-1", written<VelocityParameter>(2));
  // Values such as 1.0 / 60 have no short decimal form, so rounding to few digits would break the
  // equality.
  for (const double value : {1e-5, 1e6, 3.0, 10800.025, 1.0 / 60})
  {
    EXPECT_EQ(value, TimeParameter::parseQuantity(written<TimeParameter>(value)).value());
    EXPECT_EQ(value, LengthParameter::parseQuantity(written<LengthParameter>(value)).value());
    EXPECT_EQ(value, VelocityParameter::parseQuantity(written<VelocityParameter>(value)).value());
    EXPECT_EQ(value, AccelerationParameter::parseQuantity(written<AccelerationParameter>(value)).value());
    EXPECT_EQ(value, PlaneAngleParameter::parseQuantity(written<PlaneAngleParameter>(value)).value());
    EXPECT_EQ(value, AngularVelocityParameter::parseQuantity(written<AngularVelocityParameter>(value)).value());
    EXPECT_EQ(value, FrequencyParameter::parseQuantity(written<FrequencyParameter>(value)).value());
  }
  // NaN differs from itself, so equality cannot be used here.
  EXPECT_TRUE(std::isnan(TimeParameter::parseQuantity(written<TimeParameter>(NAN)).value()));
}
