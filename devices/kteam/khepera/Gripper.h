/*
 * Lets a gripper be driven by direct calls or through a component's commands and measurements,
 * which both end in virtual methods of the subclass.
 */
#pragma once

#include "devices/Component.h"

namespace lirka::dev::kteam::khepera
{
/// The gripper of a Khepera robot. A command of 1 opens it, one below closes it.
class Gripper : public Component
{
public:
  static constexpr Type GRIPPER_POSITION = 0;
  static constexpr Type OPTICAL_SENSOR = 1;
  static constexpr Type RESISTIVITY = 2;

  explicit Gripper(ChannelPtr channel = ChannelPtr());
  // GripperSerial makes the same call in its own destructor, because its members are already gone
  // when this one runs.
  ~Gripper() override { prepareComponentDestructAbsolutelyRequired(); }

  void openGripper() { setGripperPosition(true); }
  void closeGripper() { setGripperPosition(false); }
  virtual void setGripperPosition(bool open) = 0;
  virtual unsigned int getGripperPosition() = 0;
  virtual unsigned int getGripperOpticalSensor() = 0;
  virtual unsigned int getGripperResistivity() = 0;

private:
  // None of the brakes acts on the gripper.
  bool applyBrakeSlowlyController() override { return false; }
  bool applyBrakeNowController() override { return false; }
  bool applyCrashbrake() override { return false; }
};
}
