#pragma once

#include "processing/gui/NodesOfFormerLines.h"

#include <QGraphicsItem>
#include <QGraphicsScene>
#include <QPointer>
#include <functional>
#include <map>
#include <optional>
#include <set>

class QMainWindow;

namespace lirka::proc::undoRedo::commands
{
class AddElement;
}

namespace lirka::proc::gui
{
/// The scene on which users see and edit one architecture. It knows the item of every element and takes every event of
/// mouse and keys; what changes the architecture goes through undo commands. The sources are split by theme: Scene.cpp
/// (items), SceneMouse.cpp (drawing lines and moving items), SceneEditing.cpp (deleting, menus, imports).
class Scene : public QGraphicsScene
{
  Q_OBJECT

public:
  enum MODE
  {
    MODE_SELECT = 0,
    MODE_CONNECT = 1, // a line is being drawn
    MODE_MOVE_OUTPUT_SLOTS = 2
  };
  enum TRIGGER_CONNECTION_MODE
  {
    TRIGGER_CONNECTIONS_HIDDEN = 0,
    TRIGGER_CONNECTIONS_SHOWN = 1
  };
  using GroupItemPtr = boost::shared_ptr<Group>;

  Scene(View* view, QObject* parent, QMainWindow* mainWindow);
  ~Scene() override;

  MODE getMode() const { return mMode; }
  void setMode(MODE mode, const QString& text);
  TRIGGER_CONNECTION_MODE getTriggerDisplayMode() const { return mTriggerDisplayMode; }
  void setTriggerDisplayMode(TRIGGER_CONNECTION_MODE mode);
  void handleTriggerModeChange();
  bool getSnapToGrid() const { return mSnapsToGrid; }
  void setSnapToGrid(bool snap);
  bool getDataSlotPositioningEnabled() const { return mIsPositioningSlots; }
  void setDataSlotPositioningEnabled(bool isEnabled) { mIsPositioningSlots = isEnabled; }
  /// While selected drag nodes go along with the sources of their lines
  bool isDragging() const { return mIsDragging; }
  View* getParentView() const { return mView; }
  QMainWindow* getMainWindow() const { return mMainWindow; }
  void setMainWindow(QMainWindow* window) { mMainWindow = window; }

  NodesOfFormerLines& getNodesOfFormerLines() { return mNodesOfFormerLines; }
  const GroupItemPtr& getRootGroup() const { return mRootGroup; }
  void setGroup(const GroupItemPtr& root) { mRootGroup = root; }
  /// For a scene that shows one group of an architecture. All edits work on the scene of the architecture, which
  /// outlives this one.
  void setMainScene(Scene* scene);
  Scene* getMainScene() { return mMainScene ? mMainScene->getMainScene() : this; }

  // Items. An item is known from these calls until its own destructor removes it.
  void addProcessingStep(const StepPtr& step, const QPointF& position);
  void addTrigger(const TriggerPtr& trigger, const QPointF& position);
  Group* addGroup(const QPointF& position, const GroupPtr& group);
  /// A new one
  StickyNote* addStickyNote(double x, double y, double width, double height, const std::string& text, int fontSize,
                            const QColor& color);
  StickyNote* addStickyNote(const Note& look);
  /// Where the mouse was last.
  void addStickyNote();
  void addStepItem(StepItem* item);
  void addTriggerItem(TriggerItem* item);
  void addGroupItem(Group* item);
  void removeStepItem(StepItem* item);
  void removeTriggerItem(TriggerItem* item);
  void removeGroupItem(Group* item);
  void removeStickyNote(StickyNote* note);
  const std::vector<StickyNote*>& getStickyNotes() const { return mStickyNotes; }
  /// Null when it has gone.
  StickyNote* findStickyNote(int number) const;
  /// Every item tells when it ends: nothing here may name it any longer.
  void forget(const GraphicsBase* item);
  /// Deletes all items.
  void reset();

