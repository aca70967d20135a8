/*
 * Hands elements over to one trigger, and gives them their former ones back on undo. The
 * constructor keeps paths instead of pointers, so assign() looks both sides up anew in the root
 * group whenever it runs. Redo, undo and the list of rewired elements share one map.
 */
#include "processing/undoRedo/commands/AssignTrigger.h"

#include "processing/LoopedTrigger.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
namespace
{
std::string pathOf(const TriggerPtr& trigger) { return trigger ? trigger->getFullPath() : ""; }

TriggerPtr presentOf(const ConnectablePtr& element)
{
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(element);
  return triggerable ? triggerable->getLoopedTrigger() : nullptr;
}
}

AssignTrigger::AssignTrigger(const std::vector<ConnectablePtr>& elements, const TriggerPtr& trigger, gui::Scene* scene)
  : UndoCommand(scene),
    mPresent(pathOf(trigger))
{
  setText("Assigned to thread");
  // Elements that this trigger drives already get no entry, so neither redo nor undo touches them.
  for (const ConnectablePtr& element : elements)
    if (const std::string former = pathOf(presentOf(element)); former != mPresent)
      mFormer.emplace(element->getFullPath(), former);
}

void AssignTrigger::redoAction()
{
  // Without an entry there is nothing to undo, and QUndoStack drops obsolete commands.
  setObsolete(mFormer.empty());
  for (const auto& [element, former] : mFormer)
    assign(element, mPresent);
}

void AssignTrigger::undoAction()
{
  for (const auto& [element, former] : mFormer)
    assign(element, former);
}

std::vector<std::string> AssignTrigger::listRewired() const
{
  std::vector<std::string> paths;
  for (const auto& [element, former] : mFormer)
    paths.push_back(element);
  return paths;
}

void AssignTrigger::assign(const std::string& element, const std::string& trigger) const
{
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  // An empty path stands for no trigger and needs no lookup. If a named trigger has gone, the
  // element keeps what it has.
  const bool isThere = trigger.empty() || root->nameExists(GroupPath(trigger));
  if (isThere && root->nameExists(GroupPath(element)))
    gui::Connectable::assignTrigger(trigger.empty() ? nullptr : root->getElementAs<Trigger>(GroupPath(trigger)),
                                    root->getElementAs<Connectable>(GroupPath(element)));
}
}
