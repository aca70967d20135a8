/*
 * Keeps slow files from holding up their users: opening, reading, seeking and asking for
 * properties run as work in mThread, and callers wait for the results only for a limited time.
 * mNext holds the one frame that is read ahead. receive() takes it and requests the following one,
 * while restart() and setPosition() discard it. Each piece of work shares the ownership of File,
 * which therefore outlives the reader if work is still going on.
 */
#include "devices/sensors/visual/VideoReader.h"

#include "devices/sensors/visual/VideoWriter.h"
#include "devices/sensors/visual/exceptions.h"

namespace lirka::dev::sensors::visual
{
using namespace std::chrono_literals;

struct VideoReader::File
{
  /// Returns whether there was a frame.
  bool read(Frame& frame)
  {
    const bool isRead = video.read(frame.image);
    frame.position = video.get(cv::CAP_PROP_POS_FRAMES);
    return isRead;
  }

  /// Nothing also for a file without a frame that can be read: damaged ones are passed over.
  std::optional<Frame> open()
  {
    video = openVideo(path);
    Frame frame;
    return video.isOpened() && read(frame) ? std::make_optional(frame) : std::nullopt;
  }

  Frame readNext(unsigned int frameCount)
  {
    Frame frame;
    if (read(frame))
    {
      lastFailure = NONE;
      return frame;
    }
    // Some files have fewer frames than they say.
    frame.isBehindEnd = (frameCount > 0 && frame.position >= frameCount - 1.0) || frame.position == lastFailure;
    // Two failures at the same position mean the end. If frame 7 of 100 fails, the video is sent
    // to 8; if the next failure is at 7 again, nothing more comes, but at 8 it is just another
    // damaged frame to pass over. A frame that was read in between clears the memory.
    lastFailure = frame.position;
    if (!frame.isBehindEnd)
      video.set(cv::CAP_PROP_POS_FRAMES, frame.position + 1); // past a frame that is damaged
    return frame;
  }

  Frame readFirst()
  {
    lastFailure = NONE;
    Frame frame;
    video.set(cv::CAP_PROP_POS_FRAMES, 0);
    // The position is asked for because seeking back may fail without notice. Then, or when the
    // read fails, the file is opened anew; if that fails too, the result is an empty frame.
    const bool isAtStart = video.get(cv::CAP_PROP_POS_FRAMES) == 0;
    if (isAtStart && read(frame))
      return frame;
    return open().value_or(Frame()); // Not every format can go back.
  }

  static constexpr double NONE = -1;

  const std::string path;
  cv::VideoCapture video;
  double lastFailure = NONE;
};

VideoReader::VideoReader(const std::string& file) : mFile(new File{file, {}}) {}

VideoReader::~VideoReader()
{
  // Closing may take long as well, so the last reference belongs to the thread.
  mThread.begin([file = std::move(mFile)] {});
}

std::optional<cv::Mat> VideoReader::open()
{
  auto result = mThread.begin([file = mFile] { return file->open(); });
  const std::optional<Frame> first = result.wait_for(3s) == std::future_status::ready ? result.get() : std::nullopt;
  if (!first)
    return std::nullopt;
  mPosition = first->position;
  // Asked for once and kept, so that getFrameRate() never waits for the thread.
  mFrameRate = getProperty(cv::CAP_PROP_FPS);
  return first->image;
}

double VideoReader::getProperty(int id)
{
  auto result = mThread.begin([file = mFile, id] { return file->video.get(id); });
  if (result.wait_for(1s) != std::future_status::ready)
    LIRKA_THROW(GrabberGrabException, "The video does not answer.");
  return result.get();
}

template<class Work> void VideoReader::request(Work work)
{
  mNext = mThread.begin(std::move(work));
  // Patience counts from the request, not from the call that waits. A user who was busy for 150 ms
  // waits at most another 50, and after 200 ms receive() only looks whether the frame has come.
  mEndOfPatience = std::chrono::steady_clock::now() + 200ms;
}

std::optional<VideoReader::Frame> VideoReader::receive(unsigned int frameCount)
{
  // Nothing is under way after open(), after setPosition() or after a frame without an image.
  if (!mNext.valid())
    requestNext(frameCount);
  if (mNext.wait_until(mEndOfPatience) != std::future_status::ready)
    return std::nullopt;
  const Frame frame = mNext.get();
  // Nothing is read ahead here, and the position stays. At the end the caller may restart;
  // otherwise the next call makes a new request.
  if (frame.image.empty())
    return frame;
  mPosition = frame.position;
  requestNext(frameCount);
  return frame;
}

void VideoReader::requestNext(unsigned int frameCount)
{
  request([file = mFile, frameCount] { return file->readNext(frameCount); });
}

void VideoReader::restart()
{
  request([file = mFile] { return file->readFirst(); });
}

void VideoReader::setPosition(double frame)
{
  // The frame read ahead belongs to the old position. The new one is stored at once, so
  // getPosition() need not wait until the thread has moved the video.
  mNext = {};
  mPosition = frame;
  mThread.begin([file = mFile, frame] {
    file->lastFailure = File::NONE;
    file->video.set(cv::CAP_PROP_POS_FRAMES, frame);
  });
}
}
