#pragma once

#include "auxiliaries/numberText.h"

#include <string>
#include <type_traits>

namespace lirka::aux
{
template<class Quantity> class UnitParameterTemplate;

std::string boolToText(bool value);
/// Takes "true", "false", "1" and "0" between white space.
bool boolFromText(const std::string& text);

/// The form of one value in a configuration tree: a text itself, a number, "true" or "false",
/// and for a quantity a number with its unit, for which UnitParameterTemplate.h must be included.
template<class T> std::string valueToText(const T& value)
{
  if constexpr (std::is_same_v<T, std::string>)
    return value;
  else if constexpr (std::is_same_v<T, bool>)
    return boolToText(value);
  else if constexpr (std::is_arithmetic_v<T>)
    return numberToText(value);
  else
    return UnitParameterTemplate<T>::quantityToText(value);
}

/// Throws ConversionFailedException.
template<class T> T valueFromText(const std::string& text)
{
  if constexpr (std::is_same_v<T, std::string>)
    return text;
  else if constexpr (std::is_same_v<T, bool>)
    return boolFromText(text);
  else if constexpr (std::is_arithmetic_v<T>)
    return numberFromText<T>(text);
  else
    return UnitParameterTemplate<T>::parseQuantity(text);
}
}
