#pragma once

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MapParameter.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "processing/Connectable.h"
#include "processing/DataPath.h"
#include "processing/Triggerable.h"

#include <QThread>
#include <boost/property_tree/ptree.hpp>
#include <list>
#include <mutex>

namespace lirka::aux
{
class ParameterLink;
}

namespace lirka::proc
{
class ConsistencyIssue;
class TriggerStepper;

/// The architecture container: elements by name, the connections between them, and groups inside groups. The group
/// without a parent is the root, the architecture itself. Hold a group by a shared pointer before anything is added.
///
/// A group is wired from outside like a step, through connectors: an input connector is an input slot of the group and,
/// inside, a GroupSource of the same name; an output connector is an output slot and a GroupSink.
///
/// The structure is changed by one thread, the one that edits or reads the architecture. State changes of elements,
/// starts, stops and scripts come from any thread. The sources are split by theme: Group.cpp (elements), and
/// GroupConnections, GroupConnectors, GroupRemoval, GroupQueries, GroupTriggers, GroupAttachments, GroupFiles.
class Group : public QThread, public Connectable, public Triggerable
{
  Q_OBJECT

public:
  using ElementMap = std::map<std::string, ElementPtr>;
  using DataConnections = std::vector<DataConnectionPtr>;

  using Errors = std::vector<std::string>;

  enum ConnectionChange
  {
    CONNECTION_ADDED = 0,
    CONNECTION_REMOVED = 1
  };

  /// One parameter link with the elements that own its ends; without an element, the parameter is the group's own.
  struct ParameterLinkInfo
  {
    boost::shared_ptr<aux::ParameterLink> link;
    ElementPtr sourceElement;
    ElementPtr targetElement;
    GroupWeakPtr group;

    /// "(not set)" for what is missing.
    std::string getSourceElementPath() const;
    std::string getTargetElementPath() const;
    std::string getSourceParameterPath() const;
    std::string getTargetParameterPath() const;
  };

  Group();
  ~Group() override;

  // Elements
  void add(ElementPtr element);
  void add(ElementPtr element, const std::string& name);
  /// Moves elements from one group into this one and keeps their data connections.
  void add(std::list<ElementPtr> elements);
  void create(const std::string& classId, const std::string& name);
  std::string duplicate(const std::string& name, const std::string& newName);
  /// Destructing suppresses that triggerables which lost their trigger are given another.
  void remove(ElementPtr element, bool destructing = false);
  void removeAll(bool destructing);
  void updateObjectName(ElementPtr element);

  // Finding elements. A path that names nothing throws aux::InvalidNameException.
  ElementPtr getElement(const GroupPath& path);
  ConstElementPtr getElement(const GroupPath& path) const;
  /// Null when the element is of another class.
  template<class T> boost::shared_ptr<T> getElementAs(const GroupPath& path)
  {
    return boost::dynamic_pointer_cast<T>(getElement(path));
  }
  template<class T> boost::shared_ptr<const T> getElementAs(const GroupPath& path) const
  {
    return boost::dynamic_pointer_cast<const T>(getElement(path));
  }
  const ElementMap& getElements() const { return mElements; }
  /// The direct elements of one class, by name.
  template<class T> std::vector<boost::shared_ptr<T>> findAll() const
  {
    // Edits ask for these often, also in groups of thousands of steps.
    constexpr bool areFew = std::is_base_of_v<Group, T> || std::is_base_of_v<Trigger, T>;
    std::vector<boost::shared_ptr<T>> found;
    for (const auto& element : areFew ? copyOfGroupsAndTriggers() : copyOfElements())
      if (const auto match = boost::dynamic_pointer_cast<T>(element))
        found.push_back(match);
    return found;
  }
  bool contains(const std::string& name) const;
  bool contains(ConstElementPtr element) const;
  std::string findPath(const Element* element) const;
  std::string findPath(ConstElementPtr element) const { return findPath(element.get()); }
  std::list<ConstElementPtr> findElementsAcrossGroupsContainsString(const std::string& text) const;
  std::list<ConstElementPtr> findElementsAcrossGroupsFullName(const std::string& name) const;
  bool nameExists(const GroupPath& path) const;
  bool nameExistsInAnyGroup(const GroupPath& path) const;
  /// A name that no group of the architecture uses yet, made from the name of a class, whose words are separated.
  std::string getUniqueIdentifier(const std::string& identifier) const;
  /// The same for a name that users gave, which stays as they wrote it.
  std::string getFreeName(const std::string& name) const;
  bool isRoot() const { return !getGroup(); }
  /// The outermost group around this one, or itself. Null for none.
  static GroupPtr rootOf(GroupPtr group);
  std::vector<GroupPath> listElementPaths(const boost::function<bool(ConstElementPtr)>& filter,
                                          const GroupPath& base) const;
  std::vector<GroupPath> listAllElementPaths(const GroupPath& base) const;
  std::vector<std::string> listInvalidSteps() const;
  void listSubgroups(std::set<ConstGroupPtr>& groups) const;
  void listSubgroups(std::set<GroupPtr>& groups);
  void collectSubgroups(std::set<ConstGroupPtr>& groups, bool recursive) const;
  std::set<std::string> listRequiredPlugins() const;
  static std::set<std::string> getRequiredPlugins(const std::string& fileName);
  std::vector<boost::shared_ptr<ConsistencyIssue>> checkConsistency() const;

