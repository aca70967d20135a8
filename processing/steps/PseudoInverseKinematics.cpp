/*
 * Turns a wanted velocity of the end effector into velocities of the joints. For each computation,
 * calculate() gets a kinematic chain, takes the pseudoinverse of its Jacobian and multiplies it by
 * the input. It returns one matrix, for the one output named in the constructor.
 */
#include "processing/steps/PseudoInverseKinematics.h"

#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/typecheck/Coordinates.h"

namespace lirka::proc::steps
{
PseudoInverseKinematics::PseudoInverseKinematics()
  : KinematicsStep({"joint velocity"}),
    mVelocity(declareInput("Cartesian velocity")),
    mDamping(new aux::DoubleParameter(this, "damping lambda", 0.04, 0, 100000))
{
  mVelocity->setCheck(typecheck::Coordinates());
}

KinematicsStep::Matrices PseudoInverseKinematics::calculate(const dev::KinematicChain& chain)
{
  const auto velocity = boost::dynamic_pointer_cast<const aux::MatData>(mVelocity->getData());
  // OpenCV converts the values to floats here, and throws unless the matrix is a single row or
  // column of three elements.
  const cv::Vec3f wanted = velocity->getData();
  // The Jacobian needs three rows for this product. With 7 joints it is 3x7, its pseudoinverse
  // 7x3, and the result a column of 7 velocities.
  return {pseudoInverseOf(chain.calculateEndEffectorJacobian(), mDamping->getValue()) * cv::Mat(wanted)};
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<PseudoInverseKinematics>(
  {"lirka.processing.steps.PseudoInverseKinematics", "Robotics", ":/steps/inverse_kinematic.svg",
   "Connects to a robot and calculates the inverse of the end-effector Jacobian. Then applies the input to it.\n"
   "Needs to be connected to an appropriate Component (Robot).\n"
   "The inverse is calculated via SVD iff the parameter 'lambda' is equals to zero OR via the damped least squares "
   "method iff 'lambda' is unequal to zero. 'Lambda' then is the damping parameter. Note: 'lambda' is chosen quite "
   "high per default, reduce it if the inversion is not precise enough for your use-case.\n"
   "TODO: output the Jacobian TODO: optional input as a point on the robot to calculate J for that position."});
}
}
