#pragma once

#include "devices/Vehicle.h"

namespace lirka::dev
{
/// A vehicle without hardware: its wheels always turn as they were last commanded to.
class SimulatedVehicle : public Vehicle
{
public:
  SimulatedVehicle();
  ~SimulatedVehicle() override { prepareComponentDestructAbsolutelyRequired(); }

private:
  void sendSimulatedVelocities(const cv::Mat& velocities);
  cv::Mat retrieveSimulatedVelocities() const;
  bool applyCrashbrake() override;

  mutable std::mutex mMutex;
  cv::Mat mVelocities; // empty before the first command
};
}
