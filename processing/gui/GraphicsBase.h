#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/LazySignal.h"
#include "auxiliaries/NumericParameter.h"
#include "processing/gui/ConnectValidity.h"
#include "processing/gui/classes.h"

#include <QBrush>
#include <QGraphicsItem>
#include <QPen>
#include <list>

namespace lirka::proc::gui
{
/// Base of every item in the scene of an architecture: its size, shape and colours, its lines to other items, the
/// handles that resize it, and its place in the file. The scene owns its items, so nobody holds them by shared
/// pointers.
class GraphicsBase : public QGraphicsItem, public lirka::aux::Configurable
{
public:
  // Bits that say which items may be connected to which.
  static constexpr unsigned int GRAPHICS_GROUP_NONE = 0;
  static constexpr unsigned int GRAPHICS_GROUP_STEP = 1;
  static constexpr unsigned int GRAPHICS_GROUP_TRIGGER = 2;
  static constexpr unsigned int GRAPHICS_GROUP_DATA_ITEM = 4;
  static constexpr unsigned int GRAPHICS_GROUP_GROUP = 8;
  static constexpr unsigned int GRAPHICS_GROUP_UNKNOWN = 0x10000;

  enum HighlightMode
  {
    HIGHLIGHT_NONE = 0,
    HIGHLIGHT_CONNECT_VALID = 1,
    HIGHLIGHT_CONNECT_WARNING = 2,
    HIGHLIGHT_CONNECT_ERROR = 3,
    HIGHLIGHT_TARGET_GROUP = 4,
    HIGHLIGHT_GROUP_BEING_LEFT = 5,
    HIGHLIGHT_SEARCH_RESULT = 6
  };
  enum BaseShape
  {
    BASE_SHAPE_RECT = 0,
    BASE_SHAPE_ROUNDED_RECT = 1,
    BASE_SHAPE_CIRCLE = 2,
    BASE_SHAPE_DIAMOND = 3,
    BASE_SHAPE_CROSS = 4
  };

  static const QColor mValidityColorValid, mValidityColorWarning, mValidityColorError, mValidityColorUnknown;
  static const QColor mColorTargetGroup, mColorGroupBeingLeft, mColorSearchResult;
  static const QColor mDefaultFillColor, mDefaultOutlineColor;
  static const QSizeF M_MINIMUM_SIZE;

  GraphicsBase(double width, double height, unsigned int group, unsigned int connectToMask, BaseShape shape);
  ~GraphicsBase() override;

  // Connecting
  virtual ConnectValidity canConnectTo(GraphicsBase* target);
  /// Whether a connection can begin here.
  virtual bool canConnect() { return mConnectToMask != 0; }
  /// Where lines end, in the item's coordinates.
  virtual QPointF getConnectionAnchorRelative();
  virtual void disconnect(GraphicsBase*) {}
  virtual void disconnect() {}

  virtual void sizeChanged() {}
  virtual void updateToolTip() {}
  virtual void setReadOnly(bool readOnly);
  virtual bool manualDeletionRequiresConfirmation() const { return false; }
  virtual bool canDuplicate() const = 0;
  virtual bool canBeDragged() const { return false; }
  virtual void itemSceneHasChanged() {}
  virtual void positionHasChanged();
  virtual bool canResize() const { return mIsResizeable && !mIsReadOnly; }
  virtual void itemSelected(bool) {}

  // Size and place
  double width() const { return mWidth->getValue(); }
  double height() const { return mHeight->getValue(); }
  void setWidth(double width);
  void setHeight(double height);
  void setSize(double width, double height);
  /// In the item around this one
  QRectF getBorder() const { return QRectF(pos(), QSizeF(width(), height())); }
  /// In the item's coordinates.
  virtual void setBounds(const QRectF& bounds);
  const QSizeF& getMinimumSize() const { return mMinimumSize; }
  QRectF boundingRect() const override { return QRectF(0, 0, width(), height()); }
  void snapToGrid();
  /// Takes the position as it is, also beside the grid.
  void setStoredPos(const QPointF& position);
  void updateResizeHandles(bool show);
  /// The nearest point of the scene's grid.
  static QPointF snapped(const QPointF& position);

