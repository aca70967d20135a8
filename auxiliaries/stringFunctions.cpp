/*
 * Cuts, joins and recases text, formats durations and versions for people, and turns text back
 * into values. Letter case goes by ASCII ranges and floating-point numbers by the classic locale,
 * so that the user's settings change neither. The fromString specializations hand over to one
 * template for floating-point numbers and one for whole numbers and bool, while a string passes
 * unchanged. Both templates end in refuse, which throws, when the text doesn't fit.
 */
#include "auxiliaries/stringFunctions.h"

#include "auxiliaries/Exceptions.h"

#include <boost/algorithm/string/join.hpp>
#include <boost/algorithm/string/replace.hpp>
#include <boost/lexical_cast/try_lexical_convert.hpp>
#include <cmath>
#include <cxxabi.h>
#include <iomanip>
#include <limits>
#include <memory>

namespace lirka::aux
{
void split(const std::string& text, const std::string& separator, std::vector<std::string>& parts)
{
  std::vector<std::string> pieces; // parts may hold the text itself.
  size_t start = 0;
  // An empty separator is found at every position without moving start, so the loop must not run
  // for it: the whole text then becomes the only piece. Neighbouring separators give empty pieces:
  // "a,,b" at "," gives "a", "" and "b".
  for (size_t end; (end = text.find(separator, start)) != std::string::npos && !separator.empty();
       start = end + separator.size())
    pieces.push_back(text.substr(start, end - start));
  pieces.push_back(text.substr(start));
  parts.swap(pieces);
}

void splitFirst(const std::string& text, const std::string& separator, std::string& first, std::string& rest)
{
  // The copy is needed because first or rest may be the same string as text, and first is assigned
  // before rest is cut out.
  const std::string whole = text;
  const size_t position = whole.find(separator);
  first = whole.substr(0, position);
  rest = position == std::string::npos ? "" : whole.substr(position + 1);
}

void splitLast(const std::string& text, const std::string& separator, std::string& first, std::string& rest)
{
  const std::string whole = text;
  const size_t position = whole.rfind(separator);
  first = position == std::string::npos ? "" : whole.substr(0, position);
  rest = position == std::string::npos ? whole : whole.substr(position + 1);
}

std::string join(const std::vector<std::string>& parts, const std::string& separator)
{
  return boost::algorithm::join(parts, separator);
}

std::string replaceAll(const std::string& text, const std::string& search, const std::string& replacement)
{
  return search.empty() ? text : boost::algorithm::replace_all_copy(text, search, replacement);
}

std::string trim(const std::string& text)
{
  const char* blanks = " \r\n\t";
  const size_t first = text.find_first_not_of(blanks);
  // For a text of blanks alone first is npos, and substr throws. Otherwise " ab " gives first 1
  // and last 2, so two characters are taken.
  return text.substr(first, text.find_last_not_of(blanks) - first + 1);
}

std::string removeWhiteSpaces(const std::string& text)
{
  return replaceAll(replaceAll(replaceAll(text, " ", ""), "\n", ""), "\r", "");
}

namespace
{
// The functions of the standard library follow the user's locale: in a Turkish one "i" has no "I", and the keys of XML
// files would be others.
bool isUpper(char c) { return c >= 'A' && c <= 'Z'; }
bool isLower(char c) { return c >= 'a' && c <= 'z'; }
}

std::string camelCaseToSpaces(const std::string& text)
{
  std::string result;
  for (size_t i = 0; i < text.size(); ++i)
  {
    const bool isInner = i > 0 && i + 1 < text.size();
    // The last capital of a row belongs to the next word: in "XMLParser" the "P" stands between
    // "L" and "a" and gets the blank before it.
    const bool startsWord = isInner && isUpper(text[i]) && isUpper(text[i - 1]) && isLower(text[i + 1]);
    // In "stepSize" the "p" is followed by a capital and gets the blank behind it. The first and
    // last characters never get one, so "aB" stays as it is.
    const bool endsWord = isInner && isLower(text[i]) && isUpper(text[i + 1]);
    result += (startsWord ? " " : "") + std::string(1, text[i]) + (endsWord ? " " : "");
  }
  return result;
}

std::string toUpperCamelCase(const std::string& text, const std::string& separator)
{
  std::vector<std::string> words;
  split(text, separator, words);
  // Only first letters from a to z change. Doubled separators leave empty words, which have no
  // first letter to look at.
  for (std::string& word : words)
    if (!word.empty() && isLower(word[0]))
      word[0] = static_cast<char>(word[0] - 'a' + 'A');
  return join(words, "");
}

namespace
{
struct DurationUnit
{
  const char* suffix;
  double factorToNext; // 0 for the last unit
  int paddedWidth;     // 0 for a number that is not padded
};
// The order matters: formatDuration multiplies the factors on its way from seconds to years, and
// the 0 of the last unit makes it take all that remains.
constexpr DurationUnit DURATION_UNITS[] = {{"s", 60, 4}, {"m", 60, 2}, {"h", 24, 2}, {"d", 365, 0}, {"y", 0, 0}};
}

std::string formatDuration(const unit::Time& duration)
{
  std::string result;
  double remaining = duration / unit::DEFAULT_TIME_UNIT;
  double size = 1;
  // Goes from the smallest unit up and puts each piece in front. 3725.3 s leaves 5.3 and carries
  // 3720, which gives "05.3s"; 3720 leaves 120, which is "02m"; 3600 leaves nothing to carry and
  // ends the loop with "1h".
  for (const DurationUnit& unit : DURATION_UNITS)
  {
    const double nextSize = unit.factorToNext > 0 ? size * unit.factorToNext : size;
    const double part = unit.factorToNext > 0 ? std::fmod(remaining, nextSize) : remaining;
    const double carry = remaining - part;
    std::ostringstream piece;
    piece.imbue(std::locale::classic());
    // An empty result marks the seconds, which alone get a decimal and no blank behind them.
    // Padding applies only if a larger unit follows: 5.3 s alone is "5.3s", not "05.3s".
    piece << std::fixed << std::setprecision(result.empty() ? 1 : 0) << std::setfill('0')
          << std::setw(carry > 0 ? unit.paddedWidth : 0) << part / size << unit.suffix << (result.empty() ? "" : " ");
    result = piece.str() + result;
    if (!(carry > 0)) // also for what is no number
      break;
    remaining = carry;
    size = nextSize;
  }
  return result;
}

std::string versionNumberToString(unsigned int version)
{
  // The last two numbers have eight bits each; all higher bits belong to the first.
  return toString(version >> 16) + "." + toString(version >> 8 & 0xff) + "." + toString(version & 0xff);
}

std::string unmangleName(const std::type_info& type)
{
  int status = 0;
  // The demangler allocates its result with malloc, so it must be released with free, not delete.
  // If it fails, the raw name is used instead.
  const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(type.name(), nullptr, nullptr, &status),
                                                         &std::free);
  return unmangleName(std::string(status == 0 ? name.get() : type.name()));
}