  // Data connections. Names are "<element>.<slot>".
  void connectSlots(OwnedDataPtr source, ExternalDataPtr target);
  void connectSlots(const std::string& source, const std::string& target);
  static void connectAcrossGroups(OwnedDataPtr source, ExternalDataPtr target);
  void disconnectSlots(ConstOwnedDataPtr source, ConstExternalDataPtr target);
  void disconnectSlots(std::list<DataConnectionPtr> connections);
  void disconnectSlots(const std::string& source, const std::string& target);
  /// Removes all ways between the slots but those by connections that are to be kept.
  static bool disconnectAcrossGroups(OwnedDataPtr source, ExternalDataPtr target,
                                     const std::function<bool(const DataConnection&)>& isKept = {});
  void disconnectSlot(unsigned int role, ConnectablePtr connectable, const std::string& name);
  void disconnectInputSlot(ConnectablePtr connectable, const std::string& name);
  void disconnectOutputSlot(ConnectablePtr connectable, const std::string& name);
  const DataConnections& getDataConnections() const { return mDataConnections; }
  void getDataConnections(ConstConnectablePtr connectable, const std::string& name, DataConnections& connections) const;
  void getDataConnectionsFrom(ConstConnectablePtr connectable, const std::string& name,
                              DataConnections& connections) const;
  void getDataConnectionsTo(ConstConnectablePtr connectable, const std::string& name,
                            DataConnections& connections) const;
  bool isConnected(const std::string& source, const std::string& target) const;
  /// Between two slots, each given as "element.slot". Null when there is none.
  DataConnectionPtr findDataConnection(const std::string& source, const std::string& target) const;
  /// Puts a connection at another place in the list, and its data at the same place among those that its input
  /// collects. Nothing is cut, so whoever undoes a change leaves the same file without stopping anybody.
  void moveConnection(DataConnectionPtr connection, size_t place);

  // Trigger connections
  void connectTrigger(TriggerPtr trigger, TriggerablePtr triggerable);
  void disconnectTrigger(TriggerPtr trigger, TriggerablePtr triggerable);
  bool isConnected(ConstTriggerPtr trigger, ConstTriggerablePtr triggerable) const;

  // Connectors
  void addConnector(const std::string& name, bool isInput);
  void removeConnector(const std::string& name, bool isInput);
  void renameConnector(const std::string& oldName, const std::string& newName, bool isInput);
  bool canRenameConnector(const std::string& oldName, const std::string& newName, bool isInput,
                          std::string& error) const;
  /// By name: whether it is an input connector.
  const std::map<std::string, bool>& getConnectorMap() const;
  bool hasConnector(const std::string& name) const;
  std::string getNewConnectorName(bool isInput) const;
  /// An unused connector of the role, or an empty text.
  std::string getFreeConnector(unsigned int role);
  void pruneUnusedConnectors();

