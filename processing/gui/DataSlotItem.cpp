/*
 * Lets users connect data slots, see whether their connections are valid, and move the shapes that
 * stand for them. The slot where a line begins answers canConnectTo(): it rules out targets by
 * their state, circles, owner and role, and leaves the last word to the element that owns the
 * target slot. For inputs, a change of validity runs updateConnectionValidity(), which hands the
 * new state to the lines at this item. Highlighting by selection or hovering takes the same way
 * from the slot to its lines.
 */
#include "processing/gui/DataSlotItem.h"

#include "auxiliaries/Data.h"
#include "processing/Connectable.h"
#include "processing/DataRoute.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/Connection.h"
#include "processing/gui/Scene.h"
#include "processing/sinks/GroupSink.h"
#include "processing/sources/GroupSource.h"

namespace lirka::proc::gui
{
DataSlotItem::DataSlotItem(GraphicsBase* owner, const DataSlotPtr& slot)
  : GraphicsBase(10, 10, GRAPHICS_GROUP_DATA_ITEM, GRAPHICS_GROUP_DATA_ITEM, BASE_SHAPE_CIRCLE),
    mOwner(owner),
    mSlot(slot)
{
  setParentItem(owner);
  setSnapToGrid(false);
  setAcceptHoverEvents(true);
  setFlags(flags() | ItemIsMovable | ItemIsSelectable);
  // Slots that are not ExternalData end here: they keep the circle and the default outline, and do
  // not listen for changes of validity. Of the others, optional ones get a grey outline and
  // collections a diamond.
  const auto input = boost::dynamic_pointer_cast<ExternalData>(slot);
  if (!input)
    return;
  if (!slot->isMandatory())
    setOutlineColor(QColor(140, 140, 140));
  if (input->isCollection())
    setBaseShape(BASE_SHAPE_DIAMOND);
  mRelay.keep(slot->connectToValidityChangedSignal(mRelay.latest([this] { updateConnectionValidity(); })));
}

bool DataSlotItem::isConnector() const
{
  const auto* const parent = mSlot->getParentPtr();
  return dynamic_cast<const sources::GroupSource*>(parent) || dynamic_cast<const sinks::GroupSink*>(parent);
}

// Connecting

bool DataSlotItem::canConnect() { return mSlot->getRole() == DataRole::OUTPUT; }

ConnectValidity DataSlotItem::canConnectTo(GraphicsBase* item)
{
  const auto* const target = dynamic_cast<const DataSlotItem*>(item);
  if (GraphicsBase::canConnectTo(item) == CONNECT_NO || !target || !mSlot->getParentPtr())
    return CONNECT_NO;
  const auto input = boost::dynamic_pointer_cast<const ExternalData>(target->getSlot());
  const bool isCollection = input && input->isCollection();
  // A collection refuses only data that it already holds, so further sources may join while the
  // same one cannot join twice. A single input is taken as soon as it holds any data.
  const bool isOccupied = isCollection ? input->hasData(mSlot->getData()) : target->getSlot()->getData() != nullptr;
  const std::list<Connection*>& lines = item->getConnections();
  // A deactivated line has taken its data out, but keeps its place.
  const bool isKept = std::any_of(lines.begin(), lines.end(), [&](const Connection* line) {
    // If deactivated lines from A and B end at a collection, A and B are refused but C may still
    // connect. At a single input, one deactivated line is enough to refuse all three.
    return !line->isActivated() && line->getTarget() == item && (!isCollection || line->getSource() == this);
  });
  if (isOccupied || isKept || isCircleTo(*target))
    return CONNECT_NO;
  // Connectors leave before the checks of owner and role, which would turn some of them away, and
  // their targets are not asked. Occupied targets and circles have already been refused for them
  // too.
  if (isConnector())
    return CONNECT_YES;
  if (target->mOwner == mOwner || mSlot->getRole() != DataRole::OUTPUT
      || target->getSlot()->getRole() != DataRole::INPUT)
    return CONNECT_NO;
  return target->mOwner ? askTarget(*target) : CONNECT_YES;
}

/// As from a step inside a group to an input of that group, which the group refuses.
bool DataSlotItem::isCircleTo(const DataSlotItem& target) const
{
  // A circle needs an output that owns its data and an input that takes data from elsewhere. Any
  // other pair counts as no circle.
  const auto output = boost::dynamic_pointer_cast<OwnedData>(mSlot);
  const auto input = boost::dynamic_pointer_cast<ExternalData>(target.mSlot);
  return output && input && DataRoute(output, input).isCircle();
}

ConnectValidity DataSlotItem::askTarget(const DataSlotItem& target) const
{
  // The shared pointer keeps the element alive while it checks the data. If the element is gone,
  // nobody can judge the input, so the answer is no.
  const ConnectablePtr connectable = target.mSlot->lockParent();
  if (!connectable)
    return CONNECT_NO;
  switch (connectable->checkInputValidity(target.getSlot(), mSlot->getData()))
  {
  case DataSlot::VALIDITY_WARNING: return CONNECT_WARNING;
  case DataSlot::VALIDITY_ERROR: return CONNECT_ERROR;
  default: return CONNECT_YES; // An input that cannot tell yet accepts what comes.
  }
}

Connection* DataSlotItem::connectTo(DataSlotItem* target, const QString& sourceSlotName, const QString& targetSlotName)
{
  return new Connection(this, target, sourceSlotName, targetSlotName);
}

// Unlike askTarget(), which accepts an input that cannot tell yet, this reports such a state as
// unknown.
ConnectValidity DataSlotItem::translateValidity(DataSlot::VALIDITY validity)
{
  switch (validity)
  {
  case DataSlot::VALIDITY_VALID: return CONNECT_YES;
  case DataSlot::VALIDITY_WARNING: return CONNECT_WARNING;
  case DataSlot::VALIDITY_ERROR: return CONNECT_NO;
  default: return CONNECT_UNKNOWN;
  }
}

void DataSlotItem::updateConnectionValidity()
{
  const ConnectValidity validity = translateValidity(mSlot->getValidity());
  // The loop runs over a copy, so it stays valid even if a line leaves the item's list while its
  // validity is set.
  for (Connection* connection : std::list<Connection*>(getConnections()))
    connection->setValidity(validity);
}

void DataSlotItem::setHighlightedBySelection(bool isHighlighted)
{
  for (Connection* connection : getConnections())
    connection->setHighlightedBySelection(isHighlighted);
}

void DataSlotItem::setHighlightedByHovering(bool isHighlighted)
{
  for (Connection* connection : getConnections())
    connection->setHighlightedByHovering(isHighlighted);
}

// The mouse

void DataSlotItem::updateToolTip() { setToolTip(generateTooltip()); }

QString DataSlotItem::generateTooltip() const
{
  // Tooltips with tags are shown as rich text, so a name such as "a<b" must be escaped to appear
  // as written.
  const auto escaped = [](const std::string& text) { return QString::fromStdString(text).toHtmlEscaped(); };
  if (isConnector())
    return "Group connector: <b>" + escaped(mSlot->getParent()) + "</b>";
  QString text = QString::fromStdString(DataRole::type().get(mSlot->getRole()).prettyString()) + ": <b>"
                 + escaped(mSlot->getText()) + "</b>";
  if (const auto data = mSlot->getData())
    text += "<hr />" + QString::fromStdString(data->getDescription());
  return text;
}

void DataSlotItem::hoverEnterEvent(QGraphicsSceneHoverEvent*)
{
  // The slot's data may have changed since the last visit, so the text is made anew each time the
  // mouse enters.
  updateToolTip();
  setHighlightedByHovering(true);
}

void DataSlotItem::hoverLeaveEvent(QGraphicsSceneHoverEvent*) { setHighlightedByHovering(false); }

void DataSlotItem::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  event->accept(); // The owner's menu does not belong here.
}

