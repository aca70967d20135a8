/*
 * Shows an element of the architecture as an item with an icon, slots at its sides and
 * decorations, and keeps them in step with the element. setConnectable() builds these parts and
 * then follows the element's signals through mRelay; as news can arrive late, the slot handlers
 * compare it with what exists. Slot items are stored by role and name, and
 * updateDataSlotPositions() stacks them. An item with one line in and one out can also vanish into
 * a CouplingCollection, a line that stands for the hidden elements, which setCollection() tells
 * the item about.
 */
#include "processing/gui/Connectable.h"

#include "processing/Connectable.h"
#include "processing/ElementDeclaration.h"
#include "processing/Group.h"
#include "processing/exceptions.h"
#include "processing/gui/ConnectableIconView.h"
#include "processing/gui/Connection.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Decoration.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"

#include <cmath>

namespace lirka::proc::gui
{
namespace
{
// The edge of a slot item at magnetic scale 1. Together with the gap, slots of normal size follow
// each other every 14 units.
constexpr double SLOT_SIZE = 12;
constexpr double SLOT_GAP = 2;
// These roles get slot items. isRoleDisplayed() must name the same ones, or slots added later
// would be treated differently from those present at the start.
const unsigned int DISPLAYED_ROLES[] = {DataRole::INPUT, DataRole::OUTPUT};
}

void Connectable::DisplayMode::construct(lirka::aux::EnumBase& table)
{
  table.def({ICON_AND_TEXT, "ICON_AND_TEXT", "icon and text"});
  table.def({ICON_ONLY, "ICON_ONLY", "icon only"});
  table.def({HIDE_IN_CONNECTIONS, "HIDE_IN_CONNECTIONS", "hide in connections"});
}

Connectable::Connectable(double width, double height, unsigned int group, QMainWindow* mainWindow)
  : Element(width, height, group, GRAPHICS_GROUP_NONE, BASE_SHAPE_ROUNDED_RECT),
    mMainWindow(mainWindow)
{}

Connectable::~Connectable()
{
  closeAllPlots();
  hideTriggerChains();
  // The line that hides this item must not outlive it. Without such a line the pointer is null and
  // nothing happens.
  delete mCollection;
  mDecorations.clear();
}

// Can replace an earlier element. Its connections are dropped first, so that its news no longer
// changes an item that shows another element. The element must not be null and needs an
// ElementDeclaration, as both are used unchecked.
void Connectable::setConnectable(const ConnectablePtr& connectable)
{
  mRelay.dropConnections();
  mConnectable = connectable;
  mDeclaration = boost::dynamic_pointer_cast<const ElementDeclaration>(
    lirka::aux::Singleton<ElementDeclarationManager>::getInstance()->getDeclarationOf(connectable));
  // The new view is stored before the old one is deleted, so mIconView does not point to a deleted
  // view in between.
  delete std::exchange(mIconView, mDeclaration->makeIconView());
  mIconView->setParentItem(this);
  mIconView->setConnectable(connectable);
  // Makes items for the slots that exist now. Later ones come through the signals that the next
  // call connects.
  addDataItems();
  followConnectable();
  mDecorations.clear();
  // Every group would show this badge: the palette advises against the class, not against groups.
  if (mDeclaration->isDeprecated() && !boost::dynamic_pointer_cast<proc::Group>(connectable))
    addDecoration(Decoration::ofDeprecation(this, mDeclaration->getDeprecationDescription()));
  updateDecorations();
  updateTriggerColorState();
}

void Connectable::followConnectable()
{
  using Role = unsigned int;
  using Name = std::string;
  // The slot handlers need the names of each single change. Those passed to latest() take no
  // arguments and read the state when they run, so for them only the last change matters.
  mRelay.keep(mConnectable->connectToSlotAddedSignal(
    mRelay.each([this](Role role, const Name& name) { slotAdded(role, name); })));
  mRelay.keep(mConnectable->connectToSlotRemovedSignal(
    mRelay.each([this](Role role, const Name& name) { slotRemoved(role, name); })));
  mRelay.keep(mConnectable->connectToSlotRenamedSignal(
    mRelay.each([this](Role role, const Name& from, const Name& to) { slotRenamed(role, from, to); })));
  mRelay.keep(mConnectable->connectToCommentChangedSignal(mRelay.latest([this] { updateDecorations(); })));
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(mConnectable);
  if (!triggerable)
    return;
  // A plain pointer: the item keeps the element, which calls under way must not outlast.
  const auto followActivity = [this, element = triggerable.get()] { setLoopedDecorationActive(element->isStarted()); };
  mRelay.keep(triggerable->connectToStartedSignal(mRelay.latest(followActivity)));
  mRelay.keep(triggerable->connectToStoppedSignal(mRelay.latest(followActivity)));
  mRelay.keep(triggerable->connectToLoopedTriggerChangedSignal(mRelay.latest([this] { updateTriggerColorState(); })));
}

Group* Connectable::getGuiGroup() const
{
  const Scene* const scene = getArchitectureScene();
  if (!scene)
    return nullptr;
  const GroupPtr group = getElement()->getGroup();
  // The root group is compared first, because it is the group the scene itself shows. Other groups
  // are looked up among the scene's items.
  return scene->getRootGroup() && scene->getRootGroup()->getGroup() == group ? scene->getRootGroup().get()
                                                                             : scene->getGroupFor(group);
}

std::string Connectable::getNameForTitle() const { return mConnectable->getFullPath(); }

// Slots

bool Connectable::isRoleDisplayed(unsigned int role) { return role == DataRole::INPUT || role == DataRole::OUTPUT; }

// Gives the slots in the order in which they are displayed, and none if there is no element or the
// element lacks the role. The list is a copy, so sorting leaves the element's own order alone.
// Names are compared as plain text: "out10" comes before "out2".
Connectable::DataSlots Connectable::slotsOf(unsigned int role) const
{
  if (!mConnectable || !mConnectable->hasSlotForRole(role))
    return {};
  DataSlots slots = mConnectable->getOrderedDataSlots(role);
  // Files list connectors by name. In another order, copies of a group would be easy to wire wrongly.
  if (dynamic_cast<const proc::Group*>(mConnectable.get()))
    std::sort(slots.begin(), slots.end(),
              [](const DataSlotPtr& left, const DataSlotPtr& right) { return left->getName() < right->getName(); });
  return slots;
}

void Connectable::addDataItems()
{
  for (const auto& [role, items] : mSlotItems)
    for (const auto& [name, item] : items)
      delete item;
  mSlotItems.clear();
  for (const unsigned int role : DISPLAYED_ROLES)
    for (const DataSlotPtr& slot : slotsOf(role))
      addDataItemFor(slot);
  updateAttachedItems();
}

void Connectable::addDataItemFor(const DataSlotPtr& slot)
{
  // A reference into the map, so that assigning to it stores the item. For a new name the entry
  // starts as null, which delete accepts. An item left from another slot of the same name is
  // replaced.
  DataSlotItem*& item = mSlotItems[slot->getRole()][slot->getName()];
  if (item && item->getSlot() == slot) // which may have its lines already
    return;
  delete item;
  item = new DataSlotItem(this, slot);
  item->setReadOnly(isReadOnly());
}

void Connectable::slotAdded(unsigned int role, const std::string& name)
{
  if (!isRoleDisplayed(role) || !mConnectable->hasSlot(role, name)) // gone again before the news arrived
    return;
  addDataItemFor(mConnectable->getSlot(role, name));
  updateAttachedItems();
  if (Scene* const scene = getArchitectureScene()) // whose lines hide what has a single input and output
    scene->updateCollectionsLater();
}

// Roles that are not displayed have no items and end at the first check. The remaining slots move
// up, since positions are computed from those the element still has.
void Connectable::slotRemoved(unsigned int role, const std::string& name)
{
  const auto items = mSlotItems.find(role);
  if (items == mSlotItems.end())
    return;
  const auto item = items->second.find(name);
  if (item != items->second.end())
  {
    delete item->second;
    items->second.erase(item);
  }
  updateDataSlotPositions(true);
  if (Scene* const scene = getArchitectureScene())
    scene->updateCollectionsLater();
}

void Connectable::slotRenamed(unsigned int role, const std::string& oldName, const std::string& newName)
{
  const auto items = mSlotItems.find(role);
  if (items == mSlotItems.end())
    return;
  // Takes the entry out of the map with its item intact. The item is only filed under another key,
  // so it keeps its lines, which deleting and making it anew would not ensure.
  auto renamed = items->second.extract(oldName);
  if (renamed.empty()) // made under the new name already
    return;
  renamed.key() = newName;
  items->second.insert(std::move(renamed));
  // In groups, slots are sorted by name, so a new name can change the places of several slots.
  updateAttachedItems();
}

DataSlotItem* Connectable::findSlotItem(unsigned int role, const std::string& name) const
{
  const auto items = mSlotItems.find(role);
  if (items == mSlotItems.end())
    return nullptr;
  const auto item = items->second.find(name);
  return item == items->second.end() ? nullptr : item->second;
}

DataSlotItem* Connectable::getSlotItem(unsigned int role, const std::string& name) const
{
  // Called only for its exception: a role without items is reported as such and not as an unknown
  // name.
  getSlotItems(role);
  DataSlotItem* const item = findSlotItem(role, name);
  if (!item)
    LIRKA_THROW(lirka::aux::InvalidNameException, "No slot item named \"" + name + "\" found for role "
                                                    + DataRole::type().get(role).prettyString() + " in \""
                                                    + mConnectable->getName() + "\".");
  return item;
}

const Connectable::SlotItems& Connectable::getSlotItems(unsigned int role) const
{
  const auto items = mSlotItems.find(role);
  if (items == mSlotItems.end())
    LIRKA_THROW(InvalidRoleException, "No slot items stored for role " + DataRole::type().get(role).prettyString()
                                        + " in " + mConnectable->getName() + ".");
  return items->second;
}

// Counts items, not the slots of the element, and gives 0 where getSlotItems() would throw.
unsigned int Connectable::getNumberOfSlotsFor(unsigned int role) const
{
  const auto items = mSlotItems.find(role);
  return items == mSlotItems.end() ? 0 : static_cast<unsigned int>(items->second.size());
}

// Stacks inputs to the left and outputs to the right, from mSlotOffset downwards. At scale 1 an
// input is 12 wide and lies at x = -14; at scale 2 it is 24 wide and lies at x = -26, so its right
// edge stays at -2 and the next slot starts 26 lower. Without updatePositions only the sizes
// change. A slot whose item has not been made yet takes no space.
void Connectable::updateDataSlotPositions(bool updatePositions)
{
  for (const unsigned int role : DISPLAYED_ROLES)
  {
    double y = mSlotOffset;
    for (const DataSlotPtr& slot : slotsOf(role))
    {
      DataSlotItem* const item = findSlotItem(role, slot->getName());
      if (!item)
        continue;
      const double size = SLOT_SIZE * item->getMagneticScale();
      if (size != item->width() || size != item->height())
        item->setSize(size, size);
      // A grown input reaches outwards.
      if (updatePositions)
        item->setPos(role == DataRole::INPUT ? -SLOT_GAP - size : width() + SLOT_GAP, y);
      y += size + SLOT_GAP;
    }
  }
}

// Enlarges inputs near the given position, the more the closer they are. With width 12, distance
// 31, sensitivity 1 and a largest scale of 3, closeness is 1 - 19 / 38 = 0.5 and the scale 0.5 +
// 0.5 * 3 = 2. With scaling switched off the largest scale is 1, so nothing grows.
void Connectable::magnetizeSlots(const QPointF& scenePosition)
{
  constexpr double RANGE = 50;
  const auto settings = lirka::aux::Singleton<Settings>::getInstance();
  const double most = settings->getDataSlotScalingEnabled() ? settings->getDataSlotScaling() : 1;
  bool isNear = false;
  for (const auto& [name, item] : mSlotItems[DataRole::INPUT])
  {
    const double width = item->width();
    const QPointF difference = item->scenePos() - scenePosition;
    // Not less than the width, so closeness does not exceed 1. As items at RANGE or beyond are
    // skipped below, the width is also less than RANGE there and the divisor is positive.
    const double distance = std::max(std::hypot(difference.x(), difference.y()), width);
    if (distance >= RANGE)
      continue;
    isNear = true;
    const double closeness =
      std::pow(1 - (distance - width) / (RANGE - width), settings->getDataSlotScalingSensitivity());
    item->setMagneticScale(1 - closeness + closeness * most);
  }
  // When the scene has slot positioning enabled, only the sizes are updated here. Without a scene,
  // the positions are too.
  if (isNear)
    updateDataSlotPositions(!getArchitectureScene() || !getArchitectureScene()->getDataSlotPositioningEnabled());
}

void Connectable::demagnetizeSlots()
{
  bool haveGrown = false;
  for (const auto& [name, item] : mSlotItems[DataRole::INPUT])
  {
    haveGrown = haveGrown || item->getMagneticScale() != 1;
    item->setMagneticScale(1);
  }
  // Positions are computed again only if a scale has changed, which spares work for items that
  // were never near.
  if (haveGrown)
    updateDataSlotPositions(!getArchitectureScene() || !getArchitectureScene()->getDataSlotPositioningEnabled());
}

// Display

void Connectable::updateAttachedItems()
{
  updateDataSlotPositions(true);
  updateDecorationPositions();
}

void Connectable::sizeChanged()
{
  updateAttachedItems();
  for (Connection* line : getConnections()) // of threads, which end in the middle
    line->update();
}

void Connectable::setIconBounds(double x, double y, double size)
{
  if (mIconView)
    mIconView->setBounds(x, y, size);
}

void Connectable::setReadOnly(bool readOnly)
{
  GraphicsBase::setReadOnly(readOnly);
  // Comes after the base class has taken the new state, so that canBeDragged() is asked under it.
  // Slot items made later get the state in addDataItemFor().
  setFlag(ItemIsMovable, canBeDragged());
  for (const auto& [role, items] : mSlotItems)
    for (const auto& [name, item] : items)
      item->setReadOnly(readOnly);
}

void Connectable::itemSelected(bool isSelected)
{
  for (const auto& [role, items] : mSlotItems)
    for (const auto& [name, item] : items)
      item->setHighlightedBySelection(isSelected);
}

bool Connectable::supportsDisplayMode(unsigned int mode) const
{
  return mode != DisplayMode::HIDE_IN_CONNECTIONS || canHideInConnections();
}

void Connectable::setDisplayMode(unsigned int mode, bool resize)
{
  mDisplayMode = mode;
  applyDisplayMode(resize);
}

void Connectable::resetDisplayMode(bool resize)
{
  const unsigned int preferred = lirka::aux::Singleton<Settings>::getInstance()->getDefaultDisplayMode();
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(mConnectable);
  // TEXT_FOR_LOOPED gives text only to elements that are triggerable and looped. Resetting does
  // not lead to HIDE_IN_CONNECTIONS, which has to be set explicitly.
  const bool hasText =
    preferred == Settings::StepDisplayMode::ICON_AND_TEXT
    || (preferred == Settings::StepDisplayMode::TEXT_FOR_LOOPED && triggerable && triggerable->isLooped());
  setDisplayMode(hasText ? DisplayMode::ICON_AND_TEXT : DisplayMode::ICON_ONLY, resize);
}

void Connectable::applyDisplayMode(bool resize)
{
  updateVisibility();
  // A hidden item keeps its size, so it is unchanged when it is shown again.
  if (resize && mDisplayMode != DisplayMode::HIDE_IN_CONNECTIONS)
    setSize(mDisplayMode == DisplayMode::ICON_ONLY ? M_ICON_SIZE : 124, M_ICON_SIZE);
  displayModeChanged();
  updateAttachedItems();
  updateConnections();
  QGraphicsItem::update();
  Scene* const scene = getArchitectureScene();
  if (!scene)
    return;
  // Hiding is only a request, which the scene fulfils when the connections allow it. An item that
  // leaves this mode may still be in a collection, so the scene has to update its collections.
  if (mDisplayMode == DisplayMode::HIDE_IN_CONNECTIONS)
    scene->hideWhenPossible(this);
  else if (mCollection)
    scene->updateCollectionsLater();
  Q_EMIT scene->itemPlaced(this);
}

// Hiding in connections

bool Connectable::canHideInConnections() const
{
  const auto triggerable = boost::dynamic_pointer_cast<const Triggerable>(getConnectable());
  const auto hasOne = [this](unsigned int role) { // also while the news of another slot is on its way
    return getNumberOfSlotsFor(role) == 1 && slotsOf(role).size() == 1 && countConnections(role) == 1;
  };
  // A line has two ends, so it can stand only for an element with exactly one connection on each
  // side. A second line at the output, for example, makes this false, and so does a looped
  // trigger.
  return !(triggerable && triggerable->isLooped()) && hasOne(DataRole::INPUT) && hasOne(DataRole::OUTPUT);
}

size_t Connectable::countConnections(unsigned int role) const
{
  size_t count = 0;
  for (const DataSlotPtr& slot : slotsOf(role))
    count += slot->getDataConnections().size();
  return count;
}

/// Null when the element next to this one is not hidden.
CouplingCollection* Connectable::findCollection(unsigned int role) const
{
  // A neighbour that is hidden is represented by its collection, which is then attached to the
  // slot item here in place of an ordinary line. Throws if the role has no items.
  for (const auto& [name, item] : getSlotItems(role))
    for (Connection* connection : item->getConnections())
      if (auto* const collection = dynamic_cast<CouplingCollection*>(connection))
        return collection;
  return nullptr;
}

// Joins this element with hidden neighbours so that one line stands for the whole run. With
// collections on both sides, the element and then the content of the second are appended to the
// first, and the second is deleted. With one, it is extended at the matching end; with none, a new
// one is made. The flag is false only while another append is still to follow.
void Connectable::hideInConnections()
{
  Scene* const scene = getArchitectureScene();
  LIRKA_ASSERT(scene != nullptr);
  CouplingCollection* const before = findCollection(DataRole::INPUT);
  CouplingCollection* const after = findCollection(DataRole::OUTPUT);
  if (before && before == after) // Something must remain of a ring.
    return;
  if (before)
    before->append(mConnectable, !after);
  else if (after)
    return after->prepend(mConnectable, true);
  else
    return (new CouplingCollection(scene))->append(mConnectable, true);
  if (after)
    before->append(after, true);
  delete after;
}

// Null brings the item back. The element's own lines are hidden or shown with it, while
// collections at its slots, which stand for neighbours, are left alone.
void Connectable::setCollection(CouplingCollection* collection)
{
  mCollection = collection;
  setConnectionsVisible(!collection, false);
  updateVisibility();
}

QGraphicsItem* Connectable::findVisible()
{
  // The collection can be invisible itself, in which case the base class decides what to show
  // instead.
  return mCollection && mCollection->isVisible() ? mCollection : Element::findVisible();
}

void Connectable::updateVisibility()
{
  const auto* const group = dynamic_cast<const Group*>(parentItem());
  // Two reasons can hide the item, and both must be gone before it shows: a collection that stands
  // for it and a collapsed group around it.
  setVisible(!mCollection && !(group && group->isCollapsed()));
  if (mCollection)
    setConnectionsVisible(false, false); // Some may be new.
}

void Connectable::setConnectionsVisible(bool visible, bool includeCollections)
{
  for (const auto& [role, items] : mSlotItems)
    for (const auto& [name, item] : items)
      for (Connection* connection : item->getConnections())
        if (includeCollections || !dynamic_cast<CouplingCollection*>(connection))
          connection->setVisible(visible);
}
}

#include "processing/gui/moc_Connectable.cpp"
