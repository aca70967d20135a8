#pragma once

#include "auxiliaries/LazySignal.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/Singleton.h"
#include "devices/pointers.h"

#include <boost/property_tree/ptree.hpp>
#include <set>

namespace lirka::aux
{
using ConfigurationNode = boost::property_tree::ptree;
}

namespace lirka::dev
{
/// All robots of the process by their names, reached through robotManager(). It belongs to the main thread.
///
/// The constructor reads the user's robots and with them builds components. None of these may ask for the manager while
/// it is constructed or configured.
class RobotManager
{
public:
  /// The configuration files from which one kind of robot can be built, by the names of the configurations.
  class Template
  {
  public:
    void addConfiguration(const std::string& name, const aux::Path& path);
    const aux::Path& getConfiguration(const std::string& name) const;
    bool hasConfiguration(const std::string& name) const { return mNamedPaths.count(name) > 0; }
    std::vector<std::string> getConfigurationNames() const;
    bool contains(const aux::Path& path) const;
    const std::string& getIconPath() const { return mIconPath; }
    void setIconPath(const std::string& path) { mIconPath = path; }

  private:
    std::map<std::string, aux::Path> mNamedPaths;
    std::string mIconPath;
  };

  RobotManager(const RobotManager&) = delete;
  virtual ~RobotManager();

  // Robots. A name must not contain a ".", which separates it from the slot in the paths of components.
  void addRobotName(const std::string& name);
  /// Stops the robot. There is always one left: a new one takes the place of the last.
  void removeRobot(const std::string& name);
  /// Leaves the user's own robots, which are there in every architecture, as they were before this one. All others go.
  void removeRobotsOfArchitecture();
  void renameRobot(const std::string& oldName, const std::string& newName);
  RobotPtr getRobot(const std::string& name) const;
  const std::string& getRobotName(const ConstRobotPtr& robot) const;
  /// Null for a robot that is not held here.
  const std::string* findRobotName(const ConstRobotPtr& robot) const;
  /// What the robot is called now that the architecture knew by this name. Deleted steps may come back with it.
  std::string getPresentRobotName(const std::string& name) const;
  std::vector<std::string> getRobotNames() const;
  std::string getNewRobotName() const;
  /// Whether nobody has said yet what the robot is.
  bool isBlank(const std::string& name) const;
  bool hasBlankRobot() const;
  /// Finds "<robot>.<slot>".
  ComponentSlotPtr findComponentSlot(const std::string& path) const;

  /// A file that is no JSON is reported in the log only; everything else that is wrong with it is thrown.
  void loadRobotConfiguration(const std::string& name, const aux::Path& path);
  void loadRobotTemplateConfiguration(const std::string& name, const std::string& configurationName);

  /// Leaves the robot without parts.
  void unloadRobotConfiguration(const std::string& name);

  // Templates
  void addRobotTemplate(const std::string& templateName, const Template& robotTemplate);
  const Template& getTemplate(const std::string& templateName) const;
  std::vector<std::string> getRobotTemplateNames() const;

  // What is known of a robot besides. The setters take any name.
  void setRobotTemplateName(const std::string& robotName, const std::string& templateName);
  const std::string& getRobotTemplateName(const std::string& name) const;
  void setRobotTemplateConfigurationName(const std::string& name, const std::string& value);
  const std::string& getRobotTemplateConfigurationName(const std::string& name) const;
  const std::string& getRobotTemplateConfiguration(const std::string& name) const;
  void setAutomaticallyConnect(const std::string& name, bool flag);
  bool isAutomaticallyConnecting(const std::string& name);
  /// A robot that cannot be reached is reported in the log and does not keep the others from connecting.
  void connectRobotsAutomatically();

  // Files. What could not be restored of a robot is written back as it was read.
  void readRobotConfigurations(aux::ConfigurationNode& robots);
  void writeRobotConfigurations(aux::ConfigurationNode& node) const;

