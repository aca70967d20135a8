/*
 * Names quantities that hold a double in SI units and carry their dimension in the type, so that
 * adding a Length to a Time does not compile. The constants lead from plain numbers into these
 * types and back: 2.5 * DEFAULT_LENGTH_UNIT is 2.5 m.
 */
#pragma once

#include <boost/units/quantity.hpp>
#include <boost/units/systems/si/acceleration.hpp>
#include <boost/units/systems/si/angular_velocity.hpp>
#include <boost/units/systems/si/frequency.hpp>
#include <boost/units/systems/si/length.hpp>
#include <boost/units/systems/si/plane_angle.hpp>
#include <boost/units/systems/si/time.hpp>
#include <boost/units/systems/si/velocity.hpp>

namespace lirka::unit
{
using Time = boost::units::quantity<boost::units::si::time, double>;
using Length = boost::units::quantity<boost::units::si::length, double>;
using Velocity = boost::units::quantity<boost::units::si::velocity, double>;
using Acceleration = boost::units::quantity<boost::units::si::acceleration, double>;
using PlaneAngle = boost::units::quantity<boost::units::si::plane_angle, double>;
using AngularVelocity = boost::units::quantity<boost::units::si::angular_velocity, double>;
using Frequency = boost::units::quantity<boost::units::si::frequency, double>;

/// Each is 1 in the SI unit of its dimension: a number times the unit is a quantity, a quantity divided by it a number.
extern const Time DEFAULT_TIME_UNIT;
extern const Length DEFAULT_LENGTH_UNIT;
extern const Velocity DEFAULT_VELOCITY_UNIT;
extern const Acceleration DEFAULT_ACCELERATION_UNIT;
// The SI unit is the radian, so 180 degrees are about 3.1416 times this constant.
extern const PlaneAngle DEFAULT_PLANE_ANGLE_UNIT;
extern const AngularVelocity DEFAULT_ANGULAR_VELOCITY_UNIT;
// Counts in hertz and is a type apart from AngularVelocity, which is in radians per second.
extern const Frequency DEFAULT_FREQUENCY_UNIT;
}
