#pragma once

#include "processing/DataSlot.h"
#include "processing/gui/GraphicsBase.h"
#include "processing/gui/Relay.h"

namespace lirka::proc::gui
{
/// The small shape at the border of an item that stands for one of its data slots, where users draw connections.
class DataSlotItem : public GraphicsBase
{
public:
  /// Null for the inner side of a connector of the root group.
  DataSlotItem(GraphicsBase* owner, const DataSlotPtr& slot);

  ConstDataSlotPtr getSlot() const { return mSlot; }
  const DataSlotPtr& getSlot() { return mSlot; }
  std::string getName() const { return mSlot->getName(); }
  GraphicsBase* getOwner() const { return mOwner; }

  bool canConnect() override;
  ConnectValidity canConnectTo(GraphicsBase* target) override;
  /// Draws a line; the slots themselves are connected by the group.
  Connection* connectTo(DataSlotItem* target, const QString& sourceSlotName, const QString& targetSlotName);
  bool canBeDragged() const override;
  bool canDuplicate() const override { return false; }
  void updateToolTip() override;

  /// How much larger the item is while a connection is drawn towards it.
  double getMagneticScale() const { return mMagneticScale; }
  void setMagneticScale(double scale) { mMagneticScale = scale; }
  void setHighlightedBySelection(bool isHighlighted);
  static ConnectValidity translateValidity(DataSlot::VALIDITY validity);
  void updateConnectionValidity();

protected:
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;
  void hoverEnterEvent(QGraphicsSceneHoverEvent* event) override;
  void hoverLeaveEvent(QGraphicsSceneHoverEvent* event) override;
  void mouseMoveEvent(QGraphicsSceneMouseEvent* event) override;

private:
  bool isConnector() const;
  bool isCircleTo(const DataSlotItem& target) const;
  ConnectValidity askTarget(const DataSlotItem& target) const;
  void setHighlightedByHovering(bool isHighlighted);
  QString generateTooltip() const;
  /// The nearest place on the owner's border, in its coordinates.
  QPointF placeAtBorder(const QPointF& position) const;

  GraphicsBase* const mOwner;
  const DataSlotPtr mSlot;
  double mMagneticScale = 1;
  Relay mRelay;
};
}
