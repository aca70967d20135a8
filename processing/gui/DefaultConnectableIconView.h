#pragma once

#include "processing/gui/ConnectableIconView.h"

#include <QObject>

class QGraphicsSvgItem;

namespace lirka::proc::gui
{
/// Shows the icon that the element's declaration names. Derived views choose others with setIconPath().
class DefaultConnectableIconView : public ConnectableIconView
{
public:
  QRectF boundingRect() const override;
  void paint(QPainter*, const QStyleOptionGraphicsItem*, QWidget*) override {}
  void setBounds(const double x, const double y, const double size) override;
  void prepareSvgExport() override;
  void unprepareSvgExport() override;

protected:
  void connectableChanged() override;
  void setIconPath(const QString& path);

private:
  QGraphicsSvgItem* mIcon = nullptr; // a child item
  QObject mFollower;                 // ends the connections to the element
};
}
