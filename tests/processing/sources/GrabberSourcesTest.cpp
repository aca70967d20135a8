// The steps that show pictures, videos and what cameras see.
#include "auxiliaries/annotation/ColorSpace.h"
#include "tests/LogRecorder.h"
#include "tests/devices/sensors/TestCamera.h"
#include "tests/devices/sensors/VideoFile.h"
#include "tests/processing/groups.h"
#include "tests/waitFor.h"

#include <atomic>
#include <opencv2/imgcodecs.hpp>
#include <thread>

using namespace lirka;
using test::equalMatrices;
using test::StepTester;

namespace
{
// The output must hold a matrix that carries a ColorSpace annotation.
std::string colorsOf(const StepTester& step, const std::string& output)
{
  const auto data = boost::dynamic_pointer_cast<const aux::MatData>(step->getOutput(output));
  return data->getAnnotation<aux::annotation::ColorSpace>()->getChannelCode();
}
}

TEST(Picture, showsTheChosenFileAndLetsTheStepsBehindItCompute)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  const std::string file = folder.filePath("picture.png").toStdString();
  // The sizes differ as well as the colors, so a new file also changes the properties of the
  // output.
  const cv::Mat red(2, 3, CV_8UC3, cv::Scalar(0, 0, 200)), green(4, 3, CV_8UC3, cv::Scalar(0, 100, 0));
  cv::imwrite(file, red);

  StepTester picture("lirka.processing.sources.Picture");
  EXPECT_EQ(colorsOf(picture, "Picture"), "Gr");
  picture->callReset();
  EXPECT_TRUE(log.errors().empty()) << "No file was chosen yet.";
  // Counts the announcements from here on: a new size and new color channels together must make
  // one.
  int fired = 0;
  const auto connection = picture->connectToOutputPropertiesChangedSignal([&](const std::string&) { ++fired; });
  picture.set("PictureGrabber.channels[0].filename", file);
  EXPECT_TRUE(equalMatrices(red, picture.output("Picture")));
  EXPECT_EQ(colorsOf(picture, "Picture"), "BGR");
  EXPECT_EQ(fired, 1);

  cv::imwrite(file, green);
  // The file has changed under the same name, and the reset reads it again. A missing file, as
  // below, leaves the last picture in place and logs an error.
  picture->callReset();
  EXPECT_TRUE(equalMatrices(green, picture.output("Picture")));
  picture.set("PictureGrabber.channels[0].filename", "/missing.png");
  picture.trigger();
  EXPECT_TRUE(equalMatrices(green, picture.output("Picture")));
  EXPECT_FALSE(log.errors().empty());
}

// The video has 25 frames a second, as the 75 at threefold speed in the next test show. A frame
// thus lasts four steps of 0.01 s, or two at double speed.
TEST(Video, playsAtThePaceOfTheArchitecture)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  StepTester video("lirka.processing.sources.Video");
  // The second that passes before there is a file must not count, so the video begins with frame
  // 0.
  video.advance(1).set("VideoGrabber.channels[0].filename", writeVideo(folder, "video.avi", 20));
  const auto countStepsUntil = [&](int frame) {
    int steps = 0;
    // Gives up after 1000 steps, so that a frame which does not come fails the test instead of
    // hanging it.
    for (; frameOf(video.output("Video")) != frame && steps < 1000; ++steps)
      video.advance(0.01);
    return steps;
  };
  EXPECT_EQ(frameOf(video.output("Video")), 0);
  // On a busy machine a frame may come one grab later.
  EXPECT_NEAR(countStepsUntil(8), 8 * 4 + 3, 4);
  video.set("VideoGrabber.speed factor", "2");
  EXPECT_NEAR(countStepsUntil(16), 8 * 2 + 1, 4);
  video->callReset();
  EXPECT_EQ(frameOf(video.output("Video")), 0);
}

