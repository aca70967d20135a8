#pragma once

#include "auxiliaries/Parameter.h"
#include "auxiliaries/ParameterLockSet.h"

#include <boost/noncopyable.hpp>
#include <boost/smart_ptr/enable_shared_from_this.hpp>
#include <boost/smart_ptr/weak_ptr.hpp>
#include <initializer_list>
#include <list>
#include <map>
#include <utility>
#include <vector>

namespace lirka::aux
{
class Path;

/// Base of every object with settings: it owns named parameters and named configurable children,
/// and turns itself into a configuration tree and back.
///
/// Hold it by a shared pointer and call postConstructor() once afterwards. Paths to parameters and objects below it
/// join names with "."; "kernels[1]" is an object in a list parameter.
class Configurable : public boost::noncopyable, public boost::enable_shared_from_this<Configurable>
{
public:
  using Parameters = std::list<ParameterPtr>;
  using Children = std::map<std::string, ConfigurablePtr>;

  Configurable();
  virtual ~Configurable();

  /// Gives the children this object as their parent. Overriding classes call the base as well.
  virtual void postConstructor();
  /// Stores what the tree holds and defaults for the rest, silently; then announces every parameter.
  virtual void readConfiguration(const ConfigurationNode& node);
  virtual void readConfigurationXML(const ConfigurationNode& node);
  virtual void readJson(const Path& path);
  /// Writing clears the changed flags of everything below this object.
  virtual void writeConfiguration(ConfigurationNode& node) const;
  /// While one lives, writing in its thread saves nothing, and the changed flags stay. What is read gives back the
  /// values that files would hold, which is no change for users to save.
  struct CopyingScope : boost::noncopyable
  {
    CopyingScope();
    ~CopyingScope();
    static bool exists();
  };
  virtual void writeConfigurationXML(ConfigurationNode& node, bool exportAll) const;
  /// The file on disk stays as it was unless the whole tree has been written.
  virtual void writeJson(const Path& path) const;
  /// Both objects must be of exactly the same class.
  virtual void copyFrom(ConstConfigurablePtr other);
  virtual void copyTo(ConfigurablePtr other) const;

  void readOldConfig(const std::string& filename);
  void writeOldConfig(const std::string& filename);
  void writeCsv(const std::string& filename, char separator) const;

  /// In the order of their registration.
  const Parameters& getParameters() const { return mParameterList; }
  Parameters& getParameters() { return mParameterList; }
  /// Throws UnknownNameException when there is none.
  ConstParameterPtr getParameter(const std::string& path) const;
  ParameterPtr getParameter(const std::string& path);
  /// Null when the parameter is of another class.
  template<class P> boost::intrusive_ptr<P> getParameterAs(const std::string& path)
  {
    return boost::dynamic_pointer_cast<P>(getParameter(path));
  }
  /// The same path by the present names of parameters that files may still call by former ones.
  std::string renewPath(const std::string& path) const;
  std::string findParameterPath(ParameterPtr parameter) const;
  std::vector<std::string> listAllParameters() const;
  std::string getUniqueParameterName(const std::string& base) const;

  const Children& configurableChildren() const { return mChildren; }
  ConstConfigurablePtr getConfigurableChild(const std::string& path) const;
  ConfigurablePtr getConfigurableChild(const std::string& path);
  void addConfigurableChild(const std::string& name, ConfigurablePtr child);
  void removeConfigurableChild(const std::string& name);

  size_t countAdvanced() const;
  bool isAdvanced() const { return mIsAdvanced; }
  void markAdvanced(bool advanced) { mIsAdvanced = advanced; }
  bool isConfigured() const { return mIsConfigured; }
  /// Whether shared_from_this() may be used.
  bool hasShared() const { return mHasShared; }
  boost::weak_ptr<Configurable> getParent() const { return mParent; }
  void setParent(boost::weak_ptr<Configurable> parent) { mParent = parent; }
  void resetChangedStates(bool newValue) const;

  /// Lock the parameters of this object and of everything below it.
  void lockParameters(LOCK_TYPE type) const;
  void unlockParameters(LOCK_TYPE type) const;
  /// For objects that run by themselves: whoever locks an object above this one leaves the parameters from here on
  /// unlocked, and threads of both never wait for each other.
  void lockApart();

  Connection connectToParameterAddedSignal(const Callback<ParameterPtr>& slot) const
  {
    return mParameterAddedSignal.connect(slot);
  }
  Connection connectToParameterRemovedSignal(const Callback<ParameterPtr>& slot) const
  {
    return mParameterRemovedSignal.connect(slot);
  }
  Connection connectToTreeChangedSignal(const Callback<>& slot) { return mTreeChangedSignal.connect(slot); }

protected:
  virtual void configurationLoaded();
  /// Names the parameters whose values decide how much memory the object takes. Reading forces these into their limits;
  /// all others stay as stored.
  static void declareSizing(std::initializer_list<ParameterPtr> parameters);

  /// The names of the parameters and children that take part in the XML representation.
  std::vector<std::string> mXMLExportNames;

private:
  friend class Parameter;
  friend void collectParameterLocks(const Configurable& configurable, ParameterLockSet& locks);

  // Called by parameters
  void registerParameter(Parameter* parameter);
  void unregisterParameter(Parameter* parameter);
  void parameterNameChanged(const std::string& oldName, const std::string& newName);
  void addDeprecatedName(ParameterPtr parameter, const std::string& name);
  void updateLockSet();

  void checkParameterName(const std::string& name) const; // with mLock held
  ParameterPtr findParameter(const std::string& name) const;
  ConfigurablePtr findChild(const std::string& name) const;
  // Walks go over copies: what they call may add and remove parameters and children.
  std::vector<ParameterPtr> copyOfParameters() const;
  std::vector<std::pair<std::string, ConfigurablePtr>> copyOfChildren() const;
  std::string renewName(const std::string& name) const;
  const ConfigurationNode* findEntryUnderOldName(const std::string& name, const ConfigurationNode& node) const;
  void readParameter(Parameter& parameter, const ConfigurationNode& node, const std::string& key);
  void readChildren(const ConfigurationNode& node, void (Configurable::*read)(const ConfigurationNode&),
                    const boost::function<bool(const std::string&)>& isKeyOfParameter);
  ConstConfigurablePtr findDirectChild(const std::string& component) const;
  void appendLocks(ParameterLockSet& locks) const;
  ParameterLockSetPtr getLockSet() const;

  mutable LazySignal<void(ParameterPtr)> mParameterAddedSignal;
  mutable LazySignal<void(ParameterPtr)> mParameterRemovedSignal;
  LazySignal<void()> mTreeChangedSignal;
  Parameters mParameterList;
  std::map<std::string, Parameters::iterator> mParameterAssociations;
  Children mChildren;
  boost::weak_ptr<Configurable> mParent;
  bool mIsAdvanced = false;
  std::atomic<bool> mIsConfigured{true};
  std::atomic<bool> mIsLockedApart{false};
  bool mHasShared = false;
  std::map<std::string, std::vector<std::string>> mDeprecatedNames;
  mutable QReadWriteLock mLock; // guards the lists and maps above; never held while a signal is emitted

  // Built when it is first needed after a change. Exchanged as a whole, so that locking takes no other lock.
  mutable ParameterLockSetPtr mLockSet;
  mutable ParameterLockSet::Owner mLockSetOwner;
};

/// Adds the locks of all parameters below an object; for parameters that hold objects.
void collectParameterLocks(const Configurable& configurable, ParameterLockSet& locks);
}
