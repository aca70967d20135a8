/*
 * Plays short videos whose grey values give the number of each frame, and checks order,
 * repetition, pairs, positions, messages and configurations. The helpers of the fixture grab until
 * the image changes instead of counting grabs, since a grab may come before the next frame is
 * decoded. The fixture also records the log, from which the tests read why a file could not be
 * played.
 */
#include "devices/sensors/visual/VideoGrabber.h"

#include "tests/LogRecorder.h"
#include "tests/devices/sensors/VideoFile.h"
#include "tests/waitFor.h"

#include <fstream>
#include <gtest/gtest.h>
#include <sstream>
#include <sys/stat.h>

using namespace lirka;
using namespace lirka::dev::sensors::visual;

namespace
{
class VideoGrabberTest : public testing::Test
{
protected:
  /// Busy machines may deliver a frame late, which then comes with a later grab.
  static int nextFrame(VideoGrabber& grabber)
  {
    // Needs neighbouring frames of different grey, or the change would never be noticed.
    const int before = frameOf(grabber.getImage(0));
    const auto hasChanged = [&] { return frameOf(grabber.getImage(0)) != before; };
    waitFor([&] {
      // Looks before it grabs, so that a frame which has arrived meanwhile is not skipped by a
      // further grab.
      if (!hasChanged())
        grabber.grab();
      return hasChanged();
    });
    // Still the old frame if the wait was in vain, so the comparison in the test fails.
    return frameOf(grabber.getImage(0));
  }

  static bool grabUntil(VideoGrabber& grabber, int frame)
  {
    // The files searched this way have 20 frames at most, so 100 steps go round them five times.
    // The limit ends a search for a frame that never comes.
    for (int i = 0; i < 100; ++i)
      if (nextFrame(grabber) == frame)
        return true;
    return false;
  }

  const LogRecorder log;
  // Outlives the body of the test, so the grabbers there are gone before their files are removed.
  const QTemporaryDir folder;
};
}

TEST_F(VideoGrabberTest, playsEveryFrameInOrderAndStartsAgain)
{
  VideoGrabber grabber(writeVideo(folder, "video.avi", 12), true, 2);
  ASSERT_TRUE(grabber.applyParameter());
  // The file has 25 frames per second, and the last argument of the constructor doubles them.
  EXPECT_EQ(grabber.getFramerate(), 50);
  EXPECT_EQ(grabber.getFrameCount(), 12u);
  // Opening already shows frame 0, so the first new one is 1. After 11, the last of 12, comes 0
  // again.
  for (const int frame : {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 0, 1, 2})
    EXPECT_EQ(nextFrame(grabber), frame);
}

TEST_F(VideoGrabberTest, keepsTheLastFrameWhenItIsNotLooped)
{
  VideoGrabber grabber(writeVideo(folder, "video.avi", 5), false, 1);
  ASSERT_TRUE(grabber.applyParameter());
  ASSERT_TRUE(grabUntil(grabber, 4));
  // These grabs go beyond the end. They must neither throw nor return to the first frame.
  for (int i = 0; i < 5; ++i)
    grabber.grab();
  EXPECT_EQ(frameOf(grabber.getImage(0)), 4);
}

TEST_F(VideoGrabberTest, startsFilesAgainThatTellNoLengthOrAWrongOne)
{
  // A bare MJPEG stream has no container that could state its number of frames, so the end is
  // found only by reaching it.
  for (const char* const name : {"video.flv", "video.mjpeg"})
  {
    SCOPED_TRACE(name);
    VideoGrabber grabber(writeVideo(folder, name, 20, 25, name == std::string("video.flv") ? "FLV1" : "MJPG"));
    ASSERT_TRUE(grabber.applyParameter());
    // Accepts 19 to 31, as such files may yield only an estimated rate.
    EXPECT_NEAR(grabber.getFramerate(), 25, 6);
    EXPECT_TRUE(grabUntil(grabber, 12));
    // Frame 1 occurs once in these 20 frames, so meeting it after 12 proves that the file was
    // started again.
    EXPECT_TRUE(grabUntil(grabber, 1));
    EXPECT_TRUE(grabUntil(grabber, 12));
  }
}

TEST_F(VideoGrabberTest, playsPairsTogether)
{
  VideoGrabber grabber(writeVideo(folder, "left.avi", 6), writeVideo(folder, "right.avi", 9), true, 1);
  ASSERT_TRUE(grabber.applyParameter());
  // The shorter of the two files counts.
  EXPECT_EQ(grabber.getFrameCount(), 6u);
  ASSERT_TRUE(grabUntil(grabber, 5));
  ASSERT_TRUE(grabUntil(grabber, 0));
  grabber.grab();
  // After the common restart both channels are near frame 1, and one frame of delay is allowed. A
  // right file that had run on alone would be at about 7.
  EXPECT_NEAR(frameOf(grabber.getImage(1)), 1, 1);

  VideoGrabber uneven(writeVideo(folder, "slow.avi", 6, 25), writeVideo(folder, "fast.avi", 6, 30), true, 1);
  EXPECT_FALSE(uneven.applyParameter());
  EXPECT_EQ(log.errors(), std::vector<std::string>{"StereoVideoGrabber: Different framerates of channels 0 and 1"});
}

