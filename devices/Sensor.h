#pragma once

#include "devices/Component.h"

namespace lirka::dev
{
/// A component that only measures, so that there is nothing to brake.
class Sensor : public Component
{
public:
  using Component::Component;
  ~Sensor() override { prepareComponentDestructAbsolutelyRequired(); }

  /// The latest measurement.
  virtual cv::Mat getData() = 0;

private:
  bool applyBrakeSlowlyController() override { return true; }
  bool applyBrakeNowController() override { return true; }
  bool applyCrashbrake() override { return true; }
};
}
