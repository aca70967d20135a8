/*
 * Checks how command lines and JSON files fill a parser, and what the parser prints or throws. The
 * fixture defines options with and without short names, defaults and groups, and parse() feeds it
 * arguments as main() would get them. Files go to a temporary directory, and a log recorder
 * catches the messages about them.
 */
#include "auxiliaries/CommandLineParser.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/SerializationFormat.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <boost/property_tree/json_parser.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;
using Texts = std::vector<std::string>;

namespace
{
class CommandLineParserTest : public ::testing::Test
{
protected:
  // The last argument names the group under which the help lists an option. Only "steps per run"
  // and "format" have defaults, which the tests for missing values rely on.
  CommandLineParserTest()
  {
    parser.defineFlag("start", "Starts.", 's', "run");
    parser.defineFlag("quiet", "Is quiet.", 'q', "");
    parser.defineValue("file", "The file.", 'f', "");
    parser.defineValue("steps per run", "How many.", 3, 'n', "run");
    parser.defineEnum("format", "The format.", SerializationFormat::typePtr(), SerializationFormat::CSV, 0, "run");
  }

  void parse(const Texts& arguments)
  {
    // The first argument is the name of the program, which the help prints. The pointers refer to
    // the caller's strings and are valid only during this call.
    std::vector<const char*> pointers = {"prog"};
    for (const std::string& argument : arguments)
      pointers.push_back(argument.c_str());
    // With false an unknown option does not end the process, as it does with true.
    parser.parse(pointers.size(), pointers.data(), false);
  }
  std::string summary() const
  {
    std::ostringstream stream;
    parser.writeSummary(stream);
    return stream.str();
  }
  std::string put(const std::string& name, const std::string& text) const
  {
    const std::string file = directory.path().toStdString() + "/" + name;
    std::ofstream(file) << text;
    return file;
  }

  CommandLineParser parser;
  QTemporaryDir directory;
  LogRecorder log;
};
}

TEST_F(CommandLineParserTest, takesTheNextArgumentAsValueWhateverItLooksLike)
{
  // In "-sfq" the f takes the next argument, so "--help" becomes a value and is not obeyed; the
  // later "--file" replaces it with "-s". A lone "-" vanishes, while "first" and the empty text
  // count as unparsed.
  parse({"first", "-sfq", "--help", "", "--file", "-s", "-", "--steps per run", "7"});
  EXPECT_TRUE(parser.hasParsedFlag("start"));
  EXPECT_TRUE(parser.hasParsedFlag("quiet"));
  EXPECT_FALSE(parser.hasParsedFlag("help"));
  EXPECT_EQ("-s", parser.getValue<std::string>("file"));
  EXPECT_EQ(7, parser.getValue<int>("steps per run"));
  EXPECT_EQ((Texts{"first", ""}), parser.getUnparsedValues());
  // A default can be read but does not count as parsed.
  EXPECT_FALSE(parser.hasParsedValue("format"));
  EXPECT_EQ(SerializationFormat::CSV, parser.getValue<Enum>("format").id());
}

TEST_F(CommandLineParserTest, reportsUnknownOptionsOnStandardOutputAndGoesOn)
{
  ::testing::internal::CaptureStdout();
  // The form with "=" is not split, so the whole argument is unknown. In "-xq" the x is reported
  // and q still works.
  parse({"--file=x", "-xq"});
  EXPECT_EQ("Error: unknown command --file=x\nError: Unknown option: -x\n", ::testing::internal::GetCapturedStdout());
  EXPECT_TRUE(parser.hasParsedFlag("quiet"));

  const char* const arguments[] = {"prog", "--nonsense"};
  // The exit happens in a child process, so the test itself goes on.
  EXPECT_EXIT(parser.parse(2, arguments, true), ::testing::ExitedWithCode(255), "");
}

