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

  /// Returns once it has measured that. Nobody may command it any more.
  void standStill();

private:
  void sendSimulatedVelocities(const cv::Mat& velocities);
  cv::Mat retrieveSimulatedVelocities() const;
  bool applyCrashbrake() override;

  mutable std::mutex mMutex;
  cv::Mat mVelocities; // empty before the first command
};
}
