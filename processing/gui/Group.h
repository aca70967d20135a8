#pragma once

#include "processing/Group.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/Scene.h"

#include <QPointer>

class QGraphicsTextItem;

namespace lirka::aux::gui
{
class Viewer;
}

namespace lirka::proc::sources
{
class GroupSource;
}

namespace lirka::proc::gui
{
/// The item of a group. It alone makes and deletes the items of the group's elements and the lines between them, as the
/// group's signals tell; commands and menus change the group and look the items up afterwards.
///
/// The item of the root group never enters the scene: its elements' items lie there at the top, and it is held by
/// shared pointers. Those of nested groups belong to the scene like all items. The sources are split by theme:
/// Group.cpp (elements), GroupLines, GroupColors, GroupGeometry, GroupDropping, GroupMenu,
/// GroupPlots, GroupFile, GroupRestoring.
class Group : public Connectable
{
  Q_OBJECT

public:
  /// Without a group, the item makes one.
  Group(QMainWindow* mainWindow, Scene* scene, double width, double height, const GroupPtr& group);
  ~Group() override;

  const GroupPtr& getGroup() { return mGroup; }
  ConstGroupPtr getGroup() const { return mGroup; }
  /// The caller lets addElementsToGroup() follow.
  void setGroup(const GroupPtr& group);
  void setScene(Scene* scene);
  Scene* getScene() const { return mpScene; }
  bool isRootGroup() const;

  // Elements
  void addElementsToGroup();
  void setNextElementUiConfiguration(const ElementPtr& element, const lirka::aux::ConfigurationNode& configuration);
  /// Moves elements from other groups into this one. Their new items take the places of the old ones.
  void addElements(const std::list<QGraphicsItem*>& items);
  bool canAddAny(const QList<QGraphicsItem*>& items) const;
  /// Makes the items of steps whose classes are missing.
  void showMissingSteps();

  // Files: the architecture and what users see of it. Writing replaces a file as a whole or not at all.
  /// Empty until there is one.
  const std::string& getFileName() const { return mFileName; }
  /// Recordings lie in a folder of the file's name. One that is under way stays where it is: call this after its end.
  void nameRecordings() const;
  /// Reads what can be read, and then throws an ArchitectureLoadingException with all that could not.
  void readJson(const lirka::aux::Path& path) override;
  /// The same with what that file holds.
  void readArchitecture(const lirka::aux::Path& path, const lirka::aux::ConfigurationNode& content);
  /// Files in the exchange format hold no places, so the elements are arranged.
  void importArchitecture(const lirka::aux::Path& path, const lirka::aux::ConfigurationNode& content);
  void write() const;
  void writeJson(const lirka::aux::Path& path) const override;
  /// What a file holds.
  lirka::aux::ConfigurationNode describeArchitecture() const;
  /// Writes that with the stored data of the elements beside it. For any thread, such as one that makes backups.
  static void writeFiles(const lirka::aux::Path& path, const lirka::aux::ConfigurationNode& architecture,
                         const ConstGroupPtr& group);
  void writeXML(const lirka::aux::Path& path) const;
  void writeConfiguration(lirka::aux::ConfigurationNode& node) const override;
  void readConfiguration(const lirka::aux::ConfigurationNode& node) override;
  /// Finds places for all elements with connections.
  void arrange();
  /// What it was read from tells them, unlike a file that no editor has seen.
  bool hasPlacesInside() const;
  /// Puts the elements beside each other, as when their file tells no places.
  void arrangeInside();

  /// Copies an element with all that users see of it. An empty name is made from that of the element.
  Element* duplicate(const QPointF& position, const std::string& elementName, const std::string& newName);

