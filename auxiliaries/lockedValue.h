#pragma once

#include <QReadLocker>

namespace lirka::aux
{
/// A copy of a parameter's value, for readers that run beside writers and do not hold the parameter's lock.
template<class ParameterPointer> auto lockedValue(const ParameterPointer& parameter)
{
  const QReadLocker locker(parameter->getLock());
  return parameter->getValue();
}
}
