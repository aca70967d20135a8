/*
 * Wraps one Boost.Units quantity as data: typed callers use getData() and setData(), while code
 * that only knows UnitData gets the bare number together with the symbol of T's own unit.
 */
#pragma once

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/UnitData.h"

#include <boost/units/io.hpp>

namespace lirka::aux
{
/// Holds one quantity of the type T, such as unit::Velocity. Locking is left to the caller.
template<class T> class UnitDataTemplate : public UnitData
{
public:
  UnitDataTemplate() = default;
  explicit UnitDataTemplate(const T& value) : mData(value) {}

  const T& getData() const { return mData; }
  void setData(const T& value) { mData = value; }

  std::string getSuffix() const override { return boost::units::symbol_string(typename T::unit_type()); }
  double doubleValueForSuffix() const override { return mData.value(); }

  void copyValueFrom(ConstDataPtr other) override
  {
    // A null pointer and a holder of another quantity both give null here, so either throws before
    // mData changes.
    const auto source = boost::dynamic_pointer_cast<const UnitDataTemplate>(other);
    if (!source)
      LIRKA_THROW(TypeMismatchException, "Cannot cast to the appropriate type.");
    mData = source->mData;
  }

private:
  T mData{};
};
}
