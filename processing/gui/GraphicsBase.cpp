/*
 * Keeps size, place, colours and lines of a scene item consistent and reports changes to the
 * scene. The size setters announce the new geometry to Qt, store the values, and then call
 * sizeChanged() and tellPlace(). Moves pass through itemChange(), which may snap them to the grid
 * beforehand and has lines and handles follow afterwards. Colour setters only store a value and
 * ask for a repaint, since paintFrame() works out brush and pen anew from highlight, override and
 * read-only state. Lines are listed at their ends and remove themselves from there when they are
 * deleted.
 */
#include "processing/gui/GraphicsBase.h"

#include "auxiliaries/Exceptions.h"
#include "processing/gui/CouplingCollection.h"
#include "processing/gui/ResizeHandle.h"
#include "processing/gui/Scene.h"
#include "processing/gui/Settings.h"

#include <QPainter>
#include <cmath>

namespace lirka::proc::gui
{
const QColor GraphicsBase::mValidityColorValid(170, 218, 24);
const QColor GraphicsBase::mValidityColorWarning(255, 207, 40);
const QColor GraphicsBase::mValidityColorError(206, 0, 11);
const QColor GraphicsBase::mValidityColorUnknown(0, 76, 249);
const QColor GraphicsBase::mColorTargetGroup(125, 125, 255);
const QColor GraphicsBase::mColorGroupBeingLeft(200, 200, 200);
const QColor GraphicsBase::mColorSearchResult(0, 127, 255);
const QColor GraphicsBase::mDefaultFillColor(Qt::white);
const QColor GraphicsBase::mDefaultOutlineColor(Qt::black);
const QSizeF GraphicsBase::M_MINIMUM_SIZE(50, 20);

GraphicsBase::GraphicsBase(double width, double height, unsigned int group, unsigned int connectToMask, BaseShape shape)
  : mBaseShape(shape),
    mWidth(new lirka::aux::DoubleParameter(this, "width", 120)),
    mHeight(new lirka::aux::DoubleParameter(this, "height", 50)),
    mGroupBits(group),
    mConnectToMask(connectToMask)
{
  mWidth->setValue(width);
  mHeight->setValue(height);
  setZValue(1);
  // Without this flag Qt does not report moves to itemChange(): nothing would snap and lines would
  // stay behind.
  setFlag(ItemSendsGeometryChanges);
  setFlag(ItemStopsClickFocusPropagation); // else keys go to a note that lies below
  updateShape();
}

GraphicsBase::~GraphicsBase()
{
  while (!mConnections.empty())
    delete mConnections.front(); // which takes itself out of both ends' lists
  deleteResizeHandles();
  // The item is still in its scene here, as the destructor of QGraphicsItem runs later. If the
  // destructor of QGraphicsScene deletes the item, the cast gives null, because the Scene part is
  // gone by then.
  if (Scene* const scene = getArchitectureScene())
    scene->forget(this);
}

Scene* GraphicsBase::getArchitectureScene() const { return dynamic_cast<Scene*>(scene()); }

// Connecting

ConnectValidity GraphicsBase::canConnectTo(GraphicsBase* target)
{
  // One common bit is enough. With a mask of step and group, 1 | 8 = 9, a group fits (8 & 9 = 8),
  // but a data item does not (4 & 9 = 0).
  const bool fits = (target->mGroupBits & mConnectToMask) != 0 && target != this;
  return fits && !target->isReadOnly() ? CONNECT_YES : CONNECT_NO; // Nobody would save a line into a linked group.
}

QPointF GraphicsBase::getConnectionAnchorRelative()
{
  // Half the size is the centre only where boundingRect() begins at (0, 0). Items with other
  // bounds have to override this.
  const QRectF bounds = boundingRect();
  return QPointF(bounds.width(), bounds.height()) * 0.5;
}

void GraphicsBase::highlightConnectionTarget(GraphicsBase* source)
{
  // The source decides, as its mask counts. CONNECT_NO ends in the default and removes a former
  // highlight.
  switch (source->canConnectTo(this))
  {
  case CONNECT_YES: return setHighlightMode(HIGHLIGHT_CONNECT_VALID);
  case CONNECT_ERROR: return setHighlightMode(HIGHLIGHT_CONNECT_ERROR);
  case CONNECT_WARNING: return setHighlightMode(HIGHLIGHT_CONNECT_WARNING);
  default: return setHighlightMode(HIGHLIGHT_NONE);
  }
}

void GraphicsBase::setReadOnly(bool readOnly)
{
  mIsReadOnly = readOnly;
  // canResize() is false from now on. Making the item writable again does not bring the handles
  // back; that takes updateResizeHandles(true).
  if (readOnly)
    deleteResizeHandles();
}

// Size and place

void GraphicsBase::setWidth(double width)
{
  // Must come before the new value: boundingRect() depends on the width, and Qt has to know the
  // old area to repaint it and to keep its index right.
  prepareGeometryChange();
  mWidth->setValue(width);
  emitChangedEventToScene(false);
  sizeChanged();
  tellPlace();
}

void GraphicsBase::setHeight(double height)
{
  prepareGeometryChange();
  mHeight->setValue(height);
  emitChangedEventToScene(false);
  sizeChanged();
  tellPlace();
}

void GraphicsBase::setSize(double width, double height)
{
  // Unlike setWidth() and setHeight(), this does not itself call emitChangedEventToScene().
  prepareGeometryChange();
  mHeight->setValue(height);
  mWidth->setValue(width);
  sizeChanged();
  tellPlace();
}

void GraphicsBase::setBounds(const QRectF& bounds)
{
  prepareGeometryChange();
  // Subclasses may have bounds larger than their size. With bounds of (-5, -5, 110, 60) around a
  // size of 100 x 50, the margin is 10 x 10. Asking for (10, 20, 210, 110) then gives a size of
  // 200 x 100 and moves the item by (15, 25). The margin has to be taken before the size changes.
  const QSizeF margin = boundingRect().size() - QSizeF(width(), height());
  mWidth->setValue(bounds.width() - margin.width());
  mHeight->setValue(bounds.height() - margin.height());
  setPos(pos() - boundingRect().topLeft() + bounds.topLeft());
  emitChangedEventToScene(false);
  sizeChanged();
  tellPlace();
}

// Qt skips itemChange() when the position stays the same, so the shift makes sure that it runs. On
// a grid of 10, (23, 18) becomes (24, 19) and then (20, 20). While snapping is off, the item
// really moves by (1, 1).
void GraphicsBase::snapToGrid() { setPos(pos() + QPointF(1, 1)); }

void GraphicsBase::setStoredPos(const QPointF& position)
{
  // itemChange() reads the flag during setPos(). The former value is put back, since a subclass
  // may have turned snapping off for good.
  const bool snaps = std::exchange(mSnapsToGrid, false);
  setPos(position);
  mSnapsToGrid = snaps;
}

QPointF GraphicsBase::snapped(const QPointF& position)
{
  const double size = lirka::aux::Singleton<Settings>::getInstance()->getSnapGridSize();
  // Halves go up on both sides of zero, so the steps are even across the whole scene: on a grid of
  // 10, 15 becomes 20 and -15 becomes -10. The grid size must not be zero.
  return QPointF(std::floor(position.x() / size + 0.5) * size, std::floor(position.y() / size + 0.5) * size);
}

void GraphicsBase::setResizeable(bool resizeable)
{
  mIsResizeable = resizeable;
  // This only removes handles; updateResizeHandles() makes new ones if the item may be resized.
  deleteResizeHandles();
}

void GraphicsBase::updateResizeHandles(bool show)
{
  deleteResizeHandles();
  if (!show || !canResize() || !scene())
    return;
  for (const ResizeHandle::Direction direction : ResizeHandle::directions())
    mResizeHandles.push_back(new ResizeHandle(this, direction));
}

void GraphicsBase::placeResizeHandles()
{
  for (ResizeHandle* handle : mResizeHandles)
    handle->updatePosition();
}

void GraphicsBase::deleteResizeHandles()
{
  for (const ResizeHandle* handle : mResizeHandles)
    delete handle;
  mResizeHandles.clear();
}

QVariant GraphicsBase::itemChange(GraphicsItemChange change, const QVariant& value)
{
  // Qt asks this before the move and takes the returned value as the new position. Outside an
  // architecture's scene it stays as it is.
  if (change == ItemPositionChange)
  {
    const Scene* const scene = getArchitectureScene();
    return mSnapsToGrid && scene && scene->getSnapToGrid() ? snapped(value.toPointF()) : value;
  }
  // Comes after the move, so lines and listeners see the final, snapped place.
  if (change == ItemPositionHasChanged)
    positionHasChanged();
  if (change == ItemSelectedHasChanged)
  {
    if (!value.toBool())
      deleteResizeHandles();
    itemSelected(value.toBool());
  }
  if (change == ItemSceneHasChanged)
    itemSceneHasChanged();
  return QGraphicsItem::itemChange(change, value);
}

// An override should call this one too, else the lines do not follow the item.
void GraphicsBase::positionHasChanged()
{
  updateConnections();
  emitChangedEventToScene(false);
  tellPlace();
}

/// For steps and collapsed groups. Lines lie as far in front as their source. Those that lead back to the left side of
/// an element must cross it visibly, else they would seem to end at its output. Files do not keep which element is
/// older.
void GraphicsBase::stackByPlace() { setZValue(1 + x() * 1e-9 + y() * 1e-12); }

/// For expanded groups and notes: below steps, whose lines would vanish behind a group that is dragged there, and small
/// ones before large ones. So none gets lost. Of two alike, that at the lower right lies in front, as copies do. All
/// follows from what files hold, so that they lie upon each other as before when they are opened again.
void GraphicsBase::stackBySize() { setZValue(.8 + .1 / (1 + width() * height() * 1e-6) + (x() + y()) * 1e-12); }

void GraphicsBase::tellPlace()
{
  placeResizeHandles();
  // Handles follow data items as well, but the scene hears only of the places of other items.
  if (Scene* const scene = isDataItem() ? nullptr : getArchitectureScene())
    Q_EMIT scene->itemPlaced(this);
}

void GraphicsBase::emitChangedEventToScene(bool force)
{
  // Items without group bits and data items do not count as changes of the file, unless the caller
  // forces it, as addConnection() does.
  const bool isInFiles = mGroupBits != GRAPHICS_GROUP_NONE && !isDataItem();
  if (Scene* const scene = getArchitectureScene(); scene && (force || isInFiles))
    scene->emitSceneChanged();
}

// Colours

void GraphicsBase::setFillColor(const QColor& color)
{
  mFillColor = color;
  QGraphicsItem::update();
}

void GraphicsBase::setOutlineColor(const QColor& color)
{
  mOutlineColor = color;
  QGraphicsItem::update();
}

void GraphicsBase::setHighlightMode(HighlightMode mode)
{
  mHighlightMode = mode;
  QGraphicsItem::update();
}

// Callers that change several things can pass false and repaint once at the end. The same holds
// for the override setters below.
void GraphicsBase::setFillStyle(Qt::BrushStyle style, bool update)
{
  mFillStyle = style;
  repaintIf(update);
}

void GraphicsBase::setOverrideFillColor(const QColor& color, bool update)
{
  mOverrideFillColor = color;
  repaintIf(update);
}

void GraphicsBase::unsetOverrideFillColor(bool update)
{
  mOverrideFillColor.reset();
  repaintIf(update);
}

void GraphicsBase::setOverrideFillStyle(Qt::BrushStyle style, bool update)
{
  mOverrideFillStyle = style;
  repaintIf(update);
}

void GraphicsBase::unsetOverrideFillStyle(bool update)
{
  mOverrideFillStyle.reset();
  repaintIf(update);
}

const QColor& GraphicsBase::getValidityColor(ConnectValidity validity)
{
  switch (validity)
  {
  case CONNECT_YES: return mValidityColorValid;
  case CONNECT_WARNING: return mValidityColorWarning;
  case CONNECT_UNKNOWN: return mValidityColorUnknown;
  // CONNECT_NO gets the colour of errors too.
  default: return mValidityColorError;
  }
}

QPen GraphicsBase::getOutlinePen() const
{
  // HighlightMode is the index, so the order must follow the enumeration, and a new mode needs an
  // entry here: HIGHLIGHT_SEARCH_RESULT, 6, takes the seventh.
  const QColor colors[] = {mOutlineColor,     mValidityColorValid,  mValidityColorWarning, mValidityColorError,
                           mColorTargetGroup, mColorGroupBeingLeft, mColorSearchResult};
  return QPen(colors[mHighlightMode], mHighlightMode == HIGHLIGHT_NONE ? 1 : 2,
              isSelected() ? Qt::DashLine : Qt::SolidLine);
}

QBrush GraphicsBase::getOutlineBrush() const
{
  // The two group highlights replace the fill altogether; the other modes show only in the
  // outline.
  if (mHighlightMode == HIGHLIGHT_TARGET_GROUP)
    return getTargetGroupBrush();
  if (mHighlightMode == HIGHLIGHT_GROUP_BEING_LEFT)
    return getLeavingGroupBrush();
  QColor color = mOverrideFillColor.value_or(mFillColor);
  // Qt gives greys the hue -1. Halving their saturation would change nothing, so they get darker
  // instead: white goes from a value of 255 to 225. Colours fade, for example from a saturation of
  // 200 to 100.
  if (mIsReadOnly && color.hsvHue() < 0)
    color.setHsv(-1, color.hsvSaturation(), std::max(0, color.value() - 30));
  else if (mIsReadOnly)
    color.setHsv(color.hsvHue(), color.hsvSaturation() / 2, color.value());
  // Fills are drawn opaque even when the colour that was set is translucent.
  color.setAlpha(255);
  return QBrush(color, mOverrideFillStyle.value_or(mFillStyle));
}

QColor GraphicsBase::getTextColor() const
{
  constexpr int DARK = 80;
  const QBrush fill = getOutlineBrush();
  // Judges the colour as drawn, with override and read-only state. Pure blue has a grey value of
  // 39 and gets white text, pure red has 87 and gets black. Patterns contain white, so their text
  // is black whatever their colour.
  return fill.style() == Qt::SolidPattern && qGray(fill.color().rgb()) < DARK ? Qt::white : Qt::black;
}

void GraphicsBase::paintBackgroundColor(QPixmap& pixmap, QBrush brush)
{
  if (brush.style() != Qt::SolidPattern)
  {
    // The same two layers as in paintFrame(), so that the sample looks like the item.
    pixmap.fill(nonsolidBrushBackgroundColor(brush));
    brush.setColor(nonsolidBrushForegroundColor(brush));
  }
  QPainter(&pixmap).fillRect(pixmap.rect(), brush);
}

// Drawing

void GraphicsBase::setBaseShape(BaseShape shape)
{
  mBaseShape = shape;
  updateShape();
}

void GraphicsBase::updateShape()
{
  const double w = width(), h = height();
  mShapePath = QPainterPath();
  switch (mBaseShape)
  {
  case BASE_SHAPE_RECT:
  case BASE_SHAPE_ROUNDED_RECT:
  case BASE_SHAPE_CIRCLE: return;
  case BASE_SHAPE_DIAMOND:
    // For 50 x 20 the corners are (0, 10), (25, 20), (50, 10) and (25, 0); the first is repeated
    // to close the outline.
    return mShapePath.addPolygon(
      QPolygonF(QVector<QPointF>{{0, h / 2}, {w / 2, h}, {w, h / 2}, {w / 2, 0}, {0, h / 2}}));
  case BASE_SHAPE_CROSS:
    mShapePath.addPolygon(QPolygonF(QVector<QPointF>{{0, h}, {w, 0}}));
    return mShapePath.addPolygon(QPolygonF(QVector<QPointF>{{0, 0}, {w, h}}));
  }
  // Only a value outside the enumeration gets here.
  LIRKA_THROW(lirka::aux::UnhandledValueException, "Unhandled shape in lirka::proc::gui::GraphicsBase::updateShape()");
}

void GraphicsBase::paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget)
{
  paintFrame(painter, option, widget);
}

