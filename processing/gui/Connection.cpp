/*
 * Draws a line between two graphics items, along drag nodes or on a way it finds itself, and turns
 * what users do to it into edits that can be undone. The line is a child of its source, so its
 * way, arrows and nodes are relative to the source's position. Changes of ends, mode or nodes run
 * through updateGraphics() to update(), which places the nodes, finds the way and stores the path
 * for paint(). Edits hold a look from before and one from after, and name the line by its ends so
 * that undo can find it again.
 */
#include "processing/gui/Connection.h"

#include "auxiliaries/gui/plainToolTip.h"
#include "processing/Connectable.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/OwnedData.h"
#include "processing/Trigger.h"
#include "processing/exceptions.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/ConnectionAnchor.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/Relay.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"
#include "processing/gui/StepItem.h"
#include "processing/gui/TriggerItem.h"
#include "processing/gui/View.h"
#include "processing/gui/describeItems.h"
#include "processing/undoRedo/commands/CreateDeleteConnection.h"
#include "processing/undoRedo/commands/ExchangeState.h"

#include <QMenu>
#include <QPainter>
#include <cmath>

namespace lirka::proc::gui
{
namespace
{
const QColor TRIGGER_COLOR(180, 180, 180);
const QColor DEACTIVATED_COLOR(200, 200, 200);
constexpr int ANCHOR_RADIUS = 4;

const Settings& settings() { return *lirka::aux::Singleton<Settings>::getInstance(); }

double lengthOf(const QPointF& vector) { return std::hypot(vector.x(), vector.y()); }

/// Where on a segment the point lies closest, from 0 to 1.
double closestFraction(const QPointF& from, const QPointF& to, const QPointF& point)
{
  // The dot product divided by the squared length is the fraction at which a perpendicular through
  // the point meets the line. From (0, 0) to (10, 0), the point (4, 3) gives 40 / 100 = 0.4. A
  // segment without length gives 0 instead of a division by zero.
  const QPointF direction = to - from;
  const double square = QPointF::dotProduct(direction, direction);
  return square > 0 ? std::clamp(QPointF::dotProduct(point - from, direction) / square, 0.0, 1.0) : 0;
}

bool isParentSelected(const GraphicsBase* end) { return end->parentItem() && end->parentItem()->isSelected(); }
}

Connection::Connection(GraphicsBase* source, GraphicsBase* target, const QString& sourceSlotName,
                       const QString& targetSlotName)
  : mSourceSlotName(sourceSlotName),
    mTargetSlotName(targetSlotName)
{
  // Qt draws children above their parent, so the line has to be stacked behind its source
  // explicitly. Without the extended style option, exposedRect would be the whole bounding
  // rectangle, and paint() could not leave out what is not exposed.
  setFlags(ItemIsSelectable | ItemStacksBehindParent | ItemUsesExtendedStyleOption | ItemStopsClickFocusPropagation);
  setZValue(-1);
  setSourceAndTarget(source, target);
}

Connection::~Connection()
{
  // Both ends list the line and would keep a dangling pointer. The drag nodes are child items,
  // which Qt deletes along with it.
  if (mSource)
    mSource->removeConnection(this);
  if (mTarget)
    mTarget->removeConnection(this);
}

void Connection::setSourceAndTarget(GraphicsBase* source, GraphicsBase* target)
{
  // An end that stays the same is left alone, so it does not list the line anew. Null takes the
  // line off the former end, and updateGraphics() then leaves the way as it is.
  const auto exchange = [this](GraphicsBase*& end, GraphicsBase* other) {
    if (end == other)
      return;
    if (end)
      end->removeConnection(this);
    end = other;
    if (end)
      end->addConnection(this);
  };
  exchange(mSource, source);
  exchange(mTarget, target);
  updateGraphics();
}

bool Connection::isTriggerConnection() const
{
  const auto isTrigger = [](GraphicsBase* end) {
    return end && end->getGroup() == GraphicsBase::GRAPHICS_GROUP_TRIGGER;
  };
  return isTrigger(mSource) || isTrigger(mTarget);
}

// Validity

void Connection::setValidity(ConnectValidity validity)
{
  // While users draw another line, the slot speaks of that.
  if (const auto* const target = dynamic_cast<const DataSlotItem*>(mTarget))
    setToolTip(validity == CONNECT_YES ? "" : lirka::aux::gui::plainToolTip(target->getSlot()->getValidityInfo()));
  // The tool tip is set before this return because the slot's explanation can change while the
  // verdict stays the same.
  if (validity == mValidity)
    return;
  mValidity = validity;
  // The base class only repaints; update() of this class would find the way again, which a new
  // colour does not need.
  QGraphicsPathItem::update();
}

void Connection::updateValidity()
{
  if (const auto* const target = dynamic_cast<const DataSlotItem*>(mTarget);
      target && dynamic_cast<DataSlotItem*>(mSource))
    setValidity(DataSlotItem::translateValidity(target->getSlot()->getValidity()));
}

void Connection::setActivated(bool isActivated)
{
  if (mIsActivated == isActivated)
    return;
  // The flag has to change first, as updateTargetData() reads from it whether the data should go
  // in or out.
  mIsActivated = isActivated;
  mTargetRelay.reset();
  updateTargetData();
  if (auto* const target = dynamic_cast<DataSlotItem*>(mTarget); target && !isActivated)
  {
    // The source may hand over another object, which must not pass either.
    mTargetRelay = std::make_unique<Relay>();
    mTargetRelay->keep(
      target->getSlot()->connectToDataChangedSignal(mTargetRelay->latest([this] { updateTargetData(); })));
  }
  updateGraphics();
  tellLook();
}

/// Other connections to the same input keep their data.
void Connection::updateTargetData()
{
  auto* const source = dynamic_cast<DataSlotItem*>(mSource);
  auto* const target = dynamic_cast<DataSlotItem*>(mTarget);
  // Failed casts leave null pointers, so lines with a missing end and targets other than
  // ExternalData leave at the check below.
  const auto input = boost::dynamic_pointer_cast<ExternalData>(target ? target->getSlot() : DataSlotPtr());
  const ConnectablePtr receiver = input ? input->lockParent() : ConnectablePtr();
  const auto data = source ? source->getSlot()->getData() : nullptr;
  // The last condition compares the present state with the wanted one, so calling this again at
  // each change of the slot's data does nothing unless the data has to move.
  if (!receiver || !data || input->hasData(data) == mIsActivated)
    return;
  if (mIsActivated)
    receiver->setInput(target->getName(), data);
  else
    receiver->freeInput(target->getName(), data);
}

// The way

void Connection::setSmartMode(bool isSmart)
{
  mIsSmart = isSmart;
  updateGraphics();
}

void Connection::updateGraphics()
{
  if (!mSource || !mTarget)
    return;
  // The line's coordinates are those of its parent, so a new source has to become the parent
  // before update() computes the way.
  if (parentItem() != mSource)
    setParentItem(mSource);
  // Smart mode only hides the nodes; they lead the line again when it is switched off.
  for (ConnectionAnchor* anchor : mAnchors)
    anchor->setVisible(!mIsSmart);
  updateValidity();
  update();
}

void Connection::update()
{
  if (!mSource || !mTarget)
    return;
  // The nodes come first because findWay() reads their positions, which a moved source would
  // otherwise have dragged along.
  for (ConnectionAnchor* anchor : mAnchors)
    anchor->updatePosition(mSource->scenePos());
  // Both ends are in the way even without nodes, so it has at least two points and front() is
  // valid.
  const std::vector<QPointF> way = findWay();
  // The scene has to hear of the change while boundingRect() still gives the old area, else
  // remains of the old line could stay on the screen.
  prepareGeometryChange();
  QPainterPath path(way.front());
  for (size_t i = 1; i < way.size(); ++i)
    path.lineTo(way[i]);
  updateArrows(way);
  setPath(path);
}

std::vector<QPointF> Connection::findWay() const
{
  // Subtracting the source's position turns scene coordinates into those of the line, in which the
  // nodes give their centres, too.
  const QPointF from = mSource->getConnectionAnchorInScene() - mSource->scenePos();
  const QPointF to = mTarget->getConnectionAnchorInScene() - mSource->scenePos();
  if (mIsSmart)
    return findSmartWay(from, to);
  std::vector<QPointF> way = {from};
  for (const ConnectionAnchor* anchor : mAnchors)
    way.push_back(anchor->posMiddle());
  way.push_back(to);
  return way;
}

std::vector<QPointF> Connection::findSmartWay(const QPointF& from, const QPointF& to) const
{
  constexpr double DISTANCE = 30;
  // The line leaves to the right and comes in from the left. From (0, 0) to (200, 80), exit is
  // max(30, 100) = 100, and the way goes through (100, 0) and (100, 80).
  const double exit = from.x() + std::max(DISTANCE, (from.x() + to.x()) / 2), entry = to.x() - DISTANCE;
  if (to.x() - from.x() >= 2 * DISTANCE)
    return {from, {exit, from.y()}, {exit, to.y()}, to};
  // A target that is too near or to the left needs a loop. If it is to the left at about the same
  // height, the loop passes 60 above the source instead of between the ends. From (0, 0) to (-100,
  // 20), exit is 30, entry -130 and middle -60: the line goes right, up, left, down and right into
  // the target.
  const bool isBeside = from.x() > to.x() && std::abs(from.y() - to.y()) < 2 * DISTANCE;
  const double middle = isBeside ? from.y() - 2 * DISTANCE : (from.y() + to.y()) / 2;
  return {from, {exit, from.y()}, {exit, middle}, {entry, middle}, {entry, to.y()}, to};
}

void Connection::updateArrows(const std::vector<QPointF>& way)
{
  mArrows.clear();
  // The last part of a smart way runs to the right, so one arrow shortly before its end, turned by
  // 270 degrees, points into the target.
  if (mIsSmart)
    return mArrows.push_back(arrowAt(way.back() - QPointF(15, 0), 270));
  for (size_t i = 1; i < way.size(); ++i)
  {
    const QPointF direction = way[i] - way[i - 1];
    // arrowAt() draws the tip downwards, hence the 90 degrees less: a segment to the right has the
    // angle 0, and turning the tip by -90 makes it point to the right.
    mArrows.push_back(arrowAt((way[i] + way[i - 1]) / 2, std::atan2(direction.y(), direction.x()) * 180 / M_PI - 90));
  }
}

QPolygonF Connection::arrowAt(const QPointF& position, double degrees) const
{
  // Thicker lines get larger arrows, but less than in proportion: width 2.5 gives 1.5 * 2.5 =
  // 3.75, width 7 gives 0.9 * 7 = 6.3. Without the lower limit, the size would turn negative for
  // widths above 4.
  const double size = std::max(0.9, 4 - mBaseLineWidth) * mBaseLineWidth;
  QTransform transform;
  transform.translate(position.x(), position.y());
  transform.rotate(degrees);
  return transform.map(QPolygonF({{size, 0}, {-size, 0}, {0, 1.6 * size}}));
}

QRectF Connection::boundingRect() const
{
  constexpr double MARGIN = 12; // for arrows and highlighted lines
  // The path itself has no thickness. A base width of 7, highlighted by both selection and
  // hovering, becomes 7 * 1.6 * 1.6 = 17.9 and needs 9 on each side.
  return path().controlPointRect().adjusted(-MARGIN, -MARGIN, MARGIN, MARGIN);
}

QPainterPath Connection::shape() const
{
  // Clicks count up to 5 units beside the line, however thin it is drawn. Stroking also keeps the
  // area that a bent line encloses from counting.
  QPainterPathStroker stroker;
  stroker.setWidth(10);
  return stroker.createStroke(path());
}

bool Connection::contains(const QPointF& point) const
{
  // The point becomes a square of one unit, small enough to count as a click in isOverElement().
  return QGraphicsPathItem::contains(point) && !isOverElement(QRectF(point, QSizeF(1, 1)));
}

bool Connection::collidesWithPath(const QPainterPath& area, Qt::ItemSelectionMode mode) const
{
  return QGraphicsPathItem::collidesWithPath(area, mode) && !isOverElement(area.boundingRect());
}

bool Connection::isOverElement(const QRectF& area) const
{
  constexpr double LARGEST_CLICK = 20; // a pixel of a view that is far away; rubber bands mean the lines in them, too
  const auto* const scene = dynamic_cast<const Scene*>(this->scene());
  // The area is in the line's coordinates, while the scene is asked in its own.
  return scene && area.width() < LARGEST_CLICK && scene->isInElement(mapRectToScene(area));
}

// Drawing

QColor Connection::getColor() const
{
  // Trigger lines show neither validity nor deactivation.
  if (isTriggerConnection())
    return TRIGGER_COLOR;
  return mIsActivated ? GraphicsBase::getValidityColor(mValidity) : DEACTIVATED_COLOR;
}

QColor Connection::highlightColor(const QColor& color) const
{
  // Both ends must be set. The source is asked first, so a line between two selected elements gets
  // the darker shade.
  if (isParentSelected(mSource))
    return color.darker(300);
  if (isParentSelected(mTarget))
    return color.darker(150);
  // Qt gives grey the hue -1, which becomes 0 here. Adding 1.01 and taking the remainder shifts
  // the hue by 0.01 and keeps it below 1: 0.995 becomes 0.005.
  return QColor::fromHsvF(std::fmod(std::max(0.0, color.hueF()) + 1.01, 1.0), mIsActivated ? color.saturationF() : 0,
                          std::max(color.valueF() - 0.2, 0.0));
}

namespace
{
/// What lies in a rectangle. Drawing a thick line costs as much as it is long, however little of it can be seen.
std::optional<QLineF> clipped(const QLineF& line, const QRectF& area)
{
  // These bound the visible fraction of the line. Each call of keepInside() takes the start's
  // distance from one border, positive inside, and how much it changes towards the line's end.
  double from = 0, to = 1;
  const auto keepInside = [&](double distance, double change) {
    // A growing distance means that the line comes in over this border, a shrinking one that it
    // goes out. A constant negative one means that it lies wholly outside, and -1 then leaves
    // nothing.
    if (change > 0)
      from = std::max(from, -distance / change);
    else if (change < 0)
      to = std::min(to, -distance / change);
    else if (distance < 0)
      to = -1;
  };
  // For (0, 0) to (100, 0) and an area with x from 20 to 60 and y from -5 to 5, the left border
  // raises from to 0.2 and the right one lowers to to 0.6, which leaves (20, 0) to (60, 0).
  keepInside(line.x1() - area.left(), line.dx());
  keepInside(area.right() - line.x1(), -line.dx());
  keepInside(line.y1() - area.top(), line.dy());
  keepInside(area.bottom() - line.y1(), -line.dy());
  return from < to ? std::optional(QLineF(line.pointAt(from), line.pointAt(to))) : std::nullopt;
}

void drawVisible(QPainter& painter, const QPainterPath& way, const QRectF& area)
{
  // The ways consist of straight segments, so each element after the first ends one.
  for (int i = 1; i < way.elementCount(); ++i)
    if (const auto line = clipped(QLineF(way.elementAt(i - 1), way.elementAt(i)), area))
      painter.drawLine(*line);
}
}

void Connection::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget*)
{
  constexpr double MARGIN = 20; // beyond which the widest line cannot be seen
  const QRectF area = option->exposedRect.adjusted(-MARGIN, -MARGIN, MARGIN, MARGIN);
  // A base width of 2.5 gives 0.8, so a highlight widens the line by 1.6, from 2.5 to 4, and both
  // together to 6.4.
  const double factor = std::max(0.8, 2.5 - mBaseLineWidth);
  QPen pen(getColor(), isTriggerConnection() ? 1 : mBaseLineWidth, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin);
  // highlightColor() reads both ends, so they are checked here. A selected line gets dashes
  // instead.
  if (!isSelected() && mIsHighlightedBySelection && mSource && mTarget)
  {
    pen.setColor(highlightColor(pen.color()));
    pen.setWidthF(pen.widthF() * 2 * factor);
  }
  if (mIsHighlightedByHovering)
    pen.setWidthF(pen.widthF() * 2 * factor);
  if (isSelected())
  {
    // At a factor of 0.8 this pen is 1.2 times as wide, so black dashes show on both sides of the
    // coloured line drawn over it. Dashes are counted from where a path starts and would wander if
    // it were clipped.
    painter->setPen(QPen(Qt::black, pen.widthF() * 1.5 * factor, Qt::DashLine));
    painter->drawPath(path());
  }
  painter->setPen(pen);
  drawVisible(*painter, path(), area);
  if (QStyleOptionGraphicsItem::levelOfDetailFromTransform(painter->worldTransform()) < 0.25)
    return; // Arrows would be dots of two pixels.
  // A pen made from a colour alone is one unit wide, so highlighting does not thicken the arrows.
  painter->setPen(pen.color());
  painter->setBrush(pen.color());
  for (const QPolygonF& arrow : mArrows)
    painter->drawPolygon(arrow);
}