TEST_F(VideoGrabberTest, goesToPositions)
{
  VideoGrabber grabber(writeVideo(folder, "video.avi", 20));
  ASSERT_TRUE(grabber.applyParameter());
  grabber.setPositionAbsolute(7);
  EXPECT_EQ(grabber.getPositionAbsolute(), 7u);
  // Position 7 of 20 frames.
  EXPECT_DOUBLE_EQ(grabber.getPositionRelative(), 0.35);
  // A position names the frame that the next grab shows, not the one after it.
  grabber.grab();
  EXPECT_EQ(frameOf(grabber.getImage(0)), 7);
  grabber.setPositionRelative(1);
  EXPECT_EQ(grabber.getPositionAbsolute(), 14u);
  // The positions of 20 frames end at 19.
  EXPECT_THROW(grabber.setPositionAbsolute(20), aux::IndexOutOfRangeException);
  EXPECT_THROW(grabber.setPositionRelative(1.1), aux::IndexOutOfRangeException);
  EXPECT_THROW(grabber.getSourceProperty(0, -1234), GrabberGrabException);
}

TEST_F(VideoGrabberTest, saysWhichFileItCannotPlay)
{
  VideoGrabber grabber;
  EXPECT_FALSE(grabber.applyParameter());
  const std::string missing = folder.filePath("missing.avi").toStdString();
  VideoGrabber(missing).applyParameter();
  // GStreamer would run this text as a pipeline. Here it has to fail just as a missing file does.
  const std::string pipeline = "videotestsrc ! appsink";
  VideoGrabber(pipeline).applyParameter();
  const std::string damaged = folder.filePath("damaged.png").toStdString();
  // Unlike the missing file, this one exists, so the failure appears only when a frame is wanted.
  std::ofstream(damaged) << "opens, but has no frame";
  VideoGrabber(damaged).applyParameter();
  EXPECT_EQ(log.errors(),
            (std::vector<std::string>{"VideoGrabber channel 0: No video-file specified",
                                      "VideoGrabber: Grabbing failed on Channel 0 from \"" + missing + "\"",
                                      "VideoGrabber: Grabbing failed on Channel 0 from \"" + pipeline + "\"",
                                      "VideoGrabber: Grabbing failed on Channel 0 from \"" + damaged + "\""}));
}

TEST_F(VideoGrabberTest, readsItsFileFromAConfiguration)
{
  const auto grabber = boost::make_shared<VideoGrabber>(writeVideo(folder, "video.avi", 5), false, 3);
  aux::ConfigurationNode node;
  grabber->writeConfiguration(node);
  // Without a stored name the copy must keep its default one, as the last check shows.
  node.erase("name");
  const auto copy = boost::make_shared<VideoGrabber>();
  int changes = 0;
  QObject::connect(copy.get(), &VideoGrabber::doVideoChanged, [&] { ++changes; });
  copy->readConfiguration(node);
  // File, looping and speed are all read from the node, yet listeners hear of one change only.
  EXPECT_EQ(changes, 1);
  EXPECT_EQ(copy->getSourceFile(0), grabber->getSourceFile(0));
  // Three times the 25 frames per second of the file.
  EXPECT_EQ(copy->getFramerate(), 75);
  EXPECT_FALSE(copy->getLooped());
  EXPECT_EQ(copy->getName(), "VideoGrabber");
}

TEST_F(VideoGrabberTest, needsNoFileToBeStored)
{
  aux::ConfigurationNode node;
  VideoGrabber().writeConfiguration(node);
  boost::make_shared<VideoGrabber>()->readConfiguration(node);
  EXPECT_EQ(log.errors(), std::vector<std::string>());
}

TEST_F(VideoGrabberTest, showsItsLastFrameWhileTheFileStalls)
{
  std::ostringstream content;
  content << std::ifstream(writeVideo(folder, "video.avi", 60)).rdbuf(); // Decoders hold some frames back.
  const std::string bytes = content.str();
  const size_t part = bytes.size() * 2 / 3;
  const std::string pipe = folder.filePath("pipe.avi").toStdString();
  // Reading from an empty pipe waits for more data, which makes a file that stalls.
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  std::fstream source(pipe); // for reading too, so that opening it does not wait
  // Nobody reads yet, so this part has to fit into the pipe's buffer, or the write would wait for
  // ever.
  source.write(bytes.data(), part).flush();

  VideoGrabber grabber(pipe);
  ASSERT_TRUE(grabber.applyParameter());
  const auto begin = std::chrono::steady_clock::now();
  // Far more grabs than there are frames, so most of them find nothing new.
  for (int i = 0; i < 1000; ++i)
    grabber.grab();
  // A grab that waited for the stalled pipe would never come back, as the rest is written only
  // afterwards.
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(2));
  const int last = frameOf(grabber.getImage(0));
  source.write(bytes.data() + part, bytes.size() - part).flush();
  // Playing goes on with the frame after the one last shown. The grey values repeat after 25
  // frames, so 24 is followed by 0.
  EXPECT_EQ(nextFrame(grabber), (last + 1) % 25);
}
