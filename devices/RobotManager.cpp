/*
 * Keeps the process's robots in a map by name, together with what is remembered of each: its
 * loaded file, template, automatic connection and stored configuration. Most of these maps use the
 * name as key, so adding, removing and renaming a robot have to keep them in step. Robots start
 * out empty and get their parts when a configuration file is loaded, either directly or by way of
 * a template that names the file. Changes are made to the maps first and announced by signals
 * afterwards, so that listeners who ask the manager find the new state.
 */
#include "devices/RobotManager.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/describeCurrentException.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/Component.h"
#include "devices/Robot.h"
#include "devices/exceptions.h"
#include "devices/namesIn.h"

#include <algorithm>
#include <boost/property_tree/json_parser.hpp>
#include <iostream>

// The definition that the header's extern template declaration promises to all who include it.
template class lirka::aux::Singleton<lirka::dev::RobotManager>;

namespace lirka::dev
{
namespace
{
boost::shared_ptr<aux::gl::GlobalScene> scene() { return aux::Singleton<aux::gl::GlobalScene>::getInstance(); }

/// Lets an entry follow its robot to another name.
template<class Value>
void rename(std::map<std::string, Value>& map, const std::string& oldName, const std::string& newName)
{
  // An entry may be left under the new name, since infos are also kept for names without a robot.
  // The insertion below would fail on it and the robot would take over foreign data. The names
  // must differ, or this would delete the robot's own entry; renameRobot ensures that by refusing
  // names that exist.
  map.erase(newName);
  // Taking out the whole node lets the key change without copying the value.
  auto entry = map.extract(oldName);
  if (entry.empty())
    return;
  entry.key() = newName;
  map.insert(std::move(entry));
}

// A parser error ends here, so that for loadRobotConfiguration the attempt counts as successful.
// Other exceptions pass through to its FirstFailure.
void readFile(Robot& robot, const std::string& name, const aux::Path& path)
try
{
  robot.readJson(path.absolute());
}
catch (const boost::property_tree::json_parser_error& error)
{
  const std::string text = "Json parser error for robot \"" + name + "\": " + error.what();
  std::cout << text << std::endl;
  aux::Singleton<aux::Log>::getInstance()->error(
    text, "void lirka::dev::RobotManager::loadRobotConfiguration(const string&, const lirka::aux::Path&)");
}

/// Parts of several robots may have the same name.
void nameParts(const Robot& robot, const std::string& name)
{
  for (const ComponentPtr& component : robot.getPresentComponents())
    component->setRobotName(name);
}

void showFigure(const std::string& name, const Robot& robot)
{
  // A robot may have no figure, and the scene is only touched on the main thread. Elsewhere the
  // robot is loaded without being shown.
  const gl::RobotVisualisationPtr figure = robot.getVisualisationPtr();
  if (!figure || !gl::isOnMainThread())
    return;
  figure->setObjectName(QString::fromStdString(name));
  scene()->addObjectVisualization(figure);
}
}

RobotManager::RobotManager()
{
  // The robots that it holds to the end log and show what they do.
  aux::Singleton<aux::Log>::getInstance();
  scene();
  // Goes before restore(), so that the built-in templates are known when the user's robots are
  // read.
  addBuiltInTemplates();
  restore();
  // Nothing but restore() has added robots so far, so all of them count as the user's. The copies
  // have the robot itself as key and thus survive a renaming. Where nothing was stored under a
  // name, the brackets supply an empty node.
  for (const auto& [name, robot] : mRobots)
    mRobotsOfUser[robot] = mStoredRobots[name];
}

RobotManager::~RobotManager() = default;

// Robots

void RobotManager::checkRobotName(const std::string& name) const
{
  if (name.find('.') != std::string::npos)
    LIRKA_THROW(aux::InvalidNameException,
                "\"" + name + "\" is an invalid name for a robot because it contains a '.'.");
}

void RobotManager::addRobotName(const std::string& name)
{
  checkRobotName(name);
  if (doesRobotExist(name))
    LIRKA_THROW(aux::DuplicateNameException, "A robot with the name \"" + name + "\" already exists.");
  const RobotPtr robot(new Robot);
  robot->postConstructor();
  // Has to happen before the signal, so that listeners can get the robot by its name.
  mRobots[name] = robot;
  mRobotNameAddedSignal(name);
}

void RobotManager::removeRobot(const std::string& name)
{
  const auto entry = mRobots.find(name);
  if (entry == mRobots.end())
    LIRKA_THROW(aux::UnknownNameException, "Could not find a robot by the name \"" + name + "\".");
  const std::string removed = name; // The text may be the manager's own.
  entry->second->disconnect();      // Nobody could reach it any more.
  // Only the user's own robots have an entry here. What was read of them is kept although the
  // robot goes. This needs the iterator, so it must come before the erasure from mRobots.
  if (const auto own = mRobotsOfUser.extract(entry->second))
    mRemovedRobotsOfUser.push_back(own.mapped());
  mRobots.erase(entry);
  scene()->deleteObjectVisualization(removed);
  mRobotInfos.erase(removed);
  mLoadedConfigurationPaths.erase(removed);
  mStoredRobots.erase(removed);
  mRobotRemovedSignal(removed);
  // Checked after the signal, since a listener may have added a robot meanwhile. Listeners hear of
  // the removal first and then of the new robot, which is called "new robot" because no name is
  // taken.
  if (mRobots.empty())
    addRobotName(getNewRobotName());
}

void RobotManager::renameRobot(const std::string& oldName, const std::string& newName)
{
  const auto entry = mRobots.find(oldName);
  if (entry == mRobots.end())
    LIRKA_THROW(aux::NotFoundException, "A robot with the name \"" + oldName + "\" could not be found.");
  // This also refuses to rename a robot to the name that it has already. All checks come before
  // the first change, so a refused renaming leaves everything as it was.
  if (doesRobotExist(newName))
    LIRKA_THROW(aux::NotFoundException, "A robot with the name \"" + newName + "\" already exists.");
  checkRobotName(newName);
  const std::string previous = oldName; // The text may be the manager's own.
  if (const gl::RobotVisualisationPtr figure = entry->second->getVisualisationPtr())
    figure->setObjectName(QString::fromStdString(newName));
  nameParts(*entry->second, newName);
  // Refers to the robot and not to its next name, so that several renamings need no chain. After
  // "a" became "b" and "b" became "c", both "a" and "b" lead to the robot, and
  // getPresentRobotName() returns "c" for either. The pointer is weak and does not keep a removed
  // robot alive.
  mFormerNames[previous] = entry->second;
  rename(mRobots, previous, newName);
  rename(mRobotInfos, previous, newName);
  rename(mLoadedConfigurationPaths, previous, newName);
  rename(mStoredRobots, previous, newName);
  mRobotNameChangedSignal(previous, newName);
}

RobotPtr RobotManager::getRobot(const std::string& name) const
{
  const auto robot = mRobots.find(name);
  if (robot == mRobots.end())
    LIRKA_THROW(aux::UnknownNameException, "No robot of the name \"" + name + "\" is known.");
  return robot->second;
}

const std::string* RobotManager::findRobotName(const ConstRobotPtr& robot) const
{
  for (const auto& entry : mRobots)
    if (entry.second == robot)
      return &entry.first;
  return nullptr;
}

std::string RobotManager::getPresentRobotName(const std::string& name) const
{
  const auto renamed = mFormerNames.find(name);
  // A robot that has the name now takes precedence over one that had it formerly. If "arm" was
  // renamed to "left" and another "arm" was added, "arm" means the new one.
  if (renamed == mFormerNames.end() || doesRobotExist(name))
    return name;
  // For a robot that is gone, lock() gives null, which matches no entry, and the name is returned
  // unchanged.
  const std::string* const present = findRobotName(renamed->second.lock());
  return present ? *present : name;
}

const std::string& RobotManager::getRobotName(const ConstRobotPtr& robot) const
{
  // The robot must be one that is held here; findRobotName() is for those where this is uncertain.
  // The reference is to the key in the map, so it must not be used after the robot has been
  // removed.
  if (const std::string* name = findRobotName(robot))
    return *name;
  LIRKA_ASSERT(false);
}

bool RobotManager::isBlank(const std::string& name) const
{
  const auto info = mRobotInfos.find(name);
  // An info alone does not tell that the robot has a template: merely asking
  // isAutomaticallyConnecting() creates one with an empty template name.
  return !mLoadedConfigurationPaths.count(name) && (info == mRobotInfos.end() || info->second.templateName.empty());
}

bool RobotManager::hasBlankRobot() const
{
  return std::any_of(mRobots.begin(), mRobots.end(), [this](const auto& robot) { return isBlank(robot.first); });
}

std::vector<std::string> RobotManager::getRobotNames() const { return namesIn(mRobots); }

std::string RobotManager::getNewRobotName() const
{
  std::string name = NEW_ROBOT;
  // Takes the first free number, starting with 2. With "new robot" and "new robot 3" present, the
  // result is "new robot 2".
  for (int number = 2; doesRobotExist(name); ++number)
    name = std::string(NEW_ROBOT) + " " + std::to_string(number);
  return name;
}

ComponentSlotPtr RobotManager::findComponentSlot(const std::string& path) const
{
  std::vector<std::string> parts;
  aux::split(path, ".", parts);
  // "arm.camera" gives the robot "arm" and the slot "camera". A path such as "a.b.c" has three
  // parts and is refused, which is why checkRobotName() allows no dots.
  if (parts.size() != 2)
    LIRKA_THROW(InvalidComponentPathException, "Invalid component path: \"" + path + "\"");
  return getRobot(parts[0])->getComponentSlot(parts[1]);
}

// Configurations

void RobotManager::loadRobotConfiguration(const std::string& name, const aux::Path& path)
{
  const RobotPtr robot = getRobot(name);
  // Has to come before the file is read, which replaces the chains whose postures are to be kept.
  keepPostures(name);
  // Set before reading, so the path remains known even if the file turns out to be unreadable.
  mLoadedConfigurationPaths[name] = path;
  scene()->deleteObjectVisualization(name);
  aux::FirstFailure failure; // Users, and the steps that wait for the robot, go on with the parts that there are.
  failure.attempt([&] { readFile(*robot, name, path); });
  // Must follow the reading, since the components that the file brings do not know their robot's
  // name yet.
  nameParts(*robot, name);
  readKinematicChainConfigurations(name, mStoredRobots[name]);
  // Has an attempt of its own, so that trouble with the figure does not keep the signal from being
  // sent.
  failure.attempt([&] { showFigure(name, *robot); });
  mRobotConfigurationChangedSignal(name);
  // Comes last: callers learn of the first failure only after listeners have been told of the
  // parts.
  failure.rethrow();
}

void RobotManager::loadRobotTemplateConfiguration(const std::string& name, const std::string& configurationName)
{
  const Template robotTemplate = getTemplate(getRobotTemplateName(name));
  // Asked beforehand because Template::getConfiguration() asserts that the name exists.
  if (!robotTemplate.hasConfiguration(configurationName))
    LIRKA_THROW(TemplateNotFoundException,
                "Configuration does not exist: " + configurationName + " for robot: " + name);
  loadRobotConfiguration(name, robotTemplate.getConfiguration(configurationName));
  // Not reached when loading throws, so the former value then stays. A parser error is only
  // logged, and the name is set all the same.
  retrieveRobotInfo(name).loadedTemplateConfiguration = configurationName;
}

void RobotManager::unloadRobotConfiguration(const std::string& name)
{
  keepPostures(name);
  getRobot(name)->clear();
  scene()->deleteObjectVisualization(name);
  mLoadedConfigurationPaths.erase(name);
  // The template's name is kept, so a robot that has one does not become blank by unloading.
  retrieveRobotInfo(name).loadedTemplateConfiguration.clear();
  mRobotConfigurationChangedSignal(name);
}

void RobotManager::connectRobotsAutomatically()
{
  std::vector<std::string> names;
  for (const auto& [name, info] : mRobotInfos)
    if (info.automaticallyConnect)
      names.push_back(name);
  // Where an architecture and its user have different names for one device, only the first of them gets its line.
  std::stable_partition(names.begin(), names.end(), [this](const std::string& name) {
    // Robots of the architecture, and names without a robot, move to the front; the user's robots
    // follow. Within both groups the map's alphabetical order remains. If "arm" is the user's and
    // "base" is not, "base" is connected first.
    const auto entry = mRobots.find(name);
    return entry == mRobots.end() || mRobotsOfUser.count(entry->second) == 0;
  });
  for (const std::string& name : names)
    connectRobot(name);
}

void RobotManager::connectRobot(const std::string& name) const
{
  try
  {
    // Inside the try block because an info may exist for a name without a robot. The exception
    // then becomes a log entry like any other failure.
    const RobotPtr robot = getRobot(name);
    if (!robot->areAllComponentsCommunicating()) // Some may not have been switched on before.
      robot->startCommunicationOfComponents(true);
  }
  catch (...)
  {
    aux::Singleton<aux::Log>::getInstance()->error("Could not connect the robot \"" + name
                                                     + "\": " + aux::describeCurrentException(),
                                                   "void lirka::dev::RobotManager::connectRobotsAutomatically()");
  }
}

// Templates

void RobotManager::addBuiltInTemplates()
{
  const std::vector<std::pair<std::string, std::string>> configurations{{"epuck", "serial"},
                                                                        {"khepera", "serial"},
                                                                        {"varto", "simulator"},
                                                                        {"youbot", "simulator"},
                                                                        {"twoDArm", "simulator"}};
  for (const auto& [name, configuration] : configurations)
  {
    Template robotTemplate;
    robotTemplate.setIconPath(":/lirka/dev/gui/icons/" + name + "_icon_256.png");
    robotTemplate.addConfiguration(configuration,
                                   "resource://robots/" + name + "/" + configuration + "_configuration.json");
    addRobotTemplate(name, robotTemplate);
  }
}

void RobotManager::addRobotTemplate(const std::string& templateName, const Template& robotTemplate)
{
  const std::string& name = templateName;
  // Template names are given once only; the assignment below would replace an earlier template.
  LIRKA_ASSERT(this->mRobotTemplates.find(name) == this->mRobotTemplates.end());
  mRobotTemplates[name] = robotTemplate;
}

const RobotManager::Template& RobotManager::getTemplate(const std::string& templateName) const
{
  const auto robotTemplate = mRobotTemplates.find(templateName);
  if (robotTemplate == mRobotTemplates.end())
    LIRKA_THROW(TemplateNotFoundException, "Cannot find a template by the name \"" + templateName + "\"");
  return robotTemplate->second;
}

std::vector<std::string> RobotManager::getRobotTemplateNames() const { return namesIn(mRobotTemplates); }

void RobotManager::Template::addConfiguration(const std::string& name, const aux::Path& path)
{
  LIRKA_ASSERT(this->mNamedPaths.find(name) == this->mNamedPaths.end());
  mNamedPaths[name] = path;
}

const aux::Path& RobotManager::Template::getConfiguration(const std::string& name) const
{
  const auto iter = mNamedPaths.find(name);
  LIRKA_ASSERT(iter != this->mNamedPaths.end());
  return iter->second;
}

std::vector<std::string> RobotManager::Template::getConfigurationNames() const { return namesIn(mNamedPaths); }

bool RobotManager::Template::contains(const aux::Path& path) const
{
  // Paths are compared by their text, and that of the wanted path is made just once for all
  // entries.
  return std::any_of(mNamedPaths.begin(), mNamedPaths.end(),
                     [text = path.toString(true)](const auto& entry) { return entry.second.toString(true) == text; });
}

// What is known of a robot besides

template<class Exception>
const RobotManager::RobotInfo& RobotManager::getRobotInfo(const std::string& name, const std::string& missing) const
{
  // Only a missing entry throws. An info that was created for another reason, such as by
  // setAutomaticallyConnect(), yields empty texts instead. The second argument completes the
  // message: " has been set" gives "No template has been set for robot ...".
  const auto info = mRobotInfos.find(name);
  if (info == mRobotInfos.end())
    LIRKA_THROW(Exception, "No template" + missing + " for robot \"" + name + "\"");
  return info->second;
}

void RobotManager::setRobotTemplateName(const std::string& robotName, const std::string& templateName)
{
  retrieveRobotInfo(robotName).templateName = templateName;
}

const std::string& RobotManager::getRobotTemplateName(const std::string& name) const
{
  return getRobotInfo<TemplateNotFoundException>(name, " has been set").templateName;
}

void RobotManager::setRobotTemplateConfigurationName(const std::string& name, const std::string& value)
{
  retrieveRobotInfo(name).loadedTemplateConfigurationName = value;
}

const std::string& RobotManager::getRobotTemplateConfigurationName(const std::string& name) const
{
  return getRobotInfo<NoTemplateLoadedException>(name, " has been loaded").loadedTemplateConfigurationName;
}

const std::string& RobotManager::getRobotTemplateConfiguration(const std::string& name) const
{
  // This field is set by loadRobotTemplateConfiguration() and cleared by
  // unloadRobotConfiguration(). It is separate from loadedTemplateConfigurationName, which has its
  // own setter.
  return getRobotInfo<NoTemplateConfigurationLoadedException>(name, " configuration has been loaded")
    .loadedTemplateConfiguration;
}

void RobotManager::setAutomaticallyConnect(const std::string& name, bool flag)
{
  retrieveRobotInfo(name).automaticallyConnect = flag;
}

bool RobotManager::isAutomaticallyConnecting(const std::string& name)
{
  // Creates an info with the flag off for a name that has none, hence the method is not const.
  return retrieveRobotInfo(name).automaticallyConnect;
}

// Signals

void RobotManager::emitConfigurationChanged()
{
  // Cleared before the signal, since listeners who look for their components may report a missing
  // robot again, and that warning should appear.
  mReportedRobots.clear();
  mConfigurationChangedSignal();
}

void RobotManager::reportMissingRobot(const std::string& name)
{
  // The insertion succeeds only for a name that is not in the set yet, which limits the log to one
  // warning per name until the set is cleared.
  if (mReportedRobots.insert(name).second)
    aux::Singleton<aux::Log>::getInstance()->warning(
      "There is no robot \"" + name + "\". Steps that use its components wait for it.",
      "void lirka::dev::RobotManager::reportMissingRobot(const string&)");
}
}
