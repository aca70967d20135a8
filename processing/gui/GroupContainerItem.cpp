/*
 * Embeds the widget of a group in a scene and keeps its title equal to the group's name. When the
 * watched item of the group is destroyed, it looks for another item of the same group in its
 * scene, and deletes itself if there is none. Points pass between the two scenes by way of the
 * window and viewport of the group's view.
 */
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
  // The queued call runs from the event loop, when the destruction is over and a new item may
  // exist.
  connect(group, &QObject::destroyed, this, &GroupContainerItem::findGroup, Qt::QueuedConnection);
  groupNameChanged();
}

/// A group that moves into another one gets a new item there, which users go on watching.
void GroupContainerItem::findGroup()
{
  const auto* const shown = dynamic_cast<const Scene*>(scene());
  const Group* const group = shown ? shown->getGroupFor(mGroupWidget->getGroup()->getGroup()) : nullptr;
  if (!group)
    return deleteLater();
  // The first connection ended with the old item, so the new one needs its own.
  connect(group, &QObject::destroyed, this, &GroupContainerItem::findGroup, Qt::QueuedConnection);
  mGroupWidget->followBorder();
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
