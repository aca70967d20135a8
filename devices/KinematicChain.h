#pragma once

#include "auxiliaries/math/Limits.h"
#include "devices/Component.h"
#include "devices/ForwardKinematics.h"

#include <map>

namespace lirka::aux
{
template<class T> class ObjectListParameterTemplate;
}

namespace lirka::dev
{
/// A serial chain of revolute joints, such as an arm. Values are matrices with one row of floats for each joint, from
/// the root outwards, in radians and seconds. Derived classes add the device: a command hook and a measurement hook for
/// angles, velocities or accelerations; the others follow from these.
class KinematicChain : public Component
{
  Q_OBJECT

public:
  class Joint;
  using JointPtr = boost::shared_ptr<Joint>;
  using LocalCoordinateFramePtr = ForwardKinematics::LocalCoordinateFramePtr;

  static constexpr Type JOINT_ANGLES = 1;
  static constexpr Type JOINT_VELOCITIES = 2;
  static constexpr Type JOINT_ACCELERATIONS = 3;
  static constexpr Type JOINT_TORQUES = 4;
  static constexpr Type EXTERNAL_JOINT_TORQUES = 5;
  static constexpr Type ADDITIONAL_JOINT_TORQUES = 6;

  class InitialConfigurationNotFoundException : public aux::NotFoundException
  {};
  [[noreturn]] static void throwJointIndexOutOfRange(unsigned int joint, size_t numberOfJoints);

  explicit KinematicChain(const LocalCoordinateFramePtr& endEffector = LocalCoordinateFramePtr());
  ~KinematicChain() override;

  void readConfiguration(const aux::ConfigurationNode& node) override;
  unsigned int getNumberOfJoints() const;
  JointPtr getJoint(unsigned int index) const;
  /// The joints say where they are, so there is nothing to do.
  void updateTransformations() {}

  // What the device measured last
  float getJointAngle(unsigned int joint) const { return getJointValue(JOINT_ANGLES, joint); }
  float getJointVelocity(unsigned int joint) const { return getJointValue(JOINT_VELOCITIES, joint); }
  virtual float getJointAcceleration(unsigned int joint) const { return getJointValue(JOINT_ACCELERATIONS, joint); }
  cv::Mat getJointAngles() const { return getUserSideMeasurementBuffer(JOINT_ANGLES); }
  cv::Mat getCachedJointAngles() const { return getJointAngles(); }
  cv::Mat getJointAnglesMatrix() const { return getJointAngles(); }
  cv::Mat getJointVelocities() const { return getUserSideMeasurementBuffer(JOINT_VELOCITIES); }
  cv::Mat getCachedJointVelocities() const { return getJointVelocities(); }
  cv::Mat getJointVelocitiesMatrix() const { return getJointVelocities(); }
  cv::Mat getJointAccelerations() const { return getUserSideMeasurementBuffer(JOINT_ACCELERATIONS); }
  cv::Mat getCachedJointAccelerations() const { return getJointAccelerations(); }
  cv::Mat getJointAccelerationsMatrix() const { return getJointAccelerations(); }
  cv::Mat getJointTorques() const { return getUserSideMeasurementBuffer(JOINT_TORQUES); }
  cv::Mat getExternalJointTorques() const { return getUserSideMeasurementBuffer(EXTERNAL_JOINT_TORQUES); }

  // Commands. Angles, and velocities of single joints or lists, are forced into the joints' limits at once; everything
  // is before it is sent.
  void setJointAngle(unsigned int joint, float angle);
  void setJointVelocity(unsigned int joint, float velocity);
  void setJointAcceleration(unsigned int joint, float acceleration);
  void setJointAngles(const std::vector<float>& angles);
  void setJointVelocities(const std::vector<float>& velocities);
  void setJointAccelerations(const std::vector<float>& accelerations);
  void setJointAngles(const cv::Mat& angles);
  void setJointVelocities(const cv::Mat& velocities);
  void setJointAccelerations(const cv::Mat& accelerations);

