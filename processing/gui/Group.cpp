/*
 * Keeps the item of a group in step with the processing group it shows. bind() subscribes to that
 * group's signals, and the handlers here make, place, rename and delete the items of its elements
 * in the scene. Edits such as duplicate() and addElements() therefore change the processing group
 * first and look up the resulting items afterwards. What users see of an element travels as a
 * configuration node: it is written from the old item, or stored ahead of time, and read into the
 * new one.
 */
#include "processing/gui/Group.h"

#include "auxiliaries/Log.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Trigger.h"
#include "processing/elementNames.h"
#include "processing/gui/Connection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Decoration.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/MissingStepItem.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"
#include "processing/gui/missingSteps.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

#include <QGraphicsTextItem>
#include <QTextDocument>

namespace lirka::proc::gui
{
using lirka::aux::BoolParameter;
using lirka::aux::DoubleParameter;
using lirka::aux::Parameter;

Group::Group(QMainWindow* mainWindow, Scene* scene, double width, double height, const GroupPtr& group)
  : Connectable(width, height, GRAPHICS_GROUP_GROUP, mainWindow),
    mpScene(scene),
    mpNameDisplay(new QGraphicsTextItem(this)),
    mSmartMode(new BoolParameter(this, "smart mode", false)),
    mIsCollapsed(new BoolParameter(this, "collapsed", false)),
    mGeometryLocked(new BoolParameter(this, "lock geometry", false)),
    mUncollapsedWidth(new DoubleParameter(this, "uncollapsed width", width)),
    mUncollapsedHeight(new DoubleParameter(this, "uncollapsed height", height))
{
  setFlags(flags() | ItemIsMovable | ItemIsSelectable);
  setAcceptDrops(true);
  QTextOption breaksLongWords;
  breaksLongWords.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
  mpNameDisplay->document()->setDefaultTextOption(breaksLongWords);
  // bind() dereferences its argument, so a null group is replaced here. It also brings the item up
  // to date by itself, and the parameters are connected only afterwards.
  bind(group ? group : boost::make_shared<proc::Group>());
  connect(mSmartMode.get(), &Parameter::valueChanged, this, &Group::applySmartMode);
  connect(mIsCollapsed.get(), &Parameter::valueChanged, this, &Group::updateCollapsedness);
  connect(mGeometryLocked.get(), &Parameter::valueChanged, this, &Group::geometryLockChanged);
}

Group::~Group()
{
  // This may hold the last pointer to the group, whose elements then leave it while the item is half gone.
  QObject::disconnect(mGroup.get(), nullptr, this, nullptr);
  // These connections are not made through QObject, so the disconnect() above does not reach them.
  mGroupRelay.dropConnections();
  if (Scene* const scene = getArchitectureScene())
    scene->removeGroupItem(this);
}

// The group must not be null, since only the constructor replaces a missing one. Subscriptions to
// the old group end while mGroup still points to it, and the item expands before the new group is
// bound.
void Group::setGroup(const GroupPtr& group)
{
  QObject::disconnect(mGroup.get(), nullptr, this, nullptr);
  mGroupRelay.dropConnections();
  mIsCollapsed->setValue(false);
  bind(group);
}

// Signals tell only of later changes, so the present state is fetched by calling the handlers
// directly. Items for elements that the group already has are not made here but in
// addElementsToGroup().
void Group::bind(const GroupPtr& group)
{
  mGroup = group;
  setElement(group);
  setConnectable(group);
  linkedChanged(group->isLinked());
  groupNameChanged();
  updateCollapsedness();
  connect(group->getParameter("name").get(), &Parameter::valueChanged, this, &Group::groupNameChanged);
  connect(group.get(), &proc::Group::loopedChanged, this, [this] {
    updateDecorations();
    updateTriggerColorState();
    if (mpScene) // whose lines hide no looped elements
      mpScene->updateCollectionsLater();
  });
  connect(group.get(), &proc::Group::stepNameChanged, this,
          [this](const std::string& from, const std::string& to) { elementNameChanged(from, to); });
  // Collects the connections in the relay, so that the destructor and setGroup() can end them
  // together with dropConnections().
  const auto keep = [this](const auto& connection) { mGroupRelay.keep(connection); };
  keep(group->connectToLinkedChangedSignal(mGroupRelay.each([this](bool isLinked) { linkedChanged(isLinked); })));
  keep(
    group->connectToLastReadConfigurationChangedSignal(mGroupRelay.each([this] { lastReadConfigurationChanged(); })));
  keep(group->connectToSlotRenamedSignal(
    mGroupRelay.each([this](unsigned int role, const std::string& from, const std::string& to) {
      // The root group's item keeps the plot groups of the whole architecture, hence the full
      // path. There may be no scene or no root yet, and then there is nothing to rename.
      if (mpScene && mpScene->getRootGroup())
        mpScene->getRootGroup()->renameSlotInPlotGroups(mGroup->getFullPath(), role, from, to);
    })));
  keep(group->connectToNewElementAddedSignal(
    mGroupRelay.each([this](const ElementPtr& element) { processElementAddedSignal(element); })));
  keep(group->connectToElementRemovedSignal(
    mGroupRelay.each([this](const ConstElementPtr& element) { processElementRemovedSignal(element); })));
  keep(group->connectToDataConnectionChangedSignal(
    mGroupRelay.each([this](const ConstDataSlotPtr& source, const ConstDataSlotPtr& target, Change change) {
      checkDataConnection(source, target, change);
    })));
  keep(group->connectToTriggerConnectionChangedSignal(
    mGroupRelay.each([this](const TriggerPtr& trigger, const TriggerablePtr& triggerable, bool isAdded) {
      checkTriggerConnection(trigger, triggerable, isAdded);
    })));
}

void Group::setScene(Scene* scene)
{
  // An item never changes from one living scene to another. As mpScene is a QPointer, it reads
  // null again once its scene is destroyed.
  LIRKA_ASSERT(this->mpScene == scene || this->mpScene == NULL);
  mpScene = scene;
}

// False without a scene, even for an item that becomes the root later.
bool Group::isRootGroup() const { return mpScene && mpScene->getRootGroup().get() == this; }

void Group::reset() { mGroup->callReset(); }

void Group::openGroupContainer()
{
  constexpr double DISTANCE = 20;
  auto* const container = new GroupContainerItem(this);
  // The item's own coordinates start at its upper left corner: with a height of 100, the container
  // is placed at y = 120 of the group and mapped from there to the scene.
  container->setPos(mapToScene(QPointF(0, height() + DISTANCE)));
  mpScene->addItem(container); // in its place, since moving it there would count as a change of the architecture
  // The container is also the context of the queued call, which is dropped if the container is
  // deleted before its turn comes.
  if (View* const view = mpScene->getParentView()) // which learns of the new bounds of its scene first
    QMetaObject::invokeMethod(
      container, [view, container] { view->ensureVisible(container); }, Qt::QueuedConnection);
}

// Called by bind() as well as by the signal, so it may run twice with the same value. The
// decoration pointer tells whether there is something to add or remove.
void Group::linkedChanged(bool isLinked)
{
  setOutlineColor(isLinked ? QColor(0, 0, 128) : mDefaultOutlineColor);
  if (isLinked && !mLinkedDecoration)
    addDecoration(mLinkedDecoration = boost::make_shared<Decoration>(
                    this, ":/decorations/linked.svg",
                    "This is a linked group, i.e., it will be loaded from its original file every time the "
                    "architecture is loaded.",
                    Qt::white));
  if (!isLinked && mLinkedDecoration)
    removeDecoration(std::exchange(mLinkedDecoration, nullptr));
  setResizeable(!isLinked && !isCollapsed());
  // Reaches only items that are children now; processElementAddedSignal() takes care of those that
  // come later. Slot items are left out.
  for (QGraphicsItem* child : childItems())
    if (auto* const item = dynamic_cast<GraphicsBase*>(child); item && !dynamic_cast<DataSlotItem*>(child))
      item->setReadOnly(isLinked);
}

// Elements

void Group::itemSceneHasChanged()
{
  // This is also called when the item leaves its scene, and scene() is null then. The root's item
  // never enters one, so its elements need an explicit call of addElementsToGroup().
  if (scene())
    addElementsToGroup();
}

void Group::addElementsToGroup()
{
  // The loop runs over a copy, which stays valid if handling an element changes the group's own
  // map. Elements that are shown already are skipped by makeItemFor(), so repeated calls do no
  // harm.
  for (const auto& [name, element] : proc::Group::ElementMap(mGroup->getElements()))
    processElementAddedSignal(element);
}

void Group::setNextElementUiConfiguration(const ElementPtr& element, const lirka::aux::ConfigurationNode& configuration)
{
  // Has to happen before the element is added to the group, because takeStoredConfiguration()
  // looks for it then. The key is a plain pointer and does not keep the element alive.
  mNextElementUiConfigurations[element.get()] = configuration;
}

// Connectors of the group are shown by single slot items, which this item lists itself. Other
// elements are looked up in the scene, which makes their items.
GraphicsBase* Group::makeItemFor(const ElementPtr& element)
{
  const auto addConnector = [this](std::vector<DataSlotItem*>& items, const DataSlotPtr& slot) {
    auto* const item = new DataSlotItem(nullptr, slot);
    mpScene->addItem(item);
    items.push_back(item);
    return item;
  };
  if (const auto source = boost::dynamic_pointer_cast<sources::GroupSource>(element))
  {
    // Seen from inside, an input of the group is a source, so its output slot is what inner lines
    // start from. For a sink it is the other way round.
    const DataSlotPtr slot = source->getOutputSlot("output");
    return getSourceConnectorItem(slot) ? nullptr : addConnector(mSourceConnectorItems, slot);
  }
  if (const auto sink = boost::dynamic_pointer_cast<sinks::GroupSink>(element))
  {
    const DataSlotPtr slot = sink->getInputSlot("input");
    return getSinkConnectorItem(slot) ? nullptr : addConnector(mSinkConnectorItems, slot);
  }
  if (mpScene->getGraphicsItemFor(element))
    return nullptr;
  if (const auto step = boost::dynamic_pointer_cast<Step>(element))
    mpScene->addProcessingStep(step, QPointF());
  else if (const auto group = boost::dynamic_pointer_cast<proc::Group>(element))
    mpScene->addGroup(QPointF(), group);
  else if (const auto trigger = boost::dynamic_pointer_cast<Trigger>(element))
    mpScene->addTrigger(trigger, QPointF());
  // Still null for an element that is neither step, group nor trigger; the caller then stops.
  return mpScene->getGraphicsItemFor(element);
}

void Group::processElementAddedSignal(const ElementPtr& element)
{
  if (!mpScene)
    return;
  GraphicsBase* const item = makeItemFor(element);
  if (!item)
    return;
  // Items of the root's elements stay without a parent, as the root's item is not in the scene
  // itself.
  if (scene() && !isRootGroup())
    item->setParentItem(this);
  if (mGroup->isDefinedElsewhere())
    item->setReadOnly(true);
  takeStoredConfiguration(element, item);
  if (dynamic_cast<DataSlotItem*>(item))
    updateConnectorPositions();
  if (isCollapsed())
    item->hide();
  // Comes before the item updates its colours below, so that these are not taken from a cache that
  // lacks the new trigger.
  if (boost::dynamic_pointer_cast<Trigger>(element))
    clearTriggerColorCache();
  if (auto* const connectable = dynamic_cast<Connectable*>(item))
    connectable->updateTriggerColorState();
  if (auto* const group = dynamic_cast<Group*>(item)) // which may have been elsewhere before
    group->restoreConnections();
  mpScene->emitSceneChanged();
}

// A configuration stored for this very element wins. Otherwise an Element is restored from what
// the group last read, and an item of another kind keeps its defaults.
void Group::takeStoredConfiguration(const ElementPtr& element, GraphicsBase* item)
{
  const auto stored = mNextElementUiConfigurations.find(element.get());
  auto* const known = dynamic_cast<Element*>(item);
  if (stored == mNextElementUiConfigurations.end() && known) // It may come from a file that has been read just now.
    return restoreElement(mGroup->getLastReadConfiguration(), *known);
  if (stored == mNextElementUiConfigurations.end())
    return;
  item->readConfiguration(stored->second);
  // Used only once. An entry left behind could also be applied to a later element that happens to
  // get the same address.
  mNextElementUiConfigurations.erase(stored);
}

void Group::processElementRemovedSignal(const ConstElementPtr& element)
{
  if (!mpScene)
    return;
  mpScene->emitSceneChanged();
  if (boost::dynamic_pointer_cast<const sources::GroupSource>(element))
    return removeConnectorItem(true, element->getName());
  if (boost::dynamic_pointer_cast<const sinks::GroupSink>(element))
    return removeConnectorItem(false, element->getName());
  // Deleting null does nothing, so an element without an item needs no check. Children of a
  // graphics item are destroyed with it, which covers the contents of a nested group.
  delete mpScene->getGraphicsItemFor(element);
  if (boost::dynamic_pointer_cast<const Trigger>(element))
    clearTriggerColorCache();
}

void Group::elementNameChanged(const std::string& from, const std::string& to)
{
  // The element bears its new name by now, so only that one finds it.
  const ElementPtr element = mGroup->getElement(GroupPath(to));
  // Swaps the last part of a path. With "gain" renamed to "gain2", a path of 11 characters loses
  // its last 5, keeps the first 6 and gets "gain" appended.
  const auto formerOf = [&](const std::string& path) { return path.substr(0, path.size() - to.size()) + from; };
  for (GroupPtr group = mGroup; group; group = group->getGroup()) // Steps whose classes are missing stay connected.
  {
    // Each group around the element has a last read configuration of its own, so the path is
    // determined anew as seen from each of them, up to the root.
    const std::string path = group->findPath(ConstElementPtr(element));
    renameInFile(group->getLastReadConfiguration(), formerOf(path), path);
  }
  const std::string path = element->getFullPath();
  if (mpScene && mpScene->getRootGroup())
    mpScene->getRootGroup()->renameInPlotGroups(formerOf(path), path);
  if (mpScene)
    mpScene->emitSceneChanged();
  if (mGroup->hasConnector(to)) // which may have changed places with others
    updateConnectorPositions();
  if (boost::dynamic_pointer_cast<Trigger>(element))
    clearTriggerColorCache();
  // A new group name changes the full paths of everything inside, so titles are updated for all
  // items and not just for this one.
  if (mpScene && boost::dynamic_pointer_cast<proc::Group>(element))
    for (Connectable* item : mpScene->getConnectableItems())
      item->updatePlotTitles();
}

Element* Group::duplicate(const QPointF& position, const std::string& elementName, const std::string& newName)
{
  const ElementPtr original = mGroup->getElement(GroupPath(elementName));
  // The copy's item already exists when this returns, made by processElementAddedSignal(). The
  // name comes from the group's answer, since newName may be empty.
  const ElementPtr copy = mGroup->getElement(GroupPath(mGroup->duplicate(elementName, newName)));
  Element* const item = mpScene->getGraphicsItemFor(copy);
  lirka::aux::ConfigurationNode look;
  mpScene->getGraphicsItemFor(original)->writeConfiguration(look);
  item->readConfiguration(look);
  // Set last, because the look comes from the original and could bring its place along.
  item->setPos(position);
  return item;
}

// Moving elements here

bool Group::canAddAny(const QList<QGraphicsItem*>& items) const
{
  const auto canAdd = [this](const QGraphicsItem* item) {
    const auto* const connectable = dynamic_cast<const Connectable*>(item);
    return connectable && connectable->getElement()->getGroup() != mGroup;
  };
  // One suitable item is enough, so a mixed selection passes. An empty list does not.
  return !mGroup->isDefinedElsewhere() && std::any_of(items.begin(), items.end(), canAdd);
}

// Puts children before their parent: a group G with steps A and B yields A, B, G. addElements()
// walks the list backwards, so that G is put back before B and A.
void Group::collectMoved(Element* item, std::list<MovedElement>& moved)
{
  for (QGraphicsItem* child : item->childItems())
    if (auto* const element = dynamic_cast<Element*>(child))
      collectMoved(element, moved);
  moved.push_back({item->getElement(), item->scenePos(), {}, {}});
  item->writeConfiguration(moved.back().configuration);
}

// Call this before the move and the result after it. The result refers to the list itself, which
// must live until then, while the paths are copied into it.
std::function<void()> Group::keepWindows(std::list<MovedElement>& moved) const
{
  std::map<ElementPtr, std::string> paths;
  for (MovedElement& entry : moved)
  {
    paths[entry.element] = entry.element->getFullPath();
    // The old item is about to be deleted, so its windows are taken from it first. The new item,
    // found by the same element, adopts them later.
    if (auto* const item = dynamic_cast<Connectable*>(mpScene->getGraphicsItemFor(entry.element)))
      entry.windows = item->releaseWindows();
  }
  return [this, &moved, paths] {
    for (const MovedElement& entry : moved)
      if (auto* const item = dynamic_cast<Connectable*>(mpScene->getGraphicsItemFor(entry.element)))
        item->adoptWindows(entry.windows);
    for (const auto& [element, path] : paths)
      mpScene->getRootGroup()->renameInPlotGroups(path, element->getFullPath());
  };
}

namespace
{
// Logs a warning whenever the answer is yes, so ask only once for each element.
bool staysWithMissingStep(proc::Element& element)
{
  const bool stays = isJoinedToMissingStep(*element.getGroup(), element.getName());
  if (stays)
    lirka::aux::Singleton<lirka::aux::Log>::getInstance()->warning(
      "Element " + element.getName() + " is connected to a step whose class is missing and stays in its group.",
      "lirka::proc::gui::Group::addElements()");
  return stays;
}
}

// An item of an unknown kind throws before anything has been changed. Lines may be among the items
// but are passed over, since keepLines() and restoreLines() look after them.
void Group::addElements(const std::list<QGraphicsItem*>& items)
{
  std::list<MovedElement> moved;
  std::list<ElementPtr> elements;
  for (QGraphicsItem* item : items)
  {
    auto* const element = dynamic_cast<Element*>(item);
    if (!element && !dynamic_cast<Connection*>(item))
      LIRKA_THROW(lirka::aux::UnhandledTypeException,
                  "lirka::proc::gui::Group::addElements cannot handle this type of QGraphicsItem.");
    if (!element || staysWithMissingStep(*element->getElement()))
      continue;
    collectMoved(element, moved);
    // Only the given elements are moved, as their contents come along. The moved list holds those
    // contents too, because their items are made anew as well.
    elements.push_back(element->getElement());
  }
  mHoldFitToContents = true;
  // Lifts the hold at the end of the function, after the items have been put back, and also when
  // something throws.
  const lirka::aux::CallOnScopeExit release([this] { mHoldFitToContents = false; });
  const std::map<ElementPtr, std::string> formerNames = makeNamesFree(elements);
  const auto restoreLines = keepLines(*mpScene);
  {
    // Runs at the end of this block, even after an exception. By then refused elements have their
    // former names back, so the plot groups get the final paths.
    const lirka::aux::CallOnScopeExit bringWindows(keepWindows(moved));
    mGroup->add(elements);
    for (const auto& [element, name] : formerNames)
      if (element->getGroup() != mGroup) // It was refused.
        element->setName(name);
  }
  for (auto element = moved.rbegin(); element != moved.rend(); ++element) // outer items before those inside them
    putBack(*element);
  restoreLines();
  if (isCollapsed())
    updateCollapsedness(); // hides what has come
}

namespace
{
/// The architecture would make another default thread as soon as this one had a new name.
bool hasFixedName(const proc::Element& element)
{
  // Both conditions count: an element of this name in a nested group may be renamed.
  return element.getName() == DEFAULT_THREAD && element.getGroup()->isRoot();
}
}

std::map<ElementPtr, std::string> Group::makeNamesFree(const std::list<ElementPtr>& elements) const
{
  std::map<ElementPtr, std::string> formerNames;
  // Renames only where there is a clash. Elements that are already in this group are left out,
  // since they would clash with themselves.
  for (const ElementPtr& element : elements)
    if (mGroup->nameExists(GroupPath(element->getName())) && element->getGroup() != mGroup && !hasFixedName(*element))
    {
      // Noted before setName(), after which the old name is gone. addElements() needs it for
      // elements that the group refuses.
      formerNames.emplace(element, element->getName());
      element->setName(mGroup->getFreeName(element->getName()));
    }
  return formerNames;
}

void Group::putBack(const MovedElement& moved)
{
  // Looked up anew, as the item from which the entry was collected may have been deleted by the
  // move.
  Element* const item = mpScene->getGraphicsItemFor(moved.element);
  if (!item)
    return;
  item->readConfiguration(moved.configuration);
  // A position counts from the parent. If the parent lies unscaled at (100, 50) in the scene and
  // the element was at (130, 70), it gets (30, 20). Without a parent, scene coordinates apply
  // directly.
  if (moved.element->getGroup() == mGroup) // What lies in it has its place there already.
    item->setPos(item->parentItem() ? item->parentItem()->mapFromScene(moved.scenePosition) : moved.scenePosition);
}
}

#include "processing/gui/moc_Group.cpp"
