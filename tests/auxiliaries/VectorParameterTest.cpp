/*
 * Checks parameters that hold lists or sets: resizing, defaults, limits, flags for single entries,
 * copying, and storage in configuration nodes. Most tests apply a chain of changes to one
 * parameter, so each expectation depends on the lines before it. ParameterSignals counts value and
 * property notifications separately, and the counts add up over a test. The parameters are
 * reference counted and held by intrusive pointers.
 */
#include "auxiliaries/VectorParameter.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/SetParameter.h"
#include "tests/ParameterSignals.h"

#include <boost/property_tree/ptree.hpp>
#include <cmath>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
using Doubles = std::vector<double>;
using UInts = std::vector<unsigned int>;
using DoublesPtr = boost::intrusive_ptr<DoubleVectorParameter>;

// A property tree represents a list as children with empty keys, the form in which the parameters
// write and read their entries.
ConfigurationNode listOf(const std::vector<const char*>& texts)
{
  ConfigurationNode list;
  for (const char* text : texts)
    list.push_back({"", ConfigurationNode(text)});
  return list;
}
}

TEST(VectorParameter, bringsBackWhatResizingCutOff)
{
  const DoublesPtr parameter(new DoubleVectorParameter(nullptr, "sizes", Doubles{1, 2, 3}));
  ParameterSignals signals(parameter);
  // Shrinking hides entries instead of forgetting them. Growing from 1 back to 3 therefore yields
  // 2 and 3 again, not the fill value 0, and only the fourth entry, which never existed, receives
  // the 7.
  parameter->resize(1, 0);
  EXPECT_EQ(Doubles({1}), parameter->getValue());
  parameter->resize(3, 0);
  EXPECT_EQ(Doubles({1, 2, 3}), parameter->getValue());
  parameter->resize(4, 7);
  EXPECT_EQ(Doubles({1, 2, 3, 7}), parameter->getValue());
  // Each of the three resizes counts as a change of properties, none as a change of values.
  EXPECT_EQ(3, signals.properties);
  EXPECT_EQ(0, signals.values);
  parameter->setValue(0, 8);
  // With the last argument true the resize also renews the default. That default covers the hidden
  // entries as well: makeDefault() brings back all four with the new 8, not just the two left
  // visible.
  parameter->resize(2, 0, true);
  parameter->makeDefault();
  EXPECT_EQ(Doubles({8, 2, 3, 7}), parameter->getValue());
}

TEST(VectorParameter, takesItsDefaultFromASizeOrAList)
{
  // The default is described by a size and a value, here twice 0.5, so setDefaultSize() can
  // lengthen it without a list.
  const DoublesPtr sized(new DoubleVectorParameter(nullptr, "sizes", 2, 0.5));
  sized->setValue(Doubles{1, 2, 3});
  sized->makeDefault();
  EXPECT_EQ(Doubles({0.5, 0.5}), sized->getValue());
  sized->setDefaultSize(3);
  sized->makeDefault();
  EXPECT_EQ(Doubles({0.5, 0.5, 0.5}), sized->getValue());

  sized->setValue(Doubles{1, 2, 3});
  // Even after shrinking to nothing the old entries return, and only the fourth is filled with the
  // default value.
  sized->resizeWithDefault(0);
  sized->resizeWithDefault(4);
  EXPECT_EQ(Doubles({1, 2, 3, 0.5}), sized->getValue());

  const DoublesPtr listed(new DoubleVectorParameter(nullptr, "sigmas", Doubles{3, 4}));
  // For a default given as a list, the first entry serves as the default value. Setting a default
  // size then replaces the list {3, 4} by repetitions of that 3.
  EXPECT_EQ(3, listed->getDefaultValue());
  listed->setDefaultSize(3);
  listed->makeDefault();
  EXPECT_EQ(Doubles({3, 3, 3}), listed->getValue());
  EXPECT_THROW(DoublesPtr(new DoubleVectorParameter)->getDefaultValue(), NoDefaultException);
}

TEST(VectorParameter, forcesOnlySingleEntriesIntoTheLimits)
{
  const boost::intrusive_ptr<UIntVectorParameter> parameter(
    new UIntVectorParameter(nullptr, "sizes", UInts{1, 2, 3}, 1, 5));
  ParameterSignals signals(parameter);
  // The limits are 1 and 5, so the forced 9 becomes 5.
  parameter->setValue(0, 9, true);
  EXPECT_EQ(UInts({5, 2, 3}), parameter->getValue());
  // Without force the 7 lies outside the limits and causes no value signal. Neither does assigning
  // the list the parameter already has, so the count stays at 1.
  parameter->setValue(0, 7);
  parameter->setValue(parameter->getValue(), true);
  EXPECT_EQ(1, signals.values);
  // Whole lists are not forced into the limits, even with the flag set. The shorter list also
  // changes the size, hence the one property signal.
  parameter->setValue(UInts{9, 9}, true);
  EXPECT_EQ(UInts({9, 9}), parameter->getValue());
  EXPECT_EQ(2, signals.values);
  EXPECT_EQ(1, signals.properties);
  EXPECT_THROW(parameter->setValue(2, 1), FailedAssertionException);
}

