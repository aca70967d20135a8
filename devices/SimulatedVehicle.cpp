/*
 * Plays the wheels of a vehicle by storing the velocities commanded last and returning them as the
 * measured ones, under one mutex. Braking writes zeros straight into that store.
 */
#include "devices/SimulatedVehicle.h"

#include "devices/ComponentDeclaration.h"

namespace lirka::dev
{
SimulatedVehicle::SimulatedVehicle()
{
  registerCommandHook(WHEEL_VELOCITIES, [this](const cv::Mat& velocities) { sendSimulatedVelocities(velocities); });
  registerMeasurementHook(WHEEL_VELOCITIES, [this] { return retrieveSimulatedVelocities(); });
  applyDeviceSideCommandsAs(WHEEL_VELOCITIES);
  standStillByZerosOf({}); // It rolls on between the single steps of an architecture.
}

void SimulatedVehicle::sendSimulatedVelocities(const cv::Mat& velocities)
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mVelocities = velocities.clone();
}

cv::Mat SimulatedVehicle::retrieveSimulatedVelocities() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  // Velocities kept for another number of wheels, such as 4 rows when there are 3 wheels, give an
  // empty matrix.
  const bool areOfTheseWheels = mVelocities.rows == static_cast<int>(getNumberOfWheels());
  return areOfTheseWheels ? mVelocities.clone() : cv::Mat();
}

void SimulatedVehicle::standStill()
{
  if (!isCommunicating())
    return;
  waitUntilCommunicated(); // else the last command may still be under way
  applyCrashbrake();
  waitForWholeStep();
}

bool SimulatedVehicle::applyCrashbrake()
{
  // Works without a command from the user's side, since the measurement hook reads the same
  // matrix. A velocity command that arrives later replaces the zeros.
  sendSimulatedVelocities(cv::Mat::zeros(getNumberOfWheels(), 1, CV_32F));
  return true;
}

namespace
{
[[maybe_unused]] const bool declared =
  aux::Singleton<ComponentFactory>::getInstance()->registerType<boost::shared_ptr<SimulatedVehicle>>();
}
}
