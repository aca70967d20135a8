/*
 * Drives the base class Grabber through a subclass whose hooks paint grey images and note their
 * calls, so that opening, grabbing, naming, recording and cleaning up need no device. Tests steer
 * the hooks through atomics, because a grab may run on the grabber's own thread or on one from
 * std::async while the test changes them. Results come back as image brightness, as the text of
 * events, as logged messages or, through messageOf, as the text of exceptions.
 */
#include "devices/sensors/visual/Grabber.h"

#include "devices/sensors/visual/RecordingFormat.h"
#include "tests/LogRecorder.h"
#include "tests/waitFor.h"

#include <QTemporaryDir>
#include <future>
#include <gtest/gtest.h>
#include <opencv2/imgcodecs.hpp>

using namespace lirka;
using namespace lirka::dev::sensors::visual;
using namespace std::chrono_literals;

namespace
{
/// Its images are grey, brighter with each grab.
class TestGrabber : public Grabber
{
public:
  TestGrabber() : Grabber("Eye", boost::make_shared<GrabberChannel>()) {}
  // The number only selects the constructor with two channels; its value is ignored.
  explicit TestGrabber(int)
    : Grabber("Eyes", boost::make_shared<GrabberChannel>(), boost::make_shared<GrabberChannel>())
  {}
  // Must happen here: once the base destructor runs, virtual calls no longer reach the hooks of
  // this class.
  ~TestGrabber() override { doCleanUp(); }

  // One comparison with this text checks both the number and the order of the hooks' calls.
  std::string events;
  std::atomic<int> grabs{0};
  // Bit n lets channel n fail: 1 stands for channel 0 alone, 3 for both channels.
  std::atomic<int> failingChannels{0}; // as bits
  std::atomic<bool> canBeCreated{true};
  std::atomic<bool> isAtWork{false};
  std::atomic<bool> isHeld{false};
  // Not atomic, so it has to be set before another thread grabs.
  std::chrono::milliseconds duration{0};

private:
  void onCreateGrabber() override
  {
    // Noted before the exception, so that a failed attempt leaves its "create " too.
    events += "create ";
    if (!canBeCreated)
      LIRKA_THROW(CreateGrabberException, "no light");
    // Black images make the channels non-empty before the first grab.
    for (unsigned int i = 0; i < getNumChannels(); ++i)
      setImage(i, cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(0)));
  }
  void onCloseGrabber() override { events += "close "; }
  void onCleanUp() override { events += "clean "; }
  void onGrab(unsigned int channel) override
  {
    // Is not reset, so it tells that a grab has begun at some time, not that one is going on.
    isAtWork = true;
    std::this_thread::sleep_for(duration);
    // Keeps a grab unfinished for as long as a test needs it.
    while (isHeld)
      std::this_thread::sleep_for(1ms);
    // Leaves before the image and the counter change, so grabs counts successful channels only.
    if (failingChannels & (1 << channel))
      LIRKA_THROW(GrabberGrabException, "blinded");
    // The first grab gives 10, the second 20. From the 26th on, the value stays at 255, where
    // OpenCV limits it.
    getImageMat(channel) = cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(10 * ++grabs));
  }
  std::string onGetSourceInfo(unsigned int channel) override { return "source " + std::to_string(channel); }
};

// Exceptions of other types pass through and fail the test. If nothing is thrown, the returned
// text differs from the expected message, which shows up in the comparison.
template<class Exception, class Function> std::string messageOf(const Function& function)
{
  try
  {
    function();
  }
  catch (const Exception& exception)
  {
    return exception.getMessage();
  }
  return "no exception";
}
}

TEST(Grabber, opensAnewAndTellsWhyItCannot)
{
  const LogRecorder log;
  TestGrabber grabber;
  EXPECT_TRUE(grabber.applyParameter());
  EXPECT_EQ(grabber.getSourceInfo(0), "source 0");
  grabber.canBeCreated = false;
  EXPECT_FALSE(grabber.applyParameter());
  // The first call adds "create ". The second adds "close create close ": it closes what was open,
  // tries to create, and closes again after the exception.
  EXPECT_EQ(grabber.events, "create close create close ");
  EXPECT_EQ(log.errors(), std::vector<std::string>{"no light"});
  EXPECT_EQ(log.warnings(), std::vector<std::string>{"Eye: Couldn't apply Parameter! Change Parameter and try again."});
  EXPECT_FALSE(grabber.isCreated());
  EXPECT_TRUE(grabber.getImage(0).empty());
  EXPECT_EQ(grabber.getSourceInfo(0), "");
}

