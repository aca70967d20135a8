#pragma once

#include <QColor>
#include <vector>

namespace lirka::aux::gui
{
/// The colour of the next line of a plot: one of seven that are easy to tell from each other.
QColor leastUsedColor(const std::vector<QColor>& usedColors);
}
