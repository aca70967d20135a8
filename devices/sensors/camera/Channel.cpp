/*
 * Holds the parameters of one camera and turns their changes into signals to reopen it or to
 * adjust its settings. open() leaves the work to the current back end, while the capture and the
 * properties outlive a change of back end. mHasBeenOpened tells whether this back end has opened
 * the camera; as long as it is false, changes of the device or the video mode are not signalled.
 */
#include "devices/sensors/camera/Channel.h"

#include "devices/sensors/camera/BackendType.h"
#include "devices/sensors/camera/Decoding.h"
#include "devices/sensors/camera/FrameRate.h"
#include "devices/sensors/camera/VideoMode.h"
#include "devices/sensors/camera/backends/BackendCvVideoCapture.h"

namespace lirka::dev::sensors::camera
{
Channel::Channel(unsigned int cameraId, bool isGuid, unsigned int backendType, unsigned int decoding)
  : mBackendType(new aux::EnumParameter(this, "backend type", BackendType::typePtr(), backendType)),
    mDecoding(new aux::EnumParameter(this, "decoding", Decoding::typePtr(), decoding)),
    mIsGuid(new aux::BoolParameter(this, "by GUID", isGuid)),
    mCameraId(new aux::UIntParameter(this, "camera ID", cameraId)),
    mVideoMode(new aux::EnumParameter(this, "frame mode", VideoMode::typePtr(), VideoMode::MODE_NOT_SET)),
    mFrameRate(new aux::EnumParameter(this, "camera fps", FrameRate::typePtr(), FrameRate::FPS_NOT_SET)),
    mCapture(std::make_shared<Capture>()),
    mProperties(boost::make_shared<Properties>(mCapture)),
    mTypeOfBackend(backendType)
{
  for (const auto& parameter : {mBackendType, mDecoding, mVideoMode, mFrameRate})
    parameter->disable(aux::Enum::UNDEFINED); // which a misspelt name would become
  mIsGuid->setHidden(true);                   // No back end knows what to do with these two.
  mFrameRate->setHidden(true);
  addConfigurableChild("properties", mProperties);
  createBackend();

  const auto connectTo = [this](const aux::ParameterPtr& parameter, void (Channel::*react)()) {
    connect(parameter.get(), &aux::Parameter::valueChanged, this, react, Qt::DirectConnection);
  };
  // Connected last, so that nothing reacts while the channel is still being built. The decoding
  // has no reaction, so changing it emits no signal here.
  connectTo(mBackendType, &Channel::backendTypeChanged);
  connectTo(mIsGuid, &Channel::deviceChanged);
  connectTo(mCameraId, &Channel::deviceChanged);
  connectTo(mFrameRate, &Channel::deviceChanged);
  connectTo(mVideoMode, &Channel::grabModeChanged);
}

Channel::~Channel() = default;

void Channel::setCameraId(unsigned int cameraId, bool isGuid)
{
  mCameraId->setValue(cameraId);
  mIsGuid->setValue(isGuid);
}

// The type is not consulted: AUTO and CVCAPTURE both lead to this class.
void Channel::createBackend() { setBackend(std::make_shared<BackendCvVideoCapture>(this)); }

void Channel::setBackend(const std::shared_ptr<Backend>& backend)
{
  // The new back end has not opened anything yet.
  mHasBeenOpened = false;
  std::atomic_store(&mBackend, backend);
}

void Channel::open()
{
  mHasBeenOpened = false;
  // The loaded pointer keeps the back end alive during the call, even if setBackend() replaces it
  // meanwhile. If the call throws, mHasBeenOpened stays false.
  std::atomic_load(&mBackend)->createCaptureBackend();
  mHasBeenOpened = true;
}

void Channel::close() { mCapture->close(); }

void Channel::configurationLoaded()
{
  // A later backendTypeChanged() with this type then returns at once and does not reset the video
  // mode and frame rate just read.
  mTypeOfBackend = getBackendType();
  // Mutes the reactions to single parameters; the one changeCamera() below stands for all of them.
  mHasBeenOpened = false; // All changes come at once.
  GrabberChannel::configurationLoaded();
  if (mCapture->isOpened())
    Q_EMIT changeCamera();
}

void Channel::backendTypeChanged()
{
  const unsigned int type = getBackendType();
  // exchange() stores the new type and returns the old one in a single step, so of two
  // simultaneous calls with the same new type only one goes on.
  if (mTypeOfBackend.exchange(type) == type)
    return;
  // This also clears mHasBeenOpened, so the two resets below emit nothing. Hence the capture
  // itself is asked whether a camera is open.
  createBackend();
  setFramerate(FrameRate::FPS_NOT_SET);
  setVideoMode(VideoMode::MODE_NOT_SET);
  if (mCapture->isOpened())
    Q_EMIT changeCamera();
}

void Channel::deviceChanged()
{
  if (mHasBeenOpened)
    Q_EMIT changeCamera();
}

void Channel::grabModeChanged()
{
  if (mHasBeenOpened)
    Q_EMIT changeSetting();
}

namespace
{
[[maybe_unused]] const bool declared = visual::declareChannel<Channel>();
}
}

#include "moc_Channel.cpp"