TEST(Grabber, grabsTheOtherChannelsWhenOneFails)
{
  const LogRecorder log;
  TestGrabber grabber(2);
  for (const auto& [failing, reason] : {std::pair(1, "Channel 0: cvCapture.read() error!"),
                                        {3, "Channel 0: cvCapture.read() error!\nChannel 1: cvCapture.read() error!"}})
  {
    // Needed in each round, because the failed grab of the round before has closed the grabber.
    grabber.applyParameter();
    grabber.grabs = 0;
    grabber.failingChannels = failing;
    EXPECT_EQ(messageOf<GrabberGrabException>([&] { grabber.grab(); }),
              std::string("[Grabber::grab] Error in grabber \"Eyes\" on grabbing: ") + reason);
    // With 1, channel 1 is still grabbed after channel 0 has failed, so the count is 1. With 3 it
    // stays 0.
    EXPECT_EQ(grabber.grabs, failing == 1);
    EXPECT_FALSE(grabber.isCreated());
  }
  EXPECT_EQ(messageOf<aux::IndexOutOfRangeException>([&] { grabber.getImage(5); }),
            "Channel 5is out of range! Only channel 0..1 available");
}

TEST(Grabber, measuresTheFrameRateOfItsThread)
{
  TestGrabber grabber;
  grabber.applyParameter();
  grabber.setFramerate(100);
  grabber.startGrabber();
  // A rate can be measured only after some grabs, hence the wait. The bounds are wide because the
  // timing of threads varies with the load of the machine.
  EXPECT_TRUE(waitFor([&] { return grabber.getMeasuredFramerate() > 1; }));
  EXPECT_LT(grabber.getMeasuredFramerate(), 1000);
  // A new rate has to take effect without stopping the thread.
  grabber.setFramerate(200);
  EXPECT_TRUE(grabber.isRunning());
  EXPECT_DOUBLE_EQ(grabber.getFramerate(), 200);
  grabber.stopGrabber();
  EXPECT_EQ(grabber.getMeasuredFramerate(), 0);
}

TEST(Grabber, isOpenedAnewWhileItsThreadGrabsSlowly)
{
  const LogRecorder log;
  TestGrabber grabber;
  // At 1000 grabs per second one is due each millisecond, but each takes five. The thread is
  // therefore nearly always inside a grab when the grabber is opened anew.
  grabber.duration = 5ms;
  grabber.setFramerate(1000);
  for (int i = 0; i < 20; ++i)
  {
    ASSERT_TRUE(grabber.applyParameter());
    grabber.startGrabber();
    const int before = grabber.grabs;
    // Shows that the thread still grabs after the opening. Comparing with the count from before
    // makes grabs of earlier rounds irrelevant.
    ASSERT_TRUE(waitFor([&] { return grabber.grabs > before; }));
  }
  // The thread has no caller who could catch the exception, so the failure must show as a log
  // entry, a stopped thread and a closed grabber.
  grabber.failingChannels = 1;
  EXPECT_TRUE(waitFor([&] { return !grabber.isRunning() && !grabber.isCreated(); }));
  EXPECT_EQ(log.errors(), std::vector<std::string>{"Eye: Channel 0: cvCapture.read() error!"});
}

TEST(Grabber, tellsOthersNotToWaitBeforeItIsOpenedAnew)
{
  TestGrabber grabber;
  grabber.applyParameter();
  grabber.isHeld = true;
  const auto grab = std::async(std::launch::async, [&] { grabber.grab(); });
  // The opening may start only when the grab is inside onGrab(), or it could come first and meet
  // nobody at work.
  EXPECT_TRUE(waitFor([&] { return grabber.isAtWork.load(); }));
  auto opening = std::async(std::launch::async, [&] { return grabber.applyParameter(); });
  // The grab is still held here, so isCreated() has to turn false before that grab ends.
  EXPECT_TRUE(waitFor([&] { return !grabber.isCreated(); }));
  // Must be reached even if a check above fails. With ASSERT the test would leave while the grab
  // is held, and the destructor of the future would wait for ever.
  grabber.isHeld = false;
  EXPECT_TRUE(opening.get());
  EXPECT_EQ(grabber.events, "create close create ");
}