void Connection::setHighlightedBySelection(bool isHighlighted)
{
  // The setting is read only here, so a line that is highlighted already stays so until the next
  // call.
  mIsHighlightedBySelection = isHighlighted && settings().getHighlightConnections();
  QGraphicsPathItem::update();
}

void Connection::setHighlightedByHovering(bool isHighlighted)
{
  mIsHighlightedByHovering = isHighlighted && settings().getHighlightHoveredConnections();
  QGraphicsPathItem::update();
}

// Drag nodes

/// Connectors lie in their group as other elements do, whose slots are one level deeper.
const QGraphicsItem* Connection::groupItem() const
{
  const auto* const slot = dynamic_cast<const DataSlotItem*>(mSource);
  const QGraphicsItem* const element = slot && slot->getOwner() ? slot->parentItem() : mSource;
  return element ? element->parentItem() : nullptr;
}

// Needs a source. On a grid of 10, a source at 23 lies 3 off.
QPointF Connection::gridOffset() const { return mSource->scenePos() - GraphicsBase::snapped(mSource->scenePos()); }

ConnectionAnchor* Connection::addConnectionAnchor(const QPointF& position, bool isDirect)
{
  if (mIsSmart)
    return nullptr;
  if (isDirect)
    return insertAnchor(mAnchors.size(), position);
  const QPointF point = position - mSource->scenePos();
  const std::vector<QPointF> way = findWay();
  size_t place = 0;
  QPointF nearest = way.front();
  for (size_t i = 1; i < way.size(); ++i)
  {
    const QPointF candidate = way[i - 1] + (way[i] - way[i - 1]) * closestFraction(way[i - 1], way[i], point);
    // Of segments that are equally near, the first wins, as at a node where two meet.
    if (lengthOf(candidate - point) >= lengthOf(nearest - point))
      continue;
    nearest = candidate;
    // The source comes first in the way, so way[i] is node i - 1, and inserting there splits the
    // segment that ends at it. With two nodes, a click between them finds i = 2, and the new node
    // gets index 1.
    place = i - 1;
  }
  return insertAnchor(place, nearest);
}

