#pragma once

#include "auxiliaries/Enum.h"
#include "processing/gui/Element.h"
#include "processing/gui/Relay.h"

#include <QDockWidget>
#include <QGraphicsObject>
#include <QPointer>
#include <map>

class QAction;
class QGraphicsSceneContextMenuEvent;
class QMainWindow;
class QMenu;

namespace lirka::proc
{
class ElementDeclaration;
}

namespace lirka::proc::gui
{
class ConnectableIconView;
class Decoration;
class PlotWidget;

/// The item of an element with data slots. It shows its icon, a small item for each input and output, and badges, and
/// follows what happens to the element on whatever thread. The sources are split by theme: Connectable.cpp (slots and
/// display), ConnectableDecorations.cpp, ConnectableTriggers.cpp, ConnectableWindows.cpp.
class Connectable : public QObject, public Element
{
  Q_OBJECT

public:
  class DisplayMode : public lirka::aux::EnumType<DisplayMode>
  {
  public:
    static constexpr unsigned int ICON_AND_TEXT = 0;
    static constexpr unsigned int ICON_ONLY = 1;
    static constexpr unsigned int HIDE_IN_CONNECTIONS = 2;

    static std::string prefix() { return "lirka::proc::gui::Connectable::DisplayMode::"; }
    static void construct(lirka::aux::EnumBase& table);
  };
  using SlotItems = std::map<std::string, DataSlotItem*>;
  using DecorationPtr = boost::shared_ptr<Decoration>;

  static constexpr int M_ICON_SIZE = 40;

  /// The main window, which may be null, is the parent of the windows that the item opens.
  Connectable(double width, double height, unsigned int group, QMainWindow* mainWindow);
  ~Connectable() override;

  void setConnectable(const ConnectablePtr& connectable);
  const ConnectablePtr& getConnectable() { return mConnectable; }
  ConstConnectablePtr getConnectable() const { return mConnectable; }
  Group* getGuiGroup() const;
  std::string getNameForTitle() const;

  // Slots
  static bool isRoleDisplayed(unsigned int role);
  DataSlotItem* getSlotItem(unsigned int role, const std::string& name) const;
  /// Throws InvalidRoleException for a role that never had a slot.
  const SlotItems& getSlotItems(unsigned int role) const;
  unsigned int getNumberOfSlotsFor(unsigned int role) const;
  void updateDataSlotPositions(bool updatePositions);
  /// Lets the inputs near a point of the scene grow while a connection is drawn.
  void magnetizeSlots(const QPointF& scenePosition);
  void demagnetizeSlots();

  // Display
  virtual bool supportsDisplayMode(unsigned int mode) const;
  unsigned int getDisplayMode() const { return mDisplayMode; }
  void setDisplayMode(unsigned int mode, bool resize);
  /// Takes the mode that users prefer.
  void resetDisplayMode(bool resize);
  void setBackgroundColor(const QColor& color);
  /// Invalid until users have chosen one.
  const QColor& getBackgroundColor() const { return mBackgroundColor; }
  void sizeChanged() override;
  /// An element with one input and one output can be hidden in the line that leads through it, once it is connected.
  bool isToBeHidden() const { return mDisplayMode == DisplayMode::HIDE_IN_CONNECTIONS && canHideInConnections(); }
  /// Does so, together with its neighbours that are hidden.
  void hideInConnections();
  /// The line that hides the item, or null.
  CouplingCollection* getCollection() const { return mCollection; }
  void setCollection(CouplingCollection* collection);
  QGraphicsItem* findVisible() override;
  void updateVisibility();
  void setReadOnly(bool readOnly) override;
  bool canDuplicate() const override { return !isReadOnly(); }
  bool canBeDragged() const override { return !isReadOnly(); }
  void itemSelected(bool isSelected) override;

  // Windows, which end with the item
  QWidget* createDockWidget(const QString& title, QWidget* content);
  void addPlotWidget(PlotWidget* plots, const QRect& geometry, bool fitsTitle = false);
  std::vector<QDockWidget*> getChildWidgets() const;
  /// The caller gives them to the item that takes the place of this one.
  std::vector<QPointer<QDockWidget>> releaseWindows();
  void adoptWindows(const std::vector<QPointer<QDockWidget>>& windows);
  /// After a change of the element's path.
  void updatePlotTitles();
  void closeAllPlots();
  void toggleVisibilityOfPlots(bool isVisible);
  void jumpToSource();
  void openProperties();
  /// Every slot, in one window.
  void plotAll();

  // Badges
  void setRecorded(bool isRecorded);

