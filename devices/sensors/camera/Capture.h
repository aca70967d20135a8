#pragma once

#include <functional>
#include <future>
#include <memory>
#include <opencv2/videoio.hpp>
#include <optional>

namespace lirka::dev::sensors::camera
{
/// The way to one camera, which is used in a thread of its own: cameras may stall for seconds. Nobody waits long for an
/// answer, nor for a camera to be closed.
///
/// The thread reads all the time. So the latest picture is fresh, however seldom somebody wants one; drivers would keep
/// the oldest ones.
class Capture
{
public:
  using Open = std::function<std::unique_ptr<cv::VideoCapture>()>;

  /// Closes the last camera before. Returns false when the new one cannot be opened or does not answer.
  bool open(const Open& open);
  void close();
  bool isOpened() const { return std::atomic_load(&mCamera) != nullptr; }

  /// A capture property of OpenCV, or -1 when the camera is closed or does not answer.
  double get(unsigned int id) const;
  /// Returns whether the camera takes the value. What it has adjusted by itself, it leaves to the user from now on.
  bool set(unsigned int id, double value);
  /// Lets the camera adjust the property by itself, if it can.
  void setAutomatic(unsigned int id);

  /// From now on there are pictures. The first one may take a while.
  void startReading();
  /// The latest picture, unless it was received before: then it waits a moment for the next one, and returns nothing
  /// when the camera takes too long for it. An empty picture says that there are no more.
  std::optional<cv::Mat> receive();

private:
  struct Device;
  struct Camera;

  template<class Result> Result ask(const std::function<Result(cv::VideoCapture&)>& question, Result otherwise) const;

  std::shared_ptr<Camera> mCamera;    // none while it is closed
  std::future<void> mReleaseOfDevice; // by the last thread that used one
};
}
