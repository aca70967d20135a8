#include "devices/sensors/camera/backends/BackendCvVideoCapture.h"

#include "devices/sensors/camera/Channel.h"
#include "devices/sensors/camera/Setting.h"
#include "devices/sensors/camera/VideoMode.h"

#include <mutex>

namespace lirka::dev::sensors::camera
{
namespace
{
std::unique_ptr<cv::VideoCapture> openCamera(unsigned int id)
{
  constexpr unsigned int HIGHEST_ID = 99; // Beyond it, OpenCV takes a part of the number for the way to open it.
  auto camera = std::make_unique<cv::VideoCapture>();
  if (id > HIGHEST_ID || camera->open(id, cv::CAP_V4L2))
    return camera;
  // The other ways load drivers by a library that crashes when two threads do so.
  static std::mutex mutex;
  const std::lock_guard<std::mutex> guard(mutex);
  camera->open(id, cv::CAP_ANY);
  return camera;
}
}

void BackendCvVideoCapture::createCaptureObject()
{
  const unsigned int id = getChannel().getCameraId();
  open([id] { return openCamera(id); },
       "CvVideoCapture-Backend error: Couldn't create capture object for camera with ID " + std::to_string(id));
}

void BackendCvVideoCapture::applySettingsToCamera()
{
  const unsigned int mode = getChannel().getVideoMode();
  if (mode != VideoMode::MODE_NOT_SET)
    setPropertyToCamera(Setting::MODE, mode);
}
}