  // Windows. A plot group is a set of them that is shown and hidden together; the root group's item keeps them all.
  /// Shows the scene of robots and objects.
  lirka::aux::gui::Viewer* openSceneViewer();
  /// Makes one of the windows that are open now.
  void addPlotGroup(const std::string& name);
  void editPlotGroup(const std::string& name);
  void removePlotGroup(const std::string& name);
  void renamePlotGroup(const std::string& from, const std::string& to);
  /// Shows a hidden one and hides a shown one.
  void displayPlotGroup(const std::string& name);
  bool isPlotGroupVisible(const std::string& name);
  bool plotGroupNameExists(const std::string& name) const;
  std::list<std::string> getPlotGroupNames() const;
  /// For who shows or hides all windows.
  void setAllPlotGroupsVisibility(bool isVisible);
  /// The plots of an item and of all inside it, which close when users delete it.
  lirka::aux::ConfigurationNode describePlotsOf(const Element& item) const;
  void reopenPlots(const lirka::aux::ConfigurationNode& windows);

  // Dashboards: their names with the files that describe them. Relative paths start at the architecture's directory.
  using ArchitectureWidgets = std::map<std::string, lirka::aux::Path>;
  const ArchitectureWidgets& getArchitectureWidgets() const { return mArchitectureWidgets; }
  void setArchitectureWidgets(const ArchitectureWidgets& widgets);
  void showArchitectureWidget(const std::string& name);

  // Lines
  bool getSmartConnection() const { return mSmartMode->getValue(); }
  void restoreConnections();
  Connection* findLine(const ConstDataSlotPtr& source, const ConstDataSlotPtr& target) const;
  /// Of an element in the group, or of the inner side of one of its connectors. Null when there is none.
  DataSlotItem* findItemOf(const ConstDataSlotPtr& slot) const;
  /// These are null, or throw, when there is no such connector.
  DataSlotItem* getSourceConnectorItem(const ConstDataSlotPtr& slot) const;
  DataSlotItem* getSinkConnectorItem(const ConstDataSlotPtr& slot) const;
  DataSlotItem* getSlotItemFor(const boost::shared_ptr<const sources::GroupSource>& connector) const;

  // Colours of looped triggers, which all groups take from the root
  bool showsTriggerColors() const { return mShowTriggerColors; }
  void toggleTriggerColors(bool show);
  QBrush getColorFor(const ConstLoopedTriggerPtr& trigger) const;
  void updateTriggerColorState() override;

  // Geometry
  static constexpr double M_EXPANDED_ICON_SIZE = 20;
  static constexpr double M_EXPANDED_SLOT_OFFSET = 25;
  static constexpr double M_COLLAPSED_ICON_SIZE = M_ICON_SIZE;
  bool isCollapsed() const { return mIsCollapsed->getValue(); }
  bool isGeometryLocked() const { return mGeometryLocked->getValue(); }
  void fitToContents(bool grow);
  /// Once it is expanded
  void keepSpaceFor(const Element& item);
  /// The border that the group needs to hold all that it shows, in the item around this one
  QRectF findBorder() const;
  void moveBorder(const QRectF& area);
  void placeBetween(const GraphicsBase& source, const GraphicsBase& target);
  void sizeChanged() override;
  void positionHasChanged() override;
  void setBounds(const QRectF& bounds) override { moveBorder(bounds.translated(pos())); }
  bool canResize() const override { return !isGeometryLocked() && Connectable::canResize(); }
  bool canBeDragged() const override { return !isGeometryLocked() && Connectable::canBeDragged(); }

  bool manualDeletionRequiresConfirmation() const override { return !mGroup->getElements().empty(); }
  bool canShowTriggerChains() const override { return mGroup->isLooped(); }
  bool supportsDisplayMode(unsigned int mode) const override { return mode == DisplayMode::HIDE_IN_CONNECTIONS; }
  void itemSceneHasChanged() override;

