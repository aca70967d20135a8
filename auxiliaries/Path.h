#pragma once

#include "auxiliaries/PathTemplate.h"

namespace lirka::aux
{
/// Names a file or directory, also relative to a place of the installation: "resource://robots/x.json".
/// The protocols "resource", "plugin" and "test" stand for the folders Lirka_Resources, Lirka_Plugins and Lirka_Tests
/// beside the program's own; without a protocol, or with "relative", a path starts at the working directory.
class Path : public PathTemplate<FilesystemPathSeparator, std::string>
{
public:
  Path() = default;
  Path(const std::string& text) { Path::fromString(text); }
  Path(const char* text) { Path::fromString(text); }
  Path& operator=(const std::string& text);
  Path& operator=(const char* text) { return *this = std::string(text); }

  /// Takes "/" and "\" as separators, and "C:" at the start as a drive.
  void fromString(const std::string& text) override;
  std::string toString() const override { return toString(false); }
  std::string toString(bool withProtocol) const;
  const std::string& getProtocol() const { return mProtocol; }
  static std::string separator() { return "/"; }

  using PathTemplate::operator==;
  using PathTemplate::operator<;
  /// Both ignore the protocol.
  virtual bool operator==(const Path& other) const { return PathTemplate::operator==(other); }
  virtual bool operator<(const Path& other) const { return PathTemplate::operator<(other); }
  /// Keeps this path's protocol.
  Path operator+(const Path& other) const;
  Path operator()(size_t start, size_t end) const { return Path(PathTemplate::operator()(start, end)); }
  Path operator()(size_t start) const { return (*this)(start, getElementCount()); }

  bool isAbsolute() const;
  bool isResource() const;
  bool isPluginRelative() const;
  bool isTestFile() const;
  bool isRelative() const { return !isAbsolute() && !isResource() && !isPluginRelative(); }

  Path absolute(bool = false) const;
  bool exists() const;
  bool isDirectory() const;
  /// The path itself when it is an existing directory, else the path without its last component.
  Path getDirectory() const;
  /// Creates the directories that lead to the path; of a directory that does not exist yet, only its parents.
  void createDirectories() const;
  std::vector<Path> listFiles() const;
  std::vector<Path> listSubdirectories() const;
  /// The expression must match the whole absolute path.
  std::vector<Path> listFilesThatMatchRe(const std::string& expression) const;

  std::string getFileNameOnly() const { return getLast(); }
  std::string getExtension() const;
  std::string getFileNameWithoutExtension() const;
  bool hasExtension() const;
  void setFileName(const std::string& name);

  /// Such as "2024_01_31__09_05_07".
  static std::string getTimestampForFileName();
  /// ".lirka" in the user's home directory.
  static Path globalCofigurationBaseDirectory();

private:
  explicit Path(const PathTemplate& components) : PathTemplate(components) {}
  static void splitFileNameAndExtension(const std::string& text, std::string& name, std::string& extension);
  std::vector<Path> listEntries(bool directories) const;

  std::string mProtocol;
};
}
