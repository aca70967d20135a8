#pragma once

#include <mutex>
#include <opencv2/videoio.hpp>
#include <string>

namespace lirka::dev::sensors::visual
{
/// Opens a file by its name only: a name never becomes a stream's address or the description of a pipeline.
cv::VideoCapture openVideo(const std::string& file);

/// Writes one video file, which is finished when the writer is closed or destroyed.
class VideoWriter
{
public:
  VideoWriter();
  VideoWriter(const VideoWriter&) = delete;
  VideoWriter& operator=(const VideoWriter&) = delete;
  ~VideoWriter();

  /// Finishes the files of all writers, from any thread, before the process ends without destroying them.
  static void closeAll();

  /// The code is that of OpenCV for the format. Returns whether the file could be created. A former one of its name is
  /// kept under another.
  bool open(const std::string& file, unsigned int code, double frameRate, cv::Size size, bool isColored);
  void close();
  bool isOpened() const;
  /// All frames of a video have one size: others are left out, which is logged once. Colours are converted.
  void write(const cv::Mat& frame);

private:
  mutable std::timed_mutex mMutex;
  cv::VideoWriter mWriter;
  std::string mFile;
  cv::Size mSize;
  bool mIsColored = true;
  bool mHasComplained = false;
};
}
