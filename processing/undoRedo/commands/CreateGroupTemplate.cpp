/*
 * Hands AddElement a function that adds the named template to whichever group it is given.
 */
#include "processing/undoRedo/commands/CreateGroupTemplate.h"

#include "processing/GroupDeclaration.h"

namespace lirka::proc::undoRedo::commands
{
CreateGroupTemplate::CreateGroupTemplate(const std::string& templateName, const GroupPtr& group, gui::Scene* scene,
                                         const QPointF& position, bool link)
  : AddElement(
    "Created group template",
    [templateName, link](const GroupPtr& target) {
      // Name and link are captured by value, since the function may be called after the
      // constructor's arguments are gone.
      return lirka::aux::Singleton<GroupDeclarationManager>::getInstance()->addGroupTemplateToGroup(templateName,
                                                                                                    target, link);
    },
    group, scene, position)
{}
}
