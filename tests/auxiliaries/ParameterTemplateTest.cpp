/*
 * Drives typed parameters through text and back, and counts what they announce on the way. Text
 * enters through readFromNode and leaves through writeToNode or writeToNodeXML, while setValue,
 * makeDefault and copyValueFrom change values directly. LogRecorder supplies the warnings and
 * ParameterSignals the number of signals, which grows over a test, so the expected counts depend
 * on the order of the calls.
 */
#include "auxiliaries/ParameterTemplate.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/NumericParameter.h"
#include "tests/LogRecorder.h"
#include "tests/ParameterSignals.h"

#include <boost/property_tree/ptree.hpp>
#include <cmath>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
constexpr double INFINITE = std::numeric_limits<double>::infinity();

template<class P, class... Arguments> boost::intrusive_ptr<P> make(const Arguments&... arguments)
{
  // The parameters have no owner, so the returned pointer is what keeps them alive. The space in
  // the name matters to the writing test, where the XML form uses the key "StepSize".
  return new P(nullptr, "step size", arguments...);
}

template<class P, class T> struct Reading
{
  const char* text;
  T value;
};

/// Reads each text, and expects the default and a warning where the text is no value.
template<class P, class T>
void expectReadings(const T& defaultValue, const std::vector<Reading<P, T>>& good, const std::vector<std::string>& bad)
{
  const auto parameter = make<P>(defaultValue);
  for (const auto& [text, value] : good)
  {
    const LogRecorder log;
    parameter->readFromNode(ConfigurationNode(text));
    EXPECT_EQ(value, parameter->getValue()) << "from \"" << text << "\"";
    EXPECT_TRUE(log.warnings().empty());
  }
  for (const std::string& text : bad)
  {
    const LogRecorder log;
    // Moves the value away from the default first. Otherwise a parameter that ignored the bad text
    // would pass as one that fell back to its default.
    parameter->setValue(good.front().value);
    parameter->readFromNode(ConfigurationNode(text));
    EXPECT_EQ(defaultValue, parameter->getValue()) << "from \"" << text << "\"";
    ASSERT_EQ(1u, log.warnings().size());
    EXPECT_NE(std::string::npos, log.warnings()[0].find("\"" + text + "\"")) << log.warnings()[0];
  }
}
}

TEST(ParameterTemplate, readsWhatIsAValueAndTakesTheDefaultForTheRest)
{
  // Spaces around a value are accepted, but capitals and numbers other than 0 and 1 are not.
  expectReadings<BoolParameter, bool>(true, {{"false", false}, {" 0 ", false}, {"true", true}, {"1", true}},
                                      {"FALSE", "no", "2", "0x", ""});
  expectReadings<DoubleParameter, double>(
    1, {{" 7 ", 7}, {"1e3", 1000}, {"inf", INFINITE}, {"-inf", -INFINITE}, {"+5", 5}}, {"abc", "1.5x", "1,5", ""});
  // 4294967295 is the greatest 32-bit unsigned number. One more must be refused rather than wrap
  // to 0, and "-1" must not wrap to the greatest value.
  expectReadings<UIntParameter, unsigned int>(1, {{"4294967295", 4294967295u}, {"0", 0}},
                                              {"-1", "1.5", "4294967296", ""});
  expectReadings<IntParameter, int>(1, {{"-5", -5}}, {"2147483648", "five"});
}

