/*
 * Parses file paths written with either slash and an optional protocol, resolves them to absolute
 * ones, joins and cuts them, and looks at real folders. Text rules are checked through tables of
 * input and expected output, while tests that touch the disk share a fixture with a temporary
 * folder. Refusals are compared by message, and the time stamp is checked in a process of its own
 * because it depends on the locale.
 */
#include "auxiliaries/Path.h"

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
// Returns a fixed text when the action succeeds, so a missing exception shows up as a mismatch
// with the expected message.
std::string messageOf(const std::function<void()>& action)
{
  try
  {
    action();
  }
  catch (const ExceptionBase& exception)
  {
    return exception.getMessage();
  }
  return "nothing thrown";
}

class PathInFolder : public ::testing::Test
{
protected:
  // The temporary file object closes at once and leaves an empty file behind.
  void create(const QString& file) const { ASSERT_TRUE(QFile(folder.path() + "/" + file).open(QIODevice::WriteOnly)); }

  QTemporaryDir folder;
  // Members are initialised in the order of declaration, so the folder has to stand before this
  // path.
  const Path parent = folder.path().toStdString();
};
}

TEST(Path, readsAndWritesItsText)
{
  struct Row
  {
    std::string text, plain, withProtocol;
    size_t components;
  };
  // Empty components vanish, so "a//b/" has two. A first component that ends in a colon makes the
  // path absolute, a colon further on does not matter, and an empty protocol counts as none.
  const std::vector<Row> rows = {
    {"", "", "", 0},
    {"/", "/", "absolute:///", 0},
    {"a//b/", "a/b", "a/b", 2},
    {"/home/u:v/a.txt", "/home/u:v/a.txt", "absolute:///home/u:v/a.txt", 3},
    {"\\a\\b", "a/b", "a/b", 2},
    {"C:\\dir\\file.txt", "C:/dir/file.txt", "absolute://C:/dir/file.txt", 3},
    {"C:/", "C:", "absolute://C:", 1},
    {"abc:", "abc:", "absolute://abc:", 1},
    {"resource:/x", "resource:/x", "absolute://resource:/x", 2},
    {"resource://robots/x.json", "robots/x.json", "resource://robots/x.json", 2},
    {"relative://a", "a", "relative://a", 1},
    {"://a", "a", "a", 1},
  };
  for (const Row& row : rows)
  {
    const Path path = row.text;
    EXPECT_EQ(row.plain, path.toString()) << row.text;
    EXPECT_EQ(row.withProtocol, path.toString(true)) << row.text;
    EXPECT_EQ(row.components, path.getElementCount()) << row.text;
    // Text written with its protocol must parse back to the same path.
    EXPECT_EQ(row.withProtocol, Path(path.toString(true)).toString(true));
  }
}

TEST(Path, refusesUnreadableText)
{
  Path path = "/a";
  // Characters are counted from zero: x is 0, the colon 1 and y 2. The refused assignment must
  // leave the old value in place, as the next check shows.
  EXPECT_EQ("Cannot parse path \"x:y\": expected either '\\' or '/' at character 2", messageOf([&] { path = "x:y"; }));
  EXPECT_EQ("/a", path.toString());
  EXPECT_EQ("Unknown path protocol \"foo\".", messageOf([] { Path("foo://x"); }));
  // Protocol names are case sensitive.
  EXPECT_EQ("Unknown path protocol \"Resource\".", messageOf([] { Path("Resource://x"); }));
}

TEST(Path, resolvesProtocols)
{
  const std::string program = QCoreApplication::applicationDirPath().toStdString();
  // Three protocols lead to folders beside the program's own, while relative paths start at the
  // working directory. Steps such as ".." stay as written, as "/a/../b" shows.
  const std::vector<std::pair<std::string, std::string>> cases = {
    {"resource://robots/x.json", program + "/../Lirka_Resources/robots/x.json"},
    {"plugin://p.so", program + "/../Lirka_Plugins/p.so"},
    {"test://x", program + "/../Lirka_Tests/x"},
    {"relative://a", QDir::currentPath().toStdString() + "/a"},
    {"a/b", QDir::currentPath().toStdString() + "/a/b"},
    {"/a/../b", "/a/../b"}};
  for (const auto& [text, resolved] : cases)
  {
    EXPECT_EQ(resolved, Path(text).absolute().toString());
    EXPECT_TRUE(Path(text).absolute().isAbsolute());
  }
  EXPECT_TRUE(Path("test://x").isRelative());
  EXPECT_FALSE(Path("plugin://x").isRelative());
}