  // Finding items. These are null for what has none.
  Element* getGraphicsItemFor(const proc::Element* element) const;
  Element* getGraphicsItemFor(const ConstElementPtr& element) const { return getGraphicsItemFor(element.get()); }
  StepItem* getStepItemFor(const ConstStepPtr& step) const;
  TriggerItem* getTriggerItemFor(const ConstTriggerPtr& trigger) const;
  Group* getGroupFor(const ConstGroupPtr& group) const;
  /// Full paths begin below the root of the architecture, also in the scene of a nested group.
  GroupPtr getGroupOfElementByFullPath(const std::string& path) const;
  Element* getElementByFullPath(const std::string& path) const;
  /// Those of groupPathOf().
  Group* getGroupItemAt(const std::string& path) const;
  static std::string groupPathOf(const ConstGroupPtr& group);
  std::vector<Connectable*> getConnectableItems() const;
  /// Whether the area lies in an element, whatever lies in front of it. Open groups are what is between theirs.
  bool isInElement(const QRectF& area) const;
  /// By the path of a group and the names of two slots in it, with those of their elements; null when there is none.
  Connection* findLine(const std::string& groupPath, const std::string& source, const std::string& target) const;
  /// The selected items that lie in no other selected one, and what is hidden in lines between them. Those that lack
  /// needed flags do not count.
  QList<QGraphicsItem*> getSelectedParents(QGraphicsItem::GraphicsItemFlags needed = {}) const;
  /// Without what collapsed groups hide, which would leave the rest tiny
  QRectF getVisibleBounds() const;

  // Elements hidden in connections
  /// Hides the item in a line whenever its connections allow that, until it is to be displayed otherwise.
  void hideWhenPossible(Connectable* item);
  /// Once the change that is being made is complete
  void updateCollectionsLater();
  void updateCollections();

  // Editing
  /// Shows a dialog, and returns null, when that fails.
  ElementPtr createElement(const GroupPtr& group, const std::string& classId, const QPointF& position);
  ElementPtr createElement(const GroupPtr& group, const std::string& classId, const std::string& name,
                           const QPointF& position);
  /// Puts what comes from a file where users want it, and not upon what lies at its former place.
  void place(const ElementPtr& element, const QPointF& position);
  /// Runs an edit that adds what stands in a file, and tells users when a part of that could not be read.
  void runAddition(std::unique_ptr<undoRedo::commands::AddElement> edit);
  /// Makes what a line between two items stands for; with a connector, a small group between two slots.
  GroupPtr createConnection(GraphicsBase* source, GraphicsBase* target, bool withConnector);
  void deleteSelectedElements(bool skipConfirmation);
  /// For a rubber band around elements and notes: users do not mean the lines that only pass them, and would delete
  /// these, too.
  void deselectLinesBetweenOthers();
  /// With what is hidden between them
  void deleteElements(const QList<QGraphicsItem*>& chosen, bool skipConfirmation);
  void selectAll();
  /// Besides what is selected already
  void select(const QList<QGraphicsItem*>& items);
  void selectNone();
  void snapAllItemsToGrid();
  void exportSvg(const QString& fileName);
  /// Items call it when the architecture has come to differ from its file.
  void emitSceneChanged() { Q_EMIT sceneChanged(); }
  void resetBackgroundColor();

Q_SIGNALS:
  void sceneChanged();
  /// It has another place or size than before.
  void itemPlaced(const GraphicsBase* item);
  /// It has other drag nodes, or passes nothing any more, or something again.
  void lineChanged(const Connection* line);
  /// Whether it shows the grid, threads or their colours, or which way its lines take
  void displayChanged();
  /// Null when none or several are selected.
  void elementSelected(Element* element);
  /// Follows the signal above.
  void collectionSelected(const CouplingCollection* collection);
  /// The scene of the architecture tells it also for those of its containers.
  void usersSelectedIn(const Scene* scene);

public Q_SLOTS:
  void itemSelected();
  void importGroup(bool link);
  void importStep();

protected:
  bool event(QEvent* event) override;
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;
  void dragEnterEvent(QGraphicsSceneDragDropEvent* event) override;
  void dragMoveEvent(QGraphicsSceneDragDropEvent* event) override;
  void dropEvent(QGraphicsSceneDragDropEvent* event) override;
  void helpEvent(QGraphicsSceneHelpEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void mousePressEvent(QGraphicsSceneMouseEvent* event) override;
  /// The second of two quick presses begins a drag as any other does.
  void mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) override { mousePressEvent(event); }
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;
  void mouseReleaseEvent(QGraphicsSceneMouseEvent* event) override;

private:
  using Items = QList<QGraphicsItem*>;
  struct Look
  {
    QRectF area;
    bool isInElement;
  };

