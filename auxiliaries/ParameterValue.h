#pragma once

#include "auxiliaries/Parameter.h"

#include <utility>

namespace lirka::aux
{
/// What a parameter holds, for all threads: whoever reads or changes it through these operations locks the parameter,
/// unless the thread holds that very lock already, as a step does while it computes.
template<class T> class ParameterValue
{
public:
  ParameterValue(const Parameter* parameter, T value) : mParameter(*parameter), mValue(std::move(value)) {}

  /// Without the lock, for those who hold it: it costs nothing.
  const T& get() const { return mValue; }

  T read() const
  {
    return read([](const T& value) { return value; });
  }
  /// Gives what the function makes of the value. It must not return a reference into it, nor call others' code.
  template<class Function> auto read(const Function& function) const
  {
    const Parameter::ValueLock lock(mParameter, LOCK_TYPE_READ);
    return function(mValue);
  }

  /// Returns the former value, which is thus destroyed without the lock.
  T exchange(T value)
  {
    change([&](T& stored) { std::swap(stored, value); });
    return value;
  }
  /// For changes of a part of the value. The function must not call others' code.
  template<class Function> auto change(const Function& function)
  {
    const Parameter::ValueLock lock(mParameter, LOCK_TYPE_WRITE);
    return function(mValue);
  }

private:
  const Parameter& mParameter;
  T mValue;
};
}