TEST_F(CommandLineParserTest, refusesWrongAndMissingValuesAndDuplicateOptions)
{
  EXPECT_THROW(parse({"--file"}), InvalidValueException);
  EXPECT_THROW(parse({"--format", "Loose"}), InvalidValueException);
  EXPECT_THROW(parser.getValue<std::string>("file"), NotFoundException);
  // The option has neither a value nor the requested type, and the type is checked first.
  EXPECT_THROW(parser.getValue<Enum>("file"), TypeMismatchException);
  // A long name used twice and a short one used twice throw different exceptions.
  EXPECT_THROW(parser.defineFlag("file", "", 0, ""), DuplicateNameException);
  EXPECT_THROW(parser.defineFlag("another", "", 'f', ""), FailedAssertionException);
}

TEST_F(CommandLineParserTest, givesBackTheOptionsThatAFileKeeps)
{
  const std::string file = directory.path().toStdString() + "/kept.json";
  parse({"-s", "--file", "a.b/c", "--write-config-to-file", file});
  // Reading the file replaces what was parsed before it, so "-q" and "lost" disappear, while "-n
  // 5" comes later and is added.
  parse({"-q", "-f", "lost", "--read-config-from-file", file, "-n", "5"});
  EXPECT_EQ(0u, summary().find(std::string(42, '-')));
  EXPECT_NE(std::string::npos, summary().find("The following flags were parsed: start\n\n"));
  EXPECT_EQ("a.b/c", parser.getValue<std::string>("file"));
  // An enum value can also be read as text and then gives its name.
  EXPECT_EQ("CSV", parser.getValue<std::string>("format"));
  EXPECT_EQ(5, parser.getValue<int>("steps per run"));
}

TEST_F(CommandLineParserTest, readsIncludedFilesFirstAndNoneInCircles)
{
  // Each file includes the other. From top.json, base.json is read first and sets "base" and 8;
  // then top.json replaces the file name and leaves the 8.
  put("base.json", R"({ "include": ["top.json"], "any": { "values": { "file": "base", "steps per run": "8" } } })");
  const std::string top = put("top.json", R"({ "any": { "flags": { "start": "perhaps", "quiet": "1" },
    "values": { "file": "top" } }, "include": ["base.json"] })");
  parser.readConfigFromFile(top);
  EXPECT_EQ("top", parser.getValue<std::string>("file"));
  EXPECT_EQ(8, parser.getValue<int>("steps per run"));
  EXPECT_TRUE(parser.hasParsedFlag("quiet"));
  // One error and one warning come from the flag value "perhaps" and the closed circle; neither
  // stops the reading.
  EXPECT_EQ(1u, log.errors().size());
  EXPECT_EQ(1u, log.warnings().size());
  EXPECT_THROW(parser.readConfigFromFile(top + ".not"), boost::property_tree::json_parser_error);

  parser.readConfigFromFile(put("single.json", R"({ "include": "top.json" })"));
  EXPECT_EQ(2u, log.warnings().size()) << "A single file is no list.";
}

TEST_F(CommandLineParserTest, explainsEveryOption)
{
  ::testing::internal::CaptureStdout();
  parse({"-h"});
  // The group without a name comes first, and options are sorted by name within their group. The
  // lines around a heading are two characters longer than its text, so "run" gets five dashes.
  EXPECT_EQ(R"(Usage: prog [options]

=========
 Options
=========

--file, -f VALUE

    The file.

--quiet, -q
    Is quiet.

-----

----------------
 common options
----------------

--help, -h
    Displays help.

--read-config-from-file VALUE

    Reads configuration options from a file.

--write-config-to-file VALUE

    Writes the chosen configuration options to a file.

-----

-----
 run
-----

--format VALUE

    The format.
    Default value: CSV
    Possible Values are: "CSV", "Compact"

--start, -s
    Starts.

--steps per run, -n VALUE

    How many.
    Default value: 3

-----

)",
            ::testing::internal::GetCapturedStdout());
}