  // Running
  void startTriggers(bool wait);
  void stopTriggers(bool wait);
  /// Stops all triggers. What it returns lets those run on that ran before.
  std::function<void()> pause();
  void stepTriggers();
  void stepTriggers(unit::Time step);
  bool isAnyTriggerRunning() const;
  bool isTriggerStepperRunning() const;
  std::vector<LoopedTriggerPtr> listLoopedTriggers(bool recursive) const;
  void waitForProcessing();
  /// Resets all elements; triggers that run are stopped meanwhile.
  void reset() override;
  /// Resets the clock, too, as for another run.
  void restart();
  void onTrigger(ArgumentsPtr arguments, TriggerPtr trigger) override;
  void updateTriggerChains(std::set<Trigger*>& visited) override;
  bool holdTriggerChainUpdates() const { return mHoldTriggerChainUpdates; }
  void setHoldTriggerChainUpdates(bool hold) { mHoldTriggerChainUpdates = hold; }
  /// Both count nested groups too.
  unsigned int getTriggerablesInErrorStateCount() const;
  unsigned int getTriggerablesInWarningStateCount() const;
  void setIsLooped(bool isLooped);

  // The pace of the architecture. The setters apply the value to the whole process; reading a file does not.
  /// Applies all of them, for an architecture that has just been read.
  void applyPace();
  unsigned int getLoopMode() const;
  void setLoopMode(unsigned int mode);
  double getTimeFactor() const;
  void setTimeFactor(double factor);
  unit::Time getSimulationTimeStep() const;
  void setSimulationTimeStep(unit::Time step);
  unit::Time getDefaultCPUStep() const;
  void setDefaultCPUStep(unit::Time step);
  unit::Time getMinimumComputationTime() const;
  void setMinimumComputationTime(unit::Time time);
  void applyTimeFactor();
  void applyLoopMode();
  void applySimulationTimeStep();
  void applyDefaultCPUStep();
  void applyMinimumComputationTime();

  // Reading and writing. A read goes on past every bad entry; all failures come in one ArchitectureLoadingException.
  void readConfiguration(const aux::ConfigurationNode& node) override;
  void readConfigurationXML(const aux::ConfigurationNode& node) override;
  void writeConfiguration(aux::ConfigurationNode& node) const override;
  void writeConfigurationXML(aux::ConfigurationNode& node) const override;
  void readData(const aux::ConfigurationNode& node) override;
  void writeData(aux::ConfigurationNode& node) const override;
  /// For whoever has opened an architecture and then its stored data: all begin with what is there now.
  void beginAfterReading();
  aux::ConfigurationNode& getLastReadConfiguration() { return mLastReadConfiguration; }
  /// A linked group takes its content from a group in another file.
  bool isLinked() const;
  /// Whether a link, perhaps of a group around it, says what the group holds: changes of that would not be saved.
  bool isDefinedElsewhere() const;
  const aux::Path& getLinkedFile() const { return mLinkedFile; }
  /// Its name in an architecture file of the folder that the present one has by now.
  aux::Path getLinkedFileToWrite() const;
  const std::string& getLinkedGroupName() const { return mLinkedGroupName; }
  const std::string& getLinkedTemplateName() const { return mLinkedTemplateName; }
  /// The values that the other file gives the group's custom parameters. Those that differ have been set here.
  aux::ConfigurationNode getLinkedDefaults() const;
  void setLinkedDefaults(const aux::ConfigurationNode& defaults) { mLinkedDefaults = defaults; }
  /// What users have set for parameters that the other file does not have now. It may rename them again.
  aux::ConfigurationNode getUnclaimedValues() const;
  void setUnclaimedValues(const aux::ConfigurationNode& values) { mUnclaimedValues = values; }
  /// How much could not be read in the files of linked groups, nested ones too. Saving loses none of it.
  size_t countDefinitionErrors() const;
  void readLinkedGroup(const std::string& groupName, const aux::Path& path);
  void readLinkedTemplate(const std::string& templateName);
  ElementPtr createLinkedGroup(const std::string& groupName, const std::string& fileName);
  ElementPtr createLinkedTemplate(const std::string& groupName, const std::string& fileName,
                                  const std::string& templateName);
  ElementPtr importGroupFromFile(const std::string& groupName, const aux::Path& path);
  ElementPtr importStepFromFile(const std::string& stepName, const std::string& fileName);

