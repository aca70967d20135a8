/*
 * Converts numbers to text and back with std::to_chars and std::from_chars, which ignore the
 * locale. Reading trims the text, drops a plus sign and then insists that the whole rest is one
 * number, so anything else ends in an exception.
 */
#include "auxiliaries/numberText.h"

#include "auxiliaries/Exceptions.h"

#include <array>
#include <charconv>
#include <limits>
#include <string_view>
#include <type_traits>

namespace lirka::aux
{
namespace
{
std::string_view withoutSurroundingSpace(std::string_view text)
{
  const char* spaces = " \t\n\v\f\r";
  const size_t first = text.find_first_not_of(spaces);
  // Empty or blank text gives an empty view, which from_chars then rejects.
  if (first == std::string_view::npos)
    return {};
  return text.substr(first, text.find_last_not_of(spaces) - first + 1);
}
}

template<class Number> std::string numberToText(Number number)
{
  std::array<char, 64> buffer;
  std::to_chars_result end;
  // max_digits10 is 17 for double and 9 for float, enough to restore the same value: the double
  // 0.1 becomes 0.10000000000000001.
  if constexpr (std::is_floating_point_v<Number>)
    end = std::to_chars(buffer.begin(), buffer.end(), number, std::chars_format::general,
                        std::numeric_limits<Number>::max_digits10);
  else
    end = std::to_chars(buffer.begin(), buffer.end(), number);
  return std::string(buffer.data(), end.ptr);
}

template<class Number> Number numberFromText(const std::string& text)
{
  std::string_view digits = withoutSurroundingSpace(text);
  // from_chars accepts a minus sign but no plus. In "+-5" the plus stays, so the text is refused
  // instead of being read as -5.
  if (digits.size() > 1 && digits[0] == '+' && digits[1] != '-')
    digits.remove_prefix(1);
  Number number{};
  const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
  // The error covers texts without a number and values out of range; the end pointer catches
  // leftovers, as in "12abc" or "3.5" read as int.
  if (error != std::errc() || end != digits.data() + digits.size())
    LIRKA_THROW(ConversionFailedException, "Could not convert the string \"" + text + "\" to the requested type.");
  return number;
}

template std::string numberToText(double);
template std::string numberToText(float);
template std::string numberToText(int);
template std::string numberToText(unsigned int);
template std::string numberToText(long);
template std::string numberToText(unsigned long);
template double numberFromText(const std::string&);
template float numberFromText(const std::string&);
template int numberFromText(const std::string&);
template unsigned int numberFromText(const std::string&);
template long numberFromText(const std::string&);
template unsigned long numberFromText(const std::string&);
}