  /// Lets those who use components find them anew.
  void emitConfigurationChanged();
  /// Warns once of each robot that steps name and nobody has, until robots are read or configurations change.
  void reportMissingRobot(const std::string& name);
  aux::Connection connectToConfigurationChangedSignal(const aux::Callback<>& slot) const
  {
    return mConfigurationChangedSignal.connect(slot);
  }
  aux::Connection
  connectToRobotNameChangedSignal(const aux::Callback<const std::string&, const std::string&>& slot) const
  {
    return mRobotNameChangedSignal.connect(slot);
  }
  aux::Connection connectToRobotNameAddedSignal(const aux::Callback<const std::string&>& slot)
  {
    return mRobotNameAddedSignal.connect(slot);
  }
  aux::Connection connectToRobotRemovedSignal(const aux::Callback<const std::string&>& slot)
  {
    return mRobotRemovedSignal.connect(slot);
  }
  aux::Connection connectToRobotConfigurationChangedSignal(const aux::Callback<const std::string&>& slot)
  {
    return mRobotConfigurationChangedSignal.connect(slot);
  }

private:
  friend class aux::Singleton<RobotManager>;

  static constexpr const char* NEW_ROBOT = "new robot"; // the beginning of names that no user has chosen

  struct RobotInfo
  {
    std::string templateName;
    std::string loadedTemplateConfigurationName;
    std::string loadedTemplateConfiguration;
    bool automaticallyConnect = false;
  };

  RobotManager();
  void addBuiltInTemplates();
  void checkRobotName(const std::string& name) const;
  bool doesRobotExist(const std::string& name) const { return mRobots.count(name) > 0; }
  RobotInfo& retrieveRobotInfo(const std::string& name) { return mRobotInfos[name]; }
  template<class Exception> const RobotInfo& getRobotInfo(const std::string& name, const std::string& missing) const;
  void connectRobot(const std::string& name) const;

  // RobotsFile.cpp
  void restore();
  void readRobot(const std::string& name, const aux::ConfigurationNode& node);
  aux::Path findFileOf(const aux::ConfigurationNode& node) const;
  /// Does nothing where there is no such robot, or another one has the new name.
  void renameRobotOfUser(const std::string& name, const std::string& newName);
  void returnRobotToUser(const std::string& name, const aux::ConfigurationNode& node);
  void replaceRobotOfUser(const std::string& name, const aux::ConfigurationNode& node);
  void restoreAutomaticConnection(const std::string& name, const aux::ConfigurationNode& node);
  void readRobotInfo(const std::string& name, const aux::ConfigurationNode& node);
  void restoreTemplateConfiguration(const std::string& name, const std::string& configurationName);
  /// For chains of the same names in the next file that is loaded.
  void keepPostures(const std::string& name);
  void readKinematicChainConfigurations(const std::string& name, const aux::ConfigurationNode& node) const;
  /// What the architecture's file holds of a robot for which the user's own of that name stands in; else null.
  const aux::ConfigurationNode* findRobotOutOfReach(const std::string& name) const;
  bool writeRobot(const std::string& name, aux::ConfigurationNode& node) const;
  /// Null for a robot that its template builds.
  const aux::Path* findFileBesidesTemplate(const std::string& name) const;
  void writeTemplate(const std::string& name, const RobotInfo& info, aux::ConfigurationNode& node) const;
  void writeKinematicChainConfigurations(const std::string& name, aux::ConfigurationNode& node) const;

  mutable aux::LazySignal<void(const std::string&, const std::string&)> mRobotNameChangedSignal;
  mutable aux::LazySignal<void()> mConfigurationChangedSignal;
  std::map<std::string, RobotPtr> mRobots;
  std::map<std::string, RobotWeakPtr> mFormerNames;
  std::map<ConstRobotPtr, aux::ConfigurationNode> mRobotsOfUser; // as they were read at first
  std::vector<aux::ConfigurationNode> mRemovedRobotsOfUser;      // from this architecture
  std::map<std::string, aux::Path> mLoadedConfigurationPaths;
  std::map<std::string, RobotInfo> mRobotInfos;                // also of names without a robot
  std::map<std::string, aux::ConfigurationNode> mStoredRobots; // as they were read
  aux::LazySignal<void(const std::string&)> mRobotNameAddedSignal;
  aux::LazySignal<void(const std::string&)> mRobotRemovedSignal;
  aux::LazySignal<void(const std::string&)> mRobotConfigurationChangedSignal;
  std::map<std::string, Template> mRobotTemplates;
  std::set<std::string> mReportedRobots;
};

inline boost::shared_ptr<RobotManager> robotManager() { return aux::Singleton<RobotManager>::getInstance(); }
}

extern template class lirka::aux::Singleton<lirka::dev::RobotManager>;
