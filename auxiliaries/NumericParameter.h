/*
 * Keeps numbers and quantities between two limits. A plain double enters through setNumber(),
 * which fits it into the range of T and passes it to setValue(); that clamps it to the limits and
 * leaves the rest to the base class. whenRead() applies the same clamping to stored values of
 * sizing parameters only.
 */
#pragma once

#include "auxiliaries/ParameterTemplate.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace lirka::aux
{
namespace NumericParameterDetails
{
void warnOfNegative(const Parameter& parameter);
}

/// The whole range of a number or quantity.
template<class T> struct NumericLimits
{
  // For double, min() would be the smallest positive normal number and shut out zero and all
  // negative values.
  static T lowest()
  {
    if constexpr (std::is_arithmetic_v<T>)
      return std::numeric_limits<T>::lowest();
    else
      return T::from_value(std::numeric_limits<typename T::value_type>::lowest());
  }
  static T highest()
  {
    if constexpr (std::is_arithmetic_v<T>)
      return std::numeric_limits<T>::max();
    else
      return T::from_value(std::numeric_limits<typename T::value_type>::max());
  }
};

/// A number, or a quantity, that setValue() forces into its limits. Reading a configuration stores it as written,
/// unless it decides how much memory the owner takes.
template<class T> class NumericParameter : public ParameterTemplate<T>
{
public:
  // The other constructor requires a default, so T() is passed and then declared not to be one.
  NumericParameter() : NumericParameter(nullptr, "", T()) { this->setHasDefault(false); }
  NumericParameter(Configurable* owner, const std::string& name, const T& defaultValue,
                   const T& lowerLimit = NumericLimits<T>::lowest(), const T& upperLimit = NumericLimits<T>::highest(),
                   double singleStep = 0.1)
    : ParameterTemplate<T>(owner, name, defaultValue),
      mLowerLimit(lowerLimit),
      mUpperLimit(upperLimit),
      mSingleStep(singleStep)
  {}

  void setValue(const T& value, bool lock = false) override { ParameterTemplate<T>::setValue(clamped(value), lock); }

  std::optional<double> asNumber() const override
  {
    if constexpr (std::is_arithmetic_v<T>)
      return this->mValue.read();
    else
      return std::nullopt;
  }
  void setNumber(double value) override
  {
    // A plain double does not say its unit, so quantities leave the answer to the base class.
    if constexpr (!std::is_arithmetic_v<T>)
      Parameter::setNumber(value);
    else if (!std::isnan(value))
    {
      if (std::is_unsigned_v<T> && value < 0)
        NumericParameterDetails::warnOfNegative(*this);
      // Clamped while still a double, since converting a number outside the range of T is
      // undefined. For a 32-bit unsigned int -3 gives 0, 5e9 gives 4294967295, and 2.7 is cut to
      // 2.
      setValue(static_cast<T>(std::clamp<double>(value, NumericLimits<T>::lowest(), NumericLimits<T>::highest())));
    }
  }

  T getLowerLimit() const { return mLowerLimit; }
  T getUpperLimit() const { return mUpperLimit; }
  /// For editors: the step of their spin box.
  double getSingleStep() const { return mSingleStep; }

  /// The value itself stays as it is until it is set again.
  void setLowerLimit(const T& limit)
  {
    mLowerLimit = limit;
    this->emitPropertyChangedSignal();
  }
  void setUpperLimit(const T& limit)
  {
    mUpperLimit = limit;
    this->emitPropertyChangedSignal();
  }

protected:
  T whenRead(const T& stored) const override { return this->isSizing() ? clamped(stored) : stored; }

private:
  T clamped(const T& value) const
  {
    // NaN fails both comparisons and comes back unchanged. Only < is used, so a quantity needs no
    // other comparison.
    return value < mLowerLimit ? mLowerLimit : mUpperLimit < value ? mUpperLimit : value;
  }

  T mLowerLimit;
  T mUpperLimit;
  double mSingleStep;
};

using DoubleParameter = NumericParameter<double>;
using UIntParameter = NumericParameter<unsigned int>;
using IntParameter = NumericParameter<int>;

extern template class NumericParameter<double>;
extern template class NumericParameter<unsigned int>;
extern template class NumericParameter<int>;
}
