#pragma once

#include <string>

namespace lirka::aux
{
/// The one conversion between numbers and the texts of configuration files, independent of the locale.
/// Doubles are written with 17 significant digits, so they come back unchanged; "inf", "-inf", "nan" and "-nan" are
/// numbers too. White space around a number is allowed; anything else left over is not.
template<class Number> std::string numberToText(Number number);

/// Throws ConversionFailedException for a text that is no number of this type, a negative one for an unsigned type.
template<class Number> Number numberFromText(const std::string& text);

extern template std::string numberToText(double);
extern template std::string numberToText(float);
extern template std::string numberToText(int);
extern template std::string numberToText(unsigned int);
extern template std::string numberToText(long);
extern template std::string numberToText(unsigned long);
extern template double numberFromText(const std::string&);
extern template float numberFromText(const std::string&);
extern template int numberFromText(const std::string&);
extern template unsigned int numberFromText(const std::string&);
extern template long numberFromText(const std::string&);
extern template unsigned long numberFromText(const std::string&);
}
