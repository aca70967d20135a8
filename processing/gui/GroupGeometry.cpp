#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

#include <QGraphicsTextItem>

namespace lirka::proc::gui
{
void Group::setCollapsed(bool collapsed) { mIsCollapsed->setValue(collapsed); }
void Group::setLockGeometry(bool lock) { mGeometryLocked->setValue(lock); }

void Group::updateCollapsedness()
{
  const bool isExpanded = !isCollapsed();
  for (QGraphicsItem* child : childItems())
    if (dynamic_cast<Element*>(child))
      child->setVisible(isExpanded);
  for (const auto* connectors : {&mSourceConnectorItems, &mSinkConnectorItems})
    for (DataSlotItem* connector : *connectors)
      connector->setVisible(isExpanded);
  groupNameChanged();
  setInputOutputSlotOffset(isExpanded ? M_EXPANDED_SLOT_OFFSET : 0);
  if (isExpanded)
    setSize(getUncollapsedWidth(), getUncollapsedHeight());
  else
    setSize(124, 40);
  setResizeable(isExpanded && !mGroup->isLinked());
  updateConnections();
  emitChangedEventToScene(false);
}

void Group::sizeChanged()
{
  Connectable::sizeChanged();
  updateTextBounds();
  updateIconBounds();
  updateConnectorPositions();
  if (isCollapsed())
    return;
  mUncollapsedWidth->setValue(width());
  mUncollapsedHeight->setValue(height());
}

void Group::groupNameChanged()
{
  const QString name = QString::fromStdString(mGroup->getName()).toHtmlEscaped();
  mpNameDisplay->setHtml(isCollapsed() ? name : "<center>" + name + "</center>");
  updateTextBounds();
}

void Group::updateTextBounds()
{
  const double iconSize = isCollapsed() ? M_COLLAPSED_ICON_SIZE : M_EXPANDED_ICON_SIZE;
  mpNameDisplay->setTextWidth(std::max(50.0, width() - iconSize * (isCollapsed() ? 1 : 2)));
  mpNameDisplay->setX(iconSize);
}

void Group::updateIconBounds()
{
  if (isCollapsed())
    setIconBounds(2, (height() - M_COLLAPSED_ICON_SIZE) / 2, M_COLLAPSED_ICON_SIZE - 4);
  else
    setIconBounds(2, 2, M_EXPANDED_ICON_SIZE - 4);
}

void Group::geometryLockChanged()
{
  setFlag(ItemIsMovable, !mGeometryLocked->getValue());
  updateResizeHandles(isSelected());
  emitChangedEventToScene(false);
}

std::vector<Connectable*> Group::listContents() const
{
  std::vector<Connectable*> contents;
  for (QGraphicsItem* child : childItems())
    if (auto* const connectable = dynamic_cast<Connectable*>(child))
      contents.push_back(connectable);
  return contents;
}

void Group::fitToContents(bool grow)
{
  constexpr double MARGIN = 5;
  if (isCollapsed() || !scene() || mHoldFitToContents || childItems().empty())
    return;
  QRectF bounds;
  for (const Connectable* item : listContents())
    bounds |= item->mapRectToParent(item->boundingRect());
  bounds.adjust(-MARGIN, -MARGIN, MARGIN, MARGIN);
  if (grow)
    bounds |= boundingRect();
  setPos(pos() + bounds.topLeft());
  setSize(bounds.width(), bounds.height());
  for (Connectable* item : listContents()) // which stay where they are in the scene
    item->setPos(item->pos() - bounds.topLeft());
  if (auto* const parent = dynamic_cast<Group*>(parentItem()))
    parent->fitToContents(grow);
}
}
