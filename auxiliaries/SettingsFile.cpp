#include "auxiliaries/SettingsFile.h"

#include "auxiliaries/Configurable.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/systemFunctions.h"

#include <boost/filesystem/operations.hpp>
#include <boost/property_tree/json_parser.hpp>

namespace lirka::aux
{
namespace
{
ConfigurationNode treeOf(const Configurable& settings)
{
  ConfigurationNode tree;
  settings.writeConfiguration(tree);
  return tree;
}

bool isReadable(const std::string& path)
{
  try
  {
    ConfigurationNode tree;
    readJsonFile(path, tree);
    return true;
  }
  catch (const boost::property_tree::ptree_error&)
  {
    return false;
  }
}

std::string unusedName(const std::string& path)
{
  std::string name = path;
  for (int number = 2; boost::filesystem::exists(name); ++number)
    name = path + "_" + std::to_string(number);
  return name;
}
}

std::string SettingsFile::directory() { return getUserApplicationDataDirectory() + "/.lirka"; }

void SettingsFile::read(Configurable& settings)
{
  mLastTree.clear(); // After a failure the next write counts as a change.
  mWasMissing = !boost::filesystem::exists(path());
  ConfigurationNode tree;
  readJsonFile(path(), tree);
  mWasRefused = true; // unless every parameter takes its value
  settings.readConfiguration(tree);
  mWasRefused = false;
  mLastTree = treeOf(settings);
}

void SettingsFile::noteStart(const Configurable& settings)
{
  if (mWasMissing)
    mLastTree = treeOf(settings);
}

void SettingsFile::keepUnreadableFile() const
{
  if (!boost::filesystem::exists(path()) || (!mWasRefused && isReadable(path())))
    return;
  const std::string kept = unusedName(path() + ".broken");
  boost::filesystem::rename(path(), kept);
  Singleton<Log>::getInstance()->error("The settings file \"" + path() + "\" could not be read. It was kept as \""
                                         + kept + "\" and is now replaced.",
                                       __PRETTY_FUNCTION__);
}

void SettingsFile::write(const Configurable& settings)
{
  keepUnreadableFile();
  settings.writeJson(path());
  mWasRefused = false;
  mLastTree = treeOf(settings);
}

void SettingsFile::writeChanges(const Configurable& settings)
{
  if (!boost::filesystem::exists(path()) || treeOf(settings) != mLastTree)
    write(settings);
}

void SettingsFile::writeAtExit(const Configurable& settings) noexcept
try
{
  try
  {
    writeChanges(settings);
  }
  catch (...)
  {
    Singleton<Log>::getInstance()->error("Error saving settings, please check file permissions in " + directory(),
                                         __PRETTY_FUNCTION__);
  }
}
catch (...)
{
  // There is neither a place for the file nor for the message.
}
}
