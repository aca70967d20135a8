#pragma once

#include "auxiliaries/ParameterValue.h"

#include <QDir>

namespace lirka::aux
{
/// What file and directory parameters share: a path, which configurations store either absolute or relative to the
/// directory of the open architecture file. Whether the path exists is never checked.
class PathParameter : public Parameter
{
public:
  enum PathMode
  {
    PATH_MODE_ABSOLUTE = 0,
    PATH_MODE_RELATIVE_TO_WORKING_DIRECTORY = 1, // only for code; read back as an absolute path
    PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY = 2
  };

  const QDir& getValue() const { return mValue.get().path; }
  /// In architecture-relative mode a relative path is taken to start at the architecture's directory.
  void setValue(const std::string& path, bool lock = false);
  void setValue(const QDir& directory, bool lock = false);
  /// With asStored the text as it was set; else the path in the form that the path mode asks for.
  std::string getPath(bool asStored) const;
  /// For whoever opens it, whatever the path mode.
  std::string getAbsolutePath() const;
  PathMode getPathMode() const { return mPathMode; }
  void setPathMode(PathMode mode);

  void readFromNode(const ConfigurationNode& node) override;
  void writeToNode(ConfigurationNode& root) const override;
  void writeToNodeXML(ConfigurationNode& root) const override;
  void makeDefault() override;

protected:
  struct Value
  {
    QDir path;
    /// Where a relative path begins; empty for the working directory.
    QString start;
    /// What stands in the architecture file, where the path had to be looked for from that file's folder.
    QString stored = {}, folder = {};
  };

  PathParameter(Configurable* owner, const std::string& name, bool hasDefault, const QDir& defaultValue);

  /// Stores a path that a configuration holds, after its mode has been read.
  virtual void readPath(const std::string& path) = 0;
  virtual std::string pathToWrite() const;
  /// The relative path that leads to the same place when it is read.
  virtual QString relativeToArchitecture(const QString& absolutePath) const;
  void copyPathFrom(const PathParameter& other);

  ParameterValue<Value> mValue;

private:
  QString getText() const;
  void writeUnder(const std::string& key, ConfigurationNode& root) const;

  QDir mDefault;
  std::atomic<PathMode> mPathMode{PATH_MODE_ABSOLUTE};
};

/// Lets a configuration join an architecture in another directory than the one that it comes from: paths relative to
/// that become absolute, but keep their mode.
void makePathsAbsolute(ConfigurationNode& configuration, const QDir& start);
/// Lets relative paths lead to the same files from another directory.
void startPathsAt(ConfigurationNode& configuration, const QDir& start, const QDir& formerStart);
}