  cv::Mat getLowerJointLimits() const;
  cv::Mat getUpperJointLimits() const;
  cv::Mat getLowerVelocityLimits() const;
  cv::Mat getUpperVelocityLimits() const;
  cv::Mat getLowerAccelerationLimits() const;
  cv::Mat getUpperAccelerationLimits() const;

  // Geometry: see ForwardKinematics
  cv::Mat calculateEndEffectorPosition() const { return mForwardKinematics.calculateEndEffectorPosition(); }
  cv::Mat calculateEndEffectorVelocity() const { return mForwardKinematics.calculateEndEffectorVelocity(); }
  cv::Mat calculateEndEffectorAcceleration() const { return mForwardKinematics.calculateEndEffectorAcceleration(); }
  cv::Mat calculateEndEffectorJacobian() const { return mForwardKinematics.calculateEndEffectorJacobian(); }
  cv::Mat calculateVelocity(const cv::Mat& point, unsigned int joint, unsigned int frame) const
  {
    return mForwardKinematics.calculateVelocity(point, joint, frame);
  }
  cv::Mat calculateAcceleration(const cv::Mat& point, unsigned int joint, unsigned int frame) const
  {
    return mForwardKinematics.calculateAcceleration(point, joint, frame);
  }
  cv::Mat calculateCartesianJacobian(const cv::Mat& point, unsigned int joint, unsigned int frame) const
  {
    return mForwardKinematics.calculateCartesianJacobian(point, joint, frame);
  }
  void calculateCartesianJacobian(const cv::Mat& point, unsigned int joint, cv::Mat& result, unsigned int frame) const
  {
    mForwardKinematics.calculateCartesianJacobian(point, joint, result, frame);
  }
  cv::Mat calculateCartesianJacobianTemporalDerivative(const cv::Mat& point, unsigned int joint,
                                                       unsigned int frame) const
  {
    return mForwardKinematics.calculateCartesianJacobianTemporalDerivative(point, joint, frame);
  }
  void calculateCartesianJacobianTemporalDerivative(const cv::Mat& point, unsigned int joint, cv::Mat& result,
                                                    unsigned int frame) const
  {
    mForwardKinematics.calculateCartesianJacobianTemporalDerivative(point, joint, result, frame);
  }
  cv::Mat calculateSpatialJacobian(unsigned int joint) const
  {
    return mForwardKinematics.calculateSpatialJacobian(joint);
  }
  cv::Mat calculateSpatialJacobianTemporalDerivative(unsigned int joint) const
  {
    return mForwardKinematics.calculateSpatialJacobianTemporalDerivative(joint);
  }
  cv::Mat getJointTransformation(unsigned int joint) const { return mForwardKinematics.getJointTransformation(joint); }
  cv::Mat getProductOfExponentials(unsigned int joint) const
  {
    return mForwardKinematics.getProductOfExponentials(joint);
  }
  cv::Mat getRootTransformation() const { return mForwardKinematics.getRootTransformation(); }
  cv::Mat getEndEffectorTransformation() const { return mForwardKinematics.getEndEffectorTransformation(); }
  LocalCoordinateFramePtr getRootCoordinateFrame() const { return mForwardKinematics.getRootCoordinateFrame(); }
  LocalCoordinateFramePtr getEndEffectorCoordinateFrame() const
  {
    return mForwardKinematics.getEndEffectorCoordinateFrame();
  }
  /// What moves with the end of the chain.
  void setEndEffector(const LocalCoordinateFramePtr& frame) { mForwardKinematics.setEndEffector(frame); }