  QBrush plainBackground() const;
  QString toolTipAt(const QPointF& scenePosition) const;
  void enter(const proc::Element* element, Element* item);
  void leave(const proc::Element* element);
  void markRecorded();
  void deselectFor(const Scene* other);
  std::set<CouplingCollection*> listCollections() const;
  void endBrokenCollections();
  Items withHidden(const Items& items) const;
  /// The names of a path from below this scene's root group on; throws when the path leads elsewhere.
  std::vector<std::string> namesOf(const std::string& path) const;

  // Drawing a line
  bool isHandScrolling() const;
  static Items withoutCovered(const Items& items);
  bool beginLine(const Items& items);
  void startConnectMode(GraphicsBase* source);
  void endConnectMode();
  void moveLine(const QGraphicsSceneMouseEvent& event);
  GraphicsBase* findTarget(const QPointF& scenePosition) const;
  void explainTarget(const GraphicsBase* target, const QPoint& screenPosition) const;
  void finishLine(QGraphicsSceneMouseEvent* event);
  void connectSlots(DataSlotItem* source, DataSlotItem* target);
  GroupPtr connectThroughGroup(DataSlotItem* source, DataSlotItem* target);

  // Moving items
  std::set<Connection*> listLinesWithSelectedNodes() const;
  /// What a drag moves. Locked groups stay, but not what is selected inside them.
  Items listDragged() const;
  void prepareMove(bool isAdding);
  /// Lets the scene around a container go on with what users have dragged out of that.
  void leaveContainer(const QPointF& scenePosition);
  using PressPositions = std::vector<std::pair<GraphicsBase*, QPointF>>;
  /// Puts all where the drag has led, also what nobody can grab.
  bool placeDragged(const PressPositions& pressed);
  void finishMove();
  void highlightTargetGroups(const QPointF& scenePosition);
  void findDropTarget(const QPointF& scenePosition, const Items& moving);
  /// Marks the target and the groups that items leave.
  void showMove(const std::set<const QGraphicsItem*>& left, const QBrush& background);
  QStringList getGroupCoordinates(const QPointF& scenePosition) const;

  // Editing
  bool confirmDeletion(const Items& items) const;
  /// The elements' items that lie in no other one of these.
  static std::vector<const Element*> listOutermost(const Items& items);
  void offerMenu(QGraphicsSceneContextMenuEvent& event);
  void dropSelectionUnlessClicked(const QPointF& scenePosition);
  void multiItemContextMenuEvent(QGraphicsSceneContextMenuEvent* event);
  /// Lets users choose one of the elements in a file; empty when they choose none.
  QString chooseFile(const QString& title) const;
  std::string chooseElement(const QString& fileName, const std::string& kind) const;
  void importElement(const QString& text, const std::function<ElementPtr(const GroupPtr&)>& add);
  /// Returns whether the file could be written.
  bool writeSvg(const QString& fileName);

  MODE mMode = MODE_SELECT;
  TRIGGER_CONNECTION_MODE mTriggerDisplayMode = TRIGGER_CONNECTIONS_SHOWN;
  QString mModeText;
  GroupItemPtr mRootGroup;
  NodesOfFormerLines mNodesOfFormerLines{*this};
  QPointer<Scene> mMainScene; // null when it is this one
  View* const mView;
  QMainWindow* mMainWindow;
  bool mSnapsToGrid;
  bool mIsPositioningSlots = false;
  QPoint mLastMousePosition;

  std::map<const proc::Element*, Element*> mElementMap;
  std::vector<StickyNote*> mStickyNotes;
  std::vector<QPointer<Connectable>> mHiddenItems;
  bool mAreCollectionsOutdated = false;
  mutable std::optional<Look> mLastLook; // of the present event; by the next one, anything may have moved

  QGraphicsLineItem* mLine = nullptr; // a child of its source
  GraphicsBase* mLineSource = nullptr;
  Connection* mPickedUpLine = nullptr;

  bool mIsClick = false; // so far: shaking hands move the mouse a little, which would be an edit
  bool mIsDragging = false;
  PressPositions mPressPositions;
  Group* mDropTargetItem = nullptr; // null for the root group, too
  GroupPtr mDropTargetGroup;
  QPointF mWayIntoContainer; // from where users see the items to their place beside what the group holds
};
}
