/*
 * Reads colours that users define as a name and a definition, such as "sky=rgb(100,150,255)". The
 * constructor only separates the two; toQColor() takes the definition apart each time it is
 * called. A malformed definition is logged and replaced by grey.
 */
#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/gui/Settings.h"

namespace lirka::proc::gui
{
namespace
{
std::vector<std::string> partsOf(const std::string& text, const std::string& separator)
{
  std::vector<std::string> parts;
  aux::split(text, separator, parts);
  return parts;
}

QColor complain(const std::string& text)
{
  // The constructor uses this for the log alone and drops the grey.
  aux::Singleton<aux::Log>::getInstance()->error(text, "lirka::proc::gui::Settings::UserDefinedColor");
  return QColor(100, 100, 100);
}
}

Settings::UserDefinedColor::UserDefinedColor(const std::string& text)
{
  const std::vector<std::string> parts = partsOf(text, "=");
  if (parts.size() != 2)
  {
    // Neither name nor definition is taken over then.
    complain("Bad user color string: \"" + text + "\".");
    return;
  }
  mName = parts[0];
  mDefinition = parts[1];
}

QColor Settings::UserDefinedColor::toQColor() const
{
  const std::string malformed = "Malformed color definition: ", place = " \"" + mDefinition + "\".";
  const size_t opening = mDefinition.find('(');
  if (opening == std::string::npos)
    return complain(malformed + "opening '(' not found in" + place);
  // back() needs a text that is not empty, which the '(' found above ensures.
  if (mDefinition.back() != ')')
    return complain(malformed + "closing ')' must be last character in" + place);
  // In "rgb(255,0,10)" the '(' is at 3 of 13 letters, so 8 letters from 4 on are taken:
  // "255,0,10".
  const std::vector<std::string> numbers =
    partsOf(mDefinition.substr(opening + 1, mDefinition.size() - opening - 2), ",");
  if (numbers.size() != 3)
    return complain(malformed + "wrong number of colors in string" + place);
  const std::string protocol = mDefinition.substr(0, opening);
  // Compared exactly, so "RGB" is unknown.
  if (protocol != "rgb")
    return complain("Unknown protocol \"" + protocol + "\" in color definition.");
  return QColor(aux::fromString<int>(numbers[0]), aux::fromString<int>(numbers[1]), aux::fromString<int>(numbers[2]));
}
}
