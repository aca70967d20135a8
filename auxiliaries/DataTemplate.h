#pragma once

#include "auxiliaries/Data.h"
#include "auxiliaries/Exceptions.h"

namespace lirka::aux
{
/// A data object that holds one value. All of its operations leave locking to the caller.
template<class T> class DataTemplate : public Data
{
public:
  DataTemplate() = default;
  explicit DataTemplate(const T& value) : mData(value) {}

  T& getData() { return mData; }
  const T& getData() const { return mData; }
  /// Assigns: a matrix then shares its pixels with the given one.
  void setData(const T& value) { mData = value; }

  void copyValueFrom(ConstDataPtr other) override
  {
    const auto source = boost::dynamic_pointer_cast<const DataTemplate>(other);
    if (!source)
      LIRKA_THROW(TypeMismatchException, "Cannot cast to the appropriate type.");
    mData = source->mData;
  }

  DataPtr clone() const override { return boost::make_shared<DataTemplate>(mData); }

protected:
  T mData{};
};
}