TEST(Video, saysWhatStepSizeItNeedsForAllFrames)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  StepTester video("lirka.processing.sources.Video");
  video.set("VideoGrabber.channels[0].filename", writeVideo(folder, "video.avi", 20));
  // Time for 50 frames in one step. The steps of 20 ms after it are half as long as a frame, which
  // leaves room to catch up.
  video.advance(2);
  for (int i = 0; i < 100; ++i)
    video.advance(0.02);
  EXPECT_EQ(log.warnings(), std::vector<std::string>()) << "It makes up for a single long step.";
  // At 75 frames a second a frame lasts 13.3 ms, less than a step, so the lag grows with each one.
  video.set("VideoGrabber.speed factor", "3");
  for (int i = 0; i < 100; ++i)
    video.advance(0.02);
  EXPECT_EQ(log.warnings(),
            std::vector<std::string>{"The video plays too slowly. There is at most one frame in each step, and 75 "
                                     "frames a second need a step size of at most 13 ms."});

  // At a tenth of the speed a frame lasts 0.4 s. The step of 0.2 s below therefore brings no new
  // frame, unless the lag from before lives on.
  video.set("VideoGrabber.speed factor", "0.1").advance(0.02);
  const int frame = frameOf(video.output("Video"));
  video.advance(0.2);
  EXPECT_EQ(frameOf(video.output("Video")), frame) << "It hurries to make up for the lag.";

  video.set("VideoGrabber.channels[0].filename", writeVideo(folder, "other.avi", 20));
  // 10 s at this speed are 10 ms of video. Counted at full speed they would be 250 frames, and
  // each of the ten steps below would bring one, instead of the 5 that fit into 0.2 s.
  video.set("VideoGrabber.speed factor", "0.001").advance(10);
  video.set("VideoGrabber.speed factor", "1");
  for (int i = 0; i < 10; ++i)
    video.advance(0.02);
  EXPECT_LE(frameOf(video.output("Video")), 6) << "It hurries to make up for the time in which it was slow.";
}

TEST(Video, recordsWhatItShows)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  StepTester video("lirka.processing.sources.Video");
  const auto record = video->getParameterAs<aux::BoolParameter>("record");
  // Without a file there is nothing to record, which gives a warning. After a file is chosen, the
  // switch is found off and a second warning has come.
  record->setValue(true);
  EXPECT_EQ(log.warnings(), std::vector<std::string>{"Can't record: No valid channels"});

  video.set("VideoGrabber.channels[0].filename", writeVideo(folder, "video.avi", 20));
  EXPECT_FALSE(record->getValue());
  EXPECT_EQ(log.warnings().size(), 2u) << "Users believe that a file which says \"record\" records.";
  const std::string file = folder.filePath("record.avi").toStdString();
  video.set("VideoGrabber.channels[0].record file", file);
  record->setValue(true);
  // A step of 50 ms is longer than the 40 ms of a frame, so each brings a new one and the record
  // holds five.
  for (int i = 0; i < 5; ++i)
    video.advance(0.05);
  record->setValue(false);
  EXPECT_EQ(cv::VideoCapture(file, cv::CAP_FFMPEG).get(cv::CAP_PROP_FRAME_COUNT), 5);

  video.set("VideoGrabber.channels[0].record file", folder.filePath("missing/record.avi").toStdString());
  // When the file cannot be written, the switch goes back by itself, an error counts the channels
  // that record, and a warning names the path.
  record->setValue(true);
  EXPECT_FALSE(record->getValue());
  EXPECT_EQ(log.errors(),
            std::vector<std::string>{"Error while start recording! Start recording: only 0 of 1 recording!"});
  EXPECT_NE(log.warnings().back().find("missing/record.avi. Its folder must exist"), std::string::npos);
}

