#include "processing/undoRedo/commands/CreateGroupTemplate.h"

#include "processing/GroupDeclaration.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

namespace lirka::proc::undoRedo::commands
{
CreateGroupTemplate::CreateGroupTemplate(const std::string& templateName, const GroupPtr& group, gui::Scene* scene,
                                         const QPointF& position, bool link)
  : UndoCommand(scene),
    mTemplate(templateName),
    mGroupPath(gui::Scene::groupPathOf(group)),
    mPosition(position),
    mIsLinked(link)
{}

void CreateGroupTemplate::redoAction()
{
  gui::Group* const group = scene()->getGroupItemAt(mGroupPath);
  if (!group)
    return setObsolete(true);
  const ElementPtr element = lirka::aux::Singleton<GroupDeclarationManager>::getInstance()->addGroupTemplateToGroup(
    mTemplate, group->getGroup(), mIsLinked);
  if (!element)
    return setObsolete(true);
  scene()->place(element, mPosition);
  mPath = element->getFullPath();
  setText(QString::fromStdString("Created group template: " + element->getName()));
}

void CreateGroupTemplate::undoAction()
{
  if (gui::Element* const item = scene()->getElementByFullPath(mPath))
    item->deleteElement();
}
}
