/*
 * Records the input into a video file that is opened lazily. Starts, new connections and changed
 * settings only set a flag that a frame is awaited, and the first frame that is due then opens the
 * file with its own size. compute() asks the pace object which frames to write, and drops the
 * others. Apart from the pace, the state is the flag together with whether the writer is open:
 * with neither, computations do nothing.
 */
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "devices/sensors/visual/RecordingFormat.h"
#include "devices/sensors/visual/VideoWriter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/FramePace.h"
#include "processing/Step.h"
#include "processing/exceptions.h"
#include "processing/typecheck/typecheck.h"

#include <atomic>

namespace lirka::proc::sinks
{
/// Writes images into a video file, paced by the time of the architecture. A start, a new connection or another setting
/// begins a new file, though not before there is a frame for it: nobody should lose a recording by loading an
/// architecture.
class VideoSink : public Step
{
public:
  VideoSink() : Step(true)
  {
    declareInput("input")->setCheck(typecheck::Matrix().addAcceptedDimensionality(2).addAcceptedType(CV_8UC3));
    // Closes the current file and waits for a frame again, so the new name or rate takes effect
    // with the next file.
    onChangeOf({mFile, mFrameRate}, [this] {
      onStop();
      onStart();
    });
  }

private:
  void onStart() override
  {
    // If a file is still open, recording goes on in it and no new one is awaited.
    changeData([this] { mIsWaitingForFrame = !mWriter.isOpened(); });
  }

  void onStop() override
  {
    changeData([this] { close(); });
  }

  void inputConnectionChanged(const std::string&) override
  {
    changeData([this] {
      const aux::ConstMatDataPtr input = getMatrixInput("input");
      if (input == mInput)
        return; // It has only got other properties.
      mInput = input;
      close();
      // After a disconnection nothing is awaited, so compute() returns early.
      mIsWaitingForFrame = input != nullptr;
    });
  }

  void compute(const Arguments& arguments) override
  {
    // This is the case after a stop, and also after a file could not be opened.
    if (!mIsWaitingForFrame && !mWriter.isOpened())
      return;
    const auto* stepTime = dynamic_cast<const StepTime*>(&arguments);
    if (!stepTime)
      LIRKA_THROW(InvalidArgumentsException, "Bad arguments passed to video writer. Expected StepTime.");
    const double time = stepTime->getStepTime().value();
    // A frame rate of 30 gives a period of about 0.033.
    const double framePeriod = 1 / mFrameRate->getValue();
    // Time that passed before the first frame of a file must not count as lag in it.
    if (mIsWaitingForFrame)
      mPace.forgetLag(framePeriod);
    if (const std::string advice = mPace.noticeLag(time, framePeriod); !advice.empty())
      logWarning("The video will play too fast. " + advice, "lirka::proc::sinks::VideoSink::compute()");
    // Frames that come before the next one is due are left out, which keeps the video at its frame
    // rate when steps are computed more often.
    if (mPace.isDue(time, framePeriod))
      write(getMatrixInput("input")->getData());
  }

  void write(const cv::Mat& frame)
  {
    if (mIsWaitingForFrame)
      open(frame.size());
    mWriter.write(frame);
  }

  void open(cv::Size size)
  {
    // Cleared before the attempt, so that a failure is reported once and not again for every
    // frame. Another start, connection or setting brings the next attempt.
    mIsWaitingForFrame = false;
    const std::string file = mFile->getAbsolutePath();
    if (!mWriter.open(file, dev::sensors::visual::RecordingFormat::RECORD_MJPG, mFrameRate->getValue(), size, true))
      aux::Singleton<aux::Log>::getInstance()->error("The video \"" + file
                                                       + "\" cannot be written. Its folder must exist, its name must "
                                                         "end with .avi or alike, the frame rate must be "
                                                         "above 0, and frames at least 8 pixels wide.",
                                                     "lirka::proc::sinks::VideoSink::compute()", getFullPath());
  }

  void close()
  {
    mIsWaitingForFrame = false;
    mWriter.close();
  }

  const boost::intrusive_ptr<aux::FileParameter> mFile =
    new aux::FileParameter(this, "output file name", aux::FileParameter::WRITE);
  const boost::intrusive_ptr<aux::DoubleParameter> mFrameRate = new aux::DoubleParameter(this, "frame rate", 30);

  dev::sensors::visual::VideoWriter mWriter;
  // Serves only to tell a new connection from changed properties of the same matrix. Holding the
  // pointer also keeps the address from being reused by another object, which would make the
  // comparison wrong.
  aux::ConstMatDataPtr mInput;
  std::atomic<bool> mIsWaitingForFrame{false}; // Without outputs, nothing keeps a computation and a start apart.
  FramePace mPace;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<VideoSink>(
  {"lirka.processing.VideoSink", "Sinks", ":/steps/video_sink.svg", "Writes its input to a video file."});
}
}
