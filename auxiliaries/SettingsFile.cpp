#include "auxiliaries/SettingsFile.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/Configurable.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/contains.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/systemFunctions.h"

#include <QFile>
#include <QLockFile>
#include <boost/filesystem/operations.hpp>
#include <boost/property_tree/json_parser.hpp>

namespace lirka::aux
{
namespace
{
constexpr int PATIENCE = 5000; // milliseconds, for another program that saves

ConfigurationNode treeOf(const Configurable& settings)
{
  ConfigurationNode tree;
  settings.writeConfiguration(tree);
  return tree;
}

bool isObject(const ConfigurationNode& node) { return !node.empty() && !node.front().first.empty(); }

/// An empty one is written as an empty text.
bool isList(const ConfigurationNode& node) { return !isObject(node) && node.data().empty(); }

/// Others may have changed the same list, such as that of recent files. What was added or moved here goes to its end.
void applyListChanges(const ConfigurationNode& before, const ConfigurationNode& now, ConfigurationNode& stored)
{
  ConfigurationNode kept;
  ConfigurationNode added;
  auto rest = before.begin();
  for (const auto& entry : now)
  {
    const auto former = std::find(rest, before.end(), entry);
    (former == before.end() ? added : kept).push_back(entry);
    if (former != before.end())
      rest = std::next(former);
  }
  ConfigurationNode merged;
  for (const auto& entry : stored)
    if (!contains(added, entry) && (contains(kept, entry) || !contains(before, entry)))
      merged.push_back(entry);
  merged.insert(merged.end(), added.begin(), added.end());
  stored.swap(merged);
}

void applyChanges(const ConfigurationNode& before, const ConfigurationNode& now, ConfigurationNode& stored);

void applyChange(const ConfigurationNode& before, const ConfigurationNode& now, ConfigurationNode& stored)
{
  if (isObject(now) && isObject(stored))
    applyChanges(before, now, stored);
  else if (stored != before && isList(before) && isList(now) && isList(stored))
    applyListChanges(before, now, stored);
  else
    stored = now;
}

/// Brings what has changed between two states of the settings into what is stored.
void applyChanges(const ConfigurationNode& before, const ConfigurationNode& now, ConfigurationNode& stored)
{
  for (const auto& [key, value] : before)
    if (now.count(key) == 0)
      stored.erase(key);
  for (const auto& [key, value] : now)
  {
    const auto former = before.find(key);
    if (former != before.not_found() && former->second == value)
      continue;
    const auto entry = stored.find(key);
    if (entry == stored.not_found())
      stored.push_back({key, value});
    else
      applyChange(former == before.not_found() ? ConfigurationNode() : former->second, value, entry->second);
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
  ConfigurationNode tree;
  readJsonFile(path(), tree);
  const CallOnScopeExit noteEvenIfAValueIsRefused([&] { noteState(settings); });
  settings.readConfiguration(tree);
}

void SettingsFile::noteState(const Configurable& settings) { mNoted = treeOf(settings); }

void SettingsFile::write(const Configurable& settings)
{
  const ConfigurationNode now = treeOf(settings);
  if (now == mNoted && boost::filesystem::exists(path()))
    return;
  boost::filesystem::create_directories(directory());
  QLockFile lock(QFile::decodeName((path() + ".lock").c_str()));
  lock.tryLock(PATIENCE); // In vain where nothing can be written, which is told below, or if another program hangs.
  ConfigurationNode stored = readStored();
  applyChanges(stored.empty() ? ConfigurationNode() : mNoted, now, stored);
  writeJsonFile(path(), stored);
  mNoted = now;
}

/// Empty when there is no file, or none that makes sense.
ConfigurationNode SettingsFile::readStored() const
{
  ConfigurationNode stored;
  try
  {
    if (boost::filesystem::exists(path()))
      readJsonFile(path(), stored);
  }
  catch (const boost::property_tree::json_parser_error& error)
  {
    if (error.line() == 0)
      throw; // The text may be sound, but the file cannot be opened now.
    keepAside();
  }
  return stored;
}

void SettingsFile::keepAside() const
{
  const std::string kept = unusedName(path() + ".broken");
  boost::filesystem::rename(path(), kept);
  Singleton<Log>::getInstance()->error("The settings file \"" + path() + "\" could not be read. It was kept as \""
                                         + kept + "\" and is now replaced.",
                                       __PRETTY_FUNCTION__);
}

void SettingsFile::writeAtExit(const Configurable& settings) noexcept
try
{
  try
  {
    write(settings);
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
