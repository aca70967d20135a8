#pragma once

#include "units/Units.h"

#include <boost/smart_ptr/intrusive_ptr.hpp>
#include <locale>
#include <sstream>
#include <string>
#include <typeinfo>
#include <vector>

namespace lirka::aux
{
/// Fills parts with the pieces between the separators; an empty text gives one empty piece.
void split(const std::string& text, const std::string& separator, std::vector<std::string>& parts);
/// Without the separator, first is the whole text and rest is empty.
void splitFirst(const std::string& text, const std::string& separator, std::string& first, std::string& rest);
/// Without the separator, first is empty and rest is the whole text.
void splitLast(const std::string& text, const std::string& separator, std::string& first, std::string& rest);
std::string join(const std::vector<std::string>& parts, const std::string& separator);
/// An empty search text changes nothing.
std::string replaceAll(const std::string& text, const std::string& search, const std::string& replacement);
/// Throws std::out_of_range for a text without any visible character.
std::string trim(const std::string& text);
/// Removes blanks and line breaks, but keeps tabs.
std::string removeWhiteSpaces(const std::string& text);
/// "stepSize" gives "step Size", "XMLParser" gives "XML Parser".
std::string camelCaseToSpaces(const std::string& text);
/// "step size" gives "StepSize" when separated at blanks.
std::string toUpperCamelCase(const std::string& text, const std::string& separator);
/// Such as "1h 02m 05.3s".
std::string formatDuration(const unit::Time& duration);
/// 0x60200 gives "6.2.0".
std::string versionNumberToString(unsigned int version);

/// The readable name of a type: "lirka::aux::Path".
std::string unmangleName(const std::type_info& type);
std::string unmangleName(const std::string& name);

template<class T> std::string objectTypeToString(const T& object) { return unmangleName(typeid(object)); }
template<class T> std::string objectTypeToString(const T* object) { return unmangleName(typeid(*object)); }
template<class T> std::string objectTypeToString(T* object) { return unmangleName(typeid(*object)); }
template<class T> std::string objectTypeToString(const boost::intrusive_ptr<T>& object)
{
  return objectTypeToString(object.get());
}

/// For people to read: six significant digits. Configuration files use numberToText.
template<class T> std::string toString(const T& value)
{
  std::ostringstream stream;
  stream.imbue(std::locale::classic());
  stream << value;
  return stream.str();
}

/// Throws ConversionFailedException for a text that is no value of the type.
/// A floating-point number may be followed by anything; other values fill the whole text.
template<class T> T fromString(const std::string& text);
template<> double fromString(const std::string& text);
template<> float fromString(const std::string& text);
template<> std::string fromString(const std::string& text);
template<> int fromString(const std::string& text);
template<> unsigned int fromString(const std::string& text);
template<> long fromString(const std::string& text);
template<> unsigned long fromString(const std::string& text);
template<> bool fromString(const std::string& text);
}
