#pragma once

#include "auxiliaries/ParameterLocks.h"

#include <QReadLocker>

namespace lirka::aux
{
/// A copy of a parameter's value, for readers that run beside writers and do not hold the parameter's lock.
template<class ParameterPointer> auto lockedValue(const ParameterPointer& parameter)
{
  const QReadLocker locker(parameter->getLock());
  return parameter->getValue();
}

/// The same for those who may hold locks of parameters already: they must not wait for another one.
template<class ParameterPointer> auto copiedValue(const ParameterPointer& parameter)
{
  const QReadLocker locker(heldParameterLocks::areHeld() ? nullptr : parameter->getLock());
  return parameter->getValue();
}
}
