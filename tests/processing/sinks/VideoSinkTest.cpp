/*
 * Feeds a VideoSink with still images, lets time pass in steps of chosen length and counts the
 * frames in the file. The frames are counted after callOnStop, which finishes the video. A step
 * writes at most one frame, and at the 10 frames a second set here one falls due every 100 ms; the
 * expected numbers follow from that.
 */
#include "tests/LogRecorder.h"
#include "tests/devices/sensors/VideoFile.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using test::StepTester;

namespace
{
class VideoSinkTest : public testing::Test
{
protected:
  VideoSinkTest() { sink.set("output file name", file).set("frame rate", "10").input("input", image(0)); }

  static cv::Mat image(int brightness) { return cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(brightness)); }

  int countFrames() const { return countFramesOf(file); }
  static int countFramesOf(const std::string& video)
  {
    return cv::VideoCapture(video, cv::CAP_FFMPEG).get(cv::CAP_PROP_FRAME_COUNT);
  }

  // The order of these members matters: the log must listen before the sink exists, file is made
  // from folder, and the sink is destroyed first, while its folder is still there.
  const LogRecorder log;
  const QTemporaryDir folder;
  const std::string file = folder.filePath("video.avi").toStdString();
  StepTester sink{"lirka.processing.VideoSink"};
};
}

TEST_F(VideoSinkTest, writesAFrameWheneverItsTimeHasCome)
{
  sink->callOnStart();
  // 12 steps make 0.48 s, in which frames fall due at 0.1, 0.2, 0.3 and 0.4 s.
  for (int i = 0; i < 12; ++i)
    sink.advance(0.04);
  sink->callOnStop();
  EXPECT_EQ(countFrames(), 4);
}

TEST_F(VideoSinkTest, saysWhenItGetsTooFewFramesAndGivesTheNextVideoNoneTooMany)
{
  sink->callOnStart();
  // 2 s would need 20 frames, but ten steps give 10. If that lag went over to the next video, each
  // of its 12 steps would write a frame.
  for (int i = 0; i < 10; ++i)
    sink.advance(0.2);
  sink->callOnStop();
  EXPECT_EQ(log.warnings(),
            std::vector<std::string>{"The video will play too fast. There is at most one frame in each step, and 10 "
                                     "frames a second need a step size of at most 100 ms."});
  sink->callOnStart();
  for (int i = 0; i < 12; ++i)
    sink.advance(0.04);
  sink->callOnStop();
  EXPECT_EQ(countFrames(), 5);
}

TEST_F(VideoSinkTest, keepsAFinishedVideoUntilThereIsANewOne)
{
  sink->callOnStart();
  for (int i = 0; i < 3; ++i)
    sink.advance(0.2);
  sink->callOnStop();
  StepTester loaded("lirka.processing.VideoSink");
  loaded.set("output file name", file).input("input", image(0));
  // A start and a stop without a step in between must leave the file as it is, and so must the
  // step that sink makes after its own stop.
  loaded->callOnStart();
  loaded->callOnStop();
  sink.advance(0.2);
  EXPECT_EQ(countFrames(), 3);
}

TEST_F(VideoSinkTest, saysOnceWhatItCannotWrite)
{
  sink->callOnStart();
  sink.advance(0.2).input("input", image(1)).advance(0.2);
  EXPECT_TRUE(log.errors().empty());
  sink.set("output file name", folder.filePath("missing/video.avi").toStdString());
  sink->callOnStop();
  sink->callOnStart();
  for (int i = 0; i < 3; ++i)
    sink.advance(0.2);
  EXPECT_EQ(log.errors().size(), 1u);
}

TEST_F(VideoSinkTest, beginsOnceItGetsAFileToWrite)
{
  sink.set("output file name", "");
  sink->callOnStart();
  sink.advance(0.2).set("output file name", file).advance(0.2).advance(0.2);
  sink->callOnStop();
  EXPECT_EQ(countFrames(), 2);
}

TEST_F(VideoSinkTest, beginsAnotherVideoWhenItsSettingsChangeWhileItRuns)
{
  const std::string next = folder.filePath("next.avi").toStdString();
  sink->callOnStart();
  sink.advance(0.11).advance(0.11).set("output file name", next).advance(0.11);
  // The new rate begins another video under the same name, and the one before, with its single
  // frame, is kept as next_1.avi. Steps of 60 ms exceed the 50 ms between frames, so each writes
  // one.
  sink.set("frame rate", "20").advance(0.06).advance(0.06).advance(0.06);
  sink->callOnStop();
  EXPECT_EQ(countFrames(), 2);
  EXPECT_EQ(countFramesOf(folder.filePath("next_1.avi").toStdString()), 1);
  EXPECT_EQ(countFramesOf(next), 3);
  EXPECT_EQ(cv::VideoCapture(next, cv::CAP_FFMPEG).get(cv::CAP_PROP_FPS), 20);
}
