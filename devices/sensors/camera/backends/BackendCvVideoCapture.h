#pragma once

#include "devices/sensors/camera/backends/Backend.h"

namespace lirka::dev::sensors::camera
{
/// Opens a camera by its number, which is that of its device: 0 for "/dev/video0".
class BackendCvVideoCapture : public Backend
{
public:
  explicit BackendCvVideoCapture(Channel* channel) : Backend(channel) {}

private:
  void createCaptureObject() override;
  void applySettingsToCamera() override;
};
}
