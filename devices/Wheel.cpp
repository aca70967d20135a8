/*
 * Sets up the parameters of a wheel, makes its type known to the wheel factory, and holds the
 * instantiations that the header declares extern.
 */
#include "devices/Wheel.h"

template class lirka::aux::FactoryManager<lirka::dev::Vehicle::WheelPtr>;
template class lirka::aux::Singleton<lirka::dev::WheelFactory>;

namespace lirka::dev
{
namespace
{
constexpr double FULL_TURN = 2 * CV_PI;
}

Vehicle::Wheel::Wheel()
  : position(new aux::DoubleVectorParameter(this, "position", {0, 0, 0}, -10, 10)),
    velocityLimits(new aux::math::LimitsParameter<double>(this, "velocity limits", -FULL_TURN, {-FULL_TURN, 0},
                                                          FULL_TURN, {0, FULL_TURN}))
{
  position->setHasDefault(false); // Robot files must say where a wheel is.
}

namespace
{
// Exists for its initializer, which registers the type during static initialization, without a
// call from elsewhere.
[[maybe_unused]] const bool declared = aux::Singleton<WheelFactory>::getInstance()->registerType<Vehicle::WheelPtr>();
}
}
