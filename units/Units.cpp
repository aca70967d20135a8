/*
 * Defines the unit constants that the header declares. The header has to come first: its extern
 * declarations give these constants external linkage, which constexpr alone would deny them at
 * namespace scope.
 */
#include "units/Units.h"

namespace lirka::unit
{
// Constant-initialised, so that load-time initialisers of other libraries may use them.
constexpr Time DEFAULT_TIME_UNIT = Time::from_value(1);
constexpr Length DEFAULT_LENGTH_UNIT = Length::from_value(1);
constexpr Velocity DEFAULT_VELOCITY_UNIT = Velocity::from_value(1);
constexpr Acceleration DEFAULT_ACCELERATION_UNIT = Acceleration::from_value(1);
constexpr PlaneAngle DEFAULT_PLANE_ANGLE_UNIT = PlaneAngle::from_value(1);
constexpr AngularVelocity DEFAULT_ANGULAR_VELOCITY_UNIT = AngularVelocity::from_value(1);
constexpr Frequency DEFAULT_FREQUENCY_UNIT = Frequency::from_value(1);
}
