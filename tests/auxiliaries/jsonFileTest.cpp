/*
 * Checks reading and writing of property trees as JSON, with real files in a temporary directory.
 * Most tests write through writeJsonFile, or through replaceFile when the text itself must be
 * malformed or deep, and read back with readJsonFile. What counts is the state left on the disk:
 * old contents, links and permissions have to survive, and failures have to arrive as
 * json_parser_error.
 */
#include "auxiliaries/jsonFile.h"

#include "auxiliaries/Path.h"
#include "tests/FullDisk.h"

#include <QFile>
#include <QTemporaryDir>
#include <boost/property_tree/json_parser.hpp>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace lirka::aux;
using boost::property_tree::json_parser_error;

namespace
{
class JsonFile : public ::testing::Test
{
protected:
  static ConfigurationNode treeWith(const std::string& value)
  {
    ConfigurationNode tree;
    tree.put("key", value);
    return tree;
  }
  std::string valueIn(const Path& file) const
  {
    ConfigurationNode tree;
    readJsonFile(file, tree);
    return tree.get<std::string>("key");
  }
  std::string nameOf(const std::string& file) const { return directory.path().toStdString() + "/" + file; }
  size_t countFiles() const { return Path(directory.path().toStdString()).listFiles().size(); }

  // Created anew for each test and deleted with the fixture, so countFiles sees just the files of
  // the running test.
  QTemporaryDir directory;
};
}

TEST_F(JsonFile, keepsLinksPermissionsAndUnusualNames)
{
  const std::string file = nameOf("größe.json"), link = nameOf("link.json");
  writeJsonFile(file, treeWith("old"));
  ASSERT_EQ(0, chmod(file.c_str(), 0640));
  ASSERT_EQ(0, symlink(file.c_str(), link.c_str()));

  // Writing through the link must replace its target. A plain rename onto the link's name would
  // leave the old value in the target and turn the link into a regular file, which is why lstat
  // looks at the link itself below.
  writeJsonFile(link, treeWith("new"));
  EXPECT_EQ("new", valueIn(file));
  struct stat found;
  ASSERT_EQ(0, stat(file.c_str(), &found));
  EXPECT_EQ(0640u, found.st_mode & 07777);
  ASSERT_EQ(0, lstat(link.c_str(), &found));
  EXPECT_TRUE(S_ISLNK(found.st_mode));
}

TEST_F(JsonFile, canBeReadAgainWhateverTheTextsHold)
{
  // The second text is not valid UTF-8; its single bytes F6 and DF come back as the two-byte
  // characters of the first. The third needs escapes for a control character, a quote and a
  // backslash.
  const std::pair<const char*, const char*> cases[] = {
    {"gr\xC3\xB6\xC3\x9F", "größ"}, {"gr\xF6\xDF", "größ"}, {"\x01\t\"\\/", "\x01\t\"\\/"}};
  for (const auto& [written, read] : cases)
  {
    writeJsonFile(nameOf("a.json"), treeWith(written));
    EXPECT_EQ(read, valueIn(nameOf("a.json")));
  }
}

TEST_F(JsonFile, staysAsItWasWhenWritingFails)
{
  const std::string file = nameOf("a.json");
  writeJsonFile(file, treeWith("old"));

  ConfigurationNode unwritable = treeWith("new");
  // JSON has no form for a node with both a value and children, so the writer throws.
  unwritable.data() = "a value beside children";
  EXPECT_THROW(writeJsonFile(file, unwritable), json_parser_error);
  EXPECT_THROW(replaceFile(file, [](std::ostream&) { throw std::runtime_error("in the middle"); }), std::runtime_error);
  {
    // The inner scope ends the shortage before the old value is read back.
    const FullDisk disk(10);
    EXPECT_THROW(writeJsonFile(file, treeWith("new")), json_parser_error);
  }
  EXPECT_EQ("old", valueIn(file));
  // A second file here would be a temporary one left behind by a failed attempt.
  EXPECT_EQ(1u, countFiles());
}

TEST_F(JsonFile, writesIntoAPipeInsteadOfReplacingIt)
{
  const std::string pipe = nameOf("pipe");
  ASSERT_EQ(0, mkfifo(pipe.c_str(), 0600));
  // The reader has to exist first, because opening a pipe for writing blocks until someone reads.
  // O_NONBLOCK in turn lets this open return without a writer. The short text stays in the pipe's
  // buffer, so one thread can do both.
  const int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
  writeJsonFile(pipe, treeWith("x"));
  char first = 0;
  EXPECT_EQ(1, read(reader, &first, 1));
  EXPECT_EQ('{', first);
  close(reader);
}

TEST_F(JsonFile, refusesDepthsThatWouldOverflowTheStack)
{
  // The innermost text holds brackets, an escaped backslash and an escaped quote. A depth counter
  // that misjudges the escapes would take brackets inside the text for levels.
  const auto nested = [](size_t depth) {
    return std::string(depth, '[') + R"("[\\\"[")" + std::string(depth, ']') + "\n";
  };
  const auto write = [&](const std::string& text) {
    replaceFile(nameOf("deep.json"), [&](std::ostream& stream) { stream << text; });
  };
  ConfigurationNode tree;
  // 900 arrays plus the object and the array around them make 902 levels, below the limit of 1000.
  // The closed [] must not count any longer.
  write("{\"many\": [[]" + std::string(2000, ' ') + ", " + nested(900) + "]}");
  EXPECT_NO_THROW(readJsonFile(nameOf("deep.json"), tree));
  write("\n" + nested(200000));
  try
  {
    readJsonFile(nameOf("deep.json"), tree);
    FAIL();
  }
  catch (const json_parser_error& error)
  {
    EXPECT_EQ(nameOf("deep.json") + "(2): more than 1000 levels", std::string(error.what()));
  }
}

TEST_F(JsonFile, errorsNameTheFileAndTheLine)
{
  const std::string broken = nameOf("broken.json");
  replaceFile(broken, [](std::ostream& stream) { stream << "{\n\"key\": \n"; });
  const std::vector<std::pair<std::function<void()>, std::string>> cases = {
    {[&] { valueIn(broken); }, broken + "(3): "},
    {[&] { valueIn(nameOf("missing.json")); }, nameOf("missing.json") + ": cannot open file"},
    {[&] { valueIn(directory.path().toStdString()); }, directory.path().toStdString() + ": cannot read file"},
    {[&] { writeJsonFile(nameOf("missing/a.json"), {}); }, nameOf("missing/a.json") + ": cannot open file"},
    {[&] { writeJsonFile(directory.path().toStdString(), {}); }, directory.path().toStdString() + ": "},
  };
  for (const auto& [act, text] : cases)
  {
    try
    {
      act();
      ADD_FAILURE() << "expected: " << text;
    }
    catch (const json_parser_error& error)
    {
      EXPECT_EQ(text, std::string(error.what()).substr(0, text.size()));
    }
  }
}
