/*
 * Keeps the size of a group, its name, icon and connectors in step with each other, and fits its
 * border to its contents. Collapsing or expanding sets a new size, and sizeChanged() then lays out
 * what depends on it. The expanded size is held in two parameters, from which it returns after a
 * collapse. Contents have coordinates relative to the group, so whenever the border's corner
 * moves, they are shifted the opposite way to stay in place.
 */
#include "processing/gui/Connection.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/MissingStepItem.h"
#include "processing/gui/Scene.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/fitIntoTwoLines.h"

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
  // The slots beside a collapsed group start at its top; an expanded one leaves room above them.
  setInputOutputSlotOffset(isExpanded ? M_EXPANDED_SLOT_OFFSET : 0);
  if (isExpanded)
    setSize(getUncollapsedWidth(), getUncollapsedHeight());
  else
    setSize(124, 40);
  // The name is laid out after the resizing, since it depends on the width as well as on the
  // state.
  groupNameChanged();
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
  stack();
  // The small size of a collapsed group must not reach the parameters, or expanding would have
  // nothing to return to.
  if (isCollapsed())
    return;
  mUncollapsedWidth->setValue(width());
  mUncollapsedHeight->setValue(height());
}

void Group::positionHasChanged()
{
  Connectable::positionHasChanged();
  stack();
}

void Group::stack()
{
  if (isCollapsed())
    stackByPlace();
  else
    stackBySize();
}

void Group::groupNameChanged()
{
  const QString name = QString::fromStdString(mGroup->getName());
  const double space = width() - M_COLLAPSED_ICON_SIZE - 2 * mpNameDisplay->document()->documentMargin();
  QFont font;
  font.setPixelSize(12); // as the names of steps
  // A collapsed group has room for two lines of plain text. An expanded one centres its name by
  // HTML, where escaping keeps a name such as "A<B" readable.
  if (isCollapsed())
    mpNameDisplay->setPlainText(fitIntoTwoLines(name, font, static_cast<int>(space)));
  else
    mpNameDisplay->setHtml("<center>" + name.toHtmlEscaped() + "</center>");
  mpNameDisplay->setFont(font);
  // This has to follow setFont(), because the width of the words is measured with the font of the
  // display.
  updateTextBounds();
}

namespace
{
QString longestWordOf(const std::string& name)
{
  const QStringList words = QString::fromStdString(name).split(' ');
  // Splitting gives at least one word, even for an empty name, so the result can be dereferenced.
  // Length is counted in characters, not in pixels.
  return *std::max_element(words.begin(), words.end(),
                           [](const QString& left, const QString& right) { return left.size() < right.size(); });
}
}

