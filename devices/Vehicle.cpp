/*
 * Converts between wheel velocities and accelerations, checks what users read and set for the
 * wheels, and derives from the wheel list how the vehicle turns on the spot. The constructor and
 * each reading of the configuration first size the buffers by the number of wheels, then work out
 * the distance from the centre and the directions of rotation. getWheelRotations() combines these
 * two with the wheel radius, under the mutex that guards them. Both brakes run as controllers that
 * return velocities.
 */
#include "devices/Vehicle.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "devices/Wheel.h"
#include "devices/exceptions.h"

namespace lirka::dev
{
Vehicle::Vehicle()
  : mWheels(new aux::ObjectListParameterTemplate<Wheel>(this, "wheels")),
    mWheelRadius(new aux::DoubleParameter(this, "wheelRadius", 1))
{
  installCommandAndMeasurementType(WHEEL_VELOCITIES, "Wheel Velocities");
  installCommandAndMeasurementType(WHEEL_ACCELERATIONS, "Wheel Accelerations");
  standStillByZerosOf({WHEEL_VELOCITIES});
  const auto integrate = [this](const unit::Time& time, const cv::Mat& accelerations) {
    return integrateComponentData(time, accelerations, WHEEL_VELOCITIES);
  };
  // Commanded accelerations are integrated only after requireMeasurements() has passed. Measured
  // ones use the same integration without that check.
  registerCommandTransformationHook(WHEEL_ACCELERATIONS, WHEEL_VELOCITIES,
                                    [=](const unit::Time& time, const cv::Mat& accelerations) {
                                      requireMeasurements();
                                      return integrate(time, accelerations);
                                    });
  registerMeasurementTransformationHook(WHEEL_ACCELERATIONS, WHEEL_VELOCITIES, integrate);
  registerMeasurementTransformationHook(WHEEL_VELOCITIES, WHEEL_ACCELERATIONS,
                                        [this](const unit::Time& time, const cv::Mat& velocities) {
                                          return differentiateComponentData(time, velocities, WHEEL_VELOCITIES);
                                        });
  // A single wheel has no other to be compared with, so the vehicle starts with distance 0 and
  // direction 1 before a configuration is read.
  mWheels->pushBack(boost::make_shared<Wheel>());
  initializeFromWheelList();
}

Vehicle::~Vehicle() { prepareComponentDestructAbsolutelyRequired(); }

void Vehicle::readConfiguration(const aux::ConfigurationNode& node)
{
  // Lives until the method ends, and so spans both the loading of the wheels and the resizing of
  // the buffers for them.
  const auto pause = pauseCommunication();
  aux::FirstFailure failure; // Users go on with the wheels that there are.
  failure.attempt([&] { Component::readConfiguration(node); });
  // An attempt of its own, so that the buffers are sized for the wheels in the list even when
  // loading failed.
  failure.attempt([this] { initializeFromWheelList(); });
  failure.rethrow();
}

unsigned int Vehicle::getNumberOfWheels() const { return mWheels->size(); }

// Values

void Vehicle::checkWheelIndex(unsigned int wheel) const
{
  // With 4 wheels, index 3 passes and 4 throws. A negative number converted to unsigned becomes
  // huge and throws as well.
  if (const unsigned int n = getNumberOfWheels(); wheel >= n)
    LIRKA_THROW(JointIndexOutOfRangeException, "Wheel index " + std::to_string(wheel)
                                                 + " exceeds number of joints, which is " + std::to_string(n) + ".");
}

float Vehicle::getWheelValue(Type type, unsigned int wheel) const
{
  checkWheelIndex(wheel);
  return getUserSideMeasurementBufferIndex(type, wheel);
}

void Vehicle::setWheelValue(Type type, unsigned int wheel, float value)
{
  checkWheelIndex(wheel);
  // A type that is not commanded yet first gets a whole column of zeros, then the one row is
  // changed: 5 for wheel 1 of 3 commands 0, 5, 0.
  if (!isCommanded(type)) // The other wheels do not roll on as they did before a brake.
    setUserSideCommandBuffer(type, cv::Mat::zeros(getNumberOfWheels(), 1, CV_32F));
  setUserSideCommandBufferIndex(type, wheel, value);
}

void Vehicle::setWheelValues(Type type, const cv::Mat& values, const std::string& name)
{
  const int n = getNumberOfWheels();
  // Only a column fits: for 4 wheels 4x1 passes, while 1x4 throws and leaves the buffer as it was.
  if (values.rows != n || values.cols != 1)
    LIRKA_THROW(JointNumberMismatchException, "You provided a matrix of " + name + " with the wrong size (" + name
                                                + ": " + std::to_string(values.rows) + "x" + std::to_string(values.cols)
                                                + " != expected: " + std::to_string(n) + "x1)!");
  setUserSideCommandBuffer(type, values);
}

// Geometry

std::vector<cv::Vec3d> Vehicle::collectWheelPositions() const
{
  std::vector<cv::Vec3d> positions;
  for (const WheelPtr& wheel : mWheels->getValue())
  {
    const std::vector<double> position = aux::lockedValue(wheel->position);
    // The geometry reads three coordinates of each wheel, so any other count ends the work before
    // the stored distance and directions change.
    if (position.size() != 3)
      LIRKA_THROW(JointNumberMismatchException,
                  "The configuration file lacks three dimensional position coordinates for all wheels of" + getName());
    positions.emplace_back(position[0], position[1], position[2]);
  }
  return positions;
}

namespace
{
/// In single precision, in which wheels that are meant to be at one distance are so exactly.
float distanceFromCenter(const std::vector<cv::Vec3d>& wheels)
{
  // Without wheels there would be no front() and the mean would divide by zero. A single wheel is
  // its own centre.
  if (wheels.size() < 2)
    return 0;
  // Starts at zero and becomes the mean of the positions. Wheels at y = 0.2 and -0.2 have their
  // centre at 0 and both a distance of 0.2. A third at y = 0.3 moves the centre to 0.1, the
  // distances become 0.1, 0.3 and 0.2, and the check below throws.
  cv::Vec3f center;
  for (int axis = 0; axis < 3; ++axis)
  {
    for (const cv::Vec3d& wheel : wheels)
      center[axis] += wheel[axis];
    center[axis] /= wheels.size();
  }
  const auto distanceOf = [&](const cv::Vec3d& wheel) {
    const cv::Vec3d offset = cv::Vec3f(wheel) - center;
    return static_cast<float>(std::sqrt(offset[1] * offset[1] + offset[0] * offset[0] + offset[2] * offset[2]));
  };
  const float distance = distanceOf(wheels.front());
  for (const cv::Vec3d& wheel : wheels)
    if (distanceOf(wheel) != distance)
      LIRKA_THROW(JointNumberMismatchException,
                  "The wheels of this robot are not symmetrically arranged around a "
                  "center. Some functions may not work correctly. Check your config File");
  return distance;
}

/// Wheels beside the first one turn with it, those on the other side the other way. The second one shows which side.
cv::Mat findRotationDirections(const std::vector<cv::Vec3d>& wheels)
{
  cv::Mat directions = cv::Mat::ones(wheels.size(), 1, CV_32F);
  if (wheels.size() < 2)
    return directions;
  // Finds the first axis on which the first two wheels differ. For x, y pairs (0.2, 0.2), (0.2,
  // -0.2), (-0.2, 0.2) and (-0.2, -0.2) that is y, and the directions become 1, -1, 1, -1.
  int axis = 0;
  while (axis < 3 && wheels[1][axis] == wheels[0][axis])
    ++axis;
  if (axis == 3)
    LIRKA_THROW(JointNumberMismatchException, "Two wheels are located at the same position. Check your Config File");
  for (size_t i = 0; i < wheels.size(); ++i)
    if (wheels[i][axis] != wheels[0][axis])
      directions.at<float>(i) = -1;
  return directions;
}
}

void Vehicle::initializeFromWheelList()
{
  // The sizes come before the geometry, which may throw: the buffers then fit the wheels all the
  // same.
  setCommandAndMeasurementDimensionality(WHEEL_ACCELERATIONS, getNumberOfWheels());
  setCommandAndMeasurementDimensionality(WHEEL_VELOCITIES, getNumberOfWheels());
  const std::vector<cv::Vec3d> wheels = collectWheelPositions();
  const float distance = distanceFromCenter(wheels);
  const cv::Mat directions = findRotationDirections(wheels);
  // The checks of the positions are over by now, so distance and directions change together, or
  // both keep their former values when a check throws.
  const std::lock_guard<std::mutex> guard(mGeometryMutex);
  mCenterToWheelDistance = distance;
  mWheelRotationDirections = directions;
}

cv::Mat Vehicle::getWheelRotations(float angle) const
{
  const double radius = aux::lockedValue(mWheelRadius);
  cv::Mat rotations;
  const std::lock_guard<std::mutex> guard(mGeometryMutex);
  // A wheel runs an arc of angle times distance, and turns by that arc divided by its radius. An
  // angle of 1 with distance 0.3 and radius 0.1 gives 3 for direction 1 and -3 for direction -1.
  mWheelRotationDirections.convertTo(rotations, CV_32F, static_cast<float>(angle * mCenterToWheelDistance / radius));
  return rotations;
}

// Braking

bool Vehicle::applyBrakeSlowlyController()
{
  // Each call takes a quarter of the velocities measured last. Wheels that follow go from 8 to 2
  // to 0.5, nearing zero step by step.
  startController(WHEEL_VELOCITIES, [this] { return cv::Mat(getWheelVelocities() / 4.); });
  return true;
}

bool Vehicle::applyBrakeNowController()
{
  // Commands zero from the first call on, with as many rows as there are wheels at that moment.
  startController(WHEEL_VELOCITIES, [this] { return cv::Mat(cv::Mat::zeros(getNumberOfWheels(), 1, CV_32F)); });
  return true;
}
}

#include "moc_Vehicle.cpp"