TEST(Grabber, namesFilesAfterItsChannels)
{
  TestGrabber one;
  TestGrabber two(2);
  // Asks for the last channel: 0 for a single one, 1 for a pair.
  const auto name = [](Grabber& grabber, const std::string& file) {
    grabber.setRecordName(file);
    return grabber.getRecordName(grabber.getNumChannels() - 1);
  };
  EXPECT_EQ(name(one, ""), "./record.avi");
  EXPECT_EQ(name(one, "video"), "video.avi");
  // The channel's number goes in front of the extension.
  EXPECT_EQ(name(two, "shot.mkv"), "shot_ch[1].mkv");
  // The dot in "out.old" belongs to a folder and must not be taken for the start of an extension.
  EXPECT_EQ(name(two, "../out.old/pic"), "../out.old/pic_ch[1].avi");
  // A name given to one channel gets no channel number, only the missing extension.
  two.setSnapshotName(1, "./left");
  EXPECT_EQ(two.getSnapshotName(1), "./left.jpg");
}

TEST(Grabber, savesSnapshotsOrSaysWhyNot)
{
  const QTemporaryDir folder;
  const std::string file = folder.filePath("shot.png").toStdString();
  TestGrabber grabber;
  grabber.setSnapshotName(file);
  // Nothing has been opened yet, so there is no image to save.
  EXPECT_EQ(messageOf<GrabberSnapshotException>([&] { grabber.saveSnapshotAllCams(); }),
            "[Grabber::saveSnapshot] Channel 0: Image matrix is empty!");
  grabber.applyParameter();
  grabber.grab();
  grabber.saveSnapshotAllCams();
  // The first grab paints 10, and PNG keeps it exactly, so no tolerance is needed.
  EXPECT_EQ(cv::imread(file).at<cv::Vec3b>(0, 0)[0], 10);
  grabber.setSnapshotName(folder.filePath("missing/shot.png").toStdString());
  EXPECT_THROW(grabber.saveSnapshotAllCams(), GrabberSnapshotException);
}

TEST(Grabber, recordsEachGrabUntilItIsStopped)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  const std::string file = folder.filePath("record.avi").toStdString();
  TestGrabber grabber;
  grabber.setRecordName(file);
  grabber.applyParameter();
  for (const double rate : {25, 5000}) // A grabber without anything else to do is very fast.
  {
    grabber.startRecording(rate, RecordingFormat::RECORD_RAW, true, false);
    for (int i = 0; i < 7; ++i)
      grabber.grab();
    grabber.stopRecording();
    // This grab comes after the stop and must not become an eighth frame.
    grabber.grab();
    cv::VideoCapture video(file, cv::CAP_FFMPEG);
    EXPECT_EQ(video.get(cv::CAP_PROP_FRAME_COUNT), 7);
    // Rates above 1000 are cut: 5000 is stored as 1000, while 25 stays.
    EXPECT_EQ(video.get(cv::CAP_PROP_FPS), std::min(rate, 1000.0));
  }
  // The second round used the same name, so the first recording was moved aside. Its rate of 25
  // tells it from the newer one.
  EXPECT_EQ(cv::VideoCapture(folder.filePath("record_1.avi").toStdString(), cv::CAP_FFMPEG).get(cv::CAP_PROP_FPS), 25);

  // With the last argument true, recording also starts the grabber's thread, and stopRecording()
  // ends it again.
  grabber.startRecording(25, RecordingFormat::RECORD_RAW, true, true);
  EXPECT_TRUE(grabber.isRunning());
  grabber.stopRecording();
  EXPECT_FALSE(grabber.isRunning());

  grabber.setRecordName(folder.filePath("missing/record.avi").toStdString());
  EXPECT_EQ(
    messageOf<GrabberRecordingException>([&] { grabber.startRecording(25, RecordingFormat::RECORD_RAW, true, false); }),
    "Start recording: only 0 of 1 recording!");
}

TEST(Grabber, isCleanedUpOnceAndNeverHoldsUpAnEmergency)
{
  const LogRecorder log;
  TestGrabber grabber;
  TestGrabber stalled;
  // Longer than the two seconds allowed below, so a cleanup that waited for this grab to end would
  // fail the test.
  stalled.duration = 2500ms;
  stalled.applyParameter();
  stalled.startGrabber();
  ASSERT_TRUE(waitFor([&] { return stalled.isAtWork.load(); }));
  const auto begin = std::chrono::steady_clock::now();
  Grabber::emergencyCleanup();
  EXPECT_LT(std::chrono::steady_clock::now() - begin, 2s);
  // The second call must not add another "clean " to the events.
  Grabber::emergencyCleanup();
  EXPECT_EQ(grabber.events, "clean ");
}
