// The representations of a configuration beside the JSON tree: XML, the old INI-like files and CSV.
#include "auxiliaries/Configurable.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/LastingValue.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"

#include <boost/filesystem/operations.hpp>
#include <boost/property_tree/ini_parser.hpp>
#include <boost/regex.hpp>
#include <fstream>
#include <sstream>

namespace lirka::aux
{
void Configurable::readConfigurationXML(const ConfigurationNode& node)
{
  FirstFailure failure;
  std::vector<std::string> keys;
  for (const ParameterPtr& parameter : copyOfParameters())
    if (contains(mXMLExportNames, parameter->getName()))
    {
      keys.push_back(toUpperCamelCase(parameter->getName(), " "));
      failure.attempt([&] { readParameter(*parameter, node, keys.back()); });
    }
  failure.attempt([&] {
    readChildren(node, &Configurable::readConfigurationXML,
                 [&](const std::string& name) { return contains(keys, name); });
  });
  mIsConfigured = true;
  failure.attempt([this] { configurationLoaded(); });
  failure.rethrow();
}

void Configurable::writeConfigurationXML(ConfigurationNode& node, bool exportAll) const
{
  for (const ParameterPtr& parameter : copyOfParameters())
    if (exportAll || contains(mXMLExportNames, parameter->getName()))
      LastingValue::of(parameter)->writeToNodeXML(node);
  for (const auto& [name, child] : copyOfChildren())
    if (exportAll || contains(mXMLExportNames, name))
      child->writeConfigurationXML(node.push_back({name, ConfigurationNode()})->second, false);
  resetChangedStates(false);
}

namespace
{
/// Old files end each value with ";" and may put it between double quotes.
void convertOldValues(ConfigurationNode& node)
{
  for (auto& entry : node)
  {
    std::string& value = entry.second.data();
    if (!value.empty() && value.back() == ';')
      value.pop_back();
    if (!value.empty() && value.front() == '"')
    {
      value.erase(0, 1);
      if (!value.empty() && value.back() == '"')
        value.pop_back();
    }
    convertOldValues(entry.second);
  }
}

/// The reader and the writer of streams know no file name.
template<class Work> void namingTheFile(const std::string& filename, const Work& work)
{
  using boost::property_tree::ini_parser_error;
  try
  {
    work();
  }
  catch (const ini_parser_error& error)
  {
    throw ini_parser_error(error.message(), filename, error.line());
  }
}
}

void Configurable::readOldConfig(const std::string& filename)
{
  std::ifstream file(filename);
  if (!file)
    LIRKA_THROW(FileNotFoundException, "File \"" + filename + "\" could not be opened.");
  std::ostringstream content;
  content << file.rdbuf();
  std::istringstream text(boost::regex_replace(content.str(), boost::regex("/\\*.*?\\*/"), ""));
  ConfigurationNode tree;
  namingTheFile(filename, [&] { boost::property_tree::read_ini(text, tree); });
  convertOldValues(tree);
  readConfiguration(tree);
}

void Configurable::writeOldConfig(const std::string& filename)
{
  std::string directory, name;
  splitLast(filename, "/", directory, name);
  if (!directory.empty())
    boost::filesystem::create_directories(directory);
  ConfigurationNode tree;
  writeConfiguration(tree);
  for (auto& entry : tree)
    entry.second.data() += ";";
  namingTheFile(filename, [&] {
    const auto write = [&](std::ostream& stream) { boost::property_tree::write_ini(stream, tree); };
    if (const std::string problem = replaceFile(filename, write); !problem.empty())
      throw boost::property_tree::ini_parser_error(problem, filename, 0);
  });
}

namespace
{
bool isArray(const ConfigurationNode& node)
{
  return std::all_of(node.begin(), node.end(), [](const auto& entry) { return entry.first.empty(); });
}

void writeCsvNode(std::ostream& stream, const ConfigurationNode& node, char separator, int depth)
{
  if (depth > 0 && node.empty())
    stream << node.data();
  else if (depth > 0 && isArray(node))
    for (auto child = node.begin(); child != node.end(); ++child)
    {
      if (child != node.begin())
        stream << separator;
      writeCsvNode(stream, child->second, separator, depth + 1);
    }
  else
  {
    for (const auto& [key, child] : node)
    {
      stream << "\n" << key << separator;
      writeCsvNode(stream, child, separator, depth + 1);
    }
    stream << "\n";
  }
}
}

void Configurable::writeCsv(const std::string& filename, char separator) const
{
  const auto warn = [](const std::string& text) {
    Singleton<Log>::getInstance()->warning(text, "lirka::aux::Configurable::writeCsv()");
  };
  ConfigurationNode tree;
  writeConfiguration(tree);
  std::ofstream file(filename);
  if (!file)
    warn("cannot write file: " + filename);
  writeCsvNode(file, tree, separator, 0);
  file << std::endl;
  if (!file)
    warn("write error: " + filename);
}
}
