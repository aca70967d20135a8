/*
 * Shows a trigger as a circle whose fill colour follows the signals of its loop. The menu only
 * sets the start and stop threads going; the outcome comes back through the slots, which set the
 * colour and mIsChanging. Triggers without a loop have neither threads nor a menu, but can still
 * be connected, within the limits that canConnectTo() sets.
 */
#include "processing/gui/TriggerItem.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/GlobalClock.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/Connection.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/milliseconds.h"

#include <QGraphicsSceneContextMenuEvent>
#include <QMenu>

namespace lirka::proc::gui
{
TriggerItem::TriggerItem(const TriggerPtr& trigger)
  : Element(30, 30, GRAPHICS_GROUP_TRIGGER, GRAPHICS_GROUP_STEP | GRAPHICS_GROUP_TRIGGER | GRAPHICS_GROUP_GROUP,
            BASE_SHAPE_CIRCLE),
    mTrigger(trigger),
    mLoopedTrigger(boost::dynamic_pointer_cast<LoopedTrigger>(trigger))
{
  setZValue(0.95); // above groups, which would hide it, and below steps, which its lines lead to
  setElement(trigger);
  // Sets the flags that let users move and select the item, until a window holds it.
  isDocked(false);
  if (mLoopedTrigger)
    followLoop();
  dropShadow();
}

TriggerItem::~TriggerItem()
{
  // The item may have no scene, in which case nobody has to forget it.
  if (Scene* const scene = getArchitectureScene())
    scene->removeTriggerItem(this);
}

void TriggerItem::followLoop()
{
  connect(mLoopedTrigger.get(), &LoopedTrigger::triggerStarting, this, &TriggerItem::triggerStateChanging);
  connect(mLoopedTrigger.get(), &LoopedTrigger::triggerStopping, this, &TriggerItem::triggerStateChanging);
  connect(mLoopedTrigger.get(), &LoopedTrigger::triggerStarted, this, &TriggerItem::triggerStarted);
  connect(mLoopedTrigger.get(), &LoopedTrigger::triggerStopped, this, &TriggerItem::triggerStopped);
  const LoopedTriggerPtr trigger = mLoopedTrigger; // which the threads keep alive
  // Made for looped triggers only, so whoever uses the threads has to test mLoopedTrigger first.
  // They capture the trigger and not the item.
  mStartThread = boost::make_shared<lirka::aux::CallFunctionInThread>([trigger] { trigger->start(); });
  mStopThread = boost::make_shared<lirka::aux::CallFunctionInThread>([trigger] { trigger->stop(4294967295U); });
  // A loop that began before the item existed sends no signal for it any more, so its colour is
  // set here.
  if (trigger->isRunningNolocking())
    triggerStarted();
}

void TriggerItem::updateVisibility()
{
  const Scene* const scene = getArchitectureScene();
  const auto* const group = dynamic_cast<const Group*>(parentItem());
  // Hidden as well while it has no scene. A parent that is not a group leaves the null pointer and
  // does not hide it.
  setVisible(scene && scene->getTriggerDisplayMode() == Scene::TRIGGER_CONNECTIONS_SHOWN
             && !(group && group->isCollapsed()));
}

void TriggerItem::triggerStateChanging()
{
  // Blocks all entries of the menu until triggerStarted() or triggerStopped() clears it.
  mIsChanging = true;
  setFillColor(mValidityColorWarning);
}

void TriggerItem::triggerStarted()
{
  mIsChanging = false;
  setFillColor(mValidityColorValid);
}

void TriggerItem::triggerStopped()
{
  mIsChanging = false;
  setFillColor(mDefaultFillColor);
}

void TriggerItem::isDocked(bool isDocked)
{
  setFlag(ItemIsMovable, !isDocked);
  setFlag(ItemIsSelectable, !isDocked);
}

ConnectValidity TriggerItem::canConnectTo(GraphicsBase* target)
{
  // Refuses the item that holds this one, whatever the base class refuses, and other triggers.
  if (target == parentItem() || GraphicsBase::canConnectTo(target) == CONNECT_NO || dynamic_cast<TriggerItem*>(target))
    return CONNECT_NO;
  const auto* const connectable = dynamic_cast<const Connectable*>(target);
  const auto triggerable =
    boost::dynamic_pointer_cast<Triggerable>(connectable ? connectable->getElement() : ElementPtr());
  // Targets without an element, or with one that cannot be triggered, are accepted here. Beyond
  // this line connectable is not null, because triggerable was taken from its element.
  if (!triggerable)
    return CONNECT_YES;
  // Files name what a trigger drives by its path from the trigger's group.
  const bool isWithin = !mTrigger->getGroup()->findPath(connectable->getElement()).empty();
  // The group moves a looped step from the trigger that drives it now.
  return isWithin && mTrigger->testIfCanBeConnectedTo(triggerable) ? CONNECT_YES : CONNECT_NO;
}

Connection* TriggerItem::connectTo(GraphicsBase* target) { return new Connection(this, target); }

void TriggerItem::updateToolTip()
{
  const auto statistics = mLoopedTrigger ? mLoopedTrigger->getStatistics() : nullptr;
  // Guards the reading of values: without a loop, or before its first measurement, both cells show
  // "n/a".
  const bool has = statistics && statistics->size() > 0;
  setToolTip(
    QString("<table><tr><th>Measurement:</th><th>Last</th><th>Average</th></tr><tr><td>loop time</td>"
            "<td align=\"right\">%1</td><td align=\"right\">%2</td></tr></table>")
      .arg(has ? milliseconds(statistics->getNewest()) : "n/a", has ? milliseconds(statistics->getAverage()) : "n/a"));
}

void TriggerItem::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  // Accepted even when no menu follows, so that the event does not go on to an item below.
  event->accept();
  if (!mLoopedTrigger)
    return;
  QMenu menu;
  // Read once for the whole menu. A standing loop offers start and single step, a running one
  // stop, and one that is changing nothing.
  const bool isRunning = mLoopedTrigger->isRunningNolocking();
  menu.addAction("start", [this] { mStartThread->start(); })->setEnabled(!isRunning && !mIsChanging);
  menu.addAction("stop", [this] { mStopThread->start(); })->setEnabled(isRunning && !mIsChanging);
  menu.addAction("single step", [this] { singleStep(); })->setEnabled(!isRunning && !mIsChanging);
  menu.exec(event->screenPos());
}

void TriggerItem::singleStep() const
{
  // Clock and step get the same time, and the clock goes first so that the step already finds the
  // new time.
  const unit::Time time = mLoopedTrigger->getSimulatedTimeParameter();
  lirka::aux::globalClock()->addTime(time); // Steps do not compute twice for the same time.
  mLoopedTrigger->step(time);
}

void TriggerItem::writeConfiguration(lirka::aux::ConfigurationNode& node) const
{
  node.put("trigger", mTrigger->getName());
  GraphicsBase::writeConfiguration(node);
}
}

#include "processing/gui/moc_TriggerItem.cpp"