TEST(Path, composesPaths)
{
  const Path path = "resource://a/b";
  // Comparison ignores the protocol.
  EXPECT_TRUE(path == Path("/a/b"));
  // One component sorts before two, whatever the letters.
  EXPECT_TRUE(Path("z") < path);
  // The left side keeps its protocol, and the leading slash on the right does not make the result
  // absolute.
  EXPECT_EQ("resource://a/b/c", (path + "/c").toString(true));
  // A part that starts after the first component loses the protocol.
  EXPECT_EQ("b", path(1).toString(true));
  Path renamed = path;
  // The new name replaces the last component as a whole and is not split at its slash, so the
  // count stays two.
  renamed.setFileName("x/y");
  EXPECT_EQ(2u, renamed.getElementCount());
  Path named;
  named.setFileName("");
  EXPECT_EQ("", named.toString());
}

TEST(Path, takesFileNamesApart)
{
  struct Row
  {
    std::string file, name, extension;
    bool hasExtension;
  };
  // The extension starts at the last dot of the last component. "file." therefore has an extension
  // that is empty, and the dot in the folder "a.b" gives README none.
  for (const Row& row : std::vector<Row>{{"archive.tar.gz", "archive.tar", "gz", true},
                                         {".hidden", "", "hidden", true},
                                         {"file.", "file", "", true},
                                         {"README", "README", "", false}})
  {
    const Path path = "/a.b/" + row.file;
    EXPECT_EQ(row.name, path.getFileNameWithoutExtension());
    EXPECT_EQ(row.extension, path.getExtension());
    EXPECT_EQ(row.hasExtension, path.hasExtension());
  }
  EXPECT_EQ("Cannot return last part of path: path is empty.", messageOf([] { Path("/").getExtension(); }));
}

TEST_F(PathInFolder, findsAndCreatesDirectories)
{
  const Path file = parent + "new/deep/a.txt";
  EXPECT_EQ((parent + "new/deep").toString(), file.getDirectory().toString());
  // Creates the folders above the file but not the file itself.
  file.createDirectories();
  EXPECT_TRUE(file.getDirectory().isDirectory());
  EXPECT_FALSE(file.exists());
  // An existing directory is its own directory. This holds here because the call above has created
  // "new".
  EXPECT_EQ((parent + "new").toString(), (parent + "new").getDirectory().toString());
}

TEST_F(PathInFolder, listsItsEntries)
{
  // On Linux a backslash may be part of a file name, so a listed entry must not be split at it as
  // parsed text would be.
  create("a&b\\c.txt");
  create("y.json");
  QDir(folder.path()).mkdir("folder");
  const std::vector<Path> files = parent.listFiles();
  ASSERT_EQ(2u, files.size());
  EXPECT_EQ("a&b\\c.txt", files[0].getLast());
  EXPECT_TRUE(files[0].exists());
  ASSERT_EQ(1u, parent.listSubdirectories().size());
  EXPECT_EQ("folder", parent.listSubdirectories()[0].getLast());
  // The expression has to match the whole path, so the bare file name in the next check finds
  // nothing.
  EXPECT_EQ(1u, parent.listFilesThatMatchRe(".*\\.json").size());
  EXPECT_EQ(0u, parent.listFilesThatMatchRe("y\\.json").size());
  EXPECT_EQ("Assertion failed: this->isDirectory()", messageOf([&] { files[1].listFiles(); }));
}

TEST(PathDeathTest, stampsFileNamesWithTheSameDigitsEverywhere)
{
  GTEST_FLAG_SET(death_test_style, "threadsafe"); // The toolkit asks for the user's locale once in each process.
  // Set before the child process starts, which inherits it. This locale has digits of its own, but
  // the pattern below accepts ASCII digits only.
  qputenv("LC_ALL", "fa_IR.UTF-8");
  const auto printStamp = [] {
    std::cerr << Path::getTimestampForFileName();
    std::exit(0);
  };
  EXPECT_EXIT(printStamp(), testing::ExitedWithCode(0), "[0-9][0-9][0-9][0-9]_[0-9][0-9]_[0-9][0-9]__");
  // Later tests in this process must not inherit the locale.
  qunsetenv("LC_ALL");
}
