/*
 * Checks a log that appends lines to a file, including what it does when the file cannot be opened
 * or the disk is full. The fixture supplies a temporary folder and reads the file back as lines,
 * often while the log is still open, so messages have to reach the file without waiting for the
 * log to be closed.
 */
#include "auxiliaries/FileLog.h"

#include "auxiliaries/Path.h"
#include "tests/FullDisk.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <fstream>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
class FileLogTest : public ::testing::Test
{
protected:
  // Opens the file anew on each call, so it sees what has been written up to that moment.
  std::vector<std::string> lines() const
  {
    std::vector<std::string> lines;
    std::ifstream stream(file.toString());
    for (std::string line; std::getline(stream, line);)
      lines.push_back(line);
    return lines;
  }

  QTemporaryDir folder;
  // Built from folder, which therefore has to be declared first.
  const Path file = folder.path().toStdString() + "/a.log";
};
}

TEST_F(FileLogTest, appendsLines)
{
  FileLog tagged(file, true);
  tagged.message(LEVEL_WARNING, "x", "Field");
  // A level outside of the known ones gets an empty label, and an empty title leaves out its
  // parentheses.
  tagged.message(static_cast<LOG_LEVEL>(7), "y", "");
  // Opens the file while the first log still has it open. The earlier lines must survive, so
  // opening may not truncate the file.
  FileLog plain(file, false);
  plain.message(LEVEL_ERROR, "z", "Field");
  FileLog moved = std::move(plain);
  moved.message(LEVEL_ERROR, "moved", "");
  // The file has passed on to moved, so this must do nothing: no line and no crash.
  plain.message(LEVEL_ERROR, "lost", "");
  EXPECT_EQ((std::vector<std::string>{"[warning    ] (Field) x", "[] y", "(Field) z", "moved"}), lines());
}

TEST_F(FileLogTest, keepsLinesOfSeveralThreadsWhole)
{
  FileLog log(file, true);
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&] {
      for (int k = 0; k < 500; ++k)
        log.message(LEVEL_MESSAGE, "text", "title");
    });
  for (std::thread& thread : threads)
    thread.join();
  // 4 threads with 500 messages make 2000 equal lines. A mixed or broken line would differ from
  // the expected text.
  EXPECT_EQ(std::vector<std::string>(2000, "[message    ] (title) text"), lines());
}

TEST_F(FileLogTest, reportsAFileThatCannotBeOpened)
{
  const std::string missing = folder.path().toStdString() + "/missing/a.log";
  testing::internal::CaptureStderr();
  FileLog(missing, true).message(LEVEL_MESSAGE, "x", "");
  const std::string error = testing::internal::GetCapturedStderr();
  EXPECT_NE(std::string::npos, error.find(missing));
  // Creation and message together give one line of error, so the failure is not reported again for
  // each message.
  EXPECT_EQ(1, std::count(error.begin(), error.end(), '\n'));
}

TEST_F(FileLogTest, reportsAFullDiskOnceAndCatchesUpWhenThereIsRoom)
{
  const LogRecorder log;
  {
    FileLog fileLog(file, false);
    fileLog.message(LEVEL_MESSAGE, "before", "");
    {
      // Lasts until the end of this block. Messages that find no room are kept and written, in
      // their order, before the next one that does.
      const FullDisk disk(10);
      fileLog.message(LEVEL_MESSAGE, "1", "");
      fileLog.message(LEVEL_MESSAGE, "meanwhile", "");
      fileLog.message(LEVEL_MESSAGE, "2", "");
    }
    fileLog.message(LEVEL_MESSAGE, "after", "");
    EXPECT_EQ((std::vector<std::string>{"before", "1", "meanwhile", "2", "after"}), lines());
    // Destroyed before fileLog, as locals go in reverse order. So there is room again when the log
    // is closed, and its destructor can still write "last".
    const FullDisk disk(10);
    fileLog.message(LEVEL_MESSAGE, "last", "");
  }
  EXPECT_EQ("last", lines().back());
  // Two shortages, but a single report, naming the file and the system's reason.
  ASSERT_EQ(1u, log.errors().size());
  EXPECT_NE(std::string::npos, log.errors()[0].find(file.toString() + "\": File too large"));
}