ConnectionAnchor* Connection::insertAnchor(size_t place, const QPointF& center)
{
  // The line owns the node as its parent item; mAnchors only keeps the order.
  auto* const anchor = new ConnectionAnchor(center.x(), center.y(), ANCHOR_RADIUS, this);
  mAnchors.insert(mAnchors.begin() + static_cast<std::ptrdiff_t>(place), anchor);
  anchorsChanged();
  return anchor;
}

void Connection::deleteAnchor(ConnectionAnchor* anchor)
{
  // Out of the list, the node no longer bends the line, but it stays a hidden child until the line
  // is deleted.
  mAnchors.erase(std::remove(mAnchors.begin(), mAnchors.end(), anchor), mAnchors.end());
  anchor->hide(); // It may be handling the key that deletes it.
  anchorsChanged();
}

void Connection::anchorsChanged()
{
  if (auto* const scene = dynamic_cast<Scene*>(this->scene()))
    scene->emitSceneChanged();
  updateGraphics();
  tellLook();
}

void Connection::tellLook() const
{
  // Collections of hidden elements listen to this and read the look at once, so the nodes must be
  // complete before the call.
  if (auto* const scene = dynamic_cast<Scene*>(this->scene()))
    Q_EMIT scene->lineChanged(this);
}

Connection::Look Connection::getLook() const
{
  Look look{{}, mIsActivated};
  for (const ConnectionAnchor* anchor : mAnchors)
    look.nodes.push_back(anchor->posMiddle());
  return look;
}

