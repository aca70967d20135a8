#pragma once

#include <QColor>
#include <QString>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <string>

class QGraphicsItem;
class QGraphicsRectItem;
class QGraphicsSvgItem;

namespace lirka::proc::gui
{
/// A small badge at the lower edge of an item.
class Decoration
{
public:
  Decoration(QGraphicsItem* parent, const QString& iconPath, const QString& description, const QColor& background);
  virtual ~Decoration();
  static boost::shared_ptr<Decoration> ofDeprecation(QGraphicsItem* parent, const std::string& advice);

  virtual void setToolTip(const QString& text);
  void setVisible(bool isVisible);
  /// The side of the square that holds the icon.
  void place(double x, double y, double size);
  /// The badge's own background without a colour.
  void setColor(const QColor& color = QColor());

protected:
  void setIcon(const QString& path);

private:
  QGraphicsRectItem* const mRectangle;
  QGraphicsSvgItem* mIcon = nullptr; // a child of the rectangle
  const QColor mBackground;
  double mIconSize = 12;
};
}