/// Beside the icon, or below it when the group is too narrow.
void Group::updateTextBounds()
{
  const double iconSize = isCollapsed() ? M_COLLAPSED_ICON_SIZE : M_EXPANDED_ICON_SIZE;
  // An expanded group leaves the icon's width free on both sides, so that the name stays in the
  // middle.
  const double space = width() - iconSize * (isCollapsed() ? 1 : 2);
  const double needed = QFontMetricsF(mpNameDisplay->font()).horizontalAdvance(longestWordOf(mGroup->getName()));
  const double margins = 2 * mpNameDisplay->document()->documentMargin();
  // With a width of 100 and an icon of 24, an expanded group would have 52 left. A longest word of
  // 50 and margins of 8 need 58, so the name would move below the icon and take the full width.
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

/// Lines hide elements that may lie far outside.
QRectF Group::boundsOfContents(bool includeHidden) const
{
  // Items that are no Connectable, such as triggers, count as shown.
  const auto isShown = [](const Element* item) {
    const auto* const connectable = dynamic_cast<const Connectable*>(item);
    return !connectable || !connectable->isToBeHidden();
  };
  // It stays null if no element counts, which placeBetween() and findBorder() take as an empty
  // group.
  QRectF bounds;
  for (const QGraphicsItem* child : childItems())
    if (const auto* const item = dynamic_cast<const Element*>(child); item && (includeHidden || isShown(item)))
      bounds |= item->mapRectToParent(item->boundingRect());
  return bounds;
}

namespace
{
constexpr double PADDING = 5;
}

void Group::keepSpaceFor(const Element& item)
{
  // The item's corner is relative to the group, so its coordinates are the size needed. The stored
  // size only grows, and this works for a collapsed group too.
  const QPointF corner = item.mapRectToParent(item.boundingRect()).bottomRight() + QPointF(PADDING, PADDING);
  mUncollapsedWidth->setValue(std::max(getUncollapsedWidth(), corner.x()));
  mUncollapsedHeight->setValue(std::max(getUncollapsedHeight(), corner.y()));
}

void Group::fitToContents(bool grow)
{
  if (isCollapsed() || !scene() || mHoldFitToContents || childItems().empty())
    return;
  // The border is given in the parent's coordinates. For a group at (100, 50) whose elements span
  // (20, 30) to (80, 70), it runs from (115, 75) to (185, 125).
  const QRectF bounds = boundsOfContents(true).adjusted(-PADDING, -PADDING, PADDING, PADDING).translated(pos());
  moveBorder(grow ? bounds | getBorder() : bounds);
}

/// As the connector of a line, unless users have filled it, and so placed it as well
void Group::placeBetween(const GraphicsBase& source, const GraphicsBase& target)
{
  if (!boundsOfContents(true).isNull())
    return;
  const QPointF distance = target.scenePos() - source.scenePos();
  const QPointF middle = source.scenePos() + distance / 2;
  // Ends 200 apart horizontally give a width of 125; at 100 apart, the least width of 50 applies.
  // The size must be set before the position, which centres the group by it.
  setSize(std::max(std::abs(distance.x()) - 75, 50.0), 75);
  setPos((parentItem() ? parentItem()->mapFromScene(middle) : middle) - QPointF(width(), height()) / 2);
}

QRectF Group::findBorder() const
{
  constexpr double MARGIN = 30; // for the slots beside the elements, and the name above them
  QRectF border = getBorder();
  if (isCollapsed() || !canResize())
    return border;
  const QRectF contents = boundsOfContents(false).translated(pos());
  // The margin is added just when something sticks out, so contents that fit leave the border
  // alone.
  if (!contents.isNull() && !border.contains(contents))
    border |= contents.adjusted(-MARGIN, -MARGIN, MARGIN, MARGIN);
  // Slots count from the group's top, hence the added position; the border ends at least 15 below
  // the lowest one.
  border.setBottom(std::max(border.bottom(), pos().y() + findLowestSlot() + MARGIN / 2));
  return border;
}

double Group::findLowestSlot() const
{
  double lowest = 0;
  for (const QGraphicsItem* child : childItems())
    if (const auto* const slot = dynamic_cast<const DataSlotItem*>(child))
      lowest = std::max(lowest, slot->y() + slot->height());
  return lowest;
}

std::vector<Connection*> Group::listBentLines() const
{
  std::vector<Connection*> lines;
  const auto addThoseFrom = [&](QGraphicsItem* item) {
    // Lines are taken from their source alone, so that none is listed, and later shifted, twice.
    if (auto* const source = dynamic_cast<GraphicsBase*>(item))
      for (Connection* line : source->getConnections())
        if (line->getSource() == source && line->groupItem() == this && !line->getConnectionAnchorPoints().empty())
          lines.push_back(line);
  };
  for (QGraphicsItem* child : childItems())
  {
    addThoseFrom(child);                                     // a connector or trigger
    const QList<QGraphicsItem*> parts = child->childItems(); // among them its slots
    std::for_each(parts.begin(), parts.end(), addThoseFrom);
  }
  return lines;
}

/// The contents stay where they are in the scene.
void Group::moveBorder(const QRectF& area)
{
  // If the corner moves from (100, 50) to (115, 75), the distance is (-15, -25): an element at
  // (20, 30) goes to (5, 5) and remains at the same place outside.
  const QPointF distance = pos() - area.topLeft();
  const std::vector<Connection*> lines = listBentLines();
  for (const Connection* line : lines)
    for (ConnectionAnchor* node : line->getConnectionAnchorPoints())
      node->shift(distance);
  setStoredPos(area.topLeft());
  setSize(area.width(), area.height());
  // Slots belong to the border and not to the contents, so they do not take part in the shift.
  for (QGraphicsItem* child : childItems())
    if (auto* const item = dynamic_cast<GraphicsBase*>(child); item && !dynamic_cast<DataSlotItem*>(item))
      item->setStoredPos(item->pos() + distance);
  for (const Connection* line : lines) // In containers, the nodes have stayed while the rest followed.
    Q_EMIT mpScene->lineChanged(line);
  Q_EMIT contentsShifted(distance);
}
}
