/*
 * Reads texts into a data path and compares its parts and the text it writes back with a table,
 * one row per text.
 */
#include "processing/DataPath.h"

#include "processing/DataRole.h"

#include <gtest/gtest.h>

using namespace lirka::proc;

TEST(DataPath, readsEveryText)
{
  // The role is 65535 where brackets are missing or hold no known name, as in "s[Input].in".
  // Without brackets the element path stays empty too, so "s.out" is written back without its "s".
  const struct
  {
    std::string text;
    std::string element;
    unsigned int role;
    std::string name;
    std::string written;
  } cases[] = {
    {"g.s[BUFFER].mem", "g.s", DataRole::BUFFER, "mem", "g.s[BUFFER].mem"},
    {"g[1].s[OUTPUT].out", "g[1].s", DataRole::OUTPUT, "out", "g[1].s[OUTPUT].out"},
    {"s.out", "", 65535, "out", "[lirka::proc::DataRole::UNDEFINED].out"},
    {"s[Input].in", "s", 65535, "in", "s[lirka::proc::DataRole::UNDEFINED].in"},
    {"out", "", 65535, "out", "[lirka::proc::DataRole::UNDEFINED].out"},
  };
  for (const auto& row : cases)
  {
    const DataPath path(row.text);
    EXPECT_EQ(row.element, path.getPathToElement().toString()) << row.text;
    EXPECT_EQ(row.role, path.getDataRole()) << row.text;
    EXPECT_EQ(row.name, path.getDataName()) << row.text;
    EXPECT_EQ(row.written, path.toString());
  }
}