  // Public, since the root's item gets these events from the scene by calls.
  void dragEnterEvent(QGraphicsSceneDragDropEvent* event) override;
  void dragMoveEvent(QGraphicsSceneDragDropEvent* event) override;
  void dragLeaveEvent(QGraphicsSceneDragDropEvent* event) override;
  void dropEvent(QGraphicsSceneDragDropEvent* event) override;

public Q_SLOTS:
  void setCollapsed(bool collapsed);
  double getUncollapsedWidth() const { return mUncollapsedWidth->getValue(); }
  double getUncollapsedHeight() const { return mUncollapsedHeight->getValue(); }
  void setLockGeometry(bool lock = true);
  void toggleSmartConnectionMode(bool smart);
  void reset();
  /// Shows what the group holds beside it, where it can be edited too.
  void openGroupContainer();

Q_SIGNALS:
  void triggerColorsChanged();
  /// Their places count from another corner now.
  void contentsShifted(const QPointF& distance);

protected:
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;
  void slotRemoved(unsigned int role, const std::string& name) override;

private:
  void stack();
  void bind(const GroupPtr& group);
  void groupNameChanged();
  void linkedChanged(bool isLinked);
  void elementNameChanged(const std::string& from, const std::string& to);

  // Elements
  void processElementAddedSignal(const ElementPtr& element);
  void processElementRemovedSignal(const ConstElementPtr& element);
  /// Makes what shows the element. Null for an element that is shown already.
  GraphicsBase* makeItemFor(const ElementPtr& element);
  void takeStoredConfiguration(const ElementPtr& element, GraphicsBase* item);
  struct MovedElement
  {
    ElementPtr element;
    QPointF scenePosition;
    lirka::aux::ConfigurationNode configuration;
    std::vector<QPointer<QDockWidget>> windows;
  };
  static void collectMoved(Element* item, std::list<MovedElement>& moved);
  /// Notes the windows of the elements and their places in plot groups. The result brings them to where the elements
  /// are.
  std::function<void()> keepWindows(std::list<MovedElement>& moved) const;
  /// Returns the names that elements had before they got others.
  std::map<ElementPtr, std::string> makeNamesFree(const std::list<ElementPtr>& elements) const;
  void putBack(const MovedElement& moved);

  // Menu and palette
  void showDropHint(const QString& text);
  void fillColorMenu(QMenu* menu);
  void addSwitch(QMenu* menu, const QString& text, bool isOn, void (Group::*set)(bool));
  void changeLook(const QString& text, const std::function<void(Group&, bool)>& show) const;
  using Borders = std::vector<std::pair<Group*, QRectF>>;
  Borders listBordersAround() const;
  void narrowGroupsAround() const;
  void fillConnectorMenu(QMenu* menu);
  using Edit = std::function<void(proc::Group&)>;
  void changeConnectors(const char* text, const Edit& change, const Edit& takeBack = {});
  void addConnector(bool isInput);
  void renameConnector(const std::string& name, bool isInput);

  // Windows
  std::vector<lirka::aux::gui::Viewer*> getViewers() const;
  void writeOpenPlotsTo(lirka::aux::ConfigurationNode& node, bool onlyVisible) const;
  void writePlotsOf(const Connectable& item, lirka::aux::ConfigurationNode& node, bool onlyVisible) const;
  lirka::aux::gui::Viewer* openSceneViewer(const QRect& geometry);
  void openSceneViewer(const lirka::aux::ConfigurationNode& stored);
  void labelPlots(const Connectable& item) const;
  /// By full paths, of which others may begin with this one.
  void renameInPlotGroups(const std::string& from, const std::string& to);
  void renameSlotInPlotGroups(const std::string& elementPath, unsigned int role, const std::string& from,
                              const std::string& to);
  lirka::aux::ConfigurationNode& findPlotGroup(const std::string& name, const std::string& problem);
  void putPlotGroup(const std::string& name, const lirka::aux::ConfigurationNode& windows);
  /// The flag tells whether the windows are shown now.
  void togglePlotGroupVisibility(bool visible, lirka::aux::ConfigurationNode& node, const std::string& plotGroupName);
  void toggleViewer(bool visible, const lirka::aux::ConfigurationNode& stored);
  /// Returns whether the element still exists.
  bool togglePlots(bool visible, const std::string& label, const lirka::aux::ConfigurationNode& stored);
  void offerRemoval(lirka::aux::ConfigurationNode& windows, const std::string& plotGroupName,
                    const std::set<std::string>& missing) const;
  void keepLostPlots(const lirka::aux::ConfigurationNode& windows);

