#include "auxiliaries/AbandonableThread.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"

#include <opencv2/videoio.hpp>

namespace lirka::proc::sources
{
namespace
{
/// Reads a stream in a thread of its own, since a camera on a network may not answer for minutes.
class StreamReader
{
public:
  explicit StreamReader(const std::string& url) : mStream(new Stream{url, {}}) { requestNext(); }
  ~StreamReader()
  {
    // Closing may take long as well, so the last reference belongs to the thread.
    mThread.begin([stream = std::move(mStream)] {});
  }

  bool hasNext()
  {
    if (!mNext.valid())
      requestNext();
    return mNext.wait_until(mEndOfPatience) == std::future_status::ready;
  }

  /// Nothing when the stream cannot be opened, and an empty image when it has broken off.
  std::optional<cv::Mat> takeNext()
  {
    const std::optional<cv::Mat> image = mNext.get();
    if (image && !image->empty())
      requestNext();
    return image;
  }

private:
  struct Stream
  {
    std::optional<cv::Mat> receive()
    {
      // Other back ends take an address for the description of a pipeline.
      if (!capture.isOpened() && !capture.open(url, cv::CAP_FFMPEG))
        return std::nullopt;
      cv::Mat image;
      capture.read(image);
      return image;
    }

    const std::string url;
    cv::VideoCapture capture;
  };

  void requestNext()
  {
    mNext = mThread.begin([stream = mStream] { return stream->receive(); });
    mEndOfPatience = std::chrono::steady_clock::now() + std::chrono::milliseconds(200);
  }

  std::shared_ptr<Stream> mStream; // which only the thread uses
  std::future<std::optional<cv::Mat>> mNext;
  std::chrono::steady_clock::time_point mEndOfPatience;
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
    if (!mReader->hasNext())
      return;
    const std::optional<cv::Mat> image = mReader->takeNext();
    if (!image)
      setState(STATE_FAULT, "Error opening video stream");
    else if (image->empty())
      setState(STATE_FAULT, "Error reading video stream");
    else
      mImage->setData(*image);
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