bool DataSlotItem::canBeDragged() const
{
  const Scene* const scene = getArchitectureScene();
  return scene && scene->getDataSlotPositioningEnabled();
}

void DataSlotItem::mouseMoveEvent(QGraphicsSceneMouseEvent* event)
{
  // placeAtBorder() needs an owner, so an item without one stays where it is.
  if (!canBeDragged() || !mOwner)
    return;
  // The base class first moves the item freely with the mouse; the next step then puts it back on
  // the border.
  GraphicsBase::mouseMoveEvent(event);
  setPos(placeAtBorder(pos()));
}

QPointF DataSlotItem::placeAtBorder(const QPointF& position) const
{
  // The item's position is its upper left corner, hence the shift by half its size. With a width
  // of 10 the margin is 8, so beside an owner that spans 0 to 100 the limits are -13 and 103,
  // which leaves a gap of 3 on either side.
  const double margin = width() / 2 + 3;
  const QRectF border =
    mOwner->boundingRect().adjusted(-margin, -margin, margin, margin).translated(-width() / 2, -height() / 2);
  const double x = position.x(), y = position.y();
  const bool isBeside = border.top() <= y && y <= border.bottom();
  const bool isAbove = border.left() <= x && x <= border.right();
  if (isBeside)
    return QPointF(x < border.right() ? border.left() : border.right(), y);
  if (isAbove)
    return QPointF(x, y < border.bottom() ? border.top() : border.bottom());
  // Only positions outside both ranges get here, and they go to a corner. With limits of -13 and
  // 103 in both directions, (120, -40) becomes (103, -13).
  return QPointF(x >= border.right() ? border.right() : border.left(),
                 y >= border.bottom() ? border.bottom() : border.top());
}
}
