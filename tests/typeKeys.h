#pragma once

#include <QApplication>
#include <QKeyEvent>
#include <QWidget>

/// What a user types into a control; "\r" is the Return key.
inline void typeKeys(QWidget* control, const QString& keys)
{
  for (const QChar& letter : keys)
  {
    QKeyEvent event(QEvent::KeyPress, letter == '\r' ? Qt::Key_Return : 0, Qt::NoModifier, letter);
    QApplication::sendEvent(control, &event);
  }
}
