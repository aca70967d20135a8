/*
 * Stores a window's position and size in QSettings under the widget's name, and restores them so
 * that the window opens on a screen that is there now. Reading and writing both end in the hook of
 * the derived class, which gets the same open settings object.
 */
#include "auxiliaries/gui/BaseWidget.h"

#include <QGuiApplication>
#include <QKeyEvent>
#include <QScreen>
#include <QSettings>
#include <iostream>

namespace lirka::aux::gui
{
namespace
{
/// On the screen that holds the position, or else on the first one.
QRect fitToScreen(const QRect& window)
{
  // Null when no screen holds the corner, as after a monitor was unplugged. The window then goes
  // to (10, 10).
  const QScreen* const screen = QGuiApplication::screenAt(window.topLeft());
  const QRect available = (screen ? screen : QGuiApplication::primaryScreen())->geometry();
  // One side too long is enough to take the whole screen size: 2000 x 500 on a screen of 1920 x
  // 1080 becomes 1920 x 1080.
  const bool isTooLarge = available.width() < window.width() || available.height() < window.height();
  return QRect(screen ? window.topLeft() : QPoint(10, 10), isTooLarge ? available.size() : window.size());
}
}

BaseWidget::BaseWidget(const std::string& name, QWidget* parent) : QWidget(parent), mName(name) {}

void BaseWidget::readWindowSettings()
{
  setWindowTitle(QString::fromStdString(mName));
  QSettings settings("INI", QString::fromStdString(mName));
  const QRect window = fitToScreen(
    QRect(settings.value("pos", QPoint(200, 200)).toPoint(), settings.value("size", QSize(400, 400)).toSize()));
  resize(window.size());
  move(window.topLeft());
  readCustomSettings(settings);
}

void BaseWidget::writeWindowSettings()
{
  QSettings settings("INI", QString::fromStdString(mName));
  settings.setValue("pos", pos());
  settings.setValue("size", size());
  writeCustomSettings(settings);
}

void BaseWidget::keyPressEvent(QKeyEvent* event)
{
  if (event->key() != Qt::Key_G)
    return QWidget::keyPressEvent(event);
  // G with other modifiers ends here and does not reach QWidget.
  if (event->modifiers() != Qt::ControlModifier)
    return;
  std::cout << "Writing window settings." << std::endl;
  writeWindowSettings();
}

void BaseWidget::showEvent(QShowEvent*) { Q_EMIT visibilityChanged(true); }
void BaseWidget::hideEvent(QHideEvent*) { Q_EMIT visibilityChanged(false); }
}

#include "moc_BaseWidget.cpp"
