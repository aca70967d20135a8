#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/KinematicsStep.h"

namespace lirka::proc::steps
{
/// Shows how far and how fast the joints of an arm may move.
class ConfigurationLimits : public KinematicsStep
{
public:
  ConfigurationLimits()
    : KinematicsStep({"upper joint limits", "lower joint limits", "upper velocity limits", "lower velocity limits",
                      "upper acceleration limits", "lower acceleration limits"})
  {}

private:
  Matrices calculate(const dev::KinematicChain& chain) override
  {
    return {chain.getUpperJointLimits(),    chain.getLowerJointLimits(),        chain.getUpperVelocityLimits(),
            chain.getLowerVelocityLimits(), chain.getUpperAccelerationLimits(), chain.getLowerAccelerationLimits()};
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ConfigurationLimits>(
  {"lirka.processing.steps.ConfigurationLimits", "Robotics", ":/steps/configuration_limits.svg",
   "Return the upper/lower limits of joints, joint velocities and accelerations. "
   "Needs to be connected to a Component (Robot)."});
}
}