  // Initial configurations: named postures, never none. They are kept in the user's file
  // "initial_configurations_<name>.json", which only editors write.
  void addInitialConfiguration(const std::string& name, const cv::Mat& angles);
  void setInitialConfigurations(const std::map<std::string, cv::Mat>& configurations);
  /// Without the current one, the first becomes current.
  void deleteInitialConfiguration(const std::string& name);
  bool hasInitialConfiguration(const std::string& name) const;
  cv::Mat getInitialConfiguration(const std::string& name) const;
  std::vector<std::string> getInitialConfigurationNames() const;
  /// Always true; the name need not exist yet.
  bool setCurrentInitialConfiguration(const std::string& name);
  std::string getCurrentInitialConfigurationName() const;
  cv::Mat getCurrentInitialConfiguration() const;
  unsigned int getCurrentInitialConfigurationIndex() const;
  /// Moves the chain there.
  void applyInitialConfiguration(const std::string& name);
  void readInitialConfigurations();
  void readInitialConfigurations(const aux::ConfigurationNode& node);
  void writeInitialConfigurations(aux::ConfigurationNode& node) const;
  /// For a successor that has the joints again which users have removed from this chain.
  void returnAnglesOfRemovedJoints();

public Q_SLOTS:
  void updatedUserSideMeasurementSlot() { mForwardKinematics.calculateTransformations(); }

protected:
  bool applyBrakeSlowlyController() override;
  bool applyBrakeNowController() override;
  /// Starts a controller that ends when the chain has arrived.
  virtual void applyInitialConfigurationController(cv::Mat target);

private:
  /// What the joints have limits for.
  struct Quantity;
  static const Quantity ANGLE;
  static const Quantity VELOCITY;
  static const Quantity ACCELERATION;

  using Limits = aux::math::Limits<double>;

  void installTypes();
  void registerTransformations();
  void initializeFromJointList();
  /// Limits in degrees would limit nothing, and those the wrong way round would hold a joint at one of them. With
  /// millimetres from a data sheet, or without one of its numbers, a joint would be elsewhere.
  void checkJoints() const;
  void checkFrames() const;
  void watchPlaceOf(const Joint& joint);
  void watchPlaceOf(aux::LocalCoordinateFrame& frame);
  /// For users who add, remove and move joints.
  void followJointList();
  void followPlaceOf(aux::LocalCoordinateFrame& frame);

  float getJointValue(Type type, unsigned int joint) const;
  void setJointValue(const Quantity& quantity, unsigned int joint, float value);
  void checkJointIndex(unsigned int joint) const;
  void checkNumberOf(const Quantity& quantity, size_t size) const;
  void checkShapeOf(const Quantity& quantity, const cv::Mat& matrix) const;
  float clamp(float value, unsigned int joint, const Quantity& quantity) const;
  void commandWithinLimits(const Quantity& quantity, const cv::Mat& values);
  cv::Mat collectLimits(const Quantity& quantity, double Limits::*bound) const;

  bool applyLimits(Type type, cv::Mat& command);
  void replaceNotANumberAngles(cv::Mat& angles);
  /// A command that leads on from the measured angles takes joints beyond their limits no further than it says.
  void cap(cv::Mat& command, const Quantity& quantity, bool leadsOn = false);

  cv::Mat zeros() const;
  void checkInitialConfigurations();
  /// Users add joints, which have no angle there yet, and take some away.
  void fitInitialConfigurations();
  void removeFromInitialConfigurations(int joint);

  const boost::intrusive_ptr<aux::ObjectListParameterTemplate<Joint>> mJoints;
  ForwardKinematics mForwardKinematics;
  std::atomic<bool> mIsReading{false};
  std::atomic<bool> mLeadsOn{false}; // the command that is about to be checked

  mutable std::mutex mConfigurationMutex; // guards the three below
  std::map<std::string, cv::Mat> mInitialConfigurations;
  std::vector<std::pair<int, std::map<std::string, float>>> mRemovedAngles; // by joint and configuration
  std::string mCurrentInitialConfiguration;
  Throttle mNotANumberAngles{1, 1000};
  std::map<std::pair<Type, unsigned int>, unsigned int> mCappings; // by type and joint; for the check of commands alone
};
}
