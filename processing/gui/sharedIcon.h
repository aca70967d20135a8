#pragma once

#include <QIcon>
#include <map>

namespace lirka::proc::gui
{
/// An icon that the widgets of the libraries below show as well. Switches may have another one while they are on.
/// Always the same object: the toolkit keeps the pictures of each new one, and experiments start thousands of times.
inline QIcon sharedIcon(const QString& name, const QString& nameWhenOn = "")
{
  static auto& icons = *new std::map<std::pair<QString, QString>, QIcon>; // never destroyed, since windows may be later
  QIcon& icon = icons[{name, nameWhenOn}];
  if (!icon.isNull())
    return icon;
  const QString folder = ":/lirka/auxiliaries/gui/";
  icon = QIcon(folder + name + ".svg");
  if (!nameWhenOn.isEmpty())
    icon.addFile(folder + nameWhenOn + ".svg", QSize(), QIcon::Normal, QIcon::On);
  return icon;
}
}
