#pragma once

#include "devices/Component.h"

namespace lirka::aux
{
template<class T> class NumericParameter;
template<class T> class ObjectListParameterTemplate;
}

namespace lirka::dev
{
/// A base on wheels that stand around a centre. Values are matrices with one row of floats for each wheel, in radians
/// and seconds. Derived classes add the device: a command hook and a measurement hook for velocities.
class Vehicle : public Component
{
  Q_OBJECT

public:
  class Wheel;
  using WheelPtr = boost::shared_ptr<Wheel>;

  static constexpr Type WHEEL_VELOCITIES = 200;
  static constexpr Type WHEEL_ACCELERATIONS = 201;

  Vehicle();
  ~Vehicle() override;

  /// Throws JointNumberMismatchException for wheels that do not stand around a centre.
  void readConfiguration(const aux::ConfigurationNode& node) override;
  unsigned int getNumberOfWheels() const;

  // What the device measured last
  float getWheelVelocity(unsigned int wheel) const { return getWheelValue(WHEEL_VELOCITIES, wheel); }
  virtual float getWheelAcceleration(unsigned int wheel) const { return getWheelValue(WHEEL_ACCELERATIONS, wheel); }
  cv::Mat getWheelVelocities() const { return getUserSideMeasurementBuffer(WHEEL_VELOCITIES).clone(); }
  cv::Mat getWheelAccelerations() const { return getUserSideMeasurementBuffer(WHEEL_ACCELERATIONS).clone(); }

  // Commands
  void setWheelVelocity(unsigned int wheel, float velocity) { setWheelValue(WHEEL_VELOCITIES, wheel, velocity); }
  void setWheelAcceleration(unsigned int wheel, float acceleration)
  {
    setWheelValue(WHEEL_ACCELERATIONS, wheel, acceleration);
  }
  void setWheelVelocities(const cv::Mat& velocities) { setWheelValues(WHEEL_VELOCITIES, velocities, "velocities"); }
  void setWheelAccelerations(const cv::Mat& accelerations)
  {
    setWheelValues(WHEEL_ACCELERATIONS, accelerations, "accelerations");
  }

  /// How far each wheel has to turn for the vehicle to turn on the spot, in radians.
  cv::Mat getWheelRotations(float angle) const;

private:
  float getWheelValue(Type type, unsigned int wheel) const;
  void setWheelValue(Type type, unsigned int wheel, float value);
  void setWheelValues(Type type, const cv::Mat& values, const std::string& name);
  void checkWheelIndex(unsigned int wheel) const;

  bool applyBrakeSlowlyController() override;
  bool applyBrakeNowController() override;

  void initializeFromWheelList();
  std::vector<cv::Vec3d> collectWheelPositions() const;

  const boost::intrusive_ptr<aux::ObjectListParameterTemplate<Wheel>> mWheels;
  const boost::intrusive_ptr<aux::NumericParameter<double>> mWheelRadius;

  mutable std::mutex mGeometryMutex; // guards the two below
  cv::Mat mWheelRotationDirections;
  float mCenterToWheelDistance = 0;
};
}
