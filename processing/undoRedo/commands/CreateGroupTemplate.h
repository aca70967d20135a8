#pragma once

#include "processing/undoRedo/commands/AddElement.h"

namespace lirka::proc::undoRedo::commands
{
/// Adds a ready-made group to another one.
class CreateGroupTemplate : public AddElement
{
public:
  /// With link, the new group goes on referring to the template's file.
  CreateGroupTemplate(const std::string& templateName, const GroupPtr& group, gui::Scene* scene,
                      const QPointF& position, bool link);
};
}
