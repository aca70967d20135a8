#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/KinematicsStep.h"

namespace lirka::proc::steps
{
/// Shows how the end of an arm moves with each joint.
class Jacobian : public KinematicsStep
{
public:
  Jacobian() : KinematicsStep({"jacobian"}) {}

private:
  void compute(const Arguments& arguments) override
  {
    if (!hasComponent())
      return setState(STATE_CAUTION, "No component connected.");
    KinematicsStep::compute(arguments);
  }

  Matrices calculate(const dev::KinematicChain& chain) override { return {chain.calculateEndEffectorJacobian()}; }
  /// Steps behind it, such as for the null space, would fail with another size whenever a file is opened.
  cv::Mat getPlaceholder(const dev::KinematicChain& chain) const override
  {
    return cv::Mat::zeros(3, chain.getNumberOfJoints(), CV_32F);
  }
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Jacobian>(
  {"lirka.processing.steps.Jacobian", "Robotics", ":/steps/jacobian.svg",
   "Calculates the (kinematic) Jacobian for the current configuration of a robot. Needs to be connected to a Component "
   "(Robot)."});
}
}
