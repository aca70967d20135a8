#pragma once

#include <QBoxLayout>
#include <QGroupBox>

namespace lirka::aux::gui
{
/// A frame with a title, which owns the widget.
inline QGroupBox* boxAround(const QString& title, QWidget* content)
{
  auto* const box = new QGroupBox(title);
  (new QVBoxLayout(box))->addWidget(content);
  return box;
}
}
