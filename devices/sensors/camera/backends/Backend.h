#pragma once

#include "devices/sensors/camera/Capture.h"

namespace lirka::dev::sensors::camera
{
class Channel;

/// Opens the camera of a channel and brings both into agreement: the camera gets what the user has set, and the channel
/// shows the rest as the camera has it.
class Backend
{
public:
  virtual ~Backend() = default;

  /// Throws a CreateBackendException when the camera cannot be opened. Refused values are only logged.
  void createCaptureBackend();

protected:
  explicit Backend(Channel* channel) : mChannel(*channel) {}

  Channel& getChannel() const { return mChannel; }
  /// Opens the channel's camera and throws the message when this fails.
  void open(const Capture::Open& open, const std::string& complaint);
  /// The id is a Property or a Setting.
  void setPropertyToCamera(unsigned int id, double value);

private:
  /// Opens the camera, or throws a CreateBackendException.
  virtual void createCaptureObject() = 0;
  virtual void applySettingsToCamera() = 0;
  void applyStateToCamera();

  Channel& mChannel;
};
}