void Connection::setLook(const Look& look)
{
  if (look == getLook()) // A node may be handling the event that has changed it.
    return;
  // The list is emptied first, so nothing called meanwhile finds a deleted node in it.
  for (const ConnectionAnchor* anchor : std::exchange(mAnchors, {}))
    delete anchor;
  for (const QPointF& node : look.nodes)
    mAnchors.push_back(new ConnectionAnchor(node.x(), node.y(), ANCHOR_RADIUS, this));
  // The nodes are complete by now because setActivated() tells listeners of the look when it
  // switches.
  setActivated(look.isActivated);
  // Still needed, as setActivated() returns early if the state stays the same. It also hides the
  // new nodes in smart mode.
  updateGraphics();
  tellLook();
}

void Connection::shiftNodes(const QPointF& distance)
{
  // This only corrects the places that the nodes have stored; update() then moves them there.
  for (ConnectionAnchor* anchor : mAnchors)
    anchor->shift(distance);
  update();
  tellLook();
}

void Connection::changeLook(const QString& text, const Look& former, const Look& present)
{
  const NamedLine line(*this, former);
  // Lines without slot names cannot be found again, so they get the look directly and without
  // undo.
  if (line.source.empty())
    return setLook(present);
  const QString ends = QString::fromStdString(line.source + " to " + line.target);
  // The command holds names instead of a pointer, so it can still find a line that has been
  // deleted and drawn again between the same slots.
  undoRedo::commands::changeState(text + ": " + ends, line, NamedLine(*this, present), dynamic_cast<Scene*>(scene()));
}