  // Colours
  void setFillColor(const QColor& color);
  const QColor& getFillColor() const { return mFillColor; }
  void setOutlineColor(const QColor& color);
  Qt::BrushStyle getFillStyle() const { return mFillStyle; }
  void setHighlightMode(HighlightMode mode);
  HighlightMode getHighlightMode() const { return mHighlightMode; }
  QPen getOutlinePen() const;
  QBrush getOutlineBrush() const;
  /// Can be read on the present colour.
  QColor getTextColor() const;
  lirka::aux::Connection connectToFillColorChangedSignal(const lirka::aux::Callback<QColor>& slot)
  {
    return mFillColorChangedSignal.connect(slot);
  }
  static const QColor& getValidityColor(ConnectValidity validity);
  static QBrush getTargetGroupBrush() { return QBrush(mColorTargetGroup, Qt::BDiagPattern); }
  static QBrush getLeavingGroupBrush() { return QBrush(mColorGroupBeingLeft, Qt::BDiagPattern); }
  /// A sample of a brush, as menus show it.
  static void paintBackgroundColor(QPixmap& pixmap, QBrush brush);
  static QColor nonsolidBrushBackgroundColor(const QBrush& brush) { return brush.color(); }
  static QColor nonsolidBrushForegroundColor(const QBrush&) { return Qt::white; }

  // Lines
  void addConnection(Connection* connection);
  void removeConnection(Connection* connection);
  std::list<Connection*>& getConnections() { return mConnections; }
  unsigned int getNumberOfConnections() const { return static_cast<unsigned int>(mConnections.size()); }
  /// The line that stands for a connection. Null when there is none.
  Connection* findLineTo(const GraphicsBase* target) const;
  bool hasGuiConnectionTo(const GraphicsBase* target) const { return findLineTo(target) != nullptr; }
  void removeAllConnections();
  void updateConnections();
  QPointF getConnectionAnchorInScene() { return scenePos() + getConnectionAnchorRelative(); }
  void highlightConnectionTarget(GraphicsBase* source);

  /// The bits of the item's kind.
  unsigned int& getGroup() { return mGroupBits; }
  bool isReadOnly() const { return mIsReadOnly; }

  void readConfiguration(const lirka::aux::ConfigurationNode& node) override;
  void writeConfiguration(lirka::aux::ConfigurationNode& node) const override;

protected:
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;
  void paintFrame(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget);
  QVariant itemChange(GraphicsItemChange change, const QVariant& value) override;

  void stackByPlace();
  void stackBySize();
  void setMinimumSize(const QSizeF& size) { mMinimumSize = size; }
  void setBaseShape(BaseShape shape);
  void setResizeable(bool resizeable);
  void setSnapToGrid(bool snap) { mSnapsToGrid = snap; }
  void setFillStyle(Qt::BrushStyle style, bool update);
  void setOverrideFillColor(const QColor& color, bool update);
  void unsetOverrideFillColor(bool update);
  void setOverrideFillStyle(Qt::BrushStyle style, bool update);
  void unsetOverrideFillStyle(bool update);
  void emitFillColorChanged(const QColor& color) const { mFillColorChangedSignal(color); }
  /// Tells the scene that the architecture differs from its file. Data slots do not count, unless forced.
  void emitChangedEventToScene(bool force);
  /// Null when the item is in no scene of an architecture.
  Scene* getArchitectureScene() const;

private:
  bool isDataItem() const { return mGroupBits & GRAPHICS_GROUP_DATA_ITEM; }
  void updateShape();
  void drawShape(QPainter* painter) const;
  void tellPlace();
  void placeResizeHandles();
  void deleteResizeHandles();
  void repaintIf(bool update)
  {
    if (update)
      QGraphicsItem::update();
  }

  lirka::aux::LazySignal<void(QColor)> mFillColorChangedSignal;
  HighlightMode mHighlightMode = HIGHLIGHT_NONE;
  BaseShape mBaseShape;
  QColor mOutlineColor = mDefaultOutlineColor;
  QColor mFillColor = mDefaultFillColor;
  std::optional<QColor> mOverrideFillColor;
  Qt::BrushStyle mFillStyle = Qt::SolidPattern;
  std::optional<Qt::BrushStyle> mOverrideFillStyle;
  QPainterPath mShapePath;
  bool mSnapsToGrid = true;
  bool mIsResizeable = false;
  bool mIsReadOnly = false;
  std::vector<ResizeHandle*> mResizeHandles;
  const boost::intrusive_ptr<lirka::aux::DoubleParameter> mWidth;
  const boost::intrusive_ptr<lirka::aux::DoubleParameter> mHeight;
  QSizeF mMinimumSize = M_MINIMUM_SIZE;
  unsigned int mGroupBits;
  const unsigned int mConnectToMask;
  std::list<Connection*> mConnections;
};
}
