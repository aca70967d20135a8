/*
 * Registers an element whose class adds nothing to PseudoInverseKinematics, so that both steps
 * behave alike under two names.
 */
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/PseudoInverseKinematics.h"

namespace lirka::proc::steps
{
/// For older files.
class DampedPseudoInverseKinematics : public PseudoInverseKinematics
{};

namespace
{
// Initialising this constant is what registers the element. The constant itself is not read, hence
// maybe_unused.
[[maybe_unused]] const bool declared = declareElement<DampedPseudoInverseKinematics>(
  {"lirka.processing.steps.DampedPseudoInverseKinematics", "Robotics", ":/steps/damped_inverse_kinematic.svg",
   "Connects to a robot and calculates the damped least squares inverse of the end-effector Jacobian. Then applies the "
   "input to it.  'Lambda' is the damping parameter. Set it to zero for no damping. Needs to be connected to an "
   "appropriate Component (Robot). TODO: output the Jacobian TODO: optional input as a point on the robot to calculate "
   "J "
   "for that position."},
  [](ElementDeclaration& declaration) {
    // The text names the step to use instead, because the two share their whole implementation.
    declaration.deprecate("The bare PseudoInverseKinematics steps now can do everything this step does.");
  });
}
}
