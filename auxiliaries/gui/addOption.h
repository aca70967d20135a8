#pragma once

#include <functional>

class QAction;
class QMenu;
class QString;

namespace lirka::aux::gui
{
/// Adds an entry to the menu of a plot that users switch on and off.
QAction* addOption(QMenu& menu, const QString& text, bool isOn, const std::function<void(bool)>& react);
}
