/*
 * Shows one group in a view and scene of its own and keeps that scene in step with the one that
 * the group's item comes from. The second constructor copies sizes, looks and lines once; from
 * then on signals carry the changes. Display switches travel only from the architecture to here,
 * while the places of items and the looks of lines go both ways. Both directions share
 * mIsFollowing, which keeps a change that was just copied from being copied back.
 */
#include "processing/gui/GroupWidget.h"

#include "processing/DataSlot.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"

#include <QScopedValueRollback>
#include <QScrollBar>
#include <QShowEvent>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
// The group's item is built into the view's scene, so mView has to be declared before mGroup. The
// view has no parent until the layout hands it to this widget, which then deletes it.
GroupWidget::GroupWidget(QWidget* parent)
  : QWidget(parent),
    mView(new View),
    mGroup(boost::make_shared<Group>(nullptr, mView->getScene(), 250, 250, GroupPtr()))
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mView);
  mView->getScene()->setGroup(mGroup);
  setAcceptDrops(true);
}

namespace
{
/// The line of the same connection in another scene. Null for what joins no slots, and where the other scene lacks it.
Connection* findTwin(const Connection& line, const Scene& scene)
{
  const auto* const source = dynamic_cast<const DataSlotItem*>(line.getSource());
  const auto* const target = dynamic_cast<const DataSlotItem*>(line.getTarget());
  // The two scenes have different items for the same slots. The search therefore goes by the path
  // of the group around the source's element, then by the slots themselves.
  const Group* const group = source && target
                               ? scene.getGroupItemAt(Scene::groupPathOf(source->getSlot()->getParentPtr()->getGroup()))
                               : nullptr;
  return group ? group->findLine(source->getSlot(), target->getSlot()) : nullptr;
}
}

// The signals are connected last, since they would pass on to the architecture whatever the scene
// emits while it is filled. Elements must be there before their look is read, and lines before
// they get the look of their twins.
GroupWidget::GroupWidget(Group* group, QWidget* parent) : GroupWidget(parent)
{
  mView->setMainWindow(group->getScene()->getMainWindow());
  mView->getScene()->setMainScene(group->getScene());
  mGroup->setSize(group->getUncollapsedWidth(), group->getUncollapsedHeight()); // which places the connectors
  mGroup->setGroup(group->getGroup());
  mGroup->addElementsToGroup();
  lirka::aux::ConfigurationNode look;
  group->writeConfiguration(look);
  look.erase("ui generic"); // The group's own item may be collapsed.
  mGroup->readConfiguration(look);
  followDisplay(*group->getScene());
  mGroup->restoreConnections();
  for (QGraphicsItem* item : mView->getScene()->items())
    if (auto* const line = dynamic_cast<Connection*>(item))
      if (const Connection* const twin = findTwin(*line, *group->getScene()))
        line->setLook(twin->getLook());
  passOn(group->getScene());
  followBorder();
}

/// The items go, but not what they show.
GroupWidget::~GroupWidget() { disconnect(mView->getScene(), &Scene::sceneChanged, nullptr, nullptr); }

// Without an item in the main scene nothing is connected. Each call adds a connection, so a second
// one for the same item would scroll twice for each shift.
void GroupWidget::followBorder()
{
  const Group* const shown = mView->getScene()->getMainScene()->getGroupFor(mGroup->getGroup());
  if (!shown)
    return;
  connect(shown, &Group::contentsShifted, this, [this, shown](const QPointF& distance) {
    mGroup->setSize(shown->getUncollapsedWidth(), shown->getUncollapsedHeight());
    // From scene units to pixels: at a zoom of 1.5, a shift by (10, -4) moves the scroll bars by
    // 15 and -6. The horizontal scale serves both axes, so the view must be scaled evenly.
    const QPointF pixels = distance * mView->transform().m11(); // Centring anew would lose one each time.
    mView->horizontalScrollBar()->setValue(mView->horizontalScrollBar()->value() + qRound(pixels.x()));
    mView->verticalScrollBar()->setValue(mView->verticalScrollBar()->value() + qRound(pixels.y()));
  });
}

