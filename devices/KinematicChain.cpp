/*
 * Commands and measures a chain of revolute joints by angles, velocities, accelerations and
 * torques. Setters check the number of values and fill the command buffer; transformation hooks
 * derive one quantity from another, and applyLimits() is the check hook that corrects a command or
 * refuses it. When joints or frames change, communication is paused, the end effector goes back to
 * its place for zero angles, and ForwardKinematics starts again from there. The brakes and the way
 * to an initial configuration are controllers that command velocities computed from the latest
 * measurements. mIsReading holds back the reactions to single parameters while a whole
 * configuration is read.
 */
#include "devices/KinematicChain.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/Joint.h"
#include "devices/exceptions.h"

#include <iostream>

namespace lirka::dev
{
// Lets the same code check, clamp and report angles, velocities and accelerations. The pointer to
// member selects which limits of a joint apply.
struct KinematicChain::Quantity
{
  Type type;
  const char* name;
  const char* plural;
  const Joint::Limits Joint::*limits;
};

const KinematicChain::Quantity KinematicChain::ANGLE{JOINT_ANGLES, "angle", "angles", &Joint::angleLimits};
const KinematicChain::Quantity KinematicChain::VELOCITY{JOINT_VELOCITIES, "velocity", "velocities",
                                                        &Joint::velocityLimits};
const KinematicChain::Quantity KinematicChain::ACCELERATION{JOINT_ACCELERATIONS, "acceleration", "accelerations",
                                                            &Joint::accelerationLimits};

KinematicChain::KinematicChain(const LocalCoordinateFramePtr& endEffector)
  : mJoints(new aux::ObjectListParameterTemplate<Joint>(this, "joints")),
    mForwardKinematics(this, endEffector ? endEffector : boost::make_shared<aux::LocalCoordinateFrame>())
{
  // Directly, so that places belong to the measurements that are shown.
  connect(this, &Component::updatedUserSideMeasurementSignal, this, &KinematicChain::updatedUserSideMeasurementSlot,
          Qt::DirectConnection);
  installTypes();
  registerTransformations();
  registerCheckCommandHook([this](Type type, cv::Mat& command) { return applyLimits(type, command); });
  addConfigurableChild("root coordinate frame", getRootCoordinateFrame());
  addConfigurableChild("end-effector coordinate frame", getEndEffectorCoordinateFrame());
  watchPlaceOf(*getRootCoordinateFrame());
  watchPlaceOf(*getEndEffectorCoordinateFrame());
  mJoints->connectToObjectAddedSignal([this](int index) { watchPlaceOf(*getJoint(index)); });
  mJoints->connectToObjectRemovedSignal([this](int index) { removeFromInitialConfigurations(index); });
  // The handlers for added and removed joints are connected before this, so the first joint is
  // watched like later ones.
  mJoints->pushBack(boost::make_shared<Joint>());
  initializeFromJointList();
  // Connected last, so that followJointList() does not run for the joint that the constructor
  // itself has added.
  connect(mJoints.get(), &aux::Parameter::valueChanged, this, &KinematicChain::followJointList, Qt::DirectConnection);
  checkInitialConfigurations();
}

KinematicChain::~KinematicChain() { prepareComponentDestructAbsolutelyRequired(); }

void KinematicChain::installTypes()
{
  installCommandAndMeasurementType(JOINT_ANGLES, "Joint Angles");
  installCommandAndMeasurementType(JOINT_VELOCITIES, "Joint Velocities");
  installCommandAndMeasurementType(JOINT_ACCELERATIONS, "Joint Accelerations");
  installMeasurementType(JOINT_TORQUES, "Joint Torques");
  installMeasurementType(EXTERNAL_JOINT_TORQUES, "External Joint Torques");
  installCommandType(ADDITIONAL_JOINT_TORQUES, "Additional Joint Torques");
  applyDeviceSideCommandsAs(JOINT_ANGLES);
  standStillByZerosOf({JOINT_VELOCITIES});

  // Each subset is defined before types are added to it.
  const auto offer = [this](const std::string& subset, std::initializer_list<Type> types) {
    defineUserSelectableCommandTypeSubset(subset);
    for (const Type type : types)
      addCommandTypeToUserSelectableCommandTypeSubset(subset, type);
  };
  offer("all kinematic joint controls", {JOINT_ANGLES, JOINT_VELOCITIES, JOINT_ACCELERATIONS});
  offer("joint angle control", {JOINT_ANGLES});
  offer("joint angle velocity control", {JOINT_VELOCITIES});
  offer("joint angle acceleration control", {JOINT_ACCELERATIONS});
  offer("joint torque control", {ADDITIONAL_JOINT_TORQUES});
}

void KinematicChain::registerTransformations()
{
  using Time = unit::Time;
  const auto velocitiesToAngles = [this](const Time& time, const cv::Mat& velocities) {
    return integrateComponentData(time, velocities, JOINT_ANGLES);
  };
  const auto accelerationsToVelocities = [this](const Time& time, const cv::Mat& accelerations) {
    return integrateComponentData(time, accelerations, JOINT_VELOCITIES);
  };
  const auto accelerationsToAngles = [this](const Time& time, const cv::Mat& accelerations) {
    return integrateComponentDataTwice(time, accelerations, JOINT_VELOCITIES, JOINT_ANGLES);
  };
  // For commands that start from the measured state. The inner function keeps its own copy of the
  // transformation, since the hook outlives this call.
  const auto fromWhereItIs = [this](const TransformationHook& transform) {
    return [=](const Time& time, const cv::Mat& command) {
      requireMeasurements();
      const cv::Mat result = transform(time, command);
      // Set only once the transformation has succeeded. applyLimits() takes the flag back with the
      // next command that it checks.
      mLeadsOn = true;
      return result;
    };
  };
  // Many devices measure angles only. What follows from these is the mean velocity of a step, not that at its end, so
  // the whole step has to go at the new velocity: else the chain would gain half of what it was told.
  const auto byWayOfVelocities = [=](const Time& time, const cv::Mat& accelerations) {
    // From rest, 1 rad/s² over a step of 0.1 s gives 0.1 rad/s, and at this velocity for the whole
    // step 0.01 rad. Integrating twice would give 0.005 rad.
    return velocitiesToAngles(time, accelerationsToVelocities(time, accelerations));
  };
  registerCommandTransformationHook(JOINT_ACCELERATIONS, JOINT_VELOCITIES, fromWhereItIs(accelerationsToVelocities));
  registerCommandTransformationHook(JOINT_ACCELERATIONS, JOINT_ANGLES, fromWhereItIs(byWayOfVelocities));
  registerCommandTransformationHook(JOINT_VELOCITIES, JOINT_ANGLES, fromWhereItIs(velocitiesToAngles));

  registerMeasurementTransformationHook(JOINT_ACCELERATIONS, JOINT_VELOCITIES, accelerationsToVelocities);
  // Measurements are integrated twice, unlike commands, because they describe a step that the
  // chain has made and not one that it is told to make.
  registerMeasurementTransformationHook(JOINT_ACCELERATIONS, JOINT_ANGLES, accelerationsToAngles);
  registerMeasurementTransformationHook(
    JOINT_VELOCITIES, JOINT_ACCELERATIONS,
    [this](const Time& time, const cv::Mat& data) { return differentiateComponentData(time, data, JOINT_VELOCITIES); });
  registerMeasurementTransformationHook(JOINT_ANGLES, JOINT_VELOCITIES, [this](const Time& time, const cv::Mat& data) {
    return differentiateComponentData(time, data, JOINT_ANGLES);
  });
  registerMeasurementTransformationHook(
    JOINT_ANGLES, JOINT_ACCELERATIONS, [this](const Time& time, const cv::Mat& data) {
      return differentiateComponentDataTwice(time, data, JOINT_ANGLES, JOINT_VELOCITIES);
    });
}

void KinematicChain::initializeFromJointList()
{
  // Comes first, so that the links match the joint list before the dimensionalities of the data
  // follow.
  mForwardKinematics.initializeFromJointList();
  const unsigned int n = getNumberOfJoints();
  // Has to be asked before the dimensionalities change below, as afterwards the former number of
  // joints is no longer there to compare with.
  if (isCommanded(JOINT_ANGLES) && getCommandDimensionality(JOINT_ANGLES).front() != n)
    clearUserSideCommand(); // The angles become zeros, to which the chain would swing.
  for (const Type type : {JOINT_ANGLES, JOINT_VELOCITIES, JOINT_ACCELERATIONS})
    setCommandAndMeasurementDimensionality(type, n);
  setMeasurementDimensionality(JOINT_TORQUES, n);
  setMeasurementDimensionality(EXTERNAL_JOINT_TORQUES, n);
  setCommandDimensionality(ADDITIONAL_JOINT_TORQUES, n);
}

void KinematicChain::watchPlaceOf(const Joint& joint)
{
  for (const auto& parameter : {joint.position, joint.axis})
    connect(parameter.get(), &aux::Parameter::valueChanged, this, &KinematicChain::followJointList,
            Qt::DirectConnection);
}

void KinematicChain::followJointList()
{
  if (mIsReading) // The frames may be new ones by then.
    return;
  const auto pause = pauseCommunication(); // A step under way would publish values of the former joints afterwards.
  // Needs the links of the former joints, so it has to come before these are replaced in the next
  // step.
  mForwardKinematics.returnEndEffector();
  initializeFromJointList();
  fitInitialConfigurations();
}

void KinematicChain::watchPlaceOf(aux::LocalCoordinateFrame& frame)
{
  // The connection refers to the frame itself, which therefore has to live as long as its
  // parameters can change.
  for (const char* const name : {"initial translation", "initial rotation"})
    connect(
      frame.getParameter(name).get(), &aux::Parameter::valueChanged, this, [this, &frame] { followPlaceOf(frame); },
      Qt::DirectConnection);
}

void KinematicChain::followPlaceOf(aux::LocalCoordinateFrame& frame)
{
  if (mIsReading)
    return;
  const auto pause = pauseCommunication();
  // Needed even when only the root was changed: initializeFromJointList() takes the end effector's
  // present place as that at zero angles.
  mForwardKinematics.returnEndEffector();
  // If this is the end effector, its newly configured place replaces the one that was just
  // restored.
  frame.returnToInitialPlace();
  mForwardKinematics.initializeFromJointList();
  // Moves the end effector from zero angles to the current ones again, so that the frame fits the
  // joints without waiting for a measurement.
  mForwardKinematics.calculateTransformations();
}

void KinematicChain::readConfiguration(const aux::ConfigurationNode& node)
{
  const auto pause = pauseCommunication(); // Commands pass unchecked while there are no joints.
  // Before reading, as a configuration may leave the frame alone, which must then not keep the
  // motion of the joints.
  mForwardKinematics.returnEndEffector();
  aux::FirstFailure failure; // Users go on with the joints that there are.
  failure.attempt([&] {
    mIsReading = true;
    // Resets the flag when reading throws, too. Otherwise later changes of joints and frames would
    // be ignored.
    const aux::CallOnScopeExit end([this] { mIsReading = false; });
    Component::readConfiguration(node);
  });
  // Makes up for the changes that followJointList() passed over during reading, and runs even
  // after a failure.
  initializeFromJointList();
  {
    const std::lock_guard<std::mutex> guard(mConfigurationMutex);
    mRemovedAngles.clear();
  }
  readInitialConfigurations();
  getRootCoordinateFrame()->setName(getName());
  // This check and the next only warn; neither changes what was read.
  checkJoints();
  checkFrames();
  // Last, so that a failure reaches the caller when the chain already fits its joints again.
  failure.rethrow();
}

// Counts the list as it is now, which can differ for a moment from the snapshot in
// ForwardKinematics.
unsigned int KinematicChain::getNumberOfJoints() const { return mJoints->size(); }

KinematicChain::JointPtr KinematicChain::getJoint(unsigned int index) const { return mJoints->at(index); }

// Checks

void KinematicChain::throwJointIndexOutOfRange(unsigned int joint, size_t numberOfJoints)
{
  LIRKA_THROW(JointIndexOutOfRangeException, "Joint index " + std::to_string(joint)
                                               + " exceeds number of joints, which is " + std::to_string(numberOfJoints)
                                               + ".");
}

void KinematicChain::checkJointIndex(unsigned int joint) const
{
  if (const unsigned int n = getNumberOfJoints(); joint >= n)
    throwJointIndexOutOfRange(joint, n);
}

void KinematicChain::checkNumberOf(const Quantity& quantity, size_t size) const
{
  if (const size_t n = getNumberOfJoints(); size != n)
    LIRKA_THROW(JointNumberMismatchException,
                std::string("You provided a vector of ") + quantity.plural + " with the wrong size (" + quantity.plural
                  + ": " + std::to_string(size) + " != no. of joints: " + std::to_string(n) + ")!");
}

// Exactly one column is accepted, so a row of n values is refused although the count would fit.
void KinematicChain::checkShapeOf(const Quantity& quantity, const cv::Mat& matrix) const
{
  const int n = getNumberOfJoints();
  if (matrix.rows != n || matrix.cols != 1)
    LIRKA_THROW(JointNumberMismatchException, std::string("You provided a matrix of ") + quantity.plural
                                                + " with the wrong size (" + quantity.plural + ": "
                                                + std::to_string(matrix.rows) + "x" + std::to_string(matrix.cols)
                                                + " != expected: " + std::to_string(n) + "x1)!");
}

// Values

float KinematicChain::getJointValue(Type type, unsigned int joint) const
{
  checkJointIndex(joint);
  return getUserSideMeasurementBufferIndex(type, joint);
}

float KinematicChain::clamp(float value, unsigned int joint, const Quantity& quantity) const
{
  const Limits limits = aux::lockedValue((*getJoint(joint)).*quantity.limits);
  // The upper limit is applied last and wins if the two are in the wrong order. A value that is
  // not a number passes unchanged, since comparisons with it are false.
  return std::min(std::max(value, static_cast<float>(limits.lower)), static_cast<float>(limits.upper));
}

void KinematicChain::commandWithinLimits(const Quantity& quantity, const cv::Mat& values)
{
  cv::Mat clamped;
  // Also makes a copy, so clamping does not alter the caller's values, and accepts matrices of
  // doubles.
  values.convertTo(clamped, CV_32F);
  for (int i = 0; i < clamped.rows; ++i)
    clamped.at<float>(i) = clamp(clamped.at<float>(i), i, quantity);
  setUserSideCommandBuffer(quantity.type, clamped);
}

void KinematicChain::setJointAngle(unsigned int joint, float angle)
{
  checkJointIndex(joint);
  const cv::Mat measured = getJointAngles();
  // Before the first angle command the buffer holds no posture to keep. The measured one is used
  // if it fits the number of joints, clamped like any other command.
  if (!isCommanded(JOINT_ANGLES) && measured.rows == static_cast<int>(getNumberOfJoints()))
    setJointAngles(measured); // The other joints stay where they are.
  setUserSideCommandBufferIndex(JOINT_ANGLES, joint, clamp(angle, joint, ANGLE));
}

void KinematicChain::setJointValue(const Quantity& quantity, unsigned int joint, float value)
{
  if (!isCommanded(quantity.type))
    setUserSideCommandBuffer(quantity.type, zeros()); // The other joints do not move on as they did before a brake.
  // Only this joint's entry is replaced; the others keep the values that were commanded before, or
  // the zeros from above.
  setUserSideCommandBufferIndex(quantity.type, joint, value);
}

void KinematicChain::setJointVelocity(unsigned int joint, float velocity)
{
  checkJointIndex(joint);
  setJointValue(VELOCITY, joint, clamp(velocity, joint, VELOCITY));
}

void KinematicChain::setJointAcceleration(unsigned int joint, float acceleration)
{
  checkJointIndex(joint);
  setJointValue(ACCELERATION, joint, acceleration);
}

void KinematicChain::setJointAngles(const std::vector<float>& angles)
{
  checkNumberOf(ANGLE, angles.size());
  // The matrix merely refers to the vector's memory; commandWithinLimits() makes the copy that it
  // changes.
  commandWithinLimits(ANGLE, cv::Mat(angles));
}

void KinematicChain::setJointVelocities(const std::vector<float>& velocities)
{
  checkNumberOf(VELOCITY, velocities.size());
  commandWithinLimits(VELOCITY, cv::Mat(velocities));
}

void KinematicChain::setJointAccelerations(const std::vector<float>& accelerations)
{
  checkNumberOf(ACCELERATION, accelerations.size());
  // Stored as given, unlike angles and velocities from a vector; cap() limits the accelerations
  // that reach applyLimits().
  setUserSideCommandBuffer(JOINT_ACCELERATIONS, cv::Mat(accelerations));
}

void KinematicChain::setJointAngles(const cv::Mat& angles)
{
  checkShapeOf(ANGLE, angles);
  commandWithinLimits(ANGLE, angles);
}

void KinematicChain::setJointVelocities(const cv::Mat& velocities)
{
  checkShapeOf(VELOCITY, velocities);
  setUserSideCommandBuffer(JOINT_VELOCITIES, velocities);
}

void KinematicChain::setJointAccelerations(const cv::Mat& accelerations)
{
  checkShapeOf(ACCELERATION, accelerations);
  setUserSideCommandBuffer(JOINT_ACCELERATIONS, accelerations);
}

// Limits

cv::Mat KinematicChain::collectLimits(const Quantity& quantity, double Limits::*bound) const
{
  // No rows but one column of floats, so that each push_back() adds a row. The result is n x 1 in
  // the order of the joints.
  cv::Mat limits(0, 1, CV_32F);
  for (const JointPtr& joint : mJoints->getValue())
    limits.push_back(static_cast<float>(aux::lockedValue((*joint).*quantity.limits).*bound));
  return limits;
}

cv::Mat KinematicChain::getLowerJointLimits() const { return collectLimits(ANGLE, &Limits::lower); }
cv::Mat KinematicChain::getUpperJointLimits() const { return collectLimits(ANGLE, &Limits::upper); }
cv::Mat KinematicChain::getLowerVelocityLimits() const { return collectLimits(VELOCITY, &Limits::lower); }
cv::Mat KinematicChain::getUpperVelocityLimits() const { return collectLimits(VELOCITY, &Limits::upper); }
cv::Mat KinematicChain::getLowerAccelerationLimits() const { return collectLimits(ACCELERATION, &Limits::lower); }
cv::Mat KinematicChain::getUpperAccelerationLimits() const { return collectLimits(ACCELERATION, &Limits::upper); }

// Checking commands before they are sent

namespace
{
constexpr auto SOURCE = "lirka::dev::KinematicChain::applyLimits()";
constexpr unsigned int CAPPINGS_BETWEEN_WARNINGS = 1000;
constexpr double HIGHEST_ADDITIONAL_TORQUE = 0.01;

void warn(const std::string& text) { aux::Singleton<aux::Log>::getInstance()->warning(text, SOURCE); }
}

// Returns false to refuse a command, and true to let it pass, possibly with changed values.
bool KinematicChain::applyLimits(Type type, cv::Mat& command)
{
  // Read and cleared in one step, whatever the type, so the flag cannot apply to a later command
  // that was given directly.
  const bool leadsOn = mLeadsOn.exchange(false);
  switch (type)
  {
  case JOINT_ANGLES:
    // Has to precede cap(), as clamp() would let a value that is not a number through.
    replaceNotANumberAngles(command);
    cap(command, ANGLE, leadsOn);
    return true;
  case JOINT_VELOCITIES: cap(command, VELOCITY); return true;
  case JOINT_ACCELERATIONS: cap(command, ACCELERATION); return true;
  case ADDITIONAL_JOINT_TORQUES:
    // The largest absolute value decides, and the command is refused as a whole and not capped:
    // 0.005 and -0.02 fail because 0.02 is above 0.01.
    if (cv::norm(command, cv::NORM_INF) <= HIGHEST_ADDITIONAL_TORQUE)
      return true;
    std::cout << "  torque control exceeded limits! " << std::endl;
    return false;
  default: warn("Component data type " + std::to_string(type) + " is not known."); return false;
  }
}

void KinematicChain::replaceNotANumberAngles(cv::Mat& angles)
{
  // Zero, which stands for other values that are no numbers, would swing the arm to its zero posture.
  const cv::Mat measured = getJointAngles();
  for (int i = 0; i < std::min(angles.rows, measured.rows); ++i)
    if (float& angle = angles.at<float>(i); std::isnan(angle))
    {
      // Asked only when an angle has to be replaced, so that other commands do not depend on
      // measurements here.
      requireMeasurements();
      angle = measured.at<float>(i);
      std::string text = prettifyName() + ", joint " + std::to_string(i)
                         + ": the angle is not a number, so the joint stays at " + aux::toString(angle);
      // The text names the joint and the angle, and the warning is given only when isDue() agrees.
      if (mNotANumberAngles.isDue(text))
        warn(text);
    }
}

void KinematicChain::cap(cv::Mat& command, const Quantity& quantity, bool leadsOn)
{
  for (int i = 0; i < std::min<int>(command.rows, getNumberOfJoints()); ++i)
  {
    float& value = command.at<float>(i);
    const Limits limits = aux::lockedValue((*getJoint(i)).*quantity.limits);
    // Leaves the clamped value in the command and keeps the original for the comparison and the
    // warning.
    const float commanded = std::exchange(value, clamp(value, i, quantity));
    if (leadsOn && value != commanded) // The joint may stand beyond its limits, to which it must not jump.
    {
      // The joint may go towards its limits only as far as the command would have moved it.
      // Standing at 2.5 with an upper limit of 2, a command of 2.45 stays 2.45, while 2.55 becomes
      // 2.45 and not 2.
      const float angle = getJointAngle(i), way = std::abs(commanded - angle);
      value = std::clamp(value, angle - way, angle + way);
    }
    if (value != static_cast<float>(limits.lower) && value != static_cast<float>(limits.upper))
      continue;
    // Counted separately for each quantity and joint, so that one joint at its limit does not
    // silence the warnings of another. The 1st, 1001st and 2001st capping are reported.
    unsigned int& cappings = mCappings[{quantity.type, i}];
    if (cappings++ % CAPPINGS_BETWEEN_WARNINGS == 0)
      warn(prettifyName() + ", joint " + std::to_string(i) + ": " + quantity.name + " " + aux::toString(commanded)
           + " has been capped at " + aux::toString(value));
  }
}

void KinematicChain::checkJoints() const
{
  for (unsigned int i = 0; i < getNumberOfJoints(); ++i)
  {
    const JointPtr joint = getJoint(i);
    const std::string name = prettifyName() + ", joint " + std::to_string(i) + ": ";
    const std::vector<double> position = aux::lockedValue(joint->position);
    // The sizes are compared first, so the norm is taken of three numbers. A position of 250, as
    // in millimetres, is above the range of 10.
    if (position.size() != 3 || aux::lockedValue(joint->axis).size() != 3
        || cv::norm(position, cv::NORM_INF) > joint->position->getUpperLimit())
      warn(name + "\"position\" and \"axis\" need three numbers each, the position in metres.");
    const auto& parameter = *joint->angleLimits;
    const Limits limits = aux::lockedValue(&parameter);
    // Finds limits in degrees, for example: -90 and 90 lie far outside the range of one full turn,
    // about 6.28.
    if (limits.lower > limits.upper || limits.lower < parameter.getRangeOfLowerLimit().lower
        || limits.upper > parameter.getRangeOfUpperLimit().upper)
      warn(name + "the angle limits " + aux::toString(limits.lower) + " and " + aux::toString(limits.upper)
           + " cannot be meant. They are in radians, the lower one first.");
  }
}

/// With one -1 where two would turn an arm around, it is mirrored. Rounded numbers are fine.
void KinematicChain::checkFrames() const
{
  constexpr double TOLERANCE = .05;
  for (const auto& [name, frame] : {std::pair("root coordinate frame", getRootCoordinateFrame()),
                                    std::pair("end-effector coordinate frame", getEndEffectorCoordinateFrame())})
  {
    const cv::Mat rotation = frame->getRotation();
    // A rotation times its transpose is the identity. A diagonal of -1, 1, 1 passes this as well,
    // which is why the sign of the determinant is needed too. Writing 0.7 for 0.7071 gives 0.98
    // instead of 1 and stays within the tolerance.
    const double distortion = cv::norm(rotation * rotation.t(), cv::Mat::eye(3, 3, CV_32F), cv::NORM_INF);
    if (distortion > TOLERANCE || cv::determinant(rotation) < 0)
      warn(prettifyName() + ": the \"initial rotation\" of its \"" + name
           + "\" does not turn it, but mirrors or distorts it.");
  }
}

// Controllers

bool KinematicChain::applyBrakeSlowlyController()
{
  constexpr float PRACTICALLY_AT_REST = 0.11920929f;

  startController(JOINT_VELOCITIES, [this] {
    // A quarter of what is measured at each call. If the chain follows, 2 rad/s becomes 0.5, then
    // 0.125; the next quarter, about 0.03, is below the threshold and becomes zero.
    const cv::Mat slower = getJointVelocities() / 4.;
    const bool isAtRest = cv::norm(slower, cv::NORM_INF) < PRACTICALLY_AT_REST;
    mControllerFinished = isAtRest && hasMeasured(); // Before, it would seem to be at rest.
    return isAtRest ? zeros() : slower;
  });
  return true;
}

bool KinematicChain::applyBrakeNowController()
{
  // Does not set mControllerFinished, so the zeros go on being commanded.
  startController(JOINT_VELOCITIES, [this] { return zeros(); }); // until somebody takes over
  return true;
}

void KinematicChain::applyInitialConfigurationController(cv::Mat target)
{
  constexpr float HIGHEST_VELOCITY = 0.1f;
  constexpr float PRACTICALLY_THERE = 0.011920929f;

  // A copy, since the matrix passed by value still shares its pixels with the caller's. Clamping
  // the target once keeps the controller from heading for a posture that the limits would never
  // let it reach.
  cv::Mat reachable = target.clone();
  for (int i = 0; i < reachable.rows; ++i)
    reachable.at<float>(i) = clamp(reachable.at<float>(i), i, ANGLE);
  // The counter belongs to the function and lasts from call to call; 0 marks the first one, which
  // cannot have been away.
  startController(JOINT_VELOCITIES, [=, reunion = 0u]() mutable {
    // A chain that is found again after a while must not go on by itself.
    const bool hasBeenAway = reunion != 0 && countReunions() != reunion;
    // Set before the measurements are required, so that it holds even if that call does not return
    // normally.
    mControllerFinished = hasBeenAway;
    requireMeasurements();
    reunion = countReunions();
    const cv::Mat angles = getJointAngles();
    if (hasBeenAway || angles.rows != reachable.rows) // Other joints have nowhere to go.
    {
      mControllerFinished = true;
      return zeros();
    }
    // The remaining way in radians serves as the velocity, at most 0.1 rad/s: 0.5 rad away gives
    // 0.1, and 0.05 rad away gives 0.05, so the chain slows down as it arrives.
    const cv::Mat velocities = cv::min(cv::max(reachable - angles, -HIGHEST_VELOCITY), HIGHEST_VELOCITY);
    // The joint with the longest way left decides, so all of them have to be there.
    mControllerFinished = cv::norm(velocities, cv::NORM_INF) < PRACTICALLY_THERE;
    return velocities;
  });
}
}

#include "moc_KinematicChain.cpp"
