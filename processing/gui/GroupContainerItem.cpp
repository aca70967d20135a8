#include "processing/gui/GroupContainerItem.h"

#include "processing/gui/Group.h"
#include "processing/gui/GroupWidget.h"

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

void GroupContainerItem::groupNameChanged() { setTitle(mGroupWidget->getGroup()->getGroup()->getName()); }
}

#include "processing/gui/moc_GroupContainerItem.cpp"
