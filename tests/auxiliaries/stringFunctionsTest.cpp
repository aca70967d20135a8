/*
 * Checks the text helpers: splitting and joining, replacing and trimming, naming conventions,
 * durations, conversion between texts and values, and readable type names. Many tests run through
 * tables of inputs and expected outputs, which also record the treatment of empty texts and
 * missing separators. Failed conversions must raise ConversionFailedException with the offending
 * text in its message.
 */
#include "auxiliaries/stringFunctions.h"

#include "auxiliaries/Exceptions.h"

#include <cmath>
#include <gtest/gtest.h>

using namespace lirka::aux;
using Texts = std::vector<std::string>;

TEST(StringFunctions, splitAndJoin)
{
  const std::vector<std::pair<std::string, Texts>> cases = {
    {"", {""}}, {"a", {"a"}}, {"a,,b", {"a", "", "b"}}, {",a,", {"", "a", ""}}};
  for (const auto& [text, expected] : cases)
  {
    // The old entry must vanish, as split replaces the content of its output. An empty text gives
    // one empty part, not none, so that join restores each text.
    Texts parts = {"old"};
    split(text, ",", parts);
    EXPECT_EQ(expected, parts);
    EXPECT_EQ(text, join(parts, ","));
  }
  std::string first, rest;
  splitFirst("a/b/c", "/", first, rest);
  EXPECT_EQ((Texts{"a", "b/c"}), (Texts{first, rest}));
  splitLast("a/b/c", "/", first, rest);
  EXPECT_EQ((Texts{"a/b", "c"}), (Texts{first, rest}));
  // The text is at the same time an output here, which must not disturb the result. Without a
  // separator splitFirst puts everything into the first part, splitLast everything into the last.
  splitFirst(rest, "/", first, rest);
  EXPECT_EQ((Texts{"c", ""}), (Texts{first, rest}));
  splitLast(first, "/", first, rest);
  EXPECT_EQ((Texts{"", "c"}), (Texts{first, rest}));
}

TEST(StringFunctions, changeTexts)
{
  EXPECT_EQ("lirka.aux.X", replaceAll("lirka::aux::X", "::", "."));
  // Replacements are not searched again, otherwise this call would never end; an empty pattern
  // changes nothing.
  EXPECT_EQ("aaaa", replaceAll("aa", "a", "aa"));
  EXPECT_EQ("a", replaceAll("a", "", "b"));
  EXPECT_EQ("a \t b", trim("\r\n\t a \t b \n"));
  EXPECT_THROW(trim(" \n"), std::out_of_range);
  EXPECT_EQ("a\tb", removeWhiteSpaces(" a\t\r\nb "));
  // The last capital of a run starts the next word, as in "XML Parser". A single small letter in
  // front stays attached, and so do digits with the capital behind them.
  for (const auto& [text, expected] : std::map<std::string, std::string>{{"", ""},
                                                                         {"XMLParser", "XML Parser"},
                                                                         {"stepSize", "step Size"},
                                                                         {"xPosition", "xPosition"},
                                                                         {"MatrixSlicePlot3D", "Matrix Slice Plot3D"},
                                                                         {"XML", "XML"}})
    EXPECT_EQ(expected, camelCaseToSpaces(text));
  EXPECT_EQ("StepSizeX", toUpperCamelCase("step  size X", " "));
  // The lowest two bytes are the last two numbers and all bits above form the first: 0x1020203
  // splits into 0x102 = 258, 2 and 3.
  EXPECT_EQ("6.2.0", versionNumberToString(0x60200));
  EXPECT_EQ("258.2.3", versionNumberToString(0x1020203));
}

TEST(StringFunctions, writeDurations)
{
  // Larger units appear only when needed, and whatever follows them is shown even if zero. Hours,
  // minutes and seconds behind a larger unit are padded to two digits, days are not: 3725.3 = 3600
  // + 2 * 60 + 5.3.
  const std::vector<std::pair<double, std::string>> cases = {{0, "0.0s"},
                                                             {5.3, "5.3s"},
                                                             {65, "1m 05.0s"},
                                                             {119.96, "1m 60.0s"},
                                                             {3725.3, "1h 02m 05.3s"},
                                                             {86400 + 3661, "1d 01h 01m 01.0s"},
                                                             {365 * 86400., "1y 0d 00h 00m 00.0s"}};
  for (const auto& [seconds, text] : cases)
    EXPECT_EQ(text, formatDuration(seconds * lirka::unit::DEFAULT_TIME_UNIT));
}

TEST(StringFunctions, convertValues)
{
  EXPECT_EQ("0.1", toString(0.1));
  EXPECT_EQ("3.14159", toString(3.14159265));
  // Floating-point numbers may have blanks before and other text behind them, whereas the unsigned
  // conversion below accepts neither.
  EXPECT_EQ(1.5, fromString<double>(" 1.5abc"));
  // This is how older Microsoft runtimes print infinity.
  EXPECT_EQ(INFINITY, fromString<double>("1.#INF"));
  EXPECT_EQ(-INFINITY, fromString<float>("-inf"));
  EXPECT_TRUE(std::isnan(fromString<double>("-nan")));
  EXPECT_EQ(-12, fromString<int>("-12"));
  EXPECT_EQ(12u, fromString<unsigned int>("+12"));
  EXPECT_EQ(" a ", fromString<std::string>(" a "));

  // A negative number must not wrap around, and 4294967296 = 2^32 is one more than 32 bits can
  // hold.
  for (const char* text : {"", "12a", " 12", "-1", "4294967296"})
    EXPECT_THROW(fromString<unsigned int>(text), ConversionFailedException) << text;
  try
  {
    fromString<double>("one");
    ADD_FAILURE();
  }
  catch (const ConversionFailedException& exception)
  {
    EXPECT_EQ("Could not convert the string \"one\" to the requested type.", exception.getMessage());
  }
}

TEST(StringFunctions, nameTypes)
{
  // The reference has the type of the base class, so the name must come from the dynamic type. A
  // pointer is followed to its object, and a null pointer therefore ends in std::bad_typeid.
  const NotFoundException& exception = AnnotationNotFoundException();
  EXPECT_EQ("lirka::aux::AnnotationNotFoundException", objectTypeToString(exception));
  EXPECT_EQ("lirka::aux::AnnotationNotFoundException", objectTypeToString(&exception));
  EXPECT_THROW(objectTypeToString(static_cast<const NotFoundException*>(nullptr)), std::bad_typeid);
  // The prefix is removed only if a name follows it; "class " alone stays as it is.
  for (const auto& [raw, name] : std::map<std::string, std::string>{
         {"class a::B", "a::B"}, {"struct X", "X"}, {"class ", "class "}, {"int", "int"}})
    EXPECT_EQ(name, unmangleName(raw));
}
