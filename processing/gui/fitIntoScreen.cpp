#include "processing/gui/fitIntoScreen.h"

#include <QGuiApplication>
#include <QScreen>
#include <QStyle>
#include <QWidget>

namespace lirka::proc::gui
{
void fitIntoScreen(QWidget& window)
{
  const QScreen* const present = QGuiApplication::screenAt(window.geometry().center());
  const QSize room = (present ? present : window.screen())->availableSize();
  if (window.height() + window.style()->pixelMetric(QStyle::PM_TitleBarHeight) <= room.height())
    return;
  const Qt::WindowStates state = window.windowState(); // Maximized windows may be restored.
  window.setWindowState(Qt::WindowNoState);
  window.resize(window.size().boundedTo(room * 0.9));
  window.setWindowState(state);
}
}
