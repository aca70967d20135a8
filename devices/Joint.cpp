/*
 * Sets up the parameters of one joint, with their defaults and ranges, and registers the type with
 * its factory when the program starts.
 */
#include "devices/Joint.h"

template class lirka::aux::FactoryManager<lirka::dev::KinematicChain::JointPtr>;
template class lirka::aux::Singleton<lirka::dev::JointFactory>;

namespace lirka::dev
{
namespace
{
KinematicChain::Joint::Limits makeLimits(aux::Configurable* joint, const std::string& name)
{
  constexpr double FULL_TURN = 2 * CV_PI;
  // The ranges meet at zero, so a lower limit is meant to be at most 0 and an upper one at least
  // 0.
  return new aux::math::LimitsParameter<double>(joint, name, -FULL_TURN, {-FULL_TURN, 0}, FULL_TURN, {0, FULL_TURN});
}
}

KinematicChain::Joint::Joint()
  : position(new aux::DoubleVectorParameter(this, "position", {0, 0, 0}, -10, 10)),
    axis(new aux::DoubleVectorParameter(this, "axis", {0, 0, 1}, -1, 1)),
    angleLimits(makeLimits(this, "angle limits")),
    velocityLimits(makeLimits(this, "velocity limits")),
    accelerationLimits(makeLimits(this, "acceleration limits"))
{
  position->setHasDefault(false); // Robot files must say where a joint is.
  axis->setHasDefault(false);
}

namespace
{
// The variable exists only so that its initializer runs; the former name is registered along with
// the type.
[[maybe_unused]] const bool declared = [] {
  const auto joints = aux::Singleton<JointFactory>::getInstance();
  joints->registerType<KinematicChain::JointPtr>();
  joints->addDeprecatedName("lirka.dev.KinematicChain.Joint", "lirka.dev.robot.KinematicChain.Joint");
  return true;
}();
}
}