  // Parameter links, custom parameters and scripts
  void addParameterLink(ElementPtr source, ElementPtr target, boost::shared_ptr<aux::ParameterLink> link);
  void removeParameterLink(boost::shared_ptr<aux::ParameterLink> link);
  const std::list<ParameterLinkInfo>& getParameterLinks() const { return mParameterLinks; }
  std::list<ParameterLinkInfo>& getParameterLinks() { return mParameterLinks; }
  /// Before the one that is at this place by now
  aux::ParameterPtr addCustomParameter(const std::string& kind, const std::string& name, size_t place = -1);
  void removeCustomParameter(const std::string& name);
  std::vector<aux::ParameterPtr> getCustomParameters() const;
  void addScript(CppScriptPtr script);
  void createScript(const std::string& classId);
  void removeScript(const std::string& name);
  /// Others may bear the same name.
  void removeScript(const CppScriptPtr& script);
  bool checkScriptNameExists(const std::string& name) const;
  std::set<CppScriptPtr> getScripts() const;
  CppScriptPtr getScript(const std::string& name) const;
  std::vector<CppScriptPtr> getOrderedScripts() const;

  /// Tells the group that follows a triggerable, if any, of its new state, on whatever thread that changed.
  static void announceState(const Triggerable& triggerable);

  // Changes of the model, announced on the changing thread
  using Connection = aux::Connection;
  template<class... Arguments> using Callback = aux::Callback<Arguments...>;
  Connection connectToSlotChangedSignal(const Callback<>& slot) const { return mSlotChangedSignal.connect(slot); }
  Connection connectToTriggerConnectionChangedSignal(const Callback<TriggerPtr, TriggerablePtr, bool>& slot) const
  {
    return mTriggerConnectionChangedSignal.connect(slot);
  }
  Connection
  connectToDataConnectionChangedSignal(const Callback<ConstDataSlotPtr, ConstDataSlotPtr, ConnectionChange>& slot) const
  {
    return mDataConnectionChangedSignal.connect(slot);
  }
  Connection connectToNewElementAddedSignal(const Callback<ElementPtr>& slot) const
  {
    return mNewElementAddedSignal.connect(slot);
  }
  Connection connectToElementRemovedSignal(const Callback<ConstElementPtr>& slot) const
  {
    return mElementRemovedSignal.connect(slot);
  }
  Connection connectToCustomParameterAddedSignal(const Callback<aux::ParameterPtr>& slot) const
  {
    return mCustomParameterAddedSignal.connect(slot);
  }
  Connection connectToCustomParameterRemovedSignal(const Callback<aux::ParameterPtr>& slot) const
  {
    return mCustomParameterRemovedSignal.connect(slot);
  }
  Connection connectToParameterLinkAddedSignal(const Callback<const ParameterLinkInfo&>& slot) const
  {
    return mParameterLinkAddedSignal.connect(slot);
  }
  Connection connectToParameterLinkRemovedSignal(const Callback<boost::shared_ptr<aux::ParameterLink>>& slot) const
  {
    return mParameterLinkRemovedSignal.connect(slot);
  }
  Connection connectToLinkedChangedSignal(const Callback<bool>& slot) const
  {
    return mLinkedChangedSignal.connect(slot);
  }
  Connection connectToLastReadConfigurationChangedSignal(const Callback<>& slot) const
  {
    return mLastReadConfigurationChangedSignal.connect(slot);
  }
  Connection connectToScriptAddedSignal(const Callback<const std::string&>& slot) const
  {
    return mScriptAddedSignal.connect(slot);
  }
  Connection connectToScriptRemovedSignal(const Callback<const std::string&>& slot) const
  {
    return mScriptRemovedSignal.connect(slot);
  }

Q_SIGNALS:
  void setSimulationControlsEnabled(const bool& enabled);
  void stepNameChanged(const std::string& oldName, const std::string& newName);
  void triggerStarted();
  void allTriggersStopped();
  void triggerableStateCountsChanged();
  void loopedChanged();

private Q_SLOTS:
  void onNameChanged();
  void onLoopedChanged();
  void triggerStopped();

private:
  friend class DataRoute;
  friend class SelectionMove;
  friend class TriggeringOrderBuilder;

