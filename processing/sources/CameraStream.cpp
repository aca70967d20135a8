#include "auxiliaries/AbandonableThread.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"

#include <condition_variable>
#include <opencv2/videoio.hpp>

namespace lirka::proc::sources
{
namespace
{
constexpr char READING_FAILED[] = "Error reading video stream";

struct News
{
  cv::Mat picture;               // empty when there is no new one
  const char* failure = nullptr; // after which there are no more
};

/// Reads a stream in a thread of its own, since a camera on a network may not answer for minutes. The thread reads all
/// the time, else pictures would queue up on their way and come seconds late.
class StreamReader
{
public:
  explicit StreamReader(const std::string& url) : mStream(new Stream{url})
  {
    mThread.repeat([stream = mStream] { return stream->readNext(); });
  }
  ~StreamReader()
  {
    // Closing may take long as well, so the last reference belongs to the thread.
    mThread.begin([stream = std::move(mStream)] {});
  }

  /// Waits a moment for the next picture when the newest one was received before.
  News receive()
  {
    std::unique_lock<std::mutex> locker(mStream->mutex);
    const auto isDone = [this] { return !mStream->news.picture.empty() || mStream->news.failure; };
    if (mStream->hasChanged.wait_until(locker, mEndOfPatience, isDone))
      mEndOfPatience = findEndOfPatience();
    return {std::exchange(mStream->news.picture, {}), mStream->news.failure};
  }

private:
  struct Stream
  {
    explicit Stream(const std::string& address) : url(address) {}

    /// Returns whether it makes sense to go on.
    bool readNext()
    try
    {
      // Other back ends take an address for the description of a pipeline.
      if (!capture.isOpened() && !capture.open(url, cv::CAP_FFMPEG))
        return tell({{}, "Error opening video stream"});
      if (isFile() && hasPicture())
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
      else if (cv::Mat next; capture.read(next))
        tell({next});
      else
        return tell({{}, READING_FAILED});
      return true;
    }
    catch (const cv::Exception&) // as for a damaged picture; OpenCV has printed it
    {
      return tell({{}, READING_FAILED});
    }

    /// Files wait until somebody wants their next picture. Only they tell how many they have.
    bool isFile() const { return capture.get(cv::CAP_PROP_FRAME_COUNT) > 0; }

    bool hasPicture()
    {
      const std::lock_guard<std::mutex> guard(mutex);
      return !news.picture.empty();
    }

    bool tell(const News& next)
    {
      const std::lock_guard<std::mutex> guard(mutex);
      if (!next.picture.empty())
        news.picture = next.picture;
      news.failure = next.failure;
      hasChanged.notify_all();
      return !next.failure;
    }

    const std::string url;
    cv::VideoCapture capture; // for the thread only

    std::mutex mutex; // guards the rest
    std::condition_variable hasChanged;
    News news;
  };

  using Clock = std::chrono::steady_clock;
  static Clock::time_point findEndOfPatience() { return Clock::now() + std::chrono::milliseconds(200); }

  std::shared_ptr<Stream> mStream;
  Clock::time_point mEndOfPatience = findEndOfPatience();
  aux::AbandonableThread mThread;
};
}

/// Shows a camera that sends its pictures over the network. When it stalls, its last picture stays.
class CameraStream : public Step
{
public:
  CameraStream() : Step(true)
  {
    reset();
    onChangeOf({mURL}, [this] {
      changeData([this] { reset(); });
      onTrigger(ArgumentsPtr(), TriggerPtr());
    });
  }

private:
  void compute(const Arguments&) override
  {
    const auto [picture, failure] = mReader->receive();
    if (!picture.empty())
      mImage->setData(picture);
    else if (failure)
      setState(STATE_FAULT, failure);
  }

  void reset() override { mReader = std::make_unique<StreamReader>(aux::lockedValue(mURL)); }

  const aux::MatDataPtr mImage = declareMatrixOutput("stream", cv::Mat::zeros(1, 1, CV_32F));
  const boost::intrusive_ptr<aux::StringParameter> mURL =
    new aux::StringParameter(this, "URL", "http://127.0.0.1:8080/?action=stream&file=stream.mjpg");
  std::unique_ptr<StreamReader> mReader;
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<CameraStream>({"lirka.processing.sources.CameraStream", "Sources", ":/steps/camera_grabber.svg",
                                "A source that reads images from a camera stream."});
}
}
