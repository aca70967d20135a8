#pragma once

#include "devices/Component.h"

namespace lirka::dev::kteam
{
/// The lamps of a K-Team robot. They are switched at once, by no loop.
class Led : public Component
{
public:
  using Component::Component;
  ~Led() override { prepareComponentDestructAbsolutelyRequired(); }

  /// Which lamps there are, the robot knows.
  virtual void setState(unsigned int index, bool state) = 0;

private:
  bool applyBrakeSlowlyController() override { return true; }
  bool applyBrakeNowController() override { return true; }
  bool applyCrashbrake() override { return true; }
};
}
