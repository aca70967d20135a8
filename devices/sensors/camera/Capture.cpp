#include "devices/sensors/camera/Capture.h"

#include "auxiliaries/AbandonableThread.h"
#include "devices/sensors/camera/Property.h"

#include <atomic>
#include <condition_variable>
#include <linux/videodev2.h>
#include <mutex>
#include <thread>

namespace lirka::dev::sensors::camera
{
using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

struct Capture::Device
{
  ~Device()
  {
    video.reset();
    isReleased.set_value();
  }

  bool read(cv::Mat& next)
  try
  {
    return video->read(next) && !next.empty();
  }
  catch (const cv::Exception&) // as for a damaged picture; OpenCV has printed it
  {
    return false;
  }

  /// Returns whether it makes sense to go on.
  bool readNext()
  {
    cv::Mat next;
    const bool isRead = read(next);
    if (!isRead && triesLeft-- > 0)
    {
      std::this_thread::sleep_for(50ms);
      return true;
    }
    triesLeft = 5;
    const std::lock_guard<std::mutex> guard(mutex);
    picture = next;
    hasFailed = !isRead;
    hasChanged.notify_all();
    return isRead;
  }

  // For the camera's thread only.
  std::unique_ptr<cv::VideoCapture> video;
  int triesLeft = 100; // Many cameras need some time before they deliver, and later lose a picture now and then.

  std::promise<void> isReleased;
  std::atomic<bool> isStalled{false};

  std::mutex mutex; // guards the rest
  std::condition_variable hasChanged;
  cv::Mat picture; // which nobody has received yet
  bool hasFailed = false;
  Clock::time_point endOfPatience;
};

struct Capture::Camera
{
  ~Camera()
  {
    // Closing may take long as well, so the last reference belongs to the thread.
    thread.begin([last = std::move(device)] {});
  }

  std::shared_ptr<Device> device = std::make_shared<Device>();
  aux::AbandonableThread thread;
};

bool Capture::open(const Open& open)
{
  close();
  if (mReleaseOfDevice.valid())
    mReleaseOfDevice.wait_for(1s); // No camera can be open twice.
  const auto camera = std::make_shared<Camera>();
  mReleaseOfDevice = camera->device->isReleased.get_future();
  std::future<bool> isOpened = camera->thread.begin([device = camera->device, open] {
    device->video = open();
    return device->video && device->video->isOpened();
  });
  if (isOpened.wait_for(3s) != std::future_status::ready || !isOpened.get())
    return false;
  std::atomic_store(&mCamera, camera);
  return true;
}

void Capture::close() { std::atomic_store(&mCamera, std::shared_ptr<Camera>()); }

// Properties

template<class Result>
Result Capture::ask(const std::function<Result(cv::VideoCapture&)>& question, Result otherwise) const
{
  const auto camera = std::atomic_load(&mCamera);
  if (!camera)
    return otherwise;
  std::future<Result> answer = camera->thread.begin([device = camera->device, question] {
    device->isStalled = false;
    return question(*device->video);
  });
  if (camera->device->isStalled) // Who asks for many properties shall not wait for each.
    return otherwise;
  if (answer.wait_for(1s) == std::future_status::ready)
    return answer.get();
  camera->device->isStalled = true;
  return otherwise;
}

namespace
{
/// What lets a camera adjust a property by itself, with the values for doing so and for not.
struct Automatic
{
  int id;
  double on;
  double off;
};

std::optional<Automatic> findAutomatic(unsigned int property)
{
  switch (property)
  {
  case Property::PROP_EXPOSURE:
    return Automatic{cv::CAP_PROP_AUTO_EXPOSURE, V4L2_EXPOSURE_APERTURE_PRIORITY, V4L2_EXPOSURE_MANUAL};
  case Property::PROP_FOCUS: return Automatic{cv::CAP_PROP_AUTOFOCUS, 1, 0};
  case Property::PROP_WHITE_BALANCE_BLUE_U:
  case Property::PROP_WHITE_BALANCE_RED_V:
  case Property::PROP_TEMPERATURE: return Automatic{cv::CAP_PROP_AUTO_WB, 1, 0};
  default: return std::nullopt;
  }
}
}

double Capture::get(unsigned int id) const
{
  return ask<double>([id](cv::VideoCapture& video) { return video.get(id); }, -1);
}

bool Capture::set(unsigned int id, double value)
{
  const auto setManually = [id, value](cv::VideoCapture& video) {
    if (const auto automatic = findAutomatic(id)) // else the camera refuses the value
      video.set(automatic->id, automatic->off);
    return video.set(id, value);
  };
  return ask<bool>(setManually, false);
}

void Capture::setAutomatic(unsigned int id)
{
  if (const auto automatic = findAutomatic(id))
    ask<bool>([automatic](cv::VideoCapture& video) { return video.set(automatic->id, automatic->on); }, false);
}

// Pictures

void Capture::startReading()
{
  const auto camera = std::atomic_load(&mCamera);
  if (!camera)
    return;
  {
    const std::lock_guard<std::mutex> guard(camera->device->mutex);
    camera->device->endOfPatience = Clock::now() + 2s;
  }
  camera->thread.repeat([device = camera->device] { return device->readNext(); });
}

std::optional<cv::Mat> Capture::receive()
{
  const auto camera = std::atomic_load(&mCamera);
  if (!camera)
    return cv::Mat();
  Device& device = *camera->device;
  std::unique_lock<std::mutex> locker(device.mutex);
  const auto isDone = [&] { return device.hasFailed || !device.picture.empty(); };
  if (!device.hasChanged.wait_until(locker, device.endOfPatience, isDone))
    return std::nullopt;
  device.endOfPatience = Clock::now() + 200ms;
  return std::exchange(device.picture, cv::Mat());
}
}