/// It has its size only now.
void GroupWidget::showEvent(QShowEvent* event)
{
  QWidget::showEvent(event);
  // A spontaneous event comes from the window system, as when a minimised window returns. The zoom
  // and place that users chose then stay.
  if (!event->spontaneous())
    mView->showAll();
}

/// Nobody could deselect it later, so that its settings would stay even after it is deleted.
void GroupWidget::hideEvent(QHideEvent* event)
{
  QWidget::hideEvent(event);
  if (!event->spontaneous())
    mView->getScene()->selectNone();
}

void GroupWidget::passOn(Scene* architecture)
{
  Scene* const scene = mView->getScene();
  connect(scene, &Scene::sceneChanged, architecture, &Scene::sceneChanged);
  connect(scene, &Scene::elementSelected, architecture, &Scene::elementSelected);
  connect(scene, &Scene::collectionSelected, architecture, &Scene::collectionSelected);
  connect(architecture, &Scene::displayChanged, this, [this, architecture] { followDisplay(*architecture); });
  follow(scene, architecture);
  follow(architecture, scene);
}

void GroupWidget::followDisplay(const Scene& architecture)
{
  if (!architecture.getGroupFor(mGroup->getGroup())) // It is being deleted, with its threads.
    return;
  const Group& root = *architecture.getRootGroup();
  mView->getScene()->setSnapToGrid(architecture.getSnapToGrid());
  mView->getScene()->setTriggerDisplayMode(architecture.getTriggerDisplayMode());
  mGroup->toggleTriggerColors(root.showsTriggerColors());
  mGroup->toggleSmartConnectionMode(root.getSmartConnection());
}

namespace
{
/// Between the items of an element in two scenes
void copyLook(const Element& from, Element& to)
{
  // Both must be items of the same element, as the casts of the target are unchecked. Size and
  // place come last, so that they hold whatever collapsing does to them.
  if (const auto* const group = dynamic_cast<const Group*>(&from))
  {
    static_cast<Group&>(to).setCollapsed(group->isCollapsed());
    static_cast<Group&>(to).setLockGeometry(group->isGeometryLocked());
  }
  if (const auto* const connectable = dynamic_cast<const Connectable*>(&from))
  {
    auto& other = static_cast<Connectable&>(to);
    if (other.getDisplayMode() != connectable->getDisplayMode())
      other.setDisplayMode(connectable->getDisplayMode(), false);
    if (other.getBackgroundColor() != connectable->getBackgroundColor())
      other.setBackgroundColor(connectable->getBackgroundColor());
  }
  to.setSize(from.width(), from.height());
  to.setStoredPos(from.pos());
}
}

void GroupWidget::follow(const Scene* leading, const Scene* following)
{
  connect(leading, &Scene::itemPlaced, this, [this, following](const GraphicsBase* item) {
    const auto* const element = dynamic_cast<const Element*>(item);
    // Stepping out here ends the echo: a copied change that makes the other scene report its item
    // finds the flag set. The item of the shown group itself is left out too, since followBorder
    // gives it its size.
    Element* const twin = element && !mIsFollowing ? following->getGraphicsItemFor(element->getElement()) : nullptr;
    if (!twin || twin == mGroup.get())
      return;
    const QScopedValueRollback<bool> isFollowing(mIsFollowing, true);
    copyLook(*element, *twin);
  });
  connect(leading, &Scene::lineChanged, this, [this, following](const Connection* line) {
    Connection* const twin = mIsFollowing ? nullptr : findTwin(*line, *following);
    if (!twin)
      return;
    const QScopedValueRollback<bool> isFollowing(mIsFollowing, true);
    twin->setLook(line->getLook());
  });
}
}

#include "processing/gui/moc_GroupWidget.cpp"