  using TriggerLink = std::pair<TriggerWeakPtr, TriggerableWeakPtr>;
  using Recordings = std::vector<Recording>;

  // Adding
  /// Adds an element whose data connections stay as they are.
  void take(const ElementPtr& element);
  void takeFromOldGroup(const ElementPtr& element);
  /// Gives parameter links whose elements have left to the nearest group that holds them, where they can be stored, and
  /// those whose elements have come together in another group to that one, so that its copies have them, too.
  void passOnParameterLinks(const GroupPtr& receiver);
  void adopt(const TriggerablePtr& triggerable);
  void followSignalsOf(const ElementPtr& element);
  /// The looped trigger that drives the looped elements of a root group.
  LoopedTriggerPtr getDefaultThread();
  void dropUnmovable(std::list<ElementPtr>& elements) const;
  void warnOfMove(const std::string& message) const;
  /// Whether the group is the element or lies somewhere in it.
  bool isInside(const Element& element) const;
  /// Stops all recordings at and below an element whose path changes; they are known by the former path.
  static Recordings takeRecordings(const ElementPtr& element, const std::string& path);
  static Recordings takeOwnRecordings(Connectable& connectable, const std::string& path);
  static void resumeRecordings(const Recordings& recordings);
  /// With a number below which all names are known to be taken, the search begins there and leaves the new one.
  static std::string findNewIdentifier(const std::string& basis,
                                       const boost::function<bool(const std::string&)>& isTaken,
                                       unsigned int* number = nullptr);
  bool nameExistsHereOrBelow(const GroupPath& path) const;
  /// Called when a name in this group may be free again.
  void forgetTakenNumbers();
  std::vector<ElementPtr> copyOfElements() const;
  std::vector<ElementPtr> copyOfGroupsAndTriggers() const;
  ElementPtr findDirectElement(const std::string& name) const;
  static bool isErrorState(State state);
  std::list<ConstElementPtr> findElementsAcrossGroups(const boost::function<bool(ConstElementPtr)>& matches) const;

  // Removing
  void cutAllConnections();
  void disconnectDataOf(const ElementPtr& element);
  /// Removes an element whose data connections stay as they are.
  void release(const ElementPtr& element, bool destructing);
  /// Cuts this group's trigger connections of an element and of all inside it.
  void dropTriggerConnectionsOf(const ElementPtr& element);
  static std::vector<TriggerLink> triggerLinksOf(const ElementPtr& element);
  void forget(const ElementPtr& element);

  // Connections. These change one, or the list of them, and let nobody compute with other data yet.
  void link(const OwnedDataPtr& source, const ExternalDataPtr& target);
  void unlink(const DataConnectionPtr& connection);
  /// Cuts a connection that is no longer listed.
  void cut(const DataConnectionPtr& connection);
  /// Brings the connections to an input, and the data there, into another order. Returns whether the latter has
  /// changed.
  bool arrange(const ExternalDataPtr& input, const DataConnections& connections);
  /// Enters a connection, with the trigger connection that goes with it.
  void list(const DataConnectionPtr& connection);
  /// Throws for a connection that belongs to another group.
  void unlist(const DataConnectionPtr& connection);
  /// Returns them in the order of the list.
  DataConnections unlistAll(const std::set<DataConnectionPtr>& connections);
  void announce(const DataConnectionPtr& connection, ConnectionChange change) const;
  /// Lets what an input feeds compute with the data that is there now, also behind the connectors of groups.
  static void computeAnew(const ExternalDataPtr& input);
  /// Cuts a connection that has left the group's list.
  static void dropDataConnection(const DataConnectionPtr& connection);
  /// Tells all who fire what sends through an output that it leads elsewhere now.
  static void followDataConnections(const DataSlotPtr& output);
  /// Whose computations an output follows: its owner's or, for that of a group, the sink's inside. May be null.
  static TriggerablePtr findSender(const DataSlotPtr& output);
  bool areConnected(const Connectable* source, const Connectable* target) const;
  void findSlots(const std::string& source, const std::string& target, OwnedDataPtr& output, ExternalDataPtr& input);
  /// Where data enters a connector that nobody uses yet.
  ExternalDataPtr getOrAddConnector(unsigned int role);
  void disconnectTriggerInternal(TriggerPtr trigger, TriggerablePtr triggerable);
  /// Returns false when there is no such connection.
  bool dropTriggerConnection(const TriggerPtr& trigger, const TriggerablePtr& triggerable);
  void revalidateInputSlot(const std::string& name) override;
  void outputConnectionRemoved(DataSlotPtr slot) override;
  void onParentGroupChanged();

