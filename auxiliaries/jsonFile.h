#pragma once

#include <boost/property_tree/ptree_fwd.hpp>
#include <functional>
#include <iosfwd>
#include <string>

namespace lirka::aux
{
class Path;
using ConfigurationNode = boost::property_tree::ptree;

/// Both throw boost::property_tree::json_parser_error, which names the file and, for bad text, the line.
void readJsonFile(const Path& path, ConfigurationNode& tree);
/// The file on disk is replaced in one step, and only after everything has been written.
/// Texts that are not in UTF-8 are taken for Latin-1.
void writeJsonFile(const Path& path, const ConfigurationNode& tree);

/// Writes a file in the same way, whatever it holds. Returns an empty text, or the reason why nothing was changed.
std::string replaceFile(const std::string& fileName, const std::function<void(std::ostream&)>& write);
}
