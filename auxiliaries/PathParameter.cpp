#include "auxiliaries/PathParameter.h"

#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/currentArchitectureFile.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
PathParameter::PathParameter(Configurable* owner, const std::string& name, bool hasDefault, const QDir& defaultValue)
  : Parameter(owner, name, hasDefault),
    mValue(this, defaultValue),
    mDefault(defaultValue)
{}

void PathParameter::setValue(const std::string& path, bool)
{
  const QString text = QString::fromStdString(path);
  const bool isJoined = mPathMode == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY;
  setValue(QDir(isJoined ? getCurrentArchitectureDirectory().filePath(text) : text));
}

void PathParameter::setValue(const QDir& directory, bool)
{
  mValue.exchange(directory);
  emitChangedSignal();
}

std::string PathParameter::getPath(bool asStored) const
{
  const QString path = mValue.read().path();
  if (asStored)
    return path.toStdString();
  // A directory object keeps its first absolute path, even when the working directory changes.
  const QString absolute = QDir(path).absolutePath();
  if (mPathMode == PATH_MODE_RELATIVE_TO_WORKING_DIRECTORY)
    return QDir::current().relativeFilePath(absolute).toStdString();
  if (mPathMode == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY)
    return getCurrentArchitectureDirectory().relativeFilePath(absolute).toStdString();
  return absolute.toStdString();
}

void PathParameter::setPathMode(PathMode mode)
{
  mValue.change([&](QDir&) { mPathMode = mode; });
  emitChangedSignal();
}

void PathParameter::makeDefault() { setValue(mDefault); }

void PathParameter::copyPathFrom(const PathParameter& other)
{
  mPathMode = other.getPathMode();
  mDefault = other.mDefault;
  setValue(other.mValue.read());
}

void PathParameter::readFromNode(const ConfigurationNode& node)
{
  const auto isRelative = node.find("isRelative");
  const auto path = node.find("path");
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

void PathParameter::writeUnder(const std::string& key, ConfigurationNode& root) const
{
  ConfigurationNode& node = root.push_back({key, ConfigurationNode()})->second;
  node.put("path", pathToWrite());
  node.put("isRelative", mPathMode == PATH_MODE_RELATIVE_TO_CURRENT_ARCHITECTURE_DIRECTORY);
}

void PathParameter::writeToNode(ConfigurationNode& root) const { writeUnder(getName(), root); }

void PathParameter::writeToNodeXML(ConfigurationNode& root) const
{
  writeUnder(ParameterTemplateDetails::keyForXML(getName()), root);
}
}
