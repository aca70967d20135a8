/*
 * Converts quantities to text and back. parseQuantity() cuts the text where the number ends, finds
 * the unit's factor in a table and multiplies; quantityToText() writes the number in the SI unit
 * with that unit's symbol. Each kind of quantity has one table, shared by its parameters, so an
 * alias entered through addUnitAlias() counts for every later parse.
 */
#include "auxiliaries/UnitParameterTemplate.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"

#include <array>
#include <boost/algorithm/string/predicate.hpp>
#include <boost/algorithm/string/trim_all.hpp>
#include <boost/property_tree/ptree.hpp>
#include <charconv>

namespace lirka::aux
{
namespace
{
// Has no general definition, so a quantity without a specialization fails to link. The text is
// also a key of unitTable() with the factor 1, which is why written values can be read back.
template<class Quantity> const char* suffixOf();
template<> const char* suffixOf<unit::Time>() { return "s"; }
template<> const char* suffixOf<unit::Length>() { return "m"; }
template<> const char* suffixOf<unit::Velocity>() { return "m s^-1"; }
template<> const char* suffixOf<unit::Acceleration>() { return "m s^-2"; }
template<> const char* suffixOf<unit::PlaneAngle>() { return "rad"; }
template<> const char* suffixOf<unit::AngularVelocity>() { return "rad s^-1"; }
template<> const char* suffixOf<unit::Frequency>() { return "Hz"; }

/// The unit of a number that stands alone.
template<class Quantity> constexpr bool IS_TIME = std::is_same_v<Quantity, unit::Time>;
// A bare "20" thus becomes 0.02 s as a time, but 20 m as a length.
template<class Quantity> const char* assumedSuffix() { return IS_TIME<Quantity> ? "ms" : suffixOf<Quantity>(); }
}

template<class Quantity> std::map<std::string, double>& UnitParameterTemplate<Quantity>::unitTable()
{
  static std::map<std::string, double> table = [] {
    if (!IS_TIME<Quantity>)
      return std::map<std::string, double>{{suffixOf<Quantity>(), 1.0}};
    std::map<std::string, double> units = {{"second", 1.0},  {"s", 1.0},    {"millisecond", 0.001}, {"ms", 0.001},
                                           {"minute", 60.0}, {"min", 60.0}, {"hour", 3600.0},       {"h", 3600.0}};
    // Enters "seconds", "hours" and so on. It must not use addUnitAlias(), which would call
    // unitTable() again while the static table is still being initialized.
    for (const char* unit : {"second", "millisecond", "minute", "hour"})
      enterAlias(units, unit, unit + std::string("s"));
    return units;
  }();
  return table;
}

// The alias gets a copy of the unit's factor, so it can serve as the unit of a further alias. A
// name that is taken keeps its old factor and causes a throw, even if both factors are equal.
template<class Quantity>
void UnitParameterTemplate<Quantity>::enterAlias(std::map<std::string, double>& table, const std::string& unit,
                                                 const std::string& alias)
{
  const auto known = table.find(unit);
  if (known == table.end())
    LIRKA_THROW(UnknownNameException, "Cannot add an alias for \"" + unit + "\": not a known unit.");
  if (!table.emplace(alias, known->second).second)
    LIRKA_THROW(DuplicateNameException,
                "Cannot add alias \"" + alias + "\" for unit \"" + unit + "\": alias already exists.");
}

template<class Quantity>
void UnitParameterTemplate<Quantity>::addUnitAlias(const std::string& unit, const std::string& alias)
{
  enterAlias(unitTable(), unit, alias);
}

template<class Quantity> double UnitParameterTemplate<Quantity>::findUnitForSuffix(const std::string& unit)
{
  const auto known = unitTable().find(unit);
  if (known == unitTable().end())
    LIRKA_THROW(UnknownUnitSuffixException, "Could not find unit for suffix \"" + unit + "\".");
  return known->second;
}

template<class Quantity> double UnitParameterTemplate<Quantity>::parseUnitComponent(const std::string& unit)
{
  // Other quantities look up the whole text, because "m s^-1" is a single key and must not be cut
  // at its "^".
  if (!IS_TIME<Quantity>)
    return findUnitForSuffix(unit);
  std::vector<std::string> split;
  aux::split(unit, "^", split);
  LIRKA_ASSERT(split.size() <= 2);
  return findUnitForSuffix(split.front()); // An exponent has never had an effect, and files may hold one.
}

namespace
{
/// Writers store numbers such as "1e+06 s" and "-inf s": a "+" directly after "e" belongs to the number.
size_t endOfNumber(const std::string& text)
{
  // The blank is part of the match but not of the result: "-inf s" gives 4.
  for (const std::string number : {"inf ", "-inf ", "nan ", "-nan "})
    if (boost::algorithm::starts_with(text, number))
      return number.size() - 1;
  // Finds only how far the number reaches: 5 for "1e+06 s", 1 for "5 ms". Whether those characters
  // form a valid number is left to fromString().
  const std::string characters = "-0123456789.e";
  size_t end = 0;
  while (end < text.size()
         && (characters.find(text[end]) != std::string::npos || (text[end] == '+' && end > 0 && text[end - 1] == 'e')))
    ++end;
  return end;
}
}

template<class Quantity> Quantity UnitParameterTemplate<Quantity>::parseQuantity(const std::string& text)
{
  // Also shrinks blanks inside the text, so that "2 m   s^-1" still matches the key "m s^-1".
  const std::string tidy = boost::algorithm::trim_all_copy(text);
  const size_t end = endOfNumber(tidy);
  const std::string number = tidy.substr(0, end);
  const std::string unit = end == tidy.size() ? assumedSuffix<Quantity>() : boost::trim_copy(tidy.substr(end));
  if (number.empty() || unit.empty())
    LIRKA_THROW(InvalidValueException, "Could not extract unit or value from string \"" + text + "\".");
  const double value = fromString<double>(number);
  // For "250 ms" this is 250 * 0.001, hence 0.25 s.
  return Quantity::from_value(value * parseUnitComponent(unit));
}

template<class Quantity> std::string UnitParameterTemplate<Quantity>::quantityToText(const Quantity& quantity)
{
  // Without a precision to_chars() writes the shortest digits that read back as the same double.
  // That takes at most 24 characters, so 32 suffice. It adds no terminating null, hence the
  // explicit end.
  std::array<char, 32> digits;
  const auto end = std::to_chars(digits.begin(), digits.end(), quantity.value(), std::chars_format::general).ptr;
  return std::string(digits.data(), end) + " " + suffixOf<Quantity>();
}

template<class Quantity> void UnitParameterTemplate<Quantity>::readFromNode(const ConfigurationNode& node)
{
  // Parsing comes before the exchange, so a text that throws leaves the old value in place.
  this->mValue.exchange(this->whenRead(parseQuantity(node.data())));
}

// The member bodies are visible only here. A further quantity needs a line here, its extern
// declaration in the header and a suffixOf() specialization.
template class UnitParameterTemplate<unit::Time>;
template class UnitParameterTemplate<unit::Length>;
template class UnitParameterTemplate<unit::Velocity>;
template class UnitParameterTemplate<unit::Acceleration>;
template class UnitParameterTemplate<unit::PlaneAngle>;
template class UnitParameterTemplate<unit::AngularVelocity>;
template class UnitParameterTemplate<unit::Frequency>;
}
