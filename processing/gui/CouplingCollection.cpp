/*
 * Draws a chain of hidden elements as one thick line, from the output that feeds the first to the
 * input that the last one feeds. Members are held weakly, and their items point back to the
 * collection that hides them. Once elements have been added, updateSourceAndTargetSlots() looks up
 * both ends from the outer connections of the chain. The line shares its drag nodes with the one
 * into the first element, told by the scene's lineChanged signal. isIntact() checks whether all
 * this still matches the scene.
 */
#include "processing/gui/CouplingCollection.h"

#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/GroupContainerItem.h"
#include "processing/gui/Scene.h"
#include "processing/gui/StepItem.h"
#include "processing/undoRedo/commands/ChangeLook.h"

#include <QGraphicsSceneContextMenuEvent>
#include <QMenu>
#include <QScopedValueRollback>

namespace lirka::proc::gui
{
namespace
{
DataConnectionPtr onlyConnectionOf(const ConnectablePtr& member, unsigned int role)
{
  // Members have to form a plain chain, so exactly one slot in this role with exactly one
  // connection is expected.
  const auto slot_list = member->getOrderedDataSlots(role);
  LIRKA_ASSERT(slot_list.size() == 1);
  const auto& connections = slot_list.front()->getDataConnections();
  LIRKA_ASSERT(connections.size() == 1);
  return connections.front();
}
}

CouplingCollection::CouplingCollection(Scene* scene) : mpScene(scene)
{
  LIRKA_ASSERT(this->mpScene);
  setBaseLineWidth(7);
  // There are no ends yet, so this only sets the mode; the way is found once the ends are known.
  setSmartMode(mpScene->getRootGroup()->getSmartConnection());
  connect(mpScene, &Scene::lineChanged, this, &CouplingCollection::shareNodes);
}

CouplingCollection::~CouplingCollection()
{
  // Another collection may have taken an item over meanwhile and must keep it.
  for (const ConnectablePtr& member : getContents())
    if (Connectable* const item = itemOf(member); item && item->getCollection() == this)
      item->setCollection(nullptr);
  mpScene->updateCollectionsLater(); // Some of them may be hidden in other lines.
}

// The elements

Connectable* CouplingCollection::itemOf(const ConnectablePtr& member) const
{
  return dynamic_cast<Connectable*>(mpScene->getGraphicsItemFor(member));
}

void CouplingCollection::hide(const ConnectablePtr& member)
{
  if (Connectable* const item = itemOf(member))
    item->setCollection(this);
}

void CouplingCollection::append(const ConnectablePtr& member, bool updateEnds)
{
  // With updateEnds false, several members can be added before the ends are looked up from the
  // outer connections.
  mComponents.emplace_back(member);
  hide(member);
  if (updateEnds)
    updateSourceAndTargetSlots();
}

void CouplingCollection::prepend(const ConnectablePtr& member, bool updateEnds)
{
  mComponents.emplace_front(member);
  hide(member);
  if (updateEnds)
    updateSourceAndTargetSlots();
}

void CouplingCollection::append(const CouplingCollection* other, bool updateEnds)
{
  // The items now point to this collection, so the destructor of the other one leaves them alone.
  for (const ConnectablePtr& member : other->getContents())
    append(member, false);
  if (updateEnds)
    updateSourceAndTargetSlots();
}

CouplingCollection::Members CouplingCollection::getContents() const
{
  Members members;
  // Expired members are left out, so the result can be shorter than mComponents.
  for (const auto& component : mComponents)
    if (const ConnectablePtr member = component.lock())
      members.push_back(member);
  return members;
}

std::vector<lirka::aux::ConfigurablePtr> CouplingCollection::getContentsAsConfigurables() const
{
  const Members members = getContents();
  return {members.begin(), members.end()};
}

bool CouplingCollection::isReadOnly() const
{
  // The first member answers for the whole chain; an empty one is not read-only.
  const Members members = getContents();
  const GroupPtr group = members.empty() ? GroupPtr() : members.front()->getGroup();
  return group && group->isDefinedElsewhere();
}

bool CouplingCollection::isIntact() const
{
  const Members members = getContents();
  for (size_t i = 0; i < members.size(); ++i)
  {
    const Connectable* const item = itemOf(members[i]);
    // An item must not be shown again, belong to another collection or contain the source of the
    // line that hides it.
    if (!item || item->getCollection() != this || !item->isToBeHidden() || item->isAncestorOf(getSource()))
      return false;
    // The order counts, too: the input of each further member must come from the one before it.
    if (i > 0 && onlyConnectionOf(members[i], DataRole::INPUT)->lockSource()->getParentPtr() != members[i - 1].get())
      return false;
  }
  // Comparing the sizes first rules out expired members, which the search for the slots could not
  // use. The ends are then compared with those to which the connections lead now.
  return members.size() == mComponents.size() && getSource() && getTarget() && getSource() == findSourceSlot()
         && getTarget() == findTargetSlot();
}

// The ends

DataConnectionPtr CouplingCollection::getConnection(unsigned int end) const
{
  LIRKA_ASSERT(end < 2);
  // End 0 is the connection into the first member, end 1 the one out of the last. The member must
  // exist and be alive.
  return end == 0 ? onlyConnectionOf(mComponents.front().lock(), DataRole::INPUT)
                  : onlyConnectionOf(mComponents.back().lock(), DataRole::OUTPUT);
}

namespace
{
/// Connectors have no items of their own; that of their group knows their slots.
DataSlotItem* findItemOf(const ConstDataSlotPtr& slot, const Scene& scene)
{
  const Group* const group = slot ? scene.getGroupFor(slot->getParentPtr()->getGroup()) : nullptr;
  return group ? group->findItemOf(slot) : nullptr;
}
}

DataSlotItem* CouplingCollection::findSourceSlot() const
{
  return mComponents.empty() ? nullptr : findItemOf(getConnection(0)->lockSource(), *mpScene);
}

DataSlotItem* CouplingCollection::findTargetSlot() const
{
  return mComponents.empty() ? nullptr : findItemOf(getConnection(1)->lockTarget(), *mpScene);
}

void CouplingCollection::updateSourceAndTargetSlots()
{
  // The ends come first, since findFirstLine() searches the lines at the source. Then the
  // collection takes over the nodes of that line.
  setSourceAndTarget(findSourceSlot(), findTargetSlot());
  shareNodes(findFirstLine());
}

// The drag nodes, which files keep for the line into the first element

Connection* CouplingCollection::findFirstLine() const
{
  // Without a source there may be no members either, hence the check before front().
  if (const Connectable* const first = getSource() ? itemOf(mComponents.front().lock()) : nullptr)
    for (Connection* line : getSource()->getConnections())
      if (line->getTarget() && line->getTarget()->parentItem() == first)
        return line;
  return nullptr;
}

const Connection& CouplingCollection::getStored() const
{
  // Edits of the collection are thus named by its first line, and shareNodes() passes their nodes
  // on.
  const Connection* const first = findFirstLine();
  return first ? *first : *this;
}

void CouplingCollection::shareNodes(const Connection* changed)
{
  Connection* const first = findFirstLine();
  // setLook() sends lineChanged, which comes back here while the nodes are being shared;
  // mIsSharing stops that echo.
  if (!first || mIsSharing || (changed != first && changed != this))
    return;
  const QScopedValueRollback<bool> isSharing(mIsSharing, true);
  // Only the nodes are shared; each line keeps its own activation.
  if (changed == this)
    first->setLook({getLook().nodes, first->isActivated()});
  else
    setLook({first->getLook().nodes, isActivated()});
}

// Menu

bool CouplingCollection::containsSingleGroup() const
{
  return mComponents.size() == 1 && boost::dynamic_pointer_cast<proc::Group>(mComponents.front().lock());
}

GroupPtr CouplingCollection::getSingleGroup() const
{
  LIRKA_ASSERT(this->mComponents.size() == 1);
  return boost::dynamic_pointer_cast<proc::Group>(mComponents.front().lock());
}

void CouplingCollection::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  QMenu menu;
  menu.addAction("un-hide contents", this, &CouplingCollection::unhideContents);
  menu.addAction("show contents in container", this, &CouplingCollection::showContentsInWindow)
    ->setEnabled(canShowContentsInWindow());
  menu.exec(event->screenPos());
  event->accept();
}

