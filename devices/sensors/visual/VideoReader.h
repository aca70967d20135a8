#pragma once

#include "auxiliaries/AbandonableThread.h"

#include <atomic>
#include <chrono>
#include <opencv2/core/mat.hpp>
#include <optional>
#include <string>

namespace lirka::dev::sensors::visual
{
/// Reads one video file in a thread of its own, since a file on a network may not answer for minutes.
/// The operations from receive() on are for one thread at a time; the others are for everybody.
class VideoReader
{
public:
  struct Frame
  {
    cv::Mat image;       // empty when none could be read
    double position = 0; // of the frame after it
    bool isBehindEnd = false;
  };

  explicit VideoReader(const std::string& file);
  ~VideoReader();

  /// Returns the first frame, or nothing when the file is no video or does not answer.
  std::optional<cv::Mat> open();
  /// As the file tells it when it is opened.
  double getFrameRate() const { return mFrameRate; }
  /// A property of OpenCV's video capture. Throws a GrabberGrabException when the file does not answer.
  double getProperty(int id);
  /// Which frame comes next.
  double getPosition() const { return mPosition; }

  /// The next frame, which is read ahead while users are busy with the last one. When the file takes too long for it,
  /// returns nothing, and a later call gets that very frame.
  /// Without a frame count, which is 0 then, the end is where nothing more can be read.
  std::optional<Frame> receive(unsigned int frameCount);
  /// Lets the next call receive the first frame.
  void restart();
  void setPosition(double frame);

private:
  struct File;

  template<class Work> void request(Work work);
  void requestNext(unsigned int frameCount);

  std::shared_ptr<File> mFile; // which only the thread uses
  std::future<Frame> mNext;
  std::atomic<double> mPosition{0};
  double mFrameRate = 0;
  std::chrono::steady_clock::time_point mEndOfPatience;
  aux::AbandonableThread mThread;
};
}
