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

AssignTrigger::AssignTrigger(const ConnectablePtr& element, const TriggerPtr& trigger, gui::Scene* scene)
  : UndoCommand(scene),
    mPath(element->getFullPath()),
    mFormer(pathOf(presentOf(element))),
    mPresent(pathOf(trigger))
{
  setText("Assigned to thread: " + QString::fromStdString(mPath));
}

void AssignTrigger::assign(const std::string& trigger) const
{
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  const bool isThere = trigger.empty() || root->nameExists(GroupPath(trigger));
  if (isThere && root->nameExists(GroupPath(mPath)))
    gui::Connectable::assignTrigger(trigger.empty() ? nullptr : root->getElementAs<Trigger>(GroupPath(trigger)),
                                    root->getElementAs<Connectable>(GroupPath(mPath)));
}
}
