/*
 * Each row fills a folder, calls keepFormerFiles() for a name about to be written, and compares
 * the names that remain.
 */
#include "devices/sensors/visual/keepFormerFiles.h"

#include "tests/LogRecorder.h"

#include <QDir>
#include <QTemporaryDir>
#include <fstream>
#include <gtest/gtest.h>

TEST(keepFormerFiles, givesEachANumberThatIsFree)
{
  struct Case
  {
    QStringList present;
    const char* written;
    // In order of name, as entryList() returns them.
    QStringList kept;
  };
  // In the second row "a.b_1.avi" is taken, so "a.b.avi" becomes "a.b_2.avi". In the last one the
  // pattern covers p01 and p02 but not px.
  for (const auto& [present, written, kept] :
       {Case{{"a.avi"}, "b.avi", {"a.avi"}},
        {{"a.b.avi", "a.b_1.avi"}, "a.b.avi", {"a.b_1.avi", "a.b_2.avi"}},
        {{"pic(1)"}, "pic(1)", {"pic(1)_1"}},
        {{"video%d.avi"}, "video%d.avi", {"video%d_1.avi"}},
        {{"p01.png", "p02.png", "px.png"}, "p%02d.png", {"p01_1.png", "p02_1.png", "px.png"}}})
  {
    SCOPED_TRACE(written);
    const LogRecorder log;
    const QTemporaryDir folder;
    for (const QString& name : present)
      std::ofstream(folder.filePath(name).toStdString()) << "content";
    EXPECT_TRUE(lirka::dev::sensors::visual::keepFormerFiles(folder.filePath(written).toStdString()));
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files, QDir::Name), kept);
    // Even the row that renames two files may log one message at most.
    EXPECT_LE(log.texts(lirka::aux::LEVEL_MESSAGE).size(), 1u);
  }
}
