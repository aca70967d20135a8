/*
 * Colours items by the looped trigger that drives them, marks what an element triggers while the
 * mouse is over it, and offers and assigns looped triggers. The root group decides whether trigger
 * colours are shown; updateTriggerColorState follows that and switches hovering on or off with it.
 * The item's own fill waits in mSavedFill meanwhile. The functions for choosing a trigger are
 * static and work on the group or element they are given.
 */
#include "auxiliaries/gui/plainMenuText.h"
#include "processing/Group.h"
#include "processing/LoopedTrigger.h"
#include "processing/elementNames.h"
#include "processing/gui/ChainMarker.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/sources/GroupSource.h"

#include <QMenu>

namespace lirka::proc::gui
{
// Colours

void Connectable::setBackgroundColor(const QColor& color)
{
  mBackgroundColor = color;
  setFillColor(color.isValid() ? color : mDefaultFillColor);
  // Saved at once, so that a colour chosen while trigger colours are shown appears when these are
  // turned off.
  mSavedFill = QBrush(getFillColor());
  updateTriggerColorState();
}

void Connectable::updateTriggerColorState()
{
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(mConnectable);
  const Scene* const scene = getArchitectureScene();
  if (!triggerable || !scene || !scene->getRootGroup())
    return;
  // Only the change from hidden to shown may save the fill. A later call would find the trigger's
  // colour there and keep it as the item's own.
  const bool wereShown = std::exchange(mShowsTriggerColors, scene->getRootGroup()->showsTriggerColors());
  if (mShowsTriggerColors && !wereShown)
    mSavedFill = QBrush(getFillColor(), getFillStyle());
  QBrush fill = mSavedFill;
  if (mShowsTriggerColors)
  {
    const LoopedTriggerPtr trigger = triggerable->isLooped() ? triggerable->getLoopedTrigger() : LoopedTriggerPtr();
    // Grey stands for an element that is not looped, white for a looped one without a trigger.
    fill = QBrush(triggerable->isLooped() ? QColor(Qt::white) : QColor(220, 220, 220));
    if (trigger)
      fill = scene->getRootGroup()->getColorFor(trigger);
  }
  setFillColor(fill.color());
  setFillStyle(fill.style(), true);
  setAcceptHoverEvents(mShowsTriggerColors);
  if (!mShowsTriggerColors)
    hideTriggerChains();
}

// What the element triggers

void Connectable::hoverEnterEvent(QGraphicsSceneHoverEvent* event)
{
  event->setAccepted(canShowTriggerChains());
  if (!canShowTriggerChains())
    return;
  showTriggerChains();
  // The pointer is over the parent too, whose markers give way to those of the inner item until it
  // is left.
  if (auto* const parent = dynamic_cast<Connectable*>(parentItem()); parent && parent->canShowTriggerChains())
    parent->hideTriggerChains();
}

void Connectable::hoverLeaveEvent(QGraphicsSceneHoverEvent* event)
{
  event->setAccepted(canShowTriggerChains());
  if (!canShowTriggerChains())
    return;
  hideTriggerChains();
  if (auto* const parent = dynamic_cast<Connectable*>(parentItem()); parent && parent->canShowTriggerChains())
    parent->showTriggerChains();
}

void Connectable::showTriggerChains()
{
  // Markers from an earlier call would otherwise stay below the new ones.
  hideTriggerChains();
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(mConnectable);
  const Scene* const scene = getArchitectureScene();
  if (!triggerable || !scene)
    return;
  addChainMarker(this, 40, 1);
  // The item itself has number 1, so a member at level 1 gets 2.
  for (const auto& [level, members] : triggerable->getFinishedTrigger()->getTriggeringOrder())
    for (const TriggerablePtr& member : members)
    {
      QGraphicsItem* item = scene->getGraphicsItemFor(boost::dynamic_pointer_cast<const proc::Element>(member));
      // The source of a group may have no item of its own; the group's slot item is then marked in
      // its place.
      const auto source = boost::dynamic_pointer_cast<sources::GroupSource>(member);
      if (const Group* const group = !item && source ? scene->getGroupFor(source->getGroup()) : nullptr)
        item = group->getSlotItemFor(source);
      if (item)
        addChainMarker(item, 30, level + 1);
    }
}

void Connectable::addChainMarker(QGraphicsItem* item, double diameter, unsigned int level)
{
  mChainMarkers.push_back(new ChainMarker(item, diameter, level));
}

void Connectable::hideTriggerChains()
{
  // A marker that ended with its item has left a null pointer, which delete ignores.
  for (const QPointer<QGraphicsObject>& marker : mChainMarkers)
    delete marker;
  mChainMarkers.clear();
}

// Choosing a looped trigger

bool Connectable::isDefaultThread(const Trigger& trigger, const ConstGroupPtr& group)
{
  return trigger.getName() == DEFAULT_THREAD && trigger.getGroup() == group;
}

void Connectable::buildConnectTriggerMenu(QMenu* menu, const Group* group,
                                          const std::function<void(TriggerPtr)>& assign,
                                          const std::optional<LoopedTriggerPtr>& current)
{
  QAction* const none = menu->addAction("no thread", [assign] { assign(TriggerPtr()); });
  // Disabled when a current state is given and there is nothing to take away: no trigger, or the
  // default thread of this very group.
  none->setEnabled(!current || (*current && !isDefaultThread(**current, group->getGroup())));
  menu->addSeparator();
  std::map<std::string, LoopedTriggerPtr> triggers;
  // Goes from the inside out, and emplace keeps the first entry: of two triggers with the same
  // name, the one of the nearer group is listed.
  for (ConstGroupPtr holder = group->getGroup(); holder; holder = holder->getGroup())
    for (const LoopedTriggerPtr& trigger : holder->listLoopedTriggers(false))
      triggers.emplace(trigger->getName(), trigger);
  for (const auto& [name, trigger] : triggers)
  {
    QPixmap sample(16, 16);
    paintBackgroundColor(sample, group->getColorFor(trigger));
    // The trigger is captured under its own name again since a structured binding cannot be
    // captured directly in C++17.
    QAction* const action =
      menu->addAction(sample, lirka::aux::gui::plainMenuText(name), [assign, trigger = trigger] { assign(trigger); });
    action->setEnabled(!current || *current != trigger);
  }
}

void Connectable::assignTrigger(const TriggerPtr& trigger, const ConnectablePtr& connectable)
{
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(connectable);
  if (!triggerable || !triggerable->isLooped())
    return;
  // As for lines: the group of the trigger keeps the connection, also when the element lies in a group within.
  if (const LoopedTriggerPtr present = triggerable->getLoopedTrigger(); present && !trigger)
    present->getGroup()->disconnectTrigger(present, triggerable);
  else if (trigger && trigger->testIfCanBeConnectedTo(triggerable))
    trigger->getGroup()->connectTrigger(trigger, triggerable);
}
}
