#pragma once

#include "processing/gui/ConnectableIconView.h"

#include <QObject>
#include <QPixmap>

class QSvgRenderer;

namespace lirka::proc::gui
{
/// Shows the icon that the element's declaration names. Derived views choose others with setIconPath().
class DefaultConnectableIconView : public ConnectableIconView
{
public:
  QRectF boundingRect() const override;
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;
  void setBounds(const double x, const double y, const double size) override;
  void prepareSvgExport() override { mIsExported = true; }
  void unprepareSvgExport() override { mIsExported = false; }

protected:
  void connectableChanged() override;
  void setIconPath(const QString& path);

private:
  QString mPath;
  QSvgRenderer* mRenderer = nullptr;
  double mSize = 0;
  QPixmap mPicture;         // at the size in which it was drawn last
  bool mIsExported = false; // which wants the drawing, not its pixels
  QObject mFollower;        // ends the connections to the element
};
}
