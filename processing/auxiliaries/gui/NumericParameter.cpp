/*
 * Gives each kind of number the unit that its spin box shows and registers its editor during
 * static initialisation. A further kind needs both: a suffix() of its own and a call in the chain
 * at the end.
 */
#include "processing/auxiliaries/gui/NumericParameter.h"

#include "auxiliaries/UnitParameterTemplate.h"

namespace lirka::proc::aux::gui
{
template<> QString DoubleParameter::suffix() { return ""; }
template<> QString IntParameter::suffix() { return ""; }
template<> QString UIntParameter::suffix() { return ""; }
// The leading space is part of the suffix because Qt puts none between number and unit.
template<> QString AccelerationParameter::suffix() { return " m s^-2"; }
template<> QString AngularVelocityParameter::suffix() { return " rad s^-1"; }
template<> QString FrequencyParameter::suffix() { return " Hz"; }
template<> QString LengthParameter::suffix() { return " m"; }
template<> QString PlaneAngleParameter::suffix() { return " rad"; }
template<> QString TimeParameter::suffix() { return " s"; }
template<> QString VelocityParameter::suffix() { return " m s^-1"; }

namespace
{
template<class T> bool registerNumber()
{
  return registerEditor<lirka::aux::NumericParameter<T>, NumericParameter<T>>();
}
template<class T> bool registerQuantity()
{
  // The editor casts its parameter to lirka::aux::NumericParameter<T>, so UnitParameterTemplate<T>
  // has to derive from that class.
  return registerEditor<lirka::aux::UnitParameterTemplate<T>, NumericParameter<T>>();
}

[[maybe_unused]] const bool areRegistered =
  registerNumber<double>() && registerNumber<int>() && registerNumber<unsigned int>()
  && registerQuantity<unit::Acceleration>() && registerQuantity<unit::AngularVelocity>()
  && registerQuantity<unit::Frequency>() && registerQuantity<unit::Length>() && registerQuantity<unit::PlaneAngle>()
  && registerQuantity<unit::Time>() && registerQuantity<unit::Velocity>();
}
}
