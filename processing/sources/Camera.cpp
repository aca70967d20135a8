#include "auxiliaries/systemFunctions.h"
#include "devices/sensors/camera/Grabber.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/sources/GrabberBase.h"

namespace lirka::proc::sources
{
/// Shows what a camera sees. The camera is opened when the step is started, and stays open. A reset opens one again
/// that was lost, such as by a loose cable.
class Camera : public GrabberBase
{
public:
  Camera() : Camera(boost::make_shared<CameraGrabber>()) {}

  void callReset() override
  {
    GrabberBase::callReset(); // Else the step would still be in the fault that the loss has left.
    if (isStarted() && !mCameraGrabber->isCreated())
      onStart();
  }

private:
  using CameraGrabber = dev::sensors::camera::Grabber;

  explicit Camera(const boost::shared_ptr<CameraGrabber>& grabber)
    : GrabberBase(true, "camera", "CameraGrabber", grabber),
      mCameraGrabber(grabber)
  {
    registerFunction(
      "apply parameter", [this] { applyParameter(); }, false);
    registerFunction(
      "update frame", [this] { updateFrame(); }, false);
    connect(grabber.get(), &CameraGrabber::frameSizeChanged, this, &Camera::recompute);
  }

  void compute(const Arguments&) override
  {
    if (mCameraGrabber->isCreated())
      grabImage();
  }

  void onStart() override
  {
    if (!mCameraGrabber->isCreated())
      applyParameter();
    mCameraGrabber->setIsGrabbing(mCameraGrabber->isCreated());
  }

  void onStop() override { mCameraGrabber->setIsGrabbing(false); }

  void applyParameter()
  {
    const char* const source = "lirka::proc::sources::Camera::applyParameter()";
    const std::string name = mCameraGrabber->copyOfName();
    if (mCameraGrabber->isCreated() && mCameraGrabber->isRunningNolocking())
      return logWarning(name + ": Already grabbing! Please stop grabbing and try again!", source);
    if (!mCameraGrabber->applyParameter())
      return logError(name + ": ERROR on applying parameter", source);
    updateRecord();
    updateFrame();
  }

  /// Cameras need some pictures to adjust themselves.
  void updateFrame()
  {
    for (int i = 0; i < 5 && mCameraGrabber->isCreated(); ++i)
    {
      aux::sleep(unit::Time::from_value(0.05));
      recompute();
    }
  }

  const boost::shared_ptr<CameraGrabber> mCameraGrabber;
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Camera>({"lirka.processing.sources.Camera", "Sources", ":/steps/camera_grabber.svg",
                          "A source that reads images from a camera.\nNote:\nAn exception will be thrown when changing "
                          "settings while a looped trigger is active. In this case reset the grabber."});
}
}
