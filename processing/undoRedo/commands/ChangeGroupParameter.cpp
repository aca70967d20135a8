/*
 * Adds, renames or removes a custom parameter of a group, where an empty name stands for its
 * absence. Redo goes from the former name to the new one and undo the other way, so undoing a
 * deletion is an addition. remove() stores the place, kind and value that a later add() needs.
 */
#include "processing/undoRedo/commands/ChangeGroupParameter.h"

#include "auxiliaries/ParameterDeclaration.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
// The place starts as the number of parameters: with three of them, a new one gets place 3, behind
// the others.
ChangeGroupParameter::ChangeGroupParameter(const gui::Group& group, const std::string& formerName,
                                           const std::string& newName, const std::string& kind)
  : UndoCommand(group.getScene()),
    mGroupPath(gui::Scene::groupPathOf(group.getGroup())),
    mFormerName(formerName),
    mNewName(newName),
    mKind(kind),
    mPlace(group.getGroup()->getCustomParameters().size())
{
  const std::string verb = formerName.empty() ? "Added" : newName.empty() ? "Deleted" : "Renamed";
  setText(
    QString::fromStdString(verb + " parameter: " + mGroupPath + "::" + (formerName.empty() ? newName : formerName)));
}

void ChangeGroupParameter::change(const std::string& from, const std::string& to)
{
  gui::Group* const item = scene()->getGroupItemAt(mGroupPath);
  if (!item)
    return;
  proc::Group& group = *item->getGroup();
  if (from.empty())
    add(group, to);
  else if (to.empty())
    remove(group, from);
  else
    group.getParameter(from)->setName(to);
}

void ChangeGroupParameter::add(proc::Group& group, const std::string& name) const
{
  const lirka::aux::ParameterPtr parameter = group.addCustomParameter(mKind, name, mPlace);
  // A node can hold children or a text of its own, so both must be empty before the new parameter
  // is left as it was made.
  if (mValue.empty() && mValue.data().empty())
    return;
  parameter->readFromNode(mValue);
  parameter->emitChangedSignal();
}

void ChangeGroupParameter::remove(proc::Group& group, const std::string& name)
{
  const std::vector<lirka::aux::ParameterPtr> parameters = group.getCustomParameters();
  const lirka::aux::ParameterPtr parameter = group.getParameter(name);
  // All three are read before the removal. Taking the second of three parameters stores place 1,
  // where add() puts it back.
  mPlace = std::find(parameters.begin(), parameters.end(), parameter) - parameters.begin();
  mKind = getParameterTypeId(parameter);
  mValue = valueOf(*parameter);
  group.removeCustomParameter(name);
}
}
