/*
 * Writes small videos into temporary folders and reads them back, so that success means readable
 * frames and not just a successful open(). The statvfs() defined here replaces the system's for
 * the whole program: the room on the disk follows isDiskFull, whatever the machine really has.
 * This makes a full disk testable, and keeps a nearly full one from disturbing the other tests.
 */
#include "devices/sensors/visual/VideoWriter.h"

#include "devices/sensors/visual/RecordingFormat.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/statvfs.h>

using namespace lirka::dev::sensors::visual;

namespace
{
// The test of the full disk leaves this at true, so tests that need room have to run before it.
bool isDiskFull = false;
}

/// Takes the place of the system's function, which tells how much room there is.
int statvfs(const char*, struct statvfs* result) noexcept
{
  *result = {};
  result->f_frsize = 4096;
  result->f_blocks = 2000000;
  // 1000000 blocks of 4096 bytes are about 4 GB of room, or none at all.
  result->f_bavail = isDiskFull ? 0 : 1000000;
  return 0;
}

TEST(VideoWriter, sharesItsFileWithNoOther)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  const auto path = [&](const char* name) { return folder.filePath(name).toStdString(); };
  {
    // Both writers are open at once, so the first goes on writing to a file that was renamed under
    // it. The end of this block closes both before they are read.
    VideoWriter first, second;
    ASSERT_TRUE(first.open(path("video.avi"), RecordingFormat::RECORD_MJPG, 25, {64, 48}, true));
    ASSERT_TRUE(second.open(path("video.avi"), RecordingFormat::RECORD_MJPG, 50, {64, 48}, true));
    for (VideoWriter* writer : {&first, &second})
      writer->write(cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(100)));
  }
  // The rates tell whose file is whose: the first writer's 25 has moved to the new name.
  EXPECT_EQ(openVideo(path("video_1.avi")).get(cv::CAP_PROP_FPS), 25);
  EXPECT_EQ(openVideo(path("video.avi")).get(cv::CAP_PROP_FPS), 50);
}

TEST(VideoWriter, convertsTheColoursOfItsFrames)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  const std::string file = folder.filePath("video.avi").toStdString();
  // Grey, colour and colour with alpha, each written to a grey and to a coloured video.
  for (const int type : {CV_8UC1, CV_8UC3, CV_8UC4})
    for (const bool isColored : {false, true})
    {
      VideoWriter writer;
      ASSERT_TRUE(writer.open(file, RecordingFormat::RECORD_MJPG, 25, {64, 48}, isColored));
      writer.write(cv::Mat(48, 64, type, cv::Scalar::all(100)));
      writer.close();
      cv::Mat frame;
      ASSERT_TRUE(openVideo(file).read(frame)) << type << " " << isColored;
      // Equal values in all channels stay at 100 in either conversion. The tolerance is for the
      // lossy compression.
      EXPECT_NEAR(frame.data[0], 100, 2);
    }
}

TEST(VideoWriter, refusesFramesThatAreTooNarrowToBeEncoded)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("video.avi").toStdString();
  VideoWriter writer;
  // The same width of 6 is accepted below for raw video, so the limit belongs to the encoder and
  // not to the writer as such.
  EXPECT_FALSE(writer.open(file, RecordingFormat::RECORD_MJPG, 25, {6, 100}, true));
  EXPECT_TRUE(writer.open(file, RecordingFormat::RECORD_MJPG, 25, {8, 8}, true));
  EXPECT_TRUE(writer.open(file, RecordingFormat::RECORD_RAW, 25, {6, 100}, true));
}

TEST(VideoWriter, writesNoFileThatCannotBeRead)
{
  for (const unsigned int code : {RecordingFormat::RECORD_MJPG, RecordingFormat::RECORD_RAW})
    for (const char* name : {"video.avi", "video.mp4", "video.mkv", "video.mov", "video.wmv", "video.MPG", "video.ts",
                             "video.png", "video.JPG", "video%02d.png", "missing/%02d.png"})
    {
      const QTemporaryDir folder;
      const std::string file = folder.filePath(name).toStdString();
      VideoWriter writer;
      // Refusing a combination of code and name is allowed. Accepting it and then losing frames is
      // not.
      const bool isWritten = writer.open(file, code, 25, {64, 48}, true);
      // Also runs after a refused open(), when write() has to do nothing.
      for (int i = 0; i < 30; ++i)
        writer.write(cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(100)));
      writer.close();
      cv::VideoCapture video = openVideo(file);
      int frames = 0;
      for (cv::Mat frame; video.read(frame);)
        ++frames;
      // A refused file must not leave any readable frame behind either.
      EXPECT_EQ(isWritten ? 30 : 0, frames) << name << " " << code;
    }
}

TEST(VideoWriter, saysOnceThatTheDiskIsFull)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  VideoWriter writer;
  ASSERT_TRUE(
    writer.open(folder.filePath("video.avi").toStdString(), RecordingFormat::RECORD_MJPG, 25, {64, 48}, true));
  for (const bool isFull : {false, true, true})
  {
    isDiskFull = isFull;
    writer.write(cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(100)));
    // Expects 0 errors with room, 1 after the first write to the full disk, and still 1 after the
    // second.
    EXPECT_EQ(log.errors().size(), isFull);
  }
}
