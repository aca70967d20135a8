#include "processing/gui/GroupContainerItem.h"

#include "processing/gui/Group.h"
#include "processing/gui/GroupWidget.h"
#include "processing/gui/View.h"

namespace lirka::proc::gui
{
GroupContainerItem::GroupContainerItem(Group* group) : mGroupWidget(new GroupWidget(group, nullptr))
{
  setWidget(mGroupWidget);
  connect(group->getGroup()->getParameter("name").get(), &lirka::aux::Parameter::valueChanged, this,
          &GroupContainerItem::groupNameChanged);
  connect(group, &QObject::destroyed, this, &QObject::deleteLater);
  groupNameChanged();
}

QPointF GroupContainerItem::mapToGroup(const QPointF& scenePosition) const
{
  const View& view = *mGroupWidget->getGroup()->getScene()->getParentView();
  return view.mapToScene(view.viewport()->mapFrom(view.window(), mapFromScene(scenePosition).toPoint()));
}

QPointF GroupContainerItem::mapFromGroup(const QPointF& groupPosition) const
{
  const View& view = *mGroupWidget->getGroup()->getScene()->getParentView();
  return mapToScene(view.viewport()->mapTo(view.window(), view.mapFromScene(groupPosition)));
}

void GroupContainerItem::groupNameChanged() { setTitle(mGroupWidget->getGroup()->getGroup()->getName()); }
}

#include "processing/gui/moc_GroupContainerItem.cpp"
