#include "processing/gui/GroupWidget.h"

#include "processing/gui/CouplingCollection.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"

#include <QScopedValueRollback>
#include <QVBoxLayout>

namespace lirka::proc::gui
{
GroupWidget::GroupWidget(QWidget* parent)
  : QWidget(parent),
    mView(new View),
    mGroup(boost::make_shared<Group>(nullptr, mView->getScene(), 250, 250, GroupPtr()))
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mView);
  mView->getScene()->setGroup(mGroup);
  setAcceptDrops(true);
}

GroupWidget::GroupWidget(Group* group, QWidget* parent) : GroupWidget(parent)
{
  mView->setMainWindow(group->getScene()->getMainWindow());
  mView->getScene()->setMainScene(group->getScene());
  mGroup->setSize(group->getUncollapsedWidth(), group->getUncollapsedHeight()); // which places the connectors
  mGroup->setGroup(group->getGroup());
  mGroup->addElementsToGroup();
  lirka::aux::ConfigurationNode look;
  group->writeConfiguration(look);
  look.erase("ui generic"); // The group's own item may be collapsed.
  mGroup->readConfiguration(look);
  mGroup->restoreConnections();
  passOn(group->getScene());
}

void GroupWidget::passOn(Scene* architecture)
{
  const Scene* const scene = mView->getScene();
  connect(scene, &Scene::sceneChanged, architecture, &Scene::sceneChanged);
  connect(scene, &Scene::elementSelected, architecture, &Scene::elementSelected);
  connect(scene, &Scene::collectionSelected, architecture, &Scene::collectionSelected);
  follow(scene, architecture);
  follow(architecture, scene);
}

void GroupWidget::follow(const Scene* leading, const Scene* following)
{
  connect(leading, &Scene::itemPlaced, this, [this, following](const GraphicsBase* item) {
    const auto* const element = dynamic_cast<const Element*>(item);
    Element* const twin = element && !mIsFollowing ? following->getGraphicsItemFor(element->getElement()) : nullptr;
    if (!twin || twin == mGroup.get())
      return;
    const QScopedValueRollback<bool> isFollowing(mIsFollowing, true);
    if (const auto* const group = dynamic_cast<const Group*>(item))
      static_cast<Group*>(twin)->setCollapsed(group->isCollapsed());
    twin->setSize(item->width(), item->height());
    twin->setPos(item->pos());
  });
}
}

#include "processing/gui/moc_GroupWidget.cpp"
