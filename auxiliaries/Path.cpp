/*
 * Splits path texts into a protocol and components, and puts them together again. Whatever touches
 * the file system goes through absolute() first, which replaces the protocol by a real folder, so
 * the same path may lead elsewhere once the working directory changes. Listings start from that
 * absolute path and append the names found to it.
 */
#include "auxiliaries/Path.h"

#include "auxiliaries/systemFunctions.h"

#include <QDateTime>
#include <QLocale>
#include <algorithm>
#include <boost/algorithm/string/predicate.hpp>
#include <boost/filesystem/operations.hpp>
#include <boost/regex.hpp>
#include <set>

namespace lirka::aux
{
namespace
{
// Literals, since paths are made while libraries load.
constexpr const char* M_PROTOCOL_ABSOLUTE_STR = "absolute";
constexpr const char* M_PROTOCOL_RESOURCE_STR = "resource";
constexpr const char* M_PROTOCOL_PLUGIN_STR = "plugin";
constexpr const char* M_PROTOCOL_TEST_STR = "test";
constexpr const char* M_PROTOCOL_RELATIVE_STR = "relative";

bool isSeparator(char c) { return c == '/' || c == '\\'; }

bool isKnownProtocol(const std::string& protocol)
{
  return protocol.empty() || protocol == M_PROTOCOL_ABSOLUTE_STR || protocol == M_PROTOCOL_RESOURCE_STR
         || protocol == M_PROTOCOL_PLUGIN_STR || protocol == M_PROTOCOL_TEST_STR || protocol == M_PROTOCOL_RELATIVE_STR;
}
}

Path& Path::operator=(const std::string& text)
{
  fromString(text);
  return *this;
}

namespace
{
/// Returns where the components begin.
size_t readProtocol(const std::string& text, std::string& protocol)
{
  const size_t colon = text.find_first_of("/\\:");
  // A colon counts only before the first separator: "a/b:c" has no protocol.
  if (colon == std::string::npos || text[colon] != ':')
  {
    protocol = text[0] == '/' ? M_PROTOCOL_ABSOLUTE_STR : "";
    return 0;
  }
  if (colon + 1 < text.size() && !isSeparator(text[colon + 1]))
    LIRKA_THROW(InvalidPathException,
                "Cannot parse path \"" + text + "\": expected either '\\' or '/' at character " + toString(colon + 1));
  const bool isDrive = colon + 2 >= text.size() || !isSeparator(text[colon + 2]);
  protocol = isDrive ? M_PROTOCOL_ABSOLUTE_STR : text.substr(0, colon);
  return isDrive ? 0 : colon + 3;
}
}

void Path::fromString(const std::string& text)
{
  const std::string whole = text; // The text may be one of the components.
  size_t start = readProtocol(whole, mProtocol);
  mComponents.clear();
  // Empty components are skipped, so "a//b/" gives "a" and "b". After the last separator nothing
  // is found, and min() turns that into the end of the text, which also ends the loop.
  for (size_t end; start < whole.size(); start = end + 1)
  {
    end = std::min(whole.find_first_of("/\\", start), whole.size());
    if (end > start)
      mComponents.push_back(whole.substr(start, end - start));
  }
  // An empty protocol is known too: it is that of a plain relative path.
  if (!isKnownProtocol(mProtocol))
    LIRKA_THROW(InvalidValueException, "Unknown path protocol \"" + mProtocol + "\".");
}

std::string Path::toString(bool withProtocol) const
{
  std::string text = withProtocol && !mProtocol.empty() ? mProtocol + "://" : "";
  // A drive already begins an absolute path: "C:" and "x" give "C:/x", while "usr" and "lib" need
  // the slash to give "/usr/lib". empty() is asked first because getFirst() needs a component.
  const bool startsWithDrive = !empty() && boost::algorithm::ends_with(getFirst(), ":");
  if (isAbsolute() && !startsWithDrive)
    text += "/";
  return text + join(mComponents, separator());
}

Path Path::operator+(const Path& other) const
{
  Path result(*this);
  result.append(other);
  return result;
}

bool Path::isAbsolute() const { return mProtocol == M_PROTOCOL_ABSOLUTE_STR; }
bool Path::isResource() const { return mProtocol == M_PROTOCOL_RESOURCE_STR; }
bool Path::isPluginRelative() const { return mProtocol == M_PROTOCOL_PLUGIN_STR; }
bool Path::isTestFile() const { return mProtocol == M_PROTOCOL_TEST_STR; }

// The flag has no effect. A path without a protocol, or with "relative", falls through to the last
// branch: in "/home/u", "x/y" becomes "/home/u/x/y".
Path Path::absolute(bool) const
{
  if (isAbsolute())
    return *this;
  Path base;
  if (isResource())
    base = getProgramDirectory() + "/../Lirka_Resources";
  else if (isTestFile())
    base = getProgramDirectory() + "/../Lirka_Tests";
  else if (isPluginRelative())
    base = getProgramDirectory() + "/../Lirka_Plugins";
  else
    base = boost::filesystem::current_path().string();
  // The sum has the protocol of its left side, so the base must come first for the result to be
  // absolute.
  return base + *this;
}

bool Path::exists() const { return boost::filesystem::exists(absolute().toString()); }

bool Path::isDirectory() const { return boost::filesystem::is_directory(absolute().toString()); }

Path Path::getDirectory() const
{
  // What does not exist counts as a file: with no "/a/new" on the disk, the result is "/a".
  Path directory(*this);
  if (!directory.empty() && !isDirectory())
    directory.mComponents.pop_back();
  return directory;
}

// Called with the path of a file about to be written, this makes its folder and all missing
// parents; those that exist are left alone.
void Path::createDirectories() const { boost::filesystem::create_directories(getDirectory().absolute().toString()); }

std::vector<Path> Path::listEntries(bool directories) const
{
  LIRKA_ASSERT(this->isDirectory());
  const Path parent = absolute();
  std::set<std::string> names; // The file system delivers them in any order.
  for (const auto& entry : boost::filesystem::directory_iterator(parent.toString()))
    if (directories ? boost::filesystem::is_directory(entry.status())
                    : boost::filesystem::is_regular_file(entry.status()))
      names.insert(entry.path().filename().string());
  std::vector<Path> entries;
  // The set sorts by characters, not by numbers: "a10" comes before "a2".
  for (const std::string& name : names)
  {
    entries.push_back(parent);
    entries.back().mComponents.push_back(name); // not parsed: a name may hold a backslash
  }
  return entries;
}

std::vector<Path> Path::listFiles() const { return listEntries(false); }
std::vector<Path> Path::listSubdirectories() const { return listEntries(true); }

std::vector<Path> Path::listFilesThatMatchRe(const std::string& expression) const
{
  std::vector<Path> files = listFiles();
  // An expression that is not valid throws here. Since the folder is part of the text to match,
  // ".*[.]json" finds "/d/x.json", but "x[.]json" does not.
  const boost::regex pattern(expression);
  files.erase(std::remove_if(files.begin(), files.end(),
                             [&](const Path& file) { return !boost::regex_match(file.toString(), pattern); }),
              files.end());
  return files;
}

void Path::splitFileNameAndExtension(const std::string& text, std::string& name, std::string& extension)
{
  // The last dot decides: "a.tar.gz" gives "a.tar" and "gz", and ".profile" gives an empty name
  // and "profile". Without a dot, substr() up to npos yields the whole text as the name.
  const size_t dot = text.rfind('.');
  name = text.substr(0, dot);
  extension = dot == std::string::npos ? "" : text.substr(dot + 1);
}

std::string Path::getExtension() const
{
  std::string name, extension;
  splitFileNameAndExtension(getLast(), name, extension);
  return extension;
}

std::string Path::getFileNameWithoutExtension() const
{
  std::string name, extension;
  splitFileNameAndExtension(getLast(), name, extension);
  return name;
}

// Asks for a dot only, so "name." has an extension here although getExtension() returns an empty
// one.
bool Path::hasExtension() const { return getLast().find('.') != std::string::npos; }

// Replaces the last component, even if that names a directory; an empty path gets the name as its
// only one. The name is not parsed, so a separator in it stays within the component.
void Path::setFileName(const std::string& name)
{
  if (!empty())
    mComponents.pop_back();
  mComponents.push_back(name);
}

// Year to second with fixed widths make the names sort by time. Two calls within one second give
// the same text.
std::string Path::getTimestampForFileName()
{
  // The user's own locale may have other digits, by which nobody could sort or find the files elsewhere.
  return QLocale::c().toString(QDateTime::currentDateTime(), "yyyy_MM_dd__hh_mm_ss").toStdString();
}

Path Path::globalCofigurationBaseDirectory() { return getUserHomeDirectory() + "/.lirka"; }
}