NamedLine::NamedLine(const Connection& line, const Connection::Look& look) : look(look)
{
  // A collection of hidden elements is named by the ends of its first line. Entries that are
  // missing become empty.
  const lirka::aux::ConfigurationNode ends = describeEnds(line.getStored());
  group = ends.get("group", "");
  source = ends.get("source slot", "");
  target = ends.get("target slot", "");
}

void exchange(Scene& scene, const NamedLine&, const NamedLine& present)
{
  // If no line has these names any more, only the signal is sent.
  if (Connection* const line = scene.findLine(present.group, present.source, present.target))
    line->setLook(present.look);
  scene.emitSceneChanged();
}

void Connection::endDrag()
{
  // Taking the look out ends the drag, so a call without beginDrag() does nothing.
  if (const auto former = std::exchange(mLookBeforeDrag, std::nullopt))
    changeLook("Moved drag nodes", *former, getLook());
}

void Connection::edit(const QString& text, const std::function<void()>& change)
{
  const Look former = getLook();
  // The change takes effect at once. When the same look is set afterwards, setLook() returns
  // early.
  change();
  changeLook(text, former, getLook());
}

void Connection::mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event)
{
  if (event->button() == Qt::LeftButton && canBend())
    addNodeAt(event->scenePos());
}

/// Smart lines find their way themselves, and the file of a linked group tells that of lines in it.
bool Connection::canBend() const { return !mIsSmart && !mSource->isReadOnly(); }