void GraphicsBase::paintFrame(QPainter* painter, const QStyleOptionGraphicsItem*, QWidget*)
{
  // Subclasses may go on painting after the frame and should find their own pen and brush again.
  painter->save();
  QBrush brush = getOutlineBrush();
  if (brush.style() != Qt::SolidPattern) // The pattern is drawn in white on the colour.
  {
    painter->setPen(Qt::NoPen);
    painter->setBrush(nonsolidBrushBackgroundColor(brush));
    drawShape(painter);
    brush.setColor(nonsolidBrushForegroundColor(brush));
  }
  painter->setBrush(brush);
  painter->setPen(getOutlinePen());
  // The size setters leave mShapePath as it was, so it is built here from the present size.
  if (mBaseShape == BASE_SHAPE_DIAMOND || mBaseShape == BASE_SHAPE_CROSS)
    updateShape();
  drawShape(painter);
  painter->restore();
}

/// Nobody sees the curves of what is a few pixels large, but in a view of thousands of items they take most of the
/// time.
void GraphicsBase::drawShape(QPainter* painter) const
{
  constexpr double CORNER = 4;
  // About the number of pixels per unit of the item. Corners of 4 units become square below a zoom
  // of 0.375, and a circle 50 units wide becomes a rectangle below 0.1.
  const double detail = QStyleOptionGraphicsItem::levelOfDetailFromTransform(painter->worldTransform());
  const QRectF bounds(0, 0, width(), height());
  switch (mBaseShape)
  {
  case BASE_SHAPE_RECT: return painter->drawRect(bounds);
  case BASE_SHAPE_ROUNDED_RECT:
    return detail * CORNER < 1.5 ? painter->drawRect(bounds) : painter->drawRoundedRect(bounds, CORNER, CORNER);
  case BASE_SHAPE_CIRCLE: return detail * bounds.width() < 5 ? painter->drawRect(bounds) : painter->drawEllipse(bounds);
  default: return painter->drawPath(mShapePath);
  }
}

