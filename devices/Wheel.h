/*
 * Declares a wheel as a configurable object with a position and velocity limits, and the factory
 * for its type.
 */
#pragma once

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/LimitsParameter.h"
#include "devices/Vehicle.h"

namespace lirka::dev
{
/// One wheel of a vehicle, in metres, radians and seconds.
class Vehicle::Wheel : public aux::Configurable
{
public:
  Wheel();

  const boost::intrusive_ptr<aux::DoubleVectorParameter> position;
  const boost::intrusive_ptr<aux::math::LimitsParameter<double>> velocityLimits;
};

using WheelFactory = aux::FactoryManager<Vehicle::WheelPtr>;
}

// Files that include this header do not instantiate the factory themselves but link to the
// instantiation in Wheel.cpp.
extern template class lirka::aux::FactoryManager<lirka::dev::Vehicle::WheelPtr>;
extern template class lirka::aux::Singleton<lirka::dev::WheelFactory>;