void Connection::addNodeAt(const QPointF& scenePosition)
{
  edit("Added drag node", [&] { addConnectionAnchor(scenePosition, false); });
}

// Menu

void Connection::contextMenuEvent(QGraphicsSceneContextMenuEvent* event)
{
  QMenu menu;
  const auto anchor =
    std::find_if(mAnchors.rbegin(), mAnchors.rend(), [](const ConnectionAnchor* other) { return other->isSelected(); });
  // A right click selects the node under it, so this menu is about the node and not the line.
  if (anchor != mAnchors.rend())
  {
    if (menu.addAction("delete"); menu.exec(event->screenPos()))
      edit("Deleted drag node", [&] { deleteAnchor(*anchor); });
    return;
  }
  setSelected(true);
  menu.addAction("jump to source", [this] { jumpTo(mSource); });
  menu.addAction("jump to target", [this] { jumpTo(mTarget); });
  menu.addSeparator();
  // The look passed on has the same nodes and the opposite state; setLook() then does the
  // switching.
  QAction* const activation = menu.addAction(mIsActivated ? "deactivate" : "activate", [this] {
    changeLook(mIsActivated ? "Deactivated line" : "Activated line", getLook(), {getLook().nodes, !mIsActivated});
  });
  activation->setEnabled(!isTriggerConnection()); // whose trigger would go on
  menu.addSeparator();
  menu.addAction("add drag node", [this, event] { addNodeAt(event->scenePos()); })->setEnabled(canBend());
  // This entry has no function of its own: its command runs after the menu has closed, when the
  // result is compared.
  QAction* const remove = menu.addAction("delete");
  remove->setEnabled(isDeleteable());
  if (menu.exec(event->screenPos()) == remove)
    undoRedo::push(std::make_unique<undoRedo::commands::CreateDeleteConnection>(this, false, false));
}

