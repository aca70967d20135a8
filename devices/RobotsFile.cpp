// How the robot manager keeps its robots in files: the user's "robots.json" and architecture files.
#include "devices/RobotManager.h"

#include "auxiliaries/FirstFailure.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/describeCurrentException.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/partOf.h"
#include "auxiliaries/stringFunctions.h"
#include "devices/ComponentSlot.h"
#include "devices/KinematicChain.h"
#include "devices/Robot.h"
#include "devices/exceptions.h"

#include <QFileInfo>

namespace lirka::dev
{
using aux::ConfigurationNode;

namespace
{
// This key stands among the names of the chains in a robot's node. That is why
// writeKinematicChainConfigurations() counts it as present and does not copy its old entry behind
// the new one.
const std::string CHANGED_PARAMETERS = "changed parameters";
const char* const POSTURES = "initial configurations";
const char* const DELETED_POSTURES = "deleted initial configurations";
// Written when a robot of the user bears another name here than in the user's own file. On
// reading, it tells which robot has to take the entry's name.
const char* const NAME_IN_OTHERS = "renamed from"; // for robots of the user
const char* const READ_SOURCE = "void lirka::dev::RobotManager::readRobotConfigurations()";

boost::shared_ptr<aux::Log> log() { return aux::Singleton<aux::Log>::getInstance(); }

// The order matters to the callers: where chains share a name, their position in this list decides
// which entry of the file they get.
std::vector<KinematicChainPtr> kinematicChainsOf(const Robot& robot)
{
  std::vector<KinematicChainPtr> chains;
  for (const ComponentPtr& component : robot.getPresentComponents())
    if (const auto chain = boost::dynamic_pointer_cast<KinematicChain>(component))
      chains.push_back(chain);
  return chains;
}

/// What the robot's own files call it. Users may have renamed it since the architecture was read.
std::string originalNameOf(const KinematicChain& chain, const Robot& robot)
{
  // The slot is held weakly, so a chain may have none. The name is then empty.
  const ComponentSlotPtr slot = chain.getSlot().lock();
  return slot ? robot.getNameInFiles(slot->getName()) : "";
}

/// Each with what the file holds for it. Chains of one name have their entries in the order of their slots.
std::vector<std::pair<KinematicChainPtr, ConfigurationNode>> kinematicChainsOf(const Robot& robot,
                                                                               const ConfigurationNode& file)
{
  std::vector<std::pair<KinematicChainPtr, ConfigurationNode>> chains;
  // Counts by present name. With two entries "arm" in the file, the first chain "arm" takes entry
  // 0 and the second entry 1. A third would have number 2, which is cut to 2 - 1 = 1, so it shares
  // the last entry.
  std::map<std::string, size_t> numbersOfChains;
  for (const KinematicChainPtr& chain : kinematicChainsOf(robot))
  {
    // The present name goes first, since a file written after a renaming holds that one. The
    // original name helps with files from before it.
    const std::string name = file.count(chain->getName()) ? chain->getName() : originalNameOf(*chain, robot);
    auto [stored, end] = file.equal_range(name);
    const size_t number = numbersOfChains[chain->getName()]++;
    if (stored != end)
      std::advance(stored, std::min<size_t>(number, std::distance(stored, end) - 1));
    // A chain without an entry stays in the list with an empty node. warnOfPosturesWithoutArm()
    // recognises such arms by that, and readers find nothing to apply.
    chains.emplace_back(chain, stored == end ? ConfigurationNode() : stored->second);
  }
  return chains;
}

/// An arm that has got another name in its robot's file begins without them.
void warnOfPosturesWithoutArm(const Robot& robot, const ConfigurationNode& file)
{
  const auto arms = kinematicChainsOf(robot, file);
  // As long as each arm has found an entry, an unused one in the file says nothing about a
  // renaming, so there is no warning.
  if (std::none_of(arms.begin(), arms.end(), [](const auto& arm) { return arm.second.empty(); }))
    return;
  const auto isThere = [&](const std::string& name) {
    return std::any_of(arms.begin(), arms.end(), [&](const auto& arm) { return arm.first->getName() == name; });
  };
  // Postures that hold just "zeros" count 1 > 1 and are passed over. With "zeros" and one more it
  // is 2 > 1, and their loss is worth a warning.
  for (const auto& [name, entry] : file)
    if (const ConfigurationNode& postures = aux::partOf(entry, POSTURES);
        postures.size() > postures.count("zeros") && !isThere(name)) // Every arm has that one.
      log()->warning("The robot \"" + file.get("name", "") + "\" has no arm \"" + name
                       + "\" now. If you have renamed it, rename its postures in the architecture's file as well.",
                     READ_SOURCE);
}

// A folder does not count, nor does a file that this user may not read.
bool isInReach(const std::string& path)
{
  const QFileInfo file(QString::fromStdString(path));
  return file.isFile() && file.isReadable();
}

/// Older files may hold names that paths of components cannot have.
std::string nameIn(const ConfigurationNode& robot) { return aux::replaceAll(robot.get("name", ""), ".", "_"); }

// Deletes by name what the chain holds and lets it read its own postures again.
// returnRobotToUser() needs this before it lays the user's stored postures on top, or those of the
// architecture would stay among them.
void forgetPosturesOfArchitecture(KinematicChain& chain)
{
  for (const std::string& name : chain.getInitialConfigurationNames())
    chain.deleteInitialConfiguration(name);
  chain.readInitialConfigurations();
}

/// Else they would be back whenever the architecture is opened.
void writeDeletedPostures(const KinematicChain& chain, const ConfigurationNode& own, ConfigurationNode& node)
{
  // If the user's file has "home" and "rest" and the chain has only "home" left, "rest" is noted
  // with an empty value. push_back() takes the name as it is, while put() would split it at a dot.
  for (const auto& posture : aux::partOf(own, POSTURES))
    if (!chain.hasInitialConfiguration(posture.first))
      aux::retrievePart(node, DELETED_POSTURES).push_back({posture.first, {}});
}

/// The robot's file may get the joints back that it lacks now.
void keepAnglesOfMissingJoints(const ConfigurationNode& stored, ConfigurationNode& postures)
{
  // With a stored posture of a = 1, b = 2 and a chain that now writes a = 5, the result is a = 5,
  // b = 2. Postures that the chain has no more are not brought back, since the loop goes over the
  // new ones.
  for (auto& [name, angles] : postures)
    for (const auto& [joint, angle] : aux::partOf(stored, name))
      if (angles.count(joint) == 0)
        angles.push_back({joint, angle});
}
}

// Reading

void RobotManager::restore()
{
  try
  {
    ConfigurationNode tree;
    aux::readJsonFile(aux::Path::globalCofigurationBaseDirectory() + "robots.json", tree);
    // A file without "robots" makes get_child() throw before any robot is touched, and ends in the
    // same warning as other errors of the property tree.
    readRobotConfigurations(tree.get_child("robots"));
  }
  catch (const boost::property_tree::ptree_error& error)
  {
    log()->warning(std::string("Could not read robots. Boost says: \"") + error.what() + "\".",
                   "void lirka::dev::RobotManager::restore()");
  }
}

void RobotManager::readRobotConfigurations(ConfigurationNode& robots)
{
  mReportedRobots.clear();
  // Renaming comes before reading, so that readRobot() finds the user's robot under the entry's
  // name. If A shall become B and B shall become C, the first pass can refuse A because B is
  // taken, but frees B. The second pass then renames A. A chain of n such renamings needs n passes
  // at most.
  for (size_t attempt = 0; attempt < robots.size(); ++attempt) // One may wait for the name of another.
    for (const auto& entry : robots)
      renameRobotOfUser(entry.second.get(NAME_IN_OTHERS, ""), nameIn(entry.second));
  for (const auto& [key, node] : robots)
  {
    if (key != "robot")
      log()->warning("Unexpected node type \"" + key + "\". Assuming this was meant to be \"robot\".", READ_SOURCE);
    const std::string name = nameIn(node);
    // The errors of one robot end here, so that the ones after it are still read.
    try
    {
      readRobot(name, node);
    }
    catch (...)
    {
      log()->error("Could not restore the robot \"" + name + "\" completely: " + aux::describeCurrentException(),
                   READ_SOURCE);
    }
  }
}

void RobotManager::renameRobotOfUser(const std::string& name, const std::string& newName)
{
  // Does nothing, without a message, unless the robot exists, belongs to the user and the new name
  // is free. A robot that already has the new name is covered too, as that name is taken. Callers
  // therefore need not check first.
  const auto robot = mRobots.find(name);
  if (robot != mRobots.end() && mRobotsOfUser.count(robot->second) > 0 && !newName.empty() && !doesRobotExist(newName))
    renameRobot(name, newName);
}

// Works in three steps: robots that are not the user's go, robots of the user that had been
// removed are made anew, and then the user's robots get back their names and what the user's file
// says of them.
void RobotManager::removeRobotsOfArchitecture()
{
  // Goes over a copy, because removing robots from the map that the loop walks through would
  // invalidate its iterators.
  for (const auto& [name, robot] : std::map(mRobots))
    if (mRobotsOfUser.count(robot) == 0)
      removeRobot(name);
  // The exchange empties the member before the loop begins, so another call does not create these
  // robots a second time.
  for (const ConfigurationNode& node : std::exchange(mRemovedRobotsOfUser, {}))
  {
    const std::string name = getNewRobotName(); // until each has its own again
    addRobotName(name);
    // Has to precede the next call, because replaceRobotOfUser() looks the robot up here with
    // at(), which throws for an unknown one.
    mRobotsOfUser[getRobot(name)] = node;
    returnRobotToUser(name, node); // Steps may wait for its own name.
  }
  for (const auto& [name, robot] : std::map(mRobots))
    if (const auto own = mRobotsOfUser.find(robot); own != mRobotsOfUser.end())
    {
      const std::string ownName = nameIn(own->second);
      // Say two robots of the user have swapped the names A and B. The one now called B finds A
      // taken, so the other moves to a new name and A is free. When its turn comes, B is free as
      // well.
      if (doesRobotExist(ownName) && getRobot(ownName) != robot) // That one gets its own name back in turn.
        renameRobot(ownName, getNewRobotName());
      // The name in the copied map may be outdated by the line above in an earlier round, so the
      // present one is asked for.
      renameRobotOfUser(getRobotName(robot), ownName);
      returnRobotToUser(getRobotName(robot), own->second);
    }
  mFormerNames.clear();
}

void RobotManager::returnRobotToUser(const std::string& name, const ConfigurationNode& node)
try
{
  // Stored before anything can fail, so that a later writing still finds the entries of chains
  // that could not be built.
  mStoredRobots[name] = node;
  replaceRobotOfUser(name, node);
  getRobot(name)->readChangedParameters(aux::partOf(node, CHANGED_PARAMETERS));
  // The chains are fetched after replaceRobotOfUser(), which may have cleared the robot and built
  // it from another file.
  for (const KinematicChainPtr& chain : kinematicChainsOf(*getRobot(name)))
    forgetPosturesOfArchitecture(*chain);
  readKinematicChainConfigurations(name, node);
}
catch (...)
{
  log()->error("The robot \"" + name + "\" may be that of the last architecture: " + aux::describeCurrentException(),
               "void lirka::dev::RobotManager::removeRobotsOfArchitecture()");
}

// A new or blank robot is built from the node, and a robot of the user is replaced if the node
// names another file. Any other robot stays as it is and gets just its parameters and postures.
void RobotManager::readRobot(const std::string& name, const ConfigurationNode& node)
{
  if (name.empty())
    LIRKA_THROW(aux::MalformedConfigurationTreeException, "It has no \"name\".");
  const bool isNew = !doesRobotExist(name);
  // The name is not empty here, so a size of 1 means that the node holds the name and nothing
  // else.
  if (isNew && node.size() == 1 && hasBlankRobot()) // Users need one robot that is nothing but a name.
    return;
  // Each step runs even if one before it has failed. The failure is thrown again at the end, for
  // readRobotConfigurations() to log.
  aux::FirstFailure failure; // What there is of a robot gets its postures back.
  mStoredRobots[name] = node;
  if (isNew)
    addRobotName(name);
  if (isNew || isBlank(name))
    failure.attempt([&] { readRobotInfo(name, node); });
  else if (mRobotsOfUser.count(getRobot(name)) > 0)
    failure.attempt([&] { replaceRobotOfUser(name, node); });
  // Parameters and postures follow the building, because they apply to the components that it
  // creates.
  failure.attempt([&] { getRobot(name)->readChangedParameters(aux::partOf(node, CHANGED_PARAMETERS)); });
  failure.attempt([&] { readKinematicChainConfigurations(name, node); });
  warnOfPosturesWithoutArm(*getRobot(name), node);
  failure.rethrow();
}

// The template takes precedence, provided that it is known here and has the configuration.
// Otherwise the path under "configuration" is looked up, which may be empty.
aux::Path RobotManager::findFileOf(const ConfigurationNode& node) const
{
  const auto robotTemplate = mRobotTemplates.find(node.get("template name", ""));
  const std::string configuration = node.get("loaded template configuration", "");
  const bool isOfTemplate =
    robotTemplate != mRobotTemplates.end() && robotTemplate->second.hasConfiguration(configuration);
  return isOfTemplate ? robotTemplate->second.getConfiguration(configuration)
                      : aux::findFileOfArchitecture(node.get("configuration", ""));
}

/// An architecture that was made for a simulator must not drive the user's device of the same name.
void RobotManager::replaceRobotOfUser(const std::string& name, const ConfigurationNode& node)
{
  // Both sides are made absolute, so that two spellings of one path, relative and absolute, do not
  // cause a rebuild.
  const std::string path = findFileOf(node).absolute().toString();
  const auto present = mLoadedConfigurationPaths.find(name);
  const bool isSame = present != mLoadedConfigurationPaths.end() && present->second.absolute().toString() == path;
  if (isSame)
    return restoreAutomaticConnection(name, node);
  // Compares the contents of the nodes, not their identity. It holds when returnRobotToUser()
  // passes the user's own node.
  const bool isOwn = node == mRobotsOfUser.at(getRobot(name));
  if (!isOwn && !isInReach(path)) // The user's own stands in for one that is not here.
    return;
  // readRobotInfo() sets just what the node names. A template or path left from the previous robot
  // would otherwise be written as if it belonged to this one.
  mRobotInfos.erase(name);
  mLoadedConfigurationPaths.erase(name);
  getRobot(name)->clear(); // The postures of the user's are no part of the architecture.
  readRobotInfo(name, node);
}

void RobotManager::restoreAutomaticConnection(const std::string& name, const ConfigurationNode& node)
{
  const auto isConnecting = node.get_optional<bool>("automatic connect");
  if (!isConnecting && !mRobotInfos.count(name))
    return;
  // A node that says nothing falls back on the user's own setting. If the last architecture had
  // set true and the user's file says false, the result is false.
  const bool isUsual = mRobotsOfUser.at(getRobot(name)).get("automatic connect", false);
  setAutomaticallyConnect(name, isConnecting.value_or(isUsual));
  mRobotConfigurationChangedSignal(name);
}

void RobotManager::readRobotInfo(const std::string& name, const ConfigurationNode& node)
{
  const auto isConnecting = node.get_optional<bool>("automatic connect");
  const auto templateName = node.get_optional<std::string>("template name");
  // All that is known comes first, so that nothing of it is lost when the robot itself cannot be built.
  if (templateName || isConnecting)
    setAutomaticallyConnect(name, isConnecting.value_or(false));
  if (templateName)
  {
    setRobotTemplateName(name, *templateName);
    // Set before the configuration is loaded, because the warning in
    // restoreTemplateConfiguration() reads this name back.
    setRobotTemplateConfigurationName(name, node.get("loaded template configuration name", ""));
    restoreTemplateConfiguration(name, node.get("loaded template configuration", ""));
  }
  else if (const auto path = node.get_optional<std::string>("configuration"))
    loadRobotConfiguration(name, aux::findFileOfArchitecture(*path));
}

void RobotManager::restoreTemplateConfiguration(const std::string& name, const std::string& configurationName)
{
  // A template may be chosen without a configuration. Then there is nothing to load.
  if (configurationName.empty())
    return;
  try
  {
    loadRobotTemplateConfiguration(name, configurationName);
  }
  catch (const TemplateNotFoundException& error)
  {
    // A missing template is a mere warning here, while other errors go on to readRobot().
    // writeTemplate() later keeps the stored configuration, so saving does not lose it.
    log()->warning("could not restore loaded configuration " + getRobotTemplateConfigurationName(name)
                     + " for robot: \"" + name + "\": " + error.getMessage(),
                   READ_SOURCE);
  }
}

void RobotManager::readKinematicChainConfigurations(const std::string& name, const ConfigurationNode& node) const
{
  for (const auto& [chain, stored] : kinematicChainsOf(*getRobot(name), node))
  {
    // The order counts: stored postures are read, then the deleted ones go, and the current one is
    // chosen last, from what has remained.
    if (const auto postures = stored.get_child_optional(POSTURES))
      chain->readInitialConfigurations(*postures);
    for (const auto& posture : aux::partOf(stored, DELETED_POSTURES))
      if (chain->hasInitialConfiguration(posture.first))
        chain->deleteInitialConfiguration(posture.first);
    if (const auto current = stored.get_optional<std::string>("current initial configuration"))
      chain->setCurrentInitialConfiguration(*current);
  }
}

// Writing

void RobotManager::writeRobotConfigurations(ConfigurationNode& node) const
{
  ConfigurationNode robots;
  for (const auto& entry : mRobots)
  {
    // The name is always written, so a size above 1 means that there is more. A robot with nothing
    // but a name is kept if that name does not begin with NEW_ROBOT.
    ConfigurationNode robot;
    // One that is still as the editor has made it is no part of the architecture.
    if (writeRobot(entry.first, robot) && (robot.size() > 1 || entry.first.find(NEW_ROBOT) != 0))
      robots.push_back({"robot", robot});
  }
  // Added even when it is empty, so that reading finds the key. Inside, push_back() allows many
  // entries called "robot".
  node.push_back({"robots", robots});
}

// The pointer leads into mLoadedConfigurationPaths and is good for as long as that entry stays.
// Null means that no file is loaded or that it comes from the robot's template.
const aux::Path* RobotManager::findFileBesidesTemplate(const std::string& name) const
{
  const auto path = mLoadedConfigurationPaths.find(name);
  if (path == mLoadedConfigurationPaths.end())
    return nullptr;
  const auto info = mRobotInfos.find(name);
  const auto robotTemplate =
    info == mRobotInfos.end() ? mRobotTemplates.end() : mRobotTemplates.find(info->second.templateName);
  const bool isOfTemplate = robotTemplate != mRobotTemplates.end() && robotTemplate->second.contains(path->second);
  return isOfTemplate ? nullptr : &path->second;
}

void RobotManager::writeTemplate(const std::string& name, const RobotInfo& info, ConfigurationNode& node) const
{
  std::string configuration = info.loadedTemplateConfiguration;
  const auto stored = mStoredRobots.find(name);
  // The stored configuration counts just for the same template. Once the user has chosen another
  // template, the old configuration would not fit it.
  if (configuration.empty() && stored != mStoredRobots.end()
      && stored->second.get("template name", "") == info.templateName)
    configuration = stored->second.get("loaded template configuration", ""); // It could not be loaded here.
  node.put("template name", info.templateName);
  node.put("loaded template configuration", configuration);
  node.put("loaded template configuration name", info.loadedTemplateConfigurationName);
}

void RobotManager::keepPostures(const std::string& name)
{
  ConfigurationNode kept;
  // Takes over plain values such as the name. Entries with children, so chains and changed
  // parameters, are left out here, and the chains are written afresh below.
  for (const auto& entry : mStoredRobots[name])
    if (entry.second.empty())
      kept.push_back(entry);
  for (const KinematicChainPtr& chain : kinematicChainsOf(*getRobot(name)))
    chain->returnAnglesOfRemovedJoints(); // Another choice of the robot's file begins anew.
  writeKinematicChainConfigurations(name, kept);
  // Replaced last, because the writing above still takes angles of missing joints and entries of
  // missing chains from the old node.
  mStoredRobots[name] = kept;
}

// Finds the case where the user's own file is loaded in place of an architecture's file that
// cannot be read here. writeRobot() then writes what the architecture said, or saving would put
// the user's device into it.
const ConfigurationNode* RobotManager::findRobotOutOfReach(const std::string& name) const
{
  const auto own = mRobotsOfUser.find(getRobot(name));
  const auto stored = mStoredRobots.find(name);
  const auto present = mLoadedConfigurationPaths.find(name);
  if (own == mRobotsOfUser.end() || stored == mStoredRobots.end() || present == mLoadedConfigurationPaths.end()
      || stored->second.get("configuration", "").empty())
    return nullptr;
  const bool isOwn = findFileOf(own->second).absolute().toString() == present->second.absolute().toString();
  return isOwn && !isInReach(findFileOf(stored->second).absolute().toString()) ? &stored->second : nullptr;
}

// False means that the robot has an info but neither a file nor a template. The node is then half
// filled, and the caller drops it.
bool RobotManager::writeRobot(const std::string& name, ConfigurationNode& node) const
{
  node.put("name", name);
  if (const auto own = mRobotsOfUser.find(getRobot(name)); own != mRobotsOfUser.end() && nameIn(own->second) != name)
    node.put(NAME_IN_OTHERS, nameIn(own->second));
  const auto info = mRobotInfos.find(name);
  const ConfigurationNode* const outOfReach = findRobotOutOfReach(name);
  // get() without a default finds its value here, as findRobotOutOfReach() returns no node whose
  // "configuration" is empty.
  if (outOfReach)
    node.put("configuration", outOfReach->get<std::string>("configuration"));
  else if (const aux::Path* file = findFileBesidesTemplate(name))
    node.put("configuration", file->toString(true));
  else if (info != mRobotInfos.end() && info->second.templateName.empty())
    return false;
  else if (info != mRobotInfos.end())
    writeTemplate(name, info->second, node);
  if (const auto isConnecting = outOfReach ? outOfReach->get_optional<bool>("automatic connect") : boost::none)
    node.put("automatic connect", *isConnecting);
  else if (info != mRobotInfos.end() && !outOfReach)
    node.put("automatic connect", info->second.automaticallyConnect);
  if (const ConfigurationNode changes = getRobot(name)->listChangedParameters(); !changes.empty())
    node.push_back({CHANGED_PARAMETERS, changes});
  writeKinematicChainConfigurations(name, node);
  return true;
}

void RobotManager::writeKinematicChainConfigurations(const std::string& name, ConfigurationNode& node) const
{
  // Static, so that the references and conditional expressions below can name it without copying a
  // tree.
  static const ConfigurationNode NOTHING;
  const auto stored = mStoredRobots.find(name);
  const ConfigurationNode& file = stored == mStoredRobots.end() ? NOTHING : stored->second;
  std::set<std::string> present{CHANGED_PARAMETERS};
  const auto own = mRobotsOfUser.find(getRobot(name));
  const auto ownChains = kinematicChainsOf(*getRobot(name), own == mRobotsOfUser.end() ? NOTHING : own->second);
  // Gives for each chain its entry in the user's own file, against which deleted postures are
  // determined. For robots that are not the user's, these entries are empty.
  std::map ownEntries(ownChains.begin(), ownChains.end());
  for (const auto& [chain, entry] : kinematicChainsOf(*getRobot(name), file))
  {
    ConfigurationNode chainNode;
    ConfigurationNode& postures = chainNode.put_child(POSTURES, {});
    chain->writeInitialConfigurations(postures);
    keepAnglesOfMissingJoints(aux::partOf(entry, POSTURES), postures);
    const std::string current = chain->getCurrentInitialConfigurationName();
    // The current posture may have been deleted. Its name is then left out, so that reading does
    // not choose one that is gone.
    if (chain->hasInitialConfiguration(current))
      chainNode.put("current initial configuration", current);
    writeDeletedPostures(*chain, ownEntries[chain], chainNode);
    // push_back() keeps chains of one name apart, where put_child() would overwrite the first with
    // the second.
    node.push_back({chain->getName(), chainNode});
    // Both names count. If "arm" is now called "left", its postures are written under "left", and
    // the old entry "arm" must not be copied below as that of a missing chain.
    present.insert({chain->getName(), originalNameOf(*chain, *getRobot(name))});
  }
  for (const auto& entry : file) // Chains that could not be built here keep theirs.
    if (!entry.second.empty() && present.count(entry.first) == 0)
      node.push_back(entry);
}
}