  // Triggers
  virtual bool canShowTriggerChains() const { return true; }
  /// Fills the item with the colour of its looped trigger while the root group shows these, and with its own otherwise.
  virtual void updateTriggerColorState();
  /// Whether the trigger drives the elements of the group that no other one drives: they cannot be taken off it.
  static bool isDefaultThread(const Trigger& trigger, const ConstGroupPtr& group);
  /// One entry for each looped trigger of the group and of those around it. The current one, if given, cannot be
  /// chosen.
  static void buildConnectTriggerMenu(QMenu* menu, const Group* group, const std::function<void(TriggerPtr)>& assign,
                                      const std::optional<LoopedTriggerPtr>& current);
  /// Null takes the looped trigger away. The group that is told holds both.
  static void assignTrigger(const TriggerPtr& trigger, const ConnectablePtr& connectable);

protected:
  /// What the context menus of steps and groups share.
  void fillConnectableMenu(QMenu* menu);
  virtual void displayModeChanged() {}
  /// After the item of a slot has gone.
  virtual void slotRemoved(unsigned int role, const std::string& name);
  void setInputOutputSlotOffset(double offset) { mSlotOffset = offset; }
  double getInputOutputSlotOffset() const { return mSlotOffset; }
  void setIconBounds(double x, double y, double size);
  const boost::shared_ptr<const ElementDeclaration>& getDeclaration() const { return mDeclaration; }
  QMainWindow* getMainWindow() const { return mMainWindow; }

  void addDecoration(const DecorationPtr& decoration);
  void removeDecoration(const DecorationPtr& decoration);
  void updateDecorations();
  void updateDecorationPositions();
  /// What they cover of an element that shows its text.
  double getDecorationsWidth() const { return static_cast<double>(mDecorations.size()) * M_DECORATION_SIZE; }

  void hoverEnterEvent(QGraphicsSceneHoverEvent* event) override;
  void hoverLeaveEvent(QGraphicsSceneHoverEvent* event) override;

private:
  static constexpr double M_DECORATION_SIZE = 15;
  using DataSlots = std::vector<DataSlotPtr>;

  void followConnectable();
  void addDataItems();
  void addDataItemFor(const DataSlotPtr& slot);
  void slotAdded(unsigned int role, const std::string& name);
  void slotRenamed(unsigned int role, const std::string& oldName, const std::string& newName);
  /// Null when there is none.
  DataSlotItem* findSlotItem(unsigned int role, const std::string& name) const;
  DataSlots slotsOf(unsigned int role) const;
  void showPlots(const std::vector<PlotDataPtr>& plotData);
  void fillPlotMenu(QMenu* menu);
  void fillPlotClasses(QMenu* menu, const DataSlotPtr& slot);
  void fillDefinedPlots(QMenu* menu);
  void fillDataSerialization(QMenu* menu);
  void fillDisplayStyleMenu(QMenu* menu);

  void updateAttachedItems();
  /// Of the lines that hide elements only when asked.
  void setConnectionsVisible(bool visible, bool includeCollections);
  void applyDisplayMode(bool resize);
  bool canHideInConnections() const;
  CouplingCollection* findCollection(unsigned int role) const;
  size_t countConnections(unsigned int role) const;

  /// Shows or drops one of the badges that follow the state of the element.
  void showDecoration(DecorationPtr& decoration, bool isShown, const std::function<DecorationPtr()>& make);
  void setLoopedDecorationActive(bool isActive);

  void showTriggerChains();
  void hideTriggerChains();
  void addChainMarker(QGraphicsItem* item, double diameter, unsigned int level);

  QMainWindow* const mMainWindow;
  ConnectablePtr mConnectable;
  boost::shared_ptr<const ElementDeclaration> mDeclaration;
  ConnectableIconView* mIconView = nullptr; // a child item
  std::map<unsigned int, SlotItems> mSlotItems;
  double mSlotOffset = 0;
  unsigned int mDisplayMode = DisplayMode::ICON_AND_TEXT;
  CouplingCollection* mCollection = nullptr;
  std::vector<QPointer<QDockWidget>> mChildWidgets;

  std::vector<DecorationPtr> mDecorations; // from right to left
  DecorationPtr mRecordedDecoration, mLoopedDecoration, mDeviceDecoration, mCommentDecoration;

  QBrush mSavedFill{mDefaultFillColor};
  bool mShowsTriggerColors = false;
  QColor mBackgroundColor;
  std::vector<QPointer<QGraphicsObject>> mChainMarkers; // on other items, which may end first

  Relay mRelay;
};
}
