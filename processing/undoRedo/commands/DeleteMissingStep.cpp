/*
 * Removes the entries of one name from a group's list of missing steps and puts the former list
 * back on undo. The group is found by its path each time and has to exist, and it shows its
 * missing steps again after each change.
 */
#include "processing/undoRedo/commands/DeleteMissingStep.h"

#include "processing/gui/Group.h"
#include "processing/gui/MissingStepItem.h"
#include "processing/gui/missingSteps.h"

namespace lirka::proc::undoRedo::commands
{
DeleteMissingStep::DeleteMissingStep(const gui::MissingStepItem& item, gui::Scene* scene)
  : UndoCommand(scene),
    mGroupPath(gui::Scene::groupPathOf(item.getProcessingGroup())),
    mName(item.getName())
{
  setText("Deleted missing step: " + QString::fromStdString(mName));
}

void DeleteMissingStep::redoAction()
{
  gui::Group* const group = scene()->getGroupItemAt(mGroupPath);
  LIRKA_ASSERT(group != nullptr);
  lirka::aux::ConfigurationNode& steps = gui::getMissingSteps(*group->getGroup());
  // The whole list is kept, so that undo restores the order of the entries too.
  mSteps = steps;
  // erase() already returns the next entry, so the loop must not advance after it.
  for (auto step = steps.begin(); step != steps.end();)
    step = step->second.get<std::string>("name") == mName ? steps.erase(step) : std::next(step);
  group->showMissingSteps();
}

void DeleteMissingStep::undoAction()
{
  gui::Group* const group = scene()->getGroupItemAt(mGroupPath);
  LIRKA_ASSERT(group != nullptr);
  gui::getMissingSteps(*group->getGroup()) = mSteps;
  group->showMissingSteps();
}
}
