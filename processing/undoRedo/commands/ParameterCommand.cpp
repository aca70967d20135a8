/*
 * Changes one parameter of an element and takes that back, finding both by path each time, since
 * the objects may have been replaced in between. Redo and undo mirror each other: each takes a
 * snapshot of the element, lets the subclass set the parameter, restores the snapshot that the
 * opposite direction took, and then trims its own. Both note the value reached, with which
 * insist() compares later, and the path that the element has afterwards.
 */
#include "processing/undoRedo/commands/ParameterCommand.h"

#include "auxiliaries/NamedConfigurable.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/describeItems.h"
#include "processing/keepParameterLinks.h"

#include <QCoreApplication>

namespace lirka::proc::undoRedo::commands
{
namespace
{
const proc::Element& ownerOf(const lirka::aux::Parameter& parameter)
{
  return dynamic_cast<const proc::Element&>(*parameter.getNamedConfigurableOwner());
}
}

ParameterCommand::ParameterCommand(const lirka::aux::Parameter& parameter, gui::Scene* scene)
  : UndoCommand(scene),
    mInitialOwnerPath(ownerOf(parameter).getFullPath()),
    mOwnerPath(mInitialOwnerPath),
    mParameterPath(ownerOf(parameter).findParameterPath(const_cast<lirka::aux::Parameter*>(&parameter)))
{
  setText(QString::fromStdString("Parameter changed: " + mOwnerPath + "::" + mParameterPath));
}

std::string ParameterCommand::getMacroIdentifier(bool initial) const
{
  return (initial ? mInitialOwnerPath : mOwnerPath) + "." + mParameterPath;
}

bool ParameterCommand::isContinuedBy(const ParameterCommand& newer) const
{
  // Renaming "a" to "b" is continued by renaming "b" to "c": the path that this edit led to must
  // be the one that the newer edit started from, as the newer one's current path may be "c"
  // already. Other edits compare current paths.
  return lirka::aux::Singleton<gui::Settings>::getInstance()->getUndoRedoAutoMacro()
         && getMacroIdentifier(false) == newer.getMacroIdentifier(renames());
}

void ParameterCommand::follow(const ParameterCommand& newer)
{
  takeOver(newer);
  mOwnerPath = newer.mOwnerPath;
  mBefore.complete(newer.mBefore);
  mForgotten.complete(newer.mForgotten);
}

std::vector<std::string> ParameterCommand::listOwner() const
{
  return renames() ? std::vector<std::string>() : std::vector<std::string>{mOwnerPath};
}

lirka::aux::ConfigurationNode ParameterCommand::describeLines() const
{
  const auto* const step = dynamic_cast<const gui::StepItem*>(findOwner());
  return step ? gui::describeLinesOf(*step) : UndoCommand::describeLines();
}

std::vector<std::string> ParameterCommand::listChanged() const
{
  return dynamic_cast<const gui::StepItem*>(findOwner()) ? listOwner() : std::vector<std::string>();
}

gui::Element* ParameterCommand::findOwner() const
{
  gui::Scene* const scene = this->scene();
  gui::Element* const item = scene ? scene->getElementByFullPath(mOwnerPath) : nullptr;
  // The root group is compared separately when the scene finds no item by the path. Any other path
  // without an item yields null.
  if (item || !scene || scene->getRootGroup()->getElement()->getFullPath() != mOwnerPath)
    return item;
  return scene->getRootGroup().get();
}

lirka::aux::ParameterPtr ParameterCommand::findParameterOf(const gui::Element* owner) const
{
  return owner ? findParameter(owner->getElement(), mParameterPath) : nullptr;
}

/// The object that holds it may have come back as a new one.
void ParameterCommand::noteReached(const gui::Element& owner)
{
  if (const lirka::aux::ParameterPtr parameter = findParameterOf(&owner))
    mReached = valueOf(*parameter);
}

void ParameterCommand::insist()
{
  const lirka::aux::ParameterPtr parameter = findParameterOf(findOwner());
  // Writes only when the value is no longer the one that the last redo or undo reached.
  if (!parameter || valueOf(*parameter) == mReached)
    return;
  parameter->readFromNode(mReached);
  parameter->emitChangedSignal();
}

namespace
{
/// A step may fail to follow its parameter, as with a table that it cannot read. The value has changed all the same, so
/// users can take that back, and are told right after it.
template<class Change> void keepDespiteFollowers(const lirka::aux::Parameter& parameter, const Change& change)
{
  const lirka::aux::ConfigurationNode former = valueOf(parameter);
  try
  {
    change();
  }
  catch (...)
  {
    // An unchanged value means that the change itself failed, so the caller gets the exception.
    // Otherwise the event loop throws it later, and the rest of the redo or undo still runs.
    if (valueOf(parameter) == former)
      throw;
    QMetaObject::invokeMethod(
      qApp, [error = std::current_exception()] { std::rethrow_exception(error); }, Qt::QueuedConnection);
  }
}
}

void ParameterCommand::redoAction()
{
  gui::Element* const owner = findOwner();
  const lirka::aux::ParameterPtr parameter = findParameterOf(owner);
  if (!parameter)
    return setObsolete(true);
  const ElementPtr element = owner->getElement();
  mBefore = ParameterSnapshot(*element);
  // The parameter is set first, since that may change others, which mAfter then puts right. Before
  // the first undo mAfter is empty, and restore() does nothing.
  mForgotten.exchange(scene()->getRootGroup()->getGroup(), [&] {
    keepDespiteFollowers(*parameter, [&] { apply(*parameter); });
    restore(*element, mAfter);
  });
  noteReached(*owner);
  // Compares with the element as it is now, so this must come after the restoring.
  mBefore.forgetUnchanged(*element);
  // After a rename, the next lookup needs the new path.
  mOwnerPath = element->getFullPath();
  if (!isNew())
    select(*owner);
}

void ParameterCommand::undoAction()
{
  gui::Element* const owner = findOwner();
  const lirka::aux::ParameterPtr parameter = findParameterOf(owner);
  if (!parameter)
    return setObsolete(true);
  // Held by a pointer of its own, as the owner is looked up by a path that revert() may change.
  const ElementPtr element = owner->getElement();
  mAfter = ParameterSnapshot(*element);
  mForgotten.exchange(scene()->getRootGroup()->getGroup(), [&] {
    keepDespiteFollowers(*parameter, [&] { revert(*parameter); });
    restore(*element, mBefore);
  });
  noteReached(*owner);
  mAfter.forgetUnchanged(*element);
  mOwnerPath = element->getFullPath();
  select(*owner);
}

void ParameterCommand::restore(proc::Element& element, const ParameterSnapshot& snapshot) const
{
  if (!snapshot.isEmpty())
    keepParameterLinks(scene()->getRootGroup()->getGroup(), [&] { snapshot.restore(element); });
}

/// Not the collapsed group that hides it: who edits the step in the container of that group would lose it from the
/// pane.
void ParameterCommand::select(gui::Element& owner) const
{
  const auto* const connectable = dynamic_cast<const gui::Connectable*>(&owner);
  gui::CouplingCollection* const line = connectable ? connectable->getCollection() : nullptr;
  QGraphicsItem& item = line ? static_cast<QGraphicsItem&>(*line) : owner; // The line hides it.
  // What is the sole selection already stays so, without being deselected and selected again.
  if (!item.scene() || (item.isSelected() && scene()->selectedItems().size() == 1))
    return;
  scene()->selectNone();
  item.setSelected(true);
}
}
