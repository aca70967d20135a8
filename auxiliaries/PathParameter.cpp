/*
 * Holds a directory and gives it out in the form the path mode asks for: absolute, or relative to
 * the working directory or to the current architecture's folder. getPath() builds on
 * getAbsolutePath(), and that on getText(), which settles where a relative text begins. When
 * saving, pathToWrite() chooses between that form and the text as it was. The functions at the end
 * change relative paths directly in a configuration tree, without any parameter.
 */
#include "auxiliaries/PathParameter.h"

#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/currentArchitectureFile.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
PathParameter::PathParameter(Configurable* owner, const std::string& name, bool hasDefault, const QDir& defaultValue)
  : Parameter(owner, name, hasDefault),
    mValue(this, {defaultValue, {}}),
    mDefault(defaultValue)
{}

void PathParameter::setValue(const std::string& path, bool)
{
  const QString text = QString::fromStdString(path);
  // In this mode a relative text begins at the architecture's folder: "robots" in "/arch" becomes
  // "/arch/robots". filePath() leaves an absolute text as it is.
  const bool isJoined = mPathMode == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY;
  setValue(QDir(isJoined ? getCurrentArchitectureDirectory().filePath(text) : text));
}

void PathParameter::setValue(const QDir& directory, bool)
{
  // The whole value is replaced, so nothing remembered with the former one stays. The signal
  // follows even when the directory is the same.
  mValue.exchange({directory, {}});
  emitChangedSignal();
}

/// The text as it was set, or the whole path once the working directory is no longer where it begins.
QString PathParameter::getText() const
{
  // One copy, so that path and start belong together even if another thread sets the value
  // meanwhile. With start "/a" and path "x", the text is "x" while working in "/a", and "/a/x"
  // after a change to "/b".
  const Value value = mValue.read();
  const bool isLeft = !value.start.isEmpty() && value.start != QDir::currentPath();
  return isLeft ? QDir(value.start).absoluteFilePath(value.path.path()) : value.path.path();
}

std::string PathParameter::getAbsolutePath() const
{
  // A directory object keeps its first absolute path, even when the working directory changes.
  return QDir(getText()).absolutePath().toStdString();
}

std::string PathParameter::getPath(bool asStored) const
{
  if (asStored)
    return getText().toStdString();
  // Both relative forms are derived from the absolute path, whatever the text was: "/w/d/x"
  // becomes "d/x" when working in "/w", and "../w/d/x" when working in "/v".
  const QString absolute = QString::fromStdString(getAbsolutePath());
  if (mPathMode == PATH_MODE_RELATIVE_TO_WORKING_DIRECTORY)
    return QDir::current().relativeFilePath(absolute).toStdString();
  if (mPathMode == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY)
    return relativeToArchitecture(absolute).toStdString();
  return absolute.toStdString();
}

QString PathParameter::relativeToArchitecture(const QString& absolutePath) const
{
  return getCurrentArchitectureDirectory().relativeFilePath(absolutePath);
}

void PathParameter::setPathMode(PathMode mode)
{
  // The value stays, but the mode changes under the parameter's write lock. The signal waits until
  // the lock is released, as receivers may read the parameter.
  mValue.change([&](Value&) { mPathMode = mode; });
  emitChangedSignal();
}

// The default is a directory object, so this calls the overload that does not join it to the
// architecture's folder.
void PathParameter::makeDefault() { setValue(mDefault); }

void PathParameter::copyPathFrom(const PathParameter& other)
{
  mPathMode = other.getPathMode();
  mDefault = other.mDefault;
  // The other's value is copied and its lock released before this one's is taken, so two
  // parameters that copy from each other do not block each other here.
  mValue.exchange(other.mValue.read());
  emitChangedSignal();
}

void PathParameter::readFromNode(const ConfigurationNode& node)
{
  const auto isRelative = node.find("isRelative");
  const auto path = node.find("path");
  // The mode is set before the path is read. A node with "isRelative" but no "path" changes only
  // the mode.
  if (isRelative != node.not_found())
    mPathMode =
      isRelative->second.get_value<bool>() ? PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY : PATH_MODE_ABSOLUTE;
  if (path != node.not_found())
    readPath(path->second.data());
  else if (isRelative == node.not_found())
  {
    // Older files hold nothing but the path.
    mPathMode = PATH_MODE_ABSOLUTE;
    setValue(node.data());
  }
}

std::string PathParameter::pathToWrite() const
{
  const Value value = mValue.read();
  const bool isAbsolute = mPathMode == PATH_MODE_ABSOLUTE;
  // The stored text holds only for the folder it was noted with; for an architecture elsewhere the
  // path is worked out anew.
  if (isAbsolute && !value.stored.isEmpty() && value.folder == getCurrentArchitectureDirectory().absolutePath())
    return value.stored.toStdString(); // Saving must not change it for the colleague whose folder it names.
  // Colleagues have no rights in the folder in which this program was started.
  const bool isNotChosen = isAbsolute && value.path.path() == mDefault.path();
  return getPath(isNotChosen);
}

void PathParameter::writeUnder(const std::string& key, ConfigurationNode& root) const
{
  // This appends without looking for the key, so writing twice into one root gives two nodes.
  ConfigurationNode& node = root.push_back({key, ConfigurationNode()})->second;
  node.put("path", pathToWrite());
  node.put("isRelative", mPathMode == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
}

void PathParameter::writeToNode(ConfigurationNode& root) const { writeUnder(getName(), root); }

void PathParameter::writeToNodeXML(ConfigurationNode& root) const
{
  writeUnder(ParameterTemplateDetails::keyForXML(getName()), root);
}

namespace
{
// Walks the whole tree and takes each node with a "path" and a true "isRelative" for a relative
// path, whatever its name. Only texts change, and the flag stays true.
void changeRelativePaths(ConfigurationNode& configuration, const std::function<QString(const QString&)>& change)
{
  const auto path = configuration.find("path");
  const bool isFile = path != configuration.not_found() && path->second.data() != "."; // which stands for none
  if (isFile && configuration.get("isRelative", false))
    path->second.data() = change(QString::fromStdString(path->second.data())).toStdString();
  for (auto& entry : configuration)
    changeRelativePaths(entry.second, change);
}
}

void makePathsAbsolute(ConfigurationNode& configuration, const QDir& start)
{
  changeRelativePaths(configuration, [&](const QString& path) {
    // Where an architecture was opened through a link, ".." leads on from the real folder.
    const QDir folder(start.exists() ? start.canonicalPath() : start.path());
    return QDir::cleanPath(folder.absoluteFilePath(path));
  });
}

// Each path still leads to the same place, told from another folder: "x" from "/a/b" becomes
// "../b/x" when it starts at "/a/c".
void startPathsAt(ConfigurationNode& configuration, const QDir& start, const QDir& formerStart)
{
  changeRelativePaths(configuration,
                      [&](const QString& path) { return start.relativeFilePath(formerStart.absoluteFilePath(path)); });
}
}