TEST(VectorParameter, writesAndReadsLists)
{
  const DoublesPtr parameter(new DoubleVectorParameter(nullptr, "step sizes", Doubles{0.1, 2, INFINITY}));
  ConfigurationNode root;
  parameter->writeToNode(root);
  // Seventeen significant digits restore any double exactly, which is why 0.1 is written in this
  // long form.
  EXPECT_EQ(listOf({"0.10000000000000001", "2", "inf"}), root.get_child("step sizes"));
  parameter->makeDefault();
  parameter->readFromNode(root.get_child("step sizes"));
  EXPECT_EQ(Doubles({0.1, 2, INFINITY}), parameter->getValue());
  parameter->writeToNodeXML(root);
  // In XML the blank in the name has to go, and each entry becomes an element named after the
  // list.
  EXPECT_EQ(3u, root.get_child("StepSizes").count("StepSizesElem"));

  parameter->setValue(Doubles{7});
  // A node with text but no children is not a list, and reading it leaves the parameter at its
  // default instead of at {7} or {5}.
  parameter->readFromNode(ConfigurationNode("5"));
  EXPECT_EQ(Doubles({0.1, 2, INFINITY}), parameter->getValue());
  try
  {
    parameter->readFromNode(listOf({"1", "x"}));
    FAIL() << "read a text that is no number";
  }
  catch (const InvalidValueException& error)
  {
    EXPECT_EQ(0u, error.getMessage().find("Failed to read vector entry from string \"x\".")) << error.getMessage();
  }
  // Reading is not undone on failure: the entry before the unreadable one has already been taken
  // over.
  EXPECT_EQ(Doubles({1}), parameter->getValue());
}

TEST(VectorParameter, keepsAFlagForEachEntry)
{
  const DoublesPtr parameter(new DoubleVectorParameter(nullptr, "sizes", Doubles{1, 2, 1, 3}));
  ParameterSignals signals(parameter);
  parameter->setSingleValueConst(3);
  // Flags move with their entries. Removing both ones from {1, 2, 1, 3} leaves {2, 3}, so the flag
  // set at index 3 is now at 1, and after the next removal at 0.
  parameter->eraseAll(1);
  EXPECT_EQ(2, signals.values);
  EXPECT_TRUE(parameter->isSingleValueConst(1));
  parameter->eraseAt(0);
  EXPECT_TRUE(parameter->isSingleValueConst(0));
  parameter->pushBack(4);
  parameter->swap(0, 1);
  EXPECT_EQ(Doubles({4, 3}), parameter->getValue());
  parameter->resetSingleValueConst();
  EXPECT_FALSE(parameter->isSingleValueConst(0));
  // Pairs hold an index and a value. Entry 0 becomes 5 and is flagged constant, while index 7 lies
  // beyond the end and is skipped without an error.
  parameter->follow({{0, 5}, {7, 6}});
  EXPECT_EQ(Doubles({5, 3}), parameter->getValue());
  EXPECT_TRUE(parameter->isSingleValueConst(0));
  EXPECT_FALSE(parameter->isSingleValueConst(1));
  // Making the whole parameter constant makes each entry count as constant, whatever its own flag.
  parameter->setConstant(true);
  EXPECT_TRUE(parameter->isSingleValueConst(1));
  EXPECT_THROW(parameter->isSingleValueConst(2), FailedAssertionException);
  EXPECT_THROW(parameter->swap(0, 2), FailedAssertionException);
}

TEST(VectorParameter, copiesFromListsOfTheSameType)
{
  const boost::intrusive_ptr<VectorParameter<double>> plain(new VectorParameter<double>(nullptr, "a", Doubles{7}));
  // The limits are 0 and 1, yet the copied 7 arrives unchanged. What matters for copying is the
  // entry type, so a list of unsigned integers is refused.
  const DoublesPtr limited(new DoubleVectorParameter(nullptr, "b", 1, 0, 0, 1));
  limited->copyValueFrom(plain);
  EXPECT_EQ(Doubles({7}), limited->getValue());
  EXPECT_THROW(limited->copyValueFrom(new UIntVectorParameter), UnhandledTypeException);
}

TEST(SetParameter, comesBackSorted)
{
  const boost::intrusive_ptr<SetParameter<std::string>> parameter(
    new SetParameter<std::string>(nullptr, "names", {"b", "a"}));
  ConfigurationNode root;
  parameter->writeToNode(root);
  EXPECT_EQ(listOf({"a", "b"}), root.get_child("names"));
  // The repeated "d" is dropped, since the value is a std::set.
  parameter->readFromNode(listOf({"d", "c", "d"}));
  EXPECT_EQ(std::set<std::string>({"c", "d"}), parameter->getValue());
  parameter->makeDefault();
  // Both names of the default are back, each counted once.
  EXPECT_EQ(2u, parameter->getValue().count("a") + parameter->getValue().count("b"));
}