TEST(ParameterTemplate, writesValuesThatComeBackUnchanged)
{
  const auto number = make<DoubleParameter>(1.0);
  const auto read = make<DoubleParameter>(1.0);
  for (const double value : {0.1, 1 / 3.0, 1e-300, NumericLimits<double>::highest(), std::nan("")})
  {
    ConfigurationNode root;
    number->setValue(value);
    number->writeToNode(root);
    // Writing a second time has to replace the first entry, as the size of 1 below shows, not add
    // another of the same name.
    number->writeToNode(root);
    ASSERT_EQ(1u, root.size());
    read->readFromNode(root.get_child("step size"));
    // NaN is unequal even to itself, so it needs a test of its own.
    EXPECT_TRUE(read->getValue() == value || (std::isnan(value) && std::isnan(read->getValue()))) << value;
  }
  ConfigurationNode root;
  make<DoubleParameter>(0.1)->writeToNodeXML(root);
  // It takes up to 17 significant digits to bring a double back exactly, which is why 0.1 is not
  // written in its short form.
  EXPECT_EQ("0.10000000000000001", root.get<std::string>("StepSize"));
  make<BoolParameter>(true)->writeToNode(root);
  EXPECT_EQ("true", root.get<std::string>("step size"));
  make<StringParameter>(std::string("  a\n "))->writeToNode(root);
  EXPECT_EQ("  a\n ", root.get<std::string>("step size"));
}

TEST(ParameterTemplate, announcesOnlyRealChanges)
{
  const auto parameter = make<StringParameter>(std::string("a"));
  ParameterSignals signals(parameter);
  // The validator also refuses "a", the default and present value. That shows that setting a value
  // already held does not reach it.
  parameter->setValidator([](const std::string& value) {
    if (value == "bad" || value == "a")
      LIRKA_THROW(ValidationFailedException, value);
  });
  parameter->setValue("a", true); // already held, so nobody is asked
  EXPECT_THROW(parameter->setValue("bad"), ValidationFailedException);
  EXPECT_FALSE(parameter->isChanged());
  parameter->setValue("b", true);
  EXPECT_EQ("b", parameter->getValue());
  EXPECT_EQ(1, signals.values);
  parameter->setValidator({});
  // Reading from a node leaves the signal count at 1, while makeDefault afterwards raises it to 2.
  parameter->readFromNode(ConfigurationNode("c"));
  EXPECT_EQ(1, signals.values);
  parameter->makeDefault();
  EXPECT_EQ("a", parameter->getValue());
  EXPECT_EQ(2, signals.values);
}

TEST(ParameterTemplate, copiesOnlyFromItsOwnKind)
{
  const auto limited = make<DoubleParameter>(0.0, 0.0, 1.0);
  // Copying obeys the limits of the receiver: 5 becomes 1.
  limited->copyValueFrom(make<DoubleParameter>(5.0));
  EXPECT_EQ(1, limited->getValue());
  // An unsigned number would fit into a double, but the kind of parameter decides, and canCopyFrom
  // and copyValueFrom have to agree on it.
  const auto whole = make<UIntParameter>(5u);
  EXPECT_FALSE(limited->canCopyFrom(whole));
  EXPECT_THROW(limited->copyValueFrom(whole), UnhandledTypeException);
}

TEST(NumericParameter, forcesOnlySetValuesIntoItsLimits)
{
  const auto parameter = make<DoubleParameter>(5.0, 0.0, 1.0);
  // The default of 5 lies outside 0 to 1 and is kept, as is the 7 that is read next. Only setValue
  // and makeDefault bring values into the limits.
  EXPECT_EQ(5, parameter->getValue());
  parameter->readFromNode(ConfigurationNode("7"));
  EXPECT_EQ(7, parameter->getValue());
  ParameterSignals signals(parameter);
  parameter->setValue(1.5);
  EXPECT_EQ(1, parameter->getValue());
  // 2 is cut to 1, which is the value already held, so no signal follows.
  parameter->setValue(2);
  EXPECT_EQ(1, signals.values);
  parameter->setValue(-3);
  EXPECT_EQ(0, parameter->getValue());
  parameter->makeDefault();
  EXPECT_EQ(1, parameter->getValue());
  parameter->setUpperLimit(3);
  EXPECT_EQ(1, signals.properties);
  parameter->setValue(2);
  EXPECT_EQ(2, parameter->getValue());
  parameter->setValue(std::nan(""));
  parameter->setValue(std::nan(""));
  // The six are 7 to 1, 1 to 0, 0 to 1, 1 to 2, and both NaN calls, since NaN never equals the
  // value held before.
  EXPECT_EQ(6, signals.values);
}
