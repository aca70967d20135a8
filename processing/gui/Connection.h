#pragma once

#include "processing/gui/ConnectValidity.h"
#include "processing/gui/classes.h"

#include <QGraphicsPathItem>
#include <functional>
#include <list>
#include <optional>

namespace lirka::proc::gui
{
class ConnectionAnchor;
class Relay;

/// The line between two items: from an output to an input, or from a trigger to what it triggers. It is listed at both
/// ends and ends with either. Users lead it along drag nodes; in smart mode it finds its own way.
class Connection : public QGraphicsPathItem
{
public:
  explicit Connection(GraphicsBase* source = nullptr, GraphicsBase* target = nullptr,
                      const QString& sourceSlotName = "", const QString& targetSlotName = "");
  ~Connection() override;

  GraphicsBase* getSource() const { return mSource; }
  GraphicsBase* getTarget() const { return mTarget; }
  void setSource(GraphicsBase* source) { setSourceAndTarget(source, mTarget); }
  void setTarget(GraphicsBase* target) { setSourceAndTarget(mSource, target); }
  void setSourceAndTarget(GraphicsBase* source, GraphicsBase* target);
  const QString& getSourceSlotName() const { return mSourceSlotName; }
  const QString& getTargetSlotName() const { return mTargetSlotName; }
  bool isSourceTargetSlotNameValid() const { return !mSourceSlotName.isEmpty() && !mTargetSlotName.isEmpty(); }
  bool isTriggerConnection() const;

  ConnectValidity getValidity() const { return mValidity; }
  void setValidity(ConnectValidity validity);
  void updateValidity();
  bool isActivated() const { return mIsActivated; }
  /// Takes the source's data out of the target, or puts it back; the slots stay connected.
  void setActivated(bool isActivated);

  void setSmartMode(bool isSmart);
  /// Finds the way anew.
  void update();
  void updateGraphics();
  void setHighlightedBySelection(bool isHighlighted);
  void setHighlightedByHovering(bool isHighlighted);

  // Drag nodes, from the source to the target
  /// The position is that of the centre in the line's coordinates when it is direct, and then comes last; else it is
  /// the scene's, and the node gets the nearest place on the line. Null in smart mode.
  ConnectionAnchor* addConnectionAnchor(const QPointF& position, bool isDirect);
  void deleteAnchor(ConnectionAnchor* anchor);
  /// After users have changed the way, which files keep.
  void anchorsChanged();
  struct Look
  {
    bool operator==(const Look& other) const { return nodes == other.nodes && isActivated == other.isActivated; }

    std::vector<QPointF> nodes; // their centres in the line's coordinates
    bool isActivated = true;
  };
  Look getLook() const;
  void setLook(const Look& look);
  /// Along with the source, which has moved by this distance
  void shiftNodes(const QPointF& distance);
  /// Gives the line another look, which it may have already, as an edit that can be undone.
  void changeLook(const QString& text, const Look& former, const Look& present);
  /// The same for a change of its drag nodes.
  void edit(const QString& text, const std::function<void()>& change);
  /// When users drag selected nodes along with other items
  void beginDrag() { mLookBeforeDrag = getLook(); }
  void endDrag();
  const std::vector<ConnectionAnchor*>& getConnectionAnchorPoints() const { return mAnchors; }
  /// How far the source lies off the grid.
  QPointF gridOffset() const;
  /// The group that both ends lie in; null for the outermost one.
  const QGraphicsItem* groupItem() const;

  /// By whose ends files and edits find the drag nodes
  virtual const Connection& getStored() const { return *this; }

  virtual bool isDeleteable() const;
  void disconnect();
  /// Removes the connection that the line stands for.
  void disconnectUnderlying();

  QRectF boundingRect() const override;
  QPainterPath shape() const override;
  bool contains(const QPointF& point) const override;
  bool collidesWithPath(const QPainterPath& area, Qt::ItemSelectionMode mode) const override;
  QColor getColor() const;

protected:
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;
  void mouseDoubleClickEvent(QGraphicsSceneMouseEvent* event) override;
  void setBaseLineWidth(double width) { mBaseLineWidth = width; }

private:
  /// Where a line crosses an element, users mean that element.
  bool isOverElement(const QRectF& area) const;
  std::vector<QPointF> findWay() const;
  std::vector<QPointF> findSmartWay(const QPointF& from, const QPointF& to) const;
  void updateArrows(const std::vector<QPointF>& way);
  QPolygonF arrowAt(const QPointF& position, double degrees) const;
  QColor highlightColor(const QColor& color) const;
  void updateTargetData();
  void tellLook() const;
  ConnectionAnchor* insertAnchor(size_t place, const QPointF& center);
  bool canBend() const;
  void addNodeAt(const QPointF& scenePosition);
  void jumpTo(GraphicsBase* end) const;

  GraphicsBase* mSource = nullptr;
  GraphicsBase* mTarget = nullptr;
  std::vector<QPolygonF> mArrows;
  ConnectValidity mValidity = CONNECT_UNKNOWN;
  bool mIsSmart = false;
  bool mIsHighlightedBySelection = false;
  bool mIsHighlightedByHovering = false;
  double mBaseLineWidth = 2.5;
  bool mIsActivated = true;
  std::unique_ptr<Relay> mTargetRelay; // while it is deactivated
  const QString mSourceSlotName;
  const QString mTargetSlotName;
  std::vector<ConnectionAnchor*> mAnchors;
  std::optional<Look> mLookBeforeDrag;
};

/// As edits find a line between data slots again
struct NamedLine
{
  /// Without names for other lines
  NamedLine(const Connection& line, const Connection::Look& look);
  bool operator==(const NamedLine& other) const
  {
    return group == other.group && source == other.source && target == other.target && look == other.look;
  }

  std::string group, source, target;
  Connection::Look look;
};
void exchange(Scene& scene, const NamedLine& former, const NamedLine& present);
}