std::string unmangleName(const std::string& name)
{
  // A prefix is removed only if something follows it, and only one is removed.
  for (const std::string prefix : {"class ", "struct "})
    if (name.size() > prefix.size() && name.compare(0, prefix.size(), prefix) == 0)
      return name.substr(prefix.size());
  return name;
}

namespace
{
// Being noreturn lets the conversions below end in a call of it without returning a value.
[[noreturn]] void refuse(const std::string& text)
{
  LIRKA_THROW(ConversionFailedException, "Could not convert the string \"" + text + "\" to the requested type.");
}

template<class Number> Number floatingPointFromString(const std::string& text)
{
  std::istringstream stream(text);
  stream.imbue(std::locale::classic());
  Number number;
  // Reading stops at the first character that doesn't fit, so "2.5 m" gives 2.5. For the same
  // reason "1.#INF" would be read as 1, which the search for '#' prevents.
  if (stream >> number && text.find('#') == std::string::npos)
    return number;
  if (text == "inf" || text == "1.#INF")
    return std::numeric_limits<Number>::infinity();
  if (text == "-inf" || text == "-1.#INF")
    return -std::numeric_limits<Number>::infinity();
  if (text == "nan" || text == "-nan")
    return std::numeric_limits<Number>::quiet_NaN();
  refuse(text);
}

template<class T> T wholeFromString(const std::string& text)
{
  T value;
  // The conversion would accept a minus sign for unsigned types and turn "-1" into 4294967295 for
  // a 32-bit type. An empty text is no problem here, as text[0] is then the terminating zero; the
  // conversion refuses it.
  const bool wrapsAround = std::is_unsigned_v<T> && text[0] == '-';
  if (wrapsAround || !boost::conversion::try_lexical_convert(text, value))
    refuse(text);
  return value;
}
}

template<> double fromString(const std::string& text) { return floatingPointFromString<double>(text); }
template<> float fromString(const std::string& text) { return floatingPointFromString<float>(text); }
template<> std::string fromString(const std::string& text) { return text; }
template<> int fromString(const std::string& text) { return wholeFromString<int>(text); }
template<> unsigned int fromString(const std::string& text) { return wholeFromString<unsigned int>(text); }
template<> long fromString(const std::string& text) { return wholeFromString<long>(text); }
template<> unsigned long fromString(const std::string& text) { return wholeFromString<unsigned long>(text); }
// Takes "1" and "0" but not the words "true" and "false", unlike boolFromText.
template<> bool fromString(const std::string& text) { return wholeFromString<bool>(text); }
}
