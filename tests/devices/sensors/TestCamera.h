/*
 * Simulates a camera for tests of camera channels. A TestCamera holds the state that the test and
 * the captures share; attachTo() gives a channel a TestBackend, which makes a TestCapture whenever
 * the channel opens its camera. Each capture reads its orders from the shared state and counts its
 * pictures there, so the numbers go on when the camera is opened again.
 */
#pragma once

#include "devices/sensors/camera/Channel.h"
#include "devices/sensors/camera/backends/BackendCvVideoCapture.h"

#include <atomic>
#include <thread>

/// What a test knows of a camera, and can do to it. Its pictures are numbered by their colour.
struct TestCamera
{
  std::atomic<int> pictures{0};
  std::atomic<int> timesOpened{0};
  std::atomic<int> openNow{0};
  // Each of the next reads throws and lowers this by one until it is 0.
  std::atomic<int> damagedPictures{0}; // which come next
  std::atomic<bool> isStalled{false};
  std::atomic<bool> isUnplugged{false};
  std::atomic<int> type{CV_8UC3};
  // Holds the ids that set() accepts; get() gives -1 for others.
  std::map<int, double> properties; // Others are refused.

  // Blue holds the low byte and green the high one: picture 300 has 44 and 1, and 44 + 256 * 1 =
  // 300. This needs 8-bit pictures with at least two colour channels.
  static int numberOf(const cv::Mat& picture) { return picture.data[0] + 256 * picture.data[1]; }
  /// Lets the channel open this camera from now on.
  static std::shared_ptr<TestCamera> attachTo(const lirka::aux::ConfigurablePtr& channel);
};

class TestCapture : public cv::VideoCapture
{
public:
  explicit TestCapture(const std::shared_ptr<TestCamera>& camera) : mCamera(camera)
  {
    ++camera->timesOpened;
    // While an earlier capture of a plugged-in camera is alive, the count becomes 2 and this one
    // stays closed. A channel must therefore drop its old capture before it opens a new one.
    mIsOpened = !camera->isUnplugged && ++camera->openNow == 1;
  }
  ~TestCapture() override { --mCamera->openNow; }

  bool isOpened() const override { return mIsOpened; }
  bool read(cv::OutputArray picture) override
  {
    // Sleeps at least once, which limits the camera to 500 pictures per second. A stalled camera
    // keeps the reader waiting here.
    do
      std::this_thread::sleep_for(std::chrono::milliseconds(2));
    while (mCamera->isStalled);
    const int number = ++mCamera->pictures;
    cv::Mat(48, 64, mCamera->type, cv::Scalar(number % 256, number / 256)).copyTo(picture);
    // The first comparison keeps the counter from falling below 0 in ordinary reads. A damaged
    // picture has already got its number, so it leaves a gap in the sequence.
    if (mCamera->damagedPictures > 0 && mCamera->damagedPictures-- > 0)
      CV_Error(cv::Error::StsError, "damaged");
    return !mCamera->isUnplugged;
  }
  double get(int id) const override { return mCamera->properties.count(id) ? mCamera->properties[id] : -1; }
  bool set(int id, double value) override
  {
    const bool isKnown = mCamera->properties.count(id) > 0;
    // Larger values are cut but still reported as set: 300 is stored as 255.
    if (isKnown)
      mCamera->properties[id] = std::min(value, 255.0);
    return isKnown;
  }

private:
  const std::shared_ptr<TestCamera> mCamera;
  bool mIsOpened;
};

class TestBackend : public lirka::dev::sensors::camera::BackendCvVideoCapture
{
public:
  TestBackend(lirka::dev::sensors::camera::Channel* channel, const std::shared_ptr<TestCamera>& camera)
    : BackendCvVideoCapture(channel),
      mCamera(camera)
  {}

private:
  void createCaptureObject() override
  {
    // The function holds the camera itself instead of this backend, so it stays usable however
    // long it is kept.
    open([camera = mCamera] { return std::make_unique<TestCapture>(camera); }, "The test's camera is unplugged.");
  }

  const std::shared_ptr<TestCamera> mCamera;
};

// Needs a camera Channel: for another object the cast gives null, which is dereferenced at once.
inline std::shared_ptr<TestCamera> TestCamera::attachTo(const lirka::aux::ConfigurablePtr& channel)
{
  const auto camera = std::make_shared<TestCamera>();
  const auto target = boost::dynamic_pointer_cast<lirka::dev::sensors::camera::Channel>(channel);
  target->setBackend(std::make_shared<TestBackend>(target.get(), camera));
  return camera;
}
