/*
 * Reads position, velocity and acceleration of the end-effector from a kinematic chain and shows
 * them as three outputs.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/KinematicsStep.h"

namespace lirka::proc::steps
{
/// Shows where the end of an arm is and how it moves.
class ForwardKinematics : public KinematicsStep
{
public:
  ForwardKinematics() : KinematicsStep({"Cartesian position", "Cartesian velocity", "Cartesian acceleration"}) {}

private:
  Matrices calculate(const dev::KinematicChain& chain) override
  {
    // The order must match the names given to the constructor. The first three rows are kept, and
    // further rows of the chain's results are dropped.
    return {chain.calculateEndEffectorPosition().rowRange(0, 3), chain.calculateEndEffectorVelocity().rowRange(0, 3),
            chain.calculateEndEffectorAcceleration().rowRange(0, 3)};
  }
  // Has the same three rows and one column as a real result, so the size stays the same once
  // values arrive.
  cv::Mat getPlaceholder(const dev::KinematicChain&) const override { return cv::Mat::zeros(3, 1, CV_32F); }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ForwardKinematics>(
  {"lirka.processing.steps.ForwardKinematics", "Robotics", ":/steps/forward_kinematic.svg",
   "Calculates position, velocity and acceleration of a robot's end-effector. Needs to be connected to a Component "
   "(Robot)."});
}
}
