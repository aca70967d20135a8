#pragma once

#include <boost/property_tree/ptree.hpp>
#include <string>

namespace lirka::aux
{
class Configurable;

/// The file in the user's data directory that keeps an object's configuration between runs.
///
/// Several programs share such a file, and people edit it. So a program that changed nothing writes nothing, and a
/// file that could not be read is renamed to "<name>.broken" before another one takes its place.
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
  /// Call it when the settings are complete. If there was no file to read, only changes from then on count as such:
  /// another program may make the first file before this one ends.
  void noteStart(const Configurable& settings);
  /// Throws boost::property_tree::json_parser_error or boost::filesystem::filesystem_error.
  void write(const Configurable& settings);
  /// For destructors: writes unless the file exists and the settings are as they were when they were last read or
  /// written. Failures go to the log.
  void writeAtExit(const Configurable& settings) noexcept;

private:
  void writeChanges(const Configurable& settings);
  void keepUnreadableFile() const;

  std::string mName;
  boost::property_tree::ptree mLastTree;
  bool mWasMissing = false;
  bool mWasRefused = false;
};
}
