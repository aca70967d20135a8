#pragma once

#include "devices/sensors/camera/Properties.h"
#include "devices/sensors/visual/GrabberChannel.h"

namespace lirka::dev::sensors::camera
{
class Backend;

/// One camera of a grabber: which one it is, how its pictures come, and its properties.
class Channel : public QObject, public visual::GrabberChannel
{
  Q_OBJECT

public:
  explicit Channel(unsigned int cameraId = 0, bool isGuid = false, unsigned int backendType = 0,
                   unsigned int decoding = 0);
  ~Channel() override;

  // The parameters. The numbers are those of BackendType, Decoding, VideoMode and FrameRate.
  unsigned int getBackendType() const { return aux::lockedValue(mBackendType).id(); }
  void setBackendType(unsigned int type) { mBackendType->setValue(type); }
  unsigned int getDecoding() const { return aux::lockedValue(mDecoding).id(); }
  void setDecoding(unsigned int decoding) { mDecoding->setValue(decoding); }
  unsigned int getCameraId() const { return aux::lockedValue(mCameraId); }
  bool getByGuid() const { return aux::lockedValue(mIsGuid); }
  void setCameraId(unsigned int cameraId, bool isGuid);
  unsigned int getVideoMode() const { return aux::lockedValue(mVideoMode).id(); }
  void setVideoMode(unsigned int mode) { mVideoMode->setValue(mode); }
  unsigned int getFramerate() const { return aux::lockedValue(mFrameRate).id(); }
  void setFramerate(unsigned int frameRate) { mFrameRate->setValue(frameRate); }

  /// For cameras that need another way to be opened than the back ends of the parameter know.
  void setBackend(const std::shared_ptr<Backend>& backend);
  /// Opens the camera as the parameters say, or throws a CreateBackendException.
  void open();
  void close();

  Capture& getCapture() { return *mCapture; }
  Properties& getProperties() { return *mProperties; }

Q_SIGNALS:
  // Only an opened camera has to follow its parameters, so these are not emitted before.
  void changeCamera();
  void changeSetting();

private:
  void configurationLoaded() override;
  void createBackend();
  void backendTypeChanged();
  void deviceChanged();
  void grabModeChanged();

  const boost::intrusive_ptr<aux::EnumParameter> mBackendType;
  const boost::intrusive_ptr<aux::EnumParameter> mDecoding;
  const boost::intrusive_ptr<aux::BoolParameter> mIsGuid;
  const boost::intrusive_ptr<aux::UIntParameter> mCameraId;
  const boost::intrusive_ptr<aux::EnumParameter> mVideoMode;
  const boost::intrusive_ptr<aux::EnumParameter> mFrameRate;

  const std::shared_ptr<Capture> mCapture;
  const boost::shared_ptr<Properties> mProperties;
  std::shared_ptr<Backend> mBackend;
  std::atomic<unsigned int> mTypeOfBackend;
  std::atomic<bool> mHasBeenOpened{false}; // by the present back end
};
}
