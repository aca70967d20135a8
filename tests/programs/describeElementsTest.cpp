/*
 * Has describeElements write its page into a temporary folder and compares it, section by section,
 * with the page kept in the source directory, which LIRKA_SOURCE_DIR must name.
 */
#include "auxiliaries/systemFunctions.h"

#include <QProcess>
#include <QTemporaryDir>
#include <fstream>
#include <gtest/gtest.h>

using namespace lirka;

namespace
{
/// By their titles: merging may leave the sections in another order.
std::map<std::string, std::string> sectionsOf(const std::string& page)
{
  std::map<std::string, std::string> sections;
  std::ifstream file(page);
  std::string title;
  for (std::string line; std::getline(file, line);)
  {
    // A heading opens a section and belongs to its text; lines before the first heading are
    // gathered under an empty title. Blank lines do not count.
    if (line.rfind("## ", 0) == 0)
      title = line;
    if (!line.empty())
      sections[title] += line + "\n";
  }
  return sections;
}
}

TEST(describeElementsTest, thePageAboutElementsIsUpToDate)
{
  const QTemporaryDir folder;
  const QString page = folder.filePath("elements.md");
  const std::string program = aux::getProgramDirectory() + "/describeElements";
  ASSERT_EQ(0, QProcess::execute(QString::fromStdString(program), {page}));
  auto stored = sectionsOf(std::getenv("LIRKA_SOURCE_DIR") + std::string("/docs/elements.md"));
  for (const auto& [title, text] : sectionsOf(page.toStdString()))
  {
    // A title the stored page lacks yields an empty text here and so fails as well.
    EXPECT_EQ(text, stored[title]) << "Write the page anew: " << program << " docs/elements.md";
    stored.erase(title);
  }
  // What was not erased above exists only in the stored page.
  for (const auto& section : stored)
    ADD_FAILURE() << section.first << " is no element any more. Write the page anew: " << program
                  << " docs/elements.md";
}
