#pragma once

#include <QIcon>

namespace lirka::proc::gui
{
/// An icon that the widgets of the libraries below show as well. Switches may have another one while they are on.
inline QIcon sharedIcon(const QString& name, const QString& nameWhenOn = "")
{
  const QString folder = ":/lirka/auxiliaries/gui/";
  QIcon icon(folder + name + ".svg");
  if (!nameWhenOn.isEmpty())
    icon.addFile(folder + nameWhenOn + ".svg", QSize(), QIcon::Normal, QIcon::On);
  return icon;
}
}
