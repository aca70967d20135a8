/*
 * Replaces the object in a parameter by one of another type and keeps the settings of the one that
 * leaves. Redo and undo both use exchange() with the two stores swapped, so what one saves the
 * other reads back.
 */
#include "processing/undoRedo/commands/ChangeObjectParameterValue.h"

#include "auxiliaries/Configurable.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/keepParameterLinks.h"

namespace lirka::proc::undoRedo::commands
{
ChangeObjectParameterValue::ChangeObjectParameterValue(const lirka::aux::ObjectParameter& parameter,
                                                       const std::string& type, gui::Scene* scene)
  : ParameterCommand(parameter, scene),
    mOldType(parameter.getTypeId()),
    mNewType(type)
{}

void ChangeObjectParameterValue::exchange(lirka::aux::Parameter& parameter, const std::string& type,
                                          lirka::aux::ConfigurationNode& leaving,
                                          const lirka::aux::ConfigurationNode& coming) const
{
  leaving.clear();
  // This has to happen before setType(), while the old object is still there.
  parameter.getSingleConfigurableChild()->writeConfiguration(leaving);
  // Both steps lie within the scope that keeps links, so it ends after the settings are back.
  keepParameterLinks(scene()->getRootGroup()->getGroup(), [&] {
    dynamic_cast<lirka::aux::ObjectParameter&>(parameter).setType(type);
    // On the first redo nothing is stored for the new type, and its object stays as it was made.
    if (!coming.empty())
      parameter.getSingleConfigurableChild()->readConfiguration(coming);
  });
}

void changeType(lirka::aux::ObjectParameter& parameter, const std::string& type, const QObject* editor)
{
  if (gui::Scene* const scene = UndoCommand::sceneIfUndoable(&parameter, editor))
    push(std::make_unique<ChangeObjectParameterValue>(parameter, type, scene));
  else
    parameter.setType(type);
}
}
