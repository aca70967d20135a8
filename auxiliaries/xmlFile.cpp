/*
 * Reads and writes property trees as XML and reports failures as xml_parser_error with the file's
 * name. Reading loads the whole text first, because the nesting depth must be checked before the
 * recursive parser sees it. Writing hands a callback to replaceFile and turns a returned problem
 * into an exception.
 */
#include "auxiliaries/xmlFile.h"

#include "auxiliaries/jsonFile.h"

#include <boost/property_tree/ptree.hpp>
#include <boost/property_tree/xml_parser.hpp>
#include <fstream>
#include <sstream>

namespace lirka::aux
{
using boost::property_tree::xml_parser_error;

namespace
{
constexpr size_t MOST_LEVELS = 1000;

/// The place behind what starts at a position and ends with the given text.
size_t behind(const std::string& text, size_t start, const char* end)
{
  const size_t found = text.find(end, start);
  // Without the end text the rest of the file is skipped, and the search for the next '<' then
  // finds nothing.
  return found == std::string::npos ? text.size() : found + std::string(end).size();
}

size_t behindTag(const std::string& text, size_t position)
{
  char quote = 0;
  // A '>' within quotes doesn't end the tag, as in <a b="x>y">. Only the kind of quote that opened
  // a value closes it.
  for (; position < text.size() && (quote || text[position] != '>'); ++position)
    if (quote ? text[position] == quote : text[position] == '"' || text[position] == '\'')
      quote = quote ? 0 : text[position];
  return std::min(position + 1, text.size());
}

/// The parser calls itself for each level, and would overflow the stack.
bool isTooDeep(const std::string& text)
{
  const auto isAt = [&](size_t position, const char* part) {
    return text.compare(position, std::string(part).size(), part) == 0;
  };
  size_t depth = 0;
  for (size_t i = text.find('<'); i != std::string::npos; i = text.find('<', i))
  {
    if (isAt(i, "<!--"))
      i = behind(text, i, "-->");
    else if (isAt(i, "<![CDATA["))
      i = behind(text, i, "]]>");
    else if (isAt(i, "<?") || isAt(i, "<!"))
      ++i;
    else
    {
      // A start tag adds a level unless it ends in "/>", so "<a><b/></a>" gets no deeper than 1. A
      // surplus end tag leaves the depth at 0, where the unsigned number would otherwise wrap
      // around.
      const bool closes = isAt(i, "</");
      i = behindTag(text, i);
      if (closes)
        depth -= depth > 0;
      else if (!isAt(i - 2, "/>") && ++depth > MOST_LEVELS)
        return true;
    }
  }
  return false;
}
}

void readXmlFile(const std::string& fileName, boost::property_tree::ptree& tree)
{
  std::ifstream file(fileName);
  std::ostringstream content;
  // Inserting a buffer without any characters sets the stream's fail bit, so an empty file is
  // refused here too.
  if (!file || !(content << file.rdbuf()))
    throw xml_parser_error("cannot read file", fileName, 0);
  if (isTooDeep(content.str()))
    throw xml_parser_error("more than " + std::to_string(MOST_LEVELS) + " levels", fileName, 0);
  std::istringstream stream(content.str());
  try
  {
    boost::property_tree::read_xml(stream, tree);
  }
  catch (const xml_parser_error& error)
  {
    throw xml_parser_error(error.message(), fileName, error.line()); // The stream knows no name.
  }
}

void writeXmlFile(const std::string& fileName, const boost::property_tree::ptree& tree)
{
  // An empty text means success.
  const std::string problem = replaceFile(fileName, [&](std::ostream& stream) {
    write_xml(stream, tree, boost::property_tree::xml_writer_make_settings<std::string>(' ', 2));
  });
  if (!problem.empty())
    throw xml_parser_error(problem, fileName, 0);
}
}
