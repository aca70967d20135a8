/*
 * Holds the items of one architecture, or of one group of it, and answers which item belongs to an
 * element, a path or a place. Items of elements come in through enter(), which fills both the
 * scene and mElementMap; lookups read that map and compare the root group separately, since its
 * item lies in no scene. Selection runs from Qt's selectionChanged through itemSelected() to
 * usersSelectedIn of the main scene, upon which the other connected scenes deselect. What is
 * hidden in lines stands in mHiddenItems, and changes to it are gathered for one queued
 * updateCollections(). Lookups by path need setGroup() first, because they start from mRootGroup.
 */
#include "processing/gui/Scene.h"

#include "auxiliaries/CallOnScopeExit.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Recorder.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/Trigger.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/GroupWidget.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/StickyNote.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/showException.h"
#include "processing/undoRedo/commands/ExchangeState.h"

#include <QGraphicsSceneDragDropEvent>
#include <QKeyEvent>
#include <QTimer>
#include <QToolTip>

namespace lirka::proc::gui
{
Scene::Scene(View* view, QObject* parent, QMainWindow* mainWindow)
  : QGraphicsScene(parent),
    mView(view),
    mMainWindow(mainWindow),
    mSnapsToGrid(lirka::aux::Singleton<Settings>::getInstance()->snapToGrid())
{
  connect(this, &QGraphicsScene::selectionChanged, this, &Scene::itemSelected);
  // The main scene of several emits this signal also for the scenes of its containers, so it has
  // to listen to itself. For its own selections deselectFor() returns at once.
  connect(this, &Scene::usersSelectedIn, this, &Scene::deselectFor);
  resetBackgroundColor();
  auto* const recordings = new QTimer(this); // gathers changes, since a file registers its data one by one
  recordings->setSingleShot(true);
  connect(lirka::aux::Singleton<lirka::aux::Recorder>::getInstance().get(), &lirka::aux::Recorder::recordedDataChanged,
          recordings, QOverload<>::of(&QTimer::start));
  connect(recordings, &QTimer::timeout, this, &Scene::markRecorded);
  // No interval is set, so it is zero: the timer fires once control is back in the event loop,
  // after the constructor. A signal that comes while it still waits merely restarts it, so a burst
  // of them leads to one markRecorded().
  recordings->start();
  // By default the toolkit cuts a large scene into tens of thousands of areas, and enters a long line in each that it
  // crosses, again whenever it moves.
  setBspTreeDepth(7);
}

Scene::~Scene()
{
  // Deleting selected items changes the selection, and itemSelected() would then report from a
  // scene that is about to end.
  disconnect(this, &QGraphicsScene::selectionChanged, this, &Scene::itemSelected);
  clear(); // while the maps live that items leave
}

void Scene::setMainScene(Scene* scene)
{
  mMainScene = scene;
  // getMainScene() follows the chain to its end now, and the connection stays with the scene
  // found. A scene nested more deeply therefore needs the main scene of the given one to be set
  // before.
  connect(getMainScene(), &Scene::usersSelectedIn, this, &Scene::deselectFor);
}

void Scene::reset()
{
  // Cleared before the items go, since it points to one of them. The root group stays, as its item
  // lies in no scene and clear() does not reach it.
  mDropTargetItem = nullptr;
  clear();
}

void Scene::setMode(MODE mode, const QString& text)
{
  mMode = mode;
  mModeText = text;
}

void Scene::setTriggerDisplayMode(TRIGGER_CONNECTION_MODE mode)
{
  mTriggerDisplayMode = mode;
  handleTriggerModeChange();
  Q_EMIT displayChanged();
}

void Scene::handleTriggerModeChange()
{
  for (const auto& [element, item] : mElementMap)
    if (auto* const trigger = dynamic_cast<TriggerItem*>(item))
      trigger->updateVisibility();
}

void Scene::setSnapToGrid(bool snap)
{
  mSnapsToGrid = snap;
  resetBackgroundColor();
  Q_EMIT displayChanged();
}

void Scene::resetBackgroundColor() { setBackgroundBrush(plainBackground()); }

QBrush Scene::plainBackground() const
{
  if (!mSnapsToGrid)
    return Qt::white;
  const double scale = lirka::aux::Singleton<Settings>::getInstance()->getSnapGridSize() * 0.125;
  QBrush grid(QColor(230, 230, 230), Qt::CrossPattern);
  grid.setTransform(QTransform::fromScale(scale, scale).translate(3, 4));
  return grid;
}

// Items

void Scene::enter(const proc::Element* element, Element* item)
{
  // The scene owns the item from here on; the map only points to it, so an item that ends has to
  // be taken out through leave().
  addItem(item);
  mElementMap[element] = item;
}

void Scene::leave(const proc::Element* element)
{
  // Takes out the entry alone and does not delete the item, which may be calling from its own
  // destructor. An element that is not in the map does no harm here.
  mElementMap.erase(element);
  emitSceneChanged();
}

void Scene::addProcessingStep(const StepPtr& step, const QPointF& position)
{
  auto* const item = new StepItem(step, mMainWindow);
  item->setPos(position);
  addStepItem(item);
}

void Scene::addTrigger(const TriggerPtr& trigger, const QPointF& position)
{
  auto* const item = new TriggerItem(trigger);
  addTriggerItem(item);
  item->setPos(position);
}

Group* Scene::addGroup(const QPointF& position, const GroupPtr& group)
{
  auto* const item = new Group(mMainWindow, this, 400, 150, group);
  addGroupItem(item);
  item->setPos(position);
  return item;
}

void Scene::addStepItem(StepItem* item) { enter(item->getElement().get(), item); }

void Scene::addTriggerItem(TriggerItem* item)
{
  enter(item->getElement().get(), item);
  // handleTriggerModeChange() reaches only triggers that are in the map when the mode changes. One
  // that comes later is brought up to date here.
  item->updateVisibility();
}

void Scene::addGroupItem(Group* item)
{
  item->setScene(this);
  enter(item->getElement().get(), item);
}

void Scene::removeStepItem(StepItem* item) { leave(item->getElement().get()); }
void Scene::removeTriggerItem(TriggerItem* item) { leave(item->getElement().get()); }
void Scene::removeGroupItem(Group* item) { leave(item->getElement().get()); }

StickyNote* Scene::addStickyNote(double x, double y, double width, double height, const std::string& text, int fontSize,
                                 const QColor& color)
{
  // All scenes share this counter, which gives the first note 1. findStickyNote() tells notes
  // apart by this number alone, whereas the overload below takes a look that already has one.
  static int number = 0;
  return addStickyNote({++number, {x, y, width, height}, text, fontSize, color});
}

StickyNote* Scene::addStickyNote(const Note& look)
{
  auto* const note = new StickyNote(this, look);
  mStickyNotes.push_back(note);
  addItem(note);
  return note;
}

void Scene::addStickyNote()
{
  const StickyNote* const note =
    addStickyNote(mLastMousePosition.x(), mLastMousePosition.y(), 120, 70, "", 10, QColor(255, 255, 110));
  // The note is in the scene already, so the command is given its look as the state after the
  // edit, and nothing as the state before.
  undoRedo::commands::changeState<Notes>("Added note", {}, {note->getLook()}, this);
}

StickyNote* Scene::findStickyNote(int number) const
{
  const auto note = std::find_if(mStickyNotes.begin(), mStickyNotes.end(),
                                 [&](const StickyNote* candidate) { return candidate->getLook().number == number; });
  return note == mStickyNotes.end() ? nullptr : *note;
}

void Scene::removeStickyNote(StickyNote* note)
{
  // It may be handling the key that removes it. A scene that it leaves before could go on leading the Tab key to it.
  note->setSelected(false);
  note->hide();
  forget(note);
  // Waits for the event loop, when the note is no longer handling a key. Until then it is still a
  // hidden item of the scene, but forget() has taken it off the list, so findStickyNote() does not
  // return it.
  QMetaObject::invokeMethod(
    this, [note] { delete note; }, Qt::QueuedConnection);
  emitSceneChanged();
}

void Scene::forget(const GraphicsBase* item)
{
  // Compares addresses and never calls the item, which may be in the middle of its destructor.
  mStickyNotes.erase(std::remove(mStickyNotes.begin(), mStickyNotes.end(), item), mStickyNotes.end());
  const auto isIt = [&](const auto& pressed) { return pressed.first == item; };
  mPressPositions.erase(std::remove_if(mPressPositions.begin(), mPressPositions.end(), isIt), mPressPositions.end());
  if (mDropTargetItem == item)
    mDropTargetItem = nullptr;
  if (mLineSource != item)
    return;
  mLine = nullptr; // The item takes its children along.
  endConnectMode();
}

// Finding items

Element* Scene::getGraphicsItemFor(const proc::Element* element) const
{
  const auto item = mElementMap.find(element);
  if (item != mElementMap.end())
    return item->second;
  // The root group is in no map, so it is compared by its element. A null element gives null, on
  // which the typed lookups rely: their casts turn null, and items of another kind, into null.
  return mRootGroup && element && mRootGroup->getElement().get() == element ? mRootGroup.get() : nullptr;
}

StepItem* Scene::getStepItemFor(const ConstStepPtr& step) const
{
  return dynamic_cast<StepItem*>(getGraphicsItemFor(step));
}

TriggerItem* Scene::getTriggerItemFor(const ConstTriggerPtr& trigger) const
{
  return dynamic_cast<TriggerItem*>(getGraphicsItemFor(trigger));
}

Group* Scene::getGroupFor(const ConstGroupPtr& group) const { return dynamic_cast<Group*>(getGraphicsItemFor(group)); }

std::vector<std::string> Scene::namesOf(const std::string& path) const
{
  // In the scene of group "A.B", the prefix becomes "A.B." and the path "A.B.C.D" yields "C" and
  // "D". The dot keeps "A.Bx.C" from counting as inside. At the root of the architecture the
  // prefix is empty and the whole path is split. A path without the prefix, also "A.B" itself,
  // yields no names.
  std::string root = groupPathOf(mRootGroup->getGroup());
  root += root.empty() ? "" : ".";
  std::vector<std::string> names;
  if (path.compare(0, root.size(), root) == 0)
    lirka::aux::split(path.substr(root.size()), ".", names);
  return names;
}

GroupPtr Scene::getGroupOfElementByFullPath(const std::string& path) const
{
  std::vector<std::string> names = namesOf(path);
  if (names.empty())
    return GroupPtr();
  // The last name is the element itself, so the walk ends at the group around it; with a single
  // name that is the root group. A name that is missing on the way makes the group null, and the
  // remaining names are passed over.
  names.pop_back();
  GroupPtr group = mRootGroup->getGroup();
  for (const std::string& name : names)
    if (group)
      group = group->contains(name) ? group->getElementAs<proc::Group>(GroupPath(name)) : GroupPtr();
  return group;
}

Element* Scene::getElementByFullPath(const std::string& path) const
{
  const GroupPtr group = getGroupOfElementByFullPath(path);
  // Without a dot, rfind() returns npos, and adding 1 wraps to 0, so the whole path is the name.
  const std::string name = path.substr(path.rfind('.') + 1);
  return group && group->contains(name) ? getGraphicsItemFor(group->getElement(GroupPath(name))) : nullptr;
}

std::string Scene::groupPathOf(const ConstGroupPtr& group) { return group->isRoot() ? "" : group->getFullPath(); }

Group* Scene::getGroupItemAt(const std::string& path) const
{
  // The root group has to be compared first: for its own path, namesOf() yields nothing, and
  // getElementByFullPath() would find no item.
  return path == groupPathOf(mRootGroup->getGroup()) ? mRootGroup.get()
                                                     : dynamic_cast<Group*>(getElementByFullPath(path));
}

std::vector<Connectable*> Scene::getConnectableItems() const
{
  std::vector<Connectable*> items;
  for (const auto& [element, item] : mElementMap)
    if (auto* const connectable = dynamic_cast<Connectable*>(item))
      items.push_back(connectable);
  return items;
}

void Scene::markRecorded()
{
  for (Connectable* item : getConnectableItems())
    item->setRecorded(item->getConnectable()->isRecorded());
}

bool Scene::event(QEvent* event)
{
  // Has to come before the handlers run, since these move items and ask isInElement(), which would
  // answer from the event before.
  mLastLook.reset();
  return QGraphicsScene::event(event);
}

namespace
{
/// But for what the way through the coordinates of an item has rounded.
bool isSame(const QRectF& first, const QRectF& second)
{
  // Adds up both axes: corners that differ by 0.0004 and 0.0005 count as the same, those that
  // differ by 0.0005 and 0.0006 do not.
  const auto isNear = [](const QPointF& distance) { return distance.manhattanLength() < 0.001; };
  return isNear(first.topLeft() - second.topLeft()) && isNear(first.bottomRight() - second.bottomRight());
}
}

bool Scene::isInElement(const QRectF& area) const
{
  if (mLastLook && isSame(mLastLook->area, area)) // Each of the lines there asks.
    return mLastLook->isInElement;
  // One visible element has to contain the whole area; an area that lies half in one and half in
  // its neighbour is in none. Collapsed groups count like other elements, open ones do not. The
  // area is mapped to each item, as shapes are in the item's own coordinates.
  const bool isInside = std::any_of(mElementMap.begin(), mElementMap.end(), [&](const auto& entry) {
    const Element* const item = entry.second;
    const auto* const group = dynamic_cast<const Group*>(item);
    return item->isVisible() && !(group && !group->isCollapsed())
           && item->shape().contains(item->mapRectFromScene(area));
  });
  mLastLook = {area, isInside};
  return isInside;
}

Connection* Scene::findLine(const std::string& groupPath, const std::string& source, const std::string& target) const
{
  const Group* const group = getGroupItemAt(groupPath);
  const DataConnectionPtr connection = group ? group->getGroup()->findDataConnection(source, target) : nullptr;
  return connection ? group->findLine(connection->lockSource(), connection->lockTarget()) : nullptr;
}

QRectF Scene::getVisibleBounds() const
{
  // Stays a null rectangle when nothing is visible. Qt also reports an item as invisible when an
  // ancestor is hidden, which leaves out the contents of collapsed groups.
  QRectF bounds;
  for (const QGraphicsItem* item : items())
    if (item->isVisible())
      bounds |= item->sceneBoundingRect();
  return bounds;
}

QList<QGraphicsItem*> Scene::getSelectedParents(QGraphicsItem::GraphicsItemFlags needed) const
{
  const auto counts = [&](const QGraphicsItem* item) {
    return item->isSelected() && (item->flags() & needed) == needed;
  };
  Items parents;
  for (QGraphicsItem* item : selectedItems())
  {
    // Climbs past ancestors that are not selected or lack a needed flag. So if a selected group is
    // not movable, a selected step inside it is still returned when movable items are asked for;
    // if the group is movable, it stands for the step.
    const QGraphicsItem* ancestor = item->parentItem();
    while (ancestor && !counts(ancestor))
      ancestor = ancestor->parentItem();
    if (!ancestor && counts(item))
      parents.push_back(item);
  }
  return withHidden(parents);
}

// Elements hidden in connections

void Scene::hideWhenPossible(Connectable* item)
{
  // Listed once, however often it is asked for. The entries are QPointers, so an item that is
  // deleted leaves a null behind, which updateCollections() removes.
  if (!std::count(mHiddenItems.begin(), mHiddenItems.end(), item))
    mHiddenItems.emplace_back(item);
  updateCollectionsLater();
}

void Scene::updateCollectionsLater()
{
  // The order matters: with nothing hidden, the flag must stay false, or it would be set without a
  // queued call to clear it, and later changes would be ignored. Once it is set, further calls add
  // nothing until updateCollections() has run.
  if (!mHiddenItems.empty() && !std::exchange(mAreCollectionsOutdated, true))
    QMetaObject::invokeMethod(
      this, [this] { updateCollections(); }, Qt::QueuedConnection);
}

std::set<CouplingCollection*> Scene::listCollections() const
{
  // Several items may be hidden in the same line. The set names each collection once, so that
  // endBrokenCollections() deletes it once, and it is complete before the first deletion changes
  // what items report.
  std::set<CouplingCollection*> collections;
  for (const Connectable* item : mHiddenItems)
    if (item && item->getCollection())
      collections.insert(item->getCollection());
  return collections;
}

void Scene::endBrokenCollections()
{
  for (CouplingCollection* collection : listCollections())
    if (!collection->isIntact())
      delete collection;
}

void Scene::updateCollections()
{
  mAreCollectionsOutdated = true; // so that lines that end now do not ask for this again
  const lirka::aux::CallOnScopeExit end([this] { mAreCollectionsOutdated = false; });
  // Has to precede the hiding below, which passes over items that still have a collection.
  endBrokenCollections();
  const auto isDisplayed = [](const Connectable* item) {
    return !item || item->getDisplayMode() != Connectable::DisplayMode::HIDE_IN_CONNECTIONS;
  };
  // Also removes the null entries, so the loops below may use each item without asking.
  mHiddenItems.erase(std::remove_if(mHiddenItems.begin(), mHiddenItems.end(), isDisplayed), mHiddenItems.end());
  for (Connectable* item : mHiddenItems)
    if (!item->getCollection() && item->isToBeHidden())
      item->hideInConnections();
  endBrokenCollections(); // Nobody could reach what is hidden in a line without ends.
  // Comes last, when it is settled which items are in a line and which have lost theirs.
  for (Connectable* item : mHiddenItems)
    item->updateVisibility();
}

/// Who means both ends of a line means what it hides.
Scene::Items Scene::withHidden(const Items& items) const
{
  if (mHiddenItems.empty())
    return items;
  Items all = items;
  const std::set<const QGraphicsItem*> chosen(items.begin(), items.end());
  // An end counts when it is a slot whose owner is chosen. With steps A and B chosen and C hidden
  // in a line between them, C is added; with A alone it is not. An end that is no slot never
  // counts.
  const auto isMeant = [&](const GraphicsBase* end) {
    const auto* const slot = dynamic_cast<const DataSlotItem*>(end);
    return slot && chosen.count(slot->getOwner());
  };
  for (Connectable* item : mHiddenItems)
    if (const CouplingCollection* const line = item ? item->getCollection() : nullptr;
        line && isMeant(line->getSource()) && isMeant(line->getTarget()) && !chosen.count(item))
      all.push_back(item);
  return all;
}

// Creating elements

ElementPtr Scene::createElement(const GroupPtr& group, const std::string& classId, const QPointF& position)
{
  // Takes what follows the last dot, or the whole id when there is none: "vision.EdgeFilter" gives
  // "EdgeFilter", which is then spaced out for users.
  const std::string className = classId.substr(classId.rfind('.') + 1);
  return createElement(group, classId, lirka::aux::camelCaseToSpaces(className), position);
}

ElementPtr Scene::createElement(const GroupPtr& group, const std::string& classId, const std::string& name,
                                const QPointF& position)
{
  try
  {
    // The wanted name may be taken in this group, so the element is both created and fetched under
    // the free one.
    const std::string uniqueName = group->getFreeName(name);
    group->create(classId, uniqueName);
    const ElementPtr element = group->getElement(GroupPath(uniqueName));
    // Elements that a file has brought have been asked to compute, and so show what they lack.
    if (const auto step = boost::dynamic_pointer_cast<Step>(element); step && !step->isLooped())
      step->onTrigger(ArgumentsPtr(), TriggerPtr());
    // No item is made here; if one has been entered for the element by now, it is moved to the
    // position.
    if (Element* const item = getGraphicsItemFor(element))
      item->setPos(position);
    return element;
  }
  catch (const lirka::aux::ExceptionBase&)
  {
    // Gets no argument, so it has to be called while the exception is being handled. Exceptions of
    // other kinds pass on to the caller.
    showCurrentException();
    return ElementPtr();
  }
}

void Scene::place(const ElementPtr& element, const QPointF& position)
{
  Element* const item = getGraphicsItemFor(element);
  if (auto* const group = dynamic_cast<Group*>(item))
  {
    // Places that the group already has are kept; only without them is it laid out anew. The lines
    // inside follow once that is done.
    if (!group->hasPlacesInside())
      group->arrangeInside();
    restoreLinesInside(*this, group->getGroup());
  }
  if (item)
    item->setPos(position);
}

// Selection

void Scene::itemSelected()
{
  const Items selected = selectedItems();
  // An empty selection is not announced, so a click on empty ground in one scene leaves the
  // selection in the others alone.
  if (!selected.isEmpty())
    Q_EMIT getMainScene()->usersSelectedIn(this);
  for (QGraphicsItem* item : selected)
    if (auto* const base = dynamic_cast<GraphicsBase*>(item))
      base->updateResizeHandles(selected.size() == 1);
  QGraphicsItem* const only = selected.size() == 1 ? selected.first() : nullptr;
  // Tells null for none, for several, and for a sole item that is no element. It has to be emitted
  // before collectionSelected, which would otherwise be followed at once by this null.
  Q_EMIT elementSelected(dynamic_cast<Element*>(only));
  if (const auto* const collection = dynamic_cast<const CouplingCollection*>(only))
    Q_EMIT collectionSelected(collection);
}

/// So that nobody deletes or copies what was selected elsewhere before.
void Scene::deselectFor(const Scene* other)
{
  if (other == this)
    return;
  const QSignalBlocker blocker(this); // It has nothing else to show instead.
  selectNone();
}

// Passing all items is fine, since Qt does not select those that are hidden, disabled or not
// selectable.
void Scene::selectAll() { select(items()); }

void Scene::select(const Items& items)
{
  {
    const QSignalBlocker blocker(this); // All is looked at once, not again for each item.
    for (QGraphicsItem* item : items)
      item->setSelected(true);
  }
  mView->setFocus(); // Only the mouse brings it by itself, and keys delete what is selected.
  // Otherwise an item with the keyboard focus, such as a note being written, could accept the
  // Delete key, and keyPressEvent() would leave the selection as it is.
  setFocusItem(nullptr);
  // The blocker has ended with its block, so this reaches itemSelected(), once for all items.
  Q_EMIT selectionChanged();
}

void Scene::selectNone() { clearSelection(); }

// Events

/// The toolkit asks the view in a container only once the mouse has moved there.
void Scene::helpEvent(QGraphicsSceneHelpEvent* event)
{
  if (const QString toolTip = toolTipAt(event->scenePos()); !toolTip.isEmpty())
    return QToolTip::showText(event->screenPos(), toolTip, event->widget());
  QGraphicsScene::helpEvent(event); // The buttons of a container explain themselves.
  event->accept();                  // Else the toolkit explains what a container hides.
}

QString Scene::toolTipAt(const QPointF& scenePosition) const
{
  // Qt lists the topmost item first, so the first text found belongs to what users see. Texts are
  // brought up to date just before they are read.
  for (QGraphicsItem* item : items(scenePosition))
  {
    if (auto* const base = dynamic_cast<GraphicsBase*>(item))
      base->updateToolTip();
    if (!item->toolTip().isEmpty())
      return item->toolTip();
    if (const auto* const container = dynamic_cast<const GroupContainerItem*>(item))
    {
      const Scene& shown = *container->getGroupWidget()->getGroup()->getScene();
      const QPointF place = container->mapToGroup(scenePosition);
      // The container shows only a part of its scene. A place that is scrolled out of its view
      // explains nothing, and the search ends here either way, without going on to what lies
      // behind the container.
      const bool isVisible = shown.mView->viewport()->rect().contains(shown.mView->mapFromScene(place));
      return isVisible ? shown.toolTipAt(place) : QString();
    }
  }
  return {};
}

void Scene::keyPressEvent(QKeyEvent* event)
{
  event->ignore(); // until an item takes it, such as a note that is being written
  QGraphicsScene::keyPressEvent(event);
  const bool isDeletion = event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace;
  // The base class has offered the key to the focused item by now, so an accepted event is no
  // longer meant for the selection.
  if (event->isAccepted() || !isDeletion || mLine || mIsDragging) // Users hold with the mouse what would go.
    return;
  // Holding Control deletes without asking first.
  deleteSelectedElements(event->modifiers() & Qt::ControlModifier);
  event->accept();
}

// What no item takes is for the root group, whose own item lies in no scene.

void Scene::dragEnterEvent(QGraphicsSceneDragDropEvent* event)
{
  QGraphicsScene::dragEnterEvent(event);
  if (mRootGroup)
    mRootGroup->dragEnterEvent(event);
}

void Scene::dragMoveEvent(QGraphicsSceneDragDropEvent* event)
{
  QGraphicsScene::dragMoveEvent(event);
  if (!event->isAccepted() && mRootGroup)
    mRootGroup->dragMoveEvent(event);
}

void Scene::dropEvent(QGraphicsSceneDragDropEvent* event)
{
  // Makes the check below tell whether an item took this drop; a flag still set from before would
  // keep it from the root group.
  event->ignore();
  QGraphicsScene::dropEvent(event);
  if (!event->isAccepted() && mRootGroup)
    mRootGroup->dropEvent(event);
}
}

#include "processing/gui/moc_Scene.cpp"