// Lines

void GraphicsBase::addConnection(Connection* connection)
{
  // Forced, so that a new line at a data item counts as a change, though moving that item does
  // not.
  if (!dynamic_cast<const CouplingCollection*>(connection)) // which only shows what is there already
    emitChangedEventToScene(true);
  mConnections.push_back(connection);
}

void GraphicsBase::removeConnection(Connection* connection)
{
  const auto found = std::find(mConnections.begin(), mConnections.end(), connection);
  if (found != mConnections.end())
    mConnections.erase(found);
  emitChangedEventToScene(false);
}

Connection* GraphicsBase::findLineTo(const GraphicsBase* target) const
{
  // The list also holds lines that end here, so the source has to be compared as well. A
  // CouplingCollection is no connection of its own and is skipped.
  for (Connection* connection : mConnections)
    if (connection->getSource() == this && connection->getTarget() == target
        && !dynamic_cast<CouplingCollection*>(connection))
      return connection;
  return nullptr;
}

void GraphicsBase::removeAllConnections()
{
  // Gives subclasses the chance to end what the lines stand for while the lines still exist; here
  // it does nothing. The loop ends because each deleted line leaves the list.
  disconnect();
  while (!mConnections.empty())
    delete mConnections.front();
}

void GraphicsBase::updateConnections()
{
  // When an item moves, the positions of its children within it stay the same, so Qt does not
  // report a change of position for them. Their lines have to be updated from here.
  for (QGraphicsItem* child : childItems())
    if (auto* const item = dynamic_cast<GraphicsBase*>(child))
      item->updateConnections();
  for (Connection* connection : mConnections)
    connection->update();
  placeResizeHandles(); // which do not lie in the item
}

// The file

void GraphicsBase::readConfiguration(const lirka::aux::ConfigurationNode& node)
{
  prepareGeometryChange(); // The size is among the parameters.
  Configurable::readConfiguration(node);
  // Missing entries count as 0. The grid is left out, so that opening a file does not shift items
  // that were saved beside it.
  setStoredPos(QPointF(node.get("positionX", 0.0), node.get("positionY", 0.0)));
  tellPlace(); // also when it lay there before the containers that show it knew of it
}

void GraphicsBase::writeConfiguration(lirka::aux::ConfigurationNode& node) const
{
  Configurable::writeConfiguration(node);
  // The position is relative to the item around this one, so moving a group leaves the entries of
  // its children unchanged.
  node.put("positionX", pos().x());
  node.put("positionY", pos().y());
}
}
