#pragma once

#include <boost/property_tree/ptree.hpp>
#include <string>

namespace lirka::aux
{
class Configurable;

/// The file in the user's data directory that keeps an object's configuration between runs.
///
/// Several programs share such a file, and people edit it. So a program writes only what it has changed itself into
/// what the file holds by then, also into lists. A file that is no JSON text is renamed to "<name>.broken" before
/// another one takes its place.
class SettingsFile
{
public:
  /// The name is that of a file in the folder ".lirka".
  explicit SettingsFile(const std::string& name) : mName(name) {}

  static std::string directory();
  std::string path() const { return directory() + "/" + mName; }

  /// Throws boost::property_tree::json_parser_error when the file cannot be opened or is no JSON text, and whatever a
  /// parameter throws that refuses its value.
  void read(Configurable& settings);
  /// Only what differs from now on counts as changed. Call it when the settings are complete, whether or not there was
  /// a file to read; reading and writing do it too.
  void noteState(const Configurable& settings);
  /// Writes the changes, or everything when there is no file.
  /// Throws boost::property_tree::json_parser_error or boost::filesystem::filesystem_error.
  void write(const Configurable& settings);
  /// The same for destructors: failures go to the log.
  void writeAtExit(const Configurable& settings) noexcept;

private:
  boost::property_tree::ptree readStored() const;
  void keepAside() const;

  std::string mName;
  boost::property_tree::ptree mNoted;
};
}
