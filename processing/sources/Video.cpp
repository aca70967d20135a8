/*
 * Plays a video by asking in each step whether the next frame is due. compute() takes the time
 * from its StepTime arguments and lets mPace compare it with mFramePeriod. The grabber's signals
 * keep both up to date: a new video starts again at its first frame, while a new speed only
 * changes the period.
 */
#include "devices/sensors/visual/VideoGrabber.h"

#include "processing/ElementDeclarationTemplate.h"
#include "processing/FramePace.h"
#include "processing/exceptions.h"
#include "processing/sources/GrabberBase.h"

namespace lirka::proc::sources
{
/// Plays a video file at its own pace, in the time of the architecture.
class Video : public GrabberBase
{
public:
  // The grabber is made here and passed on because the base class, which is constructed before
  // mVideoGrabber, needs the same one.
  Video() : Video(boost::make_shared<VideoGrabber>()) {}

private:
  using VideoGrabber = dev::sensors::visual::VideoGrabber;

  explicit Video(const boost::shared_ptr<VideoGrabber>& grabber)
    : GrabberBase(true, "Video", "VideoGrabber", grabber),
      mVideoGrabber(grabber)
  {
    connect(grabber.get(), &VideoGrabber::doVideoChanged, this, &Video::updateVideo);
    connect(grabber.get(), &VideoGrabber::doSpeedFactorChanged, this, &Video::updateSpeedFactor);
  }

  void compute(const Arguments& arguments) override
  {
    if (!mVideoGrabber->isCreated())
      return;
    const auto* stepTime = dynamic_cast<const StepTime*>(&arguments);
    if (!stepTime)
      LIRKA_THROW(InvalidArgumentsException, "Bad arguments passed to dynamics. Expected StepTime.");
    const double time = stepTime->getStepTime().value();
    if (const std::string advice = mPace.noticeLag(time, mFramePeriod); !advice.empty())
      logWarning("The video plays too slowly. " + advice, "lirka::proc::sources::Video::compute()");
    if (mPace.isDue(time, mFramePeriod))
      grabImage();
  }

  void reset() override
  {
    // When the file cannot be reopened, period and pace stay as they were.
    if (reopen(mVideoGrabber->getSourceFile(0), "Couldn't load video file", "lirka::proc::sources::Video::reset()"))
      showFirstFrame();
  }

  void updateVideo()
  {
    changeData([this] { showFirstFrame(); });
    updateRecord();
  }

  void showFirstFrame()
  {
    showImage();
    // In seconds per frame: 25 frames per second give 0.04.
    mFramePeriod = 1 / mVideoGrabber->getFramerate();
    mPace = {};
  }

  void updateSpeedFactor()
  {
    changeData([this] {
      mFramePeriod = 1 / mVideoGrabber->getFramerate();
      // Unlike showFirstFrame(), this keeps the pace and drops only the lag, since the video goes
      // on from where it is.
      mPace.forgetLag(mFramePeriod);
    });
  }

  const boost::shared_ptr<VideoGrabber> mVideoGrabber;
  double mFramePeriod = 0; // in seconds
  FramePace mPace;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Video>(
  {"lirka.processing.sources.Video", "Sources", ":/steps/video_grabber.svg",
   "Reads a video file and outputs the frames. Note: Supported formats depend on your version of OpenCV."});
}
}
