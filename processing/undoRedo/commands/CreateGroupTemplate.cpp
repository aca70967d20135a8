#include "processing/undoRedo/commands/CreateGroupTemplate.h"

#include "processing/GroupDeclaration.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"
#include "processing/undoRedo/commands/CreateDeleteElement.h"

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
  if (mRemoval)
    return std::exchange(mRemoval, nullptr)->undo();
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
  const gui::Element* const item = scene()->getElementByFullPath(mPath);
  if (!item)
    return;
  mRemoval = std::make_unique<CreateDeleteElement>(std::vector{item}, scene());
  mRemoval->redo();
}
}
