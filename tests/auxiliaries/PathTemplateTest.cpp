/*
 * Splits text at dots, character code 46, into string components, then appends, compares and cuts
 * such paths and reads them back as text or single components. The last test gathers refused calls
 * with their exact messages and runs them in one loop.
 */
#include "auxiliaries/PathTemplate.h"

#include <gtest/gtest.h>

using namespace lirka::aux;
using DottedPath = PathTemplate<CharSeparator<46, std::string>, std::string>;

TEST(PathTemplate, keepsItsComponents)
{
  // Text yields one component more than it has dots, so "a..b" gives three and even "" gives one
  // empty component, unlike a default-built path.
  for (const auto& [text, count] : std::map<std::string, size_t>{{"", 1}, {"a", 1}, {"a..b", 3}, {"a.b.c", 3}})
  {
    const DottedPath path(text);
    EXPECT_EQ(count, path.getElementCount());
    EXPECT_EQ(text, path.toString());
  }
  DottedPath path("a");
  path += "x.y";
  // Strings in a vector are not split again: "p.q" stays one component. That makes five, and
  // appending the path to itself makes ten, so index 10 is the first invalid one.
  path.append(std::vector<std::string>{"", "p.q"});
  path.append(path);
  EXPECT_EQ("a.x.y..p.q.a.x.y..p.q", path.toString());
  EXPECT_EQ("a", path.getFirst());
  EXPECT_EQ("p.q", path.getLast());
  EXPECT_EQ("", path[3]);
  EXPECT_THROW(path[10], std::out_of_range);
}

TEST(PathTemplate, sortsShorterPathsFirst)
{
  // The number of components decides before their text does, which is why "z" precedes "a.b".
  const std::vector<DottedPath> sorted = {DottedPath(), DottedPath("z"), DottedPath("a.b"), DottedPath("a.c")};
  for (size_t i = 0; i < sorted.size(); ++i)
    for (size_t k = 0; k < sorted.size(); ++k)
    {
      EXPECT_EQ(i < k, sorted[i] < sorted[k]);
      EXPECT_EQ(i == k, sorted[i] == sorted[k]);
    }
}

TEST(PathTemplate, givesPartsOfItself)
{
  const DottedPath path("a.b.c");
  EXPECT_EQ("b.c", path(1).toString());
  EXPECT_EQ("a.b", path(0, 2).toString());
  // The end index is exclusive, so equal indices give an empty path.
  EXPECT_TRUE(path(1, 1).empty());

  const std::vector<std::pair<std::function<void()>, std::string>> refusals = {
    {[&] { path(3); }, "Invalid start index 3 in path with 3 element(s)."},
    {[&] { path(0, 4); }, "Invalid end index 4 in path with 3 element(s)."},
    {[&] { DottedPath().getFirst(); }, "Cannot return first part of path: path is empty."},
    {[&] { DottedPath().getLast(); }, "Cannot return last part of path: path is empty."}};
  for (const auto& [act, message] : refusals)
  {
    try
    {
      act();
      ADD_FAILURE() << message;
    }
    catch (const ExceptionBase& exception)
    {
      EXPECT_EQ(message, exception.getMessage());
    }
  }
}
