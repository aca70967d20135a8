#pragma once

#include "processing/gui/GraphicsBase.h"

#include <QObject>

class QGraphicsProxyWidget;
class QHBoxLayout;
class QLabel;
class QWidget;

namespace lirka::proc::gui
{
/// Shows a widget on the canvas, below a title bar with which users move and close it.
class WidgetContainerItem : public QObject, public GraphicsBase
{
  Q_OBJECT

public:
  WidgetContainerItem();

  void setWidget(QWidget* widget);
  void setTitle(const std::string& title);

  void sizeChanged() override;
  bool canDuplicate() const override { return false; }
  bool canResize() const override { return true; }

private:
  QWidget* makeTitleBar();
  void followContent();

  QGraphicsProxyWidget* const mProxy;
  QWidget* mWidget = nullptr;
  QLabel* mTitle = nullptr; // until there is one
  QHBoxLayout* mTitleBar;
};
}
