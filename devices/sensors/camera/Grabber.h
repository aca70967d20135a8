#pragma once

#include "devices/sensors/visual/Grabber.h"

namespace lirka::dev::sensors::camera
{
class Channel;

/// Shows what a camera sees, or a pair of cameras. Once they have been opened they follow their parameters. A camera
/// that stalls holds nobody up: its last picture stays until the next one has come.
///
/// Channels are counted from 0. The ids are those of Property.
class Grabber : public visual::Grabber
{
  Q_OBJECT

public:
  /// The numbers are those of BackendType and Decoding.
  explicit Grabber(unsigned int cameraId = 0, bool isGuid = false, unsigned int backendType = 0,
                   unsigned int decoding = 0);
  Grabber(unsigned int firstCameraId, unsigned int secondCameraId, bool isGuid, unsigned int backendType,
          unsigned int decoding);
  ~Grabber() override;

  unsigned int getCameraId(unsigned int channel) const;
  bool isGuid(unsigned int channel) const;
  unsigned int getCameraFramerate(unsigned int channel) const;
  void setCameraFramerate(unsigned int channel, unsigned int frameRate);
  unsigned int getCameraVideoMode(unsigned int channel) const;
  void setCameraVideoMode(unsigned int channel, unsigned int mode);
  unsigned int getDecodeFilter(unsigned int channel) const;
  void setDecodeFilter(unsigned int channel, unsigned int filter);
  void setDecodeFilter(unsigned int filter) { setDecodeFilter(0, filter); }

  /// -1 for a property that is not supported, -2 for one that the camera adjusts, -3 for one that nobody has set.
  double getProperty(unsigned int channel, unsigned int id) const;
  double getProperty(unsigned int id) const { return getProperty(0, id); }
  /// These throw a PropertyNotSetException when the property does not take the value or mode.
  void setProperty(unsigned int channel, unsigned int id, double value);
  void setProperty(unsigned int id, double value) { setProperty(0, id, value); }
  unsigned int getPropertyMode(unsigned int channel, unsigned int id) const;
  void setPropertyMode(unsigned int channel, unsigned int id, unsigned int mode);
  /// The value that the camera has; -1 while it is closed.
  double getPropertyValue(unsigned int channel, unsigned int id) const;
  /// -1 by -1 while the camera is closed.
  cv::Size getCameraFrameSize(unsigned int channel) const;

  // Lines for people.
  std::vector<std::string> getAllProperties(unsigned int channel) const;
  std::vector<std::string> getAllSettings(unsigned int channel) const;

Q_SIGNALS:
  /// Cameras have been opened anew and may have another size.
  void frameSizeChanged();

private:
  boost::shared_ptr<Channel> getCameraChannel(unsigned int channel) const;
  void watchChannels();
  void settingChanged();
  void warn(const std::string& text, const char* operation) const;

  void configurationLoaded() override;
  void onCreateGrabber() override;
  void onCloseGrabber() override;
  void onCleanUp() override { onCloseGrabber(); }
  void onGrab(unsigned int channel) override;
  std::string onGetSourceInfo(unsigned int channel) override;
};
}