  // Connectors
  void addConnectorInternal(const std::string& name, bool isInput);
  bool isConnectorUsed(const std::string& name, bool isInput);
  bool isNameFree(const std::string& name, std::string& error) const;
  void removeAllConnectors();

  // Running
  /// In nested groups too, but not the groups themselves.
  void visitElements(const std::function<void(const ElementPtr&)>& visit);
  /// While nothing runs.
  void resetElements();
  /// Lets all that begin with their inputs compute once. Each is prepared right before.
  void letFollowersBegin(const std::function<void(const TriggerablePtr&)>& prepare);
  /// Those of the element and of all inside it.
  static std::vector<LoopedTriggerPtr> listRunningTriggers(Element& element);
  /// All elements, too.
  std::vector<TriggerablePtr> copyOfFollowers() const override;
  /// Only roots in simulated time do: a stepper inside them would advance the time of all once more.
  bool usesTriggerStepper() const;
  /// Does something while nothing runs.
  void pauseFor(const boost::function<void()>& change);
  static bool computesBefore(const TriggerablePtr& first, const TriggerablePtr& second);
  void insertLoopedTriggerable(const TriggerablePtr& triggerable);
  /// Call this when its name has changed.
  void moveLoopedTriggerable(const TriggerablePtr& triggerable);
  void registerLoopedTriggerable(TriggerablePtr triggerable);
  void unregisterLoopedTriggerable(TriggerablePtr triggerable);
  std::vector<TriggerablePtr> copyOfLoopedTriggerables() const;
  void triggerableStateChanged(const Triggerable& triggerable);
  /// Waits for other threads that are still telling some group of a state.
  static void awaitAnnouncedStates();
  void uncountTriggerableState(const Triggerable& triggerable);
  bool holds(const Element& element) const;

public:
  /// For the file formats: with the list of failures that nested groups share, and without settling.
  void readConfiguration(const aux::ConfigurationNode& node, Errors& errors);
  void readConfigurationXML(const aux::ConfigurationNode& node, Errors& errors);
  void processConnectors();

private:
  /// Frames a read: no triggering order follows single connections, and everything settles once at the end.
  void readWhole(const boost::function<void(Errors&)>& read);
  void settle(Errors& errors);
  void readData(const std::string& name, const aux::ConfigurationNode& data, Errors& errors);
  void keepLastRead(const aux::ConfigurationNode& node);
  void readLinkedContent(const aux::Path& file);
  void readDefinition(const aux::ConfigurationNode& node, const aux::Path& file);
  /// Lets the paths in values that were read beside the link start at the architecture's present folder.
  aux::ConfigurationNode seenFromHere(const aux::ConfigurationNode& values) const;