/// The scene then ends the line.
void CouplingCollection::unhideContents()
{
  // The line is asked of the item when it is shown, as a redo may meet another collection than
  // this one. The group is placed before its mode is reset, while the ends of the line can still
  // be read.
  const auto show = [](Connectable& item) {
    // The ends of the line may have moved since it was drawn.
    if (const CouplingCollection* const line = item.getCollection(); line && line->containsSingleGroup())
      dynamic_cast<Group&>(item).placeBetween(*line->getSource(), *line->getTarget());
    item.resetDisplayMode(dynamic_cast<StepItem*>(&item) != nullptr); // Groups keep their size.
  };
  // Undoing gives the item back the size and place that it had when the command was made.
  const auto hide = [](Connectable& item, const QRectF& border) {
    item.setDisplayMode(Connectable::DisplayMode::HIDE_IN_CONNECTIONS, false);
    item.setSize(border.width(), border.height());
    item.setStoredPos(border.topLeft());
  };
  // Joins the commands for all members, so one undo hides them together.
  const undoRedo::Macro macro("Showed hidden elements");
  for (const ConnectablePtr& member : getContents())
    if (const Connectable* const item = itemOf(member))
      undoRedo::push(std::make_unique<undoRedo::commands::ChangeLook>(
        *item, "Shown", [=, border = item->getBorder()](Element& changed, bool isNew) {
          auto& connectable = dynamic_cast<Connectable&>(changed);
          isNew ? show(connectable) : hide(connectable, border);
        }));
}

void CouplingCollection::showContentsInWindow()
{
  if (!canShowContentsInWindow())
    return;
  // getSingleGroup() expects exactly one member, and the scene may have no item for it.
  if (Group* const item = mpScene->getGroupFor(getSingleGroup()))
    item->openGroupContainer();
}
}

#include "processing/gui/moc_CouplingCollection.cpp"
