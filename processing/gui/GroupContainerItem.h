#pragma once

#include "processing/gui/WidgetContainerItem.h"

namespace lirka::proc::gui
{
class GroupWidget;

/// Shows what a group holds on the canvas beside it, until the group goes.
class GroupContainerItem : public WidgetContainerItem
{
  Q_OBJECT

public:
  explicit GroupContainerItem(Group* group);

  GroupWidget* getGroupWidget() const { return mGroupWidget; }
  /// What users see at this place of the scene lies there in the group.
  QPointF mapToGroup(const QPointF& scenePosition) const;
  QPointF mapFromGroup(const QPointF& groupPosition) const;

private:
  void groupNameChanged();
  void findGroup();

  GroupWidget* const mGroupWidget;
};
}