  // Files
  void setFileName(const std::string& name) const;
  void readParts(const lirka::aux::Path& path, const std::vector<std::function<void()>>& parts);
  static void readRobots(const lirka::aux::ConfigurationNode& root);
  void readStoredData(const lirka::aux::Path& path) const;
  void tellOfLostData(const lirka::aux::Path& path, const lirka::aux::ConfigurationNode& content) const;
  ArchitectureWidgets widgetsSeenFrom(const lirka::aux::Path& architecture) const;
  void writeScene(lirka::aux::ConfigurationNode& node) const;
  static lirka::aux::ConfigurationNode& nodeOfGroup(lirka::aux::ConfigurationNode& node, const std::string& name);
  void writeView(lirka::aux::ConfigurationNode& node) const;
  void lastReadConfigurationChanged();
  void readGeneric(const lirka::aux::ConfigurationNode& generic);
  void readNotesAndLines(const lirka::aux::ConfigurationNode& ui);
  void readView(const lirka::aux::ConfigurationNode& view);
  bool placeNewElements(const lirka::aux::ConfigurationNode& node);
  bool placeNewContents(const lirka::aux::ConfigurationNode& node);
  void showAllLater();
  void restoreElements(lirka::aux::ConfigurationNode& node);
  void restoreElement(lirka::aux::ConfigurationNode& node, Element& item);

  // Lines
  using Change = proc::Group::ConnectionChange;
  void checkDataConnection(const ConstDataSlotPtr& source, const ConstDataSlotPtr& target, Change change);
  void removeLine(Connection* line) const;
  void checkTriggerConnection(const TriggerPtr& trigger, const TriggerablePtr& triggerable, bool isAdded);
  static bool isSmart(const Scene* scene);
  void applySmartMode();
  void updateConnectorPositions();
  void removeConnectorItem(bool isSource, const std::string& name);

  // Colours
  void clearTriggerColorCache();
  void updateAllElementsTriggerColorState();
  void assignColors() const;

  // Geometry
  void updateCollapsedness();
  void updateTextBounds();
  void updateIconBounds();
  void geometryLockChanged();
  QRectF boundsOfContents(bool includeHidden) const;
  double findLowestSlot() const;
  /// Those with drag nodes that lie in the group itself
  std::vector<Connection*> listBentLines() const;

  GroupPtr mGroup;
  mutable std::string mFileName;
  lirka::aux::ConfigurationNode mPlotGroupsNode;
  lirka::aux::ConfigurationNode mLostPlots; // of steps that are not there, such as those of a missing linked file
  mutable ArchitectureWidgets mArchitectureWidgets;
  QPointer<Scene> mpScene;
  std::vector<DataSlotItem*> mSourceConnectorItems;
  std::vector<DataSlotItem*> mSinkConnectorItems;
  std::vector<QPointer<MissingStepItem>> mMissingStepItems;
  std::map<const proc::Element*, lirka::aux::ConfigurationNode> mNextElementUiConfigurations;
  mutable std::map<const LoopedTrigger*, QBrush> mTriggerColors; // of the root's item
  DecorationPtr mLinkedDecoration;
  std::pair<Borders, Borders> mWidened; // the groups around this one, before and after it last expanded
  bool mHoldFitToContents = false;
  bool mShowTriggerColors = false;
  QGraphicsTextItem* const mpNameDisplay;
  const boost::intrusive_ptr<lirka::aux::BoolParameter> mSmartMode;
  const boost::intrusive_ptr<lirka::aux::BoolParameter> mIsCollapsed;
  const boost::intrusive_ptr<lirka::aux::BoolParameter> mGeometryLocked;
  const boost::intrusive_ptr<lirka::aux::DoubleParameter> mUncollapsedWidth;
  const boost::intrusive_ptr<lirka::aux::DoubleParameter> mUncollapsedHeight;
  Relay mGroupRelay;
};
}
