/*
 * Pastes a configuration into the step at a stored path and, on undo, restores the snapshot that
 * the last redo took of its parameters. Both directions go through change(), which looks the step
 * up anew and makes the command obsolete if the path leads nowhere any more.
 */
#include "processing/undoRedo/commands/CopyConfiguration.h"

#include "processing/Step.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/keepParameterLinks.h"

namespace lirka::proc::undoRedo::commands
{
CopyConfiguration::CopyConfiguration(const Step& step, const lirka::aux::ConfigurationNode& configuration,
                                     gui::Scene* scene)
  : UndoCommand(scene),
    mPath(step.getFullPath()),
    mConfiguration(configuration)
{
  setText("Configuration pasted: " + QString::fromStdString(mPath));
}

void CopyConfiguration::change(const std::function<void(Step&)>& change)
{
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  if (!root->nameExists(GroupPath(mPath)))
    return setObsolete(true);
  const StepPtr step = root->getElementAs<Step>(GroupPath(mPath));
  mForgotten.exchange(root, [&] { keepParameterLinks(root, [&] { change(*step); }); });
}

void CopyConfiguration::redoAction()
{
  change([this](Step& step) {
    mBefore = ParameterSnapshot(step);
    // A copy, because the step's own name and comments replace the pasted ones before reading,
    // while mConfiguration has to stay as it was for the next redo.
    lirka::aux::ConfigurationNode configuration = mConfiguration;
    configuration.put("name", step.getName());
    configuration.put("comments", step.getCommentString());
    step.readConfiguration(configuration);
  });
}

void CopyConfiguration::undoAction()
{
  change([this](Step& step) { mBefore.restore(step); });
}
}