TEST(Video, bearsChangesWhileItPlays)
{
  const LogRecorder log;
  const QTemporaryDir folder;
  // Of unlike length, so a change from the second to the first can come at a frame that the first
  // does not have.
  const std::string files[] = {writeVideo(folder, "first.avi", 5), writeVideo(folder, "second.avi", 20)};
  StepTester video("lirka.processing.sources.Video");
  video.set("VideoGrabber.channels[0].record file", folder.filePath("record.avi").toStdString());
  const auto record = video->getParameterAs<aux::BoolParameter>("record");
  std::atomic<bool> isPlaying{true};
  std::thread trigger([&] {
    while (isPlaying)
    {
      video.advance(0.05);
      std::this_thread::sleep_for(
        std::chrono::milliseconds(1)); // Triggers pause as well, else others hardly get a lock.
    }
  });
  // These changes can meet the other thread at any point of its step. Even rounds play the first
  // file at speed 1, odd ones the second at speed 2.
  for (int i = 0; i < 20; ++i)
  {
    video.set("VideoGrabber.channels[0].filename", files[i % 2]);
    record->setValue(true);
    video.set("VideoGrabber.speed factor", std::to_string(1 + i % 2));
    video->callReset();
    record->setValue(false);
  }
  // The thread runs until it sees this, so it must precede the join.
  isPlaying = false;
  trigger.join();
  EXPECT_EQ(log.errors(), std::vector<std::string>());
  EXPECT_NE(frameOf(video.output("Video")), -1);
}

TEST(Camera, opensTheCameraWhenItIsStartedAndThenFollowsIt)
{
  const LogRecorder log;
  StepTester step("lirka.processing.sources.Camera");
  const auto channel = step->getConfigurableChild("CameraGrabber.channels[0]");
  const std::shared_ptr<TestCamera> camera = TestCamera::attachTo(channel);
  EXPECT_EQ(step.operator->(),
            step->getParameter("CameraGrabber.channels[0].properties.gain.mode")->getNamedConfigurableOwner())
    << "Only edits of what belongs to an element can be undone.";
  // Time alone does not open the camera; callOnStart does, and a picture is there before the next
  // step.
  step.advance(0.01);
  EXPECT_TRUE(step.output("camera").empty());

  step->callOnStart();
  const int first = TestCamera::numberOf(step.output("camera"));
  EXPECT_EQ(colorsOf(step, "camera"), "BGR");
  step.advance(0.01);
  EXPECT_GT(TestCamera::numberOf(step.output("camera")), first);

  // Whoever plugs it in again resets the step or applies its parameters.
  const std::function<void()> remedies[] = {[&] { step->callReset(); }, [&] { step->callAction("apply parameter"); }};
  for (const auto& remedy : remedies)
  {
    // The loss may show after some steps, hence the wait. Either remedy must open the camera again
    // and clear the fault.
    camera->isUnplugged = true;
    EXPECT_TRUE(waitFor([&] { return step.advance(0.01)->getState() == proc::Triggerable::STATE_FAULT; }));
    camera->isUnplugged = false;
    remedy();
    EXPECT_EQ(step->getState(), proc::Triggerable::STATE_ACTIVE);
  }
  // Once at the start and once for each of the two remedies. A reset of a working camera does not
  // open it again, but another ID does.
  EXPECT_EQ(camera->timesOpened, 3);
  step->callReset();
  EXPECT_EQ(camera->timesOpened, 3);
  step.set("CameraGrabber.channels[0].camera ID", "1");
  EXPECT_EQ(camera->timesOpened, 4);
}

TEST(Camera, holdsUpNobodyWhenItStalls)
{
  const LogRecorder log;
  // Lives outside the block, so that it outlasts the step and can stay stalled while the step is
  // removed.
  std::shared_ptr<TestCamera> camera;
  std::chrono::steady_clock::time_point begin;
  {
    StepTester step("lirka.processing.sources.Camera");
    camera = TestCamera::attachTo(step->getConfigurableChild("CameraGrabber.channels[0]"));
    step->callOnStart();
    camera->isStalled = true;
    // Counts from the stall on, through 100 steps and the removal of the step.
    begin = std::chrono::steady_clock::now();
    for (int i = 0; i < 100; ++i)
      step.advance(0.01);
    EXPECT_EQ(step->getState(), proc::Triggerable::STATE_ACTIVE);
  } // which removes the step
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(2));
  camera->isStalled = false;
}
