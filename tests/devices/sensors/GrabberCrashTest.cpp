// Alone in its program, since a copy of a process lacks the threads that others have started.
#include "devices/sensors/visual/PictureGrabber.h"
#include "devices/sensors/visual/RecordingFormat.h"

#include <QTemporaryDir>
#include <csignal>
#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>

using namespace lirka::dev::sensors::visual;

// The crash takes place in a child process, since the signal ends whichever process raises it. The
// parent then examines the file that the child left behind.
TEST(GrabberDeathTest, finishesRecordingsWhenTheProgramCrashes)
{
  const QTemporaryDir folder;
  const std::string picture = folder.filePath("picture.png").toStdString();
  const std::string record = folder.filePath("record.avi").toStdString();
  cv::imwrite(picture, cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(100)));
  const auto crash = [&] {
    PictureGrabber grabber(picture);
    grabber.setRecordName(record);
    grabber.applyParameter();
    grabber.startRecording(25, RecordingFormat::RECORD_MJPG, true, false);
    for (int i = 0; i < 5; ++i)
      grabber.grab();
    // Without a handler the signal itself would kill the child, and ExitedWithCode(1) would not
    // match.
    Grabber::installCrashHandler();
    std::raise(SIGSEGV);
  };
  EXPECT_EXIT(crash(), ::testing::ExitedWithCode(1), "");
  // Five grabs must give five readable frames, although the crashing path never reaches a
  // stopRecording().
  EXPECT_EQ(cv::VideoCapture(record, cv::CAP_FFMPEG).get(cv::CAP_PROP_FRAME_COUNT), 5);
}