  mutable aux::LazySignal<void()> mSlotChangedSignal;
  mutable aux::LazySignal<void(TriggerPtr, TriggerablePtr, bool)> mTriggerConnectionChangedSignal;
  mutable aux::LazySignal<void(ConstDataSlotPtr, ConstDataSlotPtr, ConnectionChange)> mDataConnectionChangedSignal;
  mutable aux::LazySignal<void(ElementPtr)> mNewElementAddedSignal;
  mutable aux::LazySignal<void(ConstElementPtr)> mElementRemovedSignal;
  mutable aux::LazySignal<void(aux::ParameterPtr)> mCustomParameterAddedSignal;
  mutable aux::LazySignal<void(aux::ParameterPtr)> mCustomParameterRemovedSignal;
  mutable aux::LazySignal<void(const ParameterLinkInfo&)> mParameterLinkAddedSignal;
  mutable aux::LazySignal<void(boost::shared_ptr<aux::ParameterLink>)> mParameterLinkRemovedSignal;
  mutable aux::LazySignal<void(bool)> mLinkedChangedSignal;
  mutable aux::LazySignal<void()> mLastReadConfigurationChangedSignal;
  mutable aux::LazySignal<void(const std::string&)> mScriptAddedSignal;
  mutable aux::LazySignal<void(const std::string&)> mScriptRemovedSignal;

  ElementMap mElements;
  ElementMap mGroupsAndTriggers;        // all elements but the steps
  std::vector<const Group*> mSubgroups; // among the elements
  /// By the basis of names: all with lower numbers are taken in this architecture. Asking all groups for each of them
  /// would make the thousandth connector slow.
  mutable std::map<std::string, unsigned int> mTakenNumbers;
  mutable QReadWriteLock mElementsLock; // starts, stops and resets read the maps on other threads
  DataConnections mDataConnections;
  std::set<std::string> mPerhapsFreeConnectors; // all free ones, and others that have been used since
  std::multimap<TriggerLink, TriggerConnectionPtr> mTriggerConnections;
  aux::ConfigurationNode mLastReadConfiguration;
  std::list<ParameterLinkInfo> mParameterLinks;
  LoopedTriggerWeakPtr mFormerTrigger; // from before the group lost its last looped element
  std::vector<TriggerablePtr> mLoopedTriggerables;
  mutable QReadWriteLock mLoopedTriggerablesLock;
  std::vector<aux::ParameterPtr> mCustomParameters;
  aux::Path mLinkedFile;
  aux::Path mFoundLinkedFile; // where that was, seen from the folder below
  QString mFolderOfLink;
  std::string mLinkedGroupName;
  std::string mLinkedTemplateName;
  aux::ConfigurationNode mLinkedDefaults;
  size_t mDefinitionErrorCount = 0;
  aux::ConfigurationNode mUnclaimedValues;
  std::atomic<bool> mHoldTriggerChainUpdates{false};
  boost::shared_ptr<TriggerStepper> mTriggerStepper;
  std::set<CppScriptPtr> mScripts;
  mutable QReadWriteLock mScriptsLock;
  std::map<const Triggerable*, State> mCountedStates;
  unsigned int mWarningCount = 0;
  unsigned int mErrorCount = 0;
  mutable std::mutex mCountsMutex; // guards the counted states and both counts

  boost::intrusive_ptr<aux::MapParameter<bool>> mConnectors;
  boost::intrusive_ptr<aux::BoolParameter> mIsLoopedParameter;
  boost::intrusive_ptr<aux::DoubleParameter> mTimeFactor;
  boost::intrusive_ptr<aux::EnumParameter> mLoopMode;
  boost::intrusive_ptr<aux::TimeParameter> mSimulationTimeStep;
  boost::intrusive_ptr<aux::TimeParameter> mDefaultCPUStep;
  boost::intrusive_ptr<aux::TimeParameter> mMinimumComputationTime;
};
}

extern template class lirka::aux::LazySignal<void(lirka::proc::ElementPtr)>;
extern template class lirka::aux::LazySignal<void(lirka::proc::ConstElementPtr)>;
extern template class lirka::aux::LazySignal<void(lirka::proc::TriggerPtr, lirka::proc::TriggerablePtr, bool)>;
extern template class lirka::aux::LazySignal<void(lirka::proc::ConstDataSlotPtr, lirka::proc::ConstDataSlotPtr,
                                                  lirka::proc::Group::ConnectionChange)>;
extern template class lirka::aux::LazySignal<void(const lirka::proc::Group::ParameterLinkInfo&)>;
extern template class lirka::aux::LazySignal<void(boost::shared_ptr<lirka::aux::ParameterLink>)>;