void Connection::jumpTo(GraphicsBase* end) const
{
  auto* const scene = dynamic_cast<Scene*>(end->scene());
  if (!scene)
    return;
  scene->selectNone();
  // An element is selected itself; any other end passes this on to its parent.
  if (QGraphicsItem* const element = dynamic_cast<Element*>(end) ? end : end->parentItem())
    element->setSelected(true);
  scene->getParentView()->centerOn(end);
}

// Removing

bool Connection::isDeleteable() const
{
  LIRKA_ASSERT(this->mSource);
  LIRKA_ASSERT(this->mTarget);
  const auto isFree = [](const GraphicsBase* end) {
    const auto* const owner = dynamic_cast<const Connectable*>(end->parentItem());
    return !owner || !owner->isReadOnly();
  };
  const auto* const thread = dynamic_cast<const TriggerItem*>(mSource);
  const auto* const driven = dynamic_cast<const Element*>(mTarget);
  // A line for which isDefaultThread() holds cannot be deleted, even if both ends are free.
  const bool comesBack =
    thread && driven && Connectable::isDefaultThread(*thread->getTrigger(), driven->getElement()->getGroup());
  return isFree(mSource) && isFree(mTarget) && !comesBack;
}

void Connection::disconnect()
{
  // Must run before the ends are cleared, as it needs both.
  if (mSource)
    mSource->disconnect(mTarget);
  setSourceAndTarget(nullptr, nullptr);
}

void Connection::disconnectUnderlying()
{
  if (!isDeleteable())
    return;
  setActivated(true); // The target must find what it is to lose.
  auto* const sourceItem = dynamic_cast<DataSlotItem*>(mSource);
  auto* const targetItem = dynamic_cast<DataSlotItem*>(mTarget);
  if (sourceItem && targetItem)
  {
    const auto output = boost::dynamic_pointer_cast<OwnedData>(sourceItem->getSlot());
    const auto input = boost::dynamic_pointer_cast<ExternalData>(targetItem->getSlot());
    if (output && input) // Other lines may lead there through groups.
      output->getParentPtr()->getGroup()->disconnectSlots(ConstOwnedDataPtr(output), ConstExternalDataPtr(input));
    // Lines between data slots end here even if nothing was cut, so the error below concerns only
    // other ends.
    return;
  }
  const auto* const trigger = dynamic_cast<const TriggerItem*>(mSource);
  const auto* const target = dynamic_cast<const Element*>(mTarget);
  if (!trigger || !target)
    LIRKA_THROW(InvalidObjectException, "The source or target of a connection is not valid.");
  const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(target->getElement());
  if (triggerable && !trigger->isReadOnly() && !target->isReadOnly())
    trigger->getTrigger()->getGroup()->disconnectTrigger(trigger->getTrigger(), triggerable);
}
}
