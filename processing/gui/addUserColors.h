#pragma once

#include <functional>

class QColor;
class QMenu;

namespace lirka::proc::gui
{
/// One entry for each colour that users have named in the settings, without those that cannot be understood.
void addUserColors(QMenu* menu, const std::function<void(const QColor&)>& choose);
/// An entry with a sample of the colour.
void addColor(QMenu* menu, const char* name, const QColor& color, const std::function<void(const QColor&)>& choose);
}
