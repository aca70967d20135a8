/*
 * Checks enumerations defined at run time and the parameter that holds one of their values. A type
 * collects its values in the order of definition and finds them by number, name or display text.
 * The parameter builds on this: it stores names, and moves to another value when its present one
 * is disabled. The test type is made awkward on purpose, with numbers out of order and a display
 * text that occurs twice.
 */
#include "auxiliaries/EnumParameter.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LoopMode.h"
#include "tests/LogRecorder.h"
#include "tests/ParameterSignals.h"

#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
class Mode : public EnumType<Mode>
{
public:
  enum
  {
    // The numbers do not follow the order of definition, so the tests can tell which of the two
    // decides what comes next.
    Slow = 7,
    Fast = 1,
    Still = 2
  };
  static std::string prefix() { return "Mode::"; }
  // Shows three forms of definition. Without a display text the name serves as one, so "Fast" is
  // the display text of both Fast and Still, and looking it up is ambiguous.
  static void construct(EnumBase& table)
  {
    table.def(Enum(Slow, "Slow", "slowly"));
    table.def(Enum(Fast, "Fast"));
    table.def(Enum(Still, "Still", "Fast", "Nothing moves."));
  }
};

using ModePtr = boost::intrusive_ptr<EnumParameter>;
ModePtr makeMode() { return new EnumParameter(nullptr, "loop mode", Mode::typePtr(), Mode::Slow); }
}

TEST(Enum, findsValuesOrGivesTheUndefinedOne)
{
  const EnumBase& type = Mode::type();
  ASSERT_EQ(3u, type.list().size());
  EXPECT_EQ("Slow", type.list().front().name());
  EXPECT_EQ("slowly", type.get(Mode::Slow).prettyString());
  EXPECT_EQ("Fast", type.get("Fast").prettyString());
  // The plus turns the unnamed enumerator into a plain int, which can be compared with the value
  // found.
  EXPECT_EQ(+Mode::Slow, type.getFromPrettyString("slowly"));
  EXPECT_THROW(type.getFromPrettyString("Fast"), DuplicateNameException);
  // An unknown number, a name in the wrong case and an unknown display text all give the undefined
  // value, named with the prefix of the type, instead of an exception.
  for (const Enum& unknown : {type.get(5), type.get("fast"), type.getFromPrettyString("x")})
    EXPECT_EQ("Mode::UNDEFINED", unknown.name());
}

TEST(Enum, refusesValuesTwice)
{
  EnumBase type("T::");
  type.def(Enum(1, "One"));
  EXPECT_THROW(type.def(Enum(1, "Two")), DuplicateIdException);
  // The number and the name of the undefined value are taken from the start, although list() does
  // not show it.
  EXPECT_THROW(type.def(Enum(Enum::UNDEFINED, "Two")), DuplicateIdException);
  EXPECT_THROW(type.def(Enum(2, "One")), DuplicateNameException);
  EXPECT_THROW(type.def(Enum(2, "T::UNDEFINED")), DuplicateNameException);
  EXPECT_EQ(1u, type.list().size());
  EXPECT_EQ(+Enum::UNDEFINED, type.get(2).id());
}

TEST(EnumParameter, isStoredByName)
{
  const ModePtr mode = makeMode();
  mode->setValue("Still", true);
  ConfigurationNode root;
  mode->writeToNode(root);
  // The XML form makes its key from the parameter name by joining the capitalised words, so both
  // entries fit into one node.
  mode->writeToNodeXML(root);
  EXPECT_EQ("Still", root.get<std::string>("loop mode"));
  EXPECT_EQ("Still", root.get<std::string>("LoopMode"));

  const LogRecorder log;
  mode->readFromNode(ConfigurationNode("Fast"));
  EXPECT_EQ(+Mode::Fast, mode->getValue());
  EXPECT_TRUE(log.warnings().empty());
  // An unknown name is not an error: the parameter becomes undefined, and the warning lists the
  // names in the order of definition.
  mode->readFromNode(ConfigurationNode("Quick"));
  EXPECT_EQ("Mode::UNDEFINED", mode->getValue().name());
  EXPECT_EQ(std::vector<std::string>{"Error while reading parameter 'loop mode': \"Quick\" is none of Slow, Fast, "
                                     "Still. Reading it as \"Mode::UNDEFINED\"."},
            log.warnings());
  // With the undefined value disabled, the same text can no longer lead to it. The parameter ends
  // at Slow, which here is both the default and the first value defined.
  mode->disable(Enum::UNDEFINED);
  mode->readFromNode(ConfigurationNode("Quick"));
  EXPECT_EQ(+Mode::Slow, mode->getValue());
}

TEST(EnumParameter, movesOnFromDisabledValues)
{
  const ModePtr mode = makeMode();
  ParameterSignals signals(mode);
  // Moves to the next enabled value by order of definition: from Slow to Fast, then to Still. When
  // Still is disabled too, nothing is left to move to and the value stays, so there are two
  // signals and not three.
  mode->disable(Mode::Slow);
  EXPECT_EQ(+Mode::Fast, mode->getValue());
  mode->disable(Mode::Fast);
  mode->disable(Mode::Still);
  EXPECT_EQ(+Mode::Still, mode->getValue());
  EXPECT_EQ(2, signals.values);
  // The present value Still is disabled, so the first value to become available replaces it.
  mode->enable(Mode::Fast);
  EXPECT_EQ(+Mode::Fast, mode->getValue());
  mode->setValue(+Mode::Slow); // disabled, but code may
  EXPECT_EQ(+Mode::Slow, mode->getValue());
  mode->enableAll();
  mode->disableAll();
  EXPECT_EQ(+Mode::Still, mode->getValue());
  // Counts as enabled although the type has no such value: disableAll affects just the values that
  // are defined.
  EXPECT_TRUE(mode->isEnabled(99));
}

TEST(EnumParameter, isRestrictedByAnyThread)
{
  const ModePtr mode = makeMode();
  // Each thread ends with disable, so whichever way the calls interleave, the last enableAll is
  // followed by a disable. Fast can be enabled at the end only if an update got lost.
  const auto restrict = [&] {
    for (int i = 0; i < 100000; ++i)
    {
      mode->enableAll();
      mode->disable(Mode::Fast);
    }
  };
  std::thread other(restrict);
  restrict();
  other.join();
  EXPECT_FALSE(mode->isEnabled(Mode::Fast));
}

TEST(EnumParameter, takesNoChoicesOfAnotherKind)
{
  const ModePtr mode = makeMode();
  // Has the same parameter name but another enumeration, so the type of the values must decide.
  // The refused copy leaves Slow in place.
  const ModePtr other = new EnumParameter(nullptr, "loop mode", LoopMode::typePtr(), LoopMode::FakeDT);
  EXPECT_FALSE(mode->canCopyFrom(other));
  EXPECT_THROW(mode->copyValueFrom(other), UnhandledTypeException);
  EXPECT_EQ("Slow", mode->getValue().name());
  const ModePtr same = makeMode();
  same->setValue(+Mode::Fast);
  ASSERT_TRUE(mode->canCopyFrom(same));
  mode->copyValueFrom(same);
  EXPECT_EQ("Fast", mode->getValue().name());
}
