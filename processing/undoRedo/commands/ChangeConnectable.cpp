/*
 * Runs a change on one element, or on the root group if the path is empty, and undoes it with
 * snapshots of parameters. The first redo makes the change itself; undo stores the state it leaves
 * in mAfter, from which later redos restore.
 */
#include "processing/undoRedo/commands/ChangeConnectable.h"

#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/keepParameterLinks.h"

namespace lirka::proc::undoRedo::commands
{
ChangeConnectable::ChangeConnectable(const Connectable& connectable, const QString& text, const Change& change,
                                     gui::Scene* scene)
  : UndoCommand(scene),
    mPath(connectable.getGroup() ? connectable.getFullPath() : ""),
    mChange(change)
{
  setText(text + (mPath.empty() ? "" : ": " + QString::fromStdString(mPath)));
}

ChangeConnectable::Change ChangeConnectable::toConfiguration(const lirka::aux::ConfigurationNode& configuration)
{
  // The configuration is captured by value, since the change may run after the caller's node has
  // gone.
  return [configuration](Connectable& connectable) {
    lirka::aux::ConfigurationNode own = configuration;
    own.put("name", connectable.getName());
    own.put("comments", connectable.getCommentString());
    connectable.readConfiguration(own);
  };
}

std::vector<std::string> ChangeConnectable::listRewired() const
{
  return mPath.empty() ? std::vector<std::string>() : std::vector<std::string>{mPath};
}

void ChangeConnectable::run(const Change& change)
{
  const GroupPtr root = scene()->getRootGroup()->getGroup();
  // The element may have gone since; the command then has nothing to work on.
  if (!mPath.empty() && !root->nameExists(GroupPath(mPath)))
    return setObsolete(true);
  const ConnectablePtr connectable = mPath.empty() ? root : root->getElementAs<Connectable>(GroupPath(mPath));
  mForgotten.exchange(root, [&] { keepParameterLinks(root, [&] { change(*connectable); }); });
}

void ChangeConnectable::redoAction()
{
  if (!isNew())
    return run([this](Connectable& connectable) { mAfter.restore(connectable); });
  run([this](Connectable& connectable) {
    mBefore = ParameterSnapshot(connectable);
    // The change runs once. Emptying mChange also frees what it has captured.
    std::exchange(mChange, nullptr)(connectable);
    // This has to follow the change, as it compares the snapshot with what the element has become.
    mBefore.forgetUnchanged(connectable);
  });
  // Forgotten memory counts as an effect even where no parameter differs.
  setObsolete(mBefore.isEmpty() && mForgotten.isEmpty());
}

void ChangeConnectable::undoAction()
{
  run([this](Connectable& connectable) {
    mAfter = ParameterSnapshot(connectable);
    mBefore.restore(connectable);
  });
}
}
