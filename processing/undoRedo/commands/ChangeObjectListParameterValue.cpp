/*
 * Adds an object to a list parameter or removes one, with either edit being the reverse of the
 * other. remove() saves the settings of the object before it goes, and add() makes one of the same
 * type and reads them in. The functions at the end choose between such a command and a direct
 * change.
 */
#include "processing/undoRedo/commands/ChangeObjectListParameterValue.h"

#include "auxiliaries/Configurable.h"

namespace lirka::proc::undoRedo::commands
{
ChangeObjectListParameterValue::ChangeObjectListParameterValue(const lirka::aux::ObjectListParameter& parameter,
                                                               const std::string& type, gui::Scene* scene)
  : ParameterCommand(parameter, scene),
    mAdds(true),
    mType(type),
    mIndex(parameter.size())
{
  setText("Object added: " + QString::fromStdString(getMacroIdentifier(false)));
}

// The type is read while the object is still in the list, as add() needs it to make another. The
// index must therefore belong to an existing object.
ChangeObjectListParameterValue::ChangeObjectListParameterValue(const lirka::aux::ObjectListParameter& parameter,
                                                               size_t index, gui::Scene* scene)
  : ParameterCommand(parameter, scene),
    mAdds(false),
    mType(parameter.getTypeOfObject(
      const_cast<lirka::aux::ObjectListParameter&>(parameter).getConfigurableChild(static_cast<unsigned int>(index)))),
    mIndex(index)
{
  setText("Object removed: " + QString::fromStdString(getMacroIdentifier(false)));
}

void ChangeObjectListParameterValue::add(lirka::aux::Parameter& parameter) const
{
  auto& list = dynamic_cast<lirka::aux::ObjectListParameter&>(parameter);
  // The list may have become shorter: an object from index 4 goes to index 2, the end, if two are
  // left.
  const size_t index = std::min(mIndex, list.size());
  list.insert(index, mType);
  // On the first redo of an addition nothing has been saved, so the object stays as it was made.
  if (!mObject.empty())
    list.getConfigurableChild(static_cast<unsigned int>(index))->readConfiguration(mObject);
}

void ChangeObjectListParameterValue::remove(lirka::aux::Parameter& parameter)
{
  auto& list = dynamic_cast<lirka::aux::ObjectListParameter&>(parameter);
  if (mIndex >= list.size()) // An experiment may have reloaded the list.
    return setObsolete(true);
  // Settings from an earlier removal must not mix with those written now.
  mObject.clear();
  list.getConfigurableChild(static_cast<unsigned int>(mIndex))->writeConfiguration(mObject);
  list.removeObject(mIndex);
}

void addObject(lirka::aux::ObjectListParameter& parameter, const std::string& type, const QObject* editor)
{
  if (gui::Scene* const scene = UndoCommand::sceneIfUndoable(&parameter, editor))
    push(std::make_unique<ChangeObjectListParameterValue>(parameter, type, scene));
  else
    parameter.pushBack(type);
}

void removeObject(lirka::aux::ObjectListParameter& parameter, size_t index, const QObject* editor)
{
  // Without a scene there is no history to push to, so the object goes at once and its settings
  // are not kept.
  if (gui::Scene* const scene = UndoCommand::sceneIfUndoable(&parameter, editor))
    push(std::make_unique<ChangeObjectListParameterValue>(parameter, index, scene));
  else
    parameter.removeObject(index);
}
}
