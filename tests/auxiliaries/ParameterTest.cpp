/*
 * Follows single parameters through renaming, changes of owner and changes of flags. Names are
 * looked up through the owner, so after each step the tests ask both sides: the parameter for its
 * name or owner, and the owner for what it finds under a name. The owner holds a reference of its
 * own to its parameters, which lets a test create one with new and keep no pointer that counts.
 */
#include "auxiliaries/Parameter.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/NamedConfigurable.h"
#include "tests/ParameterSignals.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
using StringPtr = boost::intrusive_ptr<StringParameter>;

class ParameterTest : public testing::Test
{
protected:
  const boost::shared_ptr<Configurable> owner{new Configurable};
  const StringPtr gain{new StringParameter(owner.get(), "gain", "")};
  const StringPtr offset{new StringParameter(owner.get(), "offset", "")};
};
}

TEST_F(ParameterTest, refusesNamesThatTheOwnerDoesNotAllow)
{
  EXPECT_THROW(gain->setName("offset"), DuplicateNameException);
  // A dot separates the levels of a path in a property tree, so a name with a dot would be looked
  // up as two levels.
  EXPECT_THROW(gain->setName("step.size"), InvalidNameException);
  EXPECT_EQ("gain", gain->getName());
  EXPECT_EQ(gain, owner->getParameter("gain"));
  EXPECT_EQ(offset, owner->getParameter("offset"));
  // The constructor registers the parameter with its owner and passes on the refusal. The owner
  // still has two parameters afterwards.
  EXPECT_THROW(new StringParameter(owner.get(), "gain", ""), DuplicateNameException);
  EXPECT_THROW(new StringParameter(owner.get(), "a.b", ""), InvalidNameException);
  EXPECT_EQ(2u, owner->getParameters().size());
}

TEST_F(ParameterTest, isFoundUnderItsNewName)
{
  std::string renaming;
  gain->connectToNameChangedSignal(
    [&](const std::string& old, const std::string& now) { renaming += old + ">" + now; });
  gain->setName("factor");
  // Renaming to the present name is announced too, which gives the second half of the expected
  // text.
  gain->setName("factor");
  EXPECT_EQ("gain>factorfactor>factor", renaming);
  EXPECT_EQ(gain, owner->getParameter("factor"));
  EXPECT_THROW(owner->getParameter("gain"), UnknownNameException);
}

TEST_F(ParameterTest, changesItsOwner)
{
  const auto other = boost::make_shared<Configurable>();
  new StringParameter(other.get(), "gain", "");
  // The old owner is left before the new one refuses, so after the exception gain belongs to
  // neither.
  EXPECT_THROW(gain->setOwner(other.get()), DuplicateNameException);
  EXPECT_EQ(nullptr, gain->getOwner());
  EXPECT_THROW(owner->getParameter("gain"), UnknownNameException);

  ParameterPtr added, removed;
  owner->connectToParameterAddedSignal([&](ParameterPtr parameter) { added = parameter; });
  owner->connectToParameterRemovedSignal([&](ParameterPtr parameter) { removed = parameter; });
  gain->setOwner(owner.get());
  EXPECT_EQ(gain, added);
  // A parameter that comes back goes to the end of the list, behind offset, although it was
  // created first.
  EXPECT_EQ(gain, owner->getParameters().back());
  gain->unsetOwner();
  EXPECT_EQ(gain, removed);
}

TEST(Parameter, survivesItsOwnerAndItsRemoval)
{
  auto owner = boost::make_shared<Configurable>();
  auto* onlyHeldByOwner = new StringParameter(owner.get(), "a", "");
  const StringPtr kept(new StringParameter(owner.get(), "b", ""));
  onlyHeldByOwner->unsetOwner(); // must not free it while it works
  // The parameter outlives its owner because kept counts as a holder. Its owner must then read as
  // null, as renaming or unsetting would otherwise reach a destroyed object.
  owner.reset();
  EXPECT_EQ(nullptr, kept->getOwner());
  kept->setName("c");
  kept->unsetOwner();
}

TEST_F(ParameterTest, announcesFlagsAsEditorsExpect)
{
  ParameterSignals signals(gain);
  gain->setConstant(true);
  gain->setConstant(true);
  EXPECT_EQ(1, signals.properties);
  // Unlike setConstant, setHasDefault announces itself even if nothing changes: 1 + 2 makes 3.
  gain->setHasDefault(true);
  gain->setHasDefault(true);
  EXPECT_EQ(3, signals.properties);
  gain->setHidden(true);
  gain->markAdvanced(true);
  gain->setLinked(true);
  gain->emitChangedSignal();
  gain->emitChangedSignal();
  // Hiding, marking as advanced and linking do not count as changes of properties, so the count
  // stays at 3.
  EXPECT_EQ(3, signals.properties);
  EXPECT_EQ(2, signals.values);
  EXPECT_EQ(1, signals.flags);
}

TEST_F(ParameterTest, readsIndicesOfItsChildren)
{
  EXPECT_EQ(12u, gain->childStringToIndex("12"));
  // The whole text has to be a number. Even a trailing space is refused, unlike in the values of
  // numeric parameters.
  for (const char* text : {"x", "", "12 "})
    EXPECT_THROW(gain->childStringToIndex(text), ConversionFailedException) << text;
}

TEST(Parameter, knowsTheOutermostNamedObjectAroundIt)
{
  const auto outside = boost::make_shared<Configurable>();
  const auto group = boost::make_shared<NamedConfigurable>();
  const auto step = boost::make_shared<NamedConfigurable>();
  outside->addConfigurableChild("group", group);
  group->addConfigurableChild("step", step);
  outside->postConstructor();
  const StringPtr parameter(new StringParameter(step.get(), "a", ""));
  // The search goes up from step past group to outside, which has no name of its own as a plain
  // Configurable, so group is the outermost one that counts.
  EXPECT_EQ(group.get(), parameter->getNamedConfigurableOwner());
  parameter->unsetOwner();
  EXPECT_EQ(nullptr, parameter->getNamedConfigurableOwner());
}

#ifndef __SANITIZE_ADDRESS__ // whose checks forbid the call itself
TEST(Parameter, reportsACallThroughANullPointer)
{
  // Volatile applies to the pointer itself. The compiler has to load it at run time and cannot
  // conclude beforehand that it is null.
  const Parameter* volatile none = nullptr;
  EXPECT_THROW(none->getNamedConfigurableOwner(), FailedAssertionException);
}
#endif
