#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/MissingStepItem.h"
#include "processing/gui/Scene.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/View.h"

#include <QGraphicsTextItem>
#include <QTextDocument>

namespace lirka::proc::gui
{
void Group::setCollapsed(bool collapsed) { mIsCollapsed->setValue(collapsed); }
void Group::setLockGeometry(bool lock) { mGeometryLocked->setValue(lock); }

void Group::updateCollapsedness()
{
  const bool isExpanded = !isCollapsed();
  for (QGraphicsItem* child : childItems())
    if (auto* const connectable = dynamic_cast<Connectable*>(child))
      connectable->updateVisibility();
    else if (auto* const trigger = dynamic_cast<TriggerItem*>(child))
      trigger->updateVisibility();
    else if (dynamic_cast<MissingStepItem*>(child))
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
  updateResizeHandles(isSelected());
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

namespace
{
QString longestWordOf(const std::string& name)
{
  const QStringList words = QString::fromStdString(name).split(' ');
  return *std::max_element(words.begin(), words.end(),
                           [](const QString& left, const QString& right) { return left.size() < right.size(); });
}
}

/// Beside the icon, or below it when the group is too narrow.
void Group::updateTextBounds()
{
  const double iconSize = isCollapsed() ? M_COLLAPSED_ICON_SIZE : M_EXPANDED_ICON_SIZE;
  const double space = width() - iconSize * (isCollapsed() ? 1 : 2);
  const double needed = QFontMetricsF(mpNameDisplay->font()).horizontalAdvance(longestWordOf(mGroup->getName()));
  const double margins = 2 * mpNameDisplay->document()->documentMargin();
  const bool fits = isCollapsed() || needed + margins <= space;
  constexpr double BELOW_SLOTS = M_EXPANDED_SLOT_OFFSET + 8;
  mpNameDisplay->setTextWidth(fits ? space : width());
  mpNameDisplay->setPos(fits ? QPointF(iconSize, 0) : QPointF(0, BELOW_SLOTS));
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
  setFlag(ItemIsMovable, canBeDragged());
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

QRectF Group::boundsOfContents(bool includeHidden) const
{
  QRectF bounds;
  for (const Connectable* item : listContents())
    if (includeHidden || !item->isToBeHidden())
      bounds |= item->mapRectToParent(item->boundingRect());
  return bounds;
}

void Group::fitToContents(bool grow)
{
  constexpr double MARGIN = 5;
  if (isCollapsed() || !scene() || mHoldFitToContents || childItems().empty())
    return;
  QRectF bounds = boundsOfContents(true);
  bounds.adjust(-MARGIN, -MARGIN, MARGIN, MARGIN);
  if (grow)
    bounds |= boundingRect();
  setPos(pos() + bounds.topLeft());
  setSize(bounds.width(), bounds.height());
  for (Connectable* item : listContents()) // which stay where they are in the scene
    item->setPos(item->pos() - bounds.topLeft());
}

void Group::makeRoom()
{
  if (isRootGroup())
    return makeRoomInArchitecture();
  constexpr double MARGIN = 30; // for the slots beside the elements, and the name above them
  const QRectF contents = boundsOfContents(false), border(QPointF(), QSizeF(width(), height()));
  const QRectF former = border.translated(pos());
  const QRectF area = former | contents.adjusted(-MARGIN, -MARGIN, MARGIN, MARGIN).translated(pos());
  if (!isCollapsed() && canResize() && !contents.isNull() && !border.contains(contents))
    changeLook("Resized", [=](Group& item, bool isNew) { item.moveBorder(isNew ? area : former); });
  if (auto* const parent = dynamic_cast<Group*>(parentItem()))
    parent->makeRoom();
  else if (mpScene)
    mpScene->getRootGroup()->makeRoom();
}

/// In a container the group has no border, but the one in the architecture has to hold the contents. Where it grows to
/// the left or upwards, their places count from another corner, which users of the container shall not see.
void Group::makeRoomInArchitecture()
{
  Group* const shown = mpScene->getMainScene()->getGroupFor(mGroup);
  if (!shown || shown == this)
    return;
  const QPointF corner = shown->pos();
  shown->makeRoom();
  View* const view = mpScene->getParentView();
  if (view && corner != shown->pos())
    view->centerOn(view->mapToScene(view->viewport()->rect().center()) + corner - shown->pos());
}

/// The contents stay where they are in the scene.
void Group::moveBorder(const QRectF& area)
{
  const QPointF distance = pos() - area.topLeft();
  setStoredPos(area.topLeft());
  setSize(area.width(), area.height());
  for (QGraphicsItem* child : childItems())
    if (auto* const item = dynamic_cast<GraphicsBase*>(child); item && !dynamic_cast<DataSlotItem*>(item))
      item->setStoredPos(item->pos() + distance);
}
}
