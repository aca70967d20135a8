#pragma once

#include "devices/KinematicChain.h"

namespace lirka::dev
{
/// A chain without hardware: it always is where it was last commanded to be.
class SimulatedKinematicChain : public KinematicChain
{
public:
  SimulatedKinematicChain();
  ~SimulatedKinematicChain() override { prepareComponentDestructAbsolutelyRequired(); }

private:
  void sendSimulatedAngles(const cv::Mat& angles);
  cv::Mat retrieveSimulatedAngles() const;
  bool applyCrashbrake() override { return true; }
  /// Jumps there.
  void applyInitialConfigurationController(cv::Mat target) override;

  mutable std::mutex mMutex;
  cv::Mat mAngles; // empty before the first command
};
}
