#pragma once

#include "auxiliaries/Parameter.h"

namespace lirka::aux
{
/// A copy of a parameter's value, for readers that run beside writers.
template<class ParameterPointer> auto lockedValue(const ParameterPointer& parameter)
{
  const Parameter::ValueLock lock(*parameter, LOCK_TYPE_READ);
  return parameter->getValue();
}
}
