/*
 * Plays the joints of a chain by keeping a copy of the angles commanded last and returning them as
 * the measured ones. One mutex guards that matrix for both hooks.
 */
#include "devices/SimulatedKinematicChain.h"

#include "devices/ComponentDeclaration.h"

namespace lirka::dev
{
SimulatedKinematicChain::SimulatedKinematicChain()
{
  registerCommandHook(JOINT_ANGLES, [this](const cv::Mat& angles) { sendSimulatedAngles(angles); });
  registerMeasurementHook(JOINT_ANGLES, [this] { return retrieveSimulatedAngles(); });
}

void SimulatedKinematicChain::sendSimulatedAngles(const cv::Mat& angles)
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mAngles = angles.clone();
}

cv::Mat SimulatedKinematicChain::retrieveSimulatedAngles() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  // Angles stored for another number of joints count as no measurement: 0 rows before the first
  // command, or 6 rows for a chain of 7.
  const bool areOfTheseJoints = mAngles.rows == static_cast<int>(getNumberOfJoints());
  return areOfTheseJoints ? mAngles.clone() : cv::Mat();
}

void SimulatedKinematicChain::applyInitialConfigurationController(cv::Mat target)
{
  startController(JOINT_ANGLES, [this, target] {
    // One call is enough, because the target it returns is the whole jump.
    mControllerFinished = true;
    return target;
  });
}

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<SimulatedKinematicChain>>();
}
}
